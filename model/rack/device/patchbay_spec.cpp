/*
 * Holds the port specs in two separate indexes, one by mode and type, the other by direction and
 * audio device name. initSelf() creates the lists of the first index for the permitted pairs, and
 * fields() calls it again after reading to fill gaps. Lookups and additions there go through
 * getSpecList(), which reports a pair without a list; lists for audio devices appear when first
 * needed.
 */
#include "model/rack/device/patchbay_spec.h"

#include "model/runtime/base/values.h"

namespace quarlo_model {

void PortSpec::fields(Fields& f) {
  PortMeta::fields(f);
  f.segment();
  f.u32(autoAssign);
  f.requiredSoFar();
  f.ref(deviceName);
  f.u32(deviceMode, 1);
  f.u32(deviceChannel, 0);
  f.u32(enabled, 1);
}

void PatchbaySpec::initSelf() {
  static constexpr PortType kBuses[] = {kClockPort, kCvPort, kMidiPort, kAudioPort};
  // The modes other than kBusPort use only the tail of the table, MIDI and audio, so the order of
  // the entries matters.
  const PortType* const kDevices = kBuses + 2;
  for (unsigned mode = 0; mode <= kBusPort; ++mode) {
    // Maps and lists that exist are kept, since this also runs on a spec that has just been read.
    if (!specs_[mode]) specs_[mode] = HashMap::newHashMap(mm());
    for (const PortType* type = mode == kBusPort ? kBuses : kDevices; type != std::end(kBuses); ++type)
      if (!specs_[mode]->get<ArrayList>(int(*type)))
        specs_[mode]->put(Integer::newInteger(mm(), int(*type)), ArrayList::newArray(mm()));
  }
  for (auto& specs : audioSpecs_)
    if (!specs) specs = HashMap::newHashMap(mm());
}

void PatchbaySpec::fields(Fields& f) {
  f.segment();
  for (auto& specs : specs_) f.ref(specs);
  f.s32(level_);
  f.requiredSoFar();
  for (auto& specs : audioSpecs_) f.ref(specs);
  if (f.reading()) initSelf();  // what the file lacks
  f.own(inputAudioDeviceInfo);
  f.own(outputAudioDeviceInfo);
}

void PatchbaySpec::subObjects(Fields& f) {
  for (auto& specs : specs_) f.ref(specs);
  for (auto& specs : audioSpecs_) f.ref(specs);
}

ArrayList* PatchbaySpec::getSpecList(PortMode mode, PortType type) const {
  // Must come before the array access, which has no check of its own.
  if (mode > kBusPort) {
    error("PatchbaySpec, illegal mode: %d\n", mode);
    return nullptr;
  }
  auto* list = specs_[mode]->get<ArrayList>(int(type));
  if (!list) error("PatchbaySpec.getSpecList, illegal type: %d\n", type);
  return list;
}

PortSpec* PatchbaySpec::getPortSpec(PortMode mode, PortType type, unsigned portId) const {
  const ArrayList* list = getSpecList(mode, type);
  for (size_t i = 0; list && i < list->size(); ++i)
    if (auto* spec = list->get<PortSpec>(i); spec && spec->portId == portId) return spec;
  return nullptr;
}

// A spec whose mode and type have no list is not added; getSpecList() has then reported it.
void PatchbaySpec::addPortSpec(PortSpec* spec) {
  if (ArrayList* list = getSpecList(spec->getPortMode(), spec->getPortType())) list->add(spec);
}

void PatchbaySpec::addAudioSpec(PortMode mode, String* device, PortSpec* spec) {
  ArrayList* list = getAudioSpecList(mode, device);
  // The key is a clone, so it doesn't depend on what becomes of the caller's string.
  if (!list) audioSpecs_[mode != kInputPort]->put(device->clone(), list = ArrayList::newArray(mm()));
  list->add(spec);
}

void PatchbaySpec::removeAudioSpec(PortMode mode, const String* device) {
  // The emptied list stays under its name, and the next addAudioSpec() for that device fills it
  // again.
  if (ArrayList* list = getAudioSpecList(mode, device)) list->clear();
}

void PatchbaySpec::setDeviceName(PortRef port, String* name) {
  PortSpec* spec = getPortSpec(PortMode(port.portMode), PortType(port.portType), unsigned(port.portId));
  if (!spec) return error("PatchbaySpec.setProp: 6005 noPortSpec!\n");
  spec->deviceName = name;
}

}  // namespace quarlo_model

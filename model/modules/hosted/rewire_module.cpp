/*
 * Stands in for a device that plays in another program, known by a reference string made of a
 * prefix and the device's name. New modules and modules read from a file both go through
 * describe(), which registers a stereo output for each pair of channels. preProdSetup() then looks
 * for the device by the name cut from that string and keeps it in device_, from which render()
 * copies. Without a device the outputs are silent.
 */
#include "model/modules/hosted/rewire_module.h"

#include <algorithm>

#include "model/rack/module/class_descriptions.h"
#include "model/runtime/kalei_domain.h"

namespace quarlo_module {

namespace {
constexpr std::string_view kRefPrefix = "RW_";
constexpr unsigned kFirstChannelParam = 1064;
}  // namespace

// The first description of a reference string stays: a later call with another number of channels
// gets the same one. Only whole pairs become ports, so 5 channels give "Out: 1-2" with parameter
// 1064 and "Out: 3-4" with 1066.
const ModuleMeta* ReWireModule::describe(const std::string& refString, unsigned numChannels) {
  if (const ModuleMeta* known = lookupModuleMetaByRef(refString)) return known;
  const quarlo_base::HeapScope heap;
  ModuleDecl decl = kClass;
  decl.refString = refString.c_str();
  ModuleMeta* meta = declareModule(decl, kParams, {});
  for (unsigned c = 0; c + 1 < numChannels; c += 2) {
    const std::string name = "Out: " + std::to_string(c + 1) + "-" + std::to_string(c + 2);
    declareParam(meta, portParam(kFirstChannelParam + c, name.c_str(), c));
    declarePort(meta, {name.c_str(), kAudioPort, kOutputPort, c, kFirstChannelParam + c, 2});
  }
  meta->setupParamMetaMap();
  registerModuleMeta(meta);
  registerClassDescription(kClass.typeCode, meta);
  return meta;
}

ReWireModule* ReWireModule::newModule(MemoryManager* mm, const std::string& deviceName, unsigned numChannels) {
  ReWireModule* module = make(mm);
  module->init();
  module->initWithMeta(describe(std::string(kRefPrefix) + deviceName, numChannels));
  return module;
}

// Cuts by length without looking at the prefix: "RW_Synth" gives "Synth". The min() keeps substr()
// from throwing when the string is shorter than the prefix.
std::string ReWireModule::deviceNameOf(std::string_view refString) {
  return std::string(refString.substr(std::min(refString.size(), kRefPrefix.size())));
}

// A device that was never here has as many outputs as any may have been connected to.
void ReWireModule::wasRead() {
  constexpr unsigned kMostChannels = 64;
  if (getRefString() && getRefString()->view().starts_with(kRefPrefix)) describe(getRefString()->str(), kMostChannels);
  ModuleType::wasRead();
}

void ReWireModule::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  auto* domain = dynamic_cast<KaleiDomain*>(getDomain());
  const std::string name = deviceNameOf(getRefString()->view());
  device_ = domain ? domain->openMixedDevice(name, *context) : nullptr;
  moduleError_ = device_ ? kNoError : kDeviceIsMissing;
  if (!device_) error("ReWireModule, no device: %s\n", name.c_str());
}

void ReWireModule::render(RenderContext* context) {
  const unsigned first = context->audioFrameOffset, frames = context->audioFrames;
  const bool plays =
      device_ && !getIntParamByOffset(kRpBypassOF) && first + frames <= platform::MixedDevice::kLongestPass;
  // The device renders from the start of the pass, not from the offset: at offset 64 with 32
  // frames it is asked for 96, and frames 64 to 95 are copied.
  if (plays)
    device_->render(context->renderCount, first + frames,
                    {context->transportRunning, context->currentBeat, context->tempo});
  for (unsigned c = 0; c < getNumPorts(kAudioPort, kOutputPort); c += 2) {
    if (!getPort(kAudioPort, kOutputPort, c)) continue;
    MediaBufferAudio* out = getAudioBuffer(context, kOutputPort, c);
    // A module may have more outputs than the device has channels. With 2 channels the pair at 0
    // is copied, and the one at 2 is silent.
    if (!plays || c + 1 >= device_->numChannels()) {
      out->zeroBufferData();
      continue;
    }
    for (unsigned side = 0; side < 2; ++side)
      std::copy_n(device_->channel(c + side) + first, frames, out->channel(side));
  }
}

}  // namespace quarlo_module

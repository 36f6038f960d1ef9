#include "model/rack/stack_io/kau_group_out.h"

#include "model/music/gain.h"
#include "model/rack/module/module_stack.h"

namespace quarlo_module {

namespace {
constexpr unsigned kPropMidiOutputId = 1062;
constexpr unsigned kMuteOF = offsetOf(KAuGroupOut::kParams, 58), kPanOF = offsetOf(KAuGroupOut::kParams, 209),
                   kFaderOF = offsetOf(KAuGroupOut::kParams, 437);
}  // namespace

ModuleMeta* KAuGroupOut::createModuleMeta() {
  ModuleMeta* meta = ModuleType::createModuleMeta();
  const HeapScope heap;
  meta->controllerClassName = String::newFromCString(nullptr, "KCGroupOutCtlr");
  return meta;
}

void KAuGroupOut::initProductionData() {
  GroupOut::initProductionData();
  selectMidiOutput();
}

void KAuGroupOut::selectMidiOutput() {
  if (getEngineContext() && getEngineContext()->pluginMidi)
    getEngineContext()->pluginMidi->setSecondaryMidiOutputByOffset(auMidiOutputId_);
}

void KAuGroupOut::recalcVolume() {
  if (getGroup())
    targetVolume_ = getIntParamByOffset(kMuteOF) ? 0 : music::faderMMToRatio(getFloatParamByOffset(kFaderOF));
}

void KAuGroupOut::render(RenderContext* context) {
  sendMidi(context, !getIntParamByOffset(kMuteOF), nullptr);
  renderClips(context);
  MediaBufferAudio& out = *getAudioBuffer(context, kOutputPort, 0);
  if (!isPortConnected(kAudioPort, kInputPort, 0)) return out.zeroBufferData();
  const MediaBufferAudio& in = *getAudioBuffer(context, kInputPort, 0);
  applyFader(in, in.getNumChannels(), out, getFloatParamByOffset(kPanOF), music::kQuickRamp);
}

Object* KAuGroupOut::getProperty(unsigned propertyId, Object* arg) {
  return propertyId == kPropMidiOutputId ? Integer::newInteger(mm(), auMidiOutputId_)
                                         : GroupOut::getProperty(propertyId, arg);
}

void KAuGroupOut::setProperty(unsigned propertyId, Object* value, Object* arg) {
  if (propertyId != kPropMidiOutputId) return GroupOut::setProperty(propertyId, value, arg);
  if (const Integer* id = Integer::cast(value)) auMidiOutputId_ = id->getIntValue();
  selectMidiOutput();
}

}  // namespace quarlo_module

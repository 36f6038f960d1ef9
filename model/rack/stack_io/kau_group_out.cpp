/*
 * Renders the stack's output: each render call sends the MIDI, renders the clips, then writes the
 * input, with fader and pan applied, to the output port. Mute stops the MIDI directly, while for
 * the audio recalcVolume turns mute and volume into targetVolume_ beforehand.
 */
#include "model/rack/stack_io/kau_group_out.h"

#include "model/music/gain.h"
#include "model/rack/module/module_stack.h"

namespace quarlo_module {

void KAuGroupOut::initProductionData() {
  GroupOut::initProductionData();
  selectMidiOutput();
}

// An id set before the engine's plug-in MIDI exists is only kept; initProductionData comes here
// again to pass it on.
void KAuGroupOut::selectMidiOutput() {
  if (getEngineContext() && getEngineContext()->pluginMidi)
    getEngineContext()->pluginMidi->setSecondaryMidiOutputByOffset(auMidiOutputId_);
}

void KAuGroupOut::recalcVolume() {
  if (getGroup()) targetVolume_ = intValue(kMute) ? 0 : music::faderMMToRatio(floatValue(kVolume));
}

void KAuGroupOut::render(RenderContext* context) {
  sendMidi(context, !intValue(kMute), nullptr);
  renderClips(context);
  MediaBufferAudio& out = *audioOf(context, kAudioOut);
  // With nothing to read, the output port is still written, as silence.
  if (!isConnected(kAudioIn)) return out.zeroBufferData();
  const MediaBufferAudio& in = *audioOf(context, kAudioIn);
  applyFader(in, in.getNumChannels(), out, floatValue(kPan), music::kQuickRamp);
}

Object* KAuGroupOut::getProperty(unsigned propertyId, int index, Object* arg) {
  return propertyId == kPropMidiOutputId ? Integer::newInteger(mm(), auMidiOutputId_)
                                         : GroupOut::getProperty(propertyId, index, arg);
}

void KAuGroupOut::setProperty(unsigned propertyId, int index, Object* value, Object* arg) {
  if (propertyId != kPropMidiOutputId) return GroupOut::setProperty(propertyId, index, value, arg);
  if (const Integer* id = Integer::cast(value)) auMidiOutputId_ = id->getIntValue();
  selectMidiOutput();
}

}  // namespace quarlo_module

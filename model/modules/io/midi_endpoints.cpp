/*
 * Sends a copy of each incoming MIDI event to the output at the same frame, as long as the module
 * is neither bypassed nor muted.
 */
#include "model/modules/io/midi_endpoints.h"

namespace quarlo_module {

void MidiEndpointModule::preProdSetup(EngineContext* context) {
  StandardModule::preProdSetup(context);
  muteOffset_ = unsigned(getModuleMeta()->getOffsetForParamId(kMute));
}

void MidiEndpointModule::render(RenderContext* context) {
  MidiEvent *const *in = midiOf(context, kMidiIn), **out = midiOf(context, kMidiOut);
  const bool passes = !bypassed() && !getIntParamByOffset(muteOffset_);
  if (!passes) portOf(kMidiOut)->endNotes(0);
  for (unsigned i = 0; passes && i < context->controlFrames; ++i) {
    for (MidiEvent* event = in[i]; event; event = event->getNextEvent()) {
      midiTracker_.track(event);
      // Events are chained through themselves, so the output gets a clone; linking the original
      // there could break the input chain that this loop is still walking.
      addMidiOutputEvent(out, i, cloneOf(event));
    }
  }
  if (midiTracker_.getChanged()) setIntParamById(kActivity, int(midiTracker_.getActivityAsInt()));
}

}  // namespace quarlo_module

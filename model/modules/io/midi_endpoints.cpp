#include "model/modules/io/midi_endpoints.h"

namespace quarlo_module {

void MidiEndpointModule::fields(Fields& f) {
  StandardModule::fields(f);
  f.segment();
}

void MidiEndpointModule::render(RenderContext* context) {
  const bool passes = !bypassed() && !getIntParamById(kMute);
  const Port& in = *portOf(kMidiIn);
  MidiEvent** to = isConnected(kMidiOut) ? midiOf(context, kMidiOut) : nullptr;
  if (!passes && to && context->controlFrames) noteTracker_.allNotesOff(to, 0);
  if (in.isConnected() || in.hasLastEvents()) {
    MidiEvent* const* from = midiOf(context, kMidiIn);
    for (unsigned i = 0; passes && i < context->controlFrames; ++i) {
      for (MidiEvent* event = from[i]; event; event = event->getNextEvent()) {
        midiTracker_.track(event);
        if (!to) continue;
        noteTracker_.track(event);
        addMidiOutputEvent(to, i, static_cast<MidiEvent*>(event->clone()));
      }
    }
  }
  if (midiTracker_.getChanged()) setIntParamById(kActivity, int(midiTracker_.getActivityAsInt()));
}

}  // namespace quarlo_module

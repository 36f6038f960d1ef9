#include "model/modules/io/midi_endpoints.h"

namespace quarlo_module {

void MidiEndpointModule::preProdSetup(EngineContext* context) {
  StandardModule::preProdSetup(context);
  muteOffset_ = unsigned(getModuleMeta()->getOffsetForParamId(kMute));
}

// Another device is chosen, or the module is deleted: the note-offs to come would not reach what sounds.
void MidiEndpointModule::portWillBeDisconnected(Port* own, Port*) {
  if (!own->isInput()) own->leaveNotes(noteTracker_);
}

void MidiEndpointModule::render(RenderContext* context) {
  const bool passes = !bypassed() && !getIntParamByOffset(muteOffset_);
  const Port& in = *portOf(kMidiIn);
  MidiEvent** to = isConnected(kMidiOut) ? midiOf(context, kMidiOut) : nullptr;
  const bool hears = in.isConnected() || in.hasLastEvents();
  if (!(passes && hears) && to && context->controlFrames) noteTracker_.allNotesOff(to, 0);
  if (hears) {
    MidiEvent* const* from = midiOf(context, kMidiIn);
    for (unsigned i = 0; passes && i < context->controlFrames; ++i) {
      for (MidiEvent* event = from[i]; event; event = event->getNextEvent()) {
        midiTracker_.track(event);
        if (!to) continue;
        noteTracker_.track(event);
        addMidiOutputEvent(to, i, cloneOf(event));
      }
    }
  }
  if (midiTracker_.getChanged()) setIntParamById(kActivity, int(midiTracker_.getActivityAsInt()));
}

}  // namespace quarlo_module

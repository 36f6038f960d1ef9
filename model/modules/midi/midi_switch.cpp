/*
 * Chooses one of four MIDI inputs anew for each control frame and copies its events to the output.
 * The selector works from the previous choice, the clock, the trigger and the program signal. The
 * last choice of a pass is stored in kChoice, where the next pass picks it up.
 */
#include "model/modules/midi/midi_switch.h"

#include "model/modules/sequencers/param_ids.h"
#include "model/runtime/events/transport_ids.h"

namespace quarlo_module {

void MidiSwitch::handleEvent(Event* event) {
  ModuleType::handleEvent(event);
  if (event->getEventType() == kClockReset || event->getEventType() == kSeqReset) reset();
}

void MidiSwitch::reset() {
  clock_.resetTimer(true);
  if (intValue(kMode) != music::SwitchSelector::kClock) return;
  show(kChoice, 0);
  // An empty value equals no choice, so the next frame ends the notes even if input 0 was already
  // chosen.
  heard_.reset();
}

void MidiSwitch::render(RenderContext* context) {
  MidiEvent** const inputs[] = {midiOf(context, kInA), midiOf(context, kInB), midiOf(context, kInC),
                                midiOf(context, kInD)};
  const float *trigger = cvOf(context, kTriggerIn), *program = cvOf(context, kProgramIn);
  const double* beats = beatsOf(context, kClockIn);
  MidiEvent** out = midiOf(context, kMidiOut);
  const music::SwitchSelector::Settings settings{int(std::size(inputs)), intValue(kMode), intValue(kBeatLength),
                                                 intValue(kProgRange)};
  int choice = intValue(kChoice);
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    clock_.readClock(beats[i]);
    choice = selector_.next(settings, choice, clock_.isNewBeat(), trigger[i], program[i]);
    // This comes before the copying, so the old notes are dealt with before the new input's events
    // join the same frame.
    if (std::exchange(heard_, choice) != choice) portOf(kMidiOut)->endNotes(i);
    // Each event is itself a link in its input's chain, so a copy goes out and the chain stays
    // whole.
    for (MidiEvent* event = inputs[choice][i]; event; event = event->getNextEvent())
      addMidiEvent(out[i], cloneOf(event));
  }
  show(kChoice, choice);
}

}  // namespace quarlo_module

/*
 * Queues program changes as plain numbers and sends them at the first frame of the next pass.
 * Commands, resets, parameters and presets all lead to sendProgramChange, which copies the
 * settings as they are at that moment; render then empties the queue in order.
 */
#include "model/modules/midi/prog_change.h"

#include <algorithm>

#include "model/modules/midi/midi_numbers.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/transport_ids.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

void ProgChange::sendProgramChange() {
  const auto fromOne = [](int number) { return dataByteOf(std::max(number, 1) - 1); };
  // With all 8 places taken the count stays at 8, so the newest change overwrites the eighth and
  // is still sent last.
  numPending_ = std::min(numPending_ + 1, pending_.size());
  pending_[numPending_ - 1] = {channelField(intValue(kChannel)), fromOne(intValue(kBankMsb)),
                               fromOne(intValue(kBankLsb)), fromOne(intValue(kProgram)), intValue(kWithBank) > 0};
}

void ProgChange::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  if (type != kSendProgram) ModuleType::handleEvent(event);
  if (type == kSendProgram || (type == kClockReset && intValue(kSendOnReset) == 1)) sendProgramChange();
}

void ProgChange::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  if (id == kSendNow && newValue.asInt() == 1) sendProgramChange();
}

void ProgChange::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  // Presets set before the first pass queue nothing here; render makes up for them with a single
  // change.
  if (hasPlayed_ && intValue(kSendOnPreset) == 1) sendProgramChange();
}

void ProgChange::render(RenderContext* context) {
  if (!context->controlFrames) return;
  // If a command or a reset has already queued a change, no further one is added for the preset.
  if (!std::exchange(hasPlayed_, true) && !numPending_ && intValue(kSendOnPreset) == 1) sendProgramChange();
  MidiEvent*& out = midiOf(context, kMidiOut)[0];
  for (const Change& change : std::span(pending_).first(std::exchange(numPending_, 0))) {
    // The bank goes first, because a receiver applies it with the program change that follows.
    // Controller values are passed as shares, so byte 64 goes in as 64 / 127.
    if (change.withBank) {
      addMidiEvent(out, MidiEvent::newCcEvent(mm(), change.channel, midi::kBankSelectMsb,
                                              float(change.msb) / midi::kHighestDataByte));
      addMidiEvent(out, MidiEvent::newCcEvent(mm(), change.channel, midi::kBankSelectLsb,
                                              float(change.lsb) / midi::kHighestDataByte));
    }
    addMidiEvent(out, MidiEvent::newProgChangeEvent(mm(), change.channel, change.program));
  }
}

}  // namespace quarlo_module

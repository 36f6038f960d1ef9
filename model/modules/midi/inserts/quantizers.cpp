/*
 * Gives each incoming note a new pitch, or none, by a built-in scale, by the musician's maps or by
 * a fixed arithmetic pattern. Each noteOn plays at most one note, on the channel and with the
 * velocity of the input. Only ProgQuantizer remembers anything between notes: the last input
 * pitch, which tells whether the melody falls.
 */
#include "model/modules/midi/inserts/quantizers.h"

#include "model/music/scale.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/transport_ids.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

void NoteQuantizer::noteOn(const MidiEvent& event, Answer& answer) {
  const float note = event.getNoteNum();
  const int scale = intValue(kScale);
  // Scale 0 passes the pitch as it came, with any fraction.
  answer.play(scale > 0 ? music::limitValue(music::quantizePitch(note, scale, intValue(kKey)), 0, midi::kHighestNote)
                        : note);
}

void ProgQuantizer::initProductionData() {
  ModuleType::initProductionData();
  subscribeToEngineEvents({kClockStop});
}

// Keys may still be down, so no note ends here.
void ProgQuantizer::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  if (type != kClockStop && type != kClockToStart && type != kClockReset) return ModuleType::handleEvent(event);
  // From 0 the next note counts as rising, unless it is note 0 itself.
  lastInNote_ = 0;
}

void ProgQuantizer::noteOn(const MidiEvent& event, Answer& answer) {
  // Stored before the mute test, so muted notes steer the direction too. A repeated note counts as
  // falling.
  const bool falls = event.getNoteNum() <= std::exchange(lastInNote_, event.getNoteNum());
  const int pitch = music::toWhole(event.getNoteNum());
  // Semitones above the key: note 67 with key 2 gives 65 % 12 = 5. Only a note below the key
  // itself, such as 1 with key 2, gives a negative degree; it is played unmapped.
  const int degree = (pitch - music::limitIntValue(intValue(kKey), 0, kSemitones - 1)) % int(kSemitones);
  if (degree < 0) {
    error("ProgQuantizer.QP2, invalid noteNum: %d\n", degree);
    return answer.play(float(dataByteOf(pitch)));
  }
  const auto item = unsigned(degree);
  if (intValue(kNoteMute, item) == 1) return;
  const int offset =
      falls && intValue(kMapMode) == kDualMap ? intValue(kDescendingMap, item) : intValue(kAscendingMap, item);
  answer.play(music::limitValue(float(pitch) + float(offset), 0, midi::kHighestNote));
}

// Two of every three notes are in the scale; the lower position is the upper one a semitone on.
std::optional<int> PelgScale::imageOf(int note, int mode) {
  constexpr int kFirstNote = 12, kRanks = 64;
  const int shift = mode == kEncodeLower || mode == kDecodeLower;
  if (mode == kEncodeUpper || mode == kEncodeLower) {
    // Numbers the scale notes in order. Upper position: 16 is 4 above 12, so rank 3, and becomes
    // 6; 14 is 2 above and is dropped.
    const int above = note - shift - kFirstNote, rank = 2 * (above / 3) + above % 3;
    if (above >= 0 && above % 3 != 2 && rank < kRanks) return 2 * rank + shift;
  } else if (mode == kDecodeUpper || mode == kDecodeLower) {
    const int rank = note / 2;
    // Undoes the encoding: 6 is even, so upper, with rank 3, and becomes 12 + 3 + 1 = 16. A number
    // of the other parity is dropped.
    if (note >= 0 && note % 2 == shift && rank < kRanks) return kFirstNote + shift + 3 * (rank / 2) + rank % 2;
  }
  return {};
}

void PelgScale::noteOn(const MidiEvent& event, Answer& answer) {
  if (const auto note = imageOf(music::toWhole(event.getNoteNum()), intValue(kPelgramMode))) answer.play(float(*note));
}

}  // namespace quarlo_module

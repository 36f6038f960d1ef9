/*
 * Turns a gate signal into note ons and note offs, with pitch and velocity read at the frame where
 * a note starts. render looks for changes of the gate, takes the old notes out of heldNotes_, and
 * has release and startNotes send ends and starts in the order that legato asks for. Panic, clock
 * stop, timeline mute and reset only set a flag, which the next pass turns into events, so MIDI is
 * written during render alone.
 */
#include "model/modules/midi/note_gen.h"

#include <cmath>

#include "model/music/scale.h"
#include "model/music/units.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/clock_message.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

using namespace quarlo_event;

void NoteGen::fields(Fields& f) {
  ModuleType::fields(f);
  if (f.getMagicCode() == kMagicCodeBinary2) f.segment();  // the only format that has a level for this type
}

void NoteGen::initProductionData() {
  ModuleType::initProductionData();
  subscribeToEngineEvents({kMidiPanic, kClockStop});
}

void NoteGen::autoConnect() {
  autoConnectPort(kIntervalIn, kCvPort, kIntervalSignal, kOutputPort);
  autoConnectPort(kGateIn, kCvPort, kGateSignal, kOutputPort);
  autoConnectPort(kVelocityIn, kCvPort, kVelocitySignal, kOutputPort);
  autoConnectPort(kMidiOut, kMidiPort, kPlainSignal, kInputPort);
}

void NoteGen::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kMidiPanic:
      panicPending_ = true;
      return;
    case kClockStop:
    case kClockToStart:
      notesOffPending_ = true;
      return;
  }
  ModuleType::handleEvent(event);
}

void NoteGen::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  paramWasStored(*currPreset(), id);
}

// Keeps kBaseNote in step with key and octave, since render reads its base from there. Octave 5
// with key 2 gives 12 * 5 + 2 = 62.
void NoteGen::paramWasStored(Preset& preset, unsigned id) {
  if (id != kKey && id != kOctave) return;
  const float note = 12 * preset.getParamById(kOctave).asFloat() + preset.getParamById(kKey).asFloat();
  preset.setParamById(kBaseNote, music::toWhole(note));
}

void NoteGen::setTimelineMute(bool mute) {
  ModuleType::setTimelineMute(mute);
  // Unmuting must not take back an end that still waits, so the flag is added to and not
  // overwritten.
  notesOffPending_ |= mute;
}

void NoteGen::reset() {
  ModuleType::reset();
  notesOffPending_ = true;
  // A gate that is still open then counts as newly opened, and its note starts again.
  lastGate_ = 0;
}

// The voices are empty afterwards, so a second call with the same ones sends nothing. The last
// call in render relies on that.
void NoteGen::release(MidiEvent** out, unsigned frame, Voices& voices) {
  for (auto& held : voices) {
    if (held)
      addMidiOutputEvent(out, frame, MidiEvent::newNoteOffEvent(mm(), held->channel, held->note, held->velocity));
    held.reset();
  }
}

float NoteGen::voicePitch(float note) const {
  const float pitch = music::limitValue(note, 0, midi::kHighestNote);
  const int scale = intValue(kQuantizeMode);
  // Limited once more, because quantizing may move a pitch at the edge out of the range.
  return scale > 0 ? music::limitValue(music::quantizePitch(pitch, scale, intValue(kKey)), 0, midi::kHighestNote)
                   : pitch;
}

// Starts the main voice and the subs that are not muted. Old notes that a new one replaces are
// ended here and taken out of ending; the others are left for the caller.
void NoteGen::startNotes(RenderContext* context, MidiEvent** out, unsigned frame, float note, float velocity,
                         Voices& ending) {
  const int mainChannel = intValue(kChannel);
  const auto start = [&](unsigned voice, int channel, float pitch) {
    const Held& held = heldNotes_[voice].emplace(Held{unsigned(channel - 1) & midi::kChannelBits, pitch, velocity});
    Voices replaced;  // ended afterwards, they would take the new note with them
    // Say the main voice goes from 60 to 64 while a sub with offset -4 now plays 60 on the same
    // channel. The old 60 is ended just before the sub starts, and the swap keeps render from
    // ending it again.
    for (size_t v = 0; v < ending.size(); ++v)
      if (ending[v] && ending[v]->channel == held.channel && ending[v]->note == pitch) replaced[v].swap(ending[v]);
    release(out, frame, replaced);
    addMidiOutputEvent(out, frame, MidiEvent::newNoteOnEvent(mm(), held.channel, pitch, velocity));
  };
  start(0, mainChannel, note);
  const auto startSub = [&](unsigned voice, int channel, int offset, const float* moved) {
    // The sum is rounded before it is quantized: note 60, offset 7 and a signal of 0.4 make 67.4,
    // which becomes 67. A channel of 0 means the main one.
    start(voice, channel ? channel : mainChannel, voicePitch(std::round(float(offset) + note + moved[frame])));
  };
  if (!intValue(kSub1Mute)) startSub(1, intValue(kSub1Channel), intValue(kSub1Offset), cvOf(context, kSub1In));
  if (!intValue(kSub2Mute)) startSub(2, intValue(kSub2Channel), intValue(kSub2Offset), cvOf(context, kSub2In));
  lastNote_ = note;
}

void NoteGen::render(RenderContext* context) {
  const unsigned frames = context->controlFrames;
  if (!frames) return;
  const float *interval = cvOf(context, kIntervalIn), *gate = cvOf(context, kGateIn),
              *velocityIn = cvOf(context, kVelocityIn);
  MidiEvent** out = midiOf(context, kMidiOut);
  if (std::exchange(panicPending_, false)) {
    debug("NoteGen: send Panic!\n");
    constexpr unsigned kPanicChannels = 15;
    for (unsigned c = 0; c < kPanicChannels; ++c) addMidiOutputEvent(out, 0, MidiEvent::newAllNotesOffCcEvent(mm(), c));
  }
  // Stands before the bypass return so that switching bypass on ends what still sounds. In later
  // bypassed passes there is nothing held and nothing is sent.
  if (std::exchange(notesOffPending_, false) || bypassed()) release(out, 0, heldNotes_);
  if (bypassed()) return;

  const bool legato = intValue(kLegato), muted = intValue(kMute) || getTimelineMute();
  const auto baseNote = float(intValue(kBaseNote));
  const float velocityScale = floatValue(kVelocityScale), velocityBase = floatValue(kVelocityBase);
  for (unsigned i = 0; i < frames; ++i) {
    // Written with "not above 0" so that a NaN counts as a closed gate.
    bool gateOn = !(lastGate_ > 0) && gate[i] > 0, gateOff = lastGate_ > 0 && !(gate[i] > 0);
    lastGate_ = gate[i];
    const float note = voicePitch(std::round(interval[i]) + baseNote);
    // Under an open legato gate a new pitch is an end and a start at once: going from 60 to 62
    // plays 62 without a new gate.
    if (legato && gate[i] > 0 && !muted && note != lastNote_) gateOn = gateOff = true;
    if (!gateOn && !gateOff) continue;

    const float velocity = music::limitValue(velocityScale * velocityIn[i] + velocityBase, 0, 1);
    // MIDI reads a note on with velocity 0 as a note off, so such a note is not started.
    const bool starts = gateOn && velocity != 0 && !muted;
    // Legato notes begin before the old ones end, but for one that takes its own place.
    const bool overlaps = legato && starts && note != lastNote_;
    // Taken out first, because startNotes fills heldNotes_ anew while the old notes are still
    // needed for their ends.
    Voices old = gateOff || starts ? std::exchange(heldNotes_, {}) : Voices{};
    if (!overlaps) release(out, i, old);
    if (starts) {
      startNotes(context, out, i, note, velocity, old);
    } else if (!legato) {
      lastNote_ = 0;
    }
    // After an overlap this ends the old notes behind the new ones. Otherwise they have been
    // released above and this sends nothing.
    release(out, i, old);
  }
}

}  // namespace quarlo_module

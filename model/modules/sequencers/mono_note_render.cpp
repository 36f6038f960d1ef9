/*
 * Turns the steps of a one-voice sequencer into control outputs and MIDI, one block at a time.
 * While the transport runs, each frame goes through renderFrame, which settles the step, applies
 * pending recording or erasing, writes the outputs, and then adds pitch bend, note and controller
 * events in that order. While it is stopped, the outputs show step 0. Sequenced and manual notes
 * share renderNoteEvents, which tells them apart by the note list it is handed. What was last sent
 * is remembered between blocks, so that bends can be undone and unchanged controller values
 * skipped.
 */
#include <algorithm>

#include "model/modules/sequencers/mono_note.h"
#include "model/modules/sequencers/note_step.h"
#include "model/music/scale.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

// render fills this by position, so the order of the fields must match the initializer there.
struct MonoNote::Buffers : StepBuffers {
  const float *intervalIn, *velocityIn;
  float *interval, *velocity, *cv[3];
  unsigned channel;
};

void MonoNote::render(RenderContext* context) {
  const Buffers b{stepBuffers(context, cvOf(context, kNsGateOutPortID)),
                  cvOf(context, kMnPitchInPortID),
                  cvOf(context, kMnVelocityInPortID),
                  cvOf(context, kSeqCtlOutPortID),
                  cvOf(context, kMnVelocityOutPortID),
                  {cvOf(context, kMnCv1OutPortID), cvOf(context, kMnCv2OutPortID), cvOf(context, kMnCv3OutPortID)},
                  wireChannel(intValue(kMnMidiChannelID))};
  // When beginBlock declines, nothing more is written and endBlock is not called.
  if (!beginBlock(context, b)) return;
  if (context->transportRunning) {
    for (unsigned i = 0; i < context->controlFrames; ++i) renderFrame(context, b, i);
  } else {
    renderStopped(context, b);
    // Frame 0 exists only if the block has frames.
    if (context->controlFrames) centreWheel(b.midiOut, 0);
    for (unsigned i = 0; i < context->controlFrames; ++i) {
      writeStep(b, i, 0, 0);
      // Replaces the interval that writeStep has just stored with the plain value of step 0 plus
      // the input.
      b.interval[i] = floatValue(kSeqStepValueID, 0) + b.intervalIn[i];
    }
  }
  endBlock(context, b);
}

void MonoNote::renderFrame(RenderContext* context, const Buffers& b, unsigned i) {
  // Outside a run the outputs hold the current step without humanizing, and any bend is undone.
  if (!followRunState(context, b, i)) {
    centreWheel(b.midiOut, i);
    return writeStep(b, i, currStep(), 0);
  }
  const StepState state = playStep(context, b, i);
  const int step = state.step;
  const bool legato = intValue(kMnLegatoModeID) && step < seqSize();  // one that was cut off sounds on as it is
  // Both edits come before the gate and pitch are read, so the step is heard as it was just
  // recorded or erased. If both apply, erasing comes last and wins.
  if (state.isNew && realtimeRecChords_.numNotes()) realtimeRecNewStep(step);
  if (state.isNew && perfCtlrSubMode_ == kEraseSteps) clearStep(step);

  const float gate = b.gate[i] = isSilent(step) ? 0 : gateValue();
  writeStep(b, i, step, humanizeAt(i));
  // The glide goes before the notes, so the event that centres the wheel is added ahead of the
  // note-on of a new step.
  renderGlide(context, b, i, state);

  const GateEdges edges = gateEdges(gate);
  const float transpose = intValue(kSeqMidiTransposeID) == kTransposeByKeys ? float(getMidiTransOffset()) : 0;
  const float interval = floatValue(kSeqStepValueID, step) + b.intervalIn[i];
  // A base of 60, a step of 7, no input and keys that transpose by 2 give 69.
  const float pitch =
      music::limitValue(interval + float(intValue(kNsBaseNoteNumID)) + transpose, 0, midi::kHighestNote);
  renderNoteEvents(context,
                   {i, edges.noteOn, edges.noteOff, gate, pitch, b.velocity[i], legato, intValue(kNsBasePitchNoteID),
                    intValue(kMnQuantizeModeID), b.channel, step, state.isNew, b.intervalIn[i] + transpose},
                   b.midiOut, soundingNotes_);
  if (state.isNew) sendStepControllers(b, i, step);
}

std::array<float, 3> MonoNote::controllerValues(int step) const {
  return {floatValue(kMnCc1ID, step), floatValue(kMnCc2ID, step), floatValue(kMnCc3ID, step)};
}

void MonoNote::writeStep(const Buffers& b, unsigned i, int step, float humanize) {
  b.interval[i] = getIntervalOutputValue(step);
  b.velocity[i] = stepVelocity(step, b.velocityIn[i], humanize);
  const auto values = controllerValues(step);
  for (unsigned k = 0; k < values.size(); ++k) b.cv[k][i] = values[k];
}

void MonoNote::renderGlide(RenderContext* context, const Buffers& b, unsigned i, StepState state) {
  // An empty bentChannel_ also differs from the channel, but centreWheel then does nothing.
  // Otherwise the old channel is centred before bends start on the new one.
  if (bentChannel_ != b.channel) centreWheel(b.midiOut, i);
  if (!state.isNew) {
    const auto amount = glide_.next(stepTimer_.getTimerValue(), float(context->msPerControlFrame));
    if (!amount) return;
    // Set just when a bend is sent, so that centreWheel knows which channel to put back.
    bentChannel_ = b.channel;
    return addMidiOutputEvent(b.midiOut, i, MidiEvent::newPitchWheelEvent(mm(), b.channel, *amount));
  }
  const unsigned lane = unsigned(state.step);
  const int mode = intValue(kMnPitchGlideModeID);
  const bool glides = mode == kGlideAlways || (mode == kGlideWhenTied && floatValue(kNsGateLenID, lane) == 1);
  // The glide aims at the step that follows, so run_.nextStep must already be chosen: from 3 to 10
  // it is 7 upwards.
  const float interval = floatValue(kSeqStepValueID, run_.nextStep) - floatValue(kSeqStepValueID, lane);
  // A step that does not glide still starts with an amount of 0, which replaces the glide of the
  // step before.
  glide_.startStep(glides ? floatValue(kMnPitchGlideID, lane) : 0, gateGenerator_.getGateTime(), interval,
                   float(intValue(kMnBendRangeID)));
  centreWheel(b.midiOut, i);
}

void MonoNote::centreWheel(MidiEvent** out, unsigned i) {
  if (!bentChannel_) return;
  // The exchange empties bentChannel_, so one bend is centred once, and on the channel where it
  // was made.
  addMidiOutputEvent(out, i, MidiEvent::newPitchWheelEvent(mm(), *std::exchange(bentChannel_, std::nullopt), 0));
}

// Only what has changed.
void MonoNote::sendStepControllers(const Buffers& b, unsigned i, int step) {
  const auto values = controllerValues(step);
  for (unsigned k = 0; k < values.size(); ++k) {
    const int number = intValue(kMnCcNumID, k);
    const float value = values[k];
    // A controller number of 0 or less turns the lane off. The last value is stored only when an
    // event goes out.
    if (number <= 0 || number > midi::kHighestDataByte || value == lastCcValueSent_[k]) continue;
    lastCcValueSent_[k] = value;
    addMidiOutputEvent(b.midiOut, i, MidiEvent::newCcEvent(mm(), b.channel, unsigned(number), value));
  }
  const float pressure = floatValue(kMnAftertouchID, step);
  if (pressure == lastAftertouchSent_) return;
  lastAftertouchSent_ = pressure;
  addMidiOutputEvent(b.midiOut, i, MidiEvent::newChannelPressureEvent(mm(), b.channel, pressure));
}

// Notes --------------------------------------------------------------------------------------------------------------

void MonoNote::renderNoteEvents(RenderContext*, NoteFrame f, MidiEvent** out, NoteList& sounding) {
  if (f.quantizeMode > 0)
    f.pitch = music::limitValue(music::quantizePitch(f.pitch, f.quantizeMode, f.root), 0, midi::kHighestNote);
  const SoundingNote note{f.channel, f.pitch, f.velocity};
  const bool own = &sounding == &soundingNotes_;
  // With nothing sounding, an open gate starts a note on a new step only, not in each frame. With
  // a note sounding, a different key is enough. Setting both flags leads into the replacement
  // below.
  if (own && f.gate > 0 && f.legato && (sounding.empty() ? f.isNewStep : !sounding[0].sameKey(note)))
    f.noteOn = f.noteOff = true;  // a gate that stays open while the pitch moves, or after all notes were ended
  if (!f.noteOn && !f.noteOff) return;

  const auto send = noteSender(out, f.frame);
  // Notes for any other list are started and added; they are not ended here.
  if (!own) {
    send(note, true);
    return sounding.push_back(note);
  }
  // Legato notes overlap, but for a note that takes its own place.
  const bool overlaps = f.legato && !sounding.empty() && !sounding[0].sameKey(note);
  // In legato the new note starts before the old one ends: 60 to 62 sends on 62, then off 60.
  // Without it the order is off 60, on 62. The same key must end first, or its note-off would cut
  // the new note.
  if (f.noteOn && overlaps) send(note, true);
  music::endChord(sounding, send);
  if (!f.noteOn) return;
  if (!overlaps) send(note, true);
  sounding.push_back(note);
}

void MonoNote::playManualNotes(RenderContext* context) {
  // The step gives just its pitch; gate and velocity are fixed at 0.5, and the note starts at
  // frame 0. Because it goes into manualNotes_, the sequenced note sounds on beside it.
  const int step = manualStepToPlay_;
  const float pitch = float(intValue(kNsBaseNoteNumID)) + floatValue(kSeqStepValueID, step);
  const float transpose = intValue(kSeqMidiTransposeID) == kTransposeByKeys ? float(getMidiTransOffset()) : 0;
  renderNoteEvents(context,
                   {0, true, false, 0.5f, music::limitValue(pitch, 0, midi::kHighestNote), 0.5f, false,
                    intValue(kNsBasePitchNoteID), intValue(kMnQuantizeModeID), wireChannel(intValue(kMnMidiChannelID)),
                    step, true, cvOf(context, kMnPitchInPortID)[0] + transpose},
                   midiOf(context, kNsMidiOutPortID), manualNotes_);
  ModuleType::playManualNotes(context);
}

}  // namespace quarlo_module

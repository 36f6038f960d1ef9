/*
 * Declares a note-on processor and a module that has settings and ports but no note handling of
 * its own. NoteProcessor leaves rendering and note endings to NoteInsert and supplies three hooks:
 * the mute state, the seeding at the start of a part, and the answer to a note-on. Its settings
 * are read when a note arrives, so a sounding note is not altered by a later change.
 */
#pragma once
#include "model/modules/midi/inserts/note_insert.h"

namespace quarlo_module {

// Drops notes by chance, and bends the pitch and velocity of the others. The same seed decides the same way again.
class NoteProcessor final : public ModuleType<NoteProcessor, NoteInsert> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("npro"), "NoteProcessor", "NoteProcessor"}, "Note Processor", "Qz05_NoteProcessor"};
  enum Param : unsigned {
    kMute = 58,
    kMuteInput = 279,  // off: the notes that come in sound beside what is made of them
    kSeed = 280,
    // In percent: the draw is compared with this value divided by 100.
    kProbability = 298,
    // Stretches the distance from the centre. Around 60, a scale of 2 takes note 64 to 68, and a
    // scale of -1 mirrors it to 56.
    kPitchScale = 299,
    kPitchOffset = 300,
    // Reaches both ways: with 12, a draw of 0.75 adds 0.75 * 24 - 12 = 6 semitones, and a draw of
    // 0.25 takes 6 away.
    kPitchRandom = 301,
    kPitchCenter = 303,
    kVelocityScale = 57,
    // Velocity runs from 0 to 1 and is limited to that after the sum, so with scale 1 an offset of
    // 1 already gives full velocity. A result of 0 plays no varied note.
    kVelocityOffset = 305,
    // Unlike the pitch amount, it is not centred: the draw times this value is added as it is.
    kVelocityRandom = 306,
    kVelocityCenter = 308,
  };
  // The defaults change nothing: note 64 gives (64 - 60) * 1 + 60 = 64, and velocity 0.8 gives
  // (0.8 - 0.5) * 1 + 0.5 = 0.8.
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {intParam(kMute, "Mute", kPfAssignable, 0, 1, 0), intParam(kMuteInput, "MuteInput", kPfAssignable, 0, 1, 1),
       intParam(kSeed, "Seed", kPfAssignable | kPfNotify, 0, 9999, 0),
       intParam(kProbability, "Probability", kPfAssignable, 0, 100, 100),
       floatParam(kPitchScale, "PitchScale", kPfAssignable, -100, 100, 1),
       floatParam(kPitchOffset, "PitchOffset", kPfAssignable, -127, 127, 0),
       floatParam(kPitchRandom, "PitchRandom", kPfAssignable, 0, 127, 0),
       intParam(kPitchCenter, "PitchCenter", kPfAssignable, 0, 127, 60),
       floatParam(kVelocityScale, "VelocityScale", kPfAssignable, -4, 4, 1),
       floatParam(kVelocityOffset, "VelocityOffset", kPfAssignable, -100, 100, 0),
       floatParam(kVelocityRandom, "VelocityRandom", kPfAssignable, 0, 127, 0),
       floatParam(kVelocityCenter, "VelocityCenter", kPfAssignable, 0, 1, 0.5f), kInRow, kOutRow});

  void fields(Fields&) override;
  void preProdSetup(EngineContext*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;

 private:
  void beginPart() override;
  // Bypass outranks it: NoteInsert::render does not ask for the mute while the module is bypassed.
  bool isMuted() const override { return intValue(kMute); }
  void noteOn(const MidiEvent&, Answer&) override;

  // Made anew in preProdSetup; beginPart and noteOn use it without a check, so that has to run
  // before the first render.
  Ref<RandomNumber> chance_;
  // Empty means that the generator must be seeded before its next use.
  std::optional<int> seed_;  // that it was given last
};

// Files may hold one. It is in no library, and sends nothing.
class NoteCloud final : public ModuleType<NoteCloud> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("mcld"), "NoteCloud", "NoteCloud"}, "Note Cloud", "Qz05_NoteCloud"};
  // Mute, MuteInput and Seed have the same numbers as in NoteProcessor, but MuteInput is off by
  // default here and Seed ends at 1000, not 9999.
  enum Param : unsigned {
    kMute = 58,
    kChannel = 35,
    kMuteInput = 279,
    kSeed = 280,
    kDensity = 281,
    kPolyphony = 282,
    kMinLength = 283,
    kMaxLength = 284,
    kNoteLength = 297,
    kTimeSpread = 296,
    kPitchSpread = 285,
    kPitchMode = 286,
    kPitchDefault = 287,
    kPitchAttack = 288,
    kPitchDecay = 289,
    kVelocitySpread = 290,
    kVelocityMode = 291,
    kVelocityDefault = 292,
    kVelocityAttack = 293,
    kVelocityDecay = 294,
  };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {intParam(kMute, "Mute", 0, 0, 1, 0),
                                       intParam(kChannel, "Midi Channel", 0, 0, 15, 0),
                                       intParam(kMuteInput, "MuteInput", 0, 0, 1, 0),
                                       intParam(kSeed, "Seed", 0, 0, 1000, 0),
                                       floatParam(kDensity, "Density", 0, 0.001f, 20, 1),
                                       intParam(kPolyphony, "Polyphony", 0, 1, 4, 1),
                                       intParam(kMinLength, "CloudLengthMin", 0, 1, 100, 10),
                                       intParam(kMaxLength, "CloudLengthMax", 0, 1, 100, 10),
                                       floatParam(kNoteLength, "NoteLength", 0, 0.001f, 10, 0.1f),
                                       floatParam(kTimeSpread, "TimeSpread", 0, 0, 100, 0),
                                       floatParam(kPitchSpread, "PitchSpread", 0, 0, 100, 12),
                                       intParam(kPitchMode, "PitchMode", 0, 0, 1, 0),
                                       intParam(kPitchDefault, "PitchDefault", 0, 1, 127, 60),
                                       intParam(kPitchAttack, "PitchAttack", 0, 0, 100, 33),
                                       intParam(kPitchDecay, "PitchDecay", 0, 0, 100, 33),
                                       floatParam(kVelocitySpread, "VelocitySpread", 0, 0, 100, 12),
                                       intParam(kVelocityMode, "VelocityMode", 0, 0, 1, 0),
                                       intParam(kVelocityDefault, "VelocityDefault", 0, 1, 127, 60),
                                       intParam(kVelocityAttack, "VelocityAttack", 0, 0, 100, 33),
                                       intParam(kVelocityDecay, "VelocityDecay", 0, 0, 100, 33),
                                       portParam(NoteInsert::kMidiIn, "MIDI In Port", 0),
                                       portParam(NoteInsert::kMidiOut, "MIDI Out Port", 0)});
  // Refers to the ports of NoteInsert, so their ids agree with the two port rows that end kParams.
  static constexpr auto& kPorts = NoteInsert::kPorts;
};

}  // namespace quarlo_module

#pragma once
#include "model/modules/midi/inserts/note_insert.h"

namespace quarlo_module {

// What the quantizers store: a key, and for each semitone above it where its notes go. Only the custom scale plays by
// the maps.
class Quantizer : public NoteInsert {
 public:
  enum Param : unsigned {
    kKey = 36,
    kScale = 56,
    kMapMode = 472,
    kAscendingMap = 470,
    kDescendingMap = 471,
    kNoteMute = 381,
    kPelgramMode = 759,
  };
  enum MapMode : int { kSingleMap, kDualMap };
  static constexpr unsigned kSemitones = 12;

 protected:
  static constexpr unsigned kShown = kPfAssignable | kPfOneBased;
  static constexpr auto kKeyRows = extend(
      StandardModule::kParams, {intParam(kKey, "Base Note", kShown | kPfNotify, 0, 11, 0).internal("Base Pitch Note")});
  static constexpr ParamDecl kMapRows[] = {
      intParam(kMapMode, "Note Map Mode", kShown, 0, 1, 0),
      intParam(kAscendingMap, "Ascending Note Map", kShown, -24, 24, 0, kSemitones),
      intParam(kDescendingMap, "Descending Note Map", kShown, -24, 24, 0, kSemitones),
      intParam(kNoteMute, "Note Mute", kShown, 0, 1, 0, kSemitones)};
};

// Snaps notes to one of the built-in scales.
class NoteQuantizer final : public ModuleType<NoteQuantizer, Quantizer> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("nqnt"), "NoteQuantizer", "NoteQuantizer"}, "Note Quantizer", "Qz05_NoteQuantizer"};
  static constexpr auto kParams = extend(
      extend(extend(kKeyRows, {intParam(kScale, "Quantize Mode", kShown, 0, 14, 0)}), kMapRows), {kInRow, kOutRow});

 private:
  void noteOn(const MidiEvent&, Answer&) override;
};

// Moves or mutes each semitone by the musician's own map, with a second one for falling melodies.
class ProgQuantizer final : public ModuleType<ProgQuantizer, Quantizer> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("pqnt"), "ProgQuantizer", "ProgQuantizer"}, "Custom Scale", "Qz05_ProgQuantizer"};
  static constexpr auto kParams = extend(extend(kKeyRows, kMapRows), {kInRow, kOutRow});

  void initProductionData() override;
  void handleEvent(Event*) override;

 private:
  void noteOn(const MidiEvent&, Answer&) override;
  float lastInNote_ = 0;
};

// Between the scale of alternating half and whole steps, in its two positions, and every other note number.
class PelgScale final : public ModuleType<PelgScale, Quantizer> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("pelg"), "PelgScale", "PelgScale"}, "Pelgram Scale Quantizer", "Qz05_PelgScale"};
  static constexpr auto kParams = extend(
      extend(kKeyRows, kMapRows), {intParam(kPelgramMode, "Pelgram Scale Mode", kShown, 0, 3, 0), kInRow, kOutRow});
  enum Mode : int { kEncodeUpper, kEncodeLower, kDecodeUpper, kDecodeLower };
  static std::optional<int> imageOf(int note, int mode);  // none: it is dropped

 private:
  void noteOn(const MidiEvent&, Answer&) override;
};

}  // namespace quarlo_module

/*
 * Declares a module that owns a phrase and borrows most of its parameters from Sequencer without
 * deriving from it. phraseRows() filters the borrowed table while compiling, and kParams then
 * amends and extends the result. The phrase is reached either directly, through getSeqData() and
 * setSeqData(), or as a clone through the property kPhrase.
 */
#pragma once
#include "model/modules/sequencers/phrase/seq_data.h"
#include "model/modules/sequencers/sequencer.h"

namespace quarlo_module {

// The rows of other sequencers that a phrase sequencer has, in their order.
consteval auto phraseRows() {
  constexpr unsigned kLacking[] = {kSeqTriggerInPortID, kSeqClockInPortID, kSeqCtlOutPortID,
                                   kSeqDoubleSeqID,     kSeqClearSeqID,    kSeqMidiInputModeID};
  // The size counts on each lacking id standing in Sequencer::kParams exactly once. Were one
  // absent, the copy would run past the array and compiling would fail; were one there twice, an
  // empty row would remain at the end.
  std::array<ParamDecl, Sequencer::kParams.size() - std::size(kLacking)> rows{};
  std::ranges::copy_if(Sequencer::kParams, rows.begin(),
                       [&](const ParamDecl& row) { return std::ranges::count(kLacking, row.id) == 0; });
  return rows;
}

// A sequencer in the making: it holds a phrase that its editor draws, and plays nothing.
class PhraseSeq final : public ModuleType<PhraseSeq> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("pseq"), "PhraseSeq", "PhraseSeq"}, "Phrase Seq", "Qz05_PSeq"};
  // The clock input's row is left out by phraseRows() and declared anew here, next to the MIDI
  // output's.
  static constexpr auto kParams = extend(
      amend(phraseRows(),
            {intParam(kSeqClockDivNmrID, "RateNmr", Sequencer::kSet | kPfOneBased, 1, 32, 1),
             intParam(kSeqClockDivDnrID, "RateDnr", Sequencer::kSet | kPfOneBased, 1, 32, 1),
             intParam(kSeqCursorID, "Cursor", kPfAssignable | kPfOneBased, 0, 127, 0),
             intParam(kSeqIncrementCursorID, "Increment Cursor", Sequencer::kCursorKey | kPfAssignable, 0, 1, 0),
             intParam(kSeqDecrementCursorID, "Decrement Cursor", Sequencer::kCursorKey | kPfAssignable, 0, 1, 0)}),
      {portParam(kSeqClockInPortID, "Clock In Port", 0), portParam(kNsMidiOutPortID, "MIDI Out Port", 0)});
  static constexpr PortDecl kPorts[] = {Sequencer::kClockIn, {"MIDI Out", kMidiPort, kOutputPort, 0, kNsMidiOutPortID}};
  enum Property : unsigned { kPhrase = 1701 };

  void fields(Fields&) override;
  void initProductionData() override;
  void handleEvent(Event*) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void handleMidiCcAssign(unsigned id, unsigned index, float value) override {}

  SeqData* getSeqData() const { return phrase_; }  // null until the module is in an engine
  // The phrase is kept as given, not cloned, so later changes to that object show here too.
  void setSeqData(SeqData* phrase) { phrase_ = phrase; }
  // The row is found by its id, so reordering kParams does not break this.
  void calcBeatsPerStep() { rawSetFloatParamByOffset(offsetOf(kParams, kSeqBeatsPerStepID), beatsPerStepOf(*this)); }

 private:
  Ref<SeqData> phrase_;
};

}  // namespace quarlo_module

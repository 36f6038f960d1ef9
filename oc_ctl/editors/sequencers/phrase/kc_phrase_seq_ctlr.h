#pragma once
#include "model/modules/sequencers/phrase/seq_data.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "views/kv_seq_view.h"

// A phrase of the engine as a view reads it.
class QZR_K3A_KMSeqData final : public KVSeqView::DataSource {
 public:
  explicit QZR_K3A_KMSeqData(quarlo_model::SeqData* phrase) : phrase_(phrase) {}

  int numSteps() const override { return int(phrase_->getNumSteps()); }
  float beatLengthForStep(int step) const override { return phrase_->getBeatLengthForStep(size_t(step)); }
  int numEventsAtStep(int step) const override { return int(phrase_->numEventsAtStep(size_t(step))); }
  KVSeqView::Event atStep(int step, int eventIndex) const override {
    const auto [type, args] = phrase_->getEventInfo(size_t(step), size_t(eventIndex));
    return {type, args};
  }

 private:
  quarlo_base::Ref<quarlo_model::SeqData> phrase_;
};

// The panel of the phrase sequencer: it shows the phrase, and edits nothing.
class KCPhraseSeqCtlr final : public ModuleEditor<KCPhraseSeqCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCPhraseSeqCtlr"};

  void createBindings() override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void setSeqData(std::shared_ptr<QZR_K3A_KMSeqData>);  // null: there is none

 private:
  std::shared_ptr<QZR_K3A_KMSeqData> seqData_;
};

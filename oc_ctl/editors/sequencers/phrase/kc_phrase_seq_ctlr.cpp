/*
 * Shows a phrase that arrives as a property, wrapped as a data source for the view.
 */
#include "oc_ctl/editors/sequencers/phrase/kc_phrase_seq_ctlr.h"

#include "model/modules/sequencers/phrase/phrase_seq.h"
#include "oc_ctl/base/kc_main_ctlr.h"

void KCPhraseSeqCtlr::createBindings() {
  setup(block("_seqView"));
  out<KVSeqView>("_seqView").setHidden(mainCtlr()->isPlugin());
  // Asks for the phrase at the start; propertyChanged() takes it in.
  getProperty(quarlo_module::PhraseSeq::kPhrase);
}

void KCPhraseSeqCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId != quarlo_module::PhraseSeq::kPhrase) return ModuleEditor::propertyChanged(change);
  // A value that is null or of another type leaves no phrase to show.
  auto* phrase = dynamic_cast<quarlo_model::SeqData*>(change.value.get());
  setSeqData(phrase ? std::make_shared<QZR_K3A_KMSeqData>(phrase) : nullptr);
}

void KCPhraseSeqCtlr::setSeqData(std::shared_ptr<QZR_K3A_KMSeqData> data) {
  seqData_ = std::move(data);
  out<KVSeqView>("_seqView").setDataSource(seqData_);
  // The view has to read again after its source was replaced.
  out<KVSeqView>("_seqView").reloadData();
}

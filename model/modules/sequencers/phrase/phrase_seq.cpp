/*
 * Gives the module its first phrase, three notes rising by semitones from middle C on steps 0 to
 * 2, and answers requests for it. Readers get a clone, so what they change does not reach the
 * phrase held here.
 */
#include "model/modules/sequencers/phrase/phrase_seq.h"
#include "model/runtime/events/clock_message.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

void PhraseSeq::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.own(phrase_);
}

void PhraseSeq::initProductionData() {
  ModuleType::initProductionData();
  phrase_ = SeqData::newSeq(mm());
  for (size_t step = 0; step < 3; ++step)
    phrase_->addEventAtStep(
        quarlo_event::SeqEvent::newSeqEvent(mm(), quarlo_event::kNoteOn, float(midi::kMiddleC + step), 0.5f, 0.5f),
        step);
}

// What all sequencers are told is nothing to complain of.
void PhraseSeq::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  // The ranges compare plain event numbers: kSeqShiftLeft, 5002, lies in the first and is dropped,
  // but kSeqZeroValues, 5010, lies between the two and goes on to the base class.
  const bool isForSequencers = (type >= kSeqReset && type <= kSeqSelectAll) ||
                               (type >= kSeqEditSkips && type <= kSeqInvertValues) ||
                               type == quarlo_event::kClockLocate || type == quarlo_event::kClockReset;
  if (!isForSequencers) ModuleType::handleEvent(event);
}

Object* PhraseSeq::getProperty(unsigned propertyId, int index, Object* arg) {
  if (propertyId != kPhrase) return ModuleType::getProperty(propertyId, index, arg);
  return cloneOf(phrase_);
}

}  // namespace quarlo_module

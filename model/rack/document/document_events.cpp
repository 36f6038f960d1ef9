/*
 * Sends two kinds of standard message for the model, a notice to a domain's listeners and a report
 * to the one who asked, and tells whether this thread's memory is held.
 */
#include "model/rack/document/document_events.h"

#include "model/runtime/base/domain.h"
#include "model/runtime/events/standard.h"

namespace quarlo_model {

using quarlo_event::StandardMessage;

void notifyModelUpdateDone(Domain* domain, entityId id) {
  if (domain) domain->notify(StandardMessage::newStandardMsg(domain->mm(), kModelUpdateDone, id, id));
}

void olh_sendRtaReport(Domain* domain, entityId source, entityId requester, ArrayList* rows) {
  domain->sendMessage(StandardMessage::newStandardMsg(domain->mm(), kRtaReport, source, requester, nullptr, rows));
}

// A thread without a current memory counts as not held.
bool modelIsHeld() { return quarlo_base::currentMemory && quarlo_base::currentMemory->isHeld(); }

}  // namespace quarlo_model

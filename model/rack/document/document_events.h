#pragma once
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/entity.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/events/document_ids.h"
#include "model/runtime/events/transport_ids.h"

namespace quarlo_model {

void notifyModelUpdateDone(Domain*, entityId);
void olh_sendRtaReport(Domain* offlineDomain, entityId source, entityId requester, ArrayList* rows);

// Whether another thread reads this thread's objects right now (see MemoryManager::hold): lists and references must
// stay as they are.
bool modelIsHeld();

}  // namespace quarlo_model

/*
 * Builds the learn and unlearn commands, with the element's index wrapped as an object.
 */
#include "model/runtime/events/property.h"

#include "model/runtime/base/values.h"

namespace quarlo_event {

PropertyCommand* PropertyCommand::newLearnCmd(MemoryManager* mm, unsigned eventType, entityId source, entityId target,
                                              unsigned id, int index) {
  // A preset is named by its number alone, so index is ignored.
  Object* arg = eventType == kMidiLearnForPreset ? nullptr : quarlo_base::Integer::newInteger(mm, index);
  return newPropertyCmd(mm, eventType, source, target, id, arg);
}

}  // namespace quarlo_event

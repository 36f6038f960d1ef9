/*
 * Turns a plain Message, Command or StandardCommand into a StandardMessage with the same type,
 * source and target, so that one handler serves all three; an event of another class gives null.
 */
#include "model/dispatcher/event_routes.h"

#include "model/dispatcher/dispatcher.h"

namespace quarlo_model {

StandardMessage* asStandardMessage(Event* event) {
  const auto inPlaceOf = [](auto* request) {
    return StandardMessage::newStandardMsg(request->mm(), request->getEventType(), request->getSourceEid(),
                                           request->getTargetEid());
  };
  const uint32_t type = event->getTypeCode();
  // Type codes are compared, not cast: an event of a derived class may hold more than a
  // StandardMessage can carry, and is refused instead of being cut down.
  if (type == Message::kClass.typeCode) return inPlaceOf(as<Message>(event));
  if (type == Command::kClass.typeCode) return inPlaceOf(as<Command>(event));
  if (type != StandardCommand::kClass.typeCode) return nullptr;
  auto* command = as<StandardCommand>(event);
  StandardMessage* message = inPlaceOf(command);
  message->setArg(command->getArg());
  message->setValue(command->getValue());
  command->setArg(nullptr);  // they may travel on with the answer
  command->setValue(nullptr);
  return message;
}

void logUnexpectedClass(Dispatcher& dispatcher, const Event& event) {
  dispatcher.error("Dispatcher, event %u has an unexpected class: %s\n", event.getEventType(), event.classInfo().name);
}

}  // namespace quarlo_model

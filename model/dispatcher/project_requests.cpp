// Projects are made, read, saved and closed.
#include "model/dispatcher/document_reader.h"
#include "model/dispatcher/entity_handover.h"
#include "model/engine/app_engine.h"
#include "model/library/stack_templates.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {

// A command without a name makes an "Untitled" project, and a missing DefaultStack setting is
// passed on as an empty name. The reference number goes to the engine with the session.
void createNewSession(Dispatcher& dispatcher, ModelEditCommand* command) {
  const NewScope scope(dispatcher);
  const std::string name = command->getItemName() ? command->getItemName()->str() : "Untitled";
  const std::string defaultStack = dispatcher.getSettings().text("DefaultStack").value_or("");
  sendToEngine(dispatcher, createDefaultSession(dispatcher.mm(), dispatcher.getLibrary(), name, defaultStack),
               command->getRefNum());
}

// A command without a path is dropped with no answer, whereas a file that can't be read is
// answered with kOpenSessionFailed.
void openSession(Dispatcher& dispatcher, ModelEditCommand* command) {
  if (!command->getItemName()) return;
  const std::string path = command->getItemName()->str();
  const auto* recovered = dynamic_cast<const String*>(command->getArg());  // the path whose place it takes
  // A string as the argument selects recovery: the item name is then the file to read, the
  // argument the path it stands for.
  Session* session =
      recovered ? readRecoveredSession(dispatcher, path, recovered->str()) : readSession(dispatcher, path);
  if (session) return sendToEngine(dispatcher, session, command->getRefNum());
  auto* answer = StandardMessage::newStandardMsg(dispatcher.mm(), kOpenSessionFailed, dispatcher.getEntityId(),
                                                 command->getSourceEid(), nullptr, nullptr);
  // The failure carries the command's reference number, so the sender can match it to its request.
  answer->setRefNum(command->getRefNum());
  dispatcher.sendMessage(answer);
}

// The command itself travels on with a new target; its source and reference number aren't touched
// here.
void forwardToEngine(Dispatcher& dispatcher, ModelEditCommand* command) {
  command->setTargetEid(domainEntity(quarlo_base::kEngineDomain));
  dispatcher.sendCommand(command);
}

// The engine's message is reused: with its new type and source it reaches the user interface as
// coming from the dispatcher.
void sessionWasSaved(Dispatcher& dispatcher, Message* message) {
  message->setEventType(kFileSaveDone);
  message->setSourceEid(dispatcher.getEntityId());
  message->setTargetEid(domainEntity(quarlo_base::kUiDomain));
  dispatcher.sendMessage(message);
}

// The scope to free is that of the sender, so this relies on the message coming from an entity
// within the closed session.
void sessionWasClosed(Dispatcher& dispatcher, Message* message) {
  dispatcher.getDirectory().freeScope(message->getSourceEid().scope);
}

// Unlike sessionWasSaved, this leaves type and source alone, so the user interface still sees who
// sent it.
void forwardToUi(Dispatcher& dispatcher, Message* message) {
  message->setTargetEid(domainEntity(quarlo_base::kUiDomain));
  dispatcher.sendMessage(message);
}

}  // namespace

std::span<const Route> projectRoutes() {
  static constexpr Route kRoutes[] = {
      route<ModelEditCommand, createNewSession>(kCreateSession),
      route<ModelEditCommand, openSession>(kOpenSession),
      route<ModelEditCommand, forwardToEngine>(kSaveSession),
      route<ModelEditCommand, forwardToEngine>(kCloseSession),
      route<Message, sessionWasSaved>(kSessionSaved),
      route<Message, sessionWasClosed>(kSessionClosed),
      route<Message, forwardToUi>(kAddSession),
      route<Message, forwardToUi>(kSessionUiState),
      route<Message, forwardToUi>(kGroupAdded),
      route<Message, forwardToUi>(kModuleAdded),
  };
  return kRoutes;
}

}  // namespace quarlo_model

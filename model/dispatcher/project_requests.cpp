// Projects are made, read, saved and closed.
#include "model/dispatcher/document_reader.h"
#include "model/dispatcher/entity_handover.h"
#include "model/engine/app_engine.h"
#include "model/library/stack_templates.h"
#include "model/media/files/file_header.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {

void createNewSession(Dispatcher& dispatcher, ModelEditCommand* command) {
  const NewScope scope(dispatcher);
  const std::string name = command->getItemName() ? command->getItemName()->str() : "Untitled";
  const std::string defaultStack = dispatcher.getSettings().text("DefaultStack").value_or("");
  sendToEngine(dispatcher, createDefaultSession(dispatcher.mm(), dispatcher.getLibrary(), name, defaultStack),
               command->getRefNum());
}

void openSession(Dispatcher& dispatcher, ModelEditCommand* command) {
  if (!command->getItemName()) return;
  const std::string path = command->getItemName()->str();
  float build = 0;
  const auto* recovered = dynamic_cast<const String*>(command->getArg());  // the path whose place it takes
  if (Session* session = recovered ? readRecoveredSession(dispatcher, path, recovered->str(), &build)
                                   : readSession(dispatcher, path, &build))
    return sendToEngine(dispatcher, session, command->getRefNum());
  if (build > FileHeader::kBuildVersion) {
    dispatcher.userError(
        "The project: %s, was created with a newer version of Kaleidorum (Build: %f) and cannot be opened\n",
        path.c_str(), double(build));
  } else {
    dispatcher.userError(
        "There was an error reading the Kaleidorum project at %s, please contact Quarlo for further support.",
        path.c_str());
  }
  auto* answer = StandardMessage::newStandardMsg(dispatcher.mm(), kOpenSessionFailed, dispatcher.getEntityId(),
                                                 command->getSourceEid(), nullptr, nullptr);
  answer->setRefNum(command->getRefNum());
  dispatcher.sendMessage(answer);
}

void forwardToEngine(Dispatcher& dispatcher, ModelEditCommand* command) {
  command->setTargetEid(domainEntity(quarlo_base::kEngineDomain));
  dispatcher.sendCommand(command);
}

void sessionWasSaved(Dispatcher& dispatcher, Message* message) {
  message->setEventType(kFileSaveDone);
  message->setSourceEid(dispatcher.getEntityId());
  message->setTargetEid(domainEntity(quarlo_base::kUiDomain));
  dispatcher.sendMessage(message);
}

void sessionWasClosed(Dispatcher& dispatcher, Message* message) {
  dispatcher.getDirectory().freeScope(message->getSourceEid().scope);
}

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

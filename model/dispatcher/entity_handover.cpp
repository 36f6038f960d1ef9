#include "model/dispatcher/entity_handover.h"

namespace quarlo_model {

using quarlo_primitive::domainEntity;

void moveToScope(std::span<const Ref<Group>> groups, unsigned scope) {
  if (groups.empty()) return;
  const unsigned oldScope = groups[0]->getEntityId().scope;
  HashMap* oldToNew = HashMap::newHashMap(groups[0]->mm(), 64);
  for (const Ref<Group>& group : groups) group->renewEid(scope, oldToNew);
  for (const Ref<Group>& group : groups) group->remapEids(group->getDomainId(), oldScope, oldToNew);
}

void moveToScope(StandardModule* module, unsigned scope) {
  const Ref<StandardModule> alive = module;
  quarlo_base::Directory& directory = module->getDomain()->getDirectory();
  directory.forget(module);
  directory.addEntity(module, int(scope), quarlo_primitive::kModuleEntity);
}

namespace {
void send(Dispatcher& dispatcher, ModelEditCommand* command) {
  command->getEntity()->removeFromDomain();
  dispatcher.sendCommand(command);
}
constexpr entityId kEngine = domainEntity(quarlo_base::kEngineDomain);
constexpr entityId kUi = domainEntity(quarlo_base::kUiDomain);
}  // namespace

void sendToEngine(Dispatcher& dispatcher, Session* session, int64_t refNum) {
  session->preProdSetup(dispatcher.getEngineContext());
  send(dispatcher, ModelEditCommand::newAddSessionCmd(dispatcher.mm(), session, kUi, kEngine, refNum));
}

void sendToEngine(Dispatcher& dispatcher, Group* group, entityId parent, int index, int64_t refNum) {
  group->preProdSetup(dispatcher.getEngineContext());
  auto* command = ModelEditCommand::newAddEntityCmd(dispatcher.mm(), group, kUi, kEngine, parent, refNum);
  command->setIndex(index);
  send(dispatcher, command);
}

void sendToEngine(Dispatcher& dispatcher, StandardModule* module, ModelEditCommand* request) {
  module->preProdSetup(dispatcher.getEngineContext());
  auto* command = ModelEditCommand::newAddEntityCmd(dispatcher.mm(), module, kUi, kEngine, request->getParentEid(),
                                                    request->getRefNum());
  command->setIndex(request->getIndex());
  command->setFlags(request->getFlags());
  command->setExtraEvents(request->getExtraEvents());
  request->setExtraEvents(nullptr);
  send(dispatcher, command);
}

}  // namespace quarlo_model

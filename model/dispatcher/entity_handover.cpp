/*
 * Hands finished sessions, stacks and modules over to an engine, and gives them ids in another
 * scope where needed. Each sendToEngine prepares the object with the context of the target engine
 * and builds the command that carries it. The command leaves at once, or waits at the unit helper
 * until the hosted units in it are open. Either way it ends in send(), which takes the entity out
 * of its domain just before the command goes. Without an engine context nothing is sent.
 */
#include "model/dispatcher/entity_handover.h"

#include "model/dispatcher/instance_domains.h"
#include "model/modules/hosted/generic_au_module.h"
#include "model/rack/port/engine_buses.h"
#include "model/rack/stack_io/group_in.h"

namespace quarlo_model {

using quarlo_module::GenericAuModule;
using quarlo_primitive::domainEntity;

void moveToScope(std::span<const Ref<Group>> groups, unsigned scope) {
  if (groups.empty()) return;
  // The scope of the first stack stands for all of them, so the stacks in one call must come from
  // the same scope.
  const unsigned oldScope = groups[0]->getEntityId().scope;
  HashMap* oldToNew = HashMap::newHashMap(groups[0]->mm(), 64);
  // Two passes over one shared map: all stacks get their new ids first, and then the references
  // are remapped. In a single pass, a stack that refers to a later one would look for an id that
  // is not in the map yet.
  for (const Ref<Group>& group : groups) group->renewEid(scope, oldToNew);
  for (const Ref<Group>& group : groups) group->remapEids(group->getDomainId(), oldScope, oldToNew);
}

void moveToScope(StandardModule* module, unsigned scope) {
  // Keeps the module alive between forget() and addEntity(), even if the directory held the last
  // reference.
  const Ref<StandardModule> alive = module;
  quarlo_base::Directory& directory = module->getDomain()->getDirectory();
  directory.forget(module);
  directory.addEntity(module, int(scope), quarlo_primitive::kModuleEntity);
}

void leaveScopeOfFile(Dispatcher& dispatcher, const Ref<Group>& group, unsigned newScope) {
  // Read before the move, because afterwards the stack's id carries the new scope. The old scope
  // is freed last, when the stack has left it.
  const unsigned oldScope = group->getEntityId().scope;
  moveToScope({&group, 1}, newScope);
  dispatcher.getDirectory().freeScope(oldScope);
}

namespace {
void send(Dispatcher& dispatcher, ModelEditCommand* command) {
  command->getEntity()->removeFromDomain();
  dispatcher.sendCommand(command);
}

// Ports, delay lines and the like get the sizes that the engine works with.
template <class Document>
bool prepare(Dispatcher& dispatcher, Document* document, unsigned engineDomain) {
  EngineContext* context = dispatcher.getEngineContext(engineDomain);
  if (context) {
    document->preProdSetup(context);
  } else {
    // No command will carry the document away, so it is taken out of its domain here. Callers stop
    // when they get false.
    dispatcher.error("Dispatcher, domain %u has no engine\n", engineDomain);
    document->removeFromDomain();
  }
  return context;
}

void findHosted(StandardModule* module, std::vector<GenericAuModule*>& found) {
  if (auto* hosted = dynamic_cast<GenericAuModule*>(module)) found.push_back(hosted);
}
void findHosted(Group* group, std::vector<GenericAuModule*>& found) {
  for (size_t i = 0; i < group->getNumModules(); ++i) findHosted(group->getModule(i), found);
}
void findHosted(Session* session, std::vector<GenericAuModule*>& found) {
  for (size_t i = 0; i < session->getNumGroups(); ++i) findHosted(session->getGroup(i), found);
}

// What holds a unit goes by the helper, which opens it. So does what follows it to the same parent: nothing overtakes.
template <class Document>
void openUnitsAndSend(Dispatcher& dispatcher, Document* document, ModelEditCommand* command) {
  const entityId parent = command->getParentEid();
  const uint64_t line = quarlo_base::EntityRef::hashOf(parent);
  platform::HostedUnits* units = dispatcher.getAudioUnits().getUnits();
  AudioUnitHelper& helper = dispatcher.getUnitHelper();
  // Straight on if there are no units to open, in a plug-in, or if the document needs no UI setup
  // and nothing waits for the same parent. So a plain module added to a stack where a hosted one
  // is still opening joins the line behind it.
  if (!units || dispatcher.isProduct(kPluginProduct) || (!document->needsUiInit() && !helper.isWaiting(line)))
    return send(dispatcher, command);

  std::vector<GenericAuModule*> hosted;
  findHosted(document, hosted);
  for (GenericAuModule* module : hosted) module->beginOpening(*units);
  // The last step captures this reference, so the context that the document was prepared with
  // lives until the command is sent, however long the units take to open.
  const Ref<EngineContext> preparedWith = dispatcher.getEngineContext(command->getTargetEid().domain);
  helper.add({line,
              [document, hosted] {
                // Each is asked each time, so that their trials run side by side.
                if (std::ranges::count(hosted, false, &GenericAuModule::isReadyToOpen)) return false;
                // Reached when no hosted module is left that is not ready. A document that hosts
                // none, and waits just for its turn, has a count of 0 and gets here at the first
                // asking.
                document->preProdUISetup();
                return true;
              },
              [&dispatcher, document, hosted, preparedWith, command = Ref(command)] {
                for (const GenericAuModule* module : hosted) dispatcher.getUnitHelper().keep(module->unit());
                document->postPreProdSetup();
                send(dispatcher, command);
              }});
}

// Each stack of a plug-in counts its modules from 1: however many a host loads, the ids never run out. Controllers
// tell the instances apart by their stacks' ids, so a stack takes the number of its scope.
void moveToScopeOfItsOwn(Dispatcher& dispatcher, const Ref<Group>& group) {
  quarlo_base::Directory& directory = dispatcher.getDirectory();
  const unsigned scope = directory.allocNewScope();
  // All ids inside the stack are renewed first; then the stack alone is registered again, under a
  // preset id. If the new scope is 7, the stack becomes number 7 in scope 7.
  leaveScopeOfFile(dispatcher, group, scope);
  directory.forget(group);
  directory.addEntityWithPresetId(group, int(scope), quarlo_primitive::kStackEntity, scope);
}

// Each plug-in has an engine of its own, and a user interface with it.
entityId engineOf(entityId parent) { return domainEntity(parent.domain); }
entityId uiOf(entityId parent) { return domainEntity(uiDomainOf(parent.domain)); }
}  // namespace

void sendToEngine(Dispatcher& dispatcher, Session* session, int64_t refNum) {
  if (!prepare(dispatcher, session, quarlo_base::kEngineDomain)) return;
  openUnitsAndSend(dispatcher, session,
                   ModelEditCommand::newAddSessionCmd(dispatcher.mm(), session, domainEntity(quarlo_base::kUiDomain),
                                                      domainEntity(quarlo_base::kEngineDomain), refNum));
}

void sendToEngine(Dispatcher& dispatcher, Group* group, entityId parent, int index, int64_t refNum) {
  if (!prepare(dispatcher, group, parent.domain)) return;
  auto* command =
      ModelEditCommand::newAddEntityCmd(dispatcher.mm(), group, uiOf(parent), engineOf(parent), parent, refNum);
  command->setIndex(index);
  openUnitsAndSend(dispatcher, group, command);
}

// There is no project around it: it has a patchbay of its own, and the host plays its inputs.
void sendToPluginEngine(Dispatcher& dispatcher, Group* group, entityId engine, int64_t refNum) {
  moveToScopeOfItsOwn(dispatcher, group);
  if (!prepare(dispatcher, group, engine.domain)) return;
  group->buildAuParamMap();
  group->setPatchbay(Patchbay::newPatchbay(dispatcher.mm(), dispatcher.getEngineContext(engine.domain), nullptr,
                                           quarlo_primitive::kPluginPatchbay));
  if (quarlo_module::GroupIn* input = group->getGroupInModule())
    for (const PortType type : {kClockPort, kMidiPort})
      if (Port* port = input->getPort(type, kInputPort, kMainPort)) port->setIsInputEndpoint(true);
  // The parent id is empty, since nothing encloses this stack. It goes by send() directly, so no
  // hosted units are opened on this way.
  send(dispatcher, ModelEditCommand::newAddEntityCmd(dispatcher.mm(), group, uiOf(engine), engine, {}, refNum));
}

void sendToEngine(Dispatcher& dispatcher, StandardModule* module, ModelEditCommand* request) {
  const entityId parent = request->getParentEid();
  if (!prepare(dispatcher, module, parent.domain)) return;
  auto* command = ModelEditCommand::newAddEntityCmd(dispatcher.mm(), module, uiOf(parent), engineOf(parent), parent,
                                                    request->getRefNum());
  command->setIndex(request->getIndex());
  command->setIndex2(request->getIndex2());
  command->setFlags(request->getFlags());
  command->setExtraEvents(request->getExtraEvents());
  // The extra events pass to the new command, and the request lets go of them, so that only one of
  // the two holds them.
  request->setExtraEvents(nullptr);
  openUnitsAndSend(dispatcher, module, command);
}

}  // namespace quarlo_model

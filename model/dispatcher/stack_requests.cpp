// Stacks are made from templates, copied, and taken from files and other projects.
#include "model/dispatcher/document_reader.h"
#include "model/dispatcher/entity_handover.h"
#include "model/library/stack_templates.h"
#include "model/runtime/events/dispatcher_ids.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {

// Neither string has to be there: a missing object, or one that is no String, becomes an empty
// view, so the template maker gets text in every case. Index2 goes to the template maker, while
// the plain index goes on to the engine with the parent.
void createGroup(Dispatcher& dispatcher, ModelEditCommand* command) {
  const auto text = [](const Object* o) {
    const auto* string = dynamic_cast<const String*>(o);
    return string ? string->view() : std::string_view();
  };
  // Opened before the group is made, and with the parent's scope, so that the new entities get
  // their ids where the stack will live.
  const NewScope scope(dispatcher, command->getParentEid().scope);
  Group* group = createGroupFromTemplate(dispatcher.mm(), dispatcher.getLibrary(), text(command->getItemName()),
                                         unsigned(command->getIndex2()), text(command->getArg()));
  sendToEngine(dispatcher, group, command->getParentEid(), command->getIndex(), command->getRefNum());
}

// The project has made the copy here, in its own scope.
void prepAndAddDuplicateGroup(Dispatcher& dispatcher, ModelEditCommand* command) {
  // The Ref comes before setEntity(nullptr): from there on it is what holds the copy while it is
  // handed over.
  const Ref<Group> copy = dynamic_cast<Group*>(command->getEntity());
  if (!copy) return;
  command->setEntity(nullptr);
  sendToEngine(dispatcher, copy, command->getSourceEid(), -1, command->getRefNum());
}

// The requester hears kStackImportEnded whether or not a group could be read, which is why the
// message goes out before the null check. A command without a name counts as a failed read.
void importStackFromLibrary(Dispatcher& dispatcher, ModelEditCommand* command) {
  const Ref<Group> group = command->getItemName() ? readGroup(dispatcher, command->getItemName()->str()) : nullptr;
  dispatcher.sendMessage(Message::newMsg(dispatcher.mm(), dispatcher.getEntityId(), command->getSourceEid(),
                                         kStackImportEnded, command->getRefNum()));
  if (!group) return;
  if (dispatcher.isProduct(kPluginProduct))
    return sendToPluginEngine(dispatcher, group, command->getParentEid());  // in the place of the one there
  // The group was read into a scope of its own, and has to leave it for the parent's scope before
  // the engine gets it.
  leaveScopeOfFile(dispatcher, group, command->getParentEid().scope);
  sendToEngine(dispatcher, group, command->getParentEid(), -1, command->getRefNum());
}

// Two steps: the user sees the names of a project's stacks, then chooses some.
void dropPendingImport(Dispatcher& dispatcher) {
  // The session is a plain pointer here, and its id is still needed to free the scope. So the
  // dispatcher's reference, which may be the last one, is given up at the end.
  Session* session = dispatcher.getPendingImport();
  if (!session) return;
  session->removeFromDomain();
  dispatcher.getDirectory().freeScope(session->getEntityId().scope);
  dispatcher.setPendingImport(nullptr);
}

// The first step. The session that was read stays with the dispatcher until importStacks or the
// next request. The names are in the order of the session's groups, so a position in the list is
// the index that importStacks expects back.
void preImportStacks(Dispatcher& dispatcher, ModelEditCommand* command) {
  String* path = command->getItemName();
  if (!path) return;
  // Dropped before the new file is read, so at most one session waits, and none if that read
  // fails.
  dropPendingImport(dispatcher);
  Session* session = readSession(dispatcher, path->str());
  if (!session) return;
  dispatcher.setPendingImport(session);
  MemoryManager* mm = dispatcher.mm();
  ArrayList* names = ArrayList::newArray(mm, session->getNumGroups());
  for (unsigned i = 0; i < session->getNumGroups(); ++i)
    names->add(String::newFromCString(mm, session->getGroup(i)->nameText()));
  dispatcher.sendCommand(ModelEditCommand::newStacksToImportCmd(mm, String::newFromCString(mm, path->view()), names,
                                                                dispatcher.getEntityId(), command->getSourceEid(),
                                                                command->getRefNum()));
}

// The second step. The argument lists indexes into the waiting session, and the item name must
// equal that session's path. Without a match nothing is taken, and a waiting session stays.
void importStacks(Dispatcher& dispatcher, ModelEditCommand* command) {
  const Ref<Session> session = dispatcher.getPendingImport();
  const auto* chosen = dynamic_cast<ArrayList*>(command->getArg());
  if (!session || !chosen || !session->getPathName()->equals(command->getItemName())) {
    return dispatcher.error("Dispatcher.importStacks, no matching session: %s\n",
                            command->getItemName() ? command->getItemName()->getCString() : "");
  }
  // The groups are all looked up before one is removed, so that no removal can shift what the
  // later indexes mean. Indexes 2, 0, 2, -1 give the groups 2 and 0, in this order: the repeated
  // one and the negative one are passed over.
  std::vector<Ref<Group>> groups;
  for (size_t i = 0; i < chosen->size(); ++i) {
    const auto* index = chosen->get<Integer>(i);
    Group* group = index && index->getIntValue() >= 0 ? session->getGroup(size_t(index->getIntValue())) : nullptr;
    if (group && std::ranges::find(groups, group, &Ref<Group>::get) == groups.end()) groups.push_back(group);
  }
  for (Group* group : groups) session->removeGroup(group);
  // All chosen groups change scope before the first is sent. The scope of the file is freed with
  // the session below, and nothing that was sent may still belong to it.
  moveToScope(groups, command->getParentEid().scope);
  for (Group* group : groups) sendToEngine(dispatcher, group, command->getParentEid(), -1, command->getRefNum());
  dropPendingImport(dispatcher);
}

// Plug-ins.
void createPluginStack(Dispatcher& dispatcher, ModelEditCommand* command) {
  const NewScope scope(dispatcher);
  // Two event types are routed here, and the type alone decides which group is made.
  const auto create = command->getEventType() == kCreateVelmoraStack ? createVelmoraGroup : createKalAuGroup;
  sendToPluginEngine(dispatcher, create(dispatcher.mm(), dispatcher.getLibrary()), command->getParentEid(),
                     kOnlyAsFirstStack);
}

// The state travels as the bytes of a String. The view points into that String, so the command has
// to keep it until readPluginState returns; a missing state is read as zero bytes.
void loadPluginStack(Dispatcher& dispatcher, ModelEditCommand* command) {
  const auto* state = dynamic_cast<String*>(command->getArg());
  const std::string_view bytes = state ? state->view() : std::string_view();
  const Ref<Group> group = readPluginState(dispatcher, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
  if (!group) return;
  // The name in the command goes before the one in the state, and "Unknown" stands in when both
  // are missing or the chosen one is empty.
  if (command->getItemName()) group->name = command->getItemName();
  if (!group->name || group->name->view().empty()) group->name = String::newFromCString(dispatcher.mm(), "Unknown");
  // The group now refers to this very String, so the command lets go of it before the group is
  // sent.
  command->setItemName(nullptr);
  sendToPluginEngine(dispatcher, group, command->getParentEid(), command->getRefNum());
  // Set at the end, so a state that could not be read leaves the flag as it was.
  command->setFlags(kMecStackWasRead);
}

}  // namespace

// The table is static because the span that is returned only points to it.
std::span<const Route> stackRoutes() {
  static constexpr Route kRoutes[] = {
      route<ModelEditCommand, createGroup>(kCreateGroup),
      route<ModelEditCommand, prepAndAddDuplicateGroup>(kDuplicateGroup),
      route<ModelEditCommand, importStackFromLibrary>(kImportStackFromLibrary),
      route<ModelEditCommand, preImportStacks>(kPreImportStacks),
      route<ModelEditCommand, importStacks>(kImportStacks),
      route<ModelEditCommand, createPluginStack>(kCreateKalAuStack),
      route<ModelEditCommand, createPluginStack>(kCreateVelmoraStack),
      route<ModelEditCommand, loadPluginStack>(kLoadKalStackFromByteArray),
  };
  return kRoutes;
}

}  // namespace quarlo_model

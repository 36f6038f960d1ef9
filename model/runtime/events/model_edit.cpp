/*
 * Builds the commands that ask for a structural edit of a project, and lists the fields that such
 * a command carries. Each factory gets an addressed command from newEditCmd() and passes it
 * through with(), which fills six payload fields from a Details value. Many edits share these few
 * fields, so the event type decides how a receiver has to read them. Flags, extra events, the
 * second and third arguments and the user interface and engine ids are left for the caller to set
 * afterwards. Nothing here sends the command.
 */
#include "model/runtime/events/model_edit.h"

namespace quarlo_event {

// The visitor is given typed references but no names, so fields can be told apart only by their
// order. Inserting or swapping one shifts what anything working by position finds.
void ModelEditCommand::fields(Fields& f) {
  Command::fields(f);
  f.segment();
  f.ref(itemName_);
  f.ref(entity_);
  f.eid(parentEid_);
  f.s32(index_);
  f.s32(index2_);
  f.u32(flags_);
  f.ref(extraEvents_);
  f.ref(arg_);
  f.ref(arg2_);
  f.eid(uiEid_);
  f.eid(engineEid_);
  // arg3_ is visited after this mark, so it alone among the fields of this class isn't counted as
  // required. Moving the mark below it would make it required too.
  f.requiredSoFar();
  f.ref(arg3_);
}

namespace {

// The factories fill this with designated initializers, which must follow the order of
// declaration: .name before .parent before .arg. Reordering the members breaks those calls. It
// carries plain pointers for the length of one expression; the references that last are the
// command's own.
struct Details {
  String* name = nullptr;
  Entity* entity = nullptr;
  // The braces give an edit without a parent a value-initialized id instead of an indeterminate
  // one.
  entityId parent{};
  // An index that a factory doesn't name arrives as 0, which looks the same as a real position 0.
  int index = 0, index2 = 0;
  Object* arg = nullptr;
};

// Writes all six fields whether or not the factory named them, so an unnamed one is reset to null,
// 0 or the default id. A caller's own setItemName() or setIndex() therefore has to come after the
// factory returns. The same pointer comes back, which lets each factory be a single expression.
ModelEditCommand* with(ModelEditCommand* command, const Details& details) {
  command->setItemName(details.name);
  command->setEntity(details.entity);
  command->setParentEid(details.parent);
  command->setIndex(details.index);
  command->setIndex2(details.index2);
  command->setArg(details.arg);
  return command;
}

}  // namespace

ModelEditCommand* ModelEditCommand::newCreateSessionCmd(MemoryManager* mm, String* name, entityId source,
                                                        entityId target, int64_t refNum) {
  return with(newEditCmd(mm, kCreateSession, source, target, refNum), {.name = name});
}

ModelEditCommand* ModelEditCommand::newAddSessionCmd(MemoryManager* mm, Entity* session, entityId source,
                                                     entityId target, int64_t refNum) {
  return with(newEditCmd(mm, kAddSession, source, target, refNum), {.entity = session});
}

ModelEditCommand* ModelEditCommand::newOpenSessionCmd(MemoryManager* mm, String* path, entityId source, entityId target,
                                                      int64_t refNum) {
  return with(newEditCmd(mm, kOpenSession, source, target, refNum), {.name = path});
}

// The session to save travels in the parent field, where getSubjectEid() reads it; the path takes
// the item name.
ModelEditCommand* ModelEditCommand::newSaveSessionCmd(MemoryManager* mm, String* path, entityId source, entityId target,
                                                      entityId session, int64_t refNum) {
  return with(newEditCmd(mm, kSaveSession, source, target, refNum), {.name = path, .parent = session});
}

ModelEditCommand* ModelEditCommand::newCloseSessionCmd(MemoryManager* mm, entityId source, entityId target,
                                                       entityId session, int64_t refNum) {
  return with(newEditCmd(mm, kCloseSession, source, target, refNum), {.parent = session});
}

// Has the same payload as newAddEntityCmd(), so a receiver can tell the two steps apart only by
// the event type.
ModelEditCommand* ModelEditCommand::newInitEntityCmd(MemoryManager* mm, Entity* entity, entityId source,
                                                     entityId target, entityId parent, int64_t refNum) {
  return with(newEditCmd(mm, kInitEntity, source, target, refNum), {.entity = entity, .parent = parent});
}

ModelEditCommand* ModelEditCommand::newAddEntityCmd(MemoryManager* mm, Entity* entity, entityId source, entityId target,
                                                    entityId parent, int64_t refNum) {
  return with(newEditCmd(mm, kAddEntity, source, target, refNum), {.entity = entity, .parent = parent});
}

// The two numbers share the general index fields: position 2 with stackType 1 gives getIndex() ==
// 2 and getIndex2() == 1.
ModelEditCommand* ModelEditCommand::newCreateGroupCmd(MemoryManager* mm, String* name, entityId source, entityId target,
                                                      entityId session, int position, int stackType, int64_t refNum) {
  return with(newEditCmd(mm, kCreateGroup, source, target, refNum),
              {.name = name, .parent = session, .index = position, .index2 = stackType});
}

// Takes no reference number, so newEditCmd() falls back on its default and the command carries 0.
ModelEditCommand* ModelEditCommand::newCreateKalAuStackCmd(MemoryManager* mm, entityId source, entityId target,
                                                           entityId parent) {
  return with(newEditCmd(mm, kCreateKalAuStack, source, target), {.parent = parent});
}

ModelEditCommand* ModelEditCommand::newCreateVelmoraStackCmd(MemoryManager* mm, entityId source, entityId target,
                                                             entityId parent) {
  return with(newEditCmd(mm, kCreateVelmoraStack, source, target), {.parent = parent});
}

// This overload names the stack to duplicate by id and leaves the entity null. The other one
// brings an entity along, so getEntity() tells the two forms of kDuplicateGroup apart.
ModelEditCommand* ModelEditCommand::newDuplicateGroupCmd(MemoryManager* mm, entityId source, entityId target,
                                                         entityId stack, int64_t refNum) {
  return with(newEditCmd(mm, kDuplicateGroup, source, target, refNum), {.parent = stack});
}

// Here the parent field holds the id of the copy itself, not of the stack it came from. The id is
// read at once, so copy must not be null and must already have its final id.
ModelEditCommand* ModelEditCommand::newDuplicateGroupCmd(MemoryManager* mm, Entity* copy, entityId source,
                                                         entityId target, int64_t refNum) {
  return with(newEditCmd(mm, kDuplicateGroup, source, target, refNum), {.entity = copy, .parent = copy->getEntityId()});
}

// No id of the moved stack goes along, only positions: from 3 to 0 gives index 3 and index2 0.
ModelEditCommand* ModelEditCommand::newMoveGroupCmd(MemoryManager* mm, entityId source, entityId target, int from,
                                                    int to, int64_t refNum) {
  return with(newEditCmd(mm, kMoveGroup, source, target, refNum), {.index = from, .index2 = to});
}

ModelEditCommand* ModelEditCommand::newDeleteGroupCmd(MemoryManager* mm, entityId source, entityId target,
                                                      entityId stack, int64_t refNum) {
  return with(newEditCmd(mm, kDeleteGroup, source, target, refNum), {.parent = stack});
}

ModelEditCommand* ModelEditCommand::newExportStackCmd(MemoryManager* mm, String* path, entityId source,
                                                      entityId target) {
  return with(newEditCmd(mm, kExportStack, source, target), {.name = path});
}

ModelEditCommand* ModelEditCommand::newPreImportStacksCmd(MemoryManager* mm, String* path, entityId source,
                                                          entityId target, int64_t refNum) {
  return with(newEditCmd(mm, kPreImportStacks, source, target, refNum), {.name = path});
}

// The list goes into the general argument, not into extraEvents_, which is an ArrayList as well
// but holds events to run later. getArg() returns it as a plain Object*.
ModelEditCommand* ModelEditCommand::newStacksToImportCmd(MemoryManager* mm, String* path, ArrayList* found,
                                                         entityId source, entityId target, int64_t refNum) {
  return with(newEditCmd(mm, kStacksToImport, source, target, refNum), {.name = path, .arg = found});
}

// Repeats the path beside the chosen list, so the command can be handled without the earlier
// import commands at hand.
ModelEditCommand* ModelEditCommand::newImportStacksCmd(MemoryManager* mm, String* path, ArrayList* chosen,
                                                       entityId source, entityId target, entityId session,
                                                       int64_t refNum) {
  return with(newEditCmd(mm, kImportStacks, source, target, refNum), {.name = path, .parent = session, .arg = chosen});
}

ModelEditCommand* ModelEditCommand::newImportStackFromLibraryCmd(MemoryManager* mm, String* path, entityId source,
                                                                 entityId target, entityId session, int64_t refNum) {
  return with(newEditCmd(mm, kImportStackFromLibrary, source, target, refNum), {.name = path, .parent = session});
}

ModelEditCommand* ModelEditCommand::newMovePresetCmd(MemoryManager* mm, entityId source, entityId target, int from,
                                                     int to, int64_t refNum) {
  return with(newEditCmd(mm, kMovePreset, source, target, refNum), {.index = from, .index2 = to});
}

// The entity here is the stack passed in, and the parent field stays at its default.
ModelEditCommand* ModelEditCommand::newImportAuPresetCmd(MemoryManager* mm, Entity* stack, entityId source,
                                                         entityId target) {
  return with(newEditCmd(mm, kImportAuPreset, source, target), {.entity = stack});
}

// The item name holds a module reference here, whereas loading and importing put a path there.
// Flags and both indexes are still 0 on return, so a caller that wants a certain place or a kMec
// flag sets it before sending.
ModelEditCommand* ModelEditCommand::newCreateModuleCmd(MemoryManager* mm, String* moduleRef, entityId source,
                                                       entityId target, entityId stack, int64_t refNum) {
  return with(newEditCmd(mm, kCreateModule, source, target, refNum), {.name = moduleRef, .parent = stack});
}

ModelEditCommand* ModelEditCommand::newLoadModuleCmd(MemoryManager* mm, String* path, entityId source, entityId target,
                                                     entityId stack, int64_t refNum) {
  return with(newEditCmd(mm, kLoadModule, source, target, refNum), {.name = path, .parent = stack});
}

ModelEditCommand* ModelEditCommand::newImportModuleCmd(MemoryManager* mm, String* path, entityId source,
                                                       entityId target, entityId stack, int64_t refNum) {
  return with(newEditCmd(mm, kImportModule, source, target, refNum), {.name = path, .parent = stack});
}

ModelEditCommand* ModelEditCommand::newExportModuleCmd(MemoryManager* mm, String* path, entityId source,
                                                       entityId target) {
  return with(newEditCmd(mm, kExportModule, source, target), {.name = path});
}

// The parent field names the module whose settings are loaded, not a stack as in
// newLoadModuleCmd().
ModelEditCommand* ModelEditCommand::newLoadModuleSettingsCmd(MemoryManager* mm, String* path, entityId source,
                                                             entityId target, entityId module) {
  return with(newEditCmd(mm, kLoadModuleSettings, source, target), {.name = path, .parent = module});
}

// Unlike a group move, this names the item by id. Until the indexes are set, the command reads as
// a move from 0 to 0.
ModelEditCommand* ModelEditCommand::newMoveModuleCmd(MemoryManager* mm, entityId source, entityId target,
                                                     entityId module, int64_t refNum) {
  return with(newEditCmd(mm, kMoveModule, source, target, refNum), {.parent = module});
}

ModelEditCommand* ModelEditCommand::newDeleteModuleCmd(MemoryManager* mm, entityId source, entityId target,
                                                       entityId module, int64_t refNum) {
  return with(newEditCmd(mm, kDeleteModule, source, target, refNum), {.parent = module});
}

// Takes parent before target, while the other factories have target directly after source. All
// three are entityId, so the compiler accepts them in the wrong order.
ModelEditCommand* ModelEditCommand::newLoadMovieCmd(MemoryManager* mm, entityId source, entityId parent,
                                                    entityId target, Object* arg, int64_t refNum) {
  return with(newEditCmd(mm, kLoadMovie, source, target, refNum), {.parent = parent, .arg = arg});
}

}  // namespace quarlo_event

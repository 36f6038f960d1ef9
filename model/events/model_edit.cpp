/*
 * Builds the commands that ask for edits of sessions, stacks, modules and presets, and lists their
 * fields for whatever walks over them. Each factory gets a command from newEditCmd with its kind,
 * source and target, then puts its own values into a few shared slots: item name, entity, parent
 * id, two indexes and one argument. What a slot means depends on the kind, so a receiver has to
 * look at the kind before it reads one. Nothing is sent or carried out here; the caller gets the
 * command back.
 */
#include "model/events/model_edit.h"

namespace quarlo_event {

// The fields of the base come first, with segment() between them and those of this class. Whoever
// walks over the fields meets them in this order, so moving or dropping a line changes the
// sequence for all who share it.
void ModelEditCommand::fields(Fields& f) {
  Command::fields(f);
  f.segment();
  f.ref(itemName_);
  f.ref(entity_);
  f.eid(parentEid_);
  f.s32(index_);
  f.s32(index2_);
  f.u32(flags_);
  // No factory below calls a setter for the extra events, the second and third arguments or the
  // two ids for UI and engine. They are visited all the same, so the sequence has one shape for
  // every kind of command.
  f.ref(extraEvents_);
  f.ref(arg_);
  f.ref(arg2_);
  f.eid(uiEid_);
  f.eid(engineEid_);
  f.ref(arg3_);
}

// Only a name goes along, as there is no session yet that an id could point to. newOpenSessionCmd
// puts a path into the same slot.
ModelEditCommand* ModelEditCommand::newCreateSessionCmd(MemoryManager* mm, String* name, entityId source,
                                                        entityId target, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kCreateSession, source, target, refNum);
  command->setItemName(name);
  return command;
}

// Here the session itself travels in the entity slot; neither its name nor its id is set apart
// from it.
ModelEditCommand* ModelEditCommand::newAddSessionCmd(MemoryManager* mm, Entity* session, entityId source,
                                                     entityId target, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kAddSession, source, target, refNum);
  command->setEntity(session);
  return command;
}

ModelEditCommand* ModelEditCommand::newOpenSessionCmd(MemoryManager* mm, String* path, entityId source, entityId target,
                                                      int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kOpenSession, source, target, refNum);
  command->setItemName(path);
  return command;
}

// Needs both: the path says where to save, the id says which session. The id sits in the parent
// slot, though it is the session itself that is meant.
ModelEditCommand* ModelEditCommand::newSaveSessionCmd(MemoryManager* mm, String* path, entityId source, entityId target,
                                                      entityId session, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kSaveSession, source, target, refNum);
  command->setItemName(path);
  command->setParentEid(session);
  return command;
}

// Carries the id alone. Without a path it cannot ask for a save, which takes a newSaveSessionCmd
// of its own.
ModelEditCommand* ModelEditCommand::newCloseSessionCmd(MemoryManager* mm, entityId source, entityId target,
                                                       entityId session, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kCloseSession, source, target, refNum);
  command->setParentEid(session);
  return command;
}

// Fills the same slots as newAddEntityCmd, the new entity and the id of its parent. Only the kind
// tells the two requests apart.
ModelEditCommand* ModelEditCommand::newInitEntityCmd(MemoryManager* mm, Entity* entity, entityId source,
                                                     entityId target, entityId parent, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kInitEntity, source, target, refNum);
  command->setEntity(entity);
  command->setParentEid(parent);
  return command;
}

ModelEditCommand* ModelEditCommand::newAddEntityCmd(MemoryManager* mm, Entity* entity, entityId source, entityId target,
                                                    entityId parent, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kAddEntity, source, target, refNum);
  command->setEntity(entity);
  command->setParentEid(parent);
  return command;
}

// The two indexes are unlike each other here: position 3 with stack type 1 becomes index 3 and
// index2 1. In the move commands the same pair holds two places.
ModelEditCommand* ModelEditCommand::newCreateGroupCmd(MemoryManager* mm, String* name, entityId source, entityId target,
                                                      entityId session, int position, int stackType, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kCreateGroup, source, target, refNum);
  command->setItemName(name);
  command->setParentEid(session);
  command->setIndex(position);
  command->setIndex2(stackType);
  return command;
}

// Takes no reference number from the caller, so newEditCmd settles it. The command for the Velmora
// stack has the same shape and differs in its kind only.
ModelEditCommand* ModelEditCommand::newCreateKalAuStackCmd(MemoryManager* mm, entityId source, entityId target,
                                                           entityId parent) {
  ModelEditCommand* command = newEditCmd(mm, kCreateKalAuStack, source, target);
  command->setParentEid(parent);
  return command;
}

ModelEditCommand* ModelEditCommand::newCreateVelmoraStackCmd(MemoryManager* mm, entityId source, entityId target,
                                                             entityId parent) {
  ModelEditCommand* command = newEditCmd(mm, kCreateVelmoraStack, source, target);
  command->setParentEid(parent);
  return command;
}

// Names the stack to be duplicated by its id and leaves the entity slot alone. The other overload
// has the same kind but brings an entity, so a receiver can tell them apart by that slot.
ModelEditCommand* ModelEditCommand::newDuplicateGroupCmd(MemoryManager* mm, entityId source, entityId target,
                                                         entityId stack, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kDuplicateGroup, source, target, refNum);
  command->setParentEid(stack);
  return command;
}

// Brings the finished copy. The parent slot gets the id of the copy, not that of the stack it was
// made from, so the copy must not be null and must have its id before this call.
ModelEditCommand* ModelEditCommand::newDuplicateGroupCmd(MemoryManager* mm, Entity* copy, entityId source,
                                                         entityId target, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kDuplicateGroup, source, target, refNum);
  command->setEntity(copy);
  command->setParentEid(copy->getEntityId());
  return command;
}

// Moving from place 4 to place 1 gives index 4 and index2 1. Neither is checked against the number
// of groups, which the receiver has to do.
ModelEditCommand* ModelEditCommand::newMoveGroupCmd(MemoryManager* mm, entityId source, entityId target, int from,
                                                    int to, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kMoveGroup, source, target, refNum);
  command->setIndex(from);
  command->setIndex2(to);
  return command;
}

ModelEditCommand* ModelEditCommand::newDeleteGroupCmd(MemoryManager* mm, entityId source, entityId target,
                                                      entityId stack, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kDeleteGroup, source, target, refNum);
  command->setParentEid(stack);
  return command;
}

ModelEditCommand* ModelEditCommand::newExportStackCmd(MemoryManager* mm, String* path, entityId source,
                                                      entityId target) {
  ModelEditCommand* command = newEditCmd(mm, kExportStack, source, target);
  command->setItemName(path);
  return command;
}

// Carries just the path. The two factories that follow use that path again, each with a list in
// the argument slot.
ModelEditCommand* ModelEditCommand::newPreImportStacksCmd(MemoryManager* mm, String* path, entityId source,
                                                          entityId target, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kPreImportStacks, source, target, refNum);
  command->setItemName(path);
  return command;
}

// The argument holds the list of what was found under the path, and no session is named.
ModelEditCommand* ModelEditCommand::newStacksToImportCmd(MemoryManager* mm, String* path, ArrayList* found,
                                                         entityId source, entityId target, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kStacksToImport, source, target, refNum);
  command->setItemName(path);
  command->setArg(found);
  return command;
}

// The argument slot now holds the chosen entries instead of the found ones, and the session that
// is to take them is in the parent slot.
ModelEditCommand* ModelEditCommand::newImportStacksCmd(MemoryManager* mm, String* path, ArrayList* chosen,
                                                       entityId source, entityId target, entityId session,
                                                       int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kImportStacks, source, target, refNum);
  command->setItemName(path);
  command->setArg(chosen);
  command->setParentEid(session);
  return command;
}

ModelEditCommand* ModelEditCommand::newImportStackFromLibraryCmd(MemoryManager* mm, String* path, entityId source,
                                                                 entityId target, entityId session, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kImportStackFromLibrary, source, target, refNum);
  command->setItemName(path);
  command->setParentEid(session);
  return command;
}

// Uses the indexes as newMoveGroupCmd does: the old place in the first, the new one in the second.
ModelEditCommand* ModelEditCommand::newMovePresetCmd(MemoryManager* mm, entityId source, entityId target, int from,
                                                     int to, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kMovePreset, source, target, refNum);
  command->setIndex(from);
  command->setIndex2(to);
  return command;
}

ModelEditCommand* ModelEditCommand::newImportAuPresetCmd(MemoryManager* mm, Entity* stack, entityId source,
                                                         entityId target) {
  ModelEditCommand* command = newEditCmd(mm, kImportAuPreset, source, target);
  command->setEntity(stack);
  return command;
}

// The name slot holds a reference to a module here, while the load and import commands below put a
// path there. The parent is the stack that is to get the module.
ModelEditCommand* ModelEditCommand::newCreateModuleCmd(MemoryManager* mm, String* moduleRef, entityId source,
                                                       entityId target, entityId stack, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kCreateModule, source, target, refNum);
  command->setItemName(moduleRef);
  command->setParentEid(stack);
  return command;
}

ModelEditCommand* ModelEditCommand::newLoadModuleCmd(MemoryManager* mm, String* path, entityId source, entityId target,
                                                     entityId stack, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kLoadModule, source, target, refNum);
  command->setItemName(path);
  command->setParentEid(stack);
  return command;
}

// Shaped like newLoadModuleCmd, with a path and a stack; the kind alone decides which of the two
// is asked for.
ModelEditCommand* ModelEditCommand::newImportModuleCmd(MemoryManager* mm, String* path, entityId source,
                                                       entityId target, entityId stack, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kImportModule, source, target, refNum);
  command->setItemName(path);
  command->setParentEid(stack);
  return command;
}

// No slot names the module: beside the path, a receiver has only the source and target ids to go
// by.
ModelEditCommand* ModelEditCommand::newExportModuleCmd(MemoryManager* mm, String* path, entityId source,
                                                       entityId target) {
  ModelEditCommand* command = newEditCmd(mm, kExportModule, source, target);
  command->setItemName(path);
  return command;
}

// The parent slot holds the module that gets the settings, not the stack around it.
ModelEditCommand* ModelEditCommand::newLoadModuleSettingsCmd(MemoryManager* mm, String* path, entityId source,
                                                             entityId target, entityId module) {
  ModelEditCommand* command = newEditCmd(mm, kLoadModuleSettings, source, target);
  command->setItemName(path);
  command->setParentEid(module);
  return command;
}

// Only the module's id is set; unlike the moves of groups and presets, this one fills neither
// index.
ModelEditCommand* ModelEditCommand::newMoveModuleCmd(MemoryManager* mm, entityId source, entityId target,
                                                     entityId module, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kMoveModule, source, target, refNum);
  command->setParentEid(module);
  return command;
}

ModelEditCommand* ModelEditCommand::newDeleteModuleCmd(MemoryManager* mm, entityId source, entityId target,
                                                       entityId module, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kDeleteModule, source, target, refNum);
  command->setParentEid(module);
  return command;
}

// The parent comes before the target here, while the other factories take the target right after
// the source. All three are of one type, so the compiler accepts them in the wrong order.
ModelEditCommand* ModelEditCommand::newLoadMovieCmd(MemoryManager* mm, entityId source, entityId parent,
                                                    entityId target, Object* arg, int64_t refNum) {
  ModelEditCommand* command = newEditCmd(mm, kLoadMovie, source, target, refNum);
  command->setParentEid(parent);
  command->setArg(arg);
  return command;
}

}  // namespace quarlo_event

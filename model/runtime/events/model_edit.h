#pragma once
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/entity.h"
#include "model/runtime/base/string.h"
#include "model/runtime/events/standard.h"

namespace quarlo_event {

using quarlo_base::ArrayList;
using quarlo_base::Entity;
using quarlo_base::String;

// What is edited in a project. The numbers are shared by the command and by the message that reports it.
enum : unsigned {
  kCreateSession = 1001,
  kAddSession = 1002,
  kSaveSession = 1006,
  kAddEntity = 1007,
  kOpenSession = 1008,
  kCloseSession = 1009,
  kSessionUiState = 1010,  // message only
  kPreImportStacks = 1011,
  kStacksToImport = 1012,
  kImportStacks = 1013,
  kInitEntity = 1022,
  kExportStack = 1032,
  kImportStackFromLibrary = 1033,
  kCreateKalAuStack = 1034,
  kLoadKalStackFromByteArray = 1037,  // the argument is a String with the bytes that the host kept
  kCreateVelmoraStack = 1040,
  kStackUiState = 1050,  // message only
  kCreateGroup = 1101,
  kGroupAdded = 1102,  // message only
  kDeleteGroup = 1104,
  kMovePreset = 1113,
  kMoveGroup = 1116,
  kDuplicateGroup = 1117,
  kImportAuPreset = 1119,
  kCreateModule = 1201,
  kModuleAdded = 1202,  // message only
  kDeleteModule = 1204,
  kMoveModule = 1205,
  kExportModule = 1206,  // a stored one, whose file the arg names
  kImportModule = 1207,
  kLoadModule = 1209,
  kLoadModuleSettings = 1715,
  kLoadMovie = 9003,
};

// Flags of kCreateModule.
enum : uint32_t {
  kMecNoAutoConnect = 0x1,
  kMecIoConfigList = 0x4,      // back to the user, who has to choose one; arg3 holds them
  kMecIoConfigChosen = 0x8,    // arg3 holds the ModuleIoConfig
  kMecChooseIoConfig = 0x80,   // back to the user, who says which to offer; arg3 holds the AudioUnitMeta with all
  kMecIoConfigsLoaded = 0x100  // arg3 holds the list of those to remember for the unit
};

// Changes the structure of a project: projects, stacks, modules and presets are made, read, moved and deleted by it.
class ModelEditCommand : public Class<ModelEditCommand, Command> {
 public:
  static constexpr ClassInfo kClass{typeCode("medc"), "ModelEditCommand", "MECmd"};
  static ModelEditCommand* newEditCmd(MemoryManager* mm, unsigned eventType, entityId source, entityId target,
                                      int64_t refNum = 0) {
    ModelEditCommand* command = make(mm);
    command->address(source, target, eventType, refNum);
    return command;
  }

  // Projects.
  static ModelEditCommand* newCreateSessionCmd(MemoryManager*, String* name, entityId source, entityId target,
                                               int64_t refNum);
  static ModelEditCommand* newAddSessionCmd(MemoryManager*, Entity* session, entityId source, entityId target,
                                            int64_t refNum);
  static ModelEditCommand* newOpenSessionCmd(MemoryManager*, String* path, entityId source, entityId target,
                                             int64_t refNum);
  static ModelEditCommand* newSaveSessionCmd(MemoryManager*, String* path, entityId source, entityId target,
                                             entityId session, int64_t refNum);
  static ModelEditCommand* newCloseSessionCmd(MemoryManager*, entityId source, entityId target, entityId session,
                                              int64_t refNum);
  // Objects made by the dispatcher, on their way into a parent.
  static ModelEditCommand* newInitEntityCmd(MemoryManager*, Entity*, entityId source, entityId target, entityId parent,
                                            int64_t refNum);
  static ModelEditCommand* newAddEntityCmd(MemoryManager*, Entity*, entityId source, entityId target, entityId parent,
                                           int64_t refNum);
  // Stacks.
  static ModelEditCommand* newCreateGroupCmd(MemoryManager*, String* name, entityId source, entityId target,
                                             entityId session, int position, int stackType, int64_t refNum);
  static ModelEditCommand* newCreateKalAuStackCmd(MemoryManager*, entityId source, entityId target, entityId parent);
  static ModelEditCommand* newCreateVelmoraStackCmd(MemoryManager*, entityId source, entityId target, entityId parent);
  static ModelEditCommand* newDuplicateGroupCmd(MemoryManager*, entityId source, entityId target, entityId stack,
                                                int64_t refNum);
  static ModelEditCommand* newDuplicateGroupCmd(MemoryManager*, Entity* copy, entityId source, entityId target,
                                                int64_t refNum);
  static ModelEditCommand* newMoveGroupCmd(MemoryManager*, entityId source, entityId target, int from, int to,
                                           int64_t refNum);
  static ModelEditCommand* newDeleteGroupCmd(MemoryManager*, entityId source, entityId target, entityId stack,
                                             int64_t refNum);
  static ModelEditCommand* newExportStackCmd(MemoryManager*, String* path, entityId source, entityId target);
  static ModelEditCommand* newPreImportStacksCmd(MemoryManager*, String* path, entityId source, entityId target,
                                                 int64_t refNum);
  static ModelEditCommand* newStacksToImportCmd(MemoryManager*, String* path, ArrayList* found, entityId source,
                                                entityId target, int64_t refNum);
  static ModelEditCommand* newImportStacksCmd(MemoryManager*, String* path, ArrayList* chosen, entityId source,
                                              entityId target, entityId session, int64_t refNum);
  static ModelEditCommand* newImportStackFromLibraryCmd(MemoryManager*, String* path, entityId source, entityId target,
                                                        entityId session, int64_t refNum);
  // Presets.
  static ModelEditCommand* newMovePresetCmd(MemoryManager*, entityId source, entityId target, int from, int to,
                                            int64_t refNum);
  static ModelEditCommand* newImportAuPresetCmd(MemoryManager*, Entity* stack, entityId source, entityId target);
  // Modules.
  static ModelEditCommand* newCreateModuleCmd(MemoryManager*, String* moduleRef, entityId source, entityId target,
                                              entityId stack, int64_t refNum);
  static ModelEditCommand* newLoadModuleCmd(MemoryManager*, String* path, entityId source, entityId target,
                                            entityId stack, int64_t refNum);
  static ModelEditCommand* newImportModuleCmd(MemoryManager*, String* path, entityId source, entityId target,
                                              entityId stack, int64_t refNum);
  static ModelEditCommand* newExportModuleCmd(MemoryManager*, String* path, entityId source, entityId target);
  static ModelEditCommand* newLoadModuleSettingsCmd(MemoryManager*, String* path, entityId source, entityId target,
                                                    entityId module);
  static ModelEditCommand* newMoveModuleCmd(MemoryManager*, entityId source, entityId target, entityId module,
                                            int64_t refNum);  // the caller sets both indexes
  static ModelEditCommand* newDeleteModuleCmd(MemoryManager*, entityId source, entityId target, entityId module,
                                              int64_t refNum);
  static ModelEditCommand* newLoadMovieCmd(MemoryManager*, entityId source, entityId parent, entityId target,
                                           Object* arg, int64_t refNum);

  void fields(Fields&) override;

  String* getItemName() const { return itemName_; }
  void setItemName(String* name) { itemName_ = name; }
  Entity* getEntity() const { return entity_; }
  void setEntity(Entity* entity) { entity_ = entity; }
  entityId getParentEid() const { return parentEid_; }   // under which the item goes
  entityId getSubjectEid() const { return parentEid_; }  // the same field, where the edit is about that entity itself
  void setParentEid(entityId id) { parentEid_ = id; }
  int getIndex() const { return index_; }  // insert position, or where a move starts
  void setIndex(int index) { index_ = index; }
  int getIndex2() const { return index2_; }  // where a move ends; a new stack's type; what a new module precedes
  void setIndex2(int index) { index2_ = index; }
  unsigned getFlags() const { return flags_; }
  void setFlags(unsigned flags) { flags_ = flags; }
  ArrayList* getExtraEvents() const { return extraEvents_; }  // to run once the edit has landed
  void setExtraEvents(ArrayList* events) { extraEvents_ = events; }
  Object* getArg() const { return arg_; }
  void setArg(Object* arg) { arg_ = arg; }
  Object* getArg2() const { return arg2_; }
  void setArg2(Object* arg) { arg2_ = arg; }
  Object* getArg3() const { return arg3_; }
  void setArg3(Object* arg) { arg3_ = arg; }
  entityId getUiEid() const { return uiEid_; }  // who asked for the edit
  void setUiEid(entityId id) { uiEid_ = id; }
  entityId getEngineEid() const { return engineEid_; }  // where it lands
  void setEngineEid(entityId id) { engineEid_ = id; }

 private:
  Ref<String> itemName_;
  Ref<Entity> entity_;
  entityId parentEid_;
  int32_t index_ = 0, index2_ = 0;
  uint32_t flags_ = 0;
  Ref<ArrayList> extraEvents_;
  Ref<Object> arg_, arg2_, arg3_;
  entityId uiEid_, engineEid_;
};

// An item of a project was added, moved or deleted.
class ModelEditedMessage : public Class<ModelEditedMessage, Message> {
 public:
  static constexpr ClassInfo kClass{typeCode("MEdM"), "ModelEditedMessage", "MEMsg"};
  static ModelEditedMessage* newMsg(MemoryManager* mm, unsigned eventType, int64_t refNum, entityId source,
                                    entityId target, entityId itemEid, String* itemName, ArrayList* args) {
    ModelEditedMessage* message = make(mm);
    message->address(source, target, eventType, refNum);
    message->itemEid_ = itemEid;
    message->itemName_ = itemName;
    message->args_ = args;
    return message;
  }
  void fields(Fields& f) override {
    Message::fields(f);
    f.segment();
    f.ref(itemName_);
    f.ref(itemTitle_);
    f.eid(itemEid_);
    f.ref(args_);
    f.requiredSoFar();
  }
  Object* clone() override { return copy(); }

  entityId getItemEid() const { return itemEid_; }
  void setItemEid(entityId id) { itemEid_ = id; }
  String* getItemName() const { return itemName_; }
  void setItemName(String* name) { itemName_ = name; }
  String* getItemTitle() const { return itemTitle_; }
  void setItemTitle(String* title) { itemTitle_ = title; }
  ArrayList* getArgs() const { return args_; }
  void setArgs(ArrayList* args) { args_ = args; }

 private:
  Ref<String> itemName_, itemTitle_;
  entityId itemEid_;
  Ref<ArrayList> args_;
};

}  // namespace quarlo_event

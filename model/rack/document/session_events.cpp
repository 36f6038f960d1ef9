// What a project answers, and how stacks join it while it renders.
#include "model/rack/document/kalei_file.h"
#include "model/rack/document/session.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::EntityRef;

// Edits of the stacks are dropped if the cast fails, and what has no case here falls to the base
// class. olh_saveSession() calls this directly with its FileMessage and reads the stacks' answer
// as soon as it returns, so file events must be passed on within the call.
void Session::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kClockStart:
      return;
    case kDeleteGroup:
      if (auto* command = ModelEditCommand::cast(event)) deleteGroup(command->getParentEid(), true);
      return;
    case kDuplicateGroup:
      if (auto* command = ModelEditCommand::cast(event)) duplicateGroup(command->getParentEid());
      return;
    case kMoveGroup:
      if (auto* command = ModelEditCommand::cast(event)) handleMoveGroup(command);
      return;
    case kAddEntity:
      if (auto* command = ModelEditCommand::cast(event); command && dynamic_cast<Group*>(command->getEntity()))
        addNewGroup(command);
      return;
    case kFileWasLoaded:
      updateTakeNumber(FileMessage::cast(event));
      [[fallthrough]];
    case kFileWillBeSaved:
    case kFileWasSaved:
      return sendEventToAllGroups(event);
    case kOlSessionAddNewGroup:
      return startGroup(OfflineCommand::cast(event));
    default:
      KaleiModelObject::handleEvent(event);
  }
}

namespace {
// Only now can all modules be found: modulators look for their targets anew.
void announceStartedStacks(const Session& session) {
  if (Domain* domain = session.getDomain())
    domain->notify(quarlo_event::StandardMessage::newStandardMsg(session.mm(), kStackAdded, session.getEntityId(), {}));
}
}  // namespace

// True says that there are places after the stack just started, not that one of them is waiting.
// With three silent stacks the calls answer true, true, false. With no stacks, or when all render,
// next equals the size and the answer is false.
bool Session::startNextGroup() {
  size_t next = 0;
  while (next < getNumGroups() && getGroup(next)->isInRenderLoop()) ++next;
  // startRendering() has to bring the stack into the render loop: the next call searches by
  // isInRenderLoop(), and initProductionData() would otherwise start the same stack over and over.
  if (next < getNumGroups()) getGroup(next)->startRendering();
  return next + 1 < getNumGroups();
}

void Session::initProductionData() {
  setInRenderLoop(true);
  while (startNextGroup()) continue;
  // These three wait until the loop has started the last stack, because targets, solo and delays
  // span the whole project.
  announceStartedStacks(*this);
  updateSoloStatus();
  updateAllTrackDelays();
}

// The number goes up, not down: with 1 here and 7 in the file it becomes 7, with 9 here it stays
// 9. Without a file, highest is -1 and changes nothing; the comparison is signed, since as
// unsigned -1 would be the largest number.
void Session::updateTakeNumber(FileMessage* message) {
  const auto* file = message ? dynamic_cast<KaleiFile*>(message->getKaleiFile()) : nullptr;
  const int highest = file ? file->getHighestRecTakeNumber() : -1;
  if (highest > int(takeNumber_)) takeNumber_ = unsigned(highest);
}

void Session::handleMoveGroup(ModelEditCommand* command) {
  Domain* domain = getDomain();
  // The move is made even without a domain, just the notice is left out. A refused move is not
  // announced.
  if (!moveGroup(command->getIndex(), command->getIndex2()) || !domain) return;
  ArrayList* places = ArrayList::newArray(mm(), 2);
  places->add(Integer::newInteger(mm(), command->getIndex()));
  places->add(Integer::newInteger(mm(), command->getIndex2()));
  domain->notify(ModelEditedMessage::newMsg(mm(), kMoveGroup, command->getRefNum(), command->getTargetEid(),
                                            command->getSourceEid(), getEntityId(), nullptr, places));
}

void Session::notifyDeleted(entityId group) {
  if (Domain* domain = getDomain())
    domain->notify(ModelEditedMessage::newMsg(mm(), kDeleteGroup, 0, getEntityId(), domain->getEntityId(), group,
                                              nullptr, nullptr));
}

// Copying takes far longer than a pass.
void Session::duplicateGroup(entityId id) {
  Domain* domain = getDomain();
  if (!getGroupByGroupId(id.id) || !domain)
    return error("Session.duplicateGroup, no stack: %u.%u.%u.%u\n", id.domain, id.scope, id.type, id.id);
  // The stack travels as an id, not as a pointer. olh_duplicateGroup() looks it up again on the
  // dispatcher, so one that was deleted in the meantime merely makes the command fail.
  OfflineCommand* offline = OfflineCommand::newOfflineCmd(
      mm(), getEntityId(), domainEntity(quarlo_base::kDispatcherDomain), domain->getEntityId(), kOlDuplicateGroup,
      nullptr, EntityRef::newEntityRef(mm(), id));
  offline->setEntity(this);
  offline->setFlags(kOcfLockModel);
  domain->sendCommand(offline);
}

// A new stack stands in its place at once, silent. The dispatcher builds the messages for the windows, then
// startGroup() sets it going.
void Session::addNewGroup(ModelEditCommand* command) {
  auto* group = as<Group>(command->getEntity());
  group->setInRenderLoop(false);
  // A negative index asks for the place after the stacks of the same type. The result, not the
  // negative number, also goes into the arguments below.
  const int index = command->getIndex() < 0 ? int(indexOfLastGroupOfType(group->getType())) : command->getIndex();
  addGroup(group, index);
  if (!pathName_)  // one that was armed elsewhere has no place for its takes here
    for (const unsigned enable : {kGroupAudioRecEnable, kGroupMidiRecEnable})
      group->setProperty(enable, 0, Integer::newInteger(mm(), 0), nullptr);

  Domain* domain = getDomain();
  if (!domain) return;
  // The order has to match GroupArgument, by which handleOfflineEvent() and startGroup() pick out
  // the stack, the reference number and the one who asked. An argument put in between would shift
  // the others.
  ArrayList* arguments = ArrayList::newArray(mm(), 10);
  arguments->add(quarlo_base::PointerWrapper::newWrapper(mm(), group));
  arguments->add(Integer::newInteger(mm(), index));
  arguments->add(quarlo_base::Long::newLong(mm(), command->getRefNum()));
  arguments->add(EntityRef::newEntityRef(mm(), command->getSourceEid()));
  // The command makes a round trip: the stack's olh_setupForRendering() fills the message list
  // while the model is locked, then the command comes back through handleEvent() to startGroup().
  domain->sendCommand(OfflineCommand::newUiUpdateCmd(mm(), this, domainEntity(quarlo_base::kDispatcherDomain),
                                                     domain->getEntityId(), kOlSessionAddNewGroup, arguments,
                                                     kOcfReturnToSender | kOcfLockModel));
}

void Session::startGroup(OfflineCommand* command) {
  const auto* arguments = command ? dynamic_cast<ArrayList*>(command->getValue()) : nullptr;
  auto* wrapper = arguments ? arguments->get<quarlo_base::PointerWrapper>(GroupArgument::kPointer) : nullptr;
  auto* group = wrapper ? as<Group>(wrapper->getPointer()) : nullptr;
  // The stack may have been deleted while the command was away; then it is no longer in the list
  // and must not be started.
  if (!group || !groups_->contains(group)) return;
  group->startRendering();
  // The same steps as in initProductionData(), and again after startRendering(): one more stack
  // can hold a modulator's target and bears on solo and delays.
  announceStartedStacks(*this);
  updateSoloStatus();
  updateAllTrackDelays();
  notifyModelUpdateDone(getDomain(), getEntityId());
}

// Properties ----------------------------------------------------------------------------------------------------------

Object* Session::getProperty(unsigned id, int index, Object* arg) {
  const auto integer = [this](int value) { return Integer::newInteger(mm(), value); };
  switch (id) {
    case kSessionProtoList:
      return protoList_;
    case kSessionMasterClockEid:
      if (masterClock_) return EntityRef::newEntityRef(mm(), masterClock_->getEntityId());
      error("Session, getProperty: masterClockEid, no masterClock!\n");
      return nullptr;
    case kSessionCurrGroup:
      return integer(currGroupOffset_);
    case kSessionMasterVolume:
      return quarlo_base::Float::newFloat(mm(), masterVolume);
    case kSessionAltVolume:
      return quarlo_base::Float::newFloat(mm(), altVolume);
    case kSessionCopyAudioOnSave:
      return integer(int(copyAudioOnSave_));
    case kSessionTransLoopState:
      return integer(transLoopState_);
    case kSessionTransLoopStart:
      // The loop's bounds are kept counting from 0 and told counting from 1: the initial 0 and 16
      // come out as 1 and 17. setProperty() takes the 1 off again, so both sides must change
      // together.
      return integer(quarlo_primitive::clampToInt(transLoopStart_) + 1);
    case kSessionTransLoopEnd:
      return integer(quarlo_primitive::clampToInt(transLoopEnd_) + 1);
    case kSessionChanged:
      return integer(changed_);
    case kSessionReserved:
      return integer(reserved_);
    case kSessionArrangementEnabled:
      return integer(arrangementEnabled_);
    case kGroupSoloState:
      return integer(int(soloStatus_));
    default:
      return KaleiModelObject::getProperty(id, index, arg);
  }
}

void Session::setProperty(unsigned id, int index, Object* value, Object* arg) {
  const int n = integerOr(value, 0);
  switch (id) {
    case kSessionProtoList:
      // A value of another type leaves no list behind, since the cast then gives null.
      protoList_ = dynamic_cast<DataTable*>(value);
      return notifyProperty(id, value);
    case kSessionCurrGroup:
      currGroupOffset_ = n;
      return;
    case kSessionCopyAudioOnSave:
      copyAudioOnSave_ = unsigned(n);
      return;
    case kSessionTransLoopState:
      transLoopState_ = n;
      return;
    case kSessionTransLoopStart:
      transLoopStart_ = n - 1;
      return;
    case kSessionTransLoopEnd:
      transLoopEnd_ = n - 1;
      return;
    case kSessionChanged:
      // Whatever is not 0 counts as changed. The flag is atomic, as olh_saveSession() reads and
      // clears it on the dispatcher.
      changed_ = n;
      return;
    case kSessionReserved:
      reserved_ = n;
      return;
    case kSessionArrangementEnabled:
      return setArrangementEnabled(n);
    default:
      KaleiModelObject::setProperty(id, index, value, arg);
  }
}

// Solo has no case in setProperty(); it is stored here and read back through getProperty(). Other
// ids are ignored silently.
void Session::setIntProperty(unsigned id, int value) {
  if (id != kGroupSoloState) return;
  soloStatus_ = unsigned(value);
  notifyProperty(id, Integer::newInteger(mm(), value));
}

}  // namespace quarlo_model

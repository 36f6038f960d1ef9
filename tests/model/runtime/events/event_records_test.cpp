/*
 * Pins down the stored form of the event classes and the behaviour of their copies. The fixture
 * registers the classes, and the tests then make events, write them to a binary stream and either
 * measure the last segment, compare it word by word or read the object back. The layout tests look
 * only at the segment of the class's own level, so a field added, dropped or moved there fails
 * under the name of its class. The remaining tests cover cloning, undo commands and event hashes.
 */
#include <gtest/gtest.h>

#include "model/library/class_register.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/event_subscription.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/preset.h"
#include "model/runtime/events/record_command.h"
#include "model/runtime/events/subscribe.h"
#include "support/domain_fixture.h"

namespace quarlo_event {
namespace {

class EventRecords : public DomainFixture {
 protected:
  EventRecords() {
    quarlo_model::registerClasses();
    domain->setLogLevel(quarlo_base::LogLevel(9));
  }
  // The data of the class's own level: stored files and plug-in state hold these sizes.
  size_t lastSegmentOf(Object* object) {
    // A record is a header followed by segments, each with its size in the second 32-bit word.
    // That size counts the segment's own marker too, so adding it to the offset leads to the next
    // segment. The assignment inside the loop leaves the size of the last one behind, and the
    // marker is taken off at the end. The walk moves on by these sizes alone, so none may be zero.
    quarlo_base::BinaryObjectOutputStream out;
    out.writeObject(object);
    const auto bytes = out.bytes();
    size_t at = quarlo_base::kRecordHeaderSize, size = 0;
    while (at < bytes.size()) at += size = *reinterpret_cast<const uint32_t*>(&bytes[at + 4]);
    return size - quarlo_base::kSegmentMarkerSize;
  }
  template <class T>
  T* reread(T* object) {
    quarlo_base::BinaryObjectOutputStream out;
    out.writeObject(object);
    quarlo_base::BinaryObjectInputStream in(mm(), out.bytes());
    // The reader is told the build number before it reads any object.
    in.setBuildNumber(207);
    return in.readAllFor<T>();
  }
  String* text(const char* t) { return String::newFromCString(mm(), t); }
};

// Inherited fields are not counted here, because they lie in earlier segments. PresetCommand, for
// example, has 8 bytes for its two numbers, while its sender, receiver and event type belong to
// the levels above. Default objects will do, since null members take up their place as well.
TEST_F(EventRecords, KeepTheirSizes) {
  const struct {
    Object* object;
    size_t size;
  } cases[] = {
      {quarlo_base::Event::make(mm()), 4},
      {Command::make(mm()), 32},
      {Message::make(mm()), 24},
      {ModelEditCommand::make(mm()), 60},
      {ModelEditedMessage::make(mm()), 20},
      {ParamChangeCommand::make(mm()), 36},
      {ParamChangedMessage::make(mm()), 20},
      {PropertyCommand::make(mm()), 16},
      {PropertyChangedMessage::make(mm()), 16},
      {PresetCommand::make(mm()), 8},
      {PresetMessage::make(mm()), 28},
      {StandardCommand::make(mm()), 8},
      {StandardMessage::make(mm()), 8},
      {ClockMessage::make(mm()), 12},
      {FileMessage::make(mm()), 12},
      {RecordCommand::make(mm()), 20},
      {OfflineCommand::make(mm()), 16},
      {EventSubscribeCommand::make(mm()), 20},
      {ParamSubscribeCommand::make(mm()), 24},
      {PropertySubscribeCommand::make(mm()), 20},
  };
  for (const auto& c : cases) EXPECT_EQ(lastSegmentOf(c.object), c.size) << c.object->classInfo().name;
}

// The fields of each class's own level, as 32-bit words. An object's number is its place in the order of writing.
TEST_F(EventRecords, KeepTheirFieldsInOrder) {
  // An id fills two words, so a is written as 1, 2, b as 3, 4 and c as 5, 6. Different small
  // numbers for almost every field make a swap of two fields visible.
  const entityId a{1, 0, 2, 0}, b{3, 0, 4, 0}, c{5, 0, 6, 0};
  // These are the bit patterns of 1.f and 2.f in IEEE single precision, the form in which values
  // and clock times are expected.
  constexpr uint32_t kOne = 0x3f800000, kTwo = 0x40000000;
  Object *arg = text("arg"), *value = text("value");
  Command* command = Command::newCmd(mm(), a, b, 9, 5);
  command->setUndoRefNum(6);
  auto* change = ParamChangeCommand::newSetParamCmd(mm(), a, b, 10, 11, 1.f, 0);
  change->setPrevValue(ParamValue(12));
  change->setPresetNum(13);
  auto* edit = ModelEditCommand::newCreateGroupCmd(mm(), text("name"), {}, {}, a, 10, 11, 0);
  edit->setFlags(12);
  edit->setArg2(arg);
  edit->setUiEid(b);
  edit->setEngineEid(c);
  edit->setArg3(value);
  auto* preset = PresetMessage::newPresetChangedMsg(mm(), a, b, 10, text("name"), 14, 11, 12);
  preset->deletedPresetNum = 13;
  auto* clock = ClockMessage::newMessage(mm(), a, b, 9);
  clock->setBeatTime(1);
  clock->setRealTime(2);
  clock->setCvOffset(10);
  auto* record = RecordCommand::newRecordCommand(mm(), a, b, 9, 10, text("name"), value);
  record->setTakeNumber(11);
  auto* offline = OfflineCommand::newOfflineCmd(mm(), a, b, c, 9, nullptr, nullptr);
  offline->setFlags(10);
  auto* subscribe = ParamSubscribeCommand::make(mm());
  subscribe->subscriber = a;
  subscribe->subject = b;
  subscribe->paramId = 10;
  subscribe->index = 11;
  // A null object is written as 0, and the first object an event holds gets number 2. In the edit
  // the name is therefore 2, arg 3 and value 4. A ParamValue takes three words: 1.f gives 0, kOne,
  // 0 and the integer 12 gives 1, 12, 0. Command and message can differ in order: given the same
  // null and value, PropertyCommand writes 0, 2 and PropertyChangedMessage writes 2, 0.
  const std::pair<Object*, std::vector<uint32_t>> cases[] = {
      {command, {1, 2, 3, 4, 5, 0, 6, 0}},
      {Message::newMsg(mm(), a, b, 9, 5), {1, 2, 3, 4, 5, 0}},
      {change, {10, 11, 0, kOne, 0, 1, 12, 0, 13}},
      {ParamChangedMessage::newMsg(mm(), a, b, 10, 11, 12), {10, 11, 1, 12, 0}},
      {edit, {2, 0, 1, 2, 10, 11, 12, 0, 0, 3, 3, 4, 5, 6, 4}},
      {ModelEditedMessage::newMsg(mm(), 9, 0, a, b, c, text("name"), nullptr), {2, 0, 5, 6, 0}},
      {PropertyCommand::newSetPropertyCmd(mm(), a, b, 10, nullptr, value), {10, 0, 2, 0}},
      {PropertyChangedMessage::newMsg(mm(), a, b, 10, nullptr, value), {10, 2, 0, 0}},
      {PresetCommand::newPresetCmd(mm(), 9, a, b, 10, 11), {10, 11}},
      {preset, {10, 11, 12, 13, 2, 14, 0}},
      {StandardCommand::newStandardCmd(mm(), a, b, 9, nullptr, value), {0, 2}},
      {StandardMessage::newStandardMsg(mm(), 9, a, b, arg, nullptr), {2, 0}},
      {clock, {kOne, kTwo, 10}},
      {record, {10, 2, 0, 3, 11}},
      {offline, {10, 5, 6, 0}},
      {subscribe, {1, 2, 3, 4, 10, 11}},
      {quarlo_base::EventSubscription::newSubscription(mm(), a, b, 10, 11, 12), {1, 2, 3, 4, 10, 11, 12}},
  };
  for (const auto& [object, words] : cases) {
    quarlo_base::BinaryObjectOutputStream out;
    out.writeObject(object);
    // The marker comes before the fields, and its size includes its own 8 bytes: two words of data
    // give 16.
    std::vector<uint32_t> expected{quarlo_base::kSegmentId, uint32_t(8 + 4 * words.size())};
    expected.insert(expected.end(), words.begin(), words.end());
    std::vector<uint32_t> written(expected.size());
    // The class's own level is written last, so the end of the record is compared, marker
    // included. If the level grew or shrank, the marker would no longer stand where it is expected
    // and the comparison would fail even if the remaining words happened to match.
    std::memcpy(written.data(), out.bytes().last(4 * written.size()).data(), 4 * written.size());
    EXPECT_EQ(written, expected) << object->classInfo().name;
  }
}

TEST_F(EventRecords, AnEditKeepsAllItsFields) {
  const entityId a{9, 0, 1, 1}, b{1, 0, 1, 1}, c{2, 1, 3, 1}, d{60, 0, 1, 1}, e{20, 0, 1, 1};
  ModelEditCommand* edit = ModelEditCommand::newCreateModuleCmd(mm(), text("Qz01_MonoNote"), a, b, c, 42);
  // A negative index has to survive the stream with its sign.
  edit->setIndex(-3);
  edit->setIndex2(4);
  edit->setFlags(kMecIoConfigChosen);
  edit->setExtraEvents(ArrayList::newArray(mm()));
  edit->setArg(text("name"));
  edit->setArg2(text("2"));
  edit->setArg3(text("3"));
  edit->setUiEid(d);
  edit->setEngineEid(e);
  const ModelEditCommand* read = reread(edit);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->getEventType(), 1201u);
  EXPECT_EQ(read->getRefNum(), 42);
  EXPECT_TRUE(read->getItemName()->equals("Qz01_MonoNote"));
  EXPECT_EQ(read->getParentEid(), c);
  EXPECT_EQ(read->getIndex(), -3);
  EXPECT_EQ(read->getIndex2(), 4);
  EXPECT_EQ(read->getFlags(), 8u);
  EXPECT_TRUE(read->getExtraEvents());
  EXPECT_TRUE(read->getArg()->equals(text("name")) && read->getArg2()->equals(text("2")) &&
              read->getArg3()->equals(text("3")));
  EXPECT_EQ(read->getUiEid(), d);
  EXPECT_EQ(read->getEngineEid(), e);
  // This command gives no clone, so the trip through the stream above is the way to a second
  // object here.
  EXPECT_FALSE(edit->clone());

  // The same order of ids means something else for this factory: the second id becomes the parent
  // and the third the target, whereas newCreateModuleCmd takes the third as the parent.
  const ModelEditCommand* movie = ModelEditCommand::newLoadMovieCmd(mm(), a, b, c, nullptr, 0);
  EXPECT_EQ(movie->getParentEid(), b);
  EXPECT_EQ(movie->getTargetEid(), c);
}

TEST_F(EventRecords, ClonesOwnWhatTheyHold) {
  PresetMessage* message = PresetMessage::newPresetChangedMsg(mm(), {}, {}, 3, text("Verse"), 7, 1, 0);
  auto* preset = cloneOf(message);
  // The copy must have a name object of its own, with equal text, not a second pointer to the
  // original's.
  EXPECT_NE(preset->presetName, message->presetName);
  EXPECT_TRUE(preset->presetName->equals("Verse"));
  EXPECT_EQ(preset->presetNum, 3u);
  EXPECT_EQ(preset->presetId, 7);

  FileMessage* file = FileMessage::newFileMsg(mm(), kFileWillBeSaved, {}, {});
  file->setAutosave(true);
  file->setPathName(text("/x"));
  auto* copy = cloneOf(file);
  // A cloned file message starts without the autosave mark and the path, although both were set on
  // the original.
  EXPECT_FALSE(copy->isAutosave());
  EXPECT_FALSE(copy->getPathName());

  OfflineCommand* offline = OfflineCommand::newOfflineCmd(mm(), {}, {}, {2, 0, 1, 1}, 1508, text("arg"), nullptr);
  offline->setFlags(kOcfReturnToSender | kOcfUiUpdateMsgs);
  offline->setDone(7);
  // Asking with all bits set returns the whole flag word. The two flags make 18, and being done
  // adds 1, giving 19. Any value other than zero counts as done, so 7 sets that single bit and
  // leaves the others alone.
  EXPECT_EQ(offline->getFlag(OfflineCmdFlag(~0u)), 19u);
  offline->setDone(0);
  EXPECT_EQ(reread(offline)->getFlag(OfflineCmdFlag(~0u)), 18u);
}

TEST_F(EventRecords, StandardEventsUndoAndTellKeysApart) {
  StandardCommand* redo = StandardCommand::newStandardCmd(mm(), {}, {}, kProxyRedo);
  redo->setUndoRefNum(42);
  // The undo command takes over the undo number, which ties it to the same step, and has no undo
  // command of its own.
  Command* undo = redo->getUndoCommand();
  EXPECT_EQ(undo->getEventType(), kProxyUndo);
  EXPECT_EQ(undo->getUndoRefNum(), 42);
  EXPECT_FALSE(undo->getUndoCommand());
  const auto hashFor = [&](unsigned type, int value) {
    return StandardMessage::newStandardMsg(mm(), type, {}, {}, nullptr, quarlo_base::Integer::newInteger(mm(), value))
        ->hash();
  };
  // The value enters the hash for key presses, so two keys held together stay distinct events. For
  // type 77 it is left out, and both values give the same hash.
  EXPECT_NE(hashFor(kKeyPressed, 36), hashFor(kKeyPressed, 37));
  EXPECT_EQ(hashFor(77, 36), hashFor(77, 37));
  // The hash is type * 100000 + second * 1000 + third: 3001 and 12 give 300100000 + 12000. A
  // second number of 100 or more carries into the digits of the type, so 2003 with 109 gives
  // 200409003, the same as 2004 with 9.
  EXPECT_EQ(quarlo_base::Event::eventHashFor(3001, 12, 0), 300112000u);
  EXPECT_EQ(quarlo_base::Event::eventHashFor(2003, 109, 3), 200409003u);
}

}  // namespace
}  // namespace quarlo_event

/*
 * Runs a timeline of preset blocks up to given beats and checks what it tells its target. The
 * listener stands in the place of the stack and writes down each event number with its value. In
 * these texts 6011 means that another preset comes to the top, 6012 that the same one begins anew,
 * and 6010 that no block is left. Further tests edit blocks around the play position and send a
 * timeline through a file and a clone.
 */
#include "model/rack/document/timeline.h"

#include "model/rack/document/preset_detail.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/base/values.h"
#include "support/domain_fixture.h"

using namespace quarlo_model;
using quarlo_base::Integer;

namespace {

// Writes down what a timeline tells its stack: "6011(1)".
class Listener : public Class<Listener, quarlo_base::Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("tlst"), "Listener", "Listener"};
  void handleEvent(Event* event) override {
    // An event such as 6010 carries no number; then the text has no brackets.
    auto* value = Integer::cast(as<quarlo_event::StandardCommand>(event)->getValue());
    heard +=
        std::to_string(event->getEventType()) + (value ? "(" + std::to_string(value->getIntValue()) + ")" : "") + " ";
  }
  std::string take() { return std::exchange(heard, ""); }
  std::string heard;
};

class Timelines : public DomainFixture {
 protected:
  // Both members are made before this body runs, so the timeline has its target before a test adds
  // the first block.
  Timelines() { timeline->setTargetEntity(listener); }
  std::string runTo(double beat) {
    timeline->runUntil(beat);
    return listener->take();
  }
  Ref<Listener> listener = Listener::make(mm());
  Ref<Timeline> timeline = Timeline::newTimeline(mm());
};

TEST_F(Timelines, TheBlockThatWasAddedLastWins) {
  timeline->addPresetBlock(1, 0, 12, false);
  const int second = timeline->addPresetBlock(2, 4, 8, false);
  // Blocks include their beginning but not their end: the second covers 4 to just under 8, then
  // the first shows again until 12. Nothing is told while the top stays the same.
  EXPECT_EQ(runTo(0), "6011(1) ");
  EXPECT_EQ(runTo(3.99), "");
  EXPECT_EQ(runTo(4), "6011(2) ");
  EXPECT_EQ(runTo(8), "6011(1) ");
  EXPECT_EQ(runTo(12), "6010 ");
  EXPECT_EQ(runTo(99), "");

  // A jump to 5 tells the preset there at once. Without the second block the first is uncovered at
  // the same position, and its two events are what remains.
  timeline->locate(5);
  EXPECT_EQ(listener->take(), "6011(2) ");
  timeline->removeTimelineEvent(second, true);
  EXPECT_EQ(listener->take(), "6011(1) ");
  EXPECT_EQ(timeline->getEvents()->size(), 2u);
}

TEST_F(Timelines, ANewBlockOfTheSamePresetBeginsIt) {
  timeline->addPresetBlock(1, 0, 8, false);
  timeline->addPresetBlock(1, 8, 16, false);
  EXPECT_EQ(runTo(7), "6011(1) ");
  // The preset number does not change at 8, yet a new block begins, and that is told by 6012.
  EXPECT_EQ(runTo(8), "6012(1) ");
  EXPECT_EQ(runTo(15), "");
}

TEST_F(Timelines, APresetBeginsAnewWhereACoveredBlockEnds) {
  timeline->addPresetBlock(1, 0, 12, false);
  timeline->addPresetBlock(2, 8, 24, false);
  EXPECT_EQ(runTo(8), "6011(2) ");
  EXPECT_EQ(timeline->getTopSince(2), 8);
  // Preset 2 covers the end of block 1 at 12. It stays on top there but counts as begun anew, so
  // its start moves from 8 to 12.
  EXPECT_EQ(runTo(20), "6012(2) ");
  EXPECT_EQ(timeline->getTopSince(2), 12);
  // A jump has not passed beat 12, so it must work out the same start from the events alone.
  timeline->locate(20);
  EXPECT_EQ(timeline->getTopSince(2), 12) << "after a locate";
}

TEST_F(Timelines, EditsBehindThePlayPositionDoNotDisturb) {
  const int over = timeline->addPresetBlock(1, 0, 8, false);
  timeline->addPresetBlock(2, 8, 12, false);
  EXPECT_EQ(runTo(9), "6011(2) ");
  // The removed block ended at 8 and the play position is 9, so nothing is to be told. The block
  // added at 1 to 2 is over as well.
  timeline->removeTimelineEvent(over, false);
  EXPECT_EQ(runTo(11), "");
  timeline->addPresetBlock(3, 1, 2, false);
  EXPECT_EQ(runTo(12), "6010 ");
}

TEST_F(Timelines, MovesAndUnknownIds) {
  const int id = timeline->addPresetBlock(1, 4, 8, false);
  // A start of -1 leaves the beginning where it is; only the end moves from 8 to 6.
  timeline->moveTimelineEvent(id, -1, 6, false);
  EXPECT_EQ(timeline->getTimelineEventById(id)->getTimestamp(), 4);
  EXPECT_EQ(timeline->getTimelineEventById(id)->getNextRelatedEvent()->getTimestamp(), 6);
  timeline->moveTimelineEvent(id, 10);
  EXPECT_EQ(listener->take(), "6010 ");
  // No event has the id 77, so both calls change nothing and tell nothing.
  timeline->removeTimelineEvent(77);
  timeline->moveTimelineEvent(77, 1, 2, true);
  EXPECT_EQ(listener->take(), "");
  EXPECT_EQ(timeline->getEvents()->size(), 2u);
}

TEST_F(Timelines, FilesAndClonesKeepTheBlocks) {
  addObjectMetas(std::vector{Timeline::newMeta(), PresetTlEvent::newMeta(), ArrayList::newMeta()});
  for (int preset : {1, 2, 3}) timeline->addPresetBlock(preset, 4 * preset, 4 * preset + 6, false);
  int layers[] = {9, 3, 7};
  // Each block uses up two ids, so the beginnings have 1, 3 and 5.
  for (int i : {0, 1, 2}) timeline->getTimelineEventById(1 + 2 * i)->setLayer(layers[i]);

  const std::string path = testing::TempDir() + "timeline.txt";
  quarlo_base::TextFileObjectOutputStream out(path);
  out.writeMagicNumber(typeCode("kpt1"));
  out.writeObject(timeline);
  ASSERT_EQ(out.close(), 0);
  quarlo_base::TextFileObjectInputStream in(mm(), path);
  in.readMagicNumber();
  Ref<Timeline> read = in.readAllFor<Timeline>();
  ASSERT_TRUE(read);
  // The layers 9, 3 and 7 become 3, 1 and 2, with their order kept. Preset 3 has no detail in the
  // list below, so its block disappears.
  read->compressLayerNumbers();
  ArrayList* details = ArrayList::newArray(mm());
  for (int preset : {1, 2}) details->add(PresetDetail::newDetail(mm(), nullptr, preset));
  read->deleteClipsForMissingPresets(details);
  EXPECT_EQ(read->getTimelineEventById(1)->getLayer(), 3);
  EXPECT_EQ(read->getTimelineEventById(3)->getLayer(), 1);
  EXPECT_FALSE(read->getTimelineEventById(5));

  Ref<Timeline> copy = cloneOf(read);
  copy->setTargetEntity(listener);
  // At 9 the blocks of 4 to 10 and 8 to 14 overlap, and preset 1 wins by its higher layer although
  // preset 2 was added later. At 11 only preset 2 is left.
  copy->locate(9);
  EXPECT_EQ(listener->take(), "6011(1) ");
  copy->locate(11);
  EXPECT_EQ(listener->take(), "6011(2) ");
}

}  // namespace

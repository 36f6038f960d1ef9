/*
 * Checks what Unit does around a unit's own run, by means of a unit that notes the blocks and
 * messages it is given. Long blocks are sliced, queued messages move to their place in a slice, a
 * full queue still lets notes end, and a restore on another thread keeps out of a run.
 */
#include "platform/units/unit.h"

#include <gmock/gmock.h>

#include <thread>

namespace platform {
namespace {

// Notes what it is given. Its output is its input; while a state is loaded it has half of it.
class NotingUnit final : public Unit {
 public:
  NotingUnit() : Unit({{}, {48000}, {1}, {1}}) {}
  std::vector<UnitMidi> heard;
  std::vector<unsigned> blocks;
  bool metHalfAState = false;

 private:
  void run(const Block& block) override {
    heard.insert(heard.end(), block.midi.begin(), block.midi.end());
    blocks.push_back(block.frames);
    std::copy_n(block.inputs[0], block.frames, block.outputs[0]);
    metHalfAState |= loading_;
  }
  bool saveState(PropertyList&) override { return true; }
  bool loadState(const PropertyList&) override {
    // The flag stays up across a yield, which gives a run on another thread the chance to see it.
    loading_ = true;
    std::this_thread::yield();
    loading_ = false;
    return true;
  }
  bool loading_ = false;
};

TEST(AnyUnit, ALongBlockIsSlicedWithItsMidi) {
  NotingUnit unit;
  std::vector<float> in(10000, 0.5f), out(10000);
  in[9000] = INFINITY;
  const float* inputs[] = {in.data()};
  float* outputs[] = {out.data()};
  unit.sendMidi({700, 0x90, 1, 1});
  unit.process({}, {}, 0, {});  // it waits
  for (const uint32_t frame : {8192, 20000}) unit.sendMidi({frame, 0x90, 1, 1});
  unit.process(inputs, outputs, 10000, {});
  // 10000 frames make slices of 8192 and 1808. The message that waited through the empty block
  // comes at 0, the one for 8192 at 0 of the second slice, and the one for 20000 at its last
  // frame, 1807.
  EXPECT_THAT(unit.blocks, testing::ElementsAre(8192, 1808));
  ASSERT_EQ(unit.heard.size(), 3u);
  EXPECT_EQ(unit.heard[0].frame + unit.heard[1].frame, 0u);
  EXPECT_EQ(unit.heard[2].frame, 1807u);
  // Only the infinite sample is silenced; the finite ones around it pass unchanged.
  EXPECT_EQ(out[9000], 0);
  EXPECT_EQ(out[9999], 0.5f);
}

TEST(AnyUnit, AFullQueueStillEndsEveryNote) {
  NotingUnit unit;
  // Each pass sends 16 * 128 = 2048 messages, one for each note of each channel. Beyond kMidiRoom
  // the unit still hears 2048 more, and all of those are note-offs.
  for (const int status : {0x90, 0x80, 0x90, 0x80})
    for (int i = 0; i < 16 * 128; ++i) unit.sendMidi({0, uint8_t(status + i / 128), uint8_t(i % 128), 64});
  unit.process({}, {}, 8, {});
  EXPECT_EQ(unit.heard.size(), Unit::kMidiRoom + 16 * 128);
  EXPECT_TRUE(std::all_of(unit.heard.begin() + Unit::kMidiRoom, unit.heard.end(),
                          [](const UnitMidi& message) { return message.status < 0x90; }));
}

TEST(AnyUnit, ItNeverRunsWhileAnotherThreadRestoresIt) {
  NotingUnit unit;
  std::atomic<bool> done = false;
  std::thread helper([&] {
    for (int i = 0; i < 200; ++i) unit.restore(emptyStateOf({}, ""));
    done = true;
  });
  for (; !done; std::this_thread::yield()) unit.process({}, {}, 8, {});
  helper.join();
  EXPECT_FALSE(unit.metHalfAState);
}

}  // namespace
}  // namespace platform

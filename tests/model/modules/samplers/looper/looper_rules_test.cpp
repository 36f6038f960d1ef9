#include <gtest/gtest.h>

#include "model/modules/samplers/looper/slice_keys.h"
#include "model/modules/samplers/looper/undo_list.h"

namespace {

TEST(LoopUndoList, ANewStateGoesInBeforeThoseThatCanBeRedone) {
  music::LoopUndoList<char> list;
  for (char path : {'A', 'B', 'C'}) list.written(list.reserve(), path);
  for (std::optional<char> path : {std::optional('B'), {'A'}, {}}) {
    list.undo();
    EXPECT_EQ(list.takePathToLoad(), path);
  }
  list.written(list.reserve(), 'D');
  EXPECT_EQ(list.position(), 2u);
  list.redo();
  EXPECT_EQ(list.takePathToLoad(), 'B');
}

TEST(LoopUndoList, AQuickUndoGoesBackOneLayerAndWaitsForItsFile) {
  music::LoopUndoList<char> list;
  list.written(list.reserve(), 'A');
  const uint32_t second = list.reserve(), third = list.reserve();
  list.undo();
  EXPECT_FALSE(list.takePathToLoad());
  list.written(second, 'B');
  EXPECT_EQ(list.takePathToLoad(), 'B');
  list.notWritten(third);
  EXPECT_FALSE(list.takePathToLoad());
  EXPECT_FALSE(list.canRedo());
  EXPECT_TRUE(list.canUndo());
}

TEST(SliceKeys, TheClipPlaysWhatTheZonesListenTo) {
  using enum music::SliceAssignMode;
  EXPECT_EQ(music::keysOfSlice(8, {WhiteKeys, 36, 0}).clipNote, 50);
  EXPECT_EQ(music::keysOfSlice(3, {Chromatic, 36, -1}).clipChannel(), 0);
  EXPECT_EQ(music::keysOfSlice(3, {Channels, 36, 9}).clipChannel(), 3);
  EXPECT_FALSE(music::keysOfSlice(8, {Chromatic, 120, 0}).clipNote);
}

}  // namespace

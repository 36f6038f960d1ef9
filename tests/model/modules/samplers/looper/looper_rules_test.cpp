/*
 * Checks the order of undo states and the keys given to slices, with no audio or disk involved. A
 * char stands for the file of a state, so a test can say by letter which one is asked for. A layer
 * is entered first and gets its file later through written() or notWritten(); undo and redo ask
 * for a file, and the move counts once that file has arrived. The tests vary the order of these
 * answers.
 */
#include <gtest/gtest.h>

#include "model/modules/samplers/looper/audio_history.h"
#include "model/modules/samplers/looper/slice_keys.h"

namespace {

struct History : music::AudioHistory<char> {
  State layer() {
    change(true);
    return addEntry();
  }
  // Copies the name before arrived(), so the pointer is not used after the history has changed.
  char read() {  // the file that is asked for, which then arrives; 0: none
    const char* file = takeFileToRead();
    const char name = file ? *file : 0;
    if (file) arrived();
    return name;
  }
};

TEST(AudioHistory, ANewStateGoesInBeforeThoseThatCanBeRedone) {
  History history;
  for (char file : {'A', 'B', 'C'}) history.written(history.layer(), file);
  // The third undo finds nothing before A, hence 0. D then goes in at position 2, giving A, D, B,
  // C, so redo leads to B.
  for (char file : {'B', 'A', '\0'}) {
    history.undo();
    EXPECT_EQ(history.read(), file);
  }
  history.written(history.layer(), 'D');
  EXPECT_EQ(history.position(), 2u);
  history.redo();
  EXPECT_EQ(history.read(), 'B');
}

TEST(AudioHistory, AQuickUndoGoesBackOneLayerOnceNothingCanBeLost) {
  History history;
  history.written(history.layer(), 'A');
  const auto second = history.layer(), third = history.layer();
  history.undo();
  history.written(second, 'B');
  EXPECT_FALSE(history.takeFileToRead()) << "the third could not be brought back yet";
  history.written(third, 'C');
  EXPECT_EQ(history.read(), 'B');

  const auto fourth = history.layer();
  history.undo();
  history.notWritten(fourth);
  EXPECT_FALSE(history.takeFileToRead());
  // The fourth never got a file, so leaving it would lose it: the undo is dropped until keep() has
  // it written.
  EXPECT_FALSE(history.canUndo() || history.canRedo());
  history.written(history.keep(), 'D');  // the next layer tries again
  history.undo();
  EXPECT_EQ(history.read(), 'B');
}

TEST(AudioHistory, WhatDoesNotArriveChangesNothing) {
  History history;
  for (char file : {'A', 'B', 'C'}) history.written(history.layer(), file);
  // Two presses before a file is taken add up, from C straight to A. After stay() the count starts
  // from C again.
  for (int press = 0; press < 2; ++press) history.undo();
  ASSERT_EQ(*history.takeFileToRead(), 'A');
  history.stay();
  EXPECT_EQ(history.position(), 3u);
  history.undo();
  EXPECT_EQ(history.read(), 'B');
}

TEST(AudioHistory, WhatIsUndoneInTheMiddleIsNotKeptByTheNextLayer) {
  History history;
  history.written(history.layer(), 'A');
  history.revert();
  EXPECT_FALSE(history.keep());
  EXPECT_EQ(history.read(), 'A');
  EXPECT_EQ(history.size(), 1u);
}

TEST(AudioHistory, AWornStateKeepsItsFileUntilItHasAnother) {
  History history;
  for (char file : {'A', 'B'}) history.written(history.layer(), file);
  const auto wear = [&] {
    history.change(false);
    return history.keep();
  };
  const auto refused = wear();
  ASSERT_TRUE(refused);
  EXPECT_FALSE(history.keep()) << "it is on its way";
  history.undo();
  EXPECT_FALSE(history.takeFileToRead());
  // Unlike a new layer, a worn state still has its old file, so the waiting undo can go ahead
  // after the failure.
  history.notWritten(refused);
  EXPECT_EQ(history.read(), 'A');
  history.redo();
  EXPECT_EQ(history.read(), 'B');
  // written() returns the file that was replaced.
  EXPECT_EQ(history.written(wear(), 'C'), 'B');
  history.undo();
  history.read();
  history.redo();
  EXPECT_EQ(history.read(), 'C');
}

TEST(AudioHistory, AnUndoToTheSavedStateIsSaved) {
  History history;
  history.written(history.layer(), 'A');
  history.wasSaved(history.now());
  history.written(history.layer(), 'B');
  EXPECT_FALSE(history.isSaved());
  history.undo();
  ASSERT_EQ(history.read(), 'A');
  EXPECT_TRUE(history.isSaved());

  const auto before = history.now();
  history.change(true);
  // The save belongs to a state that changed meanwhile, so coming back to A must not count as
  // saved.
  history.wasSaved(before);  // it was recorded over while it was written
  history.revert();
  ASSERT_EQ(history.read(), 'A');
  EXPECT_FALSE(history.isSaved());
}

TEST(AudioHistory, AudioFromElsewhereIsLeftAsALayerIs) {
  History history;
  history.written(history.layer(), 'A');
  history.replace(History::Source::Nothing);
  history.undo();
  EXPECT_EQ(history.read(), 'A') << "over which a blank buffer was made";
  history.replace(History::Source::Files);
  history.written(history.keep(), 'F');
  history.undo();
  EXPECT_EQ(history.read(), 'A');
  history.redo();
  EXPECT_EQ(history.read(), 'F');
  EXPECT_TRUE(history.isSaved());
}

TEST(SliceKeys, TheClipPlaysWhatTheZonesListenTo) {
  using enum music::SliceAssignMode;
  // Slices count from 0: the white keys from 36 reach 48 at index 7 and 50 at index 8.
  EXPECT_EQ(music::keysOfSlice(8, {WhiteKeys, 36, 0}).clipNote, 50);
  EXPECT_EQ(music::keysOfSlice(3, {Chromatic, 36, -1}).clipChannel(), 0);
  EXPECT_EQ(music::keysOfSlice(3, {Channels, 36, 9}).clipChannel(), 3);
  // 120 + 8 is 128, past the last MIDI note, 127.
  EXPECT_FALSE(music::keysOfSlice(8, {Chromatic, 120, 0}).clipNote);
}

}  // namespace

/*
 * Walks a playlist by steps of beats and compares the order of its entries with what lengths, play
 * counts and loops ask for. The entries lie in one array that add fills, while each Playlist keeps
 * its own position, so several can walk the same entries. calcTotal gives the length of the whole
 * walk without a position.
 */
#include "model/rack/document/playlist.h"

#include "support/domain_fixture.h"

using namespace quarlo_model;

namespace {

class Playlists : public DomainFixture {
 protected:
  void add(int length, int playCount, unsigned loopFlags = 0, int loopCount = 1) {
    PresetDetail* detail = PresetDetail::newDetail(mm(), nullptr, int(details->size()) + 1);
    detail->lengthInBeats = length;
    detail->playCount = playCount;
    detail->loopFlags = loopFlags;
    detail->loopCount = loopCount;
    details->add(detail);
  }
  std::string play(Playlist& playlist, double beats, double step) {  // the entries in their order
    std::string order = std::to_string(playlist.getIndex());
    for (double at = 0; at < beats; at += step)
      if (playlist.run(*details, step).entryChanged) order += std::to_string(playlist.getIndex());
    return order;
  }
  Ref<ArrayList> details = ArrayList::newArray(mm());
};

TEST_F(Playlists, RepeatLoops) {
  add(4, 1);
  add(8, 2);
  add(4, 1);
  EXPECT_EQ(Playlist::calcTotal(*details), 24);
  details->get<PresetDetail>(1)->loopFlags = kLoopStart;
  details->get<PresetDetail>(2)->loopFlags = kLoopEnd;
  details->get<PresetDetail>(2)->loopCount = 3;
  // 4 beats once and three rounds of 2 * 8 + 4 = 20 make 64.
  EXPECT_EQ(Playlist::calcTotal(*details), 64);
  // Even 3.9 is shorter than the shortest entry, so no step can jump over one.
  for (double step : {0.0625, 0.37, 1.0, 3.9}) {
    Playlist playlist;
    EXPECT_EQ(play(playlist, 64, step), "0121212") << step;
  }
  Playlist walked;
  for (int beat = 0; beat < 64; ++beat) {  // a jump gets to where playing gets
    Playlist located;
    if (beat) located.run(*details, beat);
    EXPECT_EQ(located.getIndex(), walked.getIndex()) << beat;
    EXPECT_EQ(located.getEntryStart(), walked.getEntryStart()) << beat;
    walked.run(*details, 1);
  }
}

TEST_F(Playlists, AnEndlessLoopIsLeftAtItsEnd) {
  add(4, 1);
  add(4, 1, kLoopEnd, -1);
  add(4, 1);
  Playlist playlist;
  // A loop without a start returns to entry 0. Changes at 4, 8 and so on up to 40 give ten digits
  // after the first.
  EXPECT_EQ(play(playlist, 41, 1), "01010101010");
  playlist.exitLoop = true;
  EXPECT_EQ(play(playlist, 20, 1), "012");
  EXPECT_FALSE(playlist.exitLoop);
}

TEST_F(Playlists, EntriesWithoutTimeEndTheWalk) {
  // No entry takes time, so going round the endless loop would never use up the beat. run must
  // return all the same.
  add(4, 0);
  add(4, 0, kLoopEnd, -1);
  add(4, 0);
  Playlist playlist;
  playlist.run(*details, 1);
  EXPECT_EQ(playlist.getTime(), 1);
  EXPECT_EQ(Playlist::calcTotal(*details), 0);
}

}  // namespace

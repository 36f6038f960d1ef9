/*
 * Tests a track that records parameter values and plays them back in a loop as long as the
 * recording. Each question for a value depends on the one before it: the track answers with the
 * last value passed since then, or with none. The tests therefore ask in a fixed order and make a
 * new track for each case.
 */
#include "model/rack/document/rta_event_track.h"

#include <optional>

#include "model/runtime/base/binary_stream.h"
#include "support/domain_fixture.h"

using namespace quarlo_model;

namespace {

class RtaEventTracks : public DomainFixture {
 protected:
  // Recorded from beat 8 to 16, with values at 9 and 12.
  RtaEventTrack* recorded() {
    RtaEventTrack* track = RtaEventTrack::newRtaTrack(mm(), 31, 2);
    track->setRecStartTime(8);
    // The end isn't known while recording; rtaRecordingEnded() sets it and turns the state to
    // playing.
    track->setRecEndTime(-1);
    track->setState(RtaEventTrack::kRecording);
    track->rtaRecordParamEvent(9, 0.25f);
    track->rtaRecordParamEvent(12, 7);
    track->rtaRecordingEnded(16);
    return track;
  }
  std::optional<ParamValue> play(RtaEventTrack* track, double beat) {
    ParamValue value;
    return track->rtaValueAt(beat, value) ? std::optional(value) : std::nullopt;
  }
};

TEST_F(RtaEventTracks, PlayInALoop) {
  RtaEventTrack* track = recorded();
  EXPECT_EQ(track->getState(), RtaEventTrack::kPlaying);
  EXPECT_EQ(track->getTrackLength(), 8);
  EXPECT_EQ(track->getNumberOfEvents(), 2u);
  for (double loop = 16; loop < 40; loop += 8) {
    for (double at = 0; at < 7.9; at += 0.37) {  // blocks that don't fit the beats
      const auto value = play(track, loop + at);
      // The recording began at 8, so the value at beat 9 lies at 1 in the loop. With steps of 0.37
      // it is first passed at 1.11, and only that block may get it.
      if (at > 1 && at - 0.37 <= 1) {
        EXPECT_EQ(value, ParamValue(0.25f)) << loop + at;
      } else if (at > 4 && at - 0.37 <= 4) {
        EXPECT_EQ(value, ParamValue(7)) << loop + at;
      } else {
        EXPECT_FALSE(value) << loop + at;
      }
    }
  }
}

TEST_F(RtaEventTracks, OneBlockAppliesTheLastValueAndALocateStartsAgain) {
  RtaEventTrack* track = recorded();
  // Both values are passed in one step, and the later one wins.
  EXPECT_EQ(play(track, 16 + 5), ParamValue(7));
  EXPECT_FALSE(play(track, 16 + 6));
  // Going back from 6 to 2 starts the loop afresh, so the value at 1 is due again.
  EXPECT_EQ(play(track, 16 + 2), ParamValue(0.25f));
  EXPECT_EQ(play(track, 4), std::nullopt);  // before the recording: the same place in the loop, beat 4
  // A value at exactly the asked beat is not yet passed, so the 7 comes only after beat 4.
  EXPECT_EQ(play(track, 4.1), ParamValue(7));
}

TEST_F(RtaEventTracks, WithoutLengthThereIsSilence) {
  RtaEventTrack* track = recorded();
  // An end equal to the start gives a length of 0, with no loop to find a place in.
  track->rtaRecordingEnded(8);
  EXPECT_FALSE(play(track, 12));
}

TEST_F(RtaEventTracks, InFiles) {
  addObjectMetas(std::vector{RtaEventTrack::newMeta(), ParamValueArray::newMeta()});
  RtaEventTrack* recording = recorded();
  recording->setState(RtaEventTrack::kRecording);
  for (RtaEventTrack* track : {recorded(), recording}) {
    quarlo_base::BinaryObjectOutputStream out;
    out.writeObject(track);
    quarlo_base::BinaryObjectInputStream in(mm(), out.bytes());
    RtaEventTrack* read = in.readAllFor<RtaEventTrack>();
    ASSERT_TRUE(read);
    EXPECT_EQ(read->getParamId(), 31u);
    EXPECT_EQ(read->getParamIndex(), 2);
    // A recording can't go on after loading, so its track comes back silent, with its events kept.
    EXPECT_EQ(read->getState(), track == recording ? RtaEventTrack::kSilent : RtaEventTrack::kPlaying);
    EXPECT_EQ(play(read, 12.5), ParamValue(7));
    auto* copy = cloneOf(read);
    // The clone must own its events, or clearing it would empty the original too.
    copy->clearAllEvents();
    EXPECT_EQ(read->getNumberOfEvents(), 2u);
  }
}

}  // namespace

/*
 * Tests how a preset's detail is read from text, travels through files and copies with its clips,
 * and is named and chosen by MIDI events. Two further tests check how a MIDI clip takes events
 * from a rendered buffer and how the note grid stores them. The fixture registers the classes that
 * these tests use and holds the list that add() fills, so the place of a detail follows from the
 * order of the calls.
 */
#include "model/rack/document/preset_detail.h"

#include "model/media/midi/midi_edit_clip.h"
#include "model/media/render_context.h"
#include "model/rack/document/preset_assignments.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/events/midi_event.h"
#include "support/domain_fixture.h"

using namespace quarlo_model;
using quarlo_base::TextFileObjectInputStream;

namespace {

class PresetDetails : public DomainFixture {
 protected:
  void SetUp() override {
    addObjectMetas(std::vector{PresetDetail::newMeta(), String::newMeta(), MidiClip::newMeta(), ArrayList::newMeta(),
                               ParamValueArray::newMeta(), MidiEvent::newMeta(), AudioClip::newMeta()});
  }
  // The last argument counts from 1, because the size is read before the detail goes in: the first
  // gets 1, the third 3.
  PresetDetail* add(const char* name) {
    PresetDetail* detail = PresetDetail::newDetail(mm(), String::newFromCString(mm(), name), int(details->size()) + 1);
    details->add(detail);
    return detail;
  }
  Ref<ArrayList> details = ArrayList::newArray(mm());
};

TEST_F(PresetDetails, OlderFilesLackTheLastFields) {
  auto in = TextFileObjectInputStream::newStreamWithBuffer(
      mm(), "\"str \",2,1,0,^,\"\\n\",\n\"pstd\",1,1,0,^,0,2,0,0,0,0,1,0,4294967295,7,\n");
  // The string record stands first in the buffer, so one object is read and dropped before the
  // detail.
  in->readObject();
  PresetDetail* detail = PresetDetail::cast(in->readObject());
  ASSERT_TRUE(detail);
  EXPECT_EQ(detail->notes->getLength(), 0u);
  // 4294967295 in the record is 2^32 - 1, which is -1 in a signed 32-bit field.
  EXPECT_EQ(detail->presetNum, -1);
  EXPECT_EQ(detail->presetId, 7);
  EXPECT_EQ(detail->playCount, 1);
  EXPECT_EQ(detail->loopCount, 1);
  // No 4 stands in the record, so this value can only be a default.
  EXPECT_EQ(detail->lengthInBeats, 4);
  EXPECT_FALSE(detail->midiClip);
}

TEST_F(PresetDetails, ClipsGoIntoFilesButNotIntoCopies) {
  PresetDetail* detail = add("Lead");
  detail->midiClip = MidiClip::newMidiClip(mm(), 4);
  int index = 0;
  detail->midiClip->addMidiEvent(MidiEvent::newNoteOnEvent(mm(), 0, 60, 1), index, 1.5);
  index = 0;  // joins the first
  // Beat 9 leaves no trace: the event goes into the entry at index 0, which keeps its own beat.
  detail->midiClip->addMidiEvent(MidiEvent::newNoteOnEvent(mm(), 0, 64, 1), index, 9);
  detail->audioClip = AudioClip::newAudioClip(mm(), 4);
  detail->clipState = kClipRecording;

  const std::string path = testing::TempDir() + "detail.txt";
  quarlo_base::TextFileObjectOutputStream out(path);
  out.writeMagicNumber(typeCode("kpt1"));
  out.writeObject(detail);
  ASSERT_EQ(out.close(), 0);
  TextFileObjectInputStream in(mm(), path);
  in.readMagicNumber();
  auto* read = in.readAllFor<PresetDetail>();
  ASSERT_TRUE(read);
  ASSERT_EQ(read->midiClip->size(), 1u);
  EXPECT_EQ(read->midiClip->getGlobalStartBeat(), 1.5);
  double beat = -1;
  // An entry with several events comes back as a list. Its beat counts from the start of the clip,
  // so 1.5 is read as 0.
  auto* chord = dynamic_cast<ArrayList*>(read->midiClip->read(0, beat));
  ASSERT_TRUE(chord);
  EXPECT_EQ(chord->get<MidiEvent>(1)->getNoteNum(), 64);
  EXPECT_EQ(beat, 0);
  EXPECT_EQ(read->audioClip->size(), 0u);

  auto* copy = cloneOf(read);
  EXPECT_FALSE(copy->midiClip);
  // Both details must then hold the same clip object, not two equal ones.
  copy->takeClipsFrom(read);
  EXPECT_EQ(copy->midiClip, read->midiClip);
  EXPECT_EQ(copy->clipState, kClipRecording);
}

TEST_F(PresetDetails, AreChosenByMidi) {
  for (const char* name : {"Preset-1", "Preset-2", "Bass"}) add(name);
  // The lowest number that is free wins: 1 and 2 are taken, which leaves 3. A name without a
  // number goes on with 2.
  EXPECT_EQ(autonumberPresetName(*details, "Preset-1"), "Preset-3");
  EXPECT_EQ(autonumberPresetName(*details, "Bass"), "Bass-2");

  PresetNumbering{.on = 1}.apply(*details);
  const auto chosen = [&](MidiEvent* event) {
    const PresetDetail* detail = presetForMidiEvent(*details, *event);
    return detail ? detail->name->str() : "";
  };
  EXPECT_EQ(chosen(MidiEvent::newProgChangeEvent(mm(), 0, 3)), "Bass");
  // Program 3 is the third preset, so 4 is already past the end of the list.
  EXPECT_EQ(chosen(MidiEvent::newProgChangeEvent(mm(), 0, 4)), "");
  EXPECT_EQ(chosen(MidiEvent::newProgChangeEvent(mm(), 1, 3)), "");

  PresetDetail* bass = details->get<PresetDetail>(2);
  EXPECT_TRUE(learnMidiAssign(*bass, *MidiEvent::newNoteOnEvent(mm(), 2, 60, 1)));
  EXPECT_EQ(bass->getMidiEventHash(), 400102060u);
  // The velocity takes no part in the match: learned with 1, found with 0.3.
  EXPECT_EQ(chosen(MidiEvent::newNoteOnEvent(mm(), 2, 60, 0.3f)), "Bass");
  // A refused event still has an effect: the note that was learned before no longer chooses the
  // preset.
  EXPECT_FALSE(learnMidiAssign(*bass, *MidiEvent::newCcEvent(mm(), 2, 60, 1)));
  EXPECT_EQ(chosen(MidiEvent::newNoteOnEvent(mm(), 2, 60, 1)), "");
}

TEST_F(PresetDetails, MidiClipsAreRecordedFromTheirFirstEvent) {
  RenderContext* context = RenderContext::newRenderContext(mm(), nullptr);
  context->controlFrames = 4;
  context->clockBuffer = MediaBuffer::newBuffer(mm(), kClockPort, 8, 4);
  // The four frames lie at beats 17, 17.5, 18 and 18.5.
  for (int i = 0; i < 4; ++i) context->clockBuffer->beats()[i] = 17 + 0.5 * i;
  MediaBuffer* midi = MediaBuffer::newBuffer(mm(), kMidiPort, 8, 4);
  for (int frame : {1, 1, 3}) addMidiEvent(midi->midi()[frame], MidiEvent::newNoteOnEvent(mm(), 0, 60, 1));

  MidiClip* clip = MidiClip::newMidiClip(mm(), 4);
  clip->setGlobalStartBeat(16);
  // Frame 1 lies at 17.5, which replaces the start of 16, and frame 3 at 18.5 becomes beat 1. The
  // two notes of frame 1 keep entries of their own here.
  clip->copyFrom(*midi, 0, 4, *context);
  ASSERT_EQ(clip->size(), 3u);
  EXPECT_EQ(clip->getGlobalStartBeat(), 17.5);
  double beats[3];
  for (int i = 0; i < 3; ++i) clip->read(size_t(i), beats[i]);
  EXPECT_EQ(beats[0], 0);
  EXPECT_EQ(beats[1], 0);
  EXPECT_EQ(beats[2], 1);
  midi->zeroBufferData();
}

TEST_F(PresetDetails, StepsOfTheNoteGrid) {
  MidiEditClip* clip = MidiEditClip::newClip(mm(), 2, 420);
  for (unsigned step : {1, 1, 2}) clip->addMidiEvent(MidiEvent::newMidiEvent(mm(), kSequencerNote, 0, 60.7f, 1), step);
  EXPECT_EQ(clip->getClipStep(1)->size(), 2u);
  // Step 1 holds two equal notes, and one call may take away only one of them. The pitch of 60.7
  // counts as 60, not as the rounded 61.
  clip->deleteNoteAt(1, 60);
  EXPECT_TRUE(clip->noteWithPitch(1, 60));
  EXPECT_FALSE(clip->noteWithPitch(0, 60));
}

}  // namespace

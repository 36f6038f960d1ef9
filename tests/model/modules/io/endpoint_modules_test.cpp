/*
 * Checks the modules that carry MIDI, audio and control signals into and out of a stack, and the
 * test tone. A small source puts levels and events of the test's choosing on its outputs, and the
 * tests read the buffers or a listener after each pass. They watch above all what happens at
 * changes: mutes, lost cables, deleted modules and new volumes, which must neither leave notes
 * hanging nor jump.
 */
#include <gmock/gmock.h>

#include "model/modules/audio/sine_osc.h"
#include "model/modules/io/audio_endpoints.h"
#include "model/modules/io/cv_endpoints.h"
#include "model/modules/io/midi_endpoints.h"
#include "support/sound_fixture.h"

namespace quarlo_module {
namespace {

using testing::ElementsAre;

// Plays what the test puts into it.
class Source final : public ModuleType<Source> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("tsrc"), "Source", "Source"}, "Source", "Test_Source"};
  enum Param : unsigned { kCvOut = 254, kAudioOut = 193, kMidiOut = 188 };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {portParam(kCvOut, "CV", 0), portParam(kAudioOut, "Audio", 0), portParam(kMidiOut, "MIDI", 0)});
  static constexpr PortDecl kPorts[] = {{"CV Out", kCvPort, kOutputPort, 0, kCvOut},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 1},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};
  // Holds the level for the whole pass on both the CV and the audio output. Waiting events all go
  // out at control frame 3, in their order, and are then dropped, so each is played in one pass
  // only.
  void render(RenderContext* context) override {
    std::fill_n(getMediaBuffer(context, kCvPort, kOutputPort, 0)->cv(), context->controlFrames, level);
    std::ranges::fill(getAudioBuffer(context, kOutputPort, 0)->frames(0), level);
    MidiEvent** out = getMediaBuffer(context, kMidiPort, kOutputPort, 0)->midi();
    for (const Ref<MidiEvent>& event : events) addMidiOutputEvent(out, 3, event);
    events.clear();
  }
  float level = 0;
  std::vector<Ref<MidiEvent>> events;
};

class EndpointModules : public SoundFixture {
 protected:
  // Hides the base's function of the same name, so it has to call that one itself. The types are
  // registered here, before a test adds modules of them.
  static void SetUpTestSuite() {
    SoundFixture::SetUpTestSuite();
    Source::createModuleMeta();
    MidiIn::createModuleMeta();
    MidiOut::createModuleMeta();
    AudioIn::createModuleMeta();
    AudioOut::createModuleMeta();
    CvIn::createModuleMeta();
    CvOut::createModuleMeta();
    SineOsc::createModuleMeta();
  }
  // Points into the pass's buffer, so the values have to be read before the next pass.
  const float* heard(StandardModule* module) { return module->getAudioBuffer(context, kOutputPort, 0)->channel(0); }
};

// Three notes are sounding when the output is muted. Each must get its note-off, once, and a note
// that arrives after the mute must not get through.
TEST_F(EndpointModules, AMutedMidiOutputEndsItsNotes) {
  auto* source = add<Source>();
  auto* out = add<MidiOut>();
  auto* listener = add<Listener>(~0u, false);
  wire(out, MidiOut::kMidiOut, listener, kMidiPort);
  for (float note : {60.f, 64.f, 67.f}) source->events.emplace_back(MidiEvent::newNoteOnEvent(mm(), 2, note, 0.5f));
  pass();
  EXPECT_EQ(listener->take(kNoteOn).size(), 3u) << "it has found its source, and keeps the order";
  EXPECT_NE(out->getIntParamById(MidiOut::kActivity), 0);
  out->setIntParamById(MidiOut::kMute, 1);
  // The preset change at frame 0 splits the pass, and the mute first meets a part of no length.
  // The note-offs must not get lost there.
  stack->queueSetPreset(stack->getNextPresetNum(), 0);  // a part without frames comes first
  source->events.emplace_back(MidiEvent::newNoteOnEvent(mm(), 2, 70, 0.5f));
  pass();
  ASSERT_EQ(listener->heard.size(), 3u);
  for (const auto& event : listener->heard) EXPECT_EQ(event.type, unsigned(kNoteOff));
  listener->heard.clear();
  // The notes have been ended, so another pass must not end them again.
  pass();
  EXPECT_TRUE(listener->heard.empty());
}

TEST_F(EndpointModules, AMidiOutputThatLosesItsSourceOrIsDeletedEndsItsNotes) {
  auto* listener = add<Listener>(~0u, false);
  // The note must end both when the module that played it goes and when the output itself goes.
  // The listener stays for both rounds, and the two passes give a late note-off time to arrive or
  // a doubled one time to show.
  for (const bool losesSource : {true, false}) {
    auto* source = add<Source>(1, false);
    auto* out = add<MidiOut>(2, false);
    wire(source, Source::kMidiOut, out, kMidiPort);
    wire(out, MidiOut::kMidiOut, listener, kMidiPort);
    source->events.emplace_back(MidiEvent::newNoteOnEvent(mm(), 2, 60, 0.5f));
    pass();
    EXPECT_EQ(listener->take(kNoteOn).size(), 1u);
    losesSource ? remove(source) : remove(out);
    pass();
    pass();
    EXPECT_EQ(listener->take(kNoteOff).size(), 1u) << losesSource;
  }
}

TEST_F(EndpointModules, FadersGlideAndDifferInTheirSteps) {
  auto* source = add<Source>();
  auto* out = add<AudioOut>();
  auto* in = add<AudioIn>();
  auto* sink = add<AudioOut>();
  source->level = 0.5f;
  // The volume glides, so two passes are played and the last sample is read once it has settled.
  pass();
  pass();
  EXPECT_EQ(heard(out)[511], 0.5f) << "unity copies bit for bit";
  // Both modules are set through AudioOut's id, which works only while AudioIn uses the same one
  // for its volume.
  for (StandardModule* module : {as<StandardModule>(out), as<StandardModule>(in)})
    module->setFloatParamById(AudioOut::kVolume, 99.5f);
  // Takes the input module off the cable it found for itself, so that both faders get the same 0.5
  // to work on.
  in->clearPortRefList(AudioIn::kAudioIn);
  wire(source, Source::kAudioOut, in, kAudioPort);
  wire(in, AudioIn::kAudioOut, sink, kAudioPort);
  pass();
  pass();
  // The same setting of 99.5 lowers the output by 0.32 dB but the input by half of that.
  EXPECT_NEAR(20 * std::log10(heard(out)[511] / 0.5), -0.32, 0.01);
  EXPECT_NEAR(20 * std::log10(heard(in)[511] / 0.5), -0.16, 0.01);
  out->setIntParamById(AudioOut::kMute, 1);
  pass();
  // The mute fades: sample 10 is still clearly audible and sample 100 is practically silent.
  EXPECT_GT(heard(out)[10], 0.1f);
  EXPECT_LT(heard(out)[100], 1e-4f);
  in->setIntParamById(AudioIn::kBypass, 1);
  pass();
  EXPECT_EQ(heard(in)[0], 0) << "a bypassed input is silent";

  const auto level = [&] { return in->getFloatParamById(AudioIn::kLevels, 0); };
  in->setIntParamById(AudioIn::kBypass, 0);
  for (int i = 0; i < 100; ++i) pass();
  EXPECT_GT(level(), -20);
  // Without the sink no one takes the input's sound any more. Its meter must then fall, though the
  // source plays on.
  remove(sink);
  for (int i = 0; i < 400; ++i) pass();
  EXPECT_LT(level(), -80) << "nobody hears it";
}

TEST_F(EndpointModules, ControlSignalsAreMutedOneByOne) {
  auto* source = add<Source>();
  auto* out = add<CvOut>();
  wire(source, Source::kCvOut, out, kCvPort, 0);
  wire(source, Source::kCvOut, out, kCvPort, 1);
  source->level = 0.25f;
  // Both inputs get the same signal, so the zero on the first output can only come from its own
  // mute.
  out->setIntParamById(CvOut::kMute1, 1);
  pass();
  EXPECT_EQ(out->getMediaBuffer(context, kCvPort, kOutputPort, 0)->cv()[5], 0);
  EXPECT_EQ(out->getMediaBuffer(context, kCvPort, kOutputPort, 1)->cv()[5], 0.25f);
  EXPECT_EQ(out->getFloatParamById(CvOut::kActivity, 1), 0.25f);
}

TEST_F(EndpointModules, TheTestToneIsInTuneAtEveryRate) {
  for (double rate : {44100.0, 48000.0}) {
    changeRate(rate);
    auto* tone = add<SineOsc>();
    tone->setFloatParamById(SineOsc::kNoteNumber, 57);  // 440 Hz
    int cycles = 0;
    float last = 0;
    // Whole passes fall a little short of a second: at 48000 there are 93, or 47616 frames, with
    // about 436 cycles. The tolerance of 6 allows for that.
    for (int i = 0; i < int(rate / 512); ++i) {
      pass();
      // Counts the rising zero crossings. The last sample is kept from pass to pass, so a crossing
      // at the border of two is counted too.
      for (unsigned j = 0; j < 512; ++j) cycles += last < 0 && heard(tone)[j] >= 0, last = heard(tone)[j];
    }
    EXPECT_NEAR(cycles, 440, 6);
    remove(tone);
  }
}

}  // namespace
}  // namespace quarlo_module

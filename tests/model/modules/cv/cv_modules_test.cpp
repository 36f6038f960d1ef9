/*
 * Runs control-signal modules inside a sound fixture and compares their output, frame by frame,
 * with values worked out by hand. A test adds a module, lets feed cable a written signal into it,
 * and collects the output with record, which renders whole blocks as it goes. Time is thus counted
 * in control frames, and most of the expected numbers follow from 3,000 of them to a beat. A few
 * tests call the plain music classes and operators without any module.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <numeric>

#include "model/modules/cv/processors/cv_switch.h"
#include "model/modules/cv/processors/mixer_scope.h"
#include "model/modules/cv/processors/operators.h"
#include "model/modules/cv/processors/param_mod.h"
#include "model/modules/cv/processors/sample_hold.h"
#include "model/modules/cv/processors/signal_shapers.h"
#include "model/modules/cv/processors/time_shifters.h"
#include "model/modules/cv/sources/envelope.h"
#include "model/modules/cv/sources/fader_box.h"
#include "model/modules/cv/sources/triple_xy.h"
#include "model/modules/midi/note_gen.h"
#include "model/runtime/events/osc_event.h"
#include "support/sound_fixture.h"

namespace {

using namespace quarlo_module;
using testing::ElementsAre;

// A control signal that the test writes, by the frames since it began.
class WrittenCv final : public ModuleType<WrittenCv> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("wrcv"), "WrittenCv", "WrittenCv"}, "Written", "Test_WrittenCv"};
  enum Param : unsigned { kOut = 254 };
  static constexpr auto kParams = extend(StandardModule::kParams, {portParam(kOut, "Out", 0)});
  static constexpr PortDecl kPorts[] = {{"Out", kCvPort, kOutputPort, 0, kOut}};
  void render(RenderContext* context) override {
    // The count runs on from block to block and begins with the module's first rendered block, so
    // signals added at different times have different zeros. The function must be set before the
    // first pass, since calling an empty std::function throws.
    for (unsigned i = 0; i < context->controlFrames; ++i) cvOf(context, kOut)[i] = signal(frame++);
  }
  std::function<float(long)> signal;
  long frame = 0;
};

// 6,000 control frames a second, 3,000 a beat.
class CvModules : public SoundFixture {
 protected:
  CvModules() : SoundFixture(48000) {}
  WrittenCv* feed(StandardModule* module, unsigned input, std::function<float(long)> signal) {
    auto* source = add<WrittenCv>(1);
    source->signal = std::move(signal);
    cable(source, WrittenCv::kOut, module, input);
    return source;
  }
  // Renders whole blocks until there are at least count values, so the result is often longer: 500
  // asked for in blocks of 64 give 512. The next call goes on where the last block ended, not at
  // the frame asked for.
  std::vector<float> record(StandardModule* module, size_t count, unsigned port = 0) {
    std::vector<float> values;
    while (values.size() < count) {
      pass();
      const float* out = module->getMediaBuffer(context, kCvPort, kOutputPort, port)->cv();
      values.insert(values.end(), out, out + context->controlFrames);
    }
    return values;
  }
  // This renders a block rather than peeking: time moves on, and the block's last value is
  // returned.
  float now(StandardModule* module, unsigned port = 0) { return record(module, 1, port).back(); }
  // Looks for an exact match and returns the size of the list if there is none, which then misses
  // the frame that the caller expects.
  static long first(const std::vector<float>& values, float value) {
    return std::ranges::find(values, value) - values.begin();
  }
};

TEST_F(CvModules, AnEnvelopeRunsThroughItsStages) {
  auto* envelope = add<Envelope>();
  feed(envelope, Envelope::kGateIn, [](long frame) { return frame < 18000; });
  const auto out = record(envelope, 20900);
  // The stages last 3,000 frames each: attack to 3000, hold to 6000, decay to 9000, and release
  // from 18000 when the gate falls. The curve has covered 0.054 of its way at half time going up,
  // and has as much left going down: decay at 7500 gives 0.5 + 0.5 * 0.054 = 0.527, release at
  // 19500 gives 0.5 * 0.054 = 0.027.
  for (const auto& [frame, value] : {std::pair{1499, 0.054}, {4500, 1}, {7500, 0.527}, {12000, 0.5}, {19500, 0.027}})
    EXPECT_NEAR(out[size_t(frame)], value, 0.001) << frame;
  EXPECT_EQ(envelope->intValue(Envelope::kRunState), 1);
  // The recording stopped at 20,928 frames, shortly before the release ends at 21,000; two more
  // blocks take it past the end.
  record(envelope, 128);
  EXPECT_EQ(envelope->intValue(Envelope::kRunState), 0);
}

TEST_F(CvModules, TrigMovesTheEnvelopesTargetWithoutAGate) {
  auto* target = add<ScaleOffset>();
  auto* envelope = add<Envelope>();
  envelope->setIntParamById(kModTargetModule, int(target->getModuleId()));
  envelope->setIntParamById(kModTargetParam, ScaleOffset::kOffset);
  command(envelope, Envelope::kTrigger);
  record(envelope, 4500);
  EXPECT_EQ(target->floatValue(ScaleOffset::kOffset), 1000) << "the top of the target's own range";
}

TEST(Ahdsr, ALongStageLastsItsTime) {
  music::Ahdsr envelope;
  envelope.trigger();
  long frames = 0;
  // 1000 s at 6,000 frames a second are six million tiny steps, so a rounding error that added up
  // would show in the count.
  for (; envelope.stage() == music::Ahdsr::kAttack; ++frames)
    envelope.run({1000, -1, 0, 0, 0, 1, 1, 1, 1 / 6000.}, true);
  EXPECT_NEAR(frames, 6'000'000, 1);
}

TEST(Glide, ArrivesHoweverSmallItsStep) {
  // The first glide moves 1 / 48000 = 0.00002 a frame, while neighbouring floats near 900 lie
  // 0.00006 apart. Adding such steps to a float position would leave it at 900 for good.
  for (const auto& [from, to, beats] : {std::tuple{900.f, 901.f, 16}, {0.9f, 0.905f, 100}, {1.f, -1.f, 2}}) {
    music::Glide glide;
    glide.place(from);
    glide.follow(to, float(beats), 1 / 3000.);
    for (int i = 0; i < beats * 1500; ++i) glide.next();
    EXPECT_NEAR(glide.position(), (from + to) / 2, std::abs(to - from) / 1000);
    // One frame more than the other half, after which the position must equal the target exactly
    // and not merely come near it.
    for (int i = 0; i <= beats * 1500; ++i) glide.next();
    EXPECT_EQ(glide.position(), to);
  }
}

TEST_F(CvModules, OneMessageMovesAPadWhichGlidesThere) {
  auto* pads = add<TripleXY>();
  pads->setFloatParamById(TripleXY::kGlideBeats, 1, 2);
  OscEvent* message = OscEvent::newOscEvent(mm(), String::newFromCString(mm(), "/pad"), 0.75f, 0.25f);
  // The address is learned for X alone, yet the message carries both coordinates. Its range of 0
  // to 1 is spread over -1 to 1: 0.75 becomes 0.5 and 0.25 becomes -0.5. Two beats of glide are
  // 6,000 frames.
  pads->learnOscAssignForParam(message, TripleXY::kTargX, 1);
  pads->handleOscEvent(message);
  EXPECT_NEAR(first(record(pads, 6100, 2), 0.5f), 6000, 1);
  EXPECT_EQ(now(pads, 3), -0.5f);
  EXPECT_EQ(pads->floatValue(TripleXY::kCurrY, 1), -0.5f);
  EXPECT_EQ(now(pads, 0), 0);
}

TEST_F(CvModules, APadGlidesOnAtItsSpeedAfterABypass) {
  auto* pads = add<TripleXY>();
  pads->setFloatParamById(TripleXY::kGlideBeats, 0, 1);
  pads->setFloatParamById(TripleXY::kTargX, 0, 1);
  const long before = std::ssize(record(pads, 1500));
  pads->setIntParamById(StandardModule::kBypass, 1);
  // The bypassed block is left out of the count: the glide must stand still in it and then need
  // only what was left of its 3,000 frames, 1,464 after the 1,536 recorded.
  pass();
  pads->setIntParamById(StandardModule::kBypass, 0);
  EXPECT_NEAR(before + first(record(pads, 3100), 1), 3000, 1);
}

TEST_F(CvModules, TheDelayKeepsItsTimeAtAnotherRateAndBlockSize) {
  auto* delay = add<CvDelay>();
  auto* source = feed(delay, CvDelay::kCvIn, [](long) { return 0; });
  record(delay, 500);
  blockSamples = 128;
  changeRate(96000);
  settle();
  record(delay, 500);
  source->signal = [](long) { return 1; };
  // The default delay of 0.375 s is 2,250 control frames at 48 kHz and 4,500 at 96 kHz, so the
  // length has to be worked out anew when the rate changes.
  EXPECT_NEAR(first(record(delay, 4600), 1), 0.375 * 96000 / context->controlRate, 1);
}

TEST_F(CvModules, NamesSurviveFilesAndCopiesAndNoListGrows) {
  auto* faders = add<FaderBox>();
  // There are eight faders, 0 to 7. The items -1 and 8 must be dropped, neither moved to a
  // neighbour nor allowed to lengthen the list.
  for (const int item : {-1, 7, 8})
    faders->setProperty(kPropItemName, 0, String::newFromCString(mm(), "Cutoff"), Integer::newInteger(mm(), item));
  for (const Ref<FaderBox>& copy : {fromFile(faders), Ref<FaderBox>(cloneOf(faders))}) {
    ASSERT_TRUE(copy->itemName(7));
    EXPECT_EQ(copy->itemName(7)->view(), "Cutoff");
    EXPECT_FALSE(copy->itemName(0) || copy->itemName(8));
    copy->removeFromDomain();
  }
}

TEST_F(CvModules, AFaderSendsEachControllerValueOnce) {
  auto* faders = add<FaderBox>();
  auto* listener = add<Listener>(~0u, false);
  faders->addPortRefParam(FaderBox::kMidiOut, listener->getPort(kMidiPort, kInputPort, 0)->getPortRef());
  faders->updateConnections(FaderBox::kMidiOut);
  faders->setIntParamById(FaderBox::kController, 0, 74);
  faders->setFloatParamById(FaderBox::kTarg, 0, 1);
  pass();
  // The message for the full value 127 is thrown away here, so the glide down must send the 127
  // values from 126 to 0, once each and in order.
  listener->heard.clear();
  faders->setFloatParamById(FaderBox::kGlideBeats, 0, 1);
  faders->setFloatParamById(FaderBox::kTarg, 0, -1);
  record(faders, 3100);
  ASSERT_EQ(listener->heard.size(), 127u);
  for (int i = 0; i < 127; ++i) EXPECT_EQ(std::lround(listener->heard[size_t(i)].data3 * 127), 126 - i);
}

TEST_F(CvModules, AFadersRangeHoldsForAllPresetsAndControllers) {
  // Must be set before the module is added, which needs a second preset to switch to.
  numPresets = 2;
  auto* faders = add<FaderBox>();
  faders->setFloatParamById(FaderBox::kTarg, 2, 1);
  faders->setCurrPreset(faders->currPresetNum() ^ 1);
  faders->setFloatParamById(FaderBox::kMax, 2, 0.25f);
  faders->setCurrPreset(faders->currPresetNum() ^ 1);
  EXPECT_EQ(now(faders, 2), 0.25f);
  faders->setFloatParamById(FaderBox::kMax, 2, 99);
  // The range is now -1 to 99, so a half gives -1 + 0.5 * 100 = 49.
  faders->handleOscAssign(FaderBox::kTarg, 2, 0.5f);
  EXPECT_EQ(now(faders, 2), 49);
}

TEST_F(CvModules, ParamModWritesInTheTargetsOwnUnitsAndPlaces) {
  auto* target = add<CvSwitch>();
  auto* faders = add<FaderBox>();
  auto* mod = add<ParamMod>();
  feed(mod, ParamMod::kCvIn1, [](long) { return 1; });
  feed(mod, ParamMod::kCvIn2, [](long) { return 1; });
  const auto aim = [&](unsigned voice, StandardModule* module, int paramId) {
    mod->setIntParamById(kModTargetModule, voice, int(module->getModuleId()));
    mod->setIntParamById(kModTargetParam, voice, paramId);
    mod->setIntParamById(ParamMod::kMute, voice, 0);
  };
  aim(0, target, CvSwitch::kChoice);
  aim(1, faders, FaderBox::kTarg);
  // The index counts from one, so 128 lies far beyond the eight faders and must not add items; 5
  // further down means fader 4.
  mod->setIntParamById(kModTargetIndex, 1, 128);
  mod->setFloatParamById(ParamMod::kMax, 0, 99);
  record(target, 700);
  EXPECT_EQ(target->intValue(CvSwitch::kChoice), 3);
  EXPECT_EQ(mod->floatValue(ParamMod::kOutValue, 0), 4);
  EXPECT_EQ(faders->numParamItems(FaderBox::kTarg), 8u);

  faders->setFloatParamById(FaderBox::kMax, 4, 50);
  mod->setIntParamById(kModTargetIndex, 1, 5);
  EXPECT_EQ(record(faders, 700, 4).back(), 50);
  mod->setMinNumPresets(2);
  remove(faders);
  // Removing the faders must clear the voice that aimed at them in both presets, and leave the
  // other voice's target alone.
  for (unsigned preset : {0, 1}) {
    EXPECT_EQ(mod->getParamByIdForPreset(kModTargetModule, 1, preset), ParamValue(0)) << preset;
    EXPECT_NE(mod->getParamByIdForPreset(kModTargetModule, 0, preset), ParamValue(0)) << preset;
  }
  pass();
}

TEST_F(CvModules, AModulatorTakesTheRangeOfTheFaderThatItTurnsTo) {
  auto* faders = add<FaderBox>();
  auto* envelope = add<Envelope>();
  faders->setFloatParamById(FaderBox::kMax, 2, 50);
  envelope->setIntParamById(kModTargetModule, int(faders->getModuleId()));
  envelope->setIntParamById(kModTargetParam, FaderBox::kTarg);
  envelope->setFloatParamById(kModMax, 0.5f);
  envelope->setIntParamById(kModTargetIndex, 2);
  EXPECT_EQ(envelope->getFloatParamById(kModMax), 0.5f) << "the same range: the musician's choice stays";
  envelope->setIntParamById(kModTargetIndex, 3);
  EXPECT_EQ(envelope->getFloatParamById(kModMax), 50);
}

TEST(CvOperators, Compute) {
  const struct {
    const char* name;
    float a, b, result;
  } kCases[] = {{"Int Divide", -7.9f, 2.5f, -3},
                {"Int Divide", 7.9f, 0.5f, 15.8f},
                {"Int Divide", -2147483648.f, -1, 2147483648.f},
                {"Int Modulo", -7, 3, -1},
                {"Int Modulo", -2147483648.f, -1, 0},
                {"Float Remainder", 5, 3, -1},
                {"Power", 2, -2.6f, 8},
                {"Logical Xor", 0.5f, -2, 0},
                {"Square Root", -4, 0, 0},
                {"Round", -2.5f, 0, -3},
                {"Frequency to Note Number", 440, 0, 57},
                {"Decibel To Amplitude Ratio", 20, 0, 10},
                {"Logical Negation", -0.9f, 0, 1},
                {"Logical Negation", NAN, 0, 0}};
  for (const auto& row : kCases) {
    // If no operator has the name, the NaN stays and fails the comparison below.
    float out = NAN;
    for (const auto& operators : {music::unaryOperators(), music::binaryOperators()})
      for (const music::CvOperator& op : operators)
        if (op.name == std::string_view(row.name)) op.run({&row.a, 0}, {&row.b, 0}, &out, 1);
    EXPECT_NEAR(out, row.result, 1e-4) << row.name << " " << row.a;
  }
}

TEST_F(CvModules, InfinityPassesThroughADelayAndLeavesNothingBehind) {
  enum { kNone = 0, kReciprocal = 3, kCosine = 24 };
  auto* op = add<UnaryOp>();
  auto* delay = add<CvDelay>();
  cable(op, UnaryOp::kCvOut, delay, CvDelay::kCvIn);
  // The operator's input has no cable and reads 0, so the cosine gives a constant 1, the
  // reciprocal infinity and the last operator 0 again.
  op->setIntParamById(UnaryOp::kUnaryOperator, kCosine);
  EXPECT_EQ(first(record(delay, 2300), 1), 2250);
  EXPECT_EQ(as<Integer>(delay->getProperty(kPropMaxDelayLength, 0, nullptr))->getIntValue(), 80);
  op->setIntParamById(UnaryOp::kUnaryOperator, kReciprocal);
  EXPECT_TRUE(std::isinf(now(op)));
  op->setIntParamById(UnaryOp::kUnaryOperator, kNone);
  // Lets the infinite values travel out of the delay. What follows must be exactly 0, since
  // infinity minus infinity or times zero gives a NaN that would stay in a running sum.
  record(delay, 2250);
  EXPECT_THAT(record(delay, 3000), testing::Each(0));

  delay->setIntParamById(CvDelay::kUnit, 18);
  clock->setFloatParamById(GrooveClock::kTempo, 20);
  record(delay, 128);
  changeRate(96000);
  EXPECT_GE(delay->intValue(CvDelay::kLength), 1);
}

TEST_F(CvModules, ACableShowsInItsBoxAndChoosesABranch) {
  auto* choice = add<TernaryCond>();
  choice->setFloatParamById(TernaryCond::kValueB, 5);
  choice->setFloatParamById(TernaryCond::kValueC, 7);
  // Zero chooses C, any other number chooses B even if negative and small, and NaN chooses C. The
  // second block is all NaN, yet the box still shows the last real number, -0.01.
  feed(choice, TernaryCond::kInA, [](long frame) { return frame == 0 ? 0 : frame < 64 ? -0.01f : NAN; });
  const auto out = record(choice, 128);
  EXPECT_THAT((std::vector{out[0], out[1], out[64]}), ElementsAre(7, 5, 7));
  EXPECT_EQ(choice->floatValue(TernaryCond::kValueA), -0.01f);
}

TEST_F(CvModules, TheSignalProcessorClipsAndSlews) {
  auto* proc = add<SignalProc>();
  auto* source = feed(proc, SignalProc::kCvIn, [](long) { return 1.5f; });
  proc->setFloatParamById(SignalProc::kClipLow, -1);
  proc->setFloatParamById(SignalProc::kClipHigh, 1);
  // With limits of -1 and 1, 1.5 lies 0.5 too high: wrapping takes off the width of 2, folding
  // mirrors it to 1 - 0.5, and clipping stops at 1.
  for (const auto& [mode, result] :
       {std::pair{SignalProc::kWrap, -0.5f}, {SignalProc::kFold, 0.5f}, {SignalProc::kClip, 1}}) {
    proc->setIntParamById(SignalProc::kClipMode, int(mode));
    EXPECT_EQ(now(proc), result);
  }
  source->signal = [](long) { return 0; };
  pass();
  proc->setFloatParamById(SignalProc::kSlew, 1);
  proc->setFloatParamById(SignalProc::kSlewCoef, 1);  // as a file rounds it
  source->signal = [](long) { return 1; };
  EXPECT_NEAR(record(proc, 100)[99], 0.7488, 1e-4);
}

TEST_F(CvModules, AMutedInputSpoilsNoMix) {
  auto* mixer = add<MixerScope>();
  // NaN times zero is still NaN, so a muted channel has to be left out of the sum rather than
  // scaled to nothing.
  feed(mixer, MixerScope::kInA, [](long) { return NAN; });
  feed(mixer, MixerScope::kInB, [](long) { return 0.5f; });
  mixer->setIntParamById(MixerScope::kMute, 0, 1);
  EXPECT_EQ(record(mixer, 700).back(), 0.5f);
  EXPECT_EQ(mixer->floatValue(MixerScope::kOutputValue), 0.5f);
}

TEST_F(CvModules, TheRegisterShiftsOnTriggersThatRiseFromZero) {
  auto* hold = add<SampleHold>();
  feed(hold, SampleHold::kCvIn, [](long frame) { return float(10 * (frame + 1)); });
  feed(hold, SampleHold::kTriggerIn,
       [](long frame) { return std::array{0, 1, 1, 0, 1, -1, 1}[size_t(std::min(frame, 6L))]; });
  const auto out = record(hold, 7);
  EXPECT_THAT(std::span(out).first(7), ElementsAre(0, 20, 20, 20, 50, 50, 50));
  EXPECT_EQ(now(hold, 1), 20);
}

TEST_F(CvModules, TheSwitchStepsWithTheBeatFromWhereverItIs) {
  auto* chooser = add<CvSwitch>();
  feed(chooser, CvSwitch::kInA, [](long) { return 1; });
  chooser->setIntParamById(CvSwitch::kChoice, 99);
  run(true);
  EXPECT_NEAR(first(record(chooser, 12200), 1), 12000, 2);
}

TEST_F(CvModules, AGateHasItsDelayAndLengthAndEndsWithARewind) {
  enum { k32nd = 4, k16th = 6, kWhole = 16 };
  auto* gate = add<GateGen>();
  feed(gate, GateGen::kTriggerIn, [](long frame) { return frame >= 100 && frame != 2000; });
  gate->setIntParamById(GateGen::kLength, k32nd);
  gate->setIntParamById(GateGen::kDelay, k16th);
  gate->setIntParamById(GateGen::kDelayOn, 1);
  run(true);
  const auto out = record(gate, 1900);
  // The trigger at frame 100 waits a sixteenth, 3000 / 4 = 750 frames, and the gate then stays
  // open for a thirty-second, 375 frames. As it is 1 while open, the sum of the output is its
  // length.
  EXPECT_NEAR(first(out, 1), 850, 1);
  EXPECT_NEAR(std::accumulate(out.begin(), out.end(), 0.), 375, 1);

  // The trigger drops for frame 2000 alone and so rises again at 2001. The new gate, a whole note
  // long, is still open when the transport jumps back.
  gate->setIntParamById(GateGen::kLength, kWhole);
  EXPECT_EQ(record(gate, 2000).back(), 1);
  domain->sendMessage(StandardMessage::newStandardMsg(mm(), kClockLocateToBeat, {}, clock->getEntityId(), nullptr,
                                                      Float::newFloat(mm(), 0)));
  EXPECT_EQ(record(gate, 128).back(), 0);
}

TEST_F(CvModules, AGateThatIsNoNumberEndsItsNote) {
  auto* listener = add<Listener>();
  auto* notes = add<NoteGen>(1);
  feed(notes, NoteGen::kGateIn, [](long frame) { return frame == 0 ? 1 : frame == 1 ? NAN : 0; });
  pass();
  ASSERT_EQ(listener->heard.size(), 2u);
  EXPECT_EQ(listener->heard[1].type, unsigned(kNoteOff));
}

}  // namespace

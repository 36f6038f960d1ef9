/*
 * Insert effects that appear in files as wrapped units but run processors of this program.
 * CustomAu holds the two ports and the unit's description, and WrappedEffect connects a processor
 * to them; each effect at the end adds only its parameters and a settings() that turns them into
 * the processor's Settings. Preparation creates the processor and gives it the sample rate. Each
 * render pass then reads the settings, hands them on if they have changed, and runs the audio
 * through frame by frame. A clock reset clears what still rings, with a short fade so that the
 * sound does not break off.
 */
#pragma once
#include <optional>

#include "model/modules/audio/node_module.h"
#include "model/nodes/effects/stereo_effects.h"
#include "model/rack/device/audio_unit_meta.h"
#include "model/runtime/base/heap_held.h"
#include "model/runtime/events/transport_ids.h"

namespace quarlo_module {

// An insert effect that files know as a wrapped unit. Its processing is our own, so it needs no host.
class CustomAu : public StandardModule {
 public:
  // The numbers serve both as port parameters and as the names by which render() finds its
  // buffers.
  enum Ports : unsigned { kAudioIn = 1000, kAudioOut = 1064 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {portParam(kAudioIn, "Audio In", 0), portParam(kAudioOut, "Audio Out", 0)});
  static constexpr PortDecl kPorts[] = {{"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  void fields(Fields& f) override {
    StandardModule::fields(f);
    f.segment();
    f.ref(auMeta_);
  }
  std::optional<InsertPorts> insertPorts() const override { return InsertPorts{kAudioIn, kAudioOut}; }

 protected:
  // The component is the triple of type, subtype and maker that also stands in the reference
  // string of each effect: "dcmp" here belongs to "aufx_dcmp_appl" there. Change the two together.
  void createAuMeta(const char* name, uint32_t subtype) {
    auMeta_ = AudioUnitMeta::newAuMeta(mm());
    auMeta_->component = {typeCode("aufx"), subtype, typeCode("appl")};
    auMeta_->name = String::newFromCString(mm(), name);
    auMeta_->pluginName = String::newFromCString(mm(), name);
    auMeta_->manufName = String::newFromCString(mm(), "Apple");
  }

 private:
  // Describes the unit only; render() does not use it.
  Ref<AudioUnitMeta> auMeta_;
};

// Runs a processor with Self::settings(). They are read in each pass, so no way of changing a value can be missed.
template <class Self, class Processor>
class WrappedEffect : public ModuleType<Self, CustomAu> {
  using Base = ModuleType<Self, CustomAu>;

 public:
  using Settings = typename Processor::Settings;

  // Name and subtype come from the effect's own class, so each effect must declare kUnitName and
  // kUnitSubtype.
  void init() {
    Base::init();
    this->createAuMeta(Self::kUnitName, Self::kUnitSubtype);
  }
  // The processor is made once and kept when the setup runs again, with its state. Until then
  // render() passes the input through unchanged.
  void preProdSetup(EngineContext* context) override {
    Base::preProdSetup(context);
    if (!processor_) processor_.emplace();
    prepare(context->sampleRate);
  }
  void reinitializeBuffers(EngineContext* context) override {
    Base::reinitializeBuffers(context);
    prepare(context->sampleRate);
  }
  // A clock reset is handled here and does not reach the base class. It does nothing for a
  // processor without reset(), or before the processor exists.
  void handleEvent(Event* event) override {
    if (event->getEventType() != quarlo_event::kClockReset) return Base::handleEvent(event);
    if constexpr (kRings)
      if (processor_) endTail();
  }
  // A mono input feeds both sides. Each frame is read in full before it is written, so the loop
  // would also work with one buffer as input and output.
  void render(RenderContext* context) override {
    const MediaBufferAudio* in = this->audioOf(context, CustomAu::kAudioIn);
    MediaBufferAudio* out = this->audioOf(context, CustomAu::kAudioOut);
    const float *left = in->channel(0), *right = in->channel(in->getNumChannels() > 1 ? 1 : 0);
    float *outLeft = out->channel(0), *outRight = out->channel(1);
    const bool active = processor_ && !this->bypassed();
    if (active) apply(static_cast<Self*>(this)->settings());
    for (unsigned i = 0; i < context->audioFrames; ++i) {
      quarlo_node::StereoFrame frame{left[i], right[i]};
      if (active) frame = processor_->process(frame);
      // Adds the fading rest to the new sound. The position is kept in tailAt_, so a fade may run
      // over several passes: with 64 frames in each, it takes one and a half.
      if (active && tailAt_ < kFadeFrames) {
        const quarlo_node::StereoFrame& rest = tail_[tailAt_++];
        frame = {frame[0] + rest[0], frame[1] + rest[1]};
      }
      outLeft[i] = frame[0];
      outRight[i] = frame[1];
    }
  }

 private:
  static constexpr size_t kFadeFrames = 96;
  // True if the processor has a reset(). The check is made at compile time, so a processor without
  // one needs no empty method.
  static constexpr bool kRings = requires(Processor p) { p.reset(); };

  // Plays the processor on with silence and stores the result under a falling ramp, then clears
  // it. The gain goes from 95/96 through 1/2 at i = 47 to 0 at the last frame; at 48000 Hz this
  // lasts 2 ms. The reset must come last, as it would leave nothing to store.
  void endTail() {
    for (size_t i = 0; i < kFadeFrames; ++i) {
      const float gain = 1 - float(i + 1) / kFadeFrames;
      const quarlo_node::StereoFrame rest = processor_->process({});
      tail_[i] = {rest[0] * gain, rest[1] * gain};
    }
    tailAt_ = 0;
    processor_->reset();
  }
  // Does nothing if the rate is unchanged, so both callers may call it freely. rate_ starts at 0,
  // which lets the first real rate through. Forgetting the applied settings makes the next pass
  // set them again for the new rate.
  void prepare(double rate) {
    if (!processor_ || rate == rate_) return;
    processor_->prepare(rate_ = rate);
    applied_.reset();
  }
  // An empty optional differs from any settings, so the first pass after prepare() always sets
  // them. After that the processor is only bothered when a value has changed, though render()
  // calls this in each pass.
  void apply(const Settings& settings) {
    if (applied_ != settings) processor_->set(applied_.emplace(settings));
  }

  quarlo_base::HeapHeld<Processor> processor_;
  std::optional<Settings> applied_;
  double rate_ = 0;
  quarlo_node::StereoFrame tail_[kFadeFrames] = {};  // what still rang at the last reset, fading
  // At the end of the array there is nothing to fade; endTail() sets it to 0 to start a fade.
  size_t tailAt_ = kFadeFrames;
};

// The dynamics effect: seven parameters, passed on in the order in which they are declared. The
// limits of a parameter stand before its default, so the release runs from 0.01 to 3 but starts at
// 0.003.
class DynamicsAu final : public WrappedEffect<DynamicsAu, quarlo_node::DynamicsProcessor> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("dcau"), "DynamicsAu", "Dynamics"}, "Dynamics", "Qz05_Cu_aufx_dcmp_appl"};
  static constexpr const char* kUnitName = "AUDynamics";
  static constexpr uint32_t kUnitSubtype = typeCode("dcmp");
  enum Param : unsigned {
    kThreshold = 590,
    kHeadroom = 591,
    kExpRatio = 592,
    kExpThreshold = 593,
    kAttack = 594,
    kRelease = 595,
    kGain = 596
  };
  static constexpr auto kParams =
      extend(CustomAu::kParams, {floatParam(kThreshold, "Threshold", kPfControl, -100, 20, -35),
                                 floatParam(kHeadroom, "Headroom", kPfControl, 0.1f, 40, 30),
                                 floatParam(kExpRatio, "Exp Ratio", kPfControl, 1, 50, 1),
                                 floatParam(kExpThreshold, "Exp Headroom", kPfControl, -120, 0, -100),
                                 floatParam(kAttack, "Attack", kPfControl, 0.001f, 0.3f, 0.03f),
                                 floatParam(kRelease, "Release", kPfControl, 0.01f, 3, 0.003f),
                                 floatParam(kGain, "Gain", kPfControl, -40, 40, 0)});

  Settings settings() const {
    // A new module's release is shorter than the parameter's range allows.
    constexpr float kShortestRelease = 0.003f;
    // The limited release serves as the upper bound, so only the lower end is widened: 0.003 stays
    // 0.003 although the range begins at 0.01, 0.001 is raised to 0.003, and 5 is still cut to 3.
    return {limitedValue(kThreshold), limitedValue(kHeadroom),
            limitedValue(kExpRatio),  limitedValue(kExpThreshold),
            limitedValue(kAttack),    music::limitValue(floatValue(kRelease), kShortestRelease, limitedValue(kRelease)),
            limitedValue(kGain)};
  }
};

// The pitch effect, with two parameters. Its dry/wet mix has the same number, 419, as that of the
// reverb, which does not clash because each class has its own table.
class PitchAu final : public WrappedEffect<PitchAu, quarlo_node::PitchShifter> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("pcau"), "PitchAu", "PitchShifter"}, "PitchShifter", "Qz05_Cu_aufx_tmpt_appl"};
  static constexpr const char* kUnitName = "AUPitch";
  static constexpr uint32_t kUnitSubtype = typeCode("tmpt");
  enum Param : unsigned { kDryWet = 419, kPitch = 573 };
  static constexpr auto kParams = extend(CustomAu::kParams, {floatParam(kDryWet, "Dry/Wet Mix", kPfControl, 0, 100, 50),
                                                             floatParam(kPitch, "Pitch", kPfControl, -1200, 1200, 0)});

  Settings settings() const { return {limitedValue(kDryWet), limitedValue(kPitch)}; }
};

// The reverb, with two rooms, a small one and a large one, that have the same four values each.
// Its parameters are declared in another order than the processor takes them, so a new one needs
// its place in both lists.
class ReverbAu final : public WrappedEffect<ReverbAu, quarlo_node::RoomReverb> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("rcau"), "ReverbAu", "Reverb"}, "Reverb", "Qz05_Cu_aufx_mrev_appl"};
  static constexpr const char* kUnitName = "AUMatrixReverb";
  static constexpr uint32_t kUnitSubtype = typeCode("mrev");
  enum Param : unsigned {
    kDryWet = 419,
    kSmallLargeMix = 574,
    kSmallSize = 575,
    kLargeSize = 576,
    kPreDelay = 577,
    kLargeDelay = 578,
    kSmallDensity = 579,
    kLargeDensity = 580,
    kLargeDelayRange = 581,
    kSmallBrightness = 582,
    kLargeBrightness = 583,
    kSmallDelayRange = 584,
    kModulationRate = 585,
    kModulationDepth = 586,
    kFilterFreq = 587,
    kFilterBandwidth = 588,
    kFilterGain = 589
  };
  static constexpr auto kParams =
      extend(CustomAu::kParams, {floatParam(kDryWet, "Dry/Wet Mix", kPfControl, 0, 100, 50),
                                 floatParam(kSmallLargeMix, "Small Large Mix", kPfControl, 0, 100, 35),
                                 floatParam(kSmallSize, "Small Size", kPfControl, 0.0001f, 0.05f, 0.0147f),
                                 floatParam(kLargeSize, "Large Size", kPfControl, 0.005f, 0.061f, 0.15f),
                                 floatParam(kPreDelay, "Pre Delay", kPfControl, 0.001f, 0.03f, 0.0149f),
                                 floatParam(kLargeDelay, "Large Delay", kPfControl, 0.001f, 0.1f, 0.001f),
                                 floatParam(kSmallDensity, "Small Density", kPfControl, 0, 1, 0.655f),
                                 floatParam(kLargeDensity, "Large Density", kPfControl, 0, 1, 0.68f),
                                 floatParam(kLargeDelayRange, "Large Delay Range", kPfControl, 0, 1, 0.585f),
                                 floatParam(kSmallBrightness, "Small Brightness", kPfControl, 0, 1, 0),
                                 floatParam(kLargeBrightness, "Large Brightness", kPfControl, 0.1f, 1, 0.641f),
                                 floatParam(kSmallDelayRange, "Small Delay Range", kPfControl, 0, 1, 0.396f),
                                 floatParam(kModulationRate, "Modulation Rate", kPfControl, 0.001f, 2, 1.23f),
                                 floatParam(kModulationDepth, "Modulation Depth", kPfControl, 0, 1, 0.4f),
                                 floatParam(kFilterFreq, "Filter Freq", kPfControl, 10, 22050, 800),
                                 floatParam(kFilterBandwidth, "Filter Bandwidth", kPfControl, 0.05f, 4, 3),
                                 floatParam(kFilterGain, "Filter Gain", kPfControl, -18, 18, 0)});

  // For the large size the limited value is the lower bound, so only the upper end is widened: the
  // default of 0.15 passes although the range ends at 0.061, while 0.001 is still raised to 0.005.
  Settings settings() const {
    // The slider and a new module go beyond the parameter's range.
    const float largeSize =
        music::limitValue(floatValue(kLargeSize), limitedValue(kLargeSize), quarlo_node::RoomReverb::kLargestSize);
    // The values are matched by position alone. The inner braces are the small and the large room,
    // each as size, density, brightness and delay range; two floats that change places would still
    // compile.
    return {limitedValue(kDryWet),
            limitedValue(kSmallLargeMix),
            limitedValue(kPreDelay),
            limitedValue(kLargeDelay),
            {limitedValue(kSmallSize), limitedValue(kSmallDensity), limitedValue(kSmallBrightness),
             limitedValue(kSmallDelayRange)},
            {largeSize, limitedValue(kLargeDensity), limitedValue(kLargeBrightness), limitedValue(kLargeDelayRange)},
            limitedValue(kModulationRate),
            limitedValue(kModulationDepth),
            limitedValue(kFilterFreq),
            limitedValue(kFilterBandwidth),
            limitedValue(kFilterGain)};
  }
};

}  // namespace quarlo_module

#pragma once
#include "model/modules/audio/effects/audio_effect.h"
#include "model/music/delay_units.h"
#include "model/nodes/audio_delay_node.h"
#include "model/nodes/crossfade_node.h"
#include "model/nodes/routing_nodes.h"

namespace quarlo_module {

// A delay whose length is a count of note values, or of times. It follows the tempo, and glides to a new length.
class SyncedDelay : public Declared<SyncedDelay, AudioEffect> {
 public:
  enum Param : unsigned { kFeedback = 418, kWetDryMix = 419, kLength = 16, kBaseUnit = 126, kSlew = 105 };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kFeedback, "Feedback", kPfControl, 0, 100, 25),
              floatParam(kWetDryMix, "WetDryMix", kPfControl, 0, 100, 50),
              intParam(kLength, "Delay Length", kPfControl, 1, 9999, 3),
              intParam(kBaseUnit, "BaseUnit", kPfControl, 0, music::kDelayMillis, music::kDelaySixteenths),
              floatParam(kSlew, "Slew", kPfControl, 0, 10, 5), portParam(kAudioIn, "Audio Src Port", 0),
              portParam(kAudioOut, "Audio Out", 0)});

  Object* getProperty(unsigned id, int index, Object* arg) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned preset) override;
  void render(RenderContext*) override;

 protected:
  quarlo_node::AudioDelayNode* addLine(EngineContext*, unsigned number, quarlo_node::Node* input, unsigned channels,
                                       float seconds);
  quarlo_node::AudioDelayNode* lines_[2] = {};  // all of one length

 private:
  void recalcDelayLength(const RenderContext&);

  int maxLength_ = 0;  // 0: not known before the first block
  bool lengthWasEdited_ = false, linesAreNew_ = false;
};

// A stereo echo of up to five seconds.
class AudioDelay final : public ModuleType<AudioDelay, SyncedDelay> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("audl"), "AudioDelay", "AudioDelay"}, "Audio Delay", "Qz05_AudioDelay"};

 protected:
  void addNodes(EngineContext*) override;
  void process(RenderContext*, MediaBufferAudio&) override;
};

// The sum of both sides echoes on the left, then on the right, and so on. The feedback is the level of each echo, the
// first one too.
class PingPong final : public ModuleType<PingPong, SyncedDelay> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("ppod"), "PingPong", "PingPong"}, "PingPong Delay", "Qz05_PingPong"};
  static constexpr auto kParams =
      amend(SyncedDelay::kParams, kFeedback, [](ParamDecl& feedback) { feedback.initialValue = 50; });

 protected:
  void addNodes(EngineContext*) override;
  void process(RenderContext*, MediaBufferAudio&) override;

 private:
  quarlo_node::CrossfadeNode* wetDry_ = nullptr;
  quarlo_node::FanoutNode* mixed_ = nullptr;
};

}  // namespace quarlo_module

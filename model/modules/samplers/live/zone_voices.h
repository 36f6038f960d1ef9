#pragma once
#include "model/media/recordings/preparable.h"
#include "model/modules/samplers/live/sampler_ids.h"
#include "model/modules/samplers/voice_chain.h"
#include "model/music/envelope_follower.h"
#include "model/music/units.h"
#include "model/nodes/pan_vol_node.h"
#include "model/nodes/voices/audio_sample_node.h"

namespace quarlo_model {
class ZoneInfo;
}

namespace quarlo_module {

// The node graph of one zone: its voices, its volume and pan, and its meter. Hundreds of objects, so it is built and
// destroyed off the render thread. It knows its zone's record and no index: moving zones about leaves no note hanging.
class ZoneVoices final : public Class<ZoneVoices, Preparable>, public quarlo_node::VoiceOwner, SamplerIds {
 public:
  static constexpr ClassInfo kClass{typeCode("zvcs"), "ZoneVoices", "ZoneVoices"};
  static constexpr unsigned kMostVoices = 16, kMostFading = 4;
  struct Order {
    unsigned numVoices = 0;
    bool pitchTimeMode = false;
    RenderSizes sizes{};
    int ticket = 0;
  };
  struct Sound {
    MediaBufferAudioNg* audio = nullptr;
    double sampleRate = music::kDefaultSampleRate;
    MediaBufferAudio* recordTap = nullptr;  // of a locked zone, which plays that
  };
  struct Voice : VoiceChain {
    quarlo_node::AudioSampleNode* player = nullptr;
    unsigned gainIndex = 0, secondEnvelopeIndex = 0, lfoIndex = 0, noteValueIndexes[kModSlots] = {};  // as sub-nodes
  };

  static ZoneVoices* newOrder(MemoryManager*, const Order&);
  void fields(Fields&) override;
  void prepare() override;
  const Order& getOrder() const { return order_; }
  void reinitializeBuffers(EngineContext*);

  void attach(const ZoneInfo*);  // which holds this. All its values count from now on
  void detach();                 // silent, and holding no audio: ready to be sent away
  void setSound(const Sound&);   // voices that play fade over to it
  void apply(unsigned paramId);  // a value of the zone has changed; those that voices don't follow change nothing
  void setMute(bool mute) { output_->setMute(mute); }
  void scrub(float percent);

  void noteOn(unsigned channel, float note, float velocity, unsigned slot);
  void noteOff(unsigned channel, float note, unsigned slot);  // whatever the zone's keys and channel are by now
  void trigger(bool on);                                      // the base note, by the zone's own button
  bool isTriggered() const { return pool_->hasNoteOfZone(kTriggerChannel); }
  void abortAll(unsigned slot = 0) { pool_->abortAll(slot); }  // a quick release
  void forceMidiNotesOff();  // and those that were to end; at once, as nothing is heard

  void addTo(MediaBufferAudio& out, RenderContext*);
  float level(unsigned channel) const { return levels_[channel]; }
  template <class Visit>
  void forEachPosition(Visit visit) const {  // in percent of the buffer
    for (const Voice& voice : voices())
      if (const unsigned length = voice.player->getBufferLenInSamples(); length && voice.synth->isRunning())
        visit(voice.player->playbackIndex() * 100 / float(length));
  }

  void prepareSynthNodeNoteOn(quarlo_node::SynthNode*, MidiEvent*) override;
  void prepareSynthNodeNoteOff(quarlo_node::SynthNode* synth, MidiEvent*) override { voiceOf(synth).release(); }

 private:
  static constexpr unsigned kTriggerChannel = quarlo_node::PolyNode::kZoneTriggerChannel;

  std::span<const Voice> voices() const { return voices_; }
  const Voice& voiceOf(const quarlo_node::SynthNode*) const;
  void addVoice();
  void send(unsigned eventType, unsigned channel, float note, float velocity, unsigned slot);
  void applyModulation(unsigned bus);
  void meter(const RenderContext&, bool sounds);

  Order order_;
  Ref<EngineContext> sizes_;  // that the nodes were set up with, and point to
  Ref<quarlo_node::NodeGraph> graph_;
  Ref<MediaBufferAudio> mix_;
  quarlo_node::PolyNode* pool_ = nullptr;
  quarlo_node::PanVolNode* output_ = nullptr;
  std::vector<Voice, PoolAllocator<Voice>> voices_;

  const ZoneInfo* zone_ = nullptr;
  Ref<MediaBufferAudioNg> audio_;
  Ref<MediaBufferAudio> recordTap_;
  double sampleRate_ = music::kDefaultSampleRate;
  std::optional<float> triggeredNote_;
  const quarlo_node::SynthNode* newest_ = nullptr;
  music::EnvelopeFollower followers_[2];
  float levels_[2] = {};
};

}  // namespace quarlo_module

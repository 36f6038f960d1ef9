#include "model/modules/samplers/players/sample_instrument.h"

#include <algorithm>

#include "model/music/gain.h"
#include "model/nodes/rate_nodes.h"

namespace quarlo_module {

using namespace quarlo_node;

namespace {

struct VoiceSetting : PlayerIds {
  using Voice = SampleInstrument::Voice;
  struct Row {
    unsigned paramId;
    void (*set)(const Voice&, float);
  };
  static float seconds(float dB) { return music::logPowerParamToRatio(dB); }

  static const Row* find(unsigned paramId) {
    static constexpr Row kRows[] = {
        {kTune, [](const Voice& v, float x) { v.clip->setCoarseTune(x); }},
        {kBaseNote, [](const Voice& v, float x) { v.clip->setBaseNote(x); }},
        {kVelocitySense, [](const Voice& v, float x) { v.clip->setVelocitySense(x); }},
        {kCrossFade, [](const Voice& v, float x) { v.clip->setCrossFadeParam(x); }},
        {kLoopMode, [](const Voice& v, float x) { v.clip->setLoopMode(x != 0); }},
        {kConstLoopPitch, [](const Voice& v, float x) { v.clip->setConstLoopPitch(x != 0); }},
        {kAttack, [](const Voice& v, float x) { v.ampEnvelope->setAttackParam(seconds(x)); }},
        {kHoldTime, [](const Voice& v, float x) { v.ampEnvelope->setHoldParam(seconds(x)); }},
        {kDecay, [](const Voice& v, float x) { v.ampEnvelope->setDecayParam(seconds(x)); }},
        {kSustain, [](const Voice& v, float x) { v.ampEnvelope->setSustainParam(x); }},
        {kRelease, [](const Voice& v, float x) { v.ampEnvelope->setReleaseParam(seconds(x)); }},
        {kEnv2Attack, [](const Voice& v, float x) { v.secondEnvelope->setAttackParam(seconds(x)); }},
        {kEnv2HoldTime, [](const Voice& v, float x) { v.secondEnvelope->setHoldParam(seconds(x)); }},
        {kEnv2Decay, [](const Voice& v, float x) { v.secondEnvelope->setDecayParam(seconds(x)); }},
        {kEnv2Sustain, [](const Voice& v, float x) { v.secondEnvelope->setSustainParam(x); }},
        {kEnv2Release, [](const Voice& v, float x) { v.secondEnvelope->setReleaseParam(seconds(x)); }},
        {kCutoff, [](const Voice& v, float x) { v.filter->setCutoff(x); }},
        {kCutoffAdjust, [](const Voice& v, float x) { v.filter->setCutoffAdjustAmt(x); }},
        {kResonance, [](const Voice& v, float x) { v.filter->setResonance(x); }},
        {kFilterMode, [](const Voice& v, float x) { v.filter->setFilterMode(unsigned(x)); }},
        {kLfoWaveform, [](const Voice& v, float x) { v.lfo->oscillator.setWaveform(int(x)); }},
        {kLfoUnit, [](const Voice& v, float x) { v.lfo->oscillator.setBaseUnit(int(x)); }},
        {kLfoFrequency, [](const Voice& v, float x) { v.lfo->oscillator.setFrequency(x); }},
    };
    const Row* row = std::ranges::find(kRows, paramId, &Row::paramId);
    return row == std::end(kRows) ? nullptr : row;
  }
};

}  // namespace

SampleInstrument::Voice SampleInstrument::newVoice(MemoryManager* mm, NodeGraph* graph,
                                                   const EngineContext* context) const {
  const auto mixer = [&] { return MixerNode::newMixerNode(mm, graph, kCvRate, 1); };
  const auto shared = [&](Node* node) { return FanoutNode::newFanoutNode(mm, graph, node->getRenderRate(), 1, node); };
  Voice voice{.synth = SynthNode::newSynthNode(mm, graph, pool_)};
  voice.ampEnvelope = EnvelopeNode::newEnvelopeNode(
      mm, graph, MediaBufferAudio::newBuffer(mm, context->audioBufferLength, 1), kAudioRate);
  voice.secondEnvelope = EnvelopeNode::newEnvelopeNode(
      mm, graph, MediaBuffer::newBuffer(mm, kCvPort, sizeof(float), context->controlBufferLength), kCvRate);
  voice.lfo = LfoNode::newLfoNode(mm, graph, kCvRate);
  Node* gain = shared(voice.ampEnvelope);
  voice.ampEnvelopeOut = AudioToCvNode::newAudioToCvNode(mm, graph, gain);
  voice.secondEnvelopeOut = shared(voice.secondEnvelope);
  voice.lfoOut = shared(voice.lfo);
  for (ConstNode*& value : voice.noteValues) value = ConstNode::newConstNode(mm, graph, kCvRate);
  voice.toCutoff = mixer(), voice.toTuning = mixer(), voice.toCrossFade = mixer();

  voice.clip = AudioClipNode::newAudioClipNode(mm, graph, voice.toTuning, voice.toCrossFade);
  voice.clip->setAmpEnvNode(voice.ampEnvelope);
  voice.filter = MultiFilterNode::newMultiFilterNode(mm, graph, voice.clip, voice.secondEnvelopeOut, voice.toCutoff);
  voice.filter->setFilterMode(MultiFilterNode::kPassThrough);

  voice.synth->addAmpEnvSubNode(voice.ampEnvelope);
  voice.synth->addAmpEnvFanoutSubNode(gain);
  voice.synth->addSubNode(voice.secondEnvelope);
  voice.synth->addSynthTailSubNode(voice.filter);
  return voice;
}

void SampleInstrument::addNodes(MemoryManager* mm, NodeGraph* graph, const EngineContext* context) {
  pool_ = PolyNode::newPolyNode(mm, graph);
  pool_->setOwnerModule(this);
  output_ = PanVolNode::newPanVolNode(mm, graph, pool_, MediaBufferAudio::newBuffer(mm, context->audioBufferLength, 2));
  output_->setOutputMode(PanVolNode::kReplaceOutput);
  for (Voice& voice : voices_) voice = newVoice(mm, graph, context);
  playedNote_.reset();
}

void SampleInstrument::setSample(const WholeSample& sample) {
  const bool isMono = sample.audio && sample.audio->getNumChannels() == 1;
  output_->setPanMode(isMono ? PanVolNode::kMonoSource : PanVolNode::kStereoSource);
  for (const Voice& voice : voices_) {
    voice.clip->setAudioBuffers(sample.audio);
    voice.clip->setAudioFileSampleRate(sample.rate);
  }
}

void SampleInstrument::set(unsigned paramId, float value) {
  if (paramId == kVolume) output_->setVolumeInMM(value);
  if (paramId == kPan) output_->setPan(value);
  if (paramId == kBaseNote) baseNote_ = value;
  if (const VoiceSetting::Row* setting = VoiceSetting::find(paramId))
    for (const Voice& voice : voices_) setting->set(voice, value);
}

void SampleInstrument::setBounds(const music::ClipBounds& bounds) {
  for (const Voice& voice : voices_) voice.clip->setBounds(bounds);
}

void SampleInstrument::setPitchBend(float semitones) {
  for (const Voice& voice : voices_) voice.clip->setPitchBend(semitones);
}

Node* SampleInstrument::Voice::sourceFor(int source, unsigned slot) const {
  switch (source) {
    case kFromLfo:
      return lfoOut;
    case kFromAmpEnvelope:
      return ampEnvelopeOut;
    case kFromSecondEnvelope:
      return secondEnvelopeOut;
    case kFromNoteNumber:
    case kFromVelocity:
      return noteValues[slot];
    default:
      return nullptr;
  }
}

// Sets the slot's input at every destination, so it needn't know where the slot led before.
void SampleInstrument::setModulation(unsigned slot, Modulation modulation) {
  sources_[slot] = modulation.source;
  for (const Voice& voice : voices_) {
    const std::pair<int, MixerNode*> destinations[] = {
        {kToCutoff, voice.toCutoff}, {kToTuning, voice.toTuning}, {kToCrossFade, voice.toCrossFade}};
    for (const auto& [destination, mixer] : destinations) {
      mixer->setInput(slot, destination == modulation.destination ? voice.sourceFor(modulation.source, slot) : nullptr);
      mixer->setInputLevel(slot, modulation.amount);
    }
  }
}

const SampleInstrument::Voice& SampleInstrument::voiceOf(const SynthNode* synth) const {
  return *std::ranges::find(voices_, synth, &Voice::synth);
}

void SampleInstrument::prepareSynthNodeNoteOn(SynthNode* synth, MidiEvent* event) {
  const Voice& voice = voiceOf(synth);
  const float note = event->getNoteNum(), velocity = music::limitValue(event->getVelocity(), 0, 1);
  voice.clip->setCurrNote(note);
  voice.clip->calcVelocityAdjust(velocity);
  voice.clip->reset();
  voice.ampEnvelope->triggerEnv();
  voice.secondEnvelope->triggerEnv();
  for (unsigned slot = 0; slot < kModSlots; ++slot)  // from -1 to 1; note 60 is the middle
    voice.noteValues[slot]->setConstValue(sources_[slot] == kFromVelocity ? velocity * 2 - 1 : note / 60 - 1);
}

void SampleInstrument::prepareSynthNodeNoteOff(SynthNode* synth, MidiEvent*) {
  const Voice& voice = voiceOf(synth);
  voice.ampEnvelope->releaseEnv();
  voice.secondEnvelope->releaseEnv();
}

void SampleInstrument::playBaseNote(bool on) {
  MemoryManager* mm = pool_->mm();
  if (playedNote_ || !on)
    pool_->handleMidiEvent(MidiEvent::newNoteOffEvent(mm, 0, playedNote_.value_or(baseNote_), 1), 0);
  playedNote_.reset();
  if (on) pool_->handleMidiEvent(MidiEvent::newNoteOnEvent(mm, 0, playedNote_.emplace(baseNote_), 1), 0);
}

void SampleInstrument::silence() {
  if (isSounding()) pool_->reset();
  playedNote_.reset();
}

void SampleInstrument::render(RenderContext* context, MediaBufferAudio* out) {
  if (isSounding()) {
    output_->render(context, out);
  } else {
    output_->reset();  // in silence a gain needn't glide
    out->zeroBufferData();
  }
}

}  // namespace quarlo_module

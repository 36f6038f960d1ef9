/*
 * Plays one sample polyphonically: a pool spreads the notes over voices and calls back when one
 * starts or ends, and its mix passes through a volume and pan node. addNodes must come first,
 * since the other methods reach the nodes through pointers that it fills. Settings go to all
 * voices in the pool, fading ones included, so a note sounds the same whichever voice takes it.
 * The base note can also be played without MIDI input, and is then remembered until it is ended or
 * silenced.
 */
#include "model/modules/samplers/players/sample_instrument.h"

#include <algorithm>

#include "model/music/gain.h"

namespace quarlo_module {

using namespace quarlo_node;

namespace {

// Turns a parameter into a call on one voice. What concerns all voices needs just a row in the
// table; the volume and pan of the whole instrument are dealt with in SampleInstrument::set.
struct VoiceSetting : PlayerIds {
  using Voice = SampleInstrument::Voice;
  struct Row {
    unsigned paramId;
    void (*set)(const Voice&, float);
  };
  // A value of 0 gives one second, and negative ones give less. Sustain is a level and not a time,
  // so its rows pass the value on unconverted.
  static float seconds(float dB) { return music::logPowerParamToRatio(dB); }

  // Null means that the parameter has no row. That is no error, since set() is also called with
  // volume, pan and parameters that the instrument doesn't know.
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

// numFading must not exceed kMostFading, or the loop would run past voices_. With 4 it fills all 8
// + 4 = 12 places.
void SampleInstrument::addNodes(MemoryManager* mm, NodeGraph* graph, const EngineContext* context, unsigned numFading) {
  pool_ = PolyNode::newPolyNode(mm, graph);
  pool_->setOwnerModule(this);
  output_ = PanVolNode::newPanVolNode(mm, graph, pool_, MediaBufferAudio::newBuffer(mm, context->audioBufferLength, 2));
  output_->setOutputMode(PanVolNode::kReplaceOutput);
  pool_->setNumVoices(kVoices);
  for (Voice& voice : std::span(voices_, kVoices + numFading)) {
    voice.addNodes(mm, graph, pool_, context);
    // The clip needs the tuning and cross-fade mixers that voice.addNodes has just made. The
    // filter was made without an input and gets the clip as its input here.
    voice.clip = AudioClipNode::newAudioClipNode(mm, graph, voice.toTuning, voice.toCrossFade);
    voice.clip->setAmpEnvNode(voice.ampEnvelope);
    voice.filter->setInputNode(voice.clip);
  }
  // A note that was started in an earlier pool can't be ended in this one.
  playedNote_.reset();
}

void SampleInstrument::setSample(const WholeSample& sample) {
  // Without audio the source counts as stereo.
  const bool isMono = sample.audio && sample.audio->getNumChannels() == 1;
  output_->setPanMode(isMono ? PanVolNode::kMonoSource : PanVolNode::kStereoSource);
  for (const Voice& voice : voices()) {
    voice.clip->setAudioBuffers(sample.audio);
    voice.clip->setAudioFileSampleRate(sample.rate);
  }
}

void SampleInstrument::set(unsigned paramId, float value) {
  if (paramId == kVolume) output_->setVolumeInMM(value);
  if (paramId == kPan) output_->setPan(value);
  // Kept here as well as in the clips, because playBaseNote needs it for the note that it starts.
  if (paramId == kBaseNote) baseNote_ = value;
  if (const VoiceSetting::Row* setting = VoiceSetting::find(paramId))
    for (const Voice& voice : voices()) setting->set(voice, value);
}

void SampleInstrument::setBounds(const music::ClipBounds& bounds) {
  for (const Voice& voice : voices()) voice.clip->setBounds(bounds);
}

void SampleInstrument::setPitchBend(float semitones) {
  for (const Voice& voice : voices()) voice.clip->setPitchBend(semitones);
}

void SampleInstrument::setModulation(unsigned slot, Modulation modulation) {
  for (Voice& voice : voices()) voice.setModulation(slot, modulation);
}

// The node must be that of one of these voices; there is no result for any other.
const SampleInstrument::Voice& SampleInstrument::voiceOf(const SynthNode* synth) const {
  return *std::ranges::find(voices_, synth, &Voice::synth);
}

void SampleInstrument::prepareSynthNodeNoteOn(SynthNode* synth, MidiEvent* event) {
  const Voice& voice = voiceOf(synth);
  // The limit keeps velocity, as a modulation source, between -1 and 1.
  const float note = event->getNoteNum(), velocity = music::limitValue(event->getVelocity(), 0, 1);
  voice.clip->setCurrNote(note);
  voice.clip->calcVelocityAdjust(velocity);
  voice.clip->reset();
  voice.trigger(note, velocity);
}

void SampleInstrument::prepareSynthNodeNoteOff(SynthNode* synth, MidiEvent*) { voiceOf(synth).release(); }

void SampleInstrument::playBaseNote(bool on) {
  MemoryManager* mm = pool_->mm();
  // Starting again ends the old note first. If that began at 60 and the base note is now 64, the
  // note-off goes to 60. An off with no remembered note goes to the current base note.
  if (playedNote_ || !on)
    pool_->handleMidiEvent(MidiEvent::newNoteOffEvent(mm, 0, playedNote_.value_or(baseNote_), 1), 0);
  playedNote_.reset();
  if (on) pool_->handleMidiEvent(MidiEvent::newNoteOnEvent(mm, 0, playedNote_.emplace(baseNote_), 1), 0);
}

void SampleInstrument::silence() {
  pool_->abortAll();
  // The note was ended with the others, so playsBaseNote must no longer report it.
  playedNote_.reset();
}

void SampleInstrument::render(RenderContext* context, MediaBufferAudio* out) {
  // The buffer is written in both cases, so nothing of its earlier content is heard.
  if (isSounding()) {
    output_->render(context, out);
  } else {
    output_->reset();  // in silence a gain needn't glide
    out->zeroBufferData();
  }
}

}  // namespace quarlo_module

/*
 * Plays one zone: builds a pool of voices, feeds them the zone's parameters and sound, and adds
 * their mix to the module's output. newOrder only notes what is wanted; prepare must build the
 * graph before anything else is called, and attach must name the zone before notes or parameter
 * changes arrive. A note goes to the pool as a MIDI event, and the pool calls back
 * prepareSynthNodeNoteOn, where the chosen voice gets all its settings. Later changes reach the
 * voices through apply and setSound. addTo renders a block and keeps the meter's levels.
 */
#include "model/modules/samplers/live/zone_voices.h"

#include <algorithm>

#include "model/modules/samplers/live/sampler_records.h"
#include "model/music/gain.h"
#include "model/nodes/voices/audio_clip_node.h"
#include "platform/vector.h"

namespace quarlo_module {

using namespace quarlo_node;

namespace {

// A zone's parameters as a voice takes them: all when its note begins, one when that changes.
struct ZoneSetting : SamplerIds {
  using Voice = ZoneVoices::Voice;

  // For the envelope times, which are held on a logarithmic scale. Sustain is a level, so its rows
  // pass the value on unconverted.
  static float seconds(float dB) { return music::logPowerParamToRatio(dB); }
  struct Row {
    unsigned paramId;
    void (*set)(const Voice&, float);
  };
  // Volume, pan, bounds and modulation have no row, because apply handles them itself. Callers
  // pass values that are already limited, so the setters needn't check them; switches arrive as
  // floats and are compared with 0.
  static std::span<const Row> rows() {
    static constexpr Row kRows[] = {
        {kCoarseTune, [](const Voice& v, float x) { v.player->setCoarseTune(x); }},
        {kSpeed, [](const Voice& v, float x) { v.player->setSpeed(x); }},
        {kDirection, [](const Voice& v, float x) { v.player->setDirection(x != 0 ? -1 : 1); }},
        {kScrubTime, [](const Voice& v, float x) { v.player->setQuickCrossFadeInSamples(x); }},
        {kLoopMode, [](const Voice& v, float x) { v.player->setLoopMode(x != 0); }},
        {kConstLoopPitch, [](const Voice& v, float x) { v.player->setConstLoopPitch(x != 0); }},
        {kCrossFade, [](const Voice& v, float x) { v.player->setCrossFadeParam(x); }},
        {kFilterCutoff, [](const Voice& v, float x) { v.filter->setCutoff(x); }},
        {kFilterEnvAmount, [](const Voice& v, float x) { v.filter->setCutoffAdjustAmt(x); }},
        {kFilterResonance, [](const Voice& v, float x) { v.filter->setResonance(x); }},
        {kFilterMode, [](const Voice& v, float x) { v.filter->setFilterMode(unsigned(x)); }},
        {kEnv1Attack, [](const Voice& v, float x) { v.ampEnvelope->setAttackParam(seconds(x)); }},
        {kEnv1HoldTime, [](const Voice& v, float x) { v.ampEnvelope->setHoldParam(seconds(x)); }},
        {kEnv1Decay, [](const Voice& v, float x) { v.ampEnvelope->setDecayParam(seconds(x)); }},
        {kEnv1Sustain, [](const Voice& v, float x) { v.ampEnvelope->setSustainParam(x); }},
        {kEnv1Release, [](const Voice& v, float x) { v.ampEnvelope->setReleaseParam(seconds(x)); }},
        {kEnv2Attack, [](const Voice& v, float x) { v.secondEnvelope->setAttackParam(seconds(x)); }},
        {kEnv2HoldTime, [](const Voice& v, float x) { v.secondEnvelope->setHoldParam(seconds(x)); }},
        {kEnv2Decay, [](const Voice& v, float x) { v.secondEnvelope->setDecayParam(seconds(x)); }},
        {kEnv2Sustain, [](const Voice& v, float x) { v.secondEnvelope->setSustainParam(x); }},
        {kEnv2Release, [](const Voice& v, float x) { v.secondEnvelope->setReleaseParam(seconds(x)); }},
        {kLfoWaveform, [](const Voice& v, float x) { v.lfo->oscillator.setWaveform(int(x)); }},
        {kLfoUnit, [](const Voice& v, float x) { v.lfo->oscillator.setBaseUnit(int(x)); }},
        {kLfoFrequency, [](const Voice& v, float x) { v.lfo->oscillator.setFrequency(x); }},
    };
    return kRows;
  }
};

// The mode and the bounds go together, as the zone works out its bounds according to the mode.
void giveBounds(const ZoneVoices::Voice& voice, const ZoneInfo& zone) {
  voice.player->setBoundsModeParam(zone.intValue(SamplerIds::kBoundsMode));
  voice.player->setBounds(zone.bounds());
}

}  // namespace

// Life ----------------------------------------------------------------------------------------------------------------

ZoneVoices* ZoneVoices::newOrder(MemoryManager* mm, const Order& order) {
  // Nothing is allocated for the voices yet: until prepare has run there is no graph and no pool.
  ZoneVoices* voices = make(mm);
  voices->order_ = order;
  return voices;
}

void ZoneVoices::fields(Fields& f) {
  f.own(sizes_);
  f.own(graph_);
  f.own(mix_);
  f.own(audio_);
  f.own(recordTap_);
}

void ZoneVoices::prepare() {
  // First of all, since the buffers below are sized by it.
  sizes_ = EngineContext::make(mm());
  sizes_->setRates(order_.sizes.sampleRate, order_.sizes.controlRate, order_.sizes.audioBufferLength);
  graph_ = NodeGraph::newNodeGraph(mm());
  mix_ = MediaBufferAudio::newAudioBuffer(mm(), sizes_, 2);
  pool_ = PolyNode::newPolyNode(mm(), graph_);
  pool_->setOwnerModule(this);
  output_ = PanVolNode::newPanVolNode(mm(), graph_, pool_, MediaBufferAudio::newAudioBuffer(mm(), sizes_, 2));
  output_->setOutputMode(PanVolNode::kReplaceOutput);
  // At least one voice, whatever was ordered: applyModulation looks at voices_[0].
  const unsigned numVoices = std::clamp(order_.numVoices, 1u, kMostVoices);
  // The pool is told the number ordered, but more voices are built, up to kMostFading of them and
  // at most as many again. If that limit were 2, an order for 4 would build 6 and an order for 1
  // would build 2.
  pool_->setNumVoices(numVoices);
  while (voices_.size() < numVoices + std::min(numVoices, kMostFading)) addVoice();
  // Last, when all nodes of all voices are in the graph.
  graph_->offlineSetup(sizes_);
}

void ZoneVoices::addVoice() {
  Voice& voice = voices_.emplace_back();
  // Before the player is made, because its constructor takes the tuning and cross-fade nodes that
  // this creates.
  voice.addNodes(mm(), graph_, pool_, sizes_);
  voice.player =
      AudioSampleNode::newAudioSampleNode(mm(), graph_, voice.toTuning, voice.toCrossFade, order_.pitchTimeMode);
  voice.player->setAmpEnvNode(voice.ampEnvelope);
  voice.filter->setInputNode(voice.player);
  voice.synth->addAudioSampleSubNode(voice.player);
  // The synth node knows its sub-nodes by index. These are kept because applyModulation names a
  // modulation source by them.
  voice.gainIndex = voice.synth->addSubNode(voice.gain);
  voice.secondEnvelopeIndex = voice.synth->addCvSrcSubNode(voice.secondEnvelopeOut);
  voice.lfoIndex = voice.synth->addCvSrcSubNode(voice.lfoOut);
  for (unsigned bus = 0; bus < kModBusses; ++bus)
    voice.noteValueIndexes[bus] = voice.synth->addSubNode(voice.noteValues[bus]);
}

void ZoneVoices::reinitializeBuffers(EngineContext* context) {
  // The order is kept up to date, so that it tells the sizes these voices now have.
  order_.sizes = context->getSizes();
  graph_->reinitializeBuffers(context);
  mix_ = MediaBufferAudio::newAudioBuffer(mm(), context, 2);
}

void ZoneVoices::attach(const ZoneInfo* zone) {
  zone_ = zone;
  // These four are enough: volume and pan belong to the shared output, and each source brings its
  // destination and amount along. The rest is given to a voice when its note begins.
  for (unsigned id : {kZoneVolume, kZonePan, kModSource1, kModSource2}) apply(id);
}

void ZoneVoices::detach() {
  // The notes end first, then the sound is let go. From here on zone_ is null, so noteOn,
  // trigger(true) and apply must wait for the next attach.
  pool_->reset();
  setSound({});
  zone_ = nullptr;
}

// Values --------------------------------------------------------------------------------------------------------------

void ZoneVoices::setSound(const Sound& sound) {
  audio_ = sound.audio;
  sampleRate_ = sound.sampleRate;
  recordTap_ = sound.recordTap;
  // Without audio the source counts as stereo; only a single channel makes it mono.
  output_->setPanMode(audio_ && audio_->getNumChannels() == 1 ? PanVolNode::kMonoSource : PanVolNode::kStereoSource);
  for (const Voice& voice : voices_) {
    // An idle voice needs nothing now: it takes the sound from these fields when its next note
    // begins.
    if (!voice.synth->isRunning()) continue;
    voice.player->setSourceBuffer(recordTap_);
    voice.player->quickFadeToBuffer(audio_);
    voice.player->setAudioFileSampleRate(sampleRate_);
  }
}

void ZoneVoices::apply(unsigned id) {
  switch (id) {
    case kZoneVolume:
      return output_->setVolumeInMM(zone_->limitedValue(id));
    case kZonePan:
      return output_->setPan(zone_->limitedValue(id));
    // One changed parameter of a route applies all three anew, as the routing depends on their
    // combination.
    case kModSource1:
    case kModDestination1:
    case kModAmount1:
      return applyModulation(0);
    case kModSource2:
    case kModDestination2:
    case kModAmount2:
      return applyModulation(1);
    // One parameter can move several bounds. With a length of 30 and bounds that aren't free, a
    // start that goes from 20 to 40 also takes the loop's end from 50 to 70.
    case kBoundsMode:
    case kSampleStart:
    case kLoopStart:
    case kLoopEnd:
    case kLoopLength:
      for (const Voice& voice : voices_) giveBounds(voice, *zone_);
      return;
  }
  // An id without a row, such as kBaseNote, changes nothing in sounding voices; it is read when a
  // note begins.
  for (const ZoneSetting::Row& row : ZoneSetting::rows())
    if (row.paramId == id)
      for (const Voice& voice : voices_) row.set(voice, zone_->limitedValue(id));
}

// The sample start is no input of a node: the voice itself moves it, once a block.
void ZoneVoices::applyModulation(unsigned bus) {
  // Relies on the ids of the two busses being neighbours: bus 1 reads the parameter right after
  // that of bus 0.
  const VoiceChain::Modulation route{zone_->intValue(kModSource1 + bus), zone_->intValue(kModDestination1 + bus),
                                     zone_->limitedValue(kModAmount1 + bus)};
  // The voices are built alike, so the first answers for all. An unknown choice is only reported;
  // the route is still handed to the voices below.
  const bool knowsSource = voices_[0].sourceFor(route.source, bus) || route.source == kFromPitchBend ||
                           route.source == kFromAftertouch;  // those two stay at 0
  const bool knowsDestination = std::ranges::count(
      std::array{kToCutoff, kToTuning, kToCrossFade, kToSampleStart, kToLoopLength}, route.destination);
  if (route.source != kNoSource && route.destination != kNoDestination && !(knowsSource && knowsDestination))
    error("MultiSampler.setupModulation, UNEXPECTED %s! src: %d dest: %d modBusIndex: %u\n",
          knowsSource ? "DEST" : "SRC", route.source, route.destination, bus);
  for (Voice& voice : voices_) {
    voice.setModulation(bus, route);
    // Only a route to the sample start, with an amount and a source that the voice has, is given
    // to the synth node. For others its source and destination are set to 0, which also undoes an
    // earlier such route.
    const bool movesStart =
        route.destination == kToSampleStart && route.amount != 0 && voice.sourceFor(route.source, bus);
    // The amp envelope is reached through the gain node's index, for addVoice registers no index
    // for the envelope itself. Sources other than these three are values of the note, with one
    // node per bus.
    const unsigned source = route.source == kFromLfo              ? voice.lfoIndex
                            : route.source == kFromAmpEnvelope    ? voice.gainIndex
                            : route.source == kFromFilterEnvelope ? voice.secondEnvelopeIndex
                                                                  : voice.noteValueIndexes[bus];
    voice.synth->setModSrcId(bus, movesStart ? unsigned(route.source) : 0, source);
    voice.synth->setModDestParam(bus, movesStart ? SynthNode::kSampleStartDest : 0);
    voice.synth->setModAmount(bus, route.amount);
  }
}

void ZoneVoices::scrub(float percent) {
  for (const Voice& voice : voices_) voice.player->setScrub(percent);
}

// Notes ---------------------------------------------------------------------------------------------------------------

// A pool ends only the notes whose "zone" is that of the note-off. This one has a single zone: the channel goes there.
void ZoneVoices::send(unsigned eventType, unsigned channel, float note, float velocity, unsigned slot) {
  MidiEvent* event = MidiEvent::newMidiEvent(mm(), eventType, channel, note, velocity);
  event->setZone(int(channel));
  pool_->handleMidiEvent(event, slot);
}

void ZoneVoices::noteOn(unsigned channel, float note, float velocity, unsigned slot) {
  // prepareSynthNodeNoteOn sets this while the pool handles the event. If no voice has been
  // prepared by then it stays null, and in a mute group all active voices are cut.
  newest_ = nullptr;
  send(kNoteOn, channel, note, velocity, slot);
  // The cast turns a negative group into a huge number, so it too means no group.
  if (unsigned(zone_->intValue(kZoneMuteGroup)) >= kMuteGroups) return;
  for (SynthNode* voice : pool_->activeSynthNodes())  // in a mute group a zone also cuts itself
    if (voice != newest_) voice->abort(slot);
}

void ZoneVoices::noteOff(unsigned channel, float note, unsigned slot) {
  // The channel stands for the zone here; without a note on it there is nothing to end, and no
  // event is made.
  if (pool_->hasNoteOfZone(int(channel))) send(kNoteOff, channel, note, 0, slot);
}

void ZoneVoices::trigger(bool on) {
  // The note is ended at the pitch it began with, as the base note may have changed meanwhile:
  // begun at 60 with the base now at 62, the note-off must still say 60. The pitch stays
  // remembered after an off, and noteOff ignores a repeated one once the channel has no note.
  if (triggeredNote_) noteOff(kTriggerChannel, *triggeredNote_, 0);
  if (on) noteOn(kTriggerChannel, triggeredNote_.emplace(zone_->limitedValue(kBaseNote)), 1, 0);
}

void ZoneVoices::forceMidiNotesOff() {
  // A triggered note survives, unless it has already been aborted.
  const auto ends = [](const SynthNode& voice) {
    return voice.isRunning() && (voice.isAborted() || voice.getZone() != int(kTriggerChannel));
  };
  for (const Voice& voice : voices_)  // a waiting note may take over the voice
    while (ends(*voice.synth)) voice.synth->abortHardStop();
}

const ZoneVoices::Voice& ZoneVoices::voiceOf(const SynthNode* synth) const {
  // The node must belong to one of voices_: the result of the search is used without a check.
  return *std::ranges::find(voices_, synth, &Voice::synth);
}

void ZoneVoices::prepareSynthNodeNoteOn(SynthNode* synth, MidiEvent* event) {
  const Voice& voice = voiceOf(newest_ = synth);
  const float note = event->getNoteNum(), velocity = music::limitValue(event->getVelocity(), 0, 1);
  const float baseNote = zone_->limitedValue(kBaseNote);
  AudioSampleNode& player = *voice.player;
  // Before all the setters, so that nothing of the voice's previous note remains and nothing set
  // below is undone.
  player.reset();
  player.setMediaBufferAudio(audio_);
  player.setSourceBuffer(recordTap_);
  player.setAudioFileSampleRate(sampleRate_);
  player.setBaseNote(baseNote);
  // Without pitch tracking the player gets the base note twice, so the key has no influence: for
  // key 67 and base 60 it is told 60 and 60 instead of 60 and 67.
  player.setCurrNote(zone_->intValue(kTrackPitch) ? note : baseNote);
  player.setVelocityGain(gainForVelocity(velocity, zone_->limitedValue(kVelocitySense)));
  giveBounds(voice, *zone_);
  for (const ZoneSetting::Row& row : ZoneSetting::rows()) row.set(voice, zone_->limitedValue(row.paramId));
  // In percent, as in scrub: an end at 0.25 becomes 25. It follows the bounds and the rows, so the
  // player already has its settings.
  if (zone_->intValue(kStartOnLastEnd)) player.setScrub(pool_->getLastVoideEndSampleIndex() * 100);
  voice.filter->reset();
  // Last, when the envelopes and the filter have their values for this note.
  voice.trigger(note, velocity);
}

// Rendering -----------------------------------------------------------------------------------------------------------

void ZoneVoices::addTo(MediaBufferAudio& out, RenderContext* context) {
  // Asked once, so that rendering and metering agree about this block.
  const bool sounds = pool_->getNumActiveVoices() > 0;
  if (sounds) {
    graph_->preRender(context);
    // The output replaces what mix_ held, so mix_ needs no clearing; the loop then adds it to what
    // other sources have put into out. A mono out gets the first channel only.
    output_->render(context, mix_);
    for (unsigned c = 0; c < std::min(out.getNumChannels(), 2u); ++c)
      platform::add(out.channel(c), mix_->channel(c), context->audioFrames);
  } else {
    output_->reset();  // in silence a gain needn't glide
  }
  // Also in silence, so that the levels can fall.
  meter(*context, sounds);
}

// At control rate.
void ZoneVoices::meter(const RenderContext& context, bool sounds) {
  constexpr float kAttackMs = 1, kDecayMs = 50, kSilence = 1e-6f;
  // Once both levels have died away, a silent zone costs no more metering.
  if (!sounds && std::max(levels_[0], levels_[1]) < kSilence) return;
  // One frame in every controlRate is looked at, so the followers run at that lower rate: 48000 Hz
  // and a step of 64 make 750 readings a second, and a block of 256 frames gives 4.
  const double rate = context.sampleRate / context.controlRate;
  const float attack = music::followerCoefficient(kAttackMs, rate), decay = music::followerCoefficient(kDecayMs, rate);
  for (unsigned c = 0; c < 2; ++c)
    for (unsigned frame = 0; frame < context.audioFrames; frame += context.controlRate) {
      // In silence mix_ still holds the last block that was rendered, so 0 is followed instead. A
      // value that isn't finite would otherwise stay in the follower.
      const float sample = sounds ? music::finiteOrZero(mix_->channel(c)[frame]) : 0;
      followers_[c].follow(&sample, &levels_[c], 1, attack, decay);
    }
}

}  // namespace quarlo_module

/*
 * Connects a module's parameters, properties and events to the instruments that are its parts. A
 * changed parameter goes through paramWasSet, which first puts the sample bounds in order, to
 * apply, which sends the limited value to one part; a change of preset applies the notifying
 * parameters to all parts. The instruments get their nodes in addNodes, so code that reaches them
 * elsewhere tests graph_ first. In the module with a single part, the transport acts by setting
 * the run state, so it takes the same way as a direct change of that parameter.
 */
#include "model/modules/samplers/players/sample_player.h"

#include "model/runtime/base/values.h"
#include "model/runtime/events/transport_ids.h"

namespace quarlo_module {

using namespace quarlo_event;

// Life ----------------------------------------------------------------------------------------------------------------

void SamplePlayer::preProdSetup(EngineContext* context) {
  SampleModule::preProdSetup(context);
  // No base note is held in freshly built instruments, so a run state of 1 stored in some preset
  // would claim a note that isn't sounding.
  for (unsigned part = 0; part < numSamples(); ++part) rawSetParamForAllPresets(kRunState, part, 0);
}

void SamplePlayer::addNodes(EngineContext* context) {
  // A single part gets 8 + 4 = 12 voices. With several, each gets 8 + 1 = 9, so eleven parts make
  // 99 voices instead of 132.
  const unsigned numFading = numSamples() == 1 ? SampleInstrument::kMostFading : 1;  // a drum plays no chords
  for (unsigned part = 0; part < numSamples(); ++part) {
    instrument(part).addNodes(mm(), graph_, context, numFading);
    instrument(part).setSample(sampleAt(part));
  }
}

void SamplePlayer::initProductionData() {
  SampleModule::initProductionData();
  subscribeToEngineEvents({kMidiPanic});
}

void SamplePlayer::handleEvent(Event* event) {
  if (event->getEventType() == kMidiPanic || event->getEventType() == kClockReset) silenceAllParts();
  SampleModule::handleEvent(event);
}

void SamplePlayer::silenceAllParts() {
  // Before addNodes an instrument has no pool to silence, hence the test of the graph.
  for (unsigned part = 0; graph_ && part < numSamples(); ++part) instrument(part).silence();
}

// Samples -------------------------------------------------------------------------------------------------------------

void SamplePlayer::sampleWasChanged(unsigned part) {
  // Without a graph, addNodes hands the sample over later. The path is announced either way.
  if (graph_) instrument(part).setSample(sampleAt(part));
  announcePath(part, int(part));
}

Object* SamplePlayer::getProperty(unsigned id, int index, Object* arg) {
  if (id != kPropAudioFile) return SampleModule::getProperty(id, index, arg);
  return cloneOf(pathOf(partOf(index)));
}

void SamplePlayer::setProperty(unsigned id, int index, Object* value, Object* arg) {
  if (id != kPropAudioFile) return SampleModule::setProperty(id, index, value, arg);
  // The property keeps its old path until the file has arrived. With several parts, a negative
  // index becomes a huge number in partOf, and requestSample ignores it.
  requestSample(partOf(index), value);
}

Object* SamplePlayer::newOutline(unsigned part, const Object* columns, WholeSample::Window window) const {
  const auto count = unsigned(integerOr(columns, kUsualColumns));
  return part < numSamples() ? sampleAt(part).newOutline(mm(), {0, count, count}, window) : nullptr;
}

Object* SamplePlayer::newModulationList(unsigned propertyId) const {
  using Ids = std::span<const int>;
  ParamValueArray* list = ParamValueArray::newArray(mm());
  // Any id other than kPropModSources gives the destinations, so the caller must have checked it.
  for (int id : propertyId == kPropModSources ? Ids(SampleInstrument::kSources) : Ids(SampleInstrument::kDestinations))
    list->add(id);
  return list;
}

// Values --------------------------------------------------------------------------------------------------------------

float SamplePlayer::valueInRange(unsigned paramId, unsigned index) const {
  // Limits just the result; a stored value outside the declared range stays as it is.
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(paramId);
  return music::limitValue(getFloatParamById(paramId, index), meta->minValue.asFloat(), meta->maxValue.asFloat());
}

music::ClipBounds SamplePlayer::boundsOf(unsigned part) const {
  return {valueInRange(kSampleStart, part), valueInRange(kLoopStart, part), valueInRange(kLoopEnd, part)};
}

void SamplePlayer::apply(unsigned paramId, unsigned part) {
  // The instrument takes the three bounds together, so a change of one sends them all.
  if (paramId == kSampleStart || paramId == kLoopStart || paramId == kLoopEnd) {
    instrument(part).setBounds(boundsOf(part));
  } else {
    instrument(part).set(paramId, valueInRange(paramId, part));
  }
}

void SamplePlayer::keepBoundsInOrder(unsigned moved, unsigned part, float oldValue) {
  // The moved bound already has its new value here, which is why the old one has to be passed in.
  const music::ClipBounds now = boundsOf(part);
  const float old = music::limitValue(oldValue, 0, 100);
  const music::ClipBounds kept = moved == kSampleStart ? music::afterSampleStartMoved(now, old, boundsLinks())
                                 : moved == kLoopStart ? music::afterLoopStartMoved(now, old, boundsLinks())
                                                       : music::afterLoopEndMoved(now);
  const auto follow = [&](unsigned id, float music::ClipBounds::*bound) {
    // Writes back just what the rules changed. If they turned 30, 20, 50 into 30, 30, 50, the loop
    // start alone would be set.
    if (kept.*bound != now.*bound) setParamById(id, part, kept.*bound, {.notify = false});
  };
  follow(kSampleStart, &music::ClipBounds::sampleStart);
  follow(kLoopStart, &music::ClipBounds::loopStart);
  follow(kLoopEnd, &music::ClipBounds::loopEnd);
}

void SamplePlayer::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  SampleModule::paramWasSet(id, index, oldValue, newValue);
  const unsigned part = partOf(index);
  if (part >= numSamples()) return;
  // Comes before apply, so that the instrument gets bounds that are already in order. It is done
  // without a graph too, as the stored values must fit together in any case.
  if (id == kSampleStart || id == kLoopStart || id == kLoopEnd) keepBoundsInOrder(id, part, oldValue.asFloat());
  if (!graph_) return;
  // The run state is no setting of the instrument: 1 starts the base note, and any other value
  // ends it.
  id == kRunState ? instrument(part).playBaseNote(newValue.asInt() == 1) : apply(id, part);
}

void SamplePlayer::presetWasSet(unsigned preset) {
  SampleModule::presetWasSet(preset);
  if (!graph_) return;
  // The run state starts and stops nothing here, because the instrument's set() ignores it. A base
  // note can therefore sound on after a change of preset.
  for (const ParamMeta* meta : getModuleMeta()->paramMetas()) {
    for (unsigned part = 0; meta->has(kPfNotify) && part < numSamples(); ++part) apply(meta->paramId, part);
  }
}

// One part ------------------------------------------------------------------------------------------------------------

void SingleSamplePlayer::fields(Fields& f) {
  SamplePlayer::fields(f);
  // The list isn't streamed; wasRead fills it again from currentPath_.
  f.own(paths_);
}

void SingleSamplePlayer::subObjects(Fields& f) {
  SamplePlayer::subObjects(f);
  f.ref(currentPath_);
}

void SingleSamplePlayer::initProductionData() {
  SamplePlayer::initProductionData();
  subscribeToEngineEvents({kClockStart, kClockStop});
}

void SingleSamplePlayer::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  // Start and stop count only while auto start is on, whereas a reset stops the note regardless.
  const bool follows = (type == kClockStart || type == kClockStop) && getIntParamById(kAutoStart) == 1;
  if (follows || type == kClockReset) {
    const bool plays = type == kClockStart;
    const bool noteIsLeft = !plays && instrument_.playsBaseNote();  // by another preset
    // The present preset's run state may already be 0 while a note begun under another one sounds.
    // Setting 0 once more lets paramWasSet end that note.
    if (getIntParamById(kRunState) != plays || noteIsLeft) setIntParamById(kRunState, plays);
  }
  SamplePlayer::handleEvent(event);
}

// Settings without a sample are for the one that is here.
void SingleSamplePlayer::loadPropertiesFromModule(StandardModule* module) {
  SamplePlayer::loadPropertiesFromModule(module);
  // The settings are taken over at once, but the sound follows when its file has been read; until
  // then the old one stays.
  if (const auto* source = as<const SingleSamplePlayer>(module); source->pathOf(0)) takeSampleOf(*source, 0);
}

void SingleSamplePlayer::render(RenderContext* context) {
  const auto buffer = [&](const PortDecl& port) { return getMediaBuffer(context, port.type, port.mode, port.portId); };
  const auto& [midiIn, audioOut] = kPorts;
  auto* out = as<MediaBufferAudio>(buffer(audioOut));
  if (!graph_) return out->zeroBufferData();
  // Under Bypass no note sounds or starts, but the wheel is followed: it may come back to rest meanwhile.
  const bool plays = !getIntParamByOffset(offsetOf(kParams, kBypass));
  if (!plays) silenceAllParts();
  forEachEvent(*context, buffer(midiIn)->midi(), [&](MidiEvent* event, unsigned slot) {
    if (plays) instrument_.pool().handleMidiEvent(event, slot);
    if (event->getEventType() == kPitchWheel) bendPitch(music::limitValue(event->getBendAmount(), -1, 1));
  });
  // Asked after the events, so that a note starting in this buffer is already counted and
  // rendered.
  if (instrument_.isSounding()) graph_->preRender(context);
  instrument_.render(context, out);
}

}  // namespace quarlo_module

// What the editor asks and is told, beside parameters.
#include "model/modules/samplers/live/multi_sampler.h"

namespace quarlo_module {

using namespace quarlo_event;

// Answers the editor's questions about the sampler, takes its settings, and sends notices on
// labels, waveforms and playing positions. getProperty tries the module's and zones' properties,
// then the buffer's, then StandardModule. Some answers are returned as values, while others go out
// as notices and leave a null behind. Redrawing relies on a mark in the looper, waveUpdateStart,
// which refreshWaveform moves on after each part it has sent.
Object* MultiSampler::getProperty(unsigned id, int index, Object* arg) {
  const ZoneInfo* zone = getZoneInfo(indexIn(arg, unsigned(index)));
  switch (id) {
    case kPropModSources:
      return numbers({kNoSource, kFromLfo, kFromAmpEnvelope, kFromFilterEnvelope, kFromNoteNumber, kFromVelocity});
    case kPropModDestinations:
      return numbers({kNoDestination, kToCutoff, kToCrossFade, kToSampleStart});
    case kPropNumBuffers:
      return integer(numBuffers());
    case kPropNumZones:
      return integer(numZones());
    case kPropMajorMode:
      return integer(majorMode_);
    case kPropNextBufferHue:
      return Float::newFloat(mm(), nextBufferHue_);
    case kPropZoneName:
      return zone ? cloneOf(zone->name) : nullptr;
    case kPropZoneColor:
      // A zone has no colour of its own, so its buffer has to be a valid one here.
      return zone ? cloneOf(getBufferInfo(zone->buffer())->color) : nullptr;
    case kPropZoneTypes: {
      ParamValueArray* types = numbers({});
      for (unsigned i = 0; i < numZones(); ++i) types->add(getZoneInfo(i)->get(kZoneType));
      return types;
    }
  }
  // An engaged optional ends the search even if it holds null, since that means the answer was
  // sent as a notice.
  if (const std::optional<Object*> value = getBufferProperty(id, indexIn(arg, unsigned(index)))) return *value;
  return StandardModule::getProperty(id, index, arg);
}

// An empty optional means that the id is no buffer property or that there is no such buffer, and
// the caller asks StandardModule next. That differs from a null inside the optional, which counts
// as answered.
std::optional<Object*> MultiSampler::getBufferProperty(unsigned id, unsigned index) {
  const BufferInfo* buffer = getBufferInfo(index);
  if (!buffer) return {};
  switch (id) {
    case kPropBufferName:
      return cloneOf(buffer->name);
    case kPropBufferColor:
      return cloneOf(buffer->color);
    case kPropBufferSeconds:
      return Float::newFloat(mm(), float(buffer->lengthInSeconds));
    case kPropBufferChannels:
      return integer(buffer->numChannels);
    case kPropCanUndo:
      return integer(buffer->canUndo());
    case kPropCanRedo:
      return integer(buffer->canRedo());
    case kPropCleared:
      return integer(buffer->isCleared);
    case kPropMidiClipPath:
      if (buffer->midiClipPath) return cloneOf(buffer->midiClipPath);
      updateMidiClip(index);  // stored slices come without it
      break;
    case kPropAudioFile:
      return text(buffer->fileName ? buffer->fileName->view() : "");
    case kPropBufferLabel:
      return newBufferLabel(*buffer);
    case kPropBufferLengthLabel:
      updateBufferLabels(index);
      break;
    case kPropSliceTempo:
      updateSliceTempo(index);
      break;
    case kPropAudioWaveform:
      notifyWaveformChanged(index, 0, buffer->frames());
      break;
    default:
      return {};
  }
  return nullptr;  // the answer has gone out as a notice
}

void MultiSampler::setProperty(unsigned id, int index, Object* value, Object* arg) {
  ZoneInfo* zone = getZoneInfo(indexIn(arg, unsigned(index)));
  BufferInfo* buffer = getBufferInfo(indexIn(arg, unsigned(index)));
  switch (id) {
    case kPropZoneName:
      if (zone) zone->name = dynamic_cast<String*>(cloneOf(value));
      return;
    case kPropBufferName:
      if (buffer) buffer->name = dynamic_cast<String*>(cloneOf(value));
      return;
    case kPropBufferColor:
      if (buffer) buffer->color = dynamic_cast<Color*>(cloneOf(value));
      return;
    case kPropCurrBuffer:
      // Set directly, not by setCurrentBuffer, which would also notify the property and move the
      // current zone. The remotes still have to be told.
      currBuffer_ = int(indexIn(value));
      return updateRemotesForPropertyChange(kPropCurrBufferChanged, nullptr);
    case kPropCurrZone:
      currZone_ = int(indexIn(value));
      return updateRemotesForPropertyChange(kPropCurrZoneChanged, nullptr);
    case kPropNextBufferHue:
      // Anything but a Float leaves the hue as it is.
      if (const auto* hue = dynamic_cast<Float*>(value)) nextBufferHue_ = hue->getFloatValue();
      return;
    case kPropMajorMode:
      majorMode_ = indexIn(value, kCustomMajorMode);
      return;
    case kPropLoadAudioFiles:
      // The first two entries of arg become the first two arguments of the read. Without such an
      // array the request is dropped.
      if (const auto* where = dynamic_cast<ParamValueArray*>(arg))
        haveAudioFileRead(unsigned(where->get(0).asInt()), where->get(1).asInt(),
                          dynamic_cast<ArrayList*>(cloneOf(value)));
      return;
    case kPropZoneColor:  // a zone has its buffer's
    // Returning here keeps both from reaching StandardModule.
    case kPropInitialProfile:
      return;
  }
  StandardModule::setProperty(id, index, value, arg);
}

void MultiSampler::olh_addAllPropertiesForUi(Domain* domain, entityId ui, ArrayList* messages) {
  // These belong to the module as a whole, so they are asked for with index 0 and no argument.
  for (const unsigned id : std::initializer_list<unsigned>{kPropMajorMode, kPropModSources, kPropModDestinations,
                                                           kPropNumBuffers, kPropNumZones, kPropZoneTypes})
    messages->add(olh_makePropertyChangedMsg(domain, ui, id, nullptr, getProperty(id, 0, nullptr)));
  StandardModule::olh_addAllPropertiesForUi(domain, ui, messages);
}

// After other settings were loaded: the panels that are there stay, and get new contents.
void MultiSampler::announceNewRecords(unsigned oldZones, unsigned oldBuffers) {
  notifyProperty(kPropMajorMode, integer(majorMode_));
  // Counts down, so that the indices still to be removed keep their meaning: from five buffers to
  // three, 4 goes first and then 3. Buffers are dealt with before the zones that refer to them.
  for (unsigned i = oldBuffers; i-- > numBuffers();) notifyProperty(kPropBufferRemoved, integer(i));
  for (unsigned i = oldBuffers; i < numBuffers(); ++i) notifyProperty(kPropBufferAdded, integer(i));
  for (unsigned i = oldZones; i-- > numZones();) notifyProperty(kPropZoneRemoved, integer(i));
  for (unsigned i = oldZones; i < numZones(); ++i)
    notifyProperty(kPropZoneAdded, integer(i), integer(unsigned(getZoneInfo(i)->intValue(kZoneType))));
  const auto announceItem = [this](unsigned index, std::initializer_list<unsigned> properties) {
    for (unsigned id : properties)
      if (Object* value = getProperty(id, int(index), nullptr)) announce(id, index, value);
  };
  for (unsigned i = 0; i < numBuffers(); ++i) {
    announce(kPropBufferReplaced, i, integer(1));
    announceItem(i, {kPropBufferName, kPropBufferColor, kPropCanUndo, kPropCanRedo, kPropCleared});
    updateBufferLabels(i);
    setBufferParamsChanged(i);
  }
  for (unsigned i = 0; i < numZones(); ++i) {
    setZoneParamsChanged(i);
    announce(kPropZoneEnableFlags, i, integer(getZoneInfo(i)->enableFlags));
    // Panels that were there before still show the old name and colour. New zones were told of by
    // kPropZoneAdded above.
    if (i < oldZones) announceItem(i, {kPropZoneName, kPropZoneColor});
  }
}

// Labels and waveforms ------------------------------------------------------------------------------------------------

String* MultiSampler::newBufferLabel(const BufferInfo& buffer) const {
  // An unsaved recording with a lasting file shows that file's path and takes precedence over the
  // loaded files. Otherwise one loaded file gives its name, a list of another size reads as
  // multiple, and no list at all means blank.
  if (const BufferInfo::StateFile* recording = buffer.isUnsaved() ? buffer.history.file() : nullptr;
      recording && !recording->isTemporary)
    return text(recording->path);
  const ArrayList* files = buffer.fileNameList;
  const String* only = files && files->size() == 1 ? files->get<String>(0) : nullptr;
  return text(only ? only->view() : files ? "Multiple Files" : "Blank Buffer");
}

void MultiSampler::updateBufferLabels(unsigned index) {
  announce(kPropBufferLabel, index, newBufferLabel(*getBufferInfo(index)));
  updateBufferLengthLabel(index);
}

void MultiSampler::updateBufferLengthLabel(unsigned index) {
  const BufferInfo& buffer = *getBufferInfo(index);
  // Empty text clears a label left from earlier audio.
  if (!buffer.audio) return announce(kPropBufferLengthLabel, index, text(""));
  const unsigned channels = buffer.audio->getNumChannels(), room = buffer.audio->getRawNumElements();
  const double rate = sampleRateOf(buffer);
  const char* kind = channels == 1 ? "Mono" : "Stereo";
  announce(kPropBufferChannels, index, integer(channels));
  // If the audio fills its room, one length is enough. Otherwise both are shown: 96000 of 192000
  // frames at 48000 a second read "2.00s /4.00s Stereo".
  announce(kPropBufferLengthLabel, index,
           room == buffer.frames() ? formatted("%6.2fs %s", room / rate, kind)
                                   : formatted("%.2fs /%.2fs %s", buffer.frames() / rate, room / rate, kind));
}

void MultiSampler::notifyWaveformChanged(unsigned index, unsigned start, unsigned end) {
  // Sends start, length and total: 100 to 300 of 1000 frames goes out as 100, 200, 1000. Empty
  // ranges are dropped unless the buffer itself is empty.
  if (start < end || !getBufferInfo(index)->frames())  // that there is no audio is news, too
    announce(kPropWaveformChanged, index, numbers({int(start), int(end - start), int(getBufferInfo(index)->frames())}));
}

// What the head has written since the last time. Where it has wrapped, first the part up to the buffer's edge.
void MultiSampler::refreshWaveform(unsigned index) {
  // Short stretches wait until more has been written, which keeps the number of notices down.
  constexpr unsigned kLeastFrames = 100;
  const BufferInfo& buffer = *getBufferInfo(index);
  if (!buffer.looper || !buffer.looper->head.writes()) return;
  // The buffer must have frames, or the subtraction would wrap around. notifyChangedParams sees to
  // that.
  const unsigned head = buffer.looper->head.index(), last = buffer.frames() - 1;
  // A reference, so that show moves the looper's own mark.
  unsigned& shown = buffer.looper->waveUpdateStart;
  const auto show = [&](unsigned start, unsigned end, unsigned next) {
    notifyWaveformChanged(index, start, std::min(end, buffer.frames()));
    shown = next;
  };
  if (buffer.intValue(kRecTapDirection)) {
    // Backwards, the head lies below the mark. If it lies above, it has wrapped: the part down to
    // 0 is sent, and the mark moves to the upper edge for the next call.
    if (head + kLeastFrames < shown) return show(head, shown, head);
    if (shown < head) show(0, shown, last);
  } else {
    // With the mark at 200, a head at 250 sends nothing yet, and one at 350 sends 200 to 350. With
    // the mark at 900 and the head at 50, the stretch up to the edge goes out and the mark returns
    // to 0.
    if (shown + kLeastFrames < head) return show(shown, head, head);
    if (head < shown) show(shown, last, 0);
  }
}

void MultiSampler::notifyPlaybackPositions(unsigned index) {
  BufferInfo& buffer = *getBufferInfo(index);
  ParamValueArray* positions = numbers({});
  // A locked zone moves with the recording, so its voices report the buffer's recording location
  // instead of their own position.
  forEachZoneOf(index, [&](unsigned, ZoneInfo& zone) {
    if (zone.voices)
      zone.voices->forEachPosition(
          [&](float percent) { positions->add(zone.isLocked() ? buffer.get(kRecLocation) : percent); });
  });
  // The exchange stands first so that it runs in any case. It yields the former state, so after
  // the last voice has stopped one empty list still goes out and clears the display.
  if (std::exchange(buffer.voicesArePlaying, positions->size() > 0) || positions->size())
    announce(kPropPlaybackPositions, index, positions);
}

void MultiSampler::notifyChangedParams() {
  StandardModule::notifyChangedParams();
  for (unsigned i = 0; i < numBuffers(); ++i) {
    // Buffers without audio have nothing to draw, and refreshWaveform counts on at least one
    // frame.
    if (!getBufferInfo(i)->frames()) continue;
    refreshWaveform(i);
    notifyPlaybackPositions(i);
  }
}

}  // namespace quarlo_module

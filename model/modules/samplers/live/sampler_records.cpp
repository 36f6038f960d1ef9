/*
 * Keeps the parameter values of zones and buffers, each record in an array that is indexed from
 * its own first id, and makes copies of these records while the originals may be in use. initSelf
 * sets the id range and the defaults; reading, copying and lookups all lean on that range
 * afterwards. Values are stored as they come and are limited to their declared range only when
 * asked for. A clone starts from a fresh record, takes over the values and then resets whatever
 * must not go on running in the copy.
 */
#include "model/modules/samplers/live/sampler_records.h"

#include "model/modules/samplers/live/sampler_params.h"
#include "model/music/units.h"

namespace quarlo_model {

namespace {
using quarlo_module::SamplerTables;

// By id, those of zones first; null for the ids that no parameter has.
struct RecordDeclarations : SamplerTables {
  static constexpr unsigned kZoneSlots = kLastZoneParam - kFirstZoneParam + 1;
  // Both id ranges share one table without a gap: the first zone parameter has slot 0, the first
  // buffer parameter slot kZoneSlots. An id of neither range would index outside it.
  static constexpr unsigned slotOf(unsigned id) {
    return isZoneParam(id) ? id - kFirstZoneParam : kZoneSlots + id - kFirstBufferParam;
  }
};
constexpr auto kRecordDeclarations = [] {
  std::array<const ParamDecl*, RecordDeclarations::slotOf(SamplerTables::kLastBufferParam) + 1> bySlot{};
  for (const ParamDecl& param : SamplerTables::kOfRecords) bySlot[RecordDeclarations::slotOf(param.id)] = &param;
  return bySlot;
}();
const ParamDecl* recordDeclaration(unsigned id) { return kRecordDeclarations[RecordDeclarations::slotOf(id)]; }

}  // namespace

void ItemInfo::fields(Fields& f) {
  f.segment();
  f.ref(name);
  f.ref(color);
}

// Values --------------------------------------------------------------------------------------------------------------

void SamplerRecord::initValues(unsigned firstId, unsigned lastId) {
  firstId_ = firstId;
  numValues_ = lastId - firstId + 1;
  values_ = ParamValueArray::newArray(mm(), numValues_);
  setDefaultValuesForAllParams();
}

void SamplerRecord::setDefaultValuesForAllParams() {
  for (unsigned id = firstId_; id < firstId_ + numValues_; ++id) {
    const ParamDecl* param = recordDeclaration(id);
    // An entry in kRecordDefaults beats the declared initial value, and the last entry for an id
    // wins. Parameters that aren't floats lose their fraction: 0.5 is stored as 0.
    float value = param ? param->initialValue : 0;
    for (const auto& [other, otherValue] : SamplerTables::kRecordDefaults)
      if (other == id) value = otherValue;
    store(id, param && param->type == kFloatParam ? ParamValue(value) : ParamValue(int(value)));
  }
}

ParamValue SamplerRecord::currentValueOf(unsigned id) const {
  // The subtraction is unsigned, so an id below firstId_ wraps to a huge index and this one
  // comparison rejects both ends.
  return id - firstId_ < values_->size() ? quarlo_base::currentValue(values_->begin()[id - firstId_]) : ParamValue();
}

float SamplerRecord::limitedValue(unsigned id) const {
  // Only for ids that have a declaration: param is used without a test for null.
  const ParamDecl* param = recordDeclaration(id);
  return music::limitValue(get(id).asFloat(), param->minValue, param->maxValue);
}

void SamplerRecord::valueFields(Fields& f) {
  f.ref(values_);
  // When reading has brought no array, the defaults are made for the range that initSelf had set.
  if (f.reading() && !values_) initValues(firstId_, firstId_ + numValues_ - 1);
}

// The original may be playing. What an older file lacks is 0.
void SamplerRecord::takeOver(const SamplerRecord& original) {
  name = cloneOf(original.name);
  color = cloneOf(original.color);
  for (unsigned id = firstId_; id < firstId_ + numValues_; ++id) {
    const ParamValue value = original.currentValueOf(id);
    store(id, value.tag == ParamValue::kFloat ? value : ParamValue(value.asInt()));
  }
}

// Zones ---------------------------------------------------------------------------------------------------------------

void ZoneInfo::initSelf() {
  constexpr unsigned kAllButtons = 7;
  initValues(kFirstZoneParam, kLastZoneParam);
  enableFlags = kAllButtons;
}

void ZoneInfo::fields(Fields& f) {
  ItemInfo::fields(f);
  f.segment();
  valueFields(f);
  f.own(voices);
  f.as32(isStopped);
}

Object* ZoneInfo::clone() {
  ZoneInfo* zone = make(mm());
  zone->takeOver(*this);
  zone->store(kPlay, 0);
  // A linked zone is copied as stopped even when the original is running.
  zone->isStopped = quarlo_base::currentValue(isStopped) || zone->intValue(kLinkToTransport);
  return zone;
}

music::ClipBounds ZoneInfo::bounds() const {
  const float start = limitedValue(kSampleStart);
  if (intValue(kBoundsMode) == kFreeBounds) return {start, limitedValue(kLoopStart), limitedValue(kLoopEnd)};
  // The loop begins at the sample start and ends at 100 percent at the latest: start 80 and length
  // 30 give {80, 80, 100}.
  return {start, start, std::min(start + limitedValue(kLoopLength), 100.f)};
}

// Buffers -------------------------------------------------------------------------------------------------------------

void BufferInfo::fields(Fields& f) {
  ItemInfo::fields(f);
  f.segment();
  f.ref(fileName);
  f.f64(lengthInSeconds);
  f.u32(numChannels);
  f.u32(bufferType);
  f.ref(fileNameList);
  valueFields(f);
  f.ref(sliceInfoList);
  f.f32(origSampleRate, 0);
  f.own(audio);
  f.own(looper);
  f.own(midiClipPath);
  f.own(filesBeforeSave);
  f.f64(topBeat);
}

void BufferInfo::subObjects(Fields& f) {
  ItemInfo::fields(f);
  f.ref(fileName);
  f.ref(fileNameList);
  valueFields(f);
  f.ref(sliceInfoList);
}

Object* BufferInfo::clone() {
  BufferInfo* buffer = make(mm());
  buffer->takeOver(*this);
  // After takeOver, which has just copied the pressed buttons too.
  buffer->releaseButtons();
  buffer->enableFlags = buffer->intValue(kRecTapDirection) ? 0u : kMultiplyEnabled;
  buffer->fileName = cloneOf(fileName);
  buffer->fileNameList = cloneOf(fileNameList);
  buffer->sliceInfoList = cloneOf(sliceInfoList);
  buffer->lengthInSeconds = quarlo_base::currentValue(lengthInSeconds);
  buffer->numChannels = numChannels;
  buffer->bufferType = bufferType;
  buffer->origSampleRate = quarlo_base::currentValue(origSampleRate);
  buffer->topBeat = quarlo_base::currentValue(topBeat);
  // isLoop reads the copied values, so this has to follow takeOver.
  buffer->isFresh = buffer->isLoop();
  buffer->awaitsSong = buffer->isFresh && !looper;  // the copy of a loop that plays would double it at once
  if (quarlo_base::currentValue(isCleared)) {
    // Must come after the list and the type were copied above, since it overwrites both.
    buffer->setFiles(nullptr);
  } else if (isUnsaved()) {
    // Only unsaved audio is copied here. In the other cases audio stays null, and the copy has
    // just the file list.
    buffer->audio = cloneOf(audio);
    buffer->framesToSave = quarlo_base::currentValue(framesToSave);
    buffer->history.replace(History::Source::Elsewhere);
  }
  return buffer;
}

void BufferInfo::setFiles(ArrayList* paths) {
  fileNameList = paths;
  bufferType = paths ? kFromFiles : kBlank;
}

void BufferInfo::releaseButtons() {
  for (unsigned id : kModeButtons) store(id, 0);
}

}  // namespace quarlo_model

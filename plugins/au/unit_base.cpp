/*
 * Handles what the host asks of a unit whatever its kind: properties, formats, the input's source,
 * saved state and the path of a block. Property calls check scope and element, then go through the
 * virtual describe(), read() and write(), where a derived unit adds its own and falls back on
 * these. Formats and block size can change only while the unit is not initialized, and render()
 * works only while it is. For each block render() settles the output buffers, pulls the input,
 * into those same buffers by default, and calls renderBuffers().
 */
#include "plugins/au/unit_base.h"

#include <algorithm>
#include <cmath>

namespace au {

Status UnitBase::initialize() {
  if (initialized_) return kOk;
  // One stretch of maxFrames per channel: 2 channels of 1156 frames take 2312 floats. Allocating
  // here spares render() from it. The flag is set last, so a render that sees it finds the buffers
  // ready.
  ownOutput_.assign(size_t{outputFormat.channels} * maxFrames, 0);
  initialized_ = true;
  return kOk;
}

Status UnitBase::cleanup() {
  // From here render() answers kUninitialized and the formats are writable again. ownOutput_ keeps
  // its memory for the next initialize().
  initialized_ = false;
  return kOk;
}

// Properties ----------------------------------------------------------------------------------------------------------

namespace {
// There is one bus on each side, so the element must be 0, except for kParameterInfo, where it is
// a parameter's id.
Status checkPlace(uint32_t id, Scope scope, uint32_t element) {
  if (scope > kOutput) return kInvalidScope;
  return element == 0 || id == kParameterInfo ? kOk : kInvalidElement;
}
}  // namespace

Status UnitBase::getPropertyInfo(uint32_t id, Scope scope, uint32_t element, uint32_t* size, bool* writable) {
  if (const Status failure = checkPlace(id, scope, element)) return failure;
  const std::optional<PropertyInfo> info = describe({id, scope, element});
  // A property that is not described reports size 0 and not writable, along with the error.
  if (size) *size = info ? info->size : 0;
  if (writable) *writable = info && info->writable;
  return info ? kOk : kInvalidProperty;
}

Status UnitBase::getProperty(uint32_t id, Scope scope, uint32_t element, void* data, uint32_t* size) {
  if (!size) return kBadArgument;
  const uint32_t room = *size;
  // The size is about to be overwritten, which is why the room was read first. With null data the
  // call is just a question for the size.
  if (const Status failure = getPropertyInfo(id, scope, element, size, nullptr); failure || !data) return failure;
  // read() writes the whole value whatever the host's room, so it goes into a buffer of the
  // described size first. A host with 4 bytes for a double gets its first 4 and a size of 4; one
  // with 16 gets a size of 8.
  std::vector<std::byte> whole(*size);  // a host with less room gets the beginning
  if (const Status failure = read({id, scope, element}, whole.data())) return failure;
  *size = std::min(*size, room);
  std::copy_n(whole.data(), *size, static_cast<std::byte*>(data));
  return kOk;
}

Status UnitBase::setProperty(uint32_t id, Scope scope, uint32_t element, const void* data, uint32_t size) {
  if (const Status failure = checkPlace(id, scope, element)) return failure;
  return data ? write({id, scope, element}, {static_cast<const std::byte*>(data), size}) : kBadArgument;
}

std::optional<UnitBase::PropertyInfo> UnitBase::describe(Address at) const {
  // ownOutput_ is sized from the format and maxFrames, and render() measures against both, so they
  // are locked while the unit is initialized.
  const bool idle = !initialized_;
  switch (at.id) {
    case kSampleRate:
      return {{sizeof(double), idle}};
    case kStreamFormat:
      return {{sizeof(StreamFormat), idle}};
    case kBusCount:
      return {{sizeof(uint32_t)}};
  }
  if (at.scope == kInput && at.id == kMakeConnection) return {{sizeof(Connection), true}};
  if (at.scope == kInput && at.id == kRenderCallback) return {{sizeof(RenderCallback), true}};
  if (at.scope != kGlobal) return {};
  switch (at.id) {
    case kClassInfo:
      return {{sizeof(Dictionary*), true}};
    case kMaxFrames:
      return {{sizeof maxFrames, idle}};
    case kHostCallbacks:
      return {{sizeof hostCallbacks, true}};
    case kPresentPreset:
      return {{sizeof(Preset), true}};
    default:
      return {};
  }
}

Status UnitBase::read(Address at, void* data) {
  switch (at.id) {
    case kClassInfo:
      return answer(data, writeDictionary());
    case kSampleRate:
      return answer(data, formatOf(at.scope).sampleRate);
    case kStreamFormat:
      return answer(data, formatOf(at.scope));
    case kBusCount:
      return answer(data, uint32_t{1});
    case kMaxFrames:
      return answer(data, maxFrames);
    case kHostCallbacks:
      return answer(data, hostCallbacks);
    case kPresentPreset:
      // The name points into presetName and holds until that changes. The number -1 marks a preset
      // that is not from the factory.
      return answer(data, Preset{-1, presetName.c_str()});
    default:
      return kInvalidProperty;
  }
}

Status UnitBase::write(Address at, Value value) {
  // describe() is virtual, so properties of a derived unit are judged here too: writing its
  // latency gives kPropertyNotWritable, not kInvalidProperty.
  const std::optional<PropertyInfo> info = describe(at);
  if (!info) return kInvalidProperty;
  if (!info->writable) return kPropertyNotWritable;
  // Copies the bytes into a typed value and runs the action only if the size matches. The first
  // argument mainly supplies the type.
  const auto with = [value]<class T>(T taken, auto use) -> Status {
    const Status failure = take(value, taken);
    return failure ? failure : use(taken);
  };
  switch (at.id) {
    case kClassInfo:
      return with(static_cast<const Dictionary*>(nullptr), [this](const Dictionary* d) { return readDictionary(d); });
    case kSampleRate:
      return with(0.0, [&](double rate) {
        // The rate is changed in a copy of the whole format, so that it passes the same checks and
        // a bad one leaves the old format in place.
        StreamFormat format = formatOf(at.scope);
        format.sampleRate = rate;
        return setFormat(at.scope, format);
      });
    case kStreamFormat:
      return with(StreamFormat{}, [&](const StreamFormat& format) { return setFormat(at.scope, format); });
    case kMaxFrames:
      return with(0u, [this](uint32_t frames) {
        // 1048576 frames. Together with the limit on channels this bounds what initialize()
        // allocates.
        constexpr uint32_t kMost = 1 << 20;
        if (frames == 0 || frames > kMost) return kInvalidPropertyValue;
        maxFrames = frames;
        return kOk;
      });
    case kMakeConnection:
      return with(Connection{}, [this](const Connection& connection) { return connect(connection); });
    case kRenderCallback:
      // Callback and connection share input_, so the later one wins. A callback is asked for bus
      // 0, whatever bus an earlier connection named.
      sourceBus_ = 0;
      return take(value, input_);
    case kHostCallbacks:
      return take(value, hostCallbacks);
    case kPresentPreset:
      return with(Preset{}, [this](Preset preset) {
        if (preset.number >= 0 || !preset.name) return kInvalidPropertyValue;  // it has none from the factory
        presetName = std::string(preset.name);
        return kOk;
      });
    default:
      return kInvalidProperty;
  }
}

// Accepts only linear PCM in 32-bit floats, one buffer per channel, and stores nothing unless
// every check passes. The limit of kRoom channels is what keeps the channel arrays in render()
// within bounds. Any scope but the input's sets the output format.
Status UnitBase::setFormat(Scope scope, const StreamFormat& format) {
  const bool floats = format.formatId == StreamFormat::kLinearPcm && format.flags == StreamFormat::kFloatsByChannel &&
                      format.bitsPerChannel == 8 * sizeof(float);
  const bool hasRate = std::isfinite(format.sampleRate) && format.sampleRate > 0;
  if (!floats || !hasRate || format.channels < 1 || format.channels > BufferList::kRoom) return kFormatNotSupported;
  formatOf(scope) = format;
  return kOk;
}

Status UnitBase::connect(const Connection& connection) {
  if (connection.bus != 0) return kInvalidElement;
  Interface* source = connection.source;
  // The source is rendered through its own render function, with itself as the user pointer. A
  // null source disconnects: pullInput() then finds no function and gives no input.
  input_ = {source ? reinterpret_cast<Render>(source->lookup(kRender)) : nullptr, source};
  sourceBus_ = connection.sourceBus;
  return kOk;
}

// State ---------------------------------------------------------------------------------------------------------------

const Dictionary* UnitBase::writeDictionary() {
  // The order matters: the entries point at the keys and bytes in savedBlobs_, and saved_ points
  // at the entries. As all three are members, the dictionary stays valid after the call, until the
  // next one rebuilds it.
  savedBlobs_ = saveState();
  savedBlobs_["name"].assign(presetName.begin(), presetName.end());
  savedEntries_ = {{"version", 0},
                   {"type", description_.type},
                   {"subtype", description_.subType},
                   {"manufacturer", description_.manufacturer}};
  for (const auto& [key, bytes] : savedBlobs_) savedEntries_.push_back({key.c_str(), 0, bytes.data(), bytes.size()});
  saved_ = {savedEntries_.size(), savedEntries_.data()};
  return &saved_;
}

Status UnitBase::readDictionary(const Dictionary* dictionary) {
  if (!dictionary) return kInvalidPropertyValue;
  Blobs blobs;
  std::map<std::string, int64_t> numbers;
  for (const Dictionary::Entry& entry : std::span(dictionary->entries, dictionary->count)) {
    const auto* bytes = static_cast<const uint8_t*>(entry.data);
    if (!entry.key) continue;
    // An entry with data becomes a blob, one without becomes a number. If a key comes twice, the
    // last of its kind wins.
    bytes ? blobs[entry.key].assign(bytes, bytes + entry.size) : void(numbers[entry.key] = entry.number);
  }
  // A missing number reads as 0, so a dictionary without a version passes as version 0. Nothing of
  // the unit has changed up to this point, so a refused dictionary leaves it as it was.
  if (numbers["version"] != 0 || numbers["subtype"] != description_.subType ||
      numbers["manufacturer"] != description_.manufacturer)
    return kInvalidPropertyValue;
  if (const auto name = blobs.find("name"); name != blobs.end())
    presetName.assign(name->second.begin(), name->second.end());
  // Comes after the name, which a derived unit may read while it restores.
  restoreState(blobs);
  return kOk;
}

// Sound ---------------------------------------------------------------------------------------------------------------

Status UnitBase::render(uint32_t*, const TimeStamp* time, uint32_t bus, uint32_t frames, BufferList* list) {
  // Tested first, since the buffers below exist only after initialize(). A block of 0 frames goes
  // through the same checks and then does nothing.
  if (!initialized_) return kUninitialized;
  if (bus != 0) return kInvalidElement;
  if (!time || !list || list->count != outputFormat.channels) return kBadArgument;
  if (frames == 0) return kOk;
  Channels out{};
  if (const Status failure = findOutputs(frames, *list, out)) return failure;
  Channels in = out;
  // The input starts out in the output buffers, so it can take no more channels than there are
  // outputs: with 4 in and 2 out, 2 are pulled. renderBuffers() must therefore expect an input and
  // an output to be the same memory.
  const std::span<float* const> pulled = pullInput(*time, frames, std::min(inputFormat.channels, list->count), in);
  renderBuffers(*time, frames, {static_cast<const float* const*>(pulled.data()), pulled.size()},
                {out.data(), list->count});
  return kOk;
}

Status UnitBase::findOutputs(uint32_t frames, BufferList& list, Channels& out) {
  const size_t bytes = size_t{frames} * sizeof(float);
  for (uint32_t c = 0; c < list.count; ++c) {
    BufferList::Buffer& buffer = list.buffers[c];
    // A host's buffer must hold the block, 2048 bytes for 512 frames; without one the limit is
    // maxFrames, the length of a channel in ownOutput_.
    if (buffer.data ? buffer.bytes < bytes : frames > maxFrames) return kTooManyFrames;
    // Written back into the host's list, which is how it learns where the sound is. With 1156
    // frames, channel 1 starts at sample 1156.
    if (!buffer.data) buffer.data = &ownOutput_[size_t{c} * maxFrames];
    buffer.bytes = uint32_t(bytes);
    out[c] = static_cast<float*>(buffer.data);
  }
  return kOk;
}

// Into the outputs, which have room for a block of any length, unless the source answers buffers of its own.
std::span<float* const> UnitBase::pullInput(const TimeStamp& time, uint32_t frames, uint32_t count, Channels& in) {
  // With no source the span is empty and renderBuffers() gets no inputs at all.
  if (!input_.render) return {};
  BufferList list{count};
  for (uint32_t c = 0; c < count; ++c) list.buffers[c] = {1, uint32_t(frames * sizeof(float)), in[c]};
  uint32_t flags = 0;
  // A source that fails counts as no input, and the block is rendered all the same.
  if (input_.render(input_.user, &flags, &time, sourceBus_, frames, &list) != kOk) return {};
  // The pointers are read back because the source may have put its own buffers in the list instead
  // of filling these.
  for (uint32_t c = 0; c < count; ++c) in[c] = static_cast<float*>(list.buffers[c].data);
  return {in.data(), count};
}

}  // namespace au

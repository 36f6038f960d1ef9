/*
 * Turns the host's audio unit calls into calls on a PluginInstance, which keeps the stack, takes
 * the MIDI and renders. The first successful initialize() creates it; state and flags that arrive
 * sooner wait in earlyState_ and earlyFlags_. It then lives as long as the unit: cleanup()
 * suspends it, and a later initialize() gives it a new format. instance_ owns it, while published_
 * is how most methods reach it and stays null until it exists. Notes and controllers are queued on
 * it, and renderBuffers() has it process each block and then flushes its MIDI output.
 */
#include "plugins/au/quarlo_synth_au.h"

#include <cmath>
#include <cstring>

#include "platform/midi_bytes.h"
#include "plugins/core/c_text.h"

namespace quarlo_plugin {

using au::Status;
using quarlo_base::print;

namespace {
constexpr const char* kStackKey = "Quarlo_Stack";
constexpr size_t kStatePadding = 1;
constexpr double kTailSeconds = 3000;  // a stack may play on without any input
constexpr int16_t kNumChannels = 2;
}  // namespace

// Life ----------------------------------------------------------------------------------------------------------------

QuarloSynthAU::QuarloSynthAU(const AuProduct& product)
    : UnitBase(product.description), product_(product), logs_(platform::Settings().number("LogLevel") != 0) {
  info("@@@ QuarloSynthAU CTOR, this: %p\n", static_cast<void*>(this));
}

// The editor was opened on *instance_, so it has to go first. close() is given midiOut_, so the
// flush comes after it. A unit that never got an instance has nothing to close.
QuarloSynthAU::~QuarloSynthAU() {
  editor_.reset();
  if (!instance_) return;
  print("QuarloSynthAU, SHUTDOWN at ");
  quarlo_base::printTime();
  instance_->close(midiOut_);
  midiOut_.flush();
}

// A message over 511 characters is cut, since vsnprintf keeps the last byte for the terminator.
// The log level is read once, at construction, so a later change reaches new units only.
void QuarloSynthAU::info(const char* format, ...) const {
  if (!logs_) return;
  char text[512];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  print("[AU%s] %s", instance() ? std::to_string(instance()->getEngineEid().domain).c_str() : " ", text);
}

Status QuarloSynthAU::initialize() {
  if (runs_) {
    print("ERR: invalid state on initialize!\n");
    return au::kOk;
  }
  const AudioFormat format{outputFormat.sampleRate, maxFrames};
  // One output channel is refused, two or more pass. The input's channel count is logged but is no
  // ground for refusal.
  if (outputFormat.channels < kNumChannels || !format.isPossible()) {
    print("QZRAU : I/O format not supported, num in: %u  out: %u\n", inputFormat.channels, outputFormat.channels);
    return au::kFormatNotSupported;
  }
  // An instance left from an earlier initialize() is reused, so its stack outlasts a change of
  // format. After a failure runs_ stays false and the host may try again. UnitBase::initialize()
  // comes last because it opens the way for render(), which needs the instance.
  runs_ = instance_ ? reinitialize(format) : bootstrap(format);
  return runs_ ? UnitBase::initialize() : au::kFailedInitialization;
}

bool QuarloSynthAU::bootstrap(AudioFormat format) {
  instance_ = PluginInstance::create(product_.build, format);
  if (!instance_) return false;
  instance_->setFlags(earlyFlags_ & ~kPluginHasModel);  // that is yet to be seen
  // The release pairs with the acquire in instance(): a thread that sees the pointer also sees the
  // instance with its flags set. State is loaded only afterwards, so other threads may meet an
  // instance that has no stack yet.
  published_.store(instance_.get(), std::memory_order_release);
  // The exchange empties earlyState_, so the bytes are loaded once. The temporary it returns lives
  // until the call ends, which keeps the span valid.
  if (!earlyState_.empty()) loadGroupFromData(std::exchange(earlyState_, {}));
  return true;
}

bool QuarloSynthAU::reinitialize(AudioFormat format) {
  info("***QuarloSynthAU : REINITIALIZE, sample rate: %f buffer size: %u\n", format.sampleRate, format.maxFrames);
  return instance_->setFormat(format);
}

Status QuarloSynthAU::cleanup() {
  // The base goes first, so that render() is already refused when the instance is suspended. runs_
  // is true only while there is an instance, hence the bare dereference below; a cleanup too many
  // is logged and still answers kOk.
  UnitBase::cleanup();
  std::exchange(runs_, false) ? instance_->suspend() : print("ERR: invalid state on uninitialize!\n");
  return au::kOk;
}

// Properties ----------------------------------------------------------------------------------------------------------

std::optional<au::UnitBase::PropertyInfo> QuarloSynthAU::describe(Address at) const {
  // The element is a parameter's id here, and any is described. getParameterInfo() turns away
  // those that do not exist.
  if (at.id == au::kParameterInfo) return {{sizeof(au::ParameterInfo)}};
  if (at.id == au::kParameterList) {
    // The count is kept for getParameterList(), which must fill exactly the room sized here.
    // Outside the global scope, or with no instance, the list is empty rather than an error.
    numParamsDescribed_ = at.scope == au::kGlobal && instance() ? instance()->getStack().getNumParams() : 0;
    return {{uint32_t(numParamsDescribed_ * sizeof(uint32_t))}};
  }
  if (at.scope != au::kGlobal) return UnitBase::describe(at);
  switch (at.id) {
    case au::kLatency:
    case au::kTailTime:
      return {{sizeof(double)}};
    case au::kSupportedNumChannels:
      return {{sizeof(au::ChannelInfo)}};
    case au::kCocoaUi:
      return {{sizeof(au::ViewInfo)}};
    case kPluginFlags:
      return {{sizeof(uint32_t), true}};
    case au::kMidiOutputCallbackInfo:
    case kPluginUiDomain:
    case kPluginEngine:
    case kPluginGroupEid:
    case kPluginAudioUnitHandle:
    case kPluginController:
    case kPluginGroupOutEid:
    case kPluginGroupInEid:
      // These properties all travel as 8 bytes, be they pointers or ids, so one size serves the
      // whole group.
      static_assert(sizeof(entityId) == sizeof(uint64_t) && sizeof(void*) == sizeof(uint64_t));
      return {{sizeof(uint64_t)}};
    default:
      return UnitBase::describe(at);
  }
}

Status QuarloSynthAU::read(Address at, void* data) {
  switch (at.id) {
    case au::kParameterList:
      return getParameterList(data);
    case au::kParameterInfo:
      return getParameterInfo(at, data);
    case au::kLatency:
      return answer(data, 0.0);
    case au::kTailTime:
      return answer(data, kTailSeconds);
    case au::kSupportedNumChannels:
      return answer(data, au::ChannelInfo{kNumChannels, kNumChannels});
    case au::kCocoaUi:
      return answer(data, product_.view);
    case au::kMidiOutputCallbackInfo: {
      const std::string* own = instance() ? instance()->getOwnMidiSourceName() : nullptr;
      // The host receives a pointer to this array, so it is a member and outlives the call. Only
      // the first entry is ever set; the second stays null.
      midiOutputNames_[0] = own ? own->c_str() : "Kaleidorum AU";
      return answer(data, midiOutputNames_.data());
    }
    case kPluginFlags:
      return answer(data, instance() ? instance()->getFlags() : earlyFlags_);
    case kPluginController:
      return answer(data, createPluginCtlrWithTopView());
    case kPluginAudioUnitHandle:
      return answer(data, audioUnitHandle_);
    case kPluginUiDomain:
    case kPluginEngine:
    case kPluginGroupEid:
    case kPluginGroupOutEid:
    case kPluginGroupInEid:
      // Before the first initialize() the host reads 0. An id added to this group must be one that
      // getPluginProperty() answers, as the result is dereferenced at once.
      return answer(data, instance() ? *instance()->getPluginProperty(at.id) : uint64_t{0});
    default:
      return UnitBase::read(at, data);
  }
}

Status QuarloSynthAU::write(Address at, Value value) {
  // This only logs. The write goes on to UnitBase, which describes the bus count as read-only and
  // answers kPropertyNotWritable.
  if (at.id == au::kBusCount) {
    uint32_t count = 0;
    take(value, count);
    info("QZRAU : set bus count, scope: %u count: %u\n", at.scope, count);
  }
  if (at.scope != au::kGlobal) return UnitBase::write(at, value);
  switch (at.id) {
    case au::kMidiOutputCallback:
      return take(value, midiOut_.callback);
    case kPluginAudioUnitHandle:
      return take(value, audioUnitHandle_);
    case kPluginTopView:
      // The editor sits in the old view, so it closes before the new one is taken. The next
      // request for the controller opens another.
      editor_.reset();
      return take(value, topView_);
    case kPluginFlags: {
      // A value of the wrong size changes nothing. With an instance the flags are passed on at
      // once; without one bootstrap() does it later.
      const Status failure = take(value, earlyFlags_);
      if (!failure && instance()) instance()->setFlags(earlyFlags_);
      return failure;
    }
    default:
      return UnitBase::write(at, value);
  }
}

// Reading a property leads here, so the first read opens the editor and later ones return the same
// controller. While the view or the instance is missing the answer is null, and the next read
// tries again.
void* QuarloSynthAU::createPluginCtlrWithTopView() {
  if (!editor_ && instance_ && topView_) {
    info("%s::createPluginCtlrWithTopView: %p\n", product_.build.name, reinterpret_cast<void*>(topView_));
    editor_ = openEditor(*instance_, {topView_});
  }
  return editor_ ? editor_->controller() : nullptr;
}

// Parameters ----------------------------------------------------------------------------------------------------------

Status QuarloSynthAU::getParameterList(void* data) {
  if (!instance() || !instance()->getStack().hasStack()) info("QuarloSynthAU.GetParameterList, no group yet!\n");
  // Ids run from 1 without gaps: three parameters fill the 12 described bytes with 1, 2, 3. The
  // count is not asked for again, as it may have grown past the room.
  for (uint32_t id = 1; id <= numParamsDescribed_; ++id) answer(static_cast<uint32_t*>(data) + id - 1, id);
  return au::kOk;
}

Status QuarloSynthAU::getParameterInfo(Address at, void* data) {
  using Info = au::ParameterInfo;
  const auto param =
      at.scope == au::kGlobal && instance() ? instance()->getStack().getParamInfo(at.element) : std::nullopt;
  if (!param) return au::kInvalidParameter;
  // strdup() gives the host a copy of its own, which kReleaseName tells it to release. The copy in
  // info.name further down is bounded by that array.
  Info info{.wholeName = strdup(param->name.data()),
            .min = param->min,
            .max = param->max,
            .initial = param->initial,
            .flags = Info::kReadable | Info::kWritable | Info::kHasName | Info::kReleaseName};
  copyText(param->name.data(), info.name);
  return answer(data, info);
}

Status QuarloSynthAU::getParameter(uint32_t id, au::Scope scope, uint32_t, float* value) {
  const auto shown = scope == au::kGlobal && instance() ? instance()->getStack().getParam(id) : std::nullopt;
  if (!shown) return au::kInvalidParameter;
  return value ? answer(value, *shown) : au::kBadArgument;
}

// The unnamed last argument is the frame. It is not used, so a change takes no offset within the
// block.
Status QuarloSynthAU::setParameter(uint32_t id, au::Scope scope, uint32_t, float value, uint32_t) {
  const bool isSet = scope == au::kGlobal && instance() && instance()->getStack().setParam(id, value);
  return isSet ? au::kOk : au::kInvalidParameter;
}

// State ---------------------------------------------------------------------------------------------------------------

au::UnitBase::Blobs QuarloSynthAU::saveState() {
  // With no instance yet, the waiting state is saved again, so a host that restores and saves
  // without initializing gets the same bytes back.
  std::vector<uint8_t> bytes = instance_ ? instance_->getState(kStatePadding) : earlyState_;
  // An empty state writes no key at all. Restoring such a dictionary then leaves the current stack
  // as it is.
  return bytes.empty() ? Blobs() : Blobs{{kStackKey, std::move(bytes)}};
}

// UnitBase sets presetName before it calls this, and loadGroupFromData() relies on that. State
// that comes early is copied, and kPluginHasModel is set so that a host reading the flags already
// sees it; bootstrap() masks the bit out again.
void QuarloSynthAU::restoreState(const Blobs& blobs) {
  const auto stack = blobs.find(kStackKey);
  if (stack == blobs.end()) return info("QuarloSynthAU::RestoreState, No Quarlo_Stack Key!\n");
  if (instance_) return loadGroupFromData(stack->second);
  info("QuarloSynthAU, restore state, not initialized!\n");
  earlyState_ = stack->second;
  earlyFlags_ |= kPluginHasModel;
}

// The stack takes the name that the musician gave the preset, if any.
void QuarloSynthAU::loadGroupFromData(std::span<const uint8_t> bytes) {
  info("QuarloSynthAU.loadGroupFromData2\n");
  char name[128];
  copyText(presetName, name);
  // An empty name or "Untitled" counts as none, and setState() gets nullopt. Others are cut to fit
  // the local buffer, which outlives the call.
  const bool isNamed = !presetName.empty() && presetName != kNoPresetName;
  instance_->setState(bytes, isNamed ? std::optional<std::string_view>(name) : std::nullopt);
}

// Playing -------------------------------------------------------------------------------------------------------------

Status QuarloSynthAU::queue(const HostMidi& message) {
  // Messages that come before there is an instance are dropped, and the host still gets kOk.
  if (PluginInstance* playing = instance()) playing->queueMidi(message);
  return au::kOk;
}

Status QuarloSynthAU::midiEvent(uint32_t status, uint32_t data1, uint32_t data2, uint32_t frame) {
  constexpr uint32_t kIgnoredControllers[] = {midi::kAllSoundOff, midi::kResetControllers, midi::kAllNotesOff};
  // Splits the kind from the channel: 0x93 gives kind 0x90, a note on, while the queued status
  // keeps channel bits 3. A status above 255 ends up at or beyond kSystem and is ignored, so the
  // cast to a byte below loses nothing.
  const uint32_t kind = status & ~uint32_t{midi::kChannelBits};
  if (kind < midi::kNoteOff || kind >= midi::kSystem || kind == midi::kKeyPressure) return au::kOk;
  if (kind == midi::kController && std::ranges::count(kIgnoredControllers, data1)) return au::kOk;
  // Release velocity is dropped, as in stopNote().
  if (kind == midi::kNoteOff) data2 = 0;
  // A program change goes to frame 0 wherever in the block the host put it; other messages keep
  // their frame.
  return queue({kind == midi::kProgram ? 0 : frame,
                {uint8_t(status), uint8_t(data1 & midi::kDataBits), uint8_t(data2 & midi::kDataBits)}});
}

// A note is known by its key.
Status QuarloSynthAU::startNote(uint32_t, uint32_t group, uint32_t* note, uint32_t frame,
                                const au::NoteParams* params) {
  // A NaN fails both comparisons and is refused too. This keeps the casts to uint8_t in range and
  // the key within detunes_.
  const auto isData = [](float value) { return value >= 0 && value < midi::kDataValues; };
  if (!params || !isData(params->pitch) || !isData(params->velocity)) return au::kBadArgument;
  const auto key = uint8_t(params->pitch);
  if (note) *note = key;
  // Pitch 60.25 becomes key 60 with a detune of 0.25, kept by channel and key for stopNote().
  // Group 17 lands on channel 1. Starting the same key again on a channel replaces its detune.
  const float detune = detunes_[group & midi::kChannelBits][key] = params->pitch - key;
  return queue(
      {frame, {uint8_t(midi::kNoteOn | (group & midi::kChannelBits)), key, uint8_t(params->velocity)}, detune});
}

Status QuarloSynthAU::stopNote(uint32_t group, uint32_t note, uint32_t frame) {
  // Checked before the note is used as an index. A key that was never started has a detune of 0.
  if (note > midi::kHighestNote) return au::kBadArgument;
  return queue({frame,
                {uint8_t(midi::kNoteOff | (group & midi::kChannelBits)), uint8_t(note), 0},
                detunes_[group & midi::kChannelBits][note]});
}

HostPosition QuarloSynthAU::askHost() const {
  const au::HostCallbacks& host = hostCallbacks;
  HostPosition position;
  double beat = 0, tempo = 0, other = 0;
  // This assigns the whole position and so has to come before the bar length and the playing flag,
  // or it would reset them. A callback that is null or fails leaves the defaults of its part.
  if (host.beatAndTempo && host.beatAndTempo(host.user, &beat, &tempo) == au::kOk) position = {beat, tempo};
  float upper = 0;
  uint32_t whole = 0;
  // Only the upper figure of the time signature is kept, so 7/8 gives 7. The answers not needed
  // share variables.
  if (host.musicalTimeLocation && host.musicalTimeLocation(host.user, &whole, &upper, &whole, &other) == au::kOk)
    position.beatsPerBar = upper;
  bool playing = false, flag = false;
  if (host.transportState && host.transportState(host.user, &playing, &flag, &other, &flag, &other, &other) == au::kOk)
    position.playing = playing;
  return position;
}

// render() calls this only once initialize() has succeeded, so instance() is not null here.
// midiOut_ gets the block's time before process() can write to it, and is flushed once the block
// is done.
void QuarloSynthAU::renderBuffers(const au::TimeStamp& time, uint32_t frames, std::span<const float* const> in,
                                  std::span<float* const> out) {
  HostBlock block{frames, in, out, askHost()};
  if (time.flags & au::TimeStamp::kHasHostTime) block.hostNs = time.hostTime;
  midiOut_.time = time;
  instance()->process(block, midiOut_);
  midiOut_.flush();
}

}  // namespace quarlo_plugin

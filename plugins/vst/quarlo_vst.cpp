/*
 * Puts a PluginInstance behind the C interface of VST 2. The host gets a table of function
 * pointers, and its calls pass through call to dispatch, and on to dispatchWithPointer where they
 * need an address. Sound takes its own path through processReplacing, which reads the host's time,
 * lets the instance fill the buffers and then ends the block of MIDI output. Rate and block size
 * are only collected until resume applies them. Whatever the host is given a pointer to is kept in
 * a member, since the host reads it after the call has returned.
 */
#include "plugins/vst/quarlo_vst.h"

#include <cstring>

#include "model/runtime/events/midi_event.h"
#include "platform/midi_bytes.h"
#include "plugins/core/c_text.h"

namespace quarlo_plugin {

using quarlo_base::print;

namespace {
constexpr int32_t kNumChannels = 2, kSynthCategory = 2;
constexpr int32_t kVendorVersion = 1054, kInterfaceVersion = 2400;
constexpr size_t kChunkPadding = 4096;
constexpr std::chrono::seconds kBetweenEditNotices{1};  // a host may fetch the whole state after each

intptr_t answerText(std::string_view text, void* field, size_t room) {
  copyText(text, {static_cast<char*>(field), room});
  return 1;
}

// The answer is 1 for an ability in the list and -1 for a clear no. The one question about the
// view has a value of its own, which fits a 64-bit intptr_t without turning negative.
intptr_t canDo(std::string_view what) {
  constexpr std::string_view kAble[] = {"receiveVstEvents", "receiveVstMidiEvent", "sendVstEvents",
                                        "sendVstMidiEvent", "midiProgramNames",    "receiveVstTimeInfo"};
  constexpr intptr_t kViewAgreed = 0xbeef0000;
  if (what == "hasCockosViewAsConfig") return kViewAgreed;
  return std::ranges::count(kAble, what) ? 1 : -1;
}

bool getOutputProperties(int32_t index, vst::Pin& pin) {
  // Index 0 gives "Vstx 1" and index 1 gives "Vstx 2"; any other leaves the pin untouched and
  // answers 0.
  if (index < 0 || index >= kNumChannels) return false;
  pin.flags = vst::Pin::kActive | vst::Pin::kStereo;  // no more than asked for: some hosts have less room than a Pin
  copyText("Vstx " + std::to_string(index + 1), pin.label);
  return true;
}

// The host's has no more speakers than it counts. False: we have no room for them.
bool copyArrangement(const vst::Arrangement& from, vst::Arrangement& to) {
  // A host may hand back the very arrangement it got from kGetArrangement. Clearing the target
  // first would then wipe the source.
  if (&from == &to) return true;
  to = {};
  // The count is checked before anything is copied, as it decides how far both arrays are walked.
  // On false the target is left at its defaults.
  if (from.channels < 0 || from.channels > vst::Arrangement::kRoom) return false;
  to.type = from.type;
  to.channels = from.channels;
  std::copy_n(from.speakers, from.channels, to.speakers);
  return true;
}
}  // namespace

// Life ----------------------------------------------------------------------------------------------------------------

vst::Plug* QuarloVST::createEffectInstance(vst::Call host) {
  const PluginLog log;
  print("K4Vst: create instance\n");
  std::shared_ptr<PluginInstance> instance = PluginInstance::create(kVstBuild, {});
  // The host gets the address of a member, so the object around it must stay where it is until
  // kClose deletes it. Without an instance the host gets null.
  return instance ? &(new QuarloVST(host, std::move(instance)))->plug_ : nullptr;
}

QuarloVST::QuarloVST(vst::Call host, std::shared_ptr<PluginInstance> instance)
    : host_(host), instance_(std::move(instance)) {
  using vst::Plug;
  print("K3 VST : ctor\n");
  // Fields not named here are zero, so the host sees no parameters and no delay. The calls for
  // parameters and for adding output are still filled with stubs, so that a host that uses them
  // meets no null pointer.
  plug_ = {.magic = Plug::kMagic,
           .call = call,
           .add = [](Plug*, float**, float**, int32_t) {},
           .setParam = [](Plug*, int32_t, float) {},
           .param = [](Plug*, int32_t) { return 0.f; },
           .programs = 1,
           .inputs = kNumChannels,
           .outputs = kNumChannels,
           .flags = Plug::kHasEditor | Plug::kReplaces | Plug::kProgramsAreChunks | Plug::kIsSynth,
           .ratio = 1,
           .object = this,
           .id = int32_t(quarlo_base::typeCode("QrK3")),
           .version = 1,
           .render = [](Plug* plug, float** in, float** out, int32_t n) { of(plug).processReplacing(in, out, n); }};
}

QuarloVST::~QuarloVST() {
  print("Quarlo VSTi, SHUTDOWN at ");
  quarlo_base::printTime();
  // The order matters: the editor was opened on the instance and goes first, then the instance
  // closes with midiOut_ still there to write to, and what it wrote is flushed before the instance
  // is let go.
  closeEditor();
  instance_->close(midiOut_);
  midiOut_.flush();
  instance_ = nullptr;
  print("@@@ QuarloVSTi, SHUTDOWN DONE\n");
}

// The host's calls ----------------------------------------------------------------------------------------------------

intptr_t QuarloVST::call(vst::Plug* plug, int32_t op, int32_t index, intptr_t value, void* ptr, float opt) noexcept {
  // An exception must not leave through the host's C call, and out of a noexcept function it would
  // end the whole process. The host gets 0 instead.
  try {
    return of(plug).dispatch(op, index, value, ptr, opt);
  } catch (const std::exception& failure) {
    print("ERR: QuarloVST, call %d: %s\n", op, failure.what());
    return 0;
  }
}

intptr_t QuarloVST::dispatch(int32_t op, int32_t index, intptr_t value, void* ptr, float opt) {
  switch (op) {
    case vst::kClose:
      // No member may be touched after this, so the answer is a constant.
      delete this;
      return 1;
    case vst::kSetSampleRate:
      // Rate and block size come in separate calls, so each proposal keeps the other half of
      // nextFormat_.
      proposeFormat({opt, nextFormat_.maxFrames});
      return 0;
    case vst::kSetBlockSize:
      // The host's value is wider than the field: a negative one becomes 0, and a huge one stops
      // at INT32_MAX.
      proposeFormat({nextFormat_.sampleRate, unsigned(std::clamp<intptr_t>(value, 0, INT32_MAX))});
      return 0;
    case vst::kSwitchOnOrOff:
      value ? resume() : instance_->suspend();
      return 0;
    case vst::kOpenEditor:
      return openEditorIn(reinterpret_cast<uintptr_t>(ptr));
    case vst::kCloseEditor:
      closeEditor();
      // Edits are told at once on closing, because the idle calls that would otherwise do it may
      // end with the editor.
      tellHostOfEdits();
      return 0;
    case vst::kEditorIdle:
      if (editor_) editor_->idle();
      // Idle calls come often, so more than a second must have passed since the last notice.
      if (std::chrono::steady_clock::now() - toldOfEdits_ > kBetweenEditNotices) tellHostOfEdits();
      return 0;
    case vst::kGetCategory:
      return kSynthCategory;
    case vst::kGetVendorVersion:
      return kVendorVersion;
    case vst::kGetInterfaceVersion:
      return kInterfaceVersion;
    case vst::kGetNumMidiInputChannels:
    case vst::kGetNumMidiOutputChannels:
      return midi::kChannels;
    default:
      return ptr ? dispatchWithPointer(op, index, value, ptr) : 0;
  }
}

// Expects ptr to be non-null, which dispatch has checked. The cases that also use value as an
// address check that themselves.
intptr_t QuarloVST::dispatchWithPointer(int32_t op, int32_t index, intptr_t value, void* ptr) {
  switch (op) {
    case vst::kProcessEvents:
      processEvents(*static_cast<const vst::Events*>(ptr));
      return 1;
    case vst::kGetChunk:
      return getChunk(static_cast<void**>(ptr));
    case vst::kSetChunk:
      // The sign is tested before the conversion, as a negative size would turn into an enormous
      // size_t.
      return value > 0 && instance_->setState({static_cast<const uint8_t*>(ptr), size_t(value)});
    case vst::kSetProgramName:
      setProgramName(static_cast<const char*>(ptr));
      return 0;
    case vst::kGetProgramName:
    case vst::kGetProgramNameIndexed:
      // There is one program, so both questions get the same name and the index is not looked at.
      return answerText(getProgramName(), ptr, vst::kProgramNameRoom);
    case vst::kGetEditorRect: {
      // An open editor knows its size best; without one, the last remembered size is told. A size
      // of 900 by 600 gives bottom 600 and right 900, with top and left at 0.
      const EditorSize size = editor_ ? editor_->size() : editorSize_.load();
      editorRect_ = {0, 0, int16_t(size.height), int16_t(size.width)};
      *static_cast<vst::Rect**>(ptr) = &editorRect_;
      return 1;
    }
    case vst::kGetOutputPin:
      return getOutputProperties(index, *static_cast<vst::Pin*>(ptr));
    case vst::kSetArrangement:
      // Here value is the address of the input arrangement, and a 0 is refused before it is
      // followed.
      return value && setSpeakerArrangement(*reinterpret_cast<const vst::Arrangement*>(value),
                                            *static_cast<const vst::Arrangement*>(ptr));
    case vst::kGetArrangement:
      if (!value) return 0;
      *reinterpret_cast<vst::Arrangement**>(value) = &inputArrangement_;
      *static_cast<vst::Arrangement**>(ptr) = &outputArrangement_;
      return 1;
    case vst::kGetEffectName:
      return answerText("Kaleidorum4", ptr, vst::kEffectNameRoom);
    case vst::kGetVendor:
      return answerText("Quarlo", ptr, vst::kLongNameRoom);
    case vst::kGetProduct:
      return answerText("Kaleidorum VST", ptr, vst::kLongNameRoom);
    case vst::kCanDo:
      return canDo(static_cast<const char*>(ptr));
    default:
      return 0;
  }
}

// The output must have as many channels as the input that was kept. With 2 in and 6 out, both are
// kept as 2 and the answer is false, so the host can ask with kGetArrangement what holds instead.
bool QuarloVST::setSpeakerArrangement(const vst::Arrangement& input, const vst::Arrangement& output) {
  const bool fits = copyArrangement(input, inputArrangement_);
  const bool alike = output.channels == inputArrangement_.channels;
  copyArrangement(alike ? output : inputArrangement_, outputArrangement_);
  return fits && alike;
}

// Playing -------------------------------------------------------------------------------------------------------------

void QuarloVST::proposeFormat(AudioFormat format) {
  // An impossible format is dropped without a word, and the last possible one stays.
  if (format.isPossible()) nextFormat_ = format;
}

// A format proposed while playing has no effect before this. The rate is copied into an atomic of
// its own, which processReplacing reads for each block.
void QuarloVST::resume() {
  midiOut_.restartSilence();
  instance_->setFormat(nextFormat_);
  sampleRate_ = nextFormat_.sampleRate;
}

void QuarloVST::processEvents(const vst::Events& events) {
  // The cast to a plain pointer lets the span follow the host's count, which may be more than the
  // kRoom of our own type. A negative count gives an empty span.
  for (const vst::Midi* midi :
       std::span(static_cast<vst::Midi* const*>(events.event), size_t(std::max(0, events.count)))) {
    // The type is tested before the data bytes are read, since other events hold something else
    // there. A negative frame is then moved to the start of the block.
    if (!midi || midi->type != vst::Midi::kType || !quarlo_event::MidiEvent::isReadableEvent(midi->data[0])) continue;
    instance_->queueMidi({unsigned(std::max(0, midi->frame)), {midi->data[0], midi->data[1], midi->data[2]}});
  }
}

void QuarloVST::readHostTime(HostBlock& block) {
  using vst::Time;
  constexpr intptr_t kWanted = Time::kHasNanos | Time::kHasQuarters | Time::kHasTempo | Time::kHasSignature;
  // The host may answer null, and then the block counts as not playing and the rest keeps its
  // defaults. Otherwise a field is read only if its flag says that it holds something.
  const auto* time = reinterpret_cast<const Time*>(host_(&plug_, vst::kHostTime, 0, kWanted, nullptr, 0));
  const auto has = [time](Time::Flag flag) { return time && time->flags & flag; };
  block.position.playing = has(Time::kPlaying);
  if (has(Time::kHasQuarters)) block.position.beat = time->quarters;
  if (has(Time::kHasTempo)) block.position.tempo = time->tempo;
  // Only the upper number is used, so 6/8 gives 6 beats per bar.
  if (has(Time::kHasSignature)) block.position.beatsPerBar = time->upper;
  // The range is checked because turning a double that doesn't fit into an integer is undefined.
  if (has(Time::kHasNanos) && time->nanos > 0 && time->nanos < double(INT64_MAX)) block.hostNs = uint64_t(time->nanos);
}

void QuarloVST::processReplacing(float** in, float** out, int32_t frames) noexcept {
  if (frames <= 0) return;
  // A missing buffer list becomes an empty span, so the instance sees no channels instead of a
  // null pointer.
  HostBlock block{unsigned(frames), {in, size_t(in ? kNumChannels : 0)}, {out, size_t(out ? kNumChannels : 0)}};
  readHostTime(block);
  instance_->process(block, midiOut_);
  // Comes after process, which has put the block's events into midiOut_. It is told the length of
  // the block in seconds: 480 frames at 48000 are 0.01.
  midiOut_.endBlock(frames / sampleRate_.load(std::memory_order_relaxed));
}

// State ---------------------------------------------------------------------------------------------------------------

intptr_t QuarloVST::getChunk(void** data) {
  // The member keeps the bytes alive after the return, until the next request replaces them. An
  // empty state gives a null pointer and size 0.
  chunk_ = instance_->getState(kChunkPadding);
  *data = chunk_.empty() ? nullptr : chunk_.data();
  return intptr_t(chunk_.size());
}

// Only while the host's own thread calls us: it may answer at once by asking for the state.
void QuarloVST::tellHostOfEdits() {
  if (!instance_->getStack().takeEdited()) return;
  // The time is noted before the host is called, so an idle call from within that call already
  // finds it fresh.
  toldOfEdits_ = std::chrono::steady_clock::now();
  host_(&plug_, vst::kHostStateChanged, 0, 0, nullptr, 0);
}

void QuarloVST::setProgramName(std::string_view name) {
  char kept[vst::kProgramNameRoom];
  copyText(name, kept);
  // A host gives back what it was told, which may be the beginning of a longer name.
  char shown[vst::kProgramNameRoom];
  copyText(getProgramName(), shown);
  // If the stack's name is longer than the room, the host knows only its beginning. When that
  // comes back it equals shown, and returning here keeps the full name from being cut.
  if (name == shown) return;
  programName_ = kept;
  // The stack takes the name in full, while programName_ holds what fits the host's field. Without
  // a stack only the latter changes.
  if (instance_->getStack().hasStack()) instance_->getStack().rename(name);
}

// The editor ----------------------------------------------------------------------------------------------------------

bool QuarloVST::openEditorIn(uintptr_t window) {
  // Closing an earlier editor first also stores its size, which the new one then opens with. The
  // callback holds this object, so the editor must not outlive it; the destructor sees to that.
  closeEditor();
  editor_ = openEditor(*instance_, {window, editorSize_, [this](EditorSize size) { return resizeEditor(size); }});
  return editor_ != nullptr;
}

void QuarloVST::closeEditor() {
  if (editor_) editorSize_ = editor_->size();  // the user may have pulled at the host's window
  editor_.reset();
}

// The host may ask for the rectangle before it answers.
bool QuarloVST::resizeEditor(EditorSize size) {
  const EditorSize before = editorSize_.exchange(size);
  const bool granted = host_(&plug_, vst::kHostSizeWindow, size.width, size.height, nullptr, 0);
  // A refused size must not stay behind, or the next opening would use one that the window never
  // had.
  if (!granted) editorSize_ = before;
  return granted;
}

}  // namespace quarlo_plugin

/*
 * Runs a plug-in instance in the test's own process and plays both of its partners. As the host it
 * renders blocks and records the MIDI that comes back; as the editor it sends events from the UI
 * domain and notes the types of those it hears. Both meet in render, which also handles the UI
 * domain's events while the editor is open, so a request is answered by rendering until the reply
 * is in told. stateOfStackWith uses all this to build a stack and return its saved state.
 */
#pragma once
#include <stdexcept>

#include "hosts/played_midi.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/modules/audio/sine_osc.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/group_out.h"
#include "model/remote/event_meta.h"
#include "model/remote/setup_types.h"
#include "model/runtime/events/model_edit.h"
#include "plugins/core/au_engine.h"
#include "plugins/core/plugin_instance.h"
#include "support/within.h"

namespace quarlo_plugin {

// An instance inside the test program, with the test as its host and its editor. It makes the states that the hosts of
// the libraries begin with.
class EditedInstance : private HostMidiOutput {
 public:
  using Group = quarlo_model::Group;
  using StandardModule = quarlo_model::StandardModule;

  explicit EditedInstance(const PluginBuild& build = kVstBuild)
      : instance(PluginInstance::create(build, {48000, 256})) {
    // The handler holds this pointer, so the object must stay where it was built.
    ui().registerEventHandlerProc([this](quarlo_base::Event* event) { told.push_back(event->getEventType()); });
  }
  quarlo_base::Domain& ui() { return instance->getUiDomain(); }
  entityId dispatcher() const { return quarlo_primitive::domainEntity(quarlo_base::kDispatcherDomain); }

  // As the editor.
  std::vector<UserMessage> open() {
    // Has to come before the messages, since the UI domain may be used from here once the editor
    // is open. What the instance had to say until now goes to the caller.
    std::vector<UserMessage> untold = instance->editorWillOpen();
    isOpen_ = true;
    tell(quarlo_event::kKalAuGetModel);
    tell(quarlo_event::kUiOpened);
    return untold;
  }
  void close() {
    // From here on render leaves the UI domain alone, so told no longer grows.
    isOpen_ = false;
    instance->editorDidClose();
  }
  // Builds the event with the UI domain's memory and inside its scope, then sends it to the domain
  // of its target. The answer is not waited for; it arrives during a later render.
  template <class Make>
  void send(Make make) {
    const quarlo_base::DomainScope scope(ui());
    auto* event = make(ui().mm(), ui().getEntityId());
    ui().sendEvent(event, event->getTargetEid().domain);
    ui().finishPass();
  }
  void tell(unsigned type) {
    send([&](auto* mm, entityId from) {
      return quarlo_event::StandardMessage::newStandardMsg(mm, type, from, instance->getEngineEid());
    });
  }
  void askForEmptyStack() {
    send([&](auto* mm, entityId from) {
      // The command goes to the dispatcher and names the engine that is to get the stack.
      return quarlo_event::ModelEditCommand::newCreateKalAuStackCmd(mm, from, dispatcher(), instance->getEngineEid());
    });
  }
  void createStack() {
    open();
    askForEmptyStack();
    waitToBeTold(quarlo_event::kModelUpdateDone);
  }
  void addModule(const char* type) {
    // Otherwise the end of an earlier update would pass for the end of this one.
    told.clear();
    send([&](auto* mm, entityId from) {
      auto* command = quarlo_event::ModelEditCommand::newCreateModuleCmd(
          mm, quarlo_base::String::newFromCString(mm, type), from, dispatcher(), instance->getStackIds().group, 0);
      command->setIndex(-1);
      return command;
    });
    waitToBeTold(quarlo_event::kModelUpdateDone);
  }
  void waitToBeTold(unsigned type) {
    // Each try renders 8 frames, which also handles the editor's events, so the editor must be
    // open. The wait moves frame and position on; a test that counts from zero calls play
    // afterwards.
    const auto wasTold = [&] { return render(8), std::ranges::count(told, type) > 0; };
    if (!within(20, wasTold)) throw std::runtime_error("the editor was not told " + std::to_string(type));
  }
  void edit(const std::function<void(Group&)>& change) {  // as a command would
    quarlo_model::AuEngine& engine = instance->getEngine();
    // Changes the model directly on this thread, without an event, so it takes the engine's mutex
    // and then enters its domain for as long as the change runs.
    const std::lock_guard lock(engine.getMutex());
    const quarlo_base::DomainScope scope(engine);
    change(*engine.getCurrGroup());
  }
  // A connection is written down at both ends, the output naming the input and the input the
  // output, before the source updates its connections. It changes the model, so it belongs inside
  // edit.
  static void wire(StandardModule& from, unsigned output, StandardModule& to, unsigned input) {
    from.addPortRefParam(output, to.getPortByParamId(input)->getPortRef());
    to.addPortRefParam(input, from.getPortByParamId(output)->getPortRef());
    from.updateConnections();
  }

  // The set-up of a keyboard with a knob, for the instances of the next dispatcher.
  static constexpr uint8_t kKnob = 21;
  void storeSetup(const char* device) {
    // Not the knob's 21: this number goes to newControllerSpec, that one to newMidiCcMeta as the
    // controller.
    constexpr unsigned kKeyboardSetup = 21;
    open();  // or the domain is not ours
    const quarlo_base::DomainScope scope(ui());
    quarlo_model::ControllerSpec* spec = quarlo_model::newControllerSpec(ui().mm(), kKeyboardSetup);
    // One string serves as name, identifier and MIDI input name.
    spec->name = spec->uuid = quarlo_base::String::newFromCString(ui().mm(), device);
    spec->setMidiInputName(0, spec->name);
    spec->setEventMeta(1, quarlo_event::MidiEventMeta::newMidiCcMeta(ui().mm(), kKnob, 0));
    quarlo_model::KaleiFileUtils::saveControllerSpecFile(spec);
  }

  // As the host.
  void render(unsigned frames) {
    // At most 256 frames, the length of out; run cuts longer stretches to fit. The instance gets
    // no audio input.
    float* channels[] = {out[0].data(), out[1].data()};
    instance->process({frames, {}, channels, position}, *this);
    // Moves after process, because add places a message by the start of its block: at 10 in a
    // block that begins at 512 gives frame 522.
    frame += frames;
    // At 48 kHz and 120 beats a minute a beat lasts 24000 frames.
    if (*position.playing) *position.beat += frames / 24000.0;
    if (!isOpen_) return;
    const quarlo_base::DomainScope scope(ui());
    ui().handleAllEvents();
    ui().finishPass();
  }
  void run(unsigned frames) {
    for (; frames; frames -= std::min(frames, 256u)) render(std::min(frames, 256u));
  }
  void play(double beat = 0) {
    position = {.beat = beat, .playing = true};
    frame = 0;
    played.clear();
  }

  std::shared_ptr<PluginInstance> instance;
  std::vector<unsigned> told;  // the types of what the editor has heard
  HostPosition position{.beat = 0, .playing = false};
  int64_t frame = 0;
  std::vector<PlayedMidi> played;
  std::array<std::array<float, 256>, 2> out{};

 private:
  void add(unsigned at, std::span<const uint8_t> bytes) override {
    played.push_back({frame + at, {bytes.begin(), bytes.end()}});
  }
  bool isOpen_ = false;
};

// Bits to be combined: kSequence | kTone is 3 and asks for both modules.
enum StackContent : unsigned {
  kSequence = 1,  // a new MonoNote: a middle C on each beat
  kTone = 2,      // a Sine Osc
  kThrough = 4,   // the input's MIDI and audio go to the output
};

inline std::vector<uint8_t> stateOfStackWith(unsigned content, const char* name = "Lead") {
  using namespace quarlo_module;
  platform::Settings().set("EnableExtras", true);  // the Sine Osc is one
  EditedInstance maker;
  maker.createStack();
  // The tone goes in before the sequence, because the wiring below looks for it at index 1 whether
  // or not a sequence follows.
  if (content & kTone) maker.addModule("Qz05_SineOsc");
  if (content & kSequence) maker.addModule("Qz05_MonoNote");
  maker.edit([content](Group& stack) {
    StandardModule &in = *stack.getGroupInModule(), &out = *stack.getGroupOutModule();
    if (content & kTone) EditedInstance::wire(*stack.getModule(1), SineOsc::kAudioOut, out, GroupOut::kAudioIn);
    if (content & kThrough) EditedInstance::wire(in, GroupIn::kMidiOut, out, GroupOut::kMidiIn);
    if (content & kThrough) EditedInstance::wire(in, GroupIn::kAudioOut, out, GroupOut::kAudioIn);
  });
  maker.instance->getStack().rename(name);
  return maker.instance->getState(0);
}

}  // namespace quarlo_plugin

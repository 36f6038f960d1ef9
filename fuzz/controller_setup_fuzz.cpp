// A controller's set-up file: the controller is started, its controls are worked on a project, and it is taken away.
#include "model/media/files/kalei_file_utils.h"
#include "model/remote/controller_spec.h"
#include "model/runtime/events/osc_event.h"
#include "model/runtime/events/remote_events.h"
#include "program.h"
#include "text_damage.h"

using namespace quarlo_model;
using namespace quarlo_event;

namespace {

constexpr int kMostKeys = 256;
constexpr unsigned kRounds = 12, kControlsInRound = 16;

// The message is made in the window's memory, so this belongs inside asWindow(), whose run()
// afterwards gives the dispatcher its passes.
void tell(Program& program, unsigned type, Object* arg, Object* value) {
  Domain& window = program.app.getUi();
  window.sendMessage(
      StandardMessage::newStandardMsg(window.mm(), type, program.ui(), program.dispatcher(), arg, value));
}

// One of those that a controller has pages or knobs for.
void addSomeModule(Program& program, Dice& dice) {
  static constexpr const char* kTypes[] = {"Qz05_MonoNote",    "Qz05_PolyNote",  "Qz05_DrumSeq",   "Qz05_ChordSeq",
                                           "Qz05_MatrixSeq",   "Qz05_GateSeq",   "Qz05_ModSeq",    "Qz05_Keyboard",
                                           "Qz05_LiveSampler", "Qz05_SampleKit", "Qz05_MatrixArp", "Qz05_Lfo"};
  // These types are built in, so a module that does not come is a fault of the program and not of
  // the input.
  if (!program.addModule(dice.oneOf(kTypes))) std::abort();
}

// A control that the set-up lists, else any: grids have no list.
void work(Program& program, const EventMeta* control, uint8_t channel, Dice& dice) {
  if (const auto* osc = dynamic_cast<const OscEventMeta*>(control); osc && osc->oscAddress) {
    // 1 stands there three times so that presses are frequent; the others include values out of
    // range and one that is no number.
    static constexpr float kValues[] = {0, 1, 1, 1, 0.5f, -1, 100, 1e30f, NAN};
    return tell(program, kOscEventReceived, nullptr,
                OscEvent::newOscEvent(program.app.getUi().mm(), osc->oscAddress, dice.oneOf(kValues)));
  }
  const auto* midi = dynamic_cast<const MidiEventMeta*>(control);
  // The upper half says control change (0xB0) or note on (0x90), the lower half is the channel,
  // which must be below 16: a control change on channel 2 gives 0xB2.
  const uint8_t status = ((midi ? midi->eventType == kControlChange : dice.oneIn(3)) ? 0xB0 : 0x90) | channel;
  const auto number = uint8_t(midi ? midi->number & 127 : dice.below(128));
  program.receive({status, number, uint8_t(dice.oneIn(4) ? dice.below(128) : 127)});
  if (!dice.oneIn(16)) program.receive({status, number, 0});  // some stay down
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  Program& program = Program::forNextInput();
  if (!program.session()) program.createProject();
  const std::string path = Program::fileWith("setup.qcs", data, size);
  Ref<ControllerSpec> spec;
  program.asWindow([&](Domain& window) {
    spec = KaleiFileUtils::readControllerSpecFile(window.mm(), path);
    // The message gets a clone, since `spec` is still needed here for its controls and its name.
    if (spec) tell(program, kRmUpdateRunningCtlrSpec, nullptr, spec->clone());
  });
  // The project stays open for the next input, which creates one only where there is none.
  if (!spec) return 0;

  Dice dice(data, size);
  addSomeModule(program, dice);
  // The null stands for controls that are not listed. It also keeps the list from being empty,
  // which oneOf() could not bear.
  std::vector<const EventMeta*> controls{nullptr};
  for (int key = 0; key < kMostKeys; ++key)
    if (const EventMeta* control = spec->getEventMeta(key)) controls.push_back(control);
  // The set-up counts channels from 1, and 0 is taken as 1: 0 and 1 give 0, 16 gives 15, 17 gives
  // 0 again.
  const auto channel = uint8_t((std::max(spec->getMidiNavChannel(), 1u) - 1) % 16);
  for (unsigned round = 0; round < kRounds; ++round) {
    program.asWindow([&](Domain&) {
      for (unsigned i = 0; i < kControlsInRound; ++i) work(program, dice.oneOf(controls), channel, dice);
    });
    // One edit after the seventh round, so that five more rounds meet a changed project.
    if (round == kRounds / 2) program.edit(dice);
  }

  // The name is cloned before the spec is let go, and both happen in the window's domain, where
  // the spec was read. The pointers in `controls` must not be used after this.
  program.asWindow([&](Domain&) {
    tell(program, kRmDeleteRemoteCtlr, spec->name->clone(), nullptr);
    spec = nullptr;
  });
  program.closeProject();
  return 0;
}

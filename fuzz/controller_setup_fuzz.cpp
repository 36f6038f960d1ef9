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

void tell(Program& program, unsigned type, Object* arg, Object* value) {
  Domain& window = program.app.getUi();
  window.sendMessage(
      StandardMessage::newStandardMsg(window.mm(), type, program.ui(), program.dispatcher(), arg, value));
}

void pressAndRelease(Program& program, uint8_t status, int number) {
  for (const uint8_t value : {127, 0}) program.receive({status, uint8_t(number & 127), value});
}

void work(Program& program, const EventMeta* control, uint8_t channel) {
  if (const auto* midi = dynamic_cast<const MidiEventMeta*>(control))
    pressAndRelease(program, (midi->eventType == kControlChange ? 0xB0 : 0x90) | channel, midi->number);
  if (const auto* osc = dynamic_cast<const OscEventMeta*>(control); osc && osc->oscAddress)
    tell(program, kOscEventReceived, nullptr, OscEvent::newOscEvent(program.app.getUi().mm(), osc->oscAddress, 1.f));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  Program& program = Program::forNextInput();
  if (!program.session()) program.createProject();
  const std::string path = Program::fileWith("setup.qcs", data, size);
  Ref<ControllerSpec> spec;
  program.asWindow([&](Domain& window) {
    spec = KaleiFileUtils::readControllerSpecFile(window.mm(), path);
    if (spec) tell(program, kRmUpdateRunningCtlrSpec, nullptr, spec->clone());
  });
  if (!spec) return 0;

  const auto channel = uint8_t((std::max(spec->getMidiNavChannel(), 1u) - 1) % 16);
  program.asWindow([&](Domain&) {
    for (int key = 0; key < kMostKeys; ++key) work(program, spec->getEventMeta(key), channel);
  });
  for (int number = int(size % 7); number < 128; number += 7)  // grids have no list of their controls
    for (const uint8_t status : {0x90, 0xB0}) pressAndRelease(program, status | channel, number);
  program.run();

  program.asWindow([&](Domain&) {
    tell(program, kRmDeleteRemoteCtlr, spec->name->clone(), nullptr);
    spec = nullptr;
  });
  program.closeProject();
  return 0;
}

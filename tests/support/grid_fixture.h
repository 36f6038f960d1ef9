/*
 * Lets a test play the program from pad controllers and look at the modules and notes that come of
 * it. connect() makes a device, plugs it in and saves a setup under its make and name; edit() does
 * this after adding a module, and then opens that module with a tap. Time passes only in run() and
 * wait(), and wait() also gives each device its turn.
 */
#pragma once
#include "model/modules/clock/groove_clock.h"
#include "model/remote/grid/grid_controller_spec.h"
#include "model/remote/grid/grid_remote_dispatch.h"
#include "support/controller_fixture.h"
#include "support/pad_device.h"

// The program with pad controllers. It plays at 120 beats a minute; a pass is 4/3 ms.
class GridFixture : public ControllerFixture {
 protected:
  using StandardModule = quarlo_model::StandardModule;
  // A pass is 64 frames at 48 frames a millisecond. A beat lasts 500 ms, so a step is a quarter of
  // it.
  static constexpr double kPassMs = 64 / 48.0, kStepMs = 125;
  enum Scene { kEdit, kPlay, kStartEnd, kControls, kGate, kVelocity, kDivide, kJump };

  PadDevice& newDevice(PadDevice::Make make, const char* name = "Pads") {
    // Each device has its own allocation, so the returned reference stays good when the vector
    // grows.
    return *devices_.emplace_back(std::make_unique<PadDevice>(*midi, make, name, [this] { run(); }));
  }
  void setUp(PadDevice& device, bool shared = false) {
    save([&](MemoryManager* mm) {
      auto* spec = as<quarlo_model::GridControllerSpec>(newSetup(mm, device.make, device.name.c_str()));
      spec->setAbletonCompatMode(shared);
      return spec;
    });
    device.wait();
  }
  // The device is plugged in before its setup is saved. For the other order a test calls
  // newDevice() and setUp() itself.
  PadDevice& connect(PadDevice::Make make, const char* name = "Pads") {
    PadDevice& device = newDevice(make, name);
    device.plugIn();
    setUp(device);
    return device;
  }

  StandardModule& addModule(const char* refString, size_t stack = 1) {  // as its first
    send(createCommand(refString, kAfterInput, stack));
    wait(20);
    return *session()->getGroup(stack)->getModule(1);
  }
  void removeModule(size_t stack = 1) {
    send(deleteCommand(session()->getGroup(stack)->getModule(1)));
    wait(20);
  }
  // A module alone in the first stack, on its first page.
  StandardModule& edit(const char* refString, PadDevice::Make make = PadDevice::Mk2) {
    StandardModule& module = addModule(refString);
    pads = &connect(make);
    pads->tap(0, 0);
    return module;
  }

  void set(StandardModule& module, unsigned id, unsigned index, quarlo_primitive::ParamValue value) {
    inEngine([&] { module.setParamById(id, index, value); });
    wait(70);
  }
  void setRunning(bool runs) {
    inEngine([&] { session()->getMasterClock()->setIntParamById(quarlo_module::GrooveClock::kRunState, runs); });
  }
  void wait(double ms) {
    // The number of passes is rounded down: 70 ms are 52.5 passes, so 52 run.
    run(unsigned(ms / kPassMs));
    for (const auto& device : devices_) device->wait();
  }
  std::vector<PadDevice::Bytes> notes() {  // that the synthesizer has got
    std::vector<PadDevice::Bytes> all;
    // Status bytes below 0xA0 are note offs and note ons; clock, controllers and the rest are left
    // out.
    for (const auto& message : midi->sent(midi->destinations()[0].address))
      if (message.bytes[0] < 0xA0) all.push_back(message.bytes);
    return all;
  }

  // Only edit() sets this; after connect() alone it is still null.
  PadDevice* pads = nullptr;

 private:
  std::vector<std::unique_ptr<PadDevice>> devices_;
};

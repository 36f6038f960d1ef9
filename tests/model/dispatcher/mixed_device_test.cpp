/*
 * Loads a small test library as a mixed device and checks what reaches the modules that listen to
 * it. The fixture puts the device into the surroundings before the application is built, so its
 * modules can be created by reference name like others. The stack tests read module ports or the
 * device's own channels after the engine has run. The last test needs no application: one thread
 * reopens the device while another renders from it.
 */
#include <atomic>
#include <thread>

#include "model/modules/hosted/rewire_module.h"
#include "model/rack/document/master_clock.h"
#include "support/application_fixture.h"
#include "support/test_data.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;

class MixedDevices : public ApplicationFixture {
 protected:
  MixedDevices()
      : ApplicationFixture([](Surroundings& around) {
          around.mixedDevices.push_back(platform::MixedDevice::load(builtFile("tests/libsmall_device.so")));
        }) {
    app->createSession("Song");
    run();
  }
  // The module goes in just before the stack's output, so it is found second from the end.
  StandardModule* create(const char* refString) {
    send(createCommand(refString, kBeforeOutput));
    const Group* stack = session()->getGroup(1);
    return stack->getModule(stack->getNumModules() - 2);
  }
};

// Another program's channels are outputs in our stacks; two modules hear the same.
TEST_F(MixedDevices, PlayInStacks) {
  const StandardModule* modules[] = {create("RW_Small"), create("RW_Small")};
  EXPECT_STREQ(modules[0]->nameText(), "ReWire : Small");
  run();
  for (const StandardModule* module : modules) {
    // Ports are numbered by their first channel, two channels to a port: port 0 carries 1 and 2,
    // port 2 carries 3 and 4, and there is no port 4.
    for (const unsigned pair : {0, 2}) {
      const Port* port = module->getPort(kAudioPort, kOutputPort, pair);
      ASSERT_TRUE(port);
      const auto* out = as<const MediaBufferAudio>(port->getOwnBuffer());
      for (const unsigned side : {0, 1})
        for (const unsigned frame : {0, 63}) EXPECT_EQ(out->channel(side)[frame], float(pair + side + 1));
    }
    EXPECT_FALSE(module->getPort(kAudioPort, kOutputPort, 4));
  }
}

TEST_F(MixedDevices, FollowTheTransportWhileTheirModuleIsBypassed) {
  StandardModule* module = create("RW_Small");
  {
    const DomainScope scope(app->getEngine());
    module->setIntParamById(StandardModule::kBypass, 1);
    startMasterClock(*module);
  }
  run();
  // With the clock stopped this channel gives 1, as the stack test shows; 10 tells that the
  // running clock reached the device despite the bypass.
  EXPECT_EQ(app->getDispatcher().getMixedDevices()[0]->channel(0)[0], 10);
}

struct MixedDevicesSwitchedOff : ApplicationFixture {
  MixedDevicesSwitchedOff()
      : ApplicationFixture([](Surroundings& around) {
          around.settings.set("EnableReWire", false);
          around.mixedDevices.push_back(platform::MixedDevice::load(builtFile("tests/libsmall_device.so")));
        }) {}
};
TEST_F(MixedDevicesSwitchedOff, AreNotOffered) {
  EXPECT_FALSE(app->getDispatcher().getLibrary().getProtoModByRef("RW_Small"));
}

// The sound card may be changed while it plays: two threads know of it, one a little later.
TEST(MixedDevice, IsSilentWhileItsSizesChange) {
  const auto device = platform::MixedDevice::load(builtFile("tests/libsmall_device.so"));
  ASSERT_TRUE(device && device->open(48000, 64));
  std::atomic<bool> done = false;
  std::thread dispatcher([&] {
    // The last round, i = 49, leaves 48000 and 64 behind, which the final render counts on.
    for (int i = 0; i < 50; ++i) device->open(i % 2 ? 48000 : 44100, i % 2 ? 64 : 128);
    done = true;
  });
  for (uint64_t pass = 1; !done; ++pass) {
    device->render(pass, 128, {false, 0, 120});
    const float sample = device->channel(1)[127];
    EXPECT_TRUE(sample == 0 || sample == 2) << sample;
  }
  // After the join no reopening can overlap the render below, so silence is no longer an accepted
  // result there.
  dispatcher.join();
  device->render(0, 64, {false, 0, 120});
  EXPECT_EQ(device->channel(1)[63], 2);
}

}  // namespace
}  // namespace quarlo_model

// A pad controller on real ports: another client of a JACK server carries its bytes.
#include <gmock/gmock.h>
#include <jack/midiport.h>

#include <mutex>

#include "model/remote/setup_types.h"
#include "model/runtime/events/remote_events.h"
#include "support/application_fixture.h"
#include "support/jack_server.h"
#include "support/pad_device.h"
#include "support/within.h"

namespace quarlo_model {
namespace {

// Between the server's threads and the test's.
class JackCable {
 public:
  // JackNoStartServer makes the open fail instead of launching a server of its own, so the one to
  // join has to be up already.
  JackCable() : jack_(jack_client_open("device", JackNoStartServer, nullptr)) {
    in_ = jack_port_register(jack_, "lights", JACK_DEFAULT_MIDI_TYPE, JackPortIsInput, 0);
    out_ = jack_port_register(jack_, "pads", JACK_DEFAULT_MIDI_TYPE, JackPortIsOutput, 0);
    // The callback has to be registered before activation, since cycle can run on JACK's thread
    // from then on.
    jack_set_process_callback(
        jack_, [](jack_nframes_t frames, void* self) { return static_cast<JackCable*>(self)->cycle(frames); }, this);
    jack_activate(jack_);
  }
  // Closing ends the callbacks first; the mutex and queues that cycle uses are destroyed after it.
  ~JackCable() { jack_client_close(jack_); }

  void send(std::span<const uint8_t> message) {
    const std::lock_guard lock(mutex_);
    leaving_.emplace_back(message.begin(), message.end());
  }
  // The exchange empties the queue under the lock, so each message is handed out once.
  std::vector<PadDevice::Bytes> take() {
    const std::lock_guard lock(mutex_);
    return std::exchange(arrived_, {});
  }

 private:
  int cycle(jack_nframes_t frames) {
    const std::lock_guard lock(mutex_);
    void *in = jack_port_get_buffer(in_, frames), *out = jack_port_get_buffer(out_, frames);
    jack_midi_event_t event;
    // A nonzero result means that there is no event at that index, which ends the loop and also
    // covers an empty cycle.
    for (unsigned i = 0; jack_midi_event_get(&event, in, i) == 0; ++i)
      arrived_.emplace_back(event.buffer, event.buffer + event.size);
    // JACK wants the output buffer cleared in each cycle before it is written, even when nothing
    // leaves.
    jack_midi_clear_buffer(out);
    for (const auto& message : std::exchange(leaving_, {}))
      jack_midi_event_write(out, 0, message.data(), message.size());
    return 0;
  }

  jack_client_t* jack_;
  jack_port_t *in_, *out_;
  std::mutex mutex_;
  std::vector<PadDevice::Bytes> leaving_, arrived_;
};

struct ServerWithDevice {
  JackServer server;
  JackCable cable;
};

// Bases are built in order, so server and cable exist before the fixture opens the MIDI system,
// and outlast the application.
class GridOverJack : protected ServerWithDevice, public ApplicationFixture {
 protected:
  GridOverJack() : ApplicationFixture([](Surroundings& around) { around.midi = platform::MidiSystem::open("Test"); }) {}
};

TEST_F(GridOverJack, SlowTheSetUpMessageAndThePicturesArriveWhole) {
  if (const char* why = JackServer::whyUnusable()) GTEST_SKIP() << why;
  app->createSession("Song");
  run(32);
  platform::LocalMidi wire;
  std::unique_ptr<platform::MidiOut> lights;
  // The lambda holds lights by reference, so it uses the port that is opened further down. It also
  // keeps the application running while the test waits.
  PadDevice pads(wire, PadDevice::Mini3, "Pads", [&] {
    run();
    for (const auto& message : cable.take()) lights->post(0, message);
  });
  pads.plugIn();
  lights = wire.openOutput(wire.destinations()[0].address);
  // The other direction: bytes from the simulated pads go into the cable, which sends them in its
  // next cycle.
  const auto hands =
      wire.openInput([](void* to, uint32_t, uint64_t,
                        std::span<const uint8_t> message) { static_cast<JackCable*>(to)->send(message); },
                     &cable);
  hands->connect(wire.sources()[0].address, 0);
  {
    Domain& window = app->getUi();
    const quarlo_base::DomainScope scope(window);
    ControllerSpec* spec = newControllerSpec(window.mm(), kLpadMini3Setup);
    spec->name = spec->uuid = String::newFromCString(window.mm(), "Pads");
    // Client and port name with a space between; the device's output "pads" is the controller's
    // input.
    spec->setMidiInputName(0, String::newFromCString(window.mm(), "device pads"));
    spec->setMidiOutputName(0, String::newFromCString(window.mm(), "device lights"));
    window.sendMessage(quarlo_event::StandardMessage::newStandardMsg(window.mm(), kRmUpdateRunningCtlrSpec, ui(),
                                                                     dispatcher(), nullptr, spec));
    window.finishPass();
  }
  // The comma operator lets the device work first and then compares its top row, on each try.
  ASSERT_TRUE(within(10, [&] { return pads.wait(), pads.top() == ".....Y.."; }));
  EXPECT_THAT(pads.heard(), testing::StartsWith("F0 00 20 29 02 0D 0E 01 F7 "));
  EXPECT_TRUE(within(10, [&] { return pads.button(PadDevice::Mixer), pads.column(0) == ".GGGGGG."; }));
}

}  // namespace
}  // namespace quarlo_model

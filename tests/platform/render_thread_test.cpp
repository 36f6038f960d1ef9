/*
 * Checks that posting MIDI, connecting an input and passing panel messages stay out of the system.
 * A child process sets everything up, forbids itself system calls and repeats these operations a
 * thousand times, and the parent judges by how the child ended.
 */
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/audio.h"
#include "platform/host_time.h"
#include "platform/midi.h"
#include "platform/panel_channel.h"
#include "support/system_calls.h"

using namespace platform;

namespace {

TEST(RenderThread, CallsNothingThatEntersTheSystem) {
#ifdef SANITIZED
  GTEST_SKIP() << "sanitizers call the system themselves";
#endif
  const std::string signature = "Render" + std::to_string(getpid());
  const pid_t child = fork();
  if (child == 0) {
    LocalMidi midi;
    const uint32_t keys = midi.addSource("Keys");
    const auto out = midi.openOutput(midi.addDestination("Synth"));
    const auto input = midi.openInput([](void*, uint32_t, uint64_t, std::span<const uint8_t>) {}, nullptr);
    const unsigned pipes[] = {8192};
    const auto device = PanelChannel::create(signature, pipes), panel = PanelChannel::attach(signature);
    // Its own exit code, so that a failed set-up differs from a failed pass, which gives 1.
    if (!panel) _exit(3);
    device->state();
    panel->state();
    forbidSystemCalls();
    const uint8_t note[] = {0x90, 60, 100};
    uint8_t request[16];
    // Failures are only counted, since reporting them would itself call the system.
    unsigned failed = 0;
    for (int pass = 0; pass < 1000; ++pass) {
      failed += !out->post(hostTime() + 1000, note) || !input->connect(keys, 1);
      failed += !panel->send(0, note) || device->read(0, request) != sizeof note || device->read(0, request) != 0;
      input->disconnect(keys);
    }
    // Ends the process directly, so no destructor or exit handler runs under the ban.
    syscall(SYS_exit_group, failed ? 1 : 0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_TRUE(WIFEXITED(status)) << "ended by signal " << WTERMSIG(status);
  EXPECT_EQ(WEXITSTATUS(status), 0);
}

}  // namespace

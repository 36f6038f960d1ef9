#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <stddef.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/audio.h"
#include "platform/host_time.h"
#include "platform/midi.h"
#include "platform/panel_channel.h"

using namespace platform;

namespace {

// From here on any system call ends the process, but for its end and for clocks that the kernel doesn't serve by
// memory.
void forbidSystemCalls() {
  const auto allow = [](unsigned number) { return sock_filter BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, number, 0, 1); };
  const sock_filter yes = BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
                    no = BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_KILL);
  sock_filter rules[] = {BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
                         allow(SYS_exit_group),
                         yes,
                         allow(SYS_clock_gettime),
                         yes,
                         no};
  const sock_fprog program{std::size(rules), rules};
  prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
  if (prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) != 0) _exit(2);
}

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
    if (!panel) _exit(3);
    device->state();
    panel->state();
    forbidSystemCalls();
    const uint8_t note[] = {0x90, 60, 100};
    uint8_t request[16];
    unsigned failed = 0;
    for (int pass = 0; pass < 1000; ++pass) {
      failed += !out->post(hostTime() + 1000, note) || !input->connect(keys, 1);
      failed += !panel->send(0, note) || device->read(0, request) != sizeof note || device->read(0, request) != 0;
      input->disconnect(keys);
    }
    syscall(SYS_exit_group, failed ? 1 : 0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_TRUE(WIFEXITED(status)) << "ended by signal " << WTERMSIG(status);
  EXPECT_EQ(WEXITSTATUS(status), 0);
}

}  // namespace

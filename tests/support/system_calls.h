#pragma once
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <stddef.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

// From here on any system call ends the process, but for its end and for clocks that the kernel doesn't serve by
// memory.
inline void forbidSystemCalls() {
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

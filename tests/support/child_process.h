#pragma once
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

// Runs a function in a process of its own.
class ChildProcess {
 public:
  template <class Work>
  explicit ChildProcess(Work work) : id_(fork()) {
    if (id_ != 0) return;
    work();
    _exit(0);
  }
  ~ChildProcess() { killNow(); }
  ChildProcess(const ChildProcess&) = delete;
  ChildProcess& operator=(const ChildProcess&) = delete;

  bool succeeds() {  // waits for its end
    int status = -1;
    if (id_ > 0) waitpid(id_, &status, 0);
    id_ = -1;
    return status == 0;
  }
  void killNow() {
    if (id_ <= 0) return;
    kill(id_, SIGKILL);
    succeeds();
  }

 private:
  pid_t id_;
};

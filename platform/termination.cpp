/*
 * Turns an ending signal into a call on a waiting thread. The handler only posts a semaphore,
 * since little else is allowed there; the thread wakes, runs `last` and gives the process a
 * limited time to end. The destructor wakes the same thread, with isOver set.
 */
#include "platform/termination.h"

#include <semaphore.h>
#include <signal.h>
#include <time.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>

namespace platform {
namespace {

constexpr int kSignals[] = {SIGHUP, SIGINT, SIGTERM};
constexpr time_t kLongestEndSeconds = 15;
sem_t wakeUp;
std::atomic<bool> isOver;

void onSignal(int) {
  const int error = errno;
  sem_post(&wakeUp);
  errno = error;
}

}  // namespace

Termination::Termination(std::function<void()> last) {
  sem_init(&wakeUp, 0, 0);
  isOver = false;
  thread_ = std::thread([last = std::move(last)] {
    while (sem_wait(&wakeUp) != 0) {
    }
    if (isOver) return;
    last();
    timespec limit{};
    clock_gettime(CLOCK_REALTIME, &limit);
    limit.tv_sec += kLongestEndSeconds;
    // Further signals and interrupted waits only go round again; the limit is a fixed moment, so
    // they don't extend it.
    while (!isOver && (sem_timedwait(&wakeUp, &limit) == 0 || errno == EINTR)) {
    }
    if (!isOver) _exit(1);  // something hangs
  });
  for (const int number : kSignals) {
    struct sigaction old {
    }, action{};
    action.sa_handler = onSignal;
    action.sa_flags = int(SA_RESTART | SA_RESETHAND);  // the second one ends the process
    if (sigaction(number, nullptr, &old) == 0 && old.sa_handler != SIG_IGN) sigaction(number, &action, nullptr);
  }
}

Termination::~Termination() {
  for (const int number : kSignals) {
    struct sigaction now {};
    if (sigaction(number, nullptr, &now) == 0 && now.sa_handler == onSignal) signal(number, SIG_DFL);
  }
  // Set before the post, or the thread would take it for a signal and run `last`.
  isOver = true;
  sem_post(&wakeUp);
  thread_.join();
}

}  // namespace platform

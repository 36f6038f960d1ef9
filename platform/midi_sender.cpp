/*
 * Runs one thread that goes over the queues made by open(), sends what is due and sleeps until the
 * next due time, but about 1 ms at most, so that posting needs no wake-up. The mutex guards the
 * list of outputs and is held while sending, so open() may have to wait for a send to return.
 */
#include "platform/midi_sender.h"

#include <pthread.h>
#include <sys/prctl.h>
#include <time.h>

#include <algorithm>

#include "platform/host_time.h"

namespace platform {

MidiSender::MidiSender() : thread_([this](std::stop_token stopping) { run(stopping); }) {}

MidiSender::~MidiSender() {
  // Requests the stop and joins, so run() has ended before the remaining queues are abandoned.
  thread_ = {};
  for (Output& output : outputs_) output.queue->abandon();
}

std::unique_ptr<MidiOut> MidiSender::open(Send send) {
  auto queue = std::make_shared<MidiQueue>();
  std::lock_guard lock(mutex_);
  outputs_.push_back({queue, std::move(send)});
  opened_.notify_one();
  return std::make_unique<QueuedMidiOut>(std::move(queue));
}

void MidiSender::run(std::stop_token stopping) {
  constexpr uint64_t kLookAgain = 1'000'000, kRetry = 50'000, kFarewell = 100'000'000;
  const sched_param priority{60};
  pthread_setschedparam(pthread_self(), SCHED_FIFO, &priority);  // refused to most users: late by up to a few ms then
  prctl(PR_SET_TIMERSLACK, 1);

  uint64_t last = MidiQueue::kNever;
  for (bool over = false; !over;) {
    const uint64_t now = hostTime();
    over = now >= last;                // after this last look
    uint64_t next = now + kLookAgain;  // no posting thread may have to wake us
    {
      std::unique_lock lock(mutex_);
      opened_.wait(lock, stopping, [&] { return !outputs_.empty(); });
      for (Output& output : outputs_) {
        // The end is exclusive; + 1 includes what is due at this very nanosecond.
        output.queue->sendUntil(hostTime() + 1, [&](uint64_t, auto message) { return output.send(message); });
        // A refused message stays due in the past; without this lower bound the loop would spin.
        next = std::min(next, std::max(output.queue->nextDue(), now + kRetry));
      }
      std::erase_if(outputs_, [](Output& output) { return output.queue->finished(); });
      const auto closing = [](Output& output) { return output.queue->closed(); };
      if (stopping.stop_requested()) {
        if (std::none_of(outputs_.begin(), outputs_.end(), closing)) return;
        // Later rounds must not push the deadline back, so the first one counts.
        last = std::min(last, now + kFarewell);
      }
    }
    const timespec until{time_t(next / 1'000'000'000), long(next % 1'000'000'000)};
    clock_nanosleep(CLOCK_MONOTONIC, TIMER_ABSTIME, &until, nullptr);
  }
}

}  // namespace platform

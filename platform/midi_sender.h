#pragma once
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

#include "platform/midi_queue.h"

namespace platform {

// One thread that sends the messages of many outputs, each when it is due.
class MidiSender {
 public:
  // On the sender's thread. False: the device is busy, try the message again soon.
  using Send = std::function<bool(std::span<const uint8_t> message)>;

  MidiSender();
  ~MidiSender();  // gives closed outputs up to 0.1 s for what is still waiting

  std::unique_ptr<MidiOut> open(Send send);

 private:
  struct Output {
    std::shared_ptr<MidiQueue> queue;
    Send send;
  };
  void run(std::stop_token stopping);

  std::mutex mutex_;
  std::condition_variable_any opened_;
  std::vector<Output> outputs_;
  std::jthread thread_;
};

}  // namespace platform

#pragma once
#include <vector>

#include "model/dispatcher/dispatcher.h"
#include "platform/panel_channel.h"

namespace rewire {

// The windows live in the program, in another process: its events come and go as records through a pipe. To the
// dispatcher it is a user interface like any other.
class PanelLink {
 public:
  PanelLink(platform::PanelChannel& channel, quarlo_model::Dispatcher& dispatcher);
  ~PanelLink();

  void receive();  // before a pass of the dispatcher
  void send();     // after it; what finds no room waits for the next call, ten seconds at most

  static constexpr unsigned kPipe = 0;
  static constexpr size_t kMaxRecord = 65535;

 private:
  void forward(quarlo_base::Event*);
  bool sendRecord(const std::vector<uint8_t>&);

  platform::PanelChannel& channel_;
  quarlo_model::Dispatcher& dispatcher_;
  std::shared_ptr<quarlo_base::QueuePair> queues_ = std::make_shared<quarlo_base::QueuePair>();
  std::vector<uint8_t> unsent_;
  uint64_t unsentSinceNs_ = 0;
};

}  // namespace rewire

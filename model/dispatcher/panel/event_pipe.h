#pragma once
#include <deque>
#include <functional>
#include <vector>

#include "model/runtime/base/event.h"
#include "platform/panel_channel.h"

namespace quarlo_model {

// One end of the pipe between the device in a mixing host and the program that is its panel. An event travels as a
// binary record: all that it refers to, then itself. Records arrive in order, however long they are and have to wait.
//
// A message of the pipe is one record, or begins with a Mark, which no record does: a type code is letters.
class EventPipe {
 public:
  static constexpr const char* kSignature = "QrK3";
  static constexpr unsigned kPipe = 0;
  static constexpr size_t kLongestMessage = 65535;
  enum Mark : uint8_t {
    kLastPiece = 0xfd,    // of a record that is too long for a message
    kPiece = 0xfe,        // more follow
    kQuitRequest = 0xff,  // alone; the host wants the panel to end
  };

  explicit EventPipe(platform::PanelChannel& channel) : channel_(channel) {}

  void send(quarlo_base::Event*);  // it leaves with flush()
  bool flush();                    // false: something waits for room

  // Each record that has come, as its last object; null for a damaged one.
  void receive(quarlo_base::MemoryManager*, const std::function<void(quarlo_base::Object*)>& take);
  static quarlo_base::Object* lastObjectOf(quarlo_base::MemoryManager*, std::span<const uint8_t> record);
  bool takeQuitRequest() { return std::exchange(quitRequested_, false); }

 private:
  using Bytes = std::vector<uint8_t>;
  static constexpr size_t kPieceSize = 16384, kLongestRecord = 256 << 20;

  platform::PanelChannel& channel_;
  std::deque<Bytes> unsent_;
  Bytes message_ = Bytes(kLongestMessage), pieces_;
  bool quitRequested_ = false;
};

}  // namespace quarlo_model

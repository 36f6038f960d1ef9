/*
 * Turns events into binary records and back, and carries them over one pipe of the panel channel.
 * send() only queues messages, flush() hands them to the channel in order, and receive() joins the
 * pieces of long records before it reads them.
 */
#include "model/dispatcher/panel/event_pipe.h"

#include <algorithm>

#include "model/media/files/file_header.h"
#include "model/runtime/base/binary_stream.h"

namespace quarlo_model {

quarlo_base::Object* EventPipe::lastObjectOf(quarlo_base::MemoryManager* mm, std::span<const uint8_t> record) {
  quarlo_base::BinaryObjectInputStream stream(mm, record);
  stream.setBuildNumber(FileHeader::kBuildVersion);
  quarlo_base::Object* last = nullptr;
  while (quarlo_base::Object* object = stream.readObject()) last = object;
  // An error voids the whole record, even if some objects could be read.
  return stream.getError() ? nullptr : last;
}

void EventPipe::send(quarlo_base::Event* event) {
  quarlo_base::BinaryObjectOutputStream stream(kLongestRecord);
  if (!stream.writeObject(event))
    return quarlo_base::print("K3_RWD, ERROR, write event: %u, boos full!\n", event->getEventType());
  std::span<const uint8_t> rest = stream.bytes();
  if (rest.size() <= kLongestMessage) {
    unsent_.emplace_back(rest.begin(), rest.end());
    return;
  }
  // A record of 70000 bytes becomes four pieces of 16384 bytes and a last one of 4464, each behind
  // its mark.
  while (!rest.empty()) {
    const auto piece = rest.first(std::min(kPieceSize, rest.size()));
    rest = rest.subspan(piece.size());
    Bytes& message = unsent_.emplace_back(1, rest.empty() ? kLastPiece : kPiece);
    message.insert(message.end(), piece.begin(), piece.end());
  }
}

bool EventPipe::flush() {
  while (!unsent_.empty() && channel_.send(kPipe, unsent_.front())) unsent_.pop_front();
  return unsent_.empty();
}

void EventPipe::receive(quarlo_base::MemoryManager* mm, const std::function<void(quarlo_base::Object*)>& take) {
  while (const size_t size = channel_.read(kPipe, message_)) {
    const std::span<const uint8_t> message(message_.data(), size);
    switch (message[0]) {
      case kQuitRequest:
        quitRequested_ = true;
        break;
      case kPiece:
      case kLastPiece:
        // Beyond the limit nothing more is stored, but the pieces are still followed to the last
        // one, so that the next record starts afresh.
        if (pieces_.size() <= kLongestRecord) pieces_.insert(pieces_.end(), message.begin() + 1, message.end());
        if (message[0] == kPiece) break;
        take(pieces_.size() <= kLongestRecord ? lastObjectOf(mm, pieces_) : nullptr);
        // A new vector instead of clear(), which would keep the memory of a long record.
        pieces_ = Bytes();
        break;
      default:
        take(lastObjectOf(mm, message));
    }
  }
}

}  // namespace quarlo_model

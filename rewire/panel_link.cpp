#include "rewire/panel_link.h"

#include <algorithm>

#include "model/media/files/file_header.h"
#include "model/runtime/base/binary_stream.h"
#include "platform/host_time.h"

namespace rewire {

using namespace quarlo_model;
using quarlo_base::BinaryObjectInputStream;
using quarlo_base::BinaryObjectOutputStream;
using quarlo_base::DomainScope;
using quarlo_base::print;

namespace {
// What a panel may say.
constexpr uint32_t kAccepted[] = {
    typeCode("cmd "), typeCode("pcm "), typeCode("medc"), typeCode("MEdM"), typeCode("pccm"), typeCode("prcm"),
    typeCode("prsb"), typeCode("pstc"), typeCode("prsm"), typeCode("proc"), typeCode("stdm"), typeCode("stdc"),
    typeCode("oflc"), typeCode("esbc"), typeCode("psbc"), typeCode("tedc"), typeCode("TEdM"),
};
}  // namespace

PanelLink::PanelLink(platform::PanelChannel& channel, Dispatcher& dispatcher)
    : channel_(channel), dispatcher_(dispatcher) {
  dispatcher.connectOneWayToDomain(quarlo_base::kUiDomain, queues_);
}

PanelLink::~PanelLink() { queues_->fromPrimary.dropAll(); }

void PanelLink::receive() {
  const DomainScope scope(dispatcher_);
  std::vector<uint8_t> message(kMaxRecord);
  while (const size_t size = channel_.read(kPipe, message)) {
    BinaryObjectInputStream stream(dispatcher_.mm(), {message.data(), size});
    stream.setBuildNumber(FileHeader::kBuildVersion);
    quarlo_base::Object* last = nullptr;  // the event; what it refers to comes before it
    while (quarlo_base::Object* object = stream.readObject()) last = object;
    auto* event = dynamic_cast<Event*>(last);
    if (event && std::ranges::count(kAccepted, event->getTypeCode())) {
      forward(event);
    } else {
      print("*** K4RWD ERR: invalid event typeCode: %u, %s\n", last ? last->getTypeCode() : 0,
            quarlo_base::String::OSTypeToStr(last ? last->getTypeCode() : 0).c_str());
    }
  }
}

void PanelLink::forward(Event* event) {
  const unsigned target = event->getTargetEid().domain;
  if (target == dispatcher_.getDomainId()) return dispatcher_.deliverLocalEvent(event);
  if (event->isCommand()) return dispatcher_.sendCommand(static_cast<quarlo_base::Command*>(event));
  dispatcher_.sendEvent(event, target);
}

bool PanelLink::sendRecord(const std::vector<uint8_t>& record) {
  return channel_.fits(kPipe, record.size()) && channel_.send(kPipe, record);
}

void PanelLink::send() {
  constexpr uint64_t kPatienceNs = 10'000'000'000;
  if (!unsent_.empty()) {
    if (!sendRecord(unsent_)) {
      if (platform::hostTime() - unsentSinceNs_ < kPatienceNs) return;
      print("K3_RWD ERR, (idle) RWDComSend: %d numBytes: %zu\n", 108, unsent_.size());
    }
    unsent_.clear();
  }
  const DomainScope scope(dispatcher_);
  while (Event* event = queues_->fromPrimary.remove(&dispatcher_)) {
    BinaryObjectOutputStream stream(kMaxRecord);
    if (!stream.writeObject(event) || stream.bytes().size() > kMaxRecord) {
      print("K3_RWD : PANIC object too large! event type: %u\n", event->getEventType());
      continue;
    }
    const std::vector<uint8_t> record(stream.bytes().begin(), stream.bytes().end());
    if (sendRecord(record)) continue;
    unsent_ = record;
    unsentSinceNs_ = platform::hostTime();
    return;
  }
}

}  // namespace rewire

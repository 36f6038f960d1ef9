#pragma once
#include "model/media/osc/osc_event_reader.h"
#include "model/media/osc/osc_event_writer.h"
#include "model/media/osc/udp_tool.h"

namespace quarlo_model {

using quarlo_event::OscEvent;

// A UDP socket that speaks OSC: its delegate hears of each event that arrives (kOscEventReceived).
class OscTool : public quarlo_base::Class<OscTool, UdpTool> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("osct"), "OscTool", "OscTool"};
  static OscTool* newOscTool(MemoryManager* mm, platform::SocketLoop& loop) {
    OscTool* tool = make(mm);
    tool->loop_ = &loop;
    return tool;
  }
  bool transmitOscEvent(const OscEvent&);  // to everyone who has sent something; false: not an event to send
  bool transmitOscEventTo(const IpPortAddr&, const OscEvent&);

 private:
  void parseDataAndNotify(const sockaddr_storage& source, std::span<const uint8_t>) override;

  quarlo_event::OscEventWriter writer_;
};

}  // namespace quarlo_model

/*
 * Turns a datagram into events for the delegate, one for each element of a bundle, and turns
 * events into datagrams that the send methods of UdpTool take away.
 */
#include "model/media/osc/osc_tool.h"

namespace quarlo_model {

void OscTool::parseDataAndNotify(const sockaddr_storage& source, std::span<const uint8_t> datagram) {
  if (!delegate()) return;
  // Read once, since a delegate that stops the tool in the middle of a bundle sets getPort() to 0.
  const unsigned port = getPort();
  const Ref<IpPortAddr> sender = IpPortAddr::newIpPortAddr(mm(), source, port);
  quarlo_event::OscEventReader reader;
  reader.setBuffer(datagram);
  do {
    int error = 0;
    OscEvent* event = reader.parseStream(mm(), error);
    // This drops the rest of the datagram too; the elements before it have been reported.
    if (!event) return;
    event->setPortNum(port);
    notify(kOscEventReceived, sender, event);
  } while (reader.moveToNextBundleElement());
}

bool OscTool::transmitOscEvent(const OscEvent& event) {
  if (!writer_.writeEvent(event)) return false;
  sendDataToAllSources(writer_.getBuffer());
  return true;
}

bool OscTool::transmitOscEventTo(const IpPortAddr& address, const OscEvent& event) {
  if (!writer_.writeEvent(event)) return false;
  sendDataToAddress2(writer_.getBuffer(), address);
  return true;
}

}  // namespace quarlo_model

/*
 * Keeps one running OSC server for each port in use, for as long as it has clients. setup() starts
 * and announces a server for the first client of a port and adds later clients to it; shutdown()
 * takes them away and ends the server with the last one. Outgoing events find their server by port
 * in tools_. sendOscEvent() is the way in from other domains: it posts a message to the
 * dispatcher.
 */
#include "model/media/osc/osc_servers.h"

#include "model/runtime/base/domain.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/standard.h"

namespace quarlo_model {

OscTool* OscServers::getOscToolAtPort(unsigned port) const {
  const auto found = tools_.find(port);
  return found == tools_.end() ? nullptr : found->second.get();
}

bool OscServers::setup(MemoryManager* mm, unsigned port, Entity* client) {
  if (!getOscToolAtPort(port)) {
    delegate_.debug("Dispatch.setupOscServer, port: %u\n", port);
    const Ref<OscTool> tool = OscTool::newOscTool(mm, loop_);
    tool->setDelegate(&delegate_);
    tool->startServerOnPort(port);
    // A server that did not start stays out of tools_, so a later setup() for the port tries again
    // with a new tool.
    if (!tool->isRunning()) return false;
    if (!publisher_) publisher_ = platform::ServicePublisher::open();
    tool->publishOscService(*publisher_);
    tools_[port] = tool;
  }
  // addClient() ignores a client that is there already, so a second setup() by the same client
  // needs no second shutdown().
  tools_[port]->addClient(client);
  return true;
}

void OscServers::shutdown(unsigned port, Entity* client) {
  OscTool* tool = getOscToolAtPort(port);
  if (!tool) return delegate_.error("Dispatcher::shutdownOscServer, port: %u NO OSC TOOL!\n", port);
  tool->removeClient(client);
  if (tool->numClients()) return;
  // Before the erase, which may drop the last reference to the tool.
  end(*tool);
  tools_.erase(port);
}

void OscServers::shutdownAll() {
  for (const auto& [port, tool] : tools_) end(*tool);
  tools_.clear();
}

// At once: the object itself may live until the end of the pass, longer than loop and publisher.
void OscServers::end(OscTool& tool) {
  delegate_.debug("Dispatch.shutdownOscServer, port: %u\n", tool.getPort());
  tool.unPublishOscService();
  tool.stop();
}

void OscServers::transmitOscEventList(const ArrayList* events) {
  for (size_t i = 0; events && i < events->size(); ++i) {
    const auto* event = events->get<OscEvent>(i);
    if (!event) continue;
    if (OscTool* tool = getOscToolAtPort(event->getPortNum())) {
      tool->transmitOscEvent(*event);
    } else {
      delegate_.error("Dispatcher::transmitOscEvent, no OscTool at port: %u\n", event->getPortNum());
    }
  }
}

void OscServers::transmitOscEventTo(const IpPortAddr& address, const OscEvent& event) {
  OscTool* tool = getOscToolAtPort(event.getPortNum());
  // The sender address that OscTool reports is made with the server's own port, so an answer to it
  // finds that server even if none runs at the event's port.
  if (!tool) tool = getOscToolAtPort(address.getPort());
  if (!tool) return delegate_.error("Dispatcher::transmitOscEvent, no OscTool at port: %u\n", address.getPort());
  tool->transmitOscEventTo(address, event);
}

void sendOscEvent(quarlo_base::Domain& domain, IpPortAddr* address, OscEvent* event) {
  domain.sendMessage(quarlo_event::StandardMessage::newStandardMsg(
      domain.mm(), quarlo_event::kSendOscEvent, domain.getEntityId(),
      quarlo_primitive::domainEntity(quarlo_base::kDispatcherDomain), address->clone(), event->clone()));
}

}  // namespace quarlo_model

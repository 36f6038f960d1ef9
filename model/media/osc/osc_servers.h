#pragma once
#include <map>

#include "model/media/osc/osc_tool.h"

namespace quarlo_model {

// The OSC servers of the process, one a port, each shared by the controllers that listen there. What they receive goes
// to one delegate.
class OscServers {
 public:
  OscServers(Entity& delegate, platform::SocketLoop& loop) : delegate_(delegate), loop_(loop) {}

  bool setup(MemoryManager*, unsigned port, Entity* client);  // false: another program has the port
  void shutdown(unsigned port, Entity* client);               // ends the server with its last client
  void shutdownAll();
  OscTool* getOscToolAtPort(unsigned port) const;

  void transmitOscEventList(const ArrayList*);  // each by its port, to all who have sent something there
  void transmitOscEventTo(const IpPortAddr&, const OscEvent&);  // by the event's port, or else by that of the address
  void poll() {
    if (publisher_) publisher_->poll();
  }

 private:
  void end(OscTool&);

  Entity& delegate_;
  platform::SocketLoop& loop_;
  std::unique_ptr<platform::ServicePublisher> publisher_;  // outlives the servers that it announces
  std::map<unsigned, Ref<OscTool>> tools_;
};

// From any domain to one host, through the dispatcher's servers. Copies travel.
void sendOscEvent(quarlo_base::Domain&, IpPortAddr*, OscEvent*);

}  // namespace quarlo_model

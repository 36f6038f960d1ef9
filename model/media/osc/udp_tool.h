#pragma once
#include <optional>
#include <span>

#include "model/media/osc/ip_port_addr.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/entity.h"
#include "platform/service_publisher.h"
#include "platform/socket_loop.h"

namespace quarlo_model {

using quarlo_base::ArrayList;
using quarlo_base::Entity;
using quarlo_base::Ref;

// What a socket tells its delegate: messages without addresses, whose value is an Integer with an error number.
enum : unsigned {
  kUdpDidFailToSend = 9502,
  kUdpDidFailToReceive = 9504,
  kUdpDidStart = 9505,
  kUdpDidStopWithError = 9506,
  kOscEventReceived = 9507,  // the value is the OscEvent, the argument its sender's IpPortAddr
};

// A datagram socket. As a server it listens on a port of all local addresses and can answer everyone who has sent it
// something; as a client it talks to one host. It works on the thread that runs the loop.
class UdpTool : public quarlo_base::Class<UdpTool, quarlo_base::Object> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("udpt"), "UdpTool", "UdpTool"};
  static constexpr size_t kMaxDatagram = 65536;
  static constexpr size_t kMaxSources = 64;  // later hosts are heard, but not answered
  static UdpTool* newUdpTool(MemoryManager* mm, platform::SocketLoop& loop) {
    UdpTool* tool = make(mm);
    tool->loop_ = &loop;
    return tool;
  }

  void setDelegate(Entity* delegate) { delegate_ = delegate; }  // must outlive the tool
  bool isServer() const { return !hostName_; }
  bool isRunning() const { return socket_ >= 0; }
  unsigned getPort() const { return port_; }  // 0 while stopped

  // Both on a stopped tool, with a port from 1 to 65535. The delegate hears how it went.
  void startServerOnPort(unsigned port);
  void startConnectedTo(String* hostName, unsigned port);
  void stop();  // keeps the sources
  void stopWithError(int code);

  void sendDataToAllSources(std::span<const uint8_t>);
  void sendDataToAddress2(std::span<const uint8_t>, const IpPortAddr&);
  void sendData(std::span<const uint8_t>);  // to the host that a client is connected to

  void addClient(Entity*);  // once each
  void removeClient(Entity*);
  size_t numClients() const { return clients_.size(); }

  void publishOscService(platform::ServicePublisher&);  // which must outlive the announcement
  void unPublishOscService();

 protected:
  void deInit() override;
  virtual void parseDataAndNotify(const sockaddr_storage& source, std::span<const uint8_t>) {}
  void notify(unsigned eventType, quarlo_base::Object* arg = nullptr, quarlo_base::Object* value = nullptr);
  Entity* delegate() const { return delegate_; }

  platform::SocketLoop* loop_ = nullptr;

 private:
  bool setupSocketConnectedToAddress(const sockaddr_storage* address, unsigned port, int& error);
  void hostResolutionDone(const std::vector<sockaddr_storage>& addresses, unsigned port);
  void readData();
  void checkAddSource(const sockaddr_storage&);
  void notifyError(unsigned eventType, int error);
  void checkSent(ssize_t result);

  Entity* delegate_ = nullptr;
  int socket_ = -1;
  uint32_t port_ = 0;
  Ref<String> hostName_;
  std::optional<platform::HostLookup> hostLookup_;
  std::vector<Ref<IpPortAddr>> sources_;  // by host, in order of first contact
  std::vector<Ref<Entity>> clients_;
  platform::ServicePublisher* publisher_ = nullptr;
  int service_ = -1;
};

}  // namespace quarlo_model

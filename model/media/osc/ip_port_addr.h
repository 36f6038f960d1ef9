#pragma once
#include <sys/socket.h>

#include "model/runtime/base/string.h"

namespace quarlo_model {

using quarlo_base::MemoryManager;
using quarlo_base::String;

// A host and a port. The socket address stays in the process; only the number and the port are in files.
class IpPortAddr : public quarlo_base::Class<IpPortAddr, quarlo_base::Object> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("ippa"), "IpPortAddr", "IpPortAddr"};
  static IpPortAddr* newIpPortAddr(MemoryManager*, uint64_t ipNumber, unsigned port);
  static IpPortAddr* newIpPortAddr(MemoryManager*, const sockaddr_storage&, unsigned port);
  void fields(quarlo_base::Fields&) override;
  Object* clone() override { return newIpPortAddr(mm(), address_, port_); }
  bool equals(const Object*) const override;

  uint64_t getIpAddr() const { return ipNumber_; }
  void setIpAddr(uint64_t number) { ipNumber_ = number; }
  unsigned getPort() const { return port_; }
  void setPort(unsigned port) { port_ = port; }
  void setPort2(unsigned port);  // into the socket address as well
  const sockaddr_storage& getSockAddr() const { return address_; }
  void setSockAddr(const sockaddr_storage& address) { address_ = address; }

  String* getStringValue() const;                       // the host as numbers; null when it is none
  bool matches(const sockaddr_storage& address) const;  // the same host, whatever its port
  static bool socketAddressesMatch(const sockaddr_storage&, const sockaddr_storage&);

 private:
  uint64_t ipNumber_ = 0;
  sockaddr_storage address_{};
  uint32_t port_ = 0;
};

// Of an IPv4 or IPv6 address.
unsigned portOf(const sockaddr_storage&);
void setPortOf(sockaddr_storage&, unsigned port);
socklen_t lengthOf(const sockaddr_storage&);

}  // namespace quarlo_model

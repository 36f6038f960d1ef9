/*
 * Holds a host and port as a number or as a socket address, and reads, changes and compares socket
 * addresses of both IP families. The helpers choose the structure by ss_family, and whatever isn't
 * AF_INET is read as IPv6. Hosts are compared by the text that inet_ntop makes of them, which
 * leaves the port out.
 */
#include "model/media/osc/ip_port_addr.h"

#include <arpa/inet.h>

#include <cerrno>
#include <string>

namespace quarlo_model {

namespace {
const auto& ipv4(const sockaddr_storage& address) { return reinterpret_cast<const sockaddr_in&>(address); }
const auto& ipv6(const sockaddr_storage& address) { return reinterpret_cast<const sockaddr_in6&>(address); }

std::string hostText(const sockaddr_storage& address) {
  char text[INET6_ADDRSTRLEN] = "";
  const bool four = address.ss_family == AF_INET;
  const void* host = four ? static_cast<const void*>(&ipv4(address).sin_addr) : &ipv6(address).sin6_addr;
  // The call fails for a family it doesn't know, such as the zero of an address that was never
  // set. The text then stays empty, which the callers take as no host.
  if (!inet_ntop(address.ss_family, host, text, sizeof text))
    quarlo_base::print("IpPortAddr, failed to convert address to string (code=%d)\n", errno);
  return text;
}
}  // namespace

unsigned portOf(const sockaddr_storage& address) {
  return ntohs(address.ss_family == AF_INET ? ipv4(address).sin_port : ipv6(address).sin6_port);
}

void setPortOf(sockaddr_storage& address, unsigned port) {
  // Sockets keep the port in network byte order: 8000 is 0x1F40 and is stored as the bytes 1F 40.
  const in_port_t number = htons(uint16_t(port));
  if (address.ss_family == AF_INET) {
    reinterpret_cast<sockaddr_in&>(address).sin_port = number;
  } else {
    reinterpret_cast<sockaddr_in6&>(address).sin6_port = number;
  }
}

socklen_t lengthOf(const sockaddr_storage& address) {
  // Socket calls expect the size of the family's own structure, not that of the larger
  // sockaddr_storage.
  return address.ss_family == AF_INET ? sizeof(sockaddr_in) : sizeof(sockaddr_in6);
}

IpPortAddr* IpPortAddr::newIpPortAddr(MemoryManager* mm, uint64_t ipNumber, unsigned port) {
  IpPortAddr* address = make(mm);
  address->ipNumber_ = ipNumber;
  address->port_ = port;
  return address;
}

IpPortAddr* IpPortAddr::newIpPortAddr(MemoryManager* mm, const sockaddr_storage& socketAddress, unsigned port) {
  IpPortAddr* address = make(mm);
  address->address_ = socketAddress;
  address->port_ = port;
  return address;
}

void IpPortAddr::fields(quarlo_base::Fields& f) {
  f.segment();
  f.u64(ipNumber_);
  f.u32(port_);
}

void IpPortAddr::setPort2(unsigned port) {
  port_ = port;
  setPortOf(address_, port);
}

String* IpPortAddr::getStringValue() const {
  const std::string text = hostText(address_);
  return text.empty() ? nullptr : String::newFromCString(mm(), text);
}

bool IpPortAddr::socketAddressesMatch(const sockaddr_storage& a, const sockaddr_storage& b) {
  const std::string host = hostText(a);
  // Without the test for an empty text, two addresses that can't be converted would match.
  return !host.empty() && host == hostText(b);
}

bool IpPortAddr::matches(const sockaddr_storage& address) const { return socketAddressesMatch(address_, address); }

bool IpPortAddr::equals(const Object* other) const {
  const auto* address = dynamic_cast<const IpPortAddr*>(other);
  // This compares port_, not the port inside the socket address, which setPort leaves alone.
  return address && address->port_ == port_ && matches(address->address_);
}

}  // namespace quarlo_model

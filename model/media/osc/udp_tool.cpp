/*
 * Runs one non-blocking UDP socket on a SocketLoop, bound to a port as a server or connected to a
 * host as a client. Both ways of starting meet in setupSocketConnectedToAddress(), which registers
 * readData() with the loop; a client first waits for the lookup of its host name. A datagram with
 * data has its sender checked against the sources and then goes to parseDataAndNotify(), which a
 * subclass overrides. Results and errors of the socket reach the delegate through notify(), and
 * stop() leaves a tool that can be started again.
 */
#include "model/media/osc/udp_tool.h"

#include <arpa/inet.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "model/runtime/base/values.h"
#include "model/runtime/events/standard.h"

namespace quarlo_model {

using quarlo_base::Integer;

namespace {
constexpr int kServerNotSetUp = -1000;
constexpr int kDatagramsPerCall = 64;  // then the other sockets have their turn

// The form in which a socket that speaks IPv6 reaches an IPv4 host.
sockaddr_storage mappedToIpv6(const sockaddr_storage& address) {
  // Ten zero bytes, two of 0xff, then the four of the IPv4 address. The port stays 0 until the
  // caller sets it.
  sockaddr_storage mapped{};
  auto& six = reinterpret_cast<sockaddr_in6&>(mapped);
  six.sin6_family = AF_INET6;
  six.sin6_addr.s6_addr[10] = six.sin6_addr.s6_addr[11] = 0xff;
  std::memcpy(&six.sin6_addr.s6_addr[12], &reinterpret_cast<const sockaddr_in&>(address).sin_addr, 4);
  return mapped;
}
}  // namespace

void UdpTool::deInit() {
  // stop() leaves an announcement as it is, so it has to be withdrawn here.
  unPublishOscService();
  stop();
}

void UdpTool::notify(unsigned eventType, Object* arg, Object* value) {
  if (delegate_)
    delegate_->handleEvent(quarlo_event::StandardMessage::newStandardMsg(mm(), eventType, {}, {}, arg, value));
}

void UdpTool::notifyError(unsigned eventType, int error) {
  notify(eventType, nullptr, Integer::newInteger(mm(), error));
}

// Start and stop ------------------------------------------------------------------------------------------------------

void UdpTool::startServerOnPort(unsigned port) {
  int error = 0;
  const bool possible = port >= 1 && port <= UINT16_MAX && !isRunning();
  // A port out of range and a tool that runs already end here too, and stopWithError() then closes
  // the socket that it had.
  if (!possible || !setupSocketConnectedToAddress(nullptr, port, error)) return stopWithError(kServerNotSetUp);
  // Set before the notification, so that the delegate can read getPort() in it.
  port_ = port;
  debug("UdpTool did start w/ address\n");
  notify(kUdpDidStart);
}

void UdpTool::startConnectedTo(String* hostName, unsigned port) {
  if (!hostName || port < 1 || port > UINT16_MAX || isRunning() || hostLookup_) return;
  // Held from now on, so isServer() is false while the lookup still runs.
  hostName_ = hostName;
  port_ = port;
  hostLookup_.emplace(*loop_, hostName->str(), uint16_t(port), [this, port](int error, const auto& addresses) {
    if (error) return stopWithError(1);
    hostResolutionDone(addresses, port);
  });
}

void UdpTool::hostResolutionDone(const std::vector<sockaddr_storage>& addresses, unsigned port) {
  int error = 0;
  // Takes the first IPv4 address that works. Connecting a UDP socket sends nothing and only fixes
  // the peer, so success does not tell whether the host listens.
  const bool connected = std::any_of(addresses.begin(), addresses.end(), [&](const sockaddr_storage& address) {
    return address.ss_family == AF_INET && setupSocketConnectedToAddress(&address, port, error);
  });
  if (!connected) return stopWithError(1);
  hostLookup_.reset();
  notify(kUdpDidStart);
}

bool UdpTool::setupSocketConnectedToAddress(const sockaddr_storage* address, unsigned port, int& error) {
  constexpr int kKind = SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK;
  int family = AF_INET6;
  int fd = socket(family, kKind, 0);
  if (fd < 0) fd = socket(family = AF_INET, kKind, 0);
  if (fd < 0) {
    error = errno;
    return false;
  }
  const int no = 0;
  // Lets the one IPv6 socket serve IPv4 hosts as well, whatever the system's default is.
  if (family == AF_INET6) setsockopt(fd, IPPROTO_IPV6, IPV6_V6ONLY, &no, sizeof no);

  int result;
  if (address) {
    sockaddr_storage peer = family == AF_INET6 && address->ss_family == AF_INET ? mappedToIpv6(*address) : *address;
    setPortOf(peer, port);
    debug("UdpTool::setupSocketConnectedToAddress, CONNECT\n");
    result = ::connect(fd, reinterpret_cast<const sockaddr*>(&peer), lengthOf(peer));
  } else {
    sockaddr_storage any{};
    any.ss_family = sa_family_t(family);
    setPortOf(any, port);
    debug("UdpTool::setupSocketConnectedToAddress, BIND\n");
    result = ::bind(fd, reinterpret_cast<const sockaddr*>(&any), lengthOf(any));
  }
  if (result < 0) {
    // Saved first, as close() may change errno.
    error = errno;
    close(fd);
    return false;
  }
  socket_ = fd;
  loop_->add(fd, [this] { readData(); });
  return true;
}

void UdpTool::stop() {
  port_ = 0;
  hostName_ = nullptr;
  hostLookup_.reset();
  if (socket_ < 0) return;
  // Out of the loop before the close: the system may give the same number to the next socket that
  // is opened.
  loop_->remove(socket_);
  close(std::exchange(socket_, -1));
}

void UdpTool::stopWithError(int code) {
  // Comes first, so that the delegate finds a stopped tool when it hears of the error.
  stop();
  debug("UdpTool stop w error: %d\n", code);
  notifyError(kUdpDidStopWithError, code);
}

// Receiving -----------------------------------------------------------------------------------------------------------

void UdpTool::readData() {
  const Ref<UdpTool> keep = this;  // the delegate may let it go
  uint8_t buffer[kMaxDatagram];
  // With 100 datagrams waiting, 64 are read and 36 stay in the socket. isRunning() is asked each
  // time because the delegate may stop the tool in between.
  for (int i = 0; i < kDatagramsPerCall && isRunning(); ++i) {
    sockaddr_storage sender{};
    socklen_t length = sizeof sender;
    const ssize_t size = recvfrom(socket_, buffer, sizeof buffer, 0, reinterpret_cast<sockaddr*>(&sender), &length);
    if (size < 0) {
      // EAGAIN is the usual end: nothing more is waiting.
      if (errno != EAGAIN && errno != EINTR) notifyError(kUdpDidFailToReceive, errno);
      return;
    }
    if (size == 0) {
      // Zero bytes are an empty datagram here, not the end of a connection as with TCP, so reading
      // goes on.
      notifyError(kUdpDidFailToReceive, EPIPE);
      continue;
    }
    checkAddSource(sender);
    parseDataAndNotify(sender, {buffer, size_t(size)});
  }
}

void UdpTool::checkAddSource(const sockaddr_storage& sender) {
  const bool known =
      std::any_of(sources_.begin(), sources_.end(), [&](IpPortAddr* one) { return one->matches(sender); });
  if (known || sources_.size() == kMaxSources) return;
  debug("UdpTool.checkAddOscSourceAddr, add port: %u\n", portOf(sender));
  // Kept with the port that the datagram came from, so what is sent to all sources goes back
  // there.
  sources_.push_back(IpPortAddr::newIpPortAddr(mm(), sender, portOf(sender)));
}

// Sending -------------------------------------------------------------------------------------------------------------

void UdpTool::checkSent(ssize_t result) {
  // A stopped tool has -1 for its socket, so sending with it fails with EBADF and is reported
  // here.
  if (result <= 0) notifyError(kUdpDidFailToSend, result < 0 ? errno : EPIPE);
}

void UdpTool::sendDataToAllSources(std::span<const uint8_t> data) {
  for (size_t i = 0; i < sources_.size(); ++i) sendDataToAddress2(data, *sources_[i]);
}

void UdpTool::sendDataToAddress2(std::span<const uint8_t> data, const IpPortAddr& to) {
  sockaddr_storage address = to.getSockAddr();
  setPortOf(address, to.getPort());
  checkSent(
      sendto(socket_, data.data(), data.size(), 0, reinterpret_cast<const sockaddr*>(&address), lengthOf(address)));
}

void UdpTool::sendData(std::span<const uint8_t> data) { checkSent(::send(socket_, data.data(), data.size(), 0)); }

// Clients and announcement --------------------------------------------------------------------------------------------

void UdpTool::addClient(Entity* client) {
  if (std::find(clients_.begin(), clients_.end(), client) == clients_.end()) clients_.push_back(client);
  debug("UdpTool.addClient: %p numClients: %zu\n", static_cast<void*>(client), clients_.size());
}

void UdpTool::removeClient(Entity* client) {
  std::erase_if(clients_, [client](Entity* one) { return one == client; });
  debug("UdpTool.removeClient: %p numClients: %zu\n", static_cast<void*>(client), clients_.size());
}

void UdpTool::publishOscService(platform::ServicePublisher& publisher) {
  publisher_ = &publisher;
  service_ = publisher.publish("Kaleidorum 4, Port: " + std::to_string(port_), "_osc._udp", uint16_t(port_));
  if (service_ < 0) debug("UdpTool.netServiceError: %d\n", service_);
}

void UdpTool::unPublishOscService() {
  if (!publisher_) return;
  debug("UdpTool.unPublishOscService\n");
  // Both members are cleared, so a second call does nothing, such as the one from deInit() after
  // OscServers::end().
  std::exchange(publisher_, nullptr)->withdraw(std::exchange(service_, -1));
}

}  // namespace quarlo_model

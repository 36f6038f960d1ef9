/*
 * Tests a loop that watches descriptors and runs their callbacks, host lookups that answer through
 * such a loop, and the publishing of services. Callbacks run only inside runOnce(), so the tests
 * decide when something happens by calling it.
 */
#include "platform/socket_loop.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <optional>

#include "platform/host_time.h"
#include "platform/service_publisher.h"

using namespace platform;

namespace {

// A descriptor that is ready to read from give() until take(), which lets a test choose what the
// loop sees.
struct Signal {
  int fd = eventfd(0, EFD_NONBLOCK);
  ~Signal() { close(fd); }
  void give() const { eventfd_write(fd, 1); }
  void take() const {
    eventfd_t value;
    eventfd_read(fd, &value);
  }
};

TEST(SocketLoop, ReturnsAtOnceWithNothingToWatch) {
  SocketLoop loop;
  const uint64_t begin = hostTime();
  // With nothing watched, no event could end the wait, so the timeout is not used.
  EXPECT_FALSE(loop.runOnce(5000));
  EXPECT_LT(hostTime() - begin, 2'000'000'000u);
}

TEST(SocketLoop, RunsOneCallbackATimeAndHidesNobody) {
  SocketLoop loop;
  Signal busy, quiet, last;
  std::string order;
  loop.add(busy.fd, [&] { order += 'b'; });  // stays ready
  loop.add(quiet.fd, [&] {
    quiet.take();
    order += 'q';
  });
  loop.add(last.fd, [&] {
    order += 'l';
    loop.remove(busy.fd);
    loop.remove(last.fd);  // its own
  });
  EXPECT_FALSE(loop.runOnce(0));
  busy.give();
  quiet.give();
  last.give();
  // The first pass runs b, the second q although b is still ready, and the third l, which removes
  // busy and itself. The fourth finds nothing ready, so the order stays "bql".
  for (int i = 0; i < 4; ++i) loop.runOnce(0);
  EXPECT_EQ(order, "bql");
}

TEST(HostLookup, AnswersOnTheLoopsThread) {
  SocketLoop loop;
  std::optional<HostLookup> good, bad, forgotten;
  int found = 0, failed = 0;
  good.emplace(loop, "127.0.0.1", uint16_t{8000}, [&](int error, const std::vector<sockaddr_storage>& addresses) {
    ASSERT_EQ(error, 0);
    const auto& address = reinterpret_cast<const sockaddr_in&>(addresses.at(0));
    EXPECT_EQ(ntohs(address.sin_port), 8000);
    EXPECT_EQ(ntohl(address.sin_addr.s_addr), INADDR_LOOPBACK);
    good.reset();
    ++found;
  });
  bad.emplace(loop, "no such host", uint16_t{1}, [&](int error, const auto&) { failed += error != 0; });
  forgotten.emplace(loop, "127.0.0.1", uint16_t{1}, [&](int, const auto&) { FAIL(); });
  // Dropped before the loop has run, so its callback must not be called any more.
  forgotten.reset();
  // Lookups take an unknown time, so the loop runs until both have answered, 200 times at most.
  for (int i = 0; i < 200 && !(found && failed); ++i) loop.runOnce(100);
  EXPECT_EQ(found, 1);
  EXPECT_EQ(failed, 1);
}

// Nothing is compared, as a machine may or may not have a daemon. The calls only have to return,
// even for the number -1, which no service has.
TEST(ServicePublisher, WorksWithAndWithoutADaemon) {
  const auto publisher = ServicePublisher::open();
  const int service = publisher->publish("Kaleidorum 4, Port: 8000", "_osc._udp", 8000);
  publisher->poll();
  publisher->withdraw(service);
  publisher->withdraw(-1);
}

}  // namespace

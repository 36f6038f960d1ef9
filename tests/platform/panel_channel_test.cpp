/*
 * Exercises a two-ended message channel: a device creates it under a signature, and a panel
 * attaches by the same signature. The fixture makes the device end for each test, and connect()
 * attaches a panel and lets both ends notice each other through state(). The tests check that
 * messages arrive whole and in order, that one panel is served at a time, and that a panel killed
 * in another process leaves the device usable.
 */
#include "platform/panel_channel.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <numeric>
#include <string>
#include <thread>
#include <vector>

using namespace platform;

namespace {

using Bytes = std::vector<uint8_t>;
constexpr unsigned kPipes[] = {65536, 8192};

class PanelChannelTest : public testing::Test {
 protected:
  const std::string signature = "Test" + std::to_string(getpid());
  std::unique_ptr<PanelChannel> device = PanelChannel::create(signature, kPipes);

  // The order matters: the device's state() takes up the newcomer, and only then can the panel's
  // state() report the outcome. It is thus more than a getter and has to be called for a
  // connection to come about.
  std::unique_ptr<PanelChannel> connect() {
    auto panel = PanelChannel::attach(signature);
    device->state();
    panel->state();
    return panel;
  }
  static Bytes read(PanelChannel& channel, unsigned pipe) {
    // As large as the bigger pipe, so that a message of either pipe fits. A read of 0 bytes gives
    // an empty message, which means that nothing waits.
    Bytes message(65536);
    message.resize(channel.read(pipe, message));
    return message;
  }
};

TEST_F(PanelChannelTest, CarriesWholeMessagesBothWays) {
  ASSERT_NE(device, nullptr);
  EXPECT_EQ(PanelChannel::attach("Nobody"), nullptr);
  EXPECT_EQ(PanelChannel::create(signature, kPipes), nullptr);  // there is one
  EXPECT_EQ(device->state(), ChannelState::waiting);
  EXPECT_FALSE(device->send(0, Bytes{1}));

  const auto panel = connect();
  EXPECT_EQ(device->state(), ChannelState::connected);
  EXPECT_EQ(panel->state(), ChannelState::connected);
  Bytes large(65535);
  std::iota(large.begin(), large.end(), uint8_t{0});
  for (int round = 0; round < 5; ++round) {
    ASSERT_TRUE(device->fits(0, large.size()));
    ASSERT_TRUE(device->send(0, large));
    // 65535 bytes in a pipe of 65536 leave no room for 2000 more. The refused message leaves no
    // part behind, as the second read below finds nothing, and the next round shows that reading
    // gives the room back.
    EXPECT_FALSE(device->fits(0, 2000));
    EXPECT_FALSE(device->send(0, Bytes(2000)));
    EXPECT_EQ(read(*panel, 0), large);
    EXPECT_TRUE(read(*panel, 0).empty());
  }
  EXPECT_TRUE(panel->send(1, Bytes{2}));
  EXPECT_TRUE(panel->send(1, Bytes{1, 1}));
  EXPECT_EQ(read(*device, 1), (Bytes{2}));
  EXPECT_EQ(read(*device, 1), (Bytes{1, 1}));
  EXPECT_FALSE(panel->send(2, Bytes{1}));
}

TEST_F(PanelChannelTest, TakesOnePanelAfterTheOther) {
  auto first = connect();
  const auto second = connect();
  EXPECT_EQ(second->state(), ChannelState::broken);
  EXPECT_EQ(first->state(), ChannelState::connected);
  first->send(0, Bytes{1});
  device->send(0, Bytes{2});
  first.reset();
  EXPECT_EQ(device->state(), ChannelState::waiting);
  const auto third = connect();
  third->send(0, Bytes{3});
  EXPECT_EQ(read(*device, 0), (Bytes{3}));  // nothing that was meant for the panel before, or came from it
  EXPECT_TRUE(read(*third, 0).empty());
  device.reset();
  EXPECT_EQ(third->state(), ChannelState::broken);
}

TEST_F(PanelChannelTest, OutlivesACrashedPanel) {
  const pid_t child = fork();
  if (child == 0) {
    // Should the test die first, the child goes too instead of waiting in pause() for good.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    auto panel = PanelChannel::attach(signature);
    while (panel->state() != ChannelState::connected) usleep(1000);
    // A refused send adds 0 to i, so the same message is tried again until the device has made
    // room. Message 301, for example, is two bytes of 45. No two-byte message is filled with 0xff,
    // so none looks like the end mark.
    for (uint32_t i = 0; i < 2'000;) i += panel->send(0, Bytes(1 + i % 300, uint8_t(i)));
    while (!panel->send(0, Bytes{0xff, 0xff})) usleep(1000);
    pause();
  }
  unsigned next = 0, wrong = 0;
  for (Bytes message; message != Bytes{0xff, 0xff};) {
    device->state();
    message = read(*device, 0);
    if (message.empty() || message == Bytes{0xff, 0xff}) continue;
    wrong += message != Bytes(1 + next % 300, uint8_t(next));
    ++next;
  }
  EXPECT_EQ(next, 2'000u);
  EXPECT_EQ(wrong, 0u);
  kill(child, SIGKILL);
  // Only after this is the child surely gone, without having run any destructor.
  waitpid(child, nullptr, 0);
  EXPECT_EQ(device->state(), ChannelState::waiting);
  EXPECT_EQ(connect()->state(), ChannelState::connected);
}

}  // namespace

/*
 * Shares one JACK client in the process. get() opens it, sets its callbacks and activates it; from
 * then on the server's thread runs cycle(), which leads each block through the parts. Other
 * threads ask the server under mutex_ and look at alive_ first, which falls when the server ends
 * or the client is closed. gClient is weak, so the client goes with its last holder. Whichever of
 * close() and abandon() sets closing_ first does the closing, and it happens once.
 */
#include "platform/jack_client.h"

#include <dlfcn.h>

#include <cerrno>

#include <algorithm>
#include <cstdlib>

#include "platform/host_time.h"
#include "platform/inside_host.h"

namespace platform {
namespace {
std::mutex gMutex;
std::weak_ptr<JackClient> gClient;
void ignore(const char*) {}

// "No server" is no error here. The process has one handler of each kind: a host gets its own back.
jack_client_t* openQuietly(const std::string& name) {
  using Handler = void (*)(const char*);
  const auto* current = static_cast<Handler*>(dlsym(RTLD_DEFAULT, "jack_error_callback"));  // not each library tells
  const Handler before = current ? *current : nullptr;
  const bool guest = runsInsideHost();
  // A host's error handler is replaced only if it is known, because otherwise it couldn't be put
  // back. Its info handler is left alone.
  if (!guest || before) jack_set_error_function(ignore);
  if (!guest) jack_set_info_function(ignore);
  jack_client_t* client = jack_client_open(name.c_str(), JackNoStartServer, nullptr);
  if (guest && before) jack_set_error_function(before);
  return client;
}
}  // namespace

std::shared_ptr<JackClient> JackClient::current() {
  std::lock_guard lock(gMutex);
  auto client = gClient.lock();
  return client && client->alive_ ? client : nullptr;
}

std::shared_ptr<JackClient> JackClient::get(const std::string& nameForNewClient) {
  std::lock_guard lock(gMutex);
  if (auto client = gClient.lock()) {
    if (client->alive_) return client;
    // The library serves no new client beside a dead one, which ends after its last cycle.
    if (client->parts.isWalked() || !client->close()) return nullptr;
  }
  auto fresh = std::shared_ptr<JackClient>(new JackClient);
  JackClient& client = *fresh;
  client.jack_ = openQuietly(nameForNewClient);
  if (!client.jack_) return nullptr;

  // Must come before ports() below, which finds nothing while this is false.
  client.alive_ = true;
  client.rate_ = jack_get_sample_rate(client.jack_);
  // Ports that play are inputs as JACK sees them. The first one's latency stands for them all.
  if (const auto outputs = client.ports(JACK_DEFAULT_AUDIO_TYPE, JackPortIsInput | JackPortIsPhysical);
      !outputs.empty())
    client.playback_ = jack_port_by_name(client.jack_, outputs[0].c_str());
  // JACK takes callbacks only from a client that isn't active yet, so all are set before
  // jack_activate().
  jack_set_process_callback(
      client.jack_, [](jack_nframes_t frames, void* arg) { return static_cast<JackClient*>(arg)->cycle(frames); },
      &client);
  // The ports of a program that quits are said to go while they are still listed. They are gone when it is.
  jack_set_client_registration_callback(
      client.jack_, [](const char*, int, void* arg) { ++static_cast<JackClient*>(arg)->portChanges_; }, &client);
  jack_set_freewheel_callback(
      client.jack_, [](int on, void* arg) { static_cast<JackClient*>(arg)->freewheeling_ = on != 0; }, &client);
  jack_set_port_registration_callback(
      client.jack_, [](jack_port_id_t id, int on, void* arg) { static_cast<JackClient*>(arg)->portChanged(id, on); },
      &client);
  jack_set_xrun_callback(
      client.jack_, [](void* arg) { return ++static_cast<JackClient*>(arg)->xruns_, 0; }, &client);
  jack_on_shutdown(
      client.jack_, [](void* arg) { static_cast<JackClient*>(arg)->serverEnded(); }, &client);
  jack_get_buffer_size(client.jack_);  // asked first while it is being activated, PipeWire gives its usual size
  if (jack_activate(client.jack_) != 0) return nullptr;
  // Published only now: a client that couldn't be activated is closed by its destructor and never
  // seen by current().
  gClient = fresh;
  return fresh;
}

JackClient::~JackClient() { close(); }

// On a thread of the library's, which goes on with the server's last notices.
void JackClient::serverEnded() {
  // The exchange lets only one caller through, as a promise can be kept just once. It is kept when
  // the thread has ended, not when this returns, so close() can wait for the library's last steps.
  if (alive_.exchange(false)) lastNotice_.set_value_at_thread_exit();
}

// The thread holds its own reference, so the client outlives its other users until it is closed.
// The destructor then finds closing_ set and does nothing more.
void JackClient::abandon(std::shared_ptr<JackClient> client) {
  client->alive_ = false;
  if (client->closing_.exchange(true)) return;
  std::thread([client = std::move(client)] { client->finishClosing(); }).detach();
}

bool JackClient::close() {
  const bool serverIsThere = alive_.exchange(false);
  // A second caller gets false while the first is still closing, and true afterwards. get() relies
  // on this to open no new client too early.
  if (closing_.exchange(true)) return closed_;
  // Closing ends that thread wherever it is. A lock that it held then would never be free again.
  constexpr std::chrono::milliseconds kLongestEnd(500);
  if (jack_ && !serverIsThere) lastNotice_.get_future().wait_for(kLongestEnd);
  finishClosing();
  return true;
}

// alive_ is false by now. Taking the lock and dropping it lets calls under way finish, and later
// ones leave jack_ alone.
void JackClient::finishClosing() {
  { const std::lock_guard callsUnderWay(mutex_); }
  if (jack_) jack_client_close(jack_);  // without the lock: nobody else may wait for the server
  closed_ = true;
}

int JackClient::cycle(unsigned frames) noexcept {
  // The server's clock is not ours, and the two drift. A reading that was interrupted half-way doesn't count.
  const uint64_t before = hostTime(), theirs = jack_get_time() * 1000, after = hostTime();
  // The server's reading is taken to lie midway: between 1'000'000 and 1'010'000 that is
  // 1'005'000, so a reading of 400'000 gives an offset of 605'000. If the two are 20 µs or more
  // apart, the former offset stays; the first reading counts however long it took.
  if (after - before < 20'000 || clockOffsetNs_ == 0) clockOffsetNs_ = int64_t(before + (after - before) / 2 - theirs);

  jack_nframes_t firstFrame = 0;
  // The present time stands in if no cycle times are written below.
  jack_time_t begin = theirs / 1000, end = 0;
  float period = 0;
  jack_get_cycle_times(jack_, &firstFrame, &begin, &end, &period);
  jack_latency_range_t latency{0, 0};
  if (playback_) jack_port_get_latency_range(playback_, JackPlaybackLatency, &latency);

  JackCycle now{frames, rate_, uint64_t(int64_t(begin * 1000) + clockOffsetNs_), 0, xruns_};
  // At least one block ahead, even when no latency is reported: 256 frames at 48000 make it
  // 5'333'333 ns after beginNs.
  now.soundsNs = now.at(now.beginNs, std::max(latency.max, frames));
  // Parts may be added or removed between these walks, so a new one can get render() without a
  // receive() before it.
  parts.walk([&](JackPart& part) { part.receive(now); });
  parts.walk([&](JackPart& part) { part.render(now); });
  parts.walk([&](JackPart& part) { part.send(now); });
  return 0;
}

// If "in" is refused, "in 2" is tried, and so on up to "in 99".
jack_port_t* JackClient::addPort(const std::string& name, const char* type, unsigned long flags) {
  std::lock_guard lock(mutex_);
  jack_port_t* port = nullptr;
  for (int number = 1; alive_ && !port && number < 100; ++number)
    port =
        jack_port_register(jack_, (number == 1 ? name : name + " " + std::to_string(number)).c_str(), type, flags, 0);
  return port;
}

void JackClient::removePort(jack_port_t* port) {
  std::lock_guard lock(mutex_);
  if (alive_ && port) jack_port_unregister(jack_, port);
}

bool JackClient::connect(const std::string& source, const std::string& destination) {
  std::lock_guard lock(mutex_);
  if (!alive_) return false;
  const int result = jack_connect(jack_, source.c_str(), destination.c_str());
  // EEXIST means that the two are connected already, which is as good.
  return result == 0 || result == EEXIST;
}

std::vector<std::string> JackClient::ports(const char* type, unsigned long flags) {
  std::lock_guard lock(mutex_);
  std::vector<std::string> names;
  const char** list = alive_ ? jack_get_ports(jack_, nullptr, type, flags) : nullptr;
  // The colon belongs to the comparison: without it, ports of a client whose name merely begins
  // like ours would be left out as well.
  const std::string own = list ? jack_get_client_name(jack_) + std::string(":") : "";
  for (const char** name = list; name && *name; ++name)
    if (!std::string_view(*name).starts_with(own)) names.emplace_back(*name);
  if (list) jack_free(list);
  return names;
}

void JackClient::portChanged(jack_port_id_t id, bool came) {
  std::lock_guard lock(arrivalsMutex_);
  // Keeps the count from before this change. Someone who read 5 from portChanges() finds the next
  // port stored with 5, and portsThatCameSince(5) includes it.
  const unsigned before = portChanges_++;
  if (came) arrivals_[id] = before;
}

std::vector<std::string> JackClient::portsThatCameSince(unsigned portChanges) {
  std::unique_lock arrivalsLock(arrivalsMutex_);
  // Copied so that the two locks are never held together; a wait for the server under mutex_ then
  // can't hold up portChanged().
  const auto arrivals = arrivals_;
  arrivalsLock.unlock();

  std::lock_guard lock(mutex_);
  std::vector<std::string> names;
  for (const auto& [id, when] : arrivals)
    if (const jack_port_t* port = alive_ && when >= portChanges ? jack_port_by_id(jack_, id) : nullptr)
      names.emplace_back(jack_port_name(port));
  return names;
}

std::string JackClient::alias(const std::string& port, int number) {
  std::lock_guard lock(mutex_);
  jack_port_t* found = alive_ ? jack_port_by_name(jack_, port.c_str()) : nullptr;
  if (!found) return "";
  std::string texts[2] = {std::string(unsigned(jack_port_name_size()), 0),
                          std::string(unsigned(jack_port_name_size()), 0)};
  char* const aliases[2] = {texts[0].data(), texts[1].data()};
  // The number must be 0 or 1. c_str() cuts the text at its first zero, as the buffer has the full
  // length of a name.
  return jack_port_get_aliases(found, aliases) > number ? texts[number].c_str() : "";
}

unsigned JackClient::blockFrames() {
  std::lock_guard lock(mutex_);
  return alive_ ? jack_get_buffer_size(jack_) : 0;
}

}  // namespace platform

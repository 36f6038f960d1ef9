/*
 * Announces services through the Avahi daemon, or accepts the calls and does nothing when no Avahi
 * client can be made. publish() stores a service in a map before it announces it, so the entry
 * outlives a daemon that is away or restarts. The client's callback announces the stored services
 * again once the daemon runs and drops their groups in its other states. Later answers arrive
 * inside poll(), so it has to be called regularly, and on the thread that publishes: nothing here
 * is locked.
 */
#include "platform/service_publisher.h"

#include <avahi-client/client.h>
#include <avahi-client/publish.h>
#include <avahi-common/alternative.h>
#include <avahi-common/error.h>
#include <avahi-common/malloc.h>
#include <avahi-common/simple-watch.h>

#include <map>
#include <utility>

namespace platform {
namespace {

class NoPublisher final : public ServicePublisher {
 public:
  int publish(const std::string&, const std::string&, uint16_t) override { return -1; }
  void withdraw(int) override {}
  void poll() override {}
};

class AvahiPublisher final : public ServicePublisher {
 public:
  AvahiPublisher() : poll_(avahi_simple_poll_new()) { connect(); }
  ~AvahiPublisher() override {
    if (client_) avahi_client_free(client_);  // with all its groups
    if (poll_) avahi_simple_poll_free(poll_);
  }
  bool works() const { return client_; }

  int publish(const std::string& name, const std::string& type, uint16_t port) override {
    if (!client_) return -1;
    const auto [service, added] = services_.try_emplace(++last_, Service{name, type, port, nullptr});
    // A false answer counts as failure only while the daemon runs. With the daemon away the
    // service stays stored under its number, and stateChanged announces it later.
    if (!announce(service->second) && avahi_client_get_state(client_) == AVAHI_CLIENT_S_RUNNING) {
      withdraw(last_);
      return -1;
    }
    return last_;
  }

  void withdraw(int number) override {
    const auto service = services_.find(number);
    if (service == services_.end()) return;
    if (service->second.group) avahi_entry_group_free(service->second.group);
    services_.erase(service);
  }

  void poll() override {
    if (client_) avahi_simple_poll_iterate(poll_, 0);
    if (client_ && avahi_client_get_state(client_) == AVAHI_CLIENT_FAILURE) {  // the daemon went: wait for the next one
      // A failed client doesn't recover, so a new one takes its place. stateChanged has freed and
      // cleared the groups by then; a group kept beyond this call would belong to a freed client.
      avahi_client_free(std::exchange(client_, nullptr));
      connect();
    }
  }

 private:
  struct Service {
    std::string name, type;
    uint16_t port;
    AvahiEntryGroup* group;  // null while the daemon is away
  };

  void connect() {
    if (!poll_) return;
    // Without a system bus it fails at once. stateChanged may have seen the client already, so take the answer.
    client_ = avahi_client_new(avahi_simple_poll_get(poll_), AVAHI_CLIENT_NO_FAIL, stateChanged, this, nullptr);
  }

  // Runs inside avahi_client_new too, before that has answered.
  static void stateChanged(AvahiClient* client, AvahiClientState state, void* context) {
    auto& self = *static_cast<AvahiPublisher*>(context);
    // announce() below uses client_, which avahi_client_new has not returned yet when it calls
    // this for the first time.
    self.client_ = client;
    for (auto& [number, service] : self.services_) {
      if (state == AVAHI_CLIENT_S_RUNNING) {
        self.announce(service);
      } else if (service.group) {
        avahi_entry_group_free(std::exchange(service.group, nullptr));
      }
    }
  }

  static void groupChanged(AvahiEntryGroup* group, AvahiEntryGroupState state, void* context) {
    auto& self = *static_cast<AvahiPublisher*>(context);
    // Names taken elsewhere on the network show up only here, after the commit; announce() itself
    // sees just the collisions that the daemon knows at once.
    if (state != AVAHI_ENTRY_GROUP_COLLISION) return;
    for (auto& [number, service] : self.services_) {
      if (service.group != group) continue;
      self.rename(service);
      self.announce(service);
    }
  }

  bool announce(Service& service) {
    if (avahi_client_get_state(client_) != AVAHI_CLIENT_S_RUNNING) return false;
    if (!service.group) service.group = avahi_entry_group_new(client_, groupChanged, this);
    if (!service.group) return false;
    // Starts out as a collision so that the body runs at least once. Each further round tries the
    // next name, such as "Name #2" after "Name".
    for (int error = AVAHI_ERR_COLLISION; error == AVAHI_ERR_COLLISION;) {
      // Empties the group, so that a repeated announcement doesn't add to an earlier entry.
      avahi_entry_group_reset(service.group);
      error = avahi_entry_group_add_service(service.group, AVAHI_IF_UNSPEC, AVAHI_PROTO_UNSPEC, AvahiPublishFlags(0),
                                            service.name.c_str(), service.type.c_str(), nullptr, nullptr, service.port,
                                            nullptr);
      if (error == AVAHI_ERR_COLLISION) {
        rename(service);
      } else if (error < 0) {
        return false;
      }
    }
    return avahi_entry_group_commit(service.group) == 0;
  }

  static void rename(Service& service) {
    char* const free = avahi_alternative_service_name(service.name.c_str());
    service.name = free;
    avahi_free(free);
  }

  AvahiSimplePoll* poll_;
  AvahiClient* client_ = nullptr;
  std::map<int, Service> services_;
  int last_ = 0;
};

}  // namespace

std::unique_ptr<ServicePublisher> ServicePublisher::open() {
  auto avahi = std::make_unique<AvahiPublisher>();
  if (avahi->works()) return avahi;
  return std::make_unique<NoPublisher>();
}

}  // namespace platform

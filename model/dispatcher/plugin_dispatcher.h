#pragma once
#include <array>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

#include "model/dispatcher/engine_links.h"
#include "model/dispatcher/pass_thread.h"

namespace quarlo_model {

// The dispatcher that all plug-in instances of a process share, with its thread. It lives as long as one of them.
class PluginDispatcher {
 public:
  static std::shared_ptr<PluginDispatcher> get(ProductFlag kind, const std::function<Surroundings()>& surroundings);
  PluginDispatcher(ProductFlag kind, Surroundings);  // get() makes it

  Dispatcher& getDispatcher() { return dispatcher_; }

  // An instance has two domains, whose numbers go together: an engine from 20 on, a user interface from 60 on.
  struct DomainIds {
    unsigned engine, ui;
  };
  std::optional<DomainIds> reserveDomainIds();  // none: there are 40 instances
  void releaseDomainIds(DomainIds);

  // Between the two, and both with the dispatcher. After the end of the links they can go.
  void connect(Domain& engine, Domain& ui);
  void disconnect(Domain& engine);

 private:
  static constexpr unsigned kMaxInstances = quarlo_base::kFirstPluginUiDomain - quarlo_base::kFirstPluginRenderDomain;

  std::mutex idsMutex_;
  std::array<bool, kMaxInstances> idsInUse_{};
  unsigned nextId_ = 0;

  quarlo_base::MemoryManager memory_;
  Dispatcher dispatcher_;
  std::map<unsigned, EngineLinks> links_;  // by the engine's domain
  PassThread thread_;                      // ends first
};

}  // namespace quarlo_model

/*
 * Gives the plug-in instances of a process one dispatcher, made by the first and run by a thread
 * of its own. An instance reserves a pair of domain numbers, connects its two domains, and at its
 * end disconnects and gives the numbers back. Links change between passes, while the numbers have
 * their own mutex.
 */
#include "model/dispatcher/plugin_dispatcher.h"

#include "model/library/class_register.h"

namespace quarlo_model {

std::shared_ptr<PluginDispatcher> PluginDispatcher::get(ProductFlag kind,
                                                        const std::function<Surroundings()>& surroundings) {
  static std::mutex mutex;
  // Being weak, this doesn't keep the dispatcher alive; after the last owner has gone, the next
  // call makes another.
  static std::weak_ptr<PluginDispatcher> ofProcess;
  const std::lock_guard lock(mutex);  // a second instance waits until the dispatcher of the first is whole
  std::shared_ptr<PluginDispatcher> dispatcher = ofProcess.lock();
  if (dispatcher) return dispatcher;
  registerClasses(true);
  ofProcess = dispatcher = std::make_shared<PluginDispatcher>(kind, surroundings());
  return dispatcher;
}

PluginDispatcher::PluginDispatcher(ProductFlag kind, Surroundings surroundings)
    : dispatcher_(memory_, unsigned(kind) | kPluginProduct, std::move(surroundings)),
      thread_(std::chrono::milliseconds(2), [this] { dispatcher_.pass(1); }) {
  dispatcher_.callBetweenPasses([this] { dispatcher_.startSampleThread(); });
}

// A number that was just given back is the last to be given again.
std::optional<PluginDispatcher::DomainIds> PluginDispatcher::reserveDomainIds() {
  const std::lock_guard lock(idsMutex_);
  for (unsigned i = 0; i < kMaxInstances; ++i) {
    // The search begins after the number given last and wraps round: after 39, nextId_ is 40 and
    // 40 % 40 is 0.
    const unsigned id = (nextId_ + i) % kMaxInstances;
    if (idsInUse_[id]) continue;
    idsInUse_[id] = true;
    nextId_ = id + 1;
    return DomainIds{quarlo_base::kFirstPluginRenderDomain + id, quarlo_base::kFirstPluginUiDomain + id};
  }
  return {};
}

void PluginDispatcher::releaseDomainIds(DomainIds ids) {
  const std::lock_guard lock(idsMutex_);
  idsInUse_[ids.engine - quarlo_base::kFirstPluginRenderDomain] = false;
}

// If the engine already has links, try_emplace leaves them as they are.
void PluginDispatcher::connect(Domain& engine, Domain& ui) {
  dispatcher_.callBetweenPasses(
      [&] { links_.try_emplace(engine.getDomainId(), dispatcher_, engine, EngineLinks::Peers{&ui}); });
}

void PluginDispatcher::disconnect(Domain& engine) {
  dispatcher_.callBetweenPasses([&] { links_.erase(engine.getDomainId()); });
}

}  // namespace quarlo_model

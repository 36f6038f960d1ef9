/*
 * Connects an engine, its dispatcher and whichever peers are present as pairs of domains,
 * recording each pair as it is made. The destructor undoes the pairs in reverse order. Then the
 * dispatcher forgets the engine's context, found by the domain id that was saved at the start.
 */
#include "model/dispatcher/engine_links.h"

#include "model/engine/engine.h"

namespace quarlo_model {

EngineLinks::EngineLinks(Dispatcher& dispatcher, Domain& engine, const Peers& peers)
    : dispatcher_(dispatcher), engineDomain_(engine.getDomainId()) {
  link(&dispatcher, &engine, kServed | kWithBackdoor);
  link(&dispatcher, peers.ui);
  link(&engine, peers.ui);
  link(&dispatcher, peers.takeRecorder);
  link(peers.takeRecorder, &engine, kWithBackdoor);
  link(peers.takeRecorder, peers.ui);
  link(&dispatcher, peers.midiScheduler, kServed);
  link(&engine, peers.midiScheduler, kWithBackdoor);
  if (peers.ui) peers.ui->setLogLevel(dispatcher.getLogLevel());
  engine.setForceAllEventsToDispatcher(!peers.ui);
  if (peers.takeRecorder) peers.takeRecorder->setForceAllEventsToDispatcher(!peers.ui);

  // The first request can come before the engine's own word.
  const quarlo_base::DomainScope scope(dispatcher);
  if (auto* renders = dynamic_cast<Engine*>(&engine)) dispatcher.setEngine(*renders);
}

EngineLinks::~EngineLinks() {
  for (; !links_.empty(); links_.pop_back()) links_.back().first->disconnectAsPrimaryFromDomain(links_.back().second);
  const quarlo_base::DomainScope scope(dispatcher_);
  dispatcher_.forgetEngineContext(engineDomain_);
}

void EngineLinks::link(Domain* primary, Domain* other, unsigned kind) {
  // An absent peer is skipped and not recorded, so the constructor can name all pairs without
  // tests, and the destructor undoes just the links that were made.
  if (!primary || !other) return;
  primary->connectAsPrimaryToDomain(other, kind & kServed, kind & kWithBackdoor);
  links_.emplace_back(primary, other);
}

}  // namespace quarlo_model

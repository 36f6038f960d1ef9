#pragma once
#include <utility>
#include <vector>

#include "model/dispatcher/dispatcher.h"

namespace quarlo_model {

// An engine joined to its dispatcher and to those who work with both, for as long as this exists. The program, the
// device and each plug-in instance start the same way; they differ in who is there.
//
// Made and ended while the dispatcher runs no pass.
class EngineLinks {
 public:
  struct Peers {
    Domain* ui = nullptr;  // none: it lives in another process, behind the dispatcher
    Domain* takeRecorder = nullptr;
    Domain* midiScheduler = nullptr;
  };
  EngineLinks(Dispatcher&, Domain& engine, const Peers&);
  ~EngineLinks();
  EngineLinks(const EngineLinks&) = delete;

 private:
  enum Kind : unsigned { kPlain = 0, kServed = 1, kWithBackdoor = 2 };
  void link(Domain* primary, Domain* other, unsigned kind = kPlain);

  Dispatcher& dispatcher_;
  const unsigned engineDomain_;
  std::vector<std::pair<Domain*, Domain*>> links_;  // the primary first
};

}  // namespace quarlo_model

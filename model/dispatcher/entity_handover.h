#pragma once
#include "model/dispatcher/dispatcher.h"
#include "model/runtime/events/model_edit.h"

namespace quarlo_model {

using quarlo_event::ModelEditCommand;

// For its life new entities take a scope of their own.
class NewScope {
 public:
  explicit NewScope(Domain& domain) : NewScope(domain, domain.getDirectory().allocNewScope()) {}
  NewScope(Domain& domain, unsigned scope) : domain_(domain), scope(scope) {
    domain.getDirectory().pushDefaultScope(scope);
  }
  ~NewScope() { domain_.getDirectory().popDefaultScope(); }
  NewScope(const NewScope&) = delete;

 private:
  Domain& domain_;

 public:
  const unsigned scope;
};

// What was made or read here gets its numbers in the scope of its future parent, where no other entity has them.
// Connections among stacks that move together stay.
void moveToScope(std::span<const Ref<Group>>, unsigned scope);
void moveToScope(StandardModule*, unsigned scope);

// Gives a finished object to the engine: prepared to play there, and gone from here with all that belongs to it.
void sendToEngine(Dispatcher&, Session*, int64_t refNum);
void sendToEngine(Dispatcher&, Group*, entityId parent, int index, int64_t refNum);
void sendToPluginEngine(Dispatcher&, Group*, entityId engine);               // its one stack
void sendToEngine(Dispatcher&, StandardModule*, ModelEditCommand* request);  // with its index, flags and extra events

}  // namespace quarlo_model

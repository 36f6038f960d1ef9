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
void leaveScopeOfFile(Dispatcher&, const Ref<Group>&, unsigned scope);  // moves it, and frees the one that it had

// Gives a finished object to the engine: prepared to play there, and gone from here with all that belongs to it.
void sendToEngine(Dispatcher&, Session*, int64_t refNum);
void sendToEngine(Dispatcher&, Group*, entityId parent, int index, int64_t refNum);
void sendToEngine(Dispatcher&, StandardModule*, ModelEditCommand* request);  // with its index, flags and extra events
// A plug-in's one stack. It was made or read in a new scope, which is free afterwards.
void sendToPluginEngine(Dispatcher&, Group*, entityId engine, int64_t refNum = 0);

// The number of an empty stack for a plug-in: it never takes the place of one that the host has restored meanwhile.
inline constexpr int64_t kOnlyAsFirstStack = -1;
// A flag that the request to load a plug-in's state has afterwards, if a stack is on its way.
inline constexpr uint32_t kMecStackWasRead = 0x200;

}  // namespace quarlo_model

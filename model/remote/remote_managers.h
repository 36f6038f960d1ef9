#pragma once
#include <vector>

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/entity.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

class ControllerSpec;
class EngineDomain;
class Group;
class RemoteManager;
class RenderContext;
class Session;

// The controllers of one engine: a manager for each set-up.
class RemoteManagers {
 public:
  explicit RemoteManagers(EngineDomain&);
  ~RemoteManagers();

  void readControllerSpecs(bool plugin);  // makes the managers; before the engine renders
  void shutdown();

  bool handleEvent(Event*);  // true: it was for the controllers
  void addSession(Session*);
  void removeSession(Session*);  // first of all that happens when a project closes
  void addGroup(Group*);         // of an engine without projects
  void removeGroup(Group*);
  bool teach(unsigned learnType) const;  // any of them; see RemoteManager::teaches
  void reflect(const quarlo_base::ArrayList* midiEvents);
  void render(RenderContext*);  // once a pass

  size_t size() const { return managers_.size(); }
  RemoteManager* get(size_t index) const { return managers_[index]; }

 private:
  RemoteManager* add(ControllerSpec*, bool plugin);
  void signIn(const RemoteManager&);

  EngineDomain& engine_;
  Session* session_ = nullptr;  // that they follow
  std::vector<Ref<RemoteManager>, quarlo_base::PoolAllocator<Ref<RemoteManager>>> managers_;
};

}  // namespace quarlo_model

/*
 * Keeps the list of one engine's managers and passes sessions, groups, MIDI events and render
 * passes on to them in list order. Managers come from the stored specs or from an event that
 * brings a new spec, and both ways go through add(). The current session is remembered so that a
 * manager made later can be given it too. Managers leave the list before they are shut down.
 */
#include "model/remote/remote_managers.h"

#include <algorithm>

#include "model/media/files/kalei_file_utils.h"
#include "model/remote/remote_manager.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::EntityRef;

RemoteManagers::RemoteManagers(EngineDomain& engine) : engine_(engine) {}
RemoteManagers::~RemoteManagers() = default;

// The spec is set up before it is asked for a manager. If it makes none, null is returned and the
// list stays as it was, so the list never holds null.
RemoteManager* RemoteManagers::add(ControllerSpec* spec, bool plugin) {
  spec->setupForRemoteControl();
  RemoteManager* manager = spec->createRemoteManager(plugin);
  if (manager) managers_.push_back(manager);
  return manager;
}

// These managers get neither a session nor a sign-in here; addSession() and the report event bring
// those later.
void RemoteManagers::readControllerSpecs(bool plugin) {
  ArrayList* specs = ArrayList::newArray(engine_.mm(), 16);
  KaleiFileUtils::readAllControllerSpecs(engine_.mm(), specs);
  for (ControllerSpec* spec : specs->as<ControllerSpec>()) add(spec, plugin);
}

void RemoteManagers::shutdown() {
  // The exchange empties the member first, so whatever a shutdown sets off finds no managers here.
  // The old list keeps its references until the loop is done.
  for (const auto& manager : std::exchange(managers_, {})) manager->shutdown();
}

// A disabled or nameless manager is not announced. The message carries a clone of the name, and
// the manager itself only as a reference by entity id.
void RemoteManagers::signIn(const RemoteManager& manager) {
  if (!manager.getEnabled() || !manager.getName()) return;
  engine_.sendMessage(StandardMessage::newStandardMsg(engine_.mm(), kRmRemoteManagerSignin, engine_.getEntityId(),
                                                      engine_.getDispatcherEid(), manager.getName()->clone(),
                                                      EntityRef::newEntityRef(engine_.mm(), manager.getEntityId())));
}

bool RemoteManagers::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kRmReportAllRemoteManagers:
      for (const auto& manager : managers_) signIn(*manager);
      return true;
    case kRmNewRemoteCtlr: {
      auto* message = StandardMessage::cast(event);
      auto* spec = message ? dynamic_cast<ControllerSpec*>(message->getValue()) : nullptr;
      // Catches up on what the earlier managers already went through: session, navigation, then
      // sign-in. An unusable message or spec makes no manager, yet the event still counts as
      // handled.
      if (RemoteManager* manager = spec ? add(spec, false) : nullptr) {
        manager->addSession(session_);
        manager->resetNavigation();
        signIn(*manager);
      }
      return true;
    }
    case kRmDeleteRemoteCtlr: {
      auto* message = StandardMessage::cast(event);
      const auto* name = message ? dynamic_cast<String*>(message->getArg()) : nullptr;
      // Matches by name and takes the first hit, so of two managers with the same name one stays.
      // A message without a name matches nothing.
      const auto found = std::find_if(managers_.begin(), managers_.end(), [name](const RemoteManager* manager) {
        return name && manager->getName() && manager->getName()->equals(name);
      });
      if (found == managers_.end()) return true;
      // This reference keeps the manager alive once erase() has dropped the list's own; without it
      // the shutdown() call could reach a destroyed object.
      const Ref<RemoteManager> manager = *found;
      managers_.erase(found);
      manager->shutdown();
      return true;
    }
    default:
      return false;
  }
}

void RemoteManagers::addSession(Session* session) {
  session_ = session;
  for (const auto& manager : managers_) {
    manager->addSession(session);
    manager->resetNavigation();
  }
}
void RemoteManagers::removeSession(Session* session) {
  // Forgets the session only if it is the current one: when B was added before A is removed, B
  // stays. The managers are told of the removal in either case.
  if (session_ == session) session_ = nullptr;
  for (const auto& manager : managers_) manager->removeSession(session);
}
void RemoteManagers::addGroup(Group* group) {
  for (const auto& manager : managers_) manager->addGroup(group);
}
void RemoteManagers::removeGroup(Group* group) {
  for (const auto& manager : managers_) manager->removeGroup(group);
}

// Stops at the first manager that answers true, so later ones are not asked. With no managers the
// answer is false.
bool RemoteManagers::teach(unsigned learnType) const {
  return std::ranges::any_of(managers_, [learnType](const auto& manager) { return manager->teaches(learnType); });
}

// The outer loop runs over the events, so every interested manager has seen one event before the
// next is handed out. The list must hold MidiEvents, as the cast takes that for granted.
void RemoteManagers::reflect(const ArrayList* events) {
  for (const Ref<Object>& event : *events)
    for (const auto& manager : managers_)
      if (manager->wantsMidiReflectionEvents()) manager->handleMidiReflectionEvent(as<MidiEvent>(event.get()));
}

void RemoteManagers::render(RenderContext* context) {
  for (const auto& manager : managers_) manager->render(context);
}

}  // namespace quarlo_model

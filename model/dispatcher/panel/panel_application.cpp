#include "model/dispatcher/panel/panel_application.h"

#include <thread>

#include "model/library/class_register.h"
#include "model/library/module_library.h"
#include "model/media/files/file_header.h"
#include "model/rack/module/module_meta.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/property.h"
#include "model/runtime/events/standard.h"
#include "platform/system.h"

namespace quarlo_model {

using namespace std::chrono_literals;
using platform::ChannelState;
using quarlo_base::DomainScope;

std::unique_ptr<PanelApplication> PanelApplication::attach(const std::function<void()>& meanwhile) {
  auto channel = platform::PanelChannel::attach(EventPipe::kSignature);
  if (!channel) return nullptr;
  auto panel = std::make_unique<PanelApplication>(std::move(channel));
  return panel->waitForGreeting(meanwhile) ? std::move(panel) : nullptr;
}

PanelApplication::PanelApplication(std::unique_ptr<platform::PanelChannel> channel)
    : channel_(std::move(channel)),
      pipe_(*channel_),
      ui_(uiMemory_, quarlo_base::kUiDomain),
      standIn_(standInMemory_, quarlo_base::kDispatcherDomain),
      deviceProgram_(platform::processMark(channel_->peerProcess())) {
  const DomainScope scope(standIn_);
  registerClasses();
  // Done before the first exchange(), since takeDescription() looks types up to tell which ones
  // only the device can describe.
  describeModuleTypes();
  UserPrefs* prefs = UserPrefs::newPrefs(standIn_.mm());
  prefs->readPrefs(standIn_.getSettings());
  standIn_.setUserPrefs(prefs);
  ui_.setLogLevel(standIn_.getLogLevel());
  standIn_.connectTo(&ui_);
  ui_.setForceAllEventsToDispatcher(true);
}

PanelApplication::~PanelApplication() {
  // The thread goes first, because its passes use the connection that is cut below.
  thread_ = nullptr;
  const DomainScope scope(standIn_);
  standIn_.disconnectFrom(&ui_);
}

// A device that has let us in lives, but may have its whole engine to start before it greets.
bool PanelApplication::waitForGreeting(const std::function<void()>& meanwhile) {
  constexpr auto kUntilConnected = 2s, kUntilGreeted = 10s;
  const auto begin = std::chrono::steady_clock::now();
  for (exchange(); !deviceBuild_; exchange()) {
    // Both limits count from the start of the wait: a device that connects after 1.5 s has 8.5 s
    // left to greet, one that hasn't connected after 2 s is given up.
    const auto patience = state_ == ChannelState::connected ? kUntilGreeted : kUntilConnected;
    if (isDeviceGone() || std::chrono::steady_clock::now() - begin > patience) return false;
    if (meanwhile) meanwhile();
    std::this_thread::sleep_for(2ms);
  }
  return true;
}

// False before the greeting as well, since an empty optional equals no number.
bool PanelApplication::isOfOurBuild() const { return deviceBuild_ == float(FileHeader::kBuildVersion); }

void PanelApplication::start() {
  // After this nobody else may call exchange(): pipe_ and deviceBuild_ are used without a lock.
  thread_ = std::make_unique<PassThread>(2ms, [this] { exchange(); });
}

void PanelApplication::exchange() {
  const DomainScope scope(standIn_);
  // Read before the pipe is emptied and published only at the end of the pass. Whoever sees the
  // device gone can then count on its last records having been taken.
  const ChannelState state = channel_->state();
  pipe_.receive(standIn_.mm(), [this](quarlo_base::Object* record) { take(record); });
  quarlo_base::AtomicQueue& said = standIn_.getConnection(quarlo_base::kUiDomain)->input();
  // The next event is fetched only when the pipe has taken all of the one before. While there is
  // no room, the rest wait in the windows' queue and unsent_ holds one event at most.
  while (pipe_.flush()) {
    quarlo_base::Event* event = said.remove(&standIn_);
    if (!event) break;
    pipe_.send(event);
  }
  standIn_.finishPass();
  standIn_.service();
  if (pipe_.takeQuitRequest()) quitRequested_ = true;
  state_ = state;
}

void PanelApplication::take(quarlo_base::Object* record) {
  auto* event = dynamic_cast<quarlo_base::Event*>(record);
  if (!event) return standIn_.error("Panel, a record of the device can't be read\n");
  if (takeDescription(event)) return;
  if (event->getEventType() != quarlo_event::kPanelVersion) return standIn_.sendEvent(event, quarlo_base::kUiDomain);
  const auto* greeting = dynamic_cast<quarlo_event::StandardMessage*>(event);
  const auto* build = greeting ? dynamic_cast<const quarlo_base::Float*>(greeting->getValue()) : nullptr;
  // Only the first greeting counts. One without a readable number gives 0, which ends the wait but
  // doesn't pass as our build.
  if (!deviceBuild_) deviceBuild_ = build ? build->getFloatValue() : 0;
}

// It comes ahead of the first module of its type, and again when the type has come to know more of itself.
bool PanelApplication::takeDescription(quarlo_base::Event* event) {
  const auto* change = dynamic_cast<quarlo_event::PropertyChangedMessage*>(event);
  if (!change || change->propertyId != quarlo_event::kModuleMeta || change->getTargetEid() != ui_.getEntityId())
    return false;
  auto* meta = dynamic_cast<ModuleMeta*>(change->value.get());
  // True although nothing was registered: a description without a type is used up here and doesn't
  // reach the windows.
  if (!meta || !meta->refString) return true;
  const std::string type = meta->refString->str();
  // The set remembers what was unknown at first. When such a type is described again, the lookup
  // finds it, but it is still in the set and the new description replaces the old. Types that the
  // program knew by itself never get in and keep their own.
  if (!lookupModuleMetaByRef(type)) typesOfDevice_.insert(type);
  quarlo_base::BinaryObjectOutputStream record;
  if (!typesOfDevice_.contains(type) || !record.writeObject(meta)) return true;
  const quarlo_base::HeapScope heap;  // descriptions outlive every domain, and a clone would be the stand-in's
  // Writing the description and reading it back makes the copy; if that fails, whatever was
  // registered before stays.
  if (auto* lasting = dynamic_cast<ModuleMeta*>(EventPipe::lastObjectOf(nullptr, record.bytes())))
    registerModuleMeta(lasting);
  return true;
}

}  // namespace quarlo_model

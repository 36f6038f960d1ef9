/*
 * Runs the domain between the user interface, the engines and the services for files, devices and
 * hosted units. Each pass() waits briefly on the sockets, takes in MIDI and OSC, handles the
 * events of other domains and then sends off what came of it. handleEvent() finds the handler for
 * an event in a sorted table gathered from several modules, and leaves unknown types to the base
 * class. Commands for offline work are run while an engine's model stands still, and go back to
 * that engine afterwards. Other threads may have functions run between the parts of a pass through
 * postCall().
 */
#include "model/dispatcher/dispatcher.h"

#include <algorithm>
#include <exception>
#include <future>
#include <vector>

#include "model/dispatcher/instance_domains.h"
#include "model/dispatcher/samples/sample_service.h"
#include "model/engine/engine.h"
#include "model/media/files/file_header.h"
#include "model/media/sample_pages.h"
#include "model/modules/sequencers/generators.h"
#include "model/rack/device/au_preset_meta.h"
#include "model/remote/remote_dispatch.h"
#include "model/runtime/base/connection.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/standard.h"
#include "platform/system.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::DomainScope;

// The steps build on each other: the preferences name the audio devices, and the library reads the
// hosted units from the list filled just before it. The sample service comes last, as it takes the
// finished preferences.
Dispatcher::Dispatcher(MemoryManager& memory, unsigned productFlags, Surroundings surroundings)
    : KaleiDomain(memory, quarlo_base::kDispatcherDomain),
      productFlags_(productFlags),
      settings_(surroundings.settings),
      audioDevices_(std::move(surroundings.audioDevices)),
      mixedDevices_(productFlags & kReWireMixerProduct ? std::move(surroundings.mixedDevices)
                                                       : decltype(surroundings.mixedDevices)()),
      audioUnits_(std::move(surroundings.units)),
      midi_(std::move(surroundings.midi), std::move(surroundings.hostMidi)) {
  const DomainScope scope(*this);
  int major = 0, minor = 0, fix = 0;
  platform::osVersion(major, minor, fix);
  // Dividing by 2 to the power of 30 turns 17179869184 bytes into 16.0 GB.
  info("Dispatcher.init, version: %u, system: %d.%d.%d, %.1f GB\n", FileHeader::kProductVersion, major, minor, fix,
       double(platform::physicalMemory()) / (1 << 30));
  surroundings.status("Reading Preferences");
  UserPrefs* prefs = UserPrefs::newPrefs(mm());
  prefs->readPrefs(settings_);
  setUserPrefs(prefs);
  audioDevices_.setAudioIODeviceIds(getUserPrefs()->audioInputDevice, getUserPrefs()->audioOutputDevice);
  const bool plugin = isProduct(kPluginProduct);  // units inside of units are left to the host
  if (!plugin) {
    surroundings.status("Reading Audio Units");
    audioUnits_.readAudioUnitInfo(mm(), !isProduct(kReWireDeviceProduct));
  }
  surroundings.status("Reading Modules");
  library_.readLibrary(mm(), settings_, plugin);
  library_.readHostedUnits(mm(), audioUnits_);
  library_.readMixedDevices(mm(), mixedDevices_);
  setLibraryByKey(kGeneratorLibrary, quarlo_module::setupGeneratorLibrary(mm()));
  if (plugin) midi_.hearOnly({});
  midi_.readMidiEnvironment(mm());
  samples_ = std::make_unique<SampleService>(sampleServiceMemory, *getUserPrefs(), settings_);
  connectAsPrimaryToDomain(samples_.get(), false, false);
  clearAutoreleasePool();
}

Dispatcher::~Dispatcher() {
  const DomainScope scope(*this);
  // The thread must end first, since lastPass() runs the sample service on this one. The service
  // is then disconnected before it is destroyed, so that no connection leads to it any more.
  sampleThread_ = nullptr;
  samples_->lastPass();
  disconnectAsPrimaryFromDomain(samples_.get());
  samples_ = nullptr;
  unitHelper_.shutdown();
  remotes_.shutdown();
  oscServers_.shutdownAll();
  midi_.close();
  learn_ = {};
  pendingImport_ = nullptr;
  patchbaySpec_ = nullptr;
  engineContexts_.clear();
  library_.clear();
  audioUnits_.clear();
  SamplePages::freeUnused();
  AuPresetMeta::freeUnusedClassInfos();
  trace(kTraceDispatchDone);
}

// One round of the domain's work, in two parts that each end with finishPass(), so that the
// answers to the ordinary events leave before the extra events and posted calls are begun. Without
// a sample thread the sample service gets its pass here at the end, which lets everything run on a
// single thread.
void Dispatcher::pass(int milliseconds) {
  const DomainScope scope(*this);
  const auto finishPart = [this] {
    // Asked before finishPass(), which sends off what is waiting; afterwards there might be
    // nothing left to see, and the sample thread would sleep on.
    const bool hasWork = getConnection(samples_->getDomainId())->hasOutbound();
    finishPass();
    if (hasWork && sampleThread_) sampleThread_->wake();
  };
  sockets_.runOnce(milliseconds);
  trace(kTraceDispatchStart);
  if (isProduct(kPluginProduct)) {
    followMidiDevicesAsGuest();
  } else if (patchbaySpec_ && midi_.takeChanged()) {
    handleMidiEnvironmentChanged();
  }
  oscServers_.poll();
  midi_.readMidiInputQueue(mm(), [this](const MidiEndpoint& source, MidiEvent* event) {
    if (!learn_.handleMidiLearn(*this, source, event)) remotes_.handleMidiEvent(source, event);
  });
  handleAllEvents();
  unitHelper_.handleAnswers();
  remotes_.render();
  finishPart();
  std::vector<Event*> extra;  // what they lead to comes with the next pass
  while (Event* event = extraEvents_.remove(this)) extra.push_back(event);
  for (Event* event : extra) handleEvent(event);
  runCalls();
  for (const auto& device : mixedDevices_)
    if (device->isOpen()) device->idle();
  finishPart();
  service();
  if (!sampleThread_) samples_->pass();
}

// Plug-ins have no patchbay: only the controllers listen to devices.
void Dispatcher::followMidiDevicesAsGuest() {
  if (midi_.takeChanged()) {
    midi_.readMidiEnvironment(mm());
    remotes_.midiDevicesChanged(midi_.getMidiInputEndpointMap(), midi_.getMidiOutputEndpointMap());
  }
  // The list is built anew in each pass, so enabling a controller or starting to learn takes
  // effect without any notice. While learning with two enabled controllers it has 1 + 2 * 2 = 5
  // entries.
  std::vector<const String*> names{learn_.getMidiDevice()};
  for (size_t i = 0; i < remotes_.size(); ++i) {
    const ControllerSpec& spec = *remotes_.get(i)->getControllerSpec();
    if (remotes_.get(i)->getEnabled()) names.insert(names.end(), {spec.getMidiInputName(0), spec.getMidiInputName(1)});
  }
  midi_.hearOnly(names);
}

// From here on pass() no longer runs the sample service itself, so the service has one thread at a
// time.
void Dispatcher::startSampleThread() {
  constexpr std::chrono::milliseconds kLongestRest{100};  // each pass of ours that has work for it wakes it
  sampleThread_ = std::make_unique<PassThread>(kLongestRest, [this] { samples_->pass(); });
}

void Dispatcher::postCall(std::function<void()> call) {
  const std::lock_guard lock(callsMutex_);
  calls_.push_back(std::move(call));
}

// Blocks until the call has run on the dispatcher's thread. That thread must never call it: it
// would wait for a pass that only it can make. The call may be captured by reference because the
// caller stays until its end, but the promise is shared, as the waiting thread can wake and leave
// while set_value() is still returning.
void Dispatcher::callBetweenPasses(const std::function<void()>& call) {
  const auto done = std::make_shared<std::promise<void>>();
  std::future<void> end = done->get_future();
  postCall([&call, done] {
    call();
    done->set_value();
  });
  end.wait();
}

// The list is swapped out so that the calls run without the lock. A call may therefore post
// another, which runs in the next pass's turn.
void Dispatcher::runCalls() {
  std::vector<std::function<void()>> calls;
  {
    const std::lock_guard lock(callsMutex_);
    calls.swap(calls_);
  }
  for (const auto& call : calls) call();
}

// Should it come to life meanwhile, its events wait. What needs no hosted unit is safe before any is asked: it may wait
// for the one that hangs.
void Dispatcher::keepWorkOf(Engine& engine, Session* session, const std::function<void(bool)>& kept) {
  if (!session) return kept(true);
  if (engine.secondsOfSilence() < Engine::kStandstillSeconds) return kept(false);
  // Doesn't wait for the mutex, so an engine that stopped while holding it can't block the save
  // here.
  const std::unique_lock events(engine.getConnectionMutex(), std::try_to_lock);
  if (!session->getChanged()) return kept(true);
  const auto save = [&](quarlo_event::AskUnits which) {
    try {
      return session->olh_autoSaveSession(this, which);
    } catch (const std::exception& failure) {
      error("Dispatcher, no auto-save: %s\n", failure.what());
      return false;
    }
  };
  offline_ = true;
  const bool isSafe = save(quarlo_event::AskUnits::kNone);
  // The result is told before the second save, because that one asks hosted units and may not
  // return.
  kept(isSafe);
  if (isSafe) save(quarlo_event::AskUnits::kAllButTheRendering);
  offline_ = false;
}

// The sample memory figures are entered before the context is cloned, so that the dispatcher's own
// copy and the file writers get them too.
void Dispatcher::setEngine(Engine& engine) {
  RenderContext* context = engine.getRenderContext();
  context->totalSampleMemMB = SampleMemory::kTotalSampleMemMB;
  context->availableSampleMemMB = samples_->getSampleMemory().getAvailableSampleMemMB();
  setEngineContext(cloneOf(context), engine.getDomainId());
}

void Dispatcher::setEngineContext(EngineContext* context, unsigned engineDomain) {
  engineContexts_[engineDomain] = context;
  tellFileWriters(
      StandardMessage::newStandardMsg(mm(), kEngineContextChanged, domainEntity(engineDomain), {}, nullptr, context));
  // Devices that are already open are opened again, to follow the new sample rate and buffer
  // length.
  for (const auto& device : mixedDevices_)
    if (device->isOpen()) device->open(context->sampleRate, context->audioBufferLength);
}

// Null if no device has this name or it can't be opened. One that is open already is returned as
// it is.
platform::MixedDevice* Dispatcher::openMixedDevice(std::string_view name, const EngineContext& context) {
  const auto found = std::ranges::find_if(mixedDevices_, [name](const auto& device) { return device->name() == name; });
  if (found == mixedDevices_.end()) return nullptr;
  platform::MixedDevice& device = **found;
  return device.isOpen() || device.open(context.sampleRate, context.audioBufferLength) ? &device : nullptr;
}

EngineContext* Dispatcher::getEngineContext(unsigned engineDomain) const {
  const auto found = engineContexts_.find(engineDomain);
  return found == engineContexts_.end() ? nullptr : found->second.get();
}

// Events --------------------------------------------------------------------------------------------------------------

namespace {
// Gathers and sorts the routes at the first call, then finds each by binary search. An event type
// needs a single route: the sort isn't stable, so of two with the same type either could win.
const Route* findRoute(unsigned eventType) {
  // Never freed: a host may end its process while our thread still runs.
  static const std::vector<Route>& all = *new auto([] {
    std::vector<Route> routes;
    for (const auto& own : {domainRoutes(), controllerRoutes(), remoteRoutes(), projectRoutes(), stackRoutes(),
                            moduleRoutes(), unitRoutes(), sampleRoutes()})
      routes.insert(routes.end(), own.begin(), own.end());
    std::ranges::sort(routes, {}, &Route::eventType);
    return routes;
  }());
  const auto found = std::ranges::lower_bound(all, eventType, {}, &Route::eventType);
  return found != all.end() && found->eventType == eventType ? &*found : nullptr;
}

// Domain 0 stands for events that are neither command nor message, as they carry no sender here.
unsigned senderOf(const Event* event) {
  if (event->isCommand()) return as<const Command>(event)->getSourceEid().domain;
  return event->isMessage() ? as<const Message>(event)->getSourceEid().domain : 0;
}
}  // namespace

void Dispatcher::handleEvent(Event* event) {
  if (const unsigned ui = uiDomainOf(senderOf(event)); isPluginUIDomain(ui))
    setLogForwardingDomainEid(
        quarlo_primitive::domainEntity(ui));  // what goes wrong is told to the instance that asked
  // Offline commands are taken out before the table is asked, since their own entity handles them,
  // whatever their type.
  if (auto* command = dynamic_cast<OfflineCommand*>(event)) return runOffline(command);
  const Route* route = findRoute(event->getEventType());
  if (!route) return KaleiDomain::handleEvent(event);
  try {
    route->handle(*this, event);
  } catch (const std::exception& failure) {  // a file larger than the memory, say: everything else goes on
    error("Dispatcher, event %u: %s\n", event->getEventType(), failure.what());
  }
}

// The engine's model stands still until the command is back: whatever happens here, it goes back.
void Dispatcher::runOffline(OfflineCommand* command) {
  trace(kTraceOfflineHandlerStart, command->getEngineEid().domain);
  offline_ = true;
  try {
    if (Entity* entity = command->getEntity()) entity->handleOfflineEvent(command, this);
  } catch (const std::exception& failure) {
    error("Dispatcher, offline event %u: %s\n", command->getEventType(), failure.what());
  }
  // Stands after the catch, so that the flag is also lowered when the handler throws.
  offline_ = false;
  trace(kTraceOfflineHandlerDone, command->getEngineEid().domain);
  // The address and the done mark are set before sending, as the engine may take the command up at
  // once; nothing here touches it afterwards.
  command->setTargetEid(command->getEngineEid());
  command->setDone(true);
  sendBackdoorEvent(command, command->getEngineEid().domain);
}

// Turns the command round and sends the same object back. The target must be taken from the source
// before the source is overwritten, or the answer would be addressed to the dispatcher itself.
void Dispatcher::reply(Command* command, unsigned eventType) {
  command->setEventType(eventType);
  command->setTargetEid(command->getSourceEid());
  command->setSourceEid(getEntityId());
  sendCommand(command);
}

void Dispatcher::reply(Message* message, unsigned eventType) {
  message->setEventType(eventType);
  message->setTargetEid(message->getSourceEid());
  message->setSourceEid(getEntityId());
  sendMessage(message);
}

// Each domain gets a clone of its own, since the target is written into the message. A domain that
// isn't connected is passed over.
void Dispatcher::sendCopyTo(unsigned domainId, Message* message) {
  if (!getConnection(domainId)) return;
  auto* copy = cloneOf(message);
  copy->setTargetEid(quarlo_primitive::domainEntity(domainId));
  sendMessage(copy);
}

// The program has one domain of each kind, while plug-in instances share this dispatcher and have
// a range of them. The end is not part of the range: from 10 to 13, the domains 10, 11 and 12 are
// told.
void Dispatcher::sendToDomains(Message* message, unsigned program, unsigned firstPlugin, unsigned endPlugin) {
  if (!isProduct(kPluginProduct)) return sendCopyTo(program, message);
  for (unsigned id = firstPlugin; id < endPlugin; ++id) sendCopyTo(id, message);
}

void Dispatcher::tellFileWriters(Message* message) {
  sendCopyTo(quarlo_base::kTakeRecorderDomain, message);
  sendCopyTo(quarlo_base::kSampleServiceDomain, message);
}

void Dispatcher::sendOscEventToAllEngines(IpPortAddr* source, OscEvent* event) {
  sendMessageToAllEngines(StandardMessage::newStandardMsg(mm(), kOscInput, getEntityId(), {}, source, event));
}

// Does nothing outside a plug-in.
void Dispatcher::forwardMidiEventToAllEngines(MidiEvent* event) {
  if (isProduct(kPluginProduct))
    sendMessageToAllEngines(StandardMessage::newStandardMsg(mm(), kForwardedMidi, getEntityId(), {}, nullptr, event));
}

// The render domains of the plug-ins end where their user interface domains begin, so the first of
// those serves as the end here and as the start in sendMessageToAllUiDomains().
void Dispatcher::sendMessageToAllEngines(Message* message) {
  sendToDomains(message, quarlo_base::kEngineDomain, quarlo_base::kFirstPluginRenderDomain,
                quarlo_base::kFirstPluginUiDomain);
}

void Dispatcher::sendMessageToAllUiDomains(Message* message) {
  sendToDomains(message, quarlo_base::kUiDomain, quarlo_base::kFirstPluginUiDomain, quarlo_base::kMaxDomains);
}

}  // namespace quarlo_model

#pragma once
#include <functional>
#include <memory>

#include "model/dispatcher/audio_devices.h"
#include "model/dispatcher/audio_unit_helper.h"
#include "model/dispatcher/controller_learn.h"
#include "model/dispatcher/event_routes.h"
#include "model/dispatcher/midi_environment.h"
#include "model/dispatcher/pass_thread.h"
#include "model/library/audio_unit_info.h"
#include "model/library/module_library.h"
#include "model/media/engine_context.h"
#include "model/media/osc/osc_servers.h"
#include "model/rack/device/patchbay_spec.h"
#include "model/rack/document/session.h"
#include "model/remote/remote_dispatches.h"
#include "model/runtime/base/event_queue.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/kalei_domain.h"
#include "platform/mixed_device.h"
#include "platform/socket_loop.h"

namespace quarlo_event {
class OfflineCommand;
}

namespace quarlo_model {

class Engine;
class SampleService;

enum ProductFlag : unsigned {
  kReWireDeviceProduct = 0x8,
  kAudioUnitProduct = 0x10,
  kApplicationProduct = 0x20,
  kReWireMixerProduct = 0x40,  // the application, with devices of other programs in it
  kVstProduct = 0x80,
  kPluginProduct = 0x100,
};

// What the dispatcher finds around it. Tests bring their own devices and settings.
struct Surroundings {
  platform::Settings settings;
  std::unique_ptr<platform::MidiSystem> midi;
  std::vector<platform::AudioDeviceDesc> audioDevices;
  std::vector<platform::MidiOut*> hostMidi;  // the MIDI buses of a mixing host; they outlive the dispatcher
  std::function<void(const char* text)> status = [](const char*) {};  // for whoever waits for the start
  std::unique_ptr<platform::HostedUnits> units;                       // null: this machine hosts none
  std::vector<std::unique_ptr<platform::MixedDevice>> mixedDevices;   // programs that play inside this one

  static Surroundings ofThisMachine(const char* midiClientName);
  bool hostsDevices() const { return settings.flag("EnableReWire").value_or(true); }
};

// A base, so that it ends after the dispatcher's queues: what the sample service has answered may still lie there.
struct SampleServiceMemory {
  MemoryManager sampleServiceMemory;
};

// The hub between the windows, the engine, the disk and the devices: what takes time happens in this domain, on a
// thread that may wait, or beside it (TakeRecorder, SampleService). It makes and reads all projects, stacks and
// modules, and hands them to the engine ready to play.
//
// It answers a request by sending the request itself back, or by a message of its own.
class Dispatcher final : SampleServiceMemory, public KaleiDomain {
 public:
  static constexpr ClassInfo kClass{typeCode("disp"), "Dispatcher", "Dispatcher"};
  const ClassInfo& classInfo() const override { return kClass; }
  Dispatcher(MemoryManager&, unsigned productFlags, Surroundings);
  ~Dispatcher() override;

  // One pass, on the dispatcher's thread. Waits for sockets at most that long.
  void pass(int milliseconds);
  void startSampleThread();  // without it, the work on samples is done at the end of each pass
  void addExtraEvent(Event* event, Domain* source) { extraEvents_.add(event, source); }  // any thread; as a queue does

  // Runs it between two passes. Any other thread, while passes run. The second returns when it is done: for links to
  // domains that come and go.
  void postCall(std::function<void()>);
  void callBetweenPasses(const std::function<void()>&);

  // Auto-saves a project whose engine stands still, perhaps in a hosted unit, and tells when it is kept. False: the
  // engine does not, or the disk failed.
  void keepWorkOf(Engine&, Session*, const std::function<void(bool)>& kept);

  void handleEvent(Event*) override;
  bool handlingOfflineEvent() override { return offline_; }
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;

  bool isProduct(ProductFlag flag) const { return productFlags_ & flag; }
  const platform::Settings& getSettings() const override { return settings_; }
  const ModuleLibrary& getLibrary() const { return library_; }
  AudioUnitInfo& getAudioUnits() { return audioUnits_; }
  AudioUnitHelper& getUnitHelper() { return unitHelper_; }
  bool customIoConfigs = false;  // the user chooses the buses of each new hosted unit
  const AudioDevices& getAudioDevices() const { return audioDevices_; }
  MidiEnvironment& getMidi() { return midi_; }

  // The patchbay's ports and their devices: from the user's file at the first call, completed by what is there now.
  PatchbaySpec* getMasterPatchbaySpec();
  void handleMidiEnvironmentChanged();

  // Before an engine renders: it learns what memory samples have.
  void setEngine(Engine&);
  // A copy of the engine's, for what gets its sizes here and plays there.
  EngineContext* getEngineContext(unsigned engineDomain = quarlo_base::kEngineDomain) const;
  void setEngineContext(EngineContext*, unsigned engineDomain = quarlo_base::kEngineDomain);
  void forgetEngineContext(unsigned engineDomain) { engineContexts_.erase(engineDomain); }

  // A project that was read for its stacks, which the user is choosing from.
  void setPendingImport(Session* session) { pendingImport_ = session; }
  Session* getPendingImport() const { return pendingImport_; }

  ControllerLearn& getLearn() { return learn_; }
  RemoteDispatches& getRemotes() { return remotes_; }
  OscServers& getOscServers() { return oscServers_; }
  bool setupOscServer(unsigned port, Entity* client) override { return oscServers_.setup(mm(), port, client); }
  void shutdownOscServer(unsigned port, Entity* client) override { oscServers_.shutdown(port, client); }
  platform::MixedDevice* openMixedDevice(std::string_view name, const EngineContext&) override;
  std::span<const std::unique_ptr<platform::MixedDevice>> getMixedDevices() const { return mixedDevices_; }

  // To every engine, or to every user interface, that is connected.
  void sendMessageToAllEngines(Message*);
  void sendMessageToAllUiDomains(Message*);
  void sendOscEventToAllEngines(IpPortAddr* source, OscEvent*);
  void forwardMidiEventToAllEngines(MidiEvent*);  // of plug-ins
  void tellFileWriters(Message*);                 // takes and samples are written in the format and at the rate of now
  // Back to whoever sent it, as another type.
  void reply(Command*, unsigned eventType);
  void reply(Message*, unsigned eventType);

 private:
  void followMidiDevicesAsGuest();
  void runCalls();
  void runOffline(quarlo_event::OfflineCommand*);
  void sendCopyTo(unsigned domainId, Message*);
  void sendToDomains(Message*, unsigned program, unsigned firstPlugin, unsigned endPlugin);

  const unsigned productFlags_;
  platform::Settings settings_;
  AudioDevices audioDevices_;
  const std::vector<std::unique_ptr<platform::MixedDevice>> mixedDevices_;
  AudioUnitInfo audioUnits_;
  AudioUnitHelper unitHelper_;
  ModuleLibrary library_;
  MidiEnvironment midi_;
  Ref<PatchbaySpec> patchbaySpec_;
  std::map<unsigned, Ref<EngineContext>> engineContexts_;  // by domain
  Ref<Session> pendingImport_;
  std::unique_ptr<SampleService> samples_;
  std::unique_ptr<PassThread> sampleThread_;
  ControllerLearn learn_;
  platform::SocketLoop sockets_;
  OscServers oscServers_{*this, sockets_};
  RemoteDispatches remotes_{*this, midi_.getSystem()};
  quarlo_base::AtomicQueue extraEvents_;
  bool offline_ = false;

  std::mutex callsMutex_;
  std::vector<std::function<void()>> calls_;
};

}  // namespace quarlo_model

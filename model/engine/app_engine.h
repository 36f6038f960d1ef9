#pragma once
#include <vector>

#include "model/engine/engine.h"
#include "model/engine/host_time_estimate.h"
#include "model/engine/master_bus.h"
#include "model/engine/midi_input_queue.h"
#include "model/engine/render_load.h"
#include "model/modules/clock/sync_follower.h"
#include "model/modules/clock/sync_source.h"
#include "model/rack/device/audio_direct_port.h"
#include "model/rack/device/midi_endpoint.h"
#include "model/rack/device/patchbay_spec.h"
#include "model/rack/document/session.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/transport_ids.h"
#include "platform/audio.h"
#include "platform/midi.h"
#include "platform/mixed_device.h"

namespace quarlo_event {
class RecordCommand;
}

namespace quarlo_model {

class MasterClock;

// The engine of the program, and of the device that plays inside another program: it renders all open projects.
//
// Start-up, on the thread that makes it: the endpoint maps, setupMidi, setupForRendering, then the links to the other
// domains (see EngineCore). From the first pass on it belongs to the thread that renders.
class AppEngine final : public Engine, public platform::AudioClient, public SyncSource {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("aeng"), "AppEngine", "AppEngine"};
  const quarlo_base::ClassInfo& classInfo() const override { return kClass; }
  AppEngine(MemoryManager&, const UserPrefs&, const platform::Settings& = {});
  ~AppEngine() override;

  // By device name, MidiEndpoints and MidiOutputEndpoints. The engine keeps copies.
  void setMidiEndpointMaps(const HashMap* inputs, const HashMap* outputs);
  void setupMidi(platform::MidiSystem&);
  using MixedDevices = std::span<const std::unique_ptr<platform::MixedDevice>>;
  void setMixedDevices(MixedDevices devices) { mixedDevices_ = devices; }  // they outlive the engine
  void setupForRendering(const PatchbaySpec*, const platform::StreamFacts& device);

  // A block of the audio device: one pass.
  void render(const platform::AudioBlock&) noexcept override;

  // A block that a mixing host asks for. It leads all clocks.
  struct HostPosition {
    int64_t tick;  // negative: the host has no position yet, nothing plays
    double beat;
    float tempo;
    bool playing;
  };
  void renderForHost(const HostPosition&, std::span<float* const> out, unsigned frames, uint64_t nowNs);
  void adaptToDevice(double sampleRate, unsigned frames);  // between passes: the rate, and the longest pass
  // What the transport of the program's panel asks of the host since the last call: kClockRunOn, kClockRunOff,
  // kClockHostReset.
  bool takeHostRequest(unsigned clockEvent) { return std::exchange(hostRequests_[clockEvent - kClockRunOn], false); }

  music::SyncFollower& followSync(const MidiEndpoint* source) override;

  void handleEvent(Event*) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void shutdown() override;

  // Any thread: what is not saved yet is auto-saved as soon as possible, whatever the preferences say.
  void keepWork() { keeping_ = Keeping::Asked; }
  bool hasKeptWork() const { return keeping_ == Keeping::Nothing; }

  bool eventHandlerLocked() override { return Engine::eventHandlerLocked() || starting_ || closing_; }
  size_t getNumSessions() const { return sessions_.size(); }
  Session* getSession(size_t index) const { return index < sessions_.size() ? sessions_[index].get() : nullptr; }

 protected:
  void finishOfflineCommand(OfflineCommand*) override;
  void toggleRtaRecording() override;
  void checkAutoSaveTimer() override;
  bool autoSaveIsDue(bool plays);
  void autoSave();
  void checkParamChangedTimer() override;
  void handleClockMessage(quarlo_event::ClockMessage*) override;
  void handlePropertyChanged(quarlo_event::PropertyChangedMessage*) override;

 private:
  // The pass
  void handleEvents();
  void readDevices(std::span<const float* const> in, std::span<float* const> out, unsigned frames);
  void renderInsideHost();
  void readMidiQueue();
  void renderSessions();
  void renderMixedDevices();
  void syncAllMasterClocks(const HostPosition&);

  // The patchbay's ports
  void setupPatchbayDirectPorts();
  void setupMidiPorts(PortMode deviceMode);
  void setupAudioPorts(PortMode deviceMode, const AudioDeviceInfo*, std::vector<AudioEndpoint>&);
  void createPortsForBusses(PortType, patchbay_ids::FirstParams);
  void connectMidiInputSources(bool connect);
  void handleMidiEnvironmentChanged(const ArrayList*);

  // Sessions
  MasterClock* masterClock(const Session&) const;
  Session* findSession(entityId) const;
  void addSession(Session*, int64_t refNum);
  void closeSession(Session*);
  void finishStarting();
  void finishClosing();
  void closeAllSessions();
  void takeEvents() override;
  void saveSession(quarlo_event::ModelEditCommand*);
  void sendSave(OfflineCommand*);
  void updateFromPrefs(UserPrefs*);

  void handleModelEdit(quarlo_event::ModelEditCommand*);
  void startRecording();
  void stopRecording();
  void recycleRecBuffer(quarlo_event::RecordCommand*);

  std::vector<Ref<Session>, quarlo_base::PoolAllocator<Ref<Session>>> sessions_;
  Ref<Session> starting_, closing_;  // one at most: a few stacks in each pass, while all events wait
  Ref<PatchbaySpec> patchbaySpec_;
  MasterBus main_, alt_;
  MixedDevices mixedDevices_;

  std::vector<AudioEndpoint> audioInputs_, audioOutputs_;  // by channel of the device
  Ref<HashMap> midiInputs_, midiOutputs_;
  MidiInputQueue midiQueue_;
  music::SyncFollower syncFollower_;
  std::atomic<uint32_t> syncSource_{0};
  std::unique_ptr<platform::MidiInput> midiInput_;  // ends before what it writes to

  RenderLoad load_;
  float autoSaveMs_ = 0, metersMs_ = 0;
  enum class Keeping { Nothing, Asked, Saving };
  std::atomic<Keeping> keeping_{Keeping::Nothing};

  HostTimeEstimate hostTime_;
  bool hostPlayed_ = false;
  bool hostRequests_[3] = {};
};

}  // namespace quarlo_model

#pragma once
#include <atomic>
#include <mutex>
#include <utility>
#include <vector>

#include "model/engine/midi_schedule_command.h"
#include "model/media/engine_domain.h"
#include "model/media/render_context.h"
#include "model/rack/device/midi_endpoint.h"
#include "model/rack/port/patchbay.h"
#include "model/remote/remote_managers.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/standard.h"

namespace quarlo_event {
class ClockMessage;
class MidiEvent;
class ModelEditCommand;
class OfflineCommand;
class OscEvent;
class PropertyChangedMessage;
class PropertyCommand;
}  // namespace quarlo_event

namespace quarlo_model {

using quarlo_event::Command;
using quarlo_event::MidiEvent;
using quarlo_event::OfflineCommand;
using quarlo_event::OscEvent;
using quarlo_event::PropertyCommand;

// A domain that renders: what the application's engine and those of the plug-ins have in common.
//
// Its model belongs to the thread that renders. Work on it that takes long runs on the dispatcher's thread, by an
// OfflineCommand: while one is out the model is held still, so ordinary events wait, and nothing is freed.
class Engine : public EngineDomain {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("eng "), "Engine", "Engine"};
  const quarlo_base::ClassInfo& classInfo() const override { return kClass; }
  Engine(MemoryManager&, unsigned domainId, entityId dispatcher);
  ~Engine() override;

  entityId getDispatcherEid() const override { return dispatcher_; }
  entityId getUiDomainEid() const { return ui_; }
  void setUiDomainEid(entityId ui) { ui_ = ui; }
  RenderContext* getRenderContext() const { return context_; }  // the one of this engine, for its whole life
  Patchbay* getPatchbay() const { return patchbay_; }           // the devices and buses that all stacks reach
  void setPatchbay(Patchbay* patchbay) { patchbay_ = patchbay; }

  // The device's rate, and the longest pass that it will ask for. All that is measured in frames follows.
  void updateRenderContext(double sampleRate, unsigned audioBufferSize);
  virtual void reinitializeBuffers();  // after it, before the next pass: all buffers get the new length
  static unsigned bufferSizeForRequestedSize(unsigned frames);
  static unsigned eventsPerPass(unsigned frames);

  // Any thread: since the last pass began. A hosted unit that does not return holds up the whole engine.
  double secondsOfSilence() const;
  static constexpr double kStandstillSeconds = 1;

  // For a plug-in or device whose host may stop calling: the render thread and the idle run exclude each other by
  // trying this. Nobody ever waits for it.
  std::mutex& getMutex() { return mutex_; }
  void setRunsWhenIdle(bool runs) { runsWhenIdle_ = runs; }
  void idle() override;  // the dispatcher's thread: handles events once no pass has come for 200 ms

  void handleEvent(Event*) override;
  void sendCommand(Command*) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;

  // How many offline commands are out. Only the last to come back lets the model go.
  unsigned getModelLock() const { return commandsOut_; }
  bool eventHandlerLocked() override { return commandsOut_ > 0; }

  void domainHandleMidiLearnEvent(MidiEvent*) override;
  void handleOscEvent(OscEvent*) override;

  // For engines whose host calls unevenly: with scheduling on, what a pass plays goes to the MIDI scheduler. An engine
  // without a link to one can't be switched to it.
  void setForwardMidi(bool);
  bool getForwardMidiToScheduler() const override { return forwardMidi_; }
  void forwardMidi(const MediaBuffer& midi, MidiOutputEndpoint*, MidiOutputEndpoint* second = nullptr) override;
  void sendForwardedMidi();  // at the end of a pass: what all ports played leaves as one

  void resetMidiScheduling();  // the transport has stopped

  void updateRenderCtxRtaParam(unsigned paramId, int value);

  RemoteManagers& getRemotes() { return remotes_; }

  // A player for sounds in the library's browser, outside all stacks.
  void setupAudioPreviewModule(PortRef destination);
  void shutdownAudioPreviewModule();

  virtual void shutdown() { shutdownAudioPreviewModule(); }

 protected:
  // The steps of a pass that every engine has. Each follows the one before it.
  void beginPass(uint64_t hostNs, unsigned frames, unsigned controlFrames);
  void beginHostPass(uint64_t hostNs, unsigned frames);  // the same for blocks of any length: no frame is lost
  void introduce();             // before the events: once there is a link, the dispatcher hears that this engine runs
  uint64_t nsForEdits() const;  // so much of a pass may go to what changes the model
  virtual void takeEvents();
  void sendReflectedEvents();
  void renderAudioPreviewModule();
  void checkRtaReportNeeded();

  // Timers go by the time that passes have played. The first and the last also run while the host doesn't call.
  virtual void checkParamChangedTimer() {}
  virtual void checkAutoSaveTimer() {}
  virtual void checkOfflineRunOther() {}
  float msOfPass() const { return float(context_->msPerControlFrame) * float(context_->controlFrames); }

  virtual void handleUiUpdateMsgs(ArrayList* messages);          // each goes to its target
  virtual void finishOfflineCommand(OfflineCommand*);            // it is back, and the model is free
  virtual void handleClockMessage(quarlo_event::ClockMessage*);  // the clock speaks to the engine, and it to all
  virtual void handlePropertyChanged(quarlo_event::PropertyChangedMessage*);  // what the dispatcher tells or answers
  virtual void toggleRtaRecording() {}
  virtual void runOffline();
  void addToParent(quarlo_event::ModelEditCommand*);  // a new stack or module, made by the dispatcher

 private:
  void handleOfflineCommand(OfflineCommand*);
  void sendOffline(OfflineCommand*);
  bool handleMessage(quarlo_event::StandardMessage*);  // false: none of ours
  void handlePreviewMessage(quarlo_event::StandardMessage*);
  void tellRtaState();
  void tellSchedulerSettings();
  void tellScheduler(unsigned eventType, Object* arg = nullptr, Object* value = nullptr);
  void setLearnCommand(PropertyCommand*);
  StandardModule* moduleToLearn(Ref<PropertyCommand>& command, unsigned& paramId, int& index);

  const entityId dispatcher_;
  entityId ui_;
  Ref<RenderContext> context_;
  Ref<Patchbay> patchbay_;
  Ref<StandardModule> previewPlayer_;
  RemoteManagers remotes_{*this};
  Ref<PropertyCommand> midiLearnCmd_, oscLearnCmd_;

  std::pair<unsigned, int> toldRta_{0, -1};  // the state and its beat
  bool introduced_ = false;
  unsigned carriedFrames_ = 0;  // of the last pass, that did not fill a control frame
  unsigned commandsOut_ = 0;
  std::vector<Ref<OfflineCommand>, quarlo_base::PoolAllocator<Ref<OfflineCommand>>> commandsDone_;

  bool forwardMidi_ = false;
  Ref<quarlo_event::MidiScheduleCommand> forwarded_;  // in this pass
  unsigned framesWithScheduler_ = 0;                  // control frames

  std::mutex mutex_;
  bool runsWhenIdle_ = false;
  std::atomic<uint64_t> lastPassNs_;
};

}  // namespace quarlo_model

#pragma once
#include <functional>

#include "model/engine/engine.h"
#include "model/engine/host_time_estimate.h"
#include "model/rack/document/group.h"
#include "plugins/core/host_block.h"
#include "plugins/core/host_midi_input.h"
#include "plugins/core/plugin_build.h"
#include "plugins/core/plugin_ids.h"
#include "plugins/core/plugin_midi_outputs.h"
#include "plugins/core/stack_mirror.h"

namespace quarlo_model {

// The engine of one plug-in instance, of all three builds. It renders one stack when its host asks, and is the stack's
// clock and devices.
//
// Whoever holds its mutex is its thread: the host's for a block, the dispatcher's while the host doesn't call, or one
// that changes its format or waits for its state.
class AuEngine final : public Engine, private PluginMidi {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("aueg"), "AuEngine", "AuEngine"};
  const quarlo_base::ClassInfo& classInfo() const override { return kClass; }

  AuEngine(MemoryManager&, unsigned domainId, entityId ui, const quarlo_plugin::PluginBuild&, const platform::Settings&,
           quarlo_plugin::PluginMidiOutputs&);
  ~AuEngine() override;
  void setupForRendering(quarlo_plugin::AudioFormat);  // once, before it is linked

  // On the dispatcher's thread, set before it is linked: in each of its passes, and with the bytes of a state (none
  // after an error).
  std::function<void()> onService;
  std::function<void(std::span<const uint8_t>)> onStateWritten;

  // Any thread.
  quarlo_plugin::StackMirror& getMirror() { return mirror_; }
  quarlo_plugin::HostMidiInput& getHostMidi() { return hostMidi_; }
  void requestState() { stateWanted_ = true; }
  void expectState(int64_t number) { expectedState_ = number; }  // the request with that number brings a stack
  bool hasExpectedState() const { return arrivedState_ >= expectedState_; }
  bool playsExpectedState() const { return playingState_ >= expectedState_; }  // with its samples
  int64_t getLastUiClosing() const { return uiClosingDone_; }  // its number; all answers to that editor are sent
  bool hostStands() const;                                     // no block has come for some time

  // With the mutex.
  void renderForPlugin(const quarlo_plugin::HostBlock&, quarlo_plugin::HostMidiOutput&);
  void runEvents();  // in the place of a pass
  void setFormat(quarlo_plugin::AudioFormat);
  void suspend();  // the transport stops and all notes end; the host hears of it with its next block
  void endHostNotes(quarlo_plugin::HostMidiOutput&);
  void shutdown() override;
  Group* getCurrGroup() const { return currGroup_; }

  void idle() override;
  void handleEvent(Event*) override;
  bool handleOfflineEvent(Event*, Domain* offlineDomain) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  const platform::Settings& getSettings() const override { return settings_; }
  void reinitializeBuffers() override;

 private:
  using Transport = quarlo_plugin::HostTransport;

  // The stack
  void handleModelEdit(ModelEditCommand*);
  void addGroup(Group*, int64_t stateNumber);
  void removeCurrGroup(bool notify);
  void dropGroup(Group&);
  void addModule(ModelEditCommand*);
  void describeGroup(unsigned flags);
  void answerGetModel(Message*);
  void handleUiUpdateMsgs(ArrayList* messages) override;
  void finishOfflineCommand(OfflineCommand*) override;
  void setGooveAmount(float);
  void saveRecordings(Domain& dispatcher);
  Group* playingGroup() const { return currGroup_ && currGroup_->isInRenderLoop() ? currGroup_.get() : nullptr; }

  // Between passes
  void handleEvents();
  void endPass();
  void runOffline() override { runEvents(); }
  void finishOfflineWork();
  void applyFormat(quarlo_plugin::AudioFormat);

  // A block
  struct Part {
    unsigned first, frames;
  };
  uint64_t hostTimeOf(const quarlo_plugin::HostBlock&, bool starts);
  void hearHostMidi(const quarlo_plugin::HostMidi&);
  Transport::Pass advanceClock(const Transport::Block&, Part, uint64_t hostNs);
  void followTransport(const Transport::Block&);
  void sendClockMessage(unsigned eventType, double beat, int controlFrame = 0);
  void renderPass(const quarlo_plugin::HostBlock&, Part, const Transport::Pass&, quarlo_plugin::HostMidiOutput&);
  void readAudio(const quarlo_plugin::HostBlock&, Part);
  void writeAudio(const quarlo_plugin::HostBlock&, Part);
  void writeMidi(unsigned tickFrame, unsigned framesBeforeTick, quarlo_plugin::HostMidiOutput&);
  void endAllNotes();
  void sendAuMidiEventsToGroupIn(RenderContext*, Port& midiOut) override;
  void setSecondaryMidiOutputByOffset(int offset) override;
  void checkParamChangedTimer() override;
  void notifyLevels(unsigned propertyId, void (Group::*collect)(ParamValueArray*));
  void toggleRtaRecording() override;

  const quarlo_plugin::PluginBuild& build_;
  const platform::Settings settings_;
  quarlo_plugin::PluginMidiOutputs& midiOutputs_;
  Ref<Group> currGroup_;
  quarlo_plugin::StackMirror mirror_;

  Transport transport_;
  HostTimeEstimate hostTime_{4};
  double schedulingOffsetSeconds_ = 0;
  std::atomic<uint64_t> nextBlockNs_{0};  // when it is due at the latest

  quarlo_plugin::HostMidiInput hostMidi_;
  music::SentNotes hostNotes_;
  bool hostNotesEnd_ = false;  // with the next block

  bool uiOpen_ = false, uiWantsModel_ = false;
  float paramTimerMs_ = 0;
  std::atomic<bool> stateWanted_{false};
  int64_t currState_ = 0, uiClosing_ = 0;  // the others see them when the pass is over
  std::atomic<int64_t> expectedState_{0}, arrivedState_{0}, playingState_{0}, uiClosingDone_{0};
};

}  // namespace quarlo_model

#pragma once
#include "model/remote/perf_ctlr_spec.h"
#include "model/remote/remote_manager.h"
#include "model/remote/remote_param_command.h"

namespace quarlo_model {

// Has one stack in focus, and in it the module that a keyboard can play: the keys of the controller work its sequence,
// the keyboard records into it, transposes it or plays through it, as the mode says. The knobs move whatever parameters
// have learned them.
class PerfRemoteManager final : public Class<PerfRemoteManager, RemoteManager> {
 public:
  static constexpr ClassInfo kClass{typeCode("prfm"), "PerfRemoteManager", "PerfRemoteManager"};
  void handleEvent(Event*) override;
  void resetNavigation() override;
  void addGroup(Group*) override;
  void setCurrModule(StandardModule*) override;
  bool teaches(unsigned learnType) const override { return learnType == quarlo_event::kMidiLearnForParam; }

 protected:
  void handleGroupAdded(entityId) override;
  void handleGroupRemoved(entityId) override;
  void handleModuleAdded(entityId) override;
  void handleCurrModuleRemoved() override { nextOrPrevStack(1); }

 private:
  using Control = quarlo_event::RemoteParamCommand;
  static StandardModule* playableModuleOf(const Group*);  // null: none
  int currIndex() const;                                  // of the stack in focus; -1: none
  void nextOrPrevStack(int direction);                    // that has something to play
  void setStack(int place);                               // after the first, which has the clock
  void uiSetCurrentGroupIndex(int index);
  void focusOn(Group*, int index);
  void setCurrentMode(int mode, bool notify);
  void notifyMode();

  void pressKey(int key, bool pressed);
  void moveKnob(const Control&, bool ofStack);
  void playKeyboard(const Control&);
  void letGo();  // of all that is held

  int mode_ = PerfCtlrSpec::kModeOff;  // the key that chose it
};

}  // namespace quarlo_model

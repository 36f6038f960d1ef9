#pragma once
#include "model/media/midi/clip.h"
#include "model/rack/module/standard_module.h"

namespace quarlo_model {

enum StackType : unsigned { kClockStack = 1, kStandardStack = 2, kAuxStack = 3 };

// A stack as its modules see it: who stands before and after them, and what they ask and tell it.
class ModuleStack : public KaleiModelObject {
 public:
  virtual const ArrayList* getModuleList() const = 0;  // in their order
  int getIndexForModule(const StandardModule*) const;  // -1: not of this stack

  // The nearest port of this kind: outputs are looked for before the module, inputs after it. With a reference string
  // only modules of that type are asked.
  Port* searchForPort(const StandardModule*, PortType, unsigned subType, PortMode,
                      const char* refString = nullptr) const;
  Port* searchForConnectedPort(const StandardModule*, const Port*, unsigned subType) const;  // after the module

  virtual void connectionsWereChanged(unsigned paramId) {}
  virtual void handleMidiEvent(MidiEvent*) {}  // selects presets, and is learned
  virtual void sequencerLapped(StandardModule*, double beat, RenderContext*) {}

  virtual unsigned getType() const { return kStandardStack; }
  bool getIsSoloExempt() const { return getType() >= kAuxStack; }
  virtual int getIndexInSession() const { return -1; }  // 0: the clock's stack; -1: in no session
  virtual unsigned getFreeAuxBus() const { return 0; }  // for this one; see firstFreeAuxBus
  virtual const double* getSessionStandardClockData(RenderContext*) const { return nullptr; }  // beats of this part
  virtual void setSessionChanged() {}                    // the project has something to save
  virtual entityId getSessionEid() const { return {}; }  // of the project, as the next two
  virtual StandardModule* getMasterClock() const { return nullptr; }
  // The beat at which the preset's turn began, where an arrangement or a playlist says that.
  virtual std::optional<double> getPresetStart() const { return {}; }
  virtual bool mayChangePresetBy(double beat) const { return false; }
  virtual void primeTakeIncrement() {}  // the clock starts: what the project records from now on is a new take

  // For the stack's input and output.
  virtual int getArrangeMode() const { return 0; }
  virtual void setArrangeMode(int) {}
  virtual void arrangeModeChanged(int) {}                  // by its parameter
  virtual void notifyGroupMixParamChanged(unsigned id) {}  // of the output: volume, pan, mute, sends
  virtual void updateSoloStatus() {}
  virtual void setUserTrackDelayOffsetMs(float) {}
  virtual void updateAllTrackDelays() {}  // a module's latency has changed
  // What a preset's pass has played; answers the next to fill.
  virtual MidiClip* swapMidiClip(MidiClip* recorded) { return nullptr; }
  virtual MidiClip* extractMidiClipForPreset() { return nullptr; }  // a clone of the current preset's

 private:
  template <class Ask>
  Port* search(const StandardModule*, int step, Ask) const;
};

}  // namespace quarlo_model

#pragma once
#include "model/module/standard_module.h"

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

 private:
  template <class Ask>
  Port* search(const StandardModule*, int step, Ask) const;
};

}  // namespace quarlo_model

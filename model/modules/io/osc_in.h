/*
 * Declares a module that listens to one OSC address and offers what arrives as eight control
 * outputs and one MIDI output. Between messages it keeps the last numbers, so the outputs are
 * steady levels and not pulses. Events fill values_ and midi_, and render is the one that passes
 * them on. The flags and counts beside them tell render how many outputs to write and whether the
 * parameter list needs an update.
 */
#pragma once
#include "model/rack/module/module_type.h"
#include "model/runtime/events/osc_event.h"

namespace quarlo_module {

using namespace quarlo_model;

// What arrives at one OSC address: numbers as control signals, MIDI messages as they are.
class OscIn final : public ModuleType<OscIn> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("osci"), "OscIn", "OscIn"}, "Osc Input", "Qz05_OscIn"};
  // This sizes values_ and the kInputValue list and limits what take accepts. The port rows and
  // the kCvOut ids are written out by hand, so a change here needs the same change there.
  static constexpr unsigned kOutputs = 8;
  enum Param : unsigned {
    kArgOffset = 716,
    kInputValue = 715,
    kMidiOut = 188,
    kCvOut1 = 351,
    kCvOut2 = 352,
    kCvOut3 = 353,
    kCvOut4 = 354,
    kCvOut5 = 355,
    kCvOut6 = 356,
    kCvOut7 = 357,
    kCvOut8 = 358,
  };
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {intParam(kArgOffset, "OSC Arg Offset", 0, 0, 512, 0),
       floatParam(kInputValue, "OSC Input Value", kPfList, -10000, 10000, 0, kOutputs),
       portParam(kMidiOut, "MIDI Dest Port", 0), portParam(kCvOut1, "CV Out 1", 0), portParam(kCvOut2, "CV Out 2", 1),
       portParam(kCvOut3, "CV Out 3", 2), portParam(kCvOut4, "CV Out 4", 3), portParam(kCvOut5, "CV Out 5", 4),
       portParam(kCvOut6, "CV Out 6", 5), portParam(kCvOut7, "CV Out 7", 6), portParam(kCvOut8, "CV Out 8", 7)});
  // The port index of each control output equals its index in values_, which is how render pairs
  // them.
  static constexpr PortDecl kPorts[] = {
      {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}, {"CV Out 1", kCvPort, kOutputPort, 0, kCvOut1},
      {"CV Out 2", kCvPort, kOutputPort, 1, kCvOut2},    {"CV Out 3", kCvPort, kOutputPort, 2, kCvOut3},
      {"CV Out 4", kCvPort, kOutputPort, 3, kCvOut4},    {"CV Out 5", kCvPort, kOutputPort, 4, kCvOut5},
      {"CV Out 6", kCvPort, kOutputPort, 5, kCvOut6},    {"CV Out 7", kCvPort, kOutputPort, 6, kCvOut7},
      {"CV Out 8", kCvPort, kOutputPort, 7, kCvOut8}};
  enum : unsigned { kPropOscAddress = 1106, kPropOscValue = 1107 };  // the argument of the second counts from 1

  void fields(Fields&) override;
  void wasRead() override;
  void copyFrom(Object* source) override;
  void initProductionData() override;
  void deInitProductionData() override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void olh_addAllPropertiesForUi(Domain*, entityId ui, ArrayList* messages) override;
  void handleEvent(Event*) override;
  void render(RenderContext*) override;

 protected:
  void initSelf() override;

 private:
  // Stores the content of a message whose address has already been compared; it does not check the
  // address itself.
  void take(const quarlo_event::OscEvent&);
  void takeNumber(unsigned output, float value);

  // Also the key of the subscription, so it must not be replaced without unsubscribing the old
  // string first.
  Ref<String> address_;
  // Finite numbers only: takeNumber skips NaN and infinity, and the output then keeps its previous
  // value.
  float values_[kOutputs] = {};
  unsigned activeValues_ = 1;  // outputs that have had a value; they keep it
  // True from the start, so the first pass fills the parameter list even if no message has come.
  bool valuesChanged_ = true;  // since the parameter was told
  // Holds clones in order of arrival; render empties it after handing them to the MIDI port at
  // frame 0.
  Ref<ArrayList> midi_;        // for the next pass
};

}  // namespace quarlo_module

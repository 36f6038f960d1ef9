#pragma once
#include "model/rack/module/module_type.h"
#include "model/runtime/events/osc_event.h"

namespace quarlo_module {

using namespace quarlo_model;

// What arrives at one OSC address: numbers as control signals, MIDI messages as they are.
class OscIn final : public ModuleType<OscIn> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("osci"), "OscIn", "OscIn"}, "Osc Input", "Qz05_OscIn"};
  static constexpr unsigned kOutputs = 8, kOscInputValue = 715;
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {intParam(716, "OSC Arg Offset", 0, 0, 512, 0),
              floatParam(kOscInputValue, "OSC Input Value", kPfList, -10000, 10000, 0, kOutputs),
              portParam(188, "MIDI Dest Port", 0), portParam(351, "CV Out 1", 0), portParam(352, "CV Out 2", 1),
              portParam(353, "CV Out 3", 2), portParam(354, "CV Out 4", 3), portParam(355, "CV Out 5", 4),
              portParam(356, "CV Out 6", 5), portParam(357, "CV Out 7", 6), portParam(358, "CV Out 8", 7)});
  static constexpr PortDecl kPorts[] = {
      {"MIDI Out", kMidiPort, kOutputPort, 0, 188}, {"CV Out 1", kCvPort, kOutputPort, 0, 351},
      {"CV Out 2", kCvPort, kOutputPort, 1, 352},   {"CV Out 3", kCvPort, kOutputPort, 2, 353},
      {"CV Out 4", kCvPort, kOutputPort, 3, 354},   {"CV Out 5", kCvPort, kOutputPort, 4, 355},
      {"CV Out 6", kCvPort, kOutputPort, 5, 356},   {"CV Out 7", kCvPort, kOutputPort, 6, 357},
      {"CV Out 8", kCvPort, kOutputPort, 7, 358}};
  enum : unsigned { kPropOscAddress = 1106, kPropOscValue = 1107 };  // the argument of the second counts from 1

  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void wasRead() override;
  void copyFrom(Object* source) override;
  void initProductionData() override;
  void deInitProductionData() override;
  using ModuleType::getProperty, ModuleType::setProperty;
  void setProperty(unsigned propertyId, Object* value, Object* arg) override;
  Object* getProperty(unsigned propertyId, Object* arg) override;
  void olh_addAllPropertiesForUi(Domain*, entityId ui, ArrayList* messages) override;
  void handleEvent(Event*) override;
  void render(RenderContext*) override;

 protected:
  void initSelf() override;

 private:
  void listen(bool on);
  void take(const quarlo_event::OscEvent&);
  void takeNumber(unsigned output, float value);

  Ref<String> address_;
  float values_[kOutputs] = {};
  unsigned activeValues_ = 1;  // outputs that have had a value; they keep it
  bool valuesChanged_ = true;  // since the parameter was told
  Ref<ArrayList> midi_;        // for the next pass
};

}  // namespace quarlo_module

#pragma once
#include "model/modules/hosted/generic_au_module.h"

namespace quarlo_module {

// A unit that the library offers as an interface for control voltages, and how.
struct CvUnitKind {
  enum OutputMode : uint32_t { kDc, kAc };
  struct Input {
    const char* name;  // of several in a row: what stands before their number
    unsigned unitParam, count = 1;
  };
  const char *unitRefString, *libraryName, *title, *refString;
  std::span<const Input> inputs;
  unsigned numOutputChannels;
  OutputMode outputMode = kDc;
};
std::span<const CvUnitKind> cvUnitKinds();

// For outputs that pass no direct current: a carrier at half the sample rate, whose height follows the signal.
void makeAcCarrier(std::span<float> samples, float lowest, float highest, bool bipolar);

// Hosts a unit that puts control voltages on audio outputs. Its CV inputs move parameters of the unit. Its audio ports
// are chosen from menus, and never rewired.
class CvInterfaceAu final : public ModuleType<CvInterfaceAu, GenericAuModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("cvip"), "CvInterfaceAu", "CvInterfaceAu"}, "", ""};
  enum Param : unsigned { kFirstCvIn = 1128, kAcMin = 257, kAcMax = 258, kPolarity = 551 };
  enum Property : unsigned { kPropOutputMode = 1063 };
  static constexpr unsigned kBusesWithPolarity = 3;
  static constexpr unsigned kOutputsWithThru = 13;  // of so many, the first passes the unit's audio

  static void describe();  // all kinds, once for the process
  static CvInterfaceAu* newCvInterfaceAu(MemoryManager*, AudioUnitMeta*, const CvUnitKind&);

  void fields(Fields&) override;
  void copyFrom(Object* source) override;
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void olh_addAllPropertiesForUi(Domain*, entityId ui, ArrayList* messages) override;

  bool hasFixedPorts() const override { return true; }
  std::optional<InsertPorts> insertPorts() const override { return {}; }
  void autoConnect() override;
  void updateAutoRoutedFlagOnParamChange(unsigned) override {}

 protected:
  void describeWhatWasRead() override { describe(); }
  void renderUnit(RenderContext*) override;
  void renderBypassed(RenderContext* context) override { zeroOutputs(context); }

 private:
  void followCvInputs(RenderContext*);

  Ref<ArrayList> cvInParams_;  // for each CV input a ParamMeta with the id that the unit knows
  uint32_t outputMode_ = CvUnitKind::kDc;
};

}  // namespace quarlo_module

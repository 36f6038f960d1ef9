#pragma once
#include "model/modules/hosted/panel/panel_spec.h"
#include "model/modules/midi/midi_numbers.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// Knobs, sliders and buttons that the musician lays out. Each sets a parameter of another module, sends a controller,
// or both. MIDI passes through only while it is bypassed.
class CustomPanel final : public ModuleType<CustomPanel> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("cpnl"), "CustomPanel", "CustomPanel"}, "Custom Panel", "Qz05_CustomPanel"};
  enum Param : unsigned { kMidiIn = 191, kMidiOut = 188 };
  enum Property : unsigned { kPropPanelSpec = 1060 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {portParam(kMidiIn, "MIDI In Port", 0), portParam(kMidiOut, "MIDI Out Port", 0)});
  static constexpr PortDecl kPorts[] = {{"MIDI In", kMidiPort, kInputPort, 0, kMidiIn},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};

  void init();
  void fields(Fields&) override;
  void wasRead() override;
  void copyFrom(Object* source) override;
  void remapEids(unsigned domainId, unsigned oldScope, const HashMap* oldToNew) override;
  void moduleWillBeDeleted(StandardModule*) override;
  void preProdSetup(EngineContext*) override;

  PanelSpec* getPanelSpec() const { return panelSpec_; }  // null: it was cleared
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void setProperty(unsigned id, int index, Object* value, Object* arg) override;

  using ModuleType::setParamById;
  ParamValue getParamById(unsigned id, unsigned index = 0) const override;
  void setParamById(unsigned id, unsigned index, ParamValue value, SetOptions) override;
  void render(RenderContext*) override;

 private:
  void createDefaultPanelSpec();
  void setPanelSpec(PanelSpec* spec) { panelSpec_ = cloneOf(spec); }
  template <class IsGone>
  void forgetTargets(IsGone);  // another module may get the number
  void sendParamChangeIfNeeded(const ControlSpec&, float value, Origin);
  void sendMidiIfNeeded(const ControlSpec&, float value);

  Ref<PanelSpec> panelSpec_;
  Ref<ArrayList> pendingMidi_;
  bool passesMidi_ = false;
};

}  // namespace quarlo_module

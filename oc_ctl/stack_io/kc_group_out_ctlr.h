#pragma once
#include <array>
#include <memory>

#include "oc_ctl/stack_io/kc_stack_io_ctlr.h"

class KCGroupOutDetailCtlr;

// A stack's fader, pan and sends, and where its MIDI and audio go. What the stack played during the current preset can
// be dragged out as a MIDI file.
class KCGroupOutCtlr final : public ModuleEditor<KCGroupOutCtlr, KCStackIoCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  ~KCGroupOutCtlr() override;
  static constexpr EditorDecl kDecl{"KCGroupOutCtlr", nullptr, nullptr, {}, "k3StackMod"};
  static constexpr int kNumAux = 8;
  std::span<const Control> controls() const override;

  void createBindings() override;
  void setGroupColor(ui::Color) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void updateParamId(int id, int index, ParamValue, int ignoreTag) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  std::vector<std::string> getDraggingPropertyListForView(KVView&) override;

 private:
  void setupProjectMenus();
  void setupAltMidiOut();
  void editAdvancedSettings();

  std::array<int, kNumAux> prePostValues_{};  // of the sends
  std::shared_ptr<KCGroupOutDetailCtlr> groupOutDetailCtlr_;
};

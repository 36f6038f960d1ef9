#pragma once
#include "model/rack/stack_io/placeholder.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

// An empty slot of a new stack: a hint that says what goes there, and gives way to it. Its button deletes it.
template <class Self, class Base = KCModuleCtlr>
class PlaceholderEditor : public ModuleEditor<Self, Base> {
 public:
  using ModuleEditor<Self, Base>::ModuleEditor;
  void createBindings() override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  bool isResizeable() const override { return true; }
  void resizeBy(double height) override {
    this->bodyView()->setFrameSize({this->bodyView()->frame().w, kHeight + height});
  }
  bool isPlaceholder() const override { return true; }
  bool isPlaceholderFor(const std::string& refString) const override {
    return type_ > 0 && type_ <= kNumTypes && Self::slotFor(type_).takes(refString);
  }

 protected:
  bool hasHeader() const override { return false; }

 private:
  static constexpr double kHeight = 100;
  static constexpr int kNumTypes = 3;
  int type_ = 0;  // 1 for a note sequencer, 2 an instrument, 3 an effect; unknown until the module has answered
};

class KCPlaceholderCtlr final : public PlaceholderEditor<KCPlaceholderCtlr> {
 public:
  using PlaceholderEditor::PlaceholderEditor;
  static constexpr EditorDecl kDecl{"KCPlaceholderCtlr", nullptr, nullptr, {}, "MedDarkBgColor"};
  static const quarlo_module::HintSlot& slotFor(int type) { return quarlo_module::hintSlot(uint32_t(type)); }
};

// A module whose type the library doesn't know: it keeps its place, and can be deleted.
class KCBlankCtlr final : public ModuleEditor<KCBlankCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCBlankCtlr", "GenericAuDetail"};
};

#pragma once
#include "model/modules/hosted/panel/panel_spec.h"
#include "oc_ctl/editors/cv/kc_param_mod_helper.h"

// Plays a custom panel. In edit mode its controls are moved with the mouse, added from a contextual menu, and given
// their targets in the inspector below. The module gets each change at once, so no way of saving or copying misses one.
class KCCustomPanelCtlr final : public ModuleEditor<KCCustomPanelCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using ControlSpec = quarlo_model::ControlSpec;
  using PanelSpec = quarlo_model::PanelSpec;
  static constexpr EditorDecl kDecl{"KCCustomPanelCtlr", "CustomPanelDetail", nullptr, {}, "k3ModStdBg"};
  static constexpr Control kControls[] = {
      toggle("editBtn", {}, "Edit"),
      label("titleLbl", "", Just::Left),
      label("labelLbl", "Label"),
      label("xLbl", "X"),
      label("yLbl", "Y"),
      label("widthLbl", "Width"),
      label("heightLbl", "Height"),
      label("targModuleLbl", "Module"),
      label("targParamLbl", "Parameter"),
      label("indexLbl", "Index"),
      label("minMaxLbl", "Min / Max"),
      label("midiAssnTypeLbl", "MIDI"),
      label("midiAssnChannelLbl", "Channel"),
      label("midiAssnNumLbl", "CC #"),
      label("midiAssnNum2Lbl", "LSB"),
      label("midiAssnMinMaxLbl", "Min / Max"),
      label("midiAssnSysexLbl", "SysEx"),
  };

  void createBindings() override;
  std::string moduleSettingsDirName() const override { return "Comment"; }
  const PanelSpec* panelSpec() const { return panelSpec_; }  // null until the module has answered
  ui::Ref<KVView> viewOfControl(size_t index) const { return index < views_.size() ? views_[index] : nullptr; }
  void setEditMode(bool);
  void setDetailVisible(bool) override;

  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void groupModListMenuUpdated(const ui::Ref<KVMenu>&) override;

  void viewChangedIntValue(int tag, int value) override;
  void viewChangedFloatValue(int tag, float value) override;
  void viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string& menuKey, int item) override;
  void viewMoved(KVView&) override;
  void viewTouchedInEditMode(KVView&) override;

  int numRowsForListView(KVListView&) override { return int(views_.size()); }
  ui::Ref<KVListItem> listItemForRow(int row, KVListView&) override;
  void itemSelectedInListView(int row, KVListView&) override { editItemAtIndex(row); }

 private:
  // The panel
  void setupPanelSpec(PanelSpec*);
  void addViewFor(const ControlSpec*);
  ui::Ref<KVView> createViewForControlSpec(const ControlSpec&) const;
  void createNewControl(int menuItem);
  int indexOfView(const KVView&) const;  // -1: none of the controls
  void selectControl(int index);
  void sendPanelSpec();
  void panelSpecChanged();

  // The inspector, in panel_inspector.cpp
  void setupInspector();
  ControlSpec* currControl() const;  // null: none is shown
  void editItemAtIndex(int index);
  void showTarget(const ControlSpec&, KCParamModHelper::Range);
  void setupMidiAssign(const ControlSpec&);
  bool inspectorChanged(int tag, float value);  // false: that is none of its controls
  void textsChanged();
  static ui::Rect frameOf(const ControlSpec&);

  quarlo_base::Ref<PanelSpec> panelSpec_;
  std::vector<ui::Ref<KVView>> views_;  // in the order of the panel's list; null for what has none
  int currEditItemIndex_ = -1;
  bool editing_ = false;
};

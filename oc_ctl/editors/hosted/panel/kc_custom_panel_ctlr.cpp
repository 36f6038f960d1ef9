/*
 * Turns a list of control specs into live views, sends their movements on as parameters, and in
 * edit mode changes the list itself. panelSpec_ is a copy of the module's spec; views_ and the
 * rows of the list view run parallel to its controls, so one index serves for all three. A spec
 * from the module comes in through propertyChanged and setupPanelSpec and replaces the views.
 * Edits made here change the copy first and then go back through panelSpecChanged.
 */
#include "oc_ctl/editors/hosted/panel/kc_custom_panel_ctlr.h"

#include "model/modules/hosted/panel/custom_panel.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_slider.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"

using quarlo_model::isCustomParam;
using quarlo_module::CustomPanel;

namespace {
constexpr int kPanelEditTag = -101, kPanelGroundTag = -102, kPanelListTag = -119;
constexpr const char* kAddControlMenu = "CustomPanelCtxMenu";
}  // namespace

void KCCustomPanelCtlr::createBindings() {
  ModuleEditor::createBindings();
  for (const auto& [outlet, tag] :
       {std::pair{"editBtn", kPanelEditTag}, {"bgView", kPanelGroundTag}, {"controlsListView", kPanelListTag}}) {
    out<KVView>(outlet).setTag(tag);
    out<KVView>(outlet).setDelegate(this);
  }
  out<KVView>("bgView").setBackgroundColor(bodyColor());
  setupInspector();
  // No control is shown in the inspector until one is selected.
  editItemAtIndex(-1);
  getProperty(CustomPanel::kPropPanelSpec);
}

// To and from the module ----------------------------------------------------------------------------------------------

void KCCustomPanelCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId != CustomPanel::kPropPanelSpec) return ModuleEditor::propertyChanged(change);
  // Cloned on the way in, as in sendPanelSpec on the way out, so that edits here do not alter an
  // object the module may hold.
  if (auto* spec = dynamic_cast<PanelSpec*>(change.value.get())) setupPanelSpec(cloneOf(spec));
}

void KCCustomPanelCtlr::sendPanelSpec() {
  if (panelSpec_) setProperty(CustomPanel::kPropPanelSpec, nullptr, panelSpec_->clone());
}

void KCCustomPanelCtlr::panelSpecChanged() {
  sendPanelSpec();
  setDocEdited(true);
}

// The controls --------------------------------------------------------------------------------------------------------

void KCCustomPanelCtlr::setupPanelSpec(PanelSpec* spec) {
  panelSpec_ = spec;
  // views_ is emptied before the loop, so addViewFor starts again at index 0, while the old views
  // live until each has left its parent. Controls without a view have a null entry.
  for (const ui::Ref<KVView>& view : std::exchange(views_, {}))
    if (view) view->removeFromSuperview();
  bool mended = false;
  for (size_t i = 0; i < spec->numControlSpecs(); ++i) {
    ControlSpec* control = spec->getControlSpecAtIndex(i);
    if (control && control->type != ControlSpec::kLabel && !isCustomParam(control->customParamId)) {
      control->customParamId = spec->freeCustomParam();  // older files have controls without one
      mended = true;
    }
    addViewFor(control);
  }
  // Sent without panelSpecChanged, so mending an older panel does not mark the document edited.
  if (mended) sendPanelSpec();
  out<KVListView>("controlsListView").reload();
  // The inspector still shows values of the former spec, so the same place is shown again from the
  // new one.
  editItemAtIndex(currEditItemIndex_);
}

ui::Ref<KVView> KCCustomPanelCtlr::createViewForControlSpec(const ControlSpec& control) const {
  const ui::Rect frame = frameOf(control);
  switch (control.type) {
    case ControlSpec::kLabel: {
      const auto label = ui::make<KVLabel>(frame);
      label->setJustification(KVLabel::Centred);
      return label;
    }
    case ControlSpec::kButton: {
      const auto button = ui::make<KVButton>(frame);
      button->setMainColor(paletteColor("KaleiBrightBlueClr"));
      return button;
    }
    case ControlSpec::kSlider:
      return ui::make<KVSlider>(frame);
    case ControlSpec::kKnob:
      return ui::make<KVKnob>(frame);
  }
  // Reached only by a type outside the cases above. The null result keeps the control in the spec
  // but gives it no view.
  warn("KCCustomPanelCtlr createViewForControlSpec, unexpected ctl type: %d\n", int(control.type));
  return nullptr;
}

void KCCustomPanelCtlr::addViewFor(const ControlSpec* control) {
  // An entry is added even when it is null. If the second of three controls has no view, the third
  // still has index 2 here, in the spec and in the list.
  const ui::Ref<KVView> view = views_.emplace_back(control ? createViewForControlSpec(*control) : nullptr);
  if (!view) return;
  if (control->showsLabel()) view->setLabel(textOf(control->label));
  // The tag is the number of the custom parameter, by which viewChangedFloatValue finds the
  // control again; 0 marks a view without one.
  view->setTag(isCustomParam(control->customParamId) ? int(control->customParamId) : 0);
  view->setDelegate(this);
  // A control added during edit mode missed the loop in setEditMode, so it gets the flag here.
  if (editing_) view->setBehaviorFlag(KVView::EditMode);
  out<KVView>("bgView").addSubview(view);
}

void KCCustomPanelCtlr::viewChangedIntValue(int tag, int value) {
  if (tag == kPanelEditTag) return setEditMode(value);
  // A button's whole number takes the same way as a slider's value: 1 becomes 1.0 and is mapped to
  // the control's range there.
  if (isCustomParam(unsigned(tag))) return viewChangedFloatValue(tag, float(value));
  if (!inspectorChanged(tag, float(value))) ModuleEditor::viewChangedIntValue(tag, value);
}

// A control's view runs from 0 to 1, so that its range may also run backwards.
void KCCustomPanelCtlr::viewChangedFloatValue(int tag, float value) {
  if (inspectorChanged(tag, value)) return;
  if (!isCustomParam(unsigned(tag))) return ModuleEditor::viewChangedFloatValue(tag, value);
  const ControlSpec* control = panelSpec_ ? panelSpec_->getControlSpecWithParam(unsigned(tag)) : nullptr;
  // Before the spec has come, or when no control has this parameter any more, the value is
  // dropped.
  if (!control) return;
  setParam(control->valueAt(value), unsigned(tag));
  // Moving a control without a target module sets its parameter but leaves the document unmarked.
  if (control->targetModuleId > 0) setDocEdited(true);
}

// Edit mode -----------------------------------------------------------------------------------------------------------

void KCCustomPanelCtlr::setEditMode(bool on) {
  editing_ = on;
  for (const ui::Ref<KVView>& view : views_)
    if (view) on ? view->setBehaviorFlag(KVView::EditMode) : view->clearBehaviorFlag(KVView::EditMode);
  auto& ground = out<KVView>("bgView");
  // Without edit mode the background has no menu, so no controls can be added from it.
  ground.setContextualMenu(on ? KVViewManager::instance().getMenu(kAddControlMenu) : nullptr);
  ground.setNeedsDisplay();
  out<KVButton>("editBtn").setLabel(on ? "SAVE" : "EDIT");
  // Set here because setDetailVisible also switches the mode, without a press of the button.
  out<KVButton>("editBtn").setIntValue(on);
}

void KCCustomPanelCtlr::setDetailVisible(bool visible) {
  // Opening the detail turns edit mode on and closing it turns it off.
  setEditMode(visible);
  ModuleEditor::setDetailVisible(visible);
}

void KCCustomPanelCtlr::viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string& menuKey,
                                                                     int item) {
  if (menuKey == kAddControlMenu) return createNewControl(item);
  ModuleEditor::viewChangedIndexContextualMenuKeyMenuItemTag(tag, index, menuKey, item);
}

void KCCustomPanelCtlr::createNewControl(int menuItem) {
  static constexpr struct NewControl {
    int menuItem;
    ControlSpec::Type type;
    float x, y, width, height;
    const char* label = nullptr;
  } kNewControls[] = {{1, ControlSpec::kButton, 50, 100, 100, 18, "Button"},
                      {2, ControlSpec::kSlider, 200, 100, 150, 18},
                      {3, ControlSpec::kKnob, 400, 100, 36, 36}};

  const auto* kind = std::ranges::find(kNewControls, menuItem, &NewControl::menuItem);
  const unsigned id = panelSpec_ ? panelSpec_->freeCustomParam() : 0;
  // An unknown menu item, a spec that has not come, or no free parameter (0) ends this before
  // anything is made.
  if (kind == std::end(kNewControls) || !id) return;
  auto* control = ControlSpec::newControlSpec(mm(), kind->type, kind->x, kind->y, kind->width, kind->height);
  control->customParamId = id;
  if (kind->label) control->setLabel(kind->label);
  // The control joins the spec before its view joins views_, so both lists end with it. With 4
  // controls present the new one has index 4, which the reloaded list must know before it is
  // selected. The module is told last, when the spec is complete.
  panelSpec_->addControlSpec(control);
  addViewFor(control);
  out<KVListView>("controlsListView").reload();
  selectControl(int(views_.size()) - 1);
  panelSpecChanged();
}

int KCCustomPanelCtlr::indexOfView(const KVView& view) const {
  // Compares addresses, so null entries do not match and a view from elsewhere gives -1.
  const auto found = std::ranges::find_if(views_, [&](const ui::Ref<KVView>& own) { return own.get() == &view; });
  return found == views_.end() ? -1 : int(found - views_.begin());
}

void KCCustomPanelCtlr::viewTouchedInEditMode(KVView& view) {
  if (const int index = indexOfView(view); index >= 0) selectControl(index);
}

void KCCustomPanelCtlr::viewMoved(KVView& view) {
  const int index = indexOfView(view);
  if (index < 0) return;
  // addViewFor makes a view only for a control that is not null, so the index of a view found in
  // views_ leads to a control in the spec.
  ControlSpec& control = *panelSpec_->getControlSpecAtIndex(size_t(index));
  control.x = float(view.frame().x);
  control.y = float(view.frame().y);
  // Brings the new position into the inspector, if this control was already shown there or not.
  editItemAtIndex(index);
  panelSpecChanged();
}

// The list ------------------------------------------------------------------------------------------------------------

void KCCustomPanelCtlr::selectControl(int index) {
  auto& list = out<KVListView>("controlsListView");
  list.scrollToItem(index);
  list.selectItemAtIndex(index);
  // The inspector is set directly, so it does not depend on the list reporting the selection.
  editItemAtIndex(index);
}

ui::Ref<KVListItem> KCCustomPanelCtlr::listItemForRow(int row, KVListView& list) {
  const auto item = ui::make<KVSimpleListItem>(ui::Rect{0, 0, list.frame().w, heightForRow(row, list)});
  // The row count comes from views_, so no row is asked for before the spec is there. A null
  // control gives a row without a title, which keeps the rows in step with the indices.
  if (const ControlSpec* control = panelSpec_->getControlSpecAtIndex(size_t(row)))
    item->setTitle(std::string(control->getTypeDescription()) + " : " + textOf(control->label));
  return item;
}

// The inspector of the custom panel: everything about one of its controls.
#include "model/music/units.h"
#include "oc_ctl/editors/hosted/panel/kc_custom_panel_ctlr.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "platform/midi_bytes.h"
#include "platform/ui/text_field.h"
#include "platform/ui/window.h"
#include "views/kv_box.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_view_manager.h"

namespace {

using Inspected = quarlo_model::ControlSpec;

// Each number is set as a view's tag in setupInspector and comes back to inspectorChanged when
// that view is changed, so it has to be unique: the lookup there stops at the first match.
enum InspectorTag {
  XTag = -103,
  YTag = -104,
  WidthTag = -105,
  HeightTag = -106,
  MinTag = -107,
  MaxTag = -108,
  TargetModuleTag = -109,
  TargetParamTag = -110,
  TargetIndexTag = -111,
  MidiTypeTag = -112,
  MidiNumTag = -113,
  MidiNum2Tag = -114,
  MidiChannelTag = -115,
  MidiMinTag = -116,
  MidiMaxTag = -117,
};
constexpr float kFarthestOnPanel = 10000, kHighestNarrow = midi::kHighestDataByte,
                kHighestWide = midi::kHighestWideValue;

// A number box or a menu, and the member that it shows.
struct InspectorField {
  const char* outlet;
  InspectorTag tag;
  // One pointer type for each number type in ControlSpec that the inspector edits. std::visit
  // picks the right one, so reading and writing a field needs no switch over the tags.
  std::variant<float Inspected::*, int32_t Inspected::*, uint32_t Inspected::*> member;
  float highest = 0;
  // Names a fixed menu. Where it is null, setupInspector assigns none: targModuleMenu gets its
  // menu from groupModListMenuUpdated.
  const char* menuKey = nullptr;
};
constexpr InspectorField kInspectorFields[] = {
    {"xNumBox", XTag, &Inspected::x, kFarthestOnPanel},
    {"yNumBox", YTag, &Inspected::y, kFarthestOnPanel},
    {"widthNumBox", WidthTag, &Inspected::width, kFarthestOnPanel},
    {"heightNumBox", HeightTag, &Inspected::height, kFarthestOnPanel},
    {"minValueNumBox", MinTag, &Inspected::minValue, 1},
    {"maxValueNumBox", MaxTag, &Inspected::maxValue, 1},
    {"targModuleMenu", TargetModuleTag, &Inspected::targetModuleId},
    {"targParamMenu", TargetParamTag, &Inspected::targetParamId},
    {"indexNumBox", TargetIndexTag, &Inspected::targetParamIndex, 1},
    {"midiAssnType", MidiTypeTag, &Inspected::midiAssnType, 0, "CustPanelMidiType"},
    {"midiAssnNumBox", MidiNumTag, &Inspected::midiAssnNum, kHighestNarrow},
    {"midiAssnNumBox2", MidiNum2Tag, &Inspected::midiAssnNum2, kHighestNarrow},
    {"midiAssnChannel", MidiChannelTag, &Inspected::midiAssnChannel, 0, "1to16"},
    {"midiAssnMinValueNumBox", MidiMinTag, &Inspected::midiAssnMinValue, kHighestNarrow},
    {"midiAssnMaxValueNumBox", MidiMaxTag, &Inspected::midiAssnMaxValue, kHighestNarrow},
};

template <class Number>
void showInField(KVView& view, Number value) {
  std::is_same_v<Number, float> ? view.setFloatValue(float(value)) : view.setIntValue(int(value));
}

}  // namespace

// Whatever a file says.
ui::Rect KCCustomPanelCtlr::frameOf(const ControlSpec& control) {
  // The limits apply to the frame alone, the control keeps its own numbers: x = -20 with width = 1
  // gives a frame at 0 that is 4 wide.
  const auto limited = [](float value, float least) { return music::limitValue(value, least, kFarthestOnPanel); };
  constexpr float kSmallest = 4;  // enough to take hold of
  return {limited(control.x, 0), limited(control.y, 0), limited(control.width, kSmallest),
          limited(control.height, kSmallest)};
}

// Runs through the table to give the views their tags, this controller as delegate and, for number
// boxes, their limits. The values come later, from editItemAtIndex.
void KCCustomPanelCtlr::setupInspector() {
  for (const InspectorField& field : kInspectorFields) {
    auto& view = out<KVView>(field.outlet);
    view.setTag(field.tag);
    view.setDelegate(this);
    if (field.menuKey) out<KVMenuButton>(field.outlet).setKVMenu(KVViewManager::instance().getMenu(field.menuKey));
    if (auto* box = dynamic_cast<KVNumberBox*>(&view)) {
      box->setMinValue(field.tag == TargetIndexTag ? 1 : 0);
      box->setMaxValue(field.highest);
      box->setMode(field.tag == MinTag || field.tag == MaxTag ? KVView::Decimal : KVView::Whole);
    }
  }
  // The callbacks hold a weak pointer, so a text field neither keeps this controller alive nor
  // calls into it once it has gone.
  for (const char* outlet : {"labelField", "midiAssnStringField"})
    out<ui::TextField>(outlet).textChanged = [self = std::weak_ptr(ref<KCCustomPanelCtlr>())] {
      if (const auto editor = self.lock()) editor->textsChanged();
    };
  auto& ground = out<KVBox>("inspectorBox");
  ground.setBackgroundColor(bodyColor());
  ground.setBorderColor(bodyColor());
}

// Null without a panel or with a negative index, so callers have to check. The control is looked
// up afresh on every call rather than kept.
KCCustomPanelCtlr::ControlSpec* KCCustomPanelCtlr::currControl() const {
  return panelSpec_ && currEditItemIndex_ >= 0 ? panelSpec_->getControlSpecAtIndex(size_t(currEditItemIndex_))
                                               : nullptr;
}

// Showing -------------------------------------------------------------------------------------------------------------

void KCCustomPanelCtlr::editItemAtIndex(int index) {
  auto& inspector = out<KVBox>("inspectorBox");
  // This has to come before the index changes: text committed as the focus leaves goes through
  // inspectorChanged or textsChanged, and both write to whatever currControl() returns.
  if (index != currEditItemIndex_ && inspector.window())
    inspector.window()->makeFirstResponder(nullptr);  // what is half typed belongs to the control before
  currEditItemIndex_ = index;
  const ControlSpec* control = currControl();
  inspector.setHidden(!control);
  if (!control) return;
  out<KVLabel>("titleLbl").setStringValue(std::string(control->getTypeDescription()));
  out<ui::TextField>("labelField").setText(textOf(control->label));
  out<ui::TextField>("midiAssnStringField").setText(textOf(control->midiAssnString));
  // Shows the members as they are stored. For the index, minimum and maximum this is provisional,
  // so showTarget has to follow: an index of 0 has to read 1.
  for (const InspectorField& field : kInspectorFields)
    std::visit([&](auto member) { showInField(out<KVView>(field.outlet), control->*member); }, field.member);
  showTarget(*control, KCParamModHelper::KeepValues);
  setupMidiAssign(*control);
}

// With SetMinAndMax the boxes keep the range that the helper gives them, for inspectorChanged to
// read back; with KeepValues they are set again from the control's own range.
void KCCustomPanelCtlr::showTarget(const ControlSpec& control, KCParamModHelper::Range range) {
  const KCParamModHelper::Views views{out<KVMenuButton>("targModuleMenu"), out<KVMenuButton>("targParamMenu"),
                                      out<KVNumberBox>("indexNumBox"), out<KVNumberBox>("minValueNumBox"),
                                      out<KVNumberBox>("maxValueNumBox")};
  KCParamModHelper helper;
  helper.setStackCtlr(parentStackCtlr());
  // An unset id is -1 and goes to the helper as 0.
  helper.updateViewsForModuleId(std::max(control.targetModuleId, 0), views.module, views.param);
  const bool hasElements =
      helper.updateViewsForParamId(std::max(control.targetParamId, 0), int(control.targetIndex()), views, range);
  views.index.setFloatValue(float(control.targetIndex()) + 1);  // the musician counts from 1
  views.index.setHidden(!hasElements);
  out<KVLabel>("indexLbl").setHidden(!hasElements);
  if (range == KCParamModHelper::SetMinAndMax) return;
  views.min.setFloatValue(control.valueAt(0));
  views.max.setFloatValue(control.valueAt(1));
}

void KCCustomPanelCtlr::setupMidiAssign(const ControlSpec& control) {
  const uint32_t type = control.midiAssnType;
  // A type beyond the known ones leaves the views as they were.
  if (type > ControlSpec::kSysEx) return;
  const bool wide = type == ControlSpec::kWideController, note = type == ControlSpec::kNote;
  const auto show = [this](bool shown, std::initializer_list<const char*> outlets) {
    for (const char* outlet : outlets) out<ui::View>(outlet).setHidden(!shown);
  };
  show(type == ControlSpec::kController || wide || note,
       {"midiAssnChannelLbl", "midiAssnChannel", "midiAssnNumLbl", "midiAssnNumBox", "midiAssnMinMaxLbl",
        "midiAssnMinValueNumBox", "midiAssnMaxValueNumBox"});
  show(wide, {"midiAssnNum2Lbl", "midiAssnNumBox2"});
  show(type == ControlSpec::kSysEx, {"midiAssnSysexLbl", "midiAssnStringField"});
  out<KVLabel>("midiAssnNumLbl").setStringValue(wide ? "MSB" : note ? "Note" : "CC #");
  out<KVNumberBox>("midiAssnNumBox").setDisplayMode(note ? KVNumberBox::NoteName : KVNumberBox::Number);
  // The value limits follow the type, while midiAssnNumBox and midiAssnNumBox2 keep the narrow
  // limit from the table.
  for (const char* outlet : {"midiAssnMinValueNumBox", "midiAssnMaxValueNumBox"})
    out<KVNumberBox>(outlet).setMaxValue(wide ? kHighestWide : kHighestNarrow);
}

void KCCustomPanelCtlr::groupModListMenuUpdated(const ui::Ref<KVMenu>& modules) {
  out<KVMenuButton>("targModuleMenu").setKVMenu(modules);
  if (const ControlSpec* control = currControl()) showTarget(*control, KCParamModHelper::KeepValues);
}

// Changing ------------------------------------------------------------------------------------------------------------

bool KCCustomPanelCtlr::inspectorChanged(int tag, float value) {
  // False tells the caller that the tag is not one of the inspector's. A known tag is answered
  // with true even when no control is selected and nothing is stored.
  const auto* field = std::ranges::find(kInspectorFields, tag, &InspectorField::tag);
  if (field == std::end(kInspectorFields)) return false;
  ControlSpec* control = currControl();
  if (!control) return true;
  // Undoes the 1 added for display: 3 in the box is stored as 2.
  if (tag == TargetIndexTag) value -= 1;
  // The cast drops the fraction for whole members: 2.7 becomes 2.
  std::visit([&]<class Number>(Number Inspected::*member) { control->*member = Number(value); }, field->member);

  if (tag == TargetModuleTag) {
    // The old parameter and index mean nothing in another module; -1 marks both as unset.
    control->targetParamId = control->targetParamIndex = -1;
    showTarget(*control, KCParamModHelper::KeepValues);
  } else if (tag == TargetParamTag) {  // it brings its range with it
    control->targetParamIndex = -1;
    showTarget(*control, KCParamModHelper::SetMinAndMax);
  } else if (tag == MidiTypeTag) {
    setupMidiAssign(*control);
  }
  // Comes after showTarget, because a new parameter has just put its range in these boxes. Reading
  // both back keeps the control and the display the same.
  if (tag == TargetParamTag || tag == MinTag || tag == MaxTag) {
    control->minValue = out<KVNumberBox>("minValueNumBox").floatValue();
    control->maxValue = out<KVNumberBox>("maxValueNumBox").floatValue();
  }
  if (const auto view = viewOfControl(size_t(currEditItemIndex_))) view->setFrame(frameOf(*control));
  panelSpecChanged();
  return true;
}

// Serves a change in either field, so it takes over both; the one that did not change is written
// back with the same text.
void KCCustomPanelCtlr::textsChanged() {
  ControlSpec* control = currControl();
  if (!control) return;
  const std::string label = out<ui::TextField>("labelField").text();
  const std::string sysEx = out<ui::TextField>("midiAssnStringField").text();
  control->setLabel(label);
  // An empty field is stored as null, not as an empty string.
  control->midiAssnString = sysEx.empty() ? nullptr : quarlo_base::String::newFromCString(mm(), sysEx);
  if (const auto view = viewOfControl(size_t(currEditItemIndex_)); view && control->showsLabel()) view->setLabel(label);
  out<KVListView>("controlsListView").reload();
  panelSpecChanged();
}

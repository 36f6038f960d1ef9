// From a row of a table to a view with its tags, looks and bindings.
#include "oc_ctl/base/kc_binding_ctlr.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "views/kv_audio_meter.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/kv_slider.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"

using namespace quarlo_model;

namespace {

constexpr const char* kOnColor = "KaleiBrightBlueClr";  // of what is switched on; amber stands for values
constexpr double kLowestFramedLabel = 15;               // a lower one is a caption: its text needs all of the height

// Cuts the text at each bar: "A|B" gives two titles, "A||B" keeps an empty one in the middle, and
// a bar at the very end adds none. The text can't come from a null pointer, so the row of a
// multi-button needs one.
std::vector<std::string> segmentTitles(std::string_view text) {
  std::vector<std::string> parts;
  while (!text.empty()) {
    const size_t end = std::min(text.find('|'), text.size());
    parts.emplace_back(text.substr(0, end));
    // Without the min, the last title would cut too much: for "A" end is 1, and end + 1 is beyond
    // the size of 1.
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return parts;
}

// Puts the number in place of the first '#' only: "osc#" with 3 gives "osc3". A pattern without
// '#' comes back unchanged, and a null one gives an empty text.
std::string numbered(const char* pattern, int number) {
  std::string text = pattern ? pattern : "";
  if (const size_t place = text.find('#'); place != std::string::npos) text.replace(place, 1, std::to_string(number));
  return text;
}

template <class Spec>
Spec* rangeSpec(MemoryManager* mm, const Control& control) {
  return Spec::newSpec(mm, unsigned(control.mode), control.min, control.max);
}

// Makes the spec that fits the control's kind. A Block has none, so the result may be null and
// setupOne tests it before use.
ViewSpec* newSpecFor(MemoryManager* mm, const Control& control) {
  switch (control.kind) {
    case Control::Label:
      return LabelSpec::newSpec(mm);
    case Control::Button: {
      auto* spec = ButtonSpec::newSpec(mm);
      spec->label = control.text;
      spec->mode = unsigned(control.mode);
      return spec;
    }
    case Control::MultiButton: {
      auto* spec = MultiButtonSpec::newSpec(mm);
      spec->labels = segmentTitles(control.text);
      return spec;
    }
    case Control::Menu: {
      auto* spec = MenuSpec::newSpec(mm);
      // Without a text the key stays empty, and applySpec then leaves the button's menu as it is.
      if (control.text) spec->menuKey = control.text;
      return spec;
    }
    case Control::Knob:
      return rangeSpec<KnobSpec>(mm, control);
    case Control::Slider:
      return rangeSpec<SliderSpec>(mm, control);
    case Control::NumberBox:
      return rangeSpec<NumberBoxSpec>(mm, control);
    // No key is set, because style() has already given the button its menu of ports; with a key,
    // applySpec would replace that menu.
    case Control::PortMenu:
      return MenuSpec::newSpec(mm);
    case Control::Meter:
      return MeterSpec::newSpec(mm);
    case Control::Led:
      return LedSpec::newSpec(mm);
    case Control::Other:
      return control.newSpec(mm);
    case Control::Block:
      break;
  }
  return nullptr;
}

// A label 14 high loses its frame here, while one of 15 keeps it. The frame is read from the view,
// so the interface file decides which it is.
void styleLabel(KVLabel& label, const Control& control) {
  label.setStringValue(control.text);
  label.setJustification(KVLabel::Justification(control.justification));
  if (control.has(Control::Editable)) label.setEditable(true);
  if (label.frame().h >= kLowestFramedLabel) return;
  label.setViewStyle(KVView::Flat);
  label.setDrawBorder(false);
}

void styleButton(KVButton& button, const Control& control) {
  // A bound button gets its label and mode from its ButtonSpec in applySpec, so setting them here
  // as well would be of no use.
  if (control.target.kind == Target::None) {  // no binding will tell it
    if (control.text && *control.text) button.setLabel(control.text);
    if (control.mode == Control::Momentary) button.setMode(KVButton::Momentary);
  }
  button.setMainColor(paletteColor(kOnColor));
  if (control.icon[0] != Icon::None) button.setOnIconType(control.icon[0]);
  if (control.icon[1] != Icon::None) button.setOffIconType(control.icon[1]);
  if (control.picture[0]) button.setOnImageId(control.picture[0]);
  if (control.picture[1]) button.setOffImageId(control.picture[1]);
}

void styleSegments(KVMultiButton& buttons, const Control& control) {
  buttons.setMainColor(paletteColor(kOnColor));
  // The titles replace the items that the view already has; without this they would be added
  // behind them.
  buttons.removeAllItems();
  for (const std::string& title : segmentTitles(control.text)) buttons.addItem(title);
  for (const Icon icon : control.icon)
    if (icon != Icon::None) buttons.addIconType(icon);
}

void styleNumberBox(KVNumberBox& box, const Control& control) {
  box.setPrecision(control.decimals);
  if (control.has(Control::NoteNames)) box.setDisplayMode(KVNumberBox::NoteName);
  if (control.has(Control::NoteNamesAllowed)) box.setAllowNoteNameMode(true);
  if (control.has(Control::SendsFloats)) box.setBindingMode(KVView::Decimal);
}

// Hands the spec's range, mode, label or menu to the view. The range is null unless the spec is a
// RangeSpec, so specs of the knob, slider and number box kinds must derive from that class. A view
// of another class than the spec expects is left as it is.
void applySpec(const ViewSpec& spec, KVView& view) {
  const auto* range = dynamic_cast<const RangeSpec*>(&spec);
  const auto setRange = [range](auto& control) {
    control.setMinValue(range->minValue);
    control.setMaxValue(range->maxValue);
  };
  switch (spec.getSpecKind()) {
    case ViewSpec::kButton:
      if (auto* button = dynamic_cast<KVButton*>(&view)) {
        button->setLabel(spec.label);
        button->setMode(KVButton::Mode(as<const ButtonSpec>(spec).mode));
      } else {
        view.error("ERR: ModuleCtlr, invalid view class for view spec\n");
      }
      break;
    case ViewSpec::kKnob:
      if (auto* knob = dynamic_cast<KVKnob*>(&view)) setRange(*knob);
      break;
    case ViewSpec::kSlider:
      if (auto* slider = dynamic_cast<KVSlider*>(&view)) {
        slider->setMode(KVView::NumberMode(range->mode));
        setRange(*slider);
      }
      break;
    case ViewSpec::kNumberBox:
      if (auto* box = dynamic_cast<KVNumberBox*>(&view)) {
        box->setMode(KVView::NumberMode(range->mode));
        setRange(*box);
        box->setReadonly(spec.readonly);
      }
      break;
    case ViewSpec::kPortView:
      view.setContextualMenu(KVViewManager::instance().getMenu("PortViewMenu"));
      break;
    case ViewSpec::kMenu: {
      const auto& key = as<const MenuSpec>(spec).menuKey;
      auto* button = dynamic_cast<KVMenuButton*>(&view);
      if (!button || key.empty()) break;
      button->setKVMenu(KVViewManager::instance().getMenu(key));
      button->selectItemWithTag(0);
      break;
    }
    default:
      break;
  }
}

}  // namespace

ui::Color KCBindingCtlr::accentColor() const { return bodyColor(); }
ui::Color KCBindingCtlr::bodyColor() const { return paletteColor("k3ModStdBg"); }

// Each item is numbered by the count of those before it: Off is 0, RT Rec 1 and Thru 4. A new
// title in the middle would shift the numbers of those behind it.
ui::Ref<KVMenu> KCBindingCtlr::midiInModeMenu() {
  const auto modes = std::make_shared<KVMenu>(0, ui::Size{45, 16});
  for (const char* title : {"Off", "RT Rec", "ST Rec", "Trans", "Thru"})
    modes->addItemWithTitle(title, modes->numItems());
  return modes;
}

// Turns one row into count controls and returns the tag that stood next when it began. Each
// control takes one tag, then one for each further channel and one for each facet with a
// parameter; a number box beside it takes as many again. So a count of 2 with two channels, one
// facet and no box takes 2 * 3 = 6 tags.
int KCBindingCtlr::setup(const Control& control, entityId model) {
  const int firstTag = nextTagNum_;
  for (int i = 0; i < control.count; ++i) {
    // With a count of 3 and a firstNumber of 1, "osc#" becomes osc1, osc2 and osc3. With a count
    // of 1 the text is used as it stands, '#' included.
    const auto expand = [&](const char* text) {
      return control.count == 1 ? std::string(text ? text : "") : numbered(text, control.firstNumber + i);
    };
    // These strings own the characters that the copy of the row points to, so they must live until
    // both calls of setupOne are done.
    const std::string outlet = expand(control.outlet), box = expand(control.box), text = expand(control.text);
    Control one = control;
    one.outlet = outlet.c_str();
    // A null text stays null, because newSpecFor and styleButton take that to mean that none was
    // given.
    if (control.text) one.text = text.c_str();
    // Each copy moves on by its number of channels: with two channels and a first index of 0, the
    // third copy starts at 2 * 2 = 4.
    one.target.index += i * control.numChannels;
    // A minimum above the maximum in the row asks for the range of the parameter's description.
    // Where none is known both values stay as they were, so the same test afterwards finds the
    // failure; the control is still set up. The qualified name calls this class's version even if
    // a subclass has its own.
    if (one.min > one.max) KCBindingCtlr::getMinMaxValuesForParamId(int(one.target.id), 0, one.min, one.max);
    if (one.min > one.max) error("ERR: %s: no range for %s\n", moduleName_.c_str(), one.outlet);
    setupOne(one, model);
    if (!control.box) continue;
    // The box is a second control for the same target and index, with a tag and a spec of its own,
    // so it follows the first through the parameter's list of bindings.
    one.kind = Control::NumberBox;
    one.outlet = box.c_str();
    setupOne(one, model);
  }
  return firstTag;
}

// The tag is taken and the binding made even when the interface file has no such view, so a
// missing control doesn't change how many tags the row uses.
void KCBindingCtlr::setupOne(const Control& control, entityId model) {
  const int tag = takeTag();
  const auto view = std::dynamic_pointer_cast<KVView>(find(control.outlet));
  if (!view) warn("%s: no control %s\n", moduleName_.c_str(), control.outlet);
  if (view) {
    view->setTag(tag);
    view->setTagIndex(control.target.index);
    view->setDelegate(this);
    style(*view, control);
  }
  ViewSpec* spec = newSpecFor(mm(), control);
  if (spec) {
    spec->readonly = control.has(Control::ReadOnly);
    spec->undoable = !control.has(Control::NoUndo);
    if (control.stepName) spec->step = control.stepName;
    spec->setView(view);
  }
  // Remembered so that updateViewFromBinding doesn't warn about a tag that has no binding on
  // purpose.
  if (control.target.kind == Target::None)
    unboundTags_.insert(tag);
  else
    bind(tag, control, model, spec);
  // Further channels share the spec, and with it the view, which tells them apart by tag. A
  // control at index 4 with two channels has bindings for 4 and 5.
  for (int channel = 1; channel < control.numChannels; ++channel)
    bindParam(takeTag(), control.target.id, control.target.index + channel, spec);
  for (const Facet& facet : control.facets) {
    if (!facet.paramId) continue;
    const int facetTag = takeTag();
    if (view) facet.setTag(*view, facetTag);
    // kIndexOfControl makes the facet follow its control, so that each copy in a numbered run gets
    // its own element. Another index is the same for all copies.
    bindParam(facetTag, facet.paramId, facet.index == Facet::kIndexOfControl ? control.target.index : facet.index,
              spec);
  }
}

// The target's kind picks the class of binding, except that a parameter shown by a PortMenu gets a
// PortRefBinding, which deals in connections instead of numbers. The spec may be null; boundView
// allows for that.
void KCBindingCtlr::bind(int tag, const Control& control, entityId model, ViewSpec* spec) {
  const Target& target = control.target;
  Binding* binding = nullptr;
  if (target.kind == Target::Property) {
    binding = PropertyBinding::newBinding(mm(), eid(), tag, model, target.id, target.index);
    subscribeToPropertyChange(target.id, model);
    // The subscription brings later changes, and this question the present value. An index of 0 or
    // less is asked for without an argument.
    getProperty(target.id, model, target.index > 0 ? quarlo_base::Integer::newInteger(mm(), target.index) : nullptr);
  } else if (target.kind != Target::Param) {
    auto* sender = EventBinding::newBinding(mm(), eid(), tag, model, target.id);
    if (target.kind == Target::EventWithArg) sender->setArg(quarlo_base::Integer::newInteger(mm(), target.index));
    binding = sender;
  } else if (control.kind == Control::PortMenu) {
    binding = PortRefBinding::newBinding(mm(), eid(), tag, model, control.ports.type, control.ports.mode, target.id);
  } else {
    binding = ParamBinding::newBinding(mm(), eid(), tag, model, target.id, target.index);
  }
  binding->setViewSpec(spec);
  addBinding(binding);
  // The menus are shared and may change after this. The notice makes propertyChanged show the
  // connections again, since a connected port may have had no item before.
  if (control.kind == Control::PortMenu) subscribeToPropertyChange(kPortMenusChanged, mainCtlr()->uiDomainEid());
}

// Gives the view the looks that the row asks for and that need no value from the model. The first
// cast that fits wins, so a view class derived from one tested earlier takes the earlier branch.
void KCBindingCtlr::style(KVView& view, const Control& control) {
  if (control.tint != Tint::None) view.setBackgroundColor(control.tint == Tint::Accent ? accentColor() : bodyColor());
  if (control.has(Control::NoBorder)) view.setDrawBorder(false);
  if (control.toolTip) view.setToolTip(control.toolTip);
  if (control.icon[0] != Icon::None) {
    view.setDetail1Color(paletteColor("Gray9Clr"));  // on, and off
    view.setDetail2Color(paletteColor("Gray9Clr"));
  }
  if (auto* label = dynamic_cast<KVLabel*>(&view)) {
    styleLabel(*label, control);
  } else if (auto* button = dynamic_cast<KVButton*>(&view)) {
    styleButton(*button, control);
  } else if (auto* buttons = dynamic_cast<KVMultiButton*>(&view)) {
    styleSegments(*buttons, control);
  } else if (auto* box = dynamic_cast<KVNumberBox*>(&view)) {
    styleNumberBox(*box, control);
  } else if (auto* knob = dynamic_cast<KVKnob*>(&view)) {
    if (control.has(Control::Centred)) knob->setIndicatorMode(KVKnob::FromTop);
  } else if (auto* menu = dynamic_cast<KVMenuButton*>(&view); menu && control.kind == Control::PortMenu) {
    menu->setKVMenu(mainCtlr()->portMenus().menuFor(control.ports.type, control.ports.mode, control.ports.withBuses));
    menu->selectItemWithTag(0);
  } else if (auto* meter = dynamic_cast<KVAudioMeter*>(&view)) {
    meter->setTagIndex(std::max(control.target.index, 0));  // the element of its first channel
    meter->setMinValue(control.min);
    meter->setMaxValue(control.max);
    meter->recalcLayout();
  }
}

// Walks the whole tree below parent. A list view is updated itself, but its rows are not entered,
// so tags inside them are not looked up here.
void KCBindingCtlr::updateSubViewsFromBindings(ui::View& parent) {
  for (const auto& inside : parent.subviews()) {
    if (const auto view = std::dynamic_pointer_cast<KVView>(inside)) updateViewFromBinding(view);
    if (!std::dynamic_pointer_cast<KVListView>(inside)) updateSubViewsFromBindings(*inside);
  }
}

// Makes the view that carries the tag the one its spec points to; values that arrive later go
// there. A tag below 1 means that the view takes no part in bindings.
void KCBindingCtlr::updateViewFromBinding(const ui::Ref<KVView>& view) {
  const int tag = view->tag();
  if (tag < 1) return;
  view->setDelegate(this);
  const Binding* binding = bindingForTag(tag);
  if (ViewSpec* spec = binding ? binding->getViewSpec() : nullptr) {
    spec->setView(view);
    applySpec(*spec, *view);
  } else if (!unboundTags_.contains(tag) && !std::dynamic_pointer_cast<KVLabel>(view)) {
    warn(binding ? "WARN: no veiw spec for tag: %d\n" : "WARN: no binding for tag: %d\n", tag);
  }
}

/*
 * Builds and runs one row of a list of controls: a type menu, a number box, a Learn button and
 * three text fields. layout creates the views, showMeta fills them from an event's data, and
 * showType decides which of them are seen. Text that the user types goes to the delegate under the
 * row's tags; the row keeps no event data of its own. layout has to come before showMeta, which
 * uses the views without a check.
 */
#include "oc_ctl/remote/kv_control_list_item.h"

#include <algorithm>

#include "model/remote/event_meta.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/osc_event.h"
#include "platform/midi_bytes.h"
#include "platform/ui/text_field.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/kv_view_manager.h"

using namespace quarlo_event;

namespace {
// In the order of the EventType enum in the header, because an index here is also an item's tag in
// the type menu: kNoteOn is at 3, which is MidiNote. A new type needs the same place in both.
constexpr unsigned kEventTypes[] = {kUnassignedEvent, kControlChange, kProgramChange, kNoteOn, kOscEvent};
constexpr int kLongestMidiString = 16;

void colorText(ui::TextField& field, ui::Color color) {
  ui::FontAttrs font = field.font();
  font.color = color;
  field.setFont(font);
}
// The colour is set back too, since the field may still be red from an invalid text typed earlier.
void showText(ui::TextField& field, const String* text) {
  field.setText(textOf(text));
  colorText(field, ui::Color::white(1));
}
}  // namespace

// Turns a menu tag back into an event type, the reverse of the search in showMeta. A value outside
// the table, such as -1 or 5, counts as unassigned.
unsigned KVControlListItem::eventTypeFor(int value) {
  return value >= 0 && size_t(value) < std::size(kEventTypes) ? kEventTypes[value] : kUnassignedEvent;
}

void KVControlListItem::layout() {
  // The menu button doubles as the mark that the views exist, so a repeated layout doesn't add
  // them a second time.
  if (typeMenuBtn_) return KVListItem::layout();
  const ui::Color background = paletteColor("k4NavBg3");
  setBackgroundColor(background);
  constexpr double y = 7, kScroller = 14;
  const double width = bounds().w - kScroller;
  const auto title = ui::make<KVLabel>(ui::Rect{10, y, 126, 18});
  title->setStringValue(_title);
  title->setJustification(KVLabel::Left);
  title->setFontAttrs({"Liberation Sans", 11, paletteColor("k3MainSel")});
  title->setBackgroundColor(background);
  title->setDrawBorder(false);
  title->setViewStyle(KVView::Flat);
  addSubview(title);

  addControl(typeMenuBtn_, TypeTag, {140, y, 92, 18}, background);
  addControl(midiDataNumBox_, NumberTag, {240, y, 45, 18}, background);
  midiDataNumBox_->setMode(KVView::Whole);
  midiDataNumBox_->setValueYOffset(3);
  midiDataNumBox_->setMinValue(0);
  midiDataNumBox_->setMaxValue(midi::kHighestDataByte);
  addControl(learnBtn_, LearnTag, {width - 58, y, 48, 18}, background);
  learnBtn_->setLabel("Learn");
  learnBtn_->setMainColor(paletteColor("KaleiBrightBlueClr"));

  const auto field = [&](auto& view, ui::Rect place, const char* hint) {
    view = ui::make<ui::TextField>(place);
    view->setFont({"Liberation Sans", 11, ui::Color::white(1)});
    view->setBackgroundColor(paletteColor("Gray1Clr"));
    view->setPlaceholder(hint);
    addSubview(view);
  };
  // Shares its place with the number box and the light fields: it covers 240 to 460, they begin at
  // 240, 315 and 411. showType keeps them from being seen together.
  field(oscAddrField_, {240, y - 1, 220, 20}, "/1/oscEvent");
  oscAddrField_->textChanged = [this] {
    _delegate->viewChangedListItemObjectValue(OscAddressTag, *this, ObjectValue(oscAddrField_->text()));
  };
  field(midiOnStringField_, {315, y - 1, 88, 20}, "Light on");
  midiOnStringField_->textChanged = [this] { lightStringChanged(*midiOnStringField_, OnStringTag); };
  field(midiOffStringField_, {411, y - 1, 88, 20}, "Light off");
  midiOffStringField_->textChanged = [this] { lightStringChanged(*midiOffStringField_, OffStringTag); };
  KVListItem::layout();
}

void KVControlListItem::showMeta(const EventMeta& meta) {
  const auto* midi = dynamic_cast<const MidiEventMeta*>(&meta);
  const auto* osc = dynamic_cast<const OscEventMeta*>(&meta);
  // The menu has to be in place before an item is selected in it by tag.
  typeMenuBtn_->setKVMenu(KVViewManager::instance().getMenu(osc ? "RemoteOscEventType" : "RemoteMidiEventType"));
  const int type = int(std::ranges::find(kEventTypes, meta.eventType) - kEventTypes);
  typeMenuBtn_->selectItemWithTag(type);
  showType(type);
  midiDataNumBox_->setIntValue(midi ? midi->number : 0);
  // Metas that aren't MIDI pass null here, so a row that is used again doesn't keep the texts of
  // its last event.
  showText(*midiOnStringField_, midi ? midi->onString.get() : nullptr);
  showText(*midiOffStringField_, midi ? midi->offString.get() : nullptr);
  showText(*oscAddrField_, osc ? osc->oscAddress.get() : nullptr);
}

void KVControlListItem::showType(int type) {
  // A program change keeps its number but gets no light fields; those need a control change or a
  // note, and a control that has a light.
  midiDataNumBox_->setHidden(type == Unassigned || type == OscFloat);
  midiDataNumBox_->setDisplayMode(type == MidiNote ? KVNumberBox::NoteName : KVNumberBox::Number);
  oscAddrField_->setHidden(type != OscFloat);
  const bool lit = hasLight_ && (type == MidiCc || type == MidiNote);
  midiOnStringField_->setHidden(!lit);
  midiOffStringField_->setHidden(!lit);
}

void KVControlListItem::setLearnBtn(bool on) { learnBtn_->setIntValue(on); }

void KVControlListItem::viewChangedIntValue(int tag, int value) {
  // The row adapts at once, without waiting for a new showMeta.
  if (tag == TypeTag) showType(value);
  KVPanelListItem::viewChangedIntValue(tag, value);
}

// A text that is no MIDI message is red, and the last one that was stays.
void KVControlListItem::lightStringChanged(ui::TextField& field, Tag tag) {
  const bool valid = validateMidiString(field.text(), kLongestMidiString);
  colorText(field, valid ? ui::Color::white(1) : ui::Color{1, 0.3f, 0.3f});
  if (valid) _delegate->viewChangedListItemObjectValue(tag, *this, ObjectValue(field.text()));
}

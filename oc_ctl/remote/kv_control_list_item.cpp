#include "oc_ctl/remote/kv_control_list_item.h"

#include "model/events/midi_event.h"
#include "model/events/osc_event.h"
#include "model/remote/event_meta.h"
#include "views/kv_button.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/kv_view_manager.h"

using namespace quarlo_event;
using ui::Rect;
using ui::TextField;

void KVControlListItem::layout() {
  if (titleField_) return KVListItem::layout();
  constexpr double y = 7;
  const double width = bounds().w;
  const ui::Color background = backgroundColor().value_or(paletteColor("k4NavBg3"));
  titleField_ = ui::make<TextField>(Rect{10, y, 186, 18});
  titleField_->setEditable(false);
  titleField_->setDrawsBackground(false);
  titleField_->setFont({"Liberation Sans", 12, paletteColor("k3MainSel")});
  addSubview(titleField_);
  const auto control = [&](auto& view, Tag tag, Rect place) {
    view = ui::make<typename std::remove_reference_t<decltype(view)>::element_type>(place);
    view->setTag(tag);
    view->setDelegate(this);
    view->setBackgroundColor(background);
    addSubview(view);
  };
  control(typeMenuBtn_, TypeTag, {200, y, 100, 18});
  control(midiDataNumBox_, NumberTag, {308, y, 45, 18});
  midiDataNumBox_->setMode(1);
  midiDataNumBox_->setMinValue(0);
  midiDataNumBox_->setMaxValue(127);
  const auto field = [&](ui::Ref<TextField>& text, Tag tag, Rect place, const char* tip, bool midi) {
    text = ui::make<TextField>(place);
    text->setFont({"Liberation Sans", 12, ui::Color::white(1)});
    text->setToolTip(tip);
    text->textChanged = [this, &text, tag, midi] {
      const bool valid = !midi || validateMidiString(text->text(), 16);
      text->setFont({"Liberation Sans", 12, valid ? ui::Color::white(1) : ui::Color{1, 0, 0}});
      if (valid) _delegate->viewChangedListItemObjectValue(tag, *this, ObjectValue(text->text()));
    };
    addSubview(text);
  };
  field(oscAddrField_, OscAddressTag, {308, y - 1, 190, 20}, "The OSC address that it sends", false);
  field(midiOnStringField_, OnStringTag, {361, y - 1, 80, 20}, "Sent to switch its light on, as in 90 3C 7F", true);
  field(midiOffStringField_, OffStringTag, {447, y - 1, 80, 20}, "Sent to switch its light off", true);
  control(learnBtn_, LearnTag, {width - 70, y, 48, 18});
  learnBtn_->setLabel("Learn");
  learnBtn_->setMainColor(paletteColor("KaleiBrightBlueClr"));
  updateLayout(false, NoEvent);
  KVListItem::layout();
}

void KVControlListItem::setTitle(std::string title) {
  titleField_->setText(title);
  KVListItem::setTitle(std::move(title));
}

void KVControlListItem::setLearning(bool learning) { learnBtn_->setIntValue(learning); }

void KVControlListItem::updateLayout(bool osc, int type) {
  osc_ = osc;
  typeMenuBtn_->setKVMenu(KVViewManager::instance().getMenu(osc ? "RemoteOscEventType" : "RemoteMidiEventType"));
  const bool number = type == MidiCc || type == MidiProgram || type == MidiNote;
  midiDataNumBox_->setHidden(!number);
  midiDataNumBox_->setDisplayMode(type == MidiNote ? KVNumberBox::NoteName : KVNumberBox::Number);
  oscAddrField_->setHidden(type != OscFloat);
  const bool light = lit_ && (type == MidiCc || type == MidiNote);
  midiOnStringField_->setHidden(!light);
  midiOffStringField_->setHidden(!light);
}

void KVControlListItem::showMeta(const EventMeta* meta) {
  if (!meta) return;
  const auto* osc = dynamic_cast<const OscEventMeta*>(meta);
  const auto* midi = dynamic_cast<const MidiEventMeta*>(meta);
  const int type = meta->eventType == kControlChange   ? MidiCc
                   : meta->eventType == kProgramChange ? MidiProgram
                   : meta->eventType == kNoteOn        ? MidiNote
                   : meta->eventType == kOscEvent      ? OscFloat
                                                       : NoEvent;
  updateLayout(osc, type);
  typeMenuBtn_->selectItemWithTag(type);
  if (osc) oscAddrField_->setText(osc->oscAddress ? osc->oscAddress->str() : "");
  if (!midi) return;
  midiDataNumBox_->setIntValue(midi->number);
  if (midi->onString) midiOnStringField_->setText(midi->onString->str());
  if (midi->offString) midiOffStringField_->setText(midi->offString->str());
}

void KVControlListItem::viewChangedIntValue(int tag, int value) {
  if (tag == TypeTag) updateLayout(osc_, value);
  _delegate->viewChangedIntValueListItem(tag, value, *this);
}

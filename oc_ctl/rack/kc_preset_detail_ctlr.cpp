/*
 * Edits the settings of one preset in a modal dialog, working on a copy. editPresetDetail fills
 * the fields, waits for the panel, and after OK reads them back into the copy and hands it to the
 * owner; after Cancel the owner gets no update. The key is the exception among the fields, as it
 * goes into the copy while it is typed. While the dialog learns, a timer keeps calling the owner's
 * listen function, and the result comes back through midiAssignLearned.
 */
#include "oc_ctl/rack/kc_preset_detail_ctlr.h"

#include "model/runtime/notes.h"
#include "platform/midi_bytes.h"
#include "platform/ui/buttons.h"
#include "platform/ui/color_well.h"
#include "platform/ui/text_field.h"
#include "platform/utf8.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/kv_view_manager.h"

using quarlo_model::PresetSettings;
using ui::TextField;

namespace {
// Only MidiType is acted on when a control changes, which is why the number box and the channel
// menu can share MidiNumber.
enum PresetDetailTag { Rating = -1, MidiType = -3, MidiNumber = -4, Length = -5 };
// In seconds: while the dialog learns, the owner is polled about every 33 ms.
constexpr double kListenSeconds = 1 / 30.0;

// Plain ASCII ranges, so that the last byte of an accented UTF-8 letter is refused whatever the
// locale.
bool isLetter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
// The key 0 stands for none and gives an empty text; 65 gives "A".
std::string keyText(int key) { return key ? std::string(1, char(key)) : ""; }
}  // namespace

std::string KCPresetDetailCtlr::stripNewlineAndTab(const std::string& text) {
  return std::string(platform::trimEnds(text, "\r\n\t"));
}

KCPresetDetailCtlr::KCPresetDetailCtlr() : KCDialog("PresetDetailProto", "_presetDetailPanel") {
  const auto menu = [&](const char* outlet, int tag, const char* key) {
    const auto button = out<KVMenuButton>(outlet);
    button->setTag(tag);
    button->setDelegate(this);
    button->setKVMenu(KVViewManager::instance().getMenu(key));
  };
  menu("_ratingMenu", Rating, "rating");
  menu("_midiAssnTypeMenu", MidiType, "midiAssnType");
  menu("_midiAssnChannelMenu", MidiNumber, "1to16M");
  const auto number = [&](const char* outlet, int tag, float min, float max) {
    const auto box = out<KVNumberBox>(outlet);
    box->setTag(tag);
    box->setDelegate(this);
    box->setMode(KVView::Whole);
    box->setMinValue(min);
    box->setMaxValue(max);
  };
  number("_midiAssnNumBox", MidiNumber, 0, midi::kHighestDataByte);
  number("_lenInBeatsNumBox", Length, 1, 999999);
  out<TextField>("_keyAssnField")->textChanged = [this] { keyFieldChanged(); };
  file_.onAction("learnAction", [this] {
    // The owner is told first, so that it already expects an assignment when the timer begins to
    // poll it.
    owner_.learnMidiAssign(true);
    learn(true);
  });
}

void KCPresetDetailCtlr::editPresetDetail(PresetEdit edit, Owner owner) {
  edit_ = std::move(edit);
  owner_ = std::move(owner);
  updateDialogFields();
  // Covers just the time in runPanel, which returns only when the panel has closed.
  visible_ = true;
  const bool ok = runPanel() == Ok;
  visible_ = false;
  // Has to come before learn(false), which clears learning_. A Cancel in the middle of learning
  // takes back the request that the Learn button made.
  if (!ok && learning_) owner_.learnMidiAssign(false);
  learn(false);
  ui::closeColorPanel();
  if (!ok) return;

  edit_.name = stripNewlineAndTab(out<TextField>("_nameField")->text());
  // From here the controls are read back. keyAssn is not among them, since keyFieldChanged has
  // already stored it.
  edit_.lengthInBeats = out<KVNumberBox>("_lenInBeatsNumBox")->intValue();
  edit_.rating = out<KVMenuButton>("_ratingMenu")->selectedItemTag();
  edit_.color = out<ui::ColorWell>("_colorWell")->color();
  if (!edit_.ctlrAutoAssign) {  // else the stack numbers its presets itself
    edit_.midiAssnType = out<KVMenuButton>("_midiAssnTypeMenu")->selectedItemTag();
    edit_.midiAssnNum = out<KVNumberBox>("_midiAssnNumBox")->intValue();
    // The menu's tags count channels from 1 and the settings from 0: tag 10 is stored as 9.
    edit_.midiAssnChannel = out<KVMenuButton>("_midiAssnChannelMenu")->selectedItemTag() - 1;
  }
  owner_.update(edit_);
}

// Fields --------------------------------------------------------------------------------------------------------------

void KCPresetDetailCtlr::updateDialogFields() {
  out<TextField>("_nameField")->setText(edit_.name);
  out<TextField>("_nameField")->selectAll();
  out<KVNumberBox>("_lenInBeatsNumBox")->setIntValue(edit_.lengthInBeats);
  out<ui::ColorWell>("_colorWell")->setColor(edit_.color);
  out<TextField>("_keyAssnField")->setText(keyText(edit_.keyAssn));
  // A rating of 0 is shown as 1, the lowest that is selected here, and an OK then stores 1.
  out<KVMenuButton>("_ratingMenu")->selectItemWithTag(std::max(edit_.rating, 1));
  updateMidiFields();
}

// Has two forms. A preset with its own assignment shows the controls with their values; one that
// the stack numbers hides them and spells the assignment out in the captions. Each form sets all
// four captions, so either can follow the other.
void KCPresetDetailCtlr::updateMidiFields() {
  using quarlo_model::K2NoteNameFromNum;
  const bool isAuto = edit_.ctlrAutoAssign;
  const auto caption = [this](const char* outlet, const std::string& text) { out<TextField>(outlet)->setText(text); };
  for (const char* outlet : {"_midiAssnTypeMenu", "_midiAssnNumBox", "_midiAssnChannelMenu"})
    out<KVView>(outlet)->setHidden(isAuto);
  out<ui::PushButton>("_learnButton")->setHidden(isAuto);
  if (!isAuto) {
    caption("_midiAssignLbl", "MIDI Assign");
    caption("_midiAssignTypeLbl", "Type:");
    caption("_midiAssignNumLbl", "Number:");
    caption("_midiAssignChannelLbl", "Channel:");
    out<KVMenuButton>("_midiAssnTypeMenu")->selectItemWithTag(edit_.midiAssnType);
    out<KVNumberBox>("_midiAssnNumBox")->setIntValue(edit_.midiAssnNum);
    out<KVMenuButton>("_midiAssnChannelMenu")->selectItemWithTag(edit_.midiAssnChannel + 1);
    // After the type has been selected, because it reads the type from the menu.
    return updateNumberBoxMode();
  }
  const bool isNote = edit_.midiAssnType == quarlo_model::kPresetOnNote;
  const std::string number = std::to_string(edit_.midiAssnNum);
  caption("_midiAssignLbl", "MIDI Assign (AUTO)");
  caption("_midiAssignTypeLbl", edit_.midiAssnType ? "" : "Type: None");
  // An automatic assignment to a program with number 5 on channel 0 reads "ProgNum: 5" and
  // "Channel: 1"; with type 0 there is only "Type: None".
  caption("_midiAssignNumLbl", !edit_.midiAssnType ? ""
                               : isNote            ? "NoteNum: " + K2NoteNameFromNum(edit_.midiAssnNum)
                                                   : "ProgNum: " + number);
  caption("_midiAssignChannelLbl",
          edit_.midiAssnType ? "Channel: " + std::to_string(edit_.midiAssnChannel + 1) : std::string());
}

void KCPresetDetailCtlr::updateNumberBoxMode() {
  // Asks the menu and not edit_, which does not get a type chosen by hand until OK.
  const bool isNote = out<KVMenuButton>("_midiAssnTypeMenu")->selectedItemTag() == quarlo_model::kPresetOnNote;
  out<KVNumberBox>("_midiAssnNumBox")->setDisplayMode(isNote ? KVNumberBox::NoteName : KVNumberBox::Number);
}

void KCPresetDetailCtlr::viewChangedIntValue(int tag, int) {
  if (tag == MidiType) updateNumberBoxMode();
}

// One letter: the last that was typed. Anything else leaves the key that was there.
void KCPresetDetailCtlr::keyFieldChanged() {
  const auto field = out<TextField>("_keyAssnField");
  const std::string typed = field->text();
  const char last = typed.empty() ? 0 : typed.back();
  // With the key A, typing B makes "AB" and the key becomes B, while typing 7 makes "A7" and the
  // key stays A. Emptying the field sets the key to 0, for none.
  if (typed.empty() || isLetter(last)) edit_.keyAssn = last;
  // Brings the field back to the one letter. The comparison leaves a correct text alone, so a
  // change reported by setText itself ends here.
  if (typed != keyText(edit_.keyAssn)) field->setText(keyText(edit_.keyAssn));
}

// Learning ------------------------------------------------------------------------------------------------------------

void KCPresetDetailCtlr::learn(bool start) {
  out<ui::PushButton>("_learnButton")->setTitle(start ? "Play ..." : "Learn");
  // The timer exists just as long as the dialog learns, so the pointer serves as the flag too.
  // Dropping it ends the polling.
  learning_ = start ? std::make_unique<ui::Timer>(kListenSeconds, true, owner_.listen, true) : nullptr;
}

void KCPresetDetailCtlr::midiAssignLearned(const PresetSettings& learned) {
  // An assignment that arrives after learning has ended must not overwrite what the fields now
  // hold.
  if (!learning_) return;
  // Only the MIDI part is taken over; the rest of the copy, such as a key typed meanwhile, stays.
  edit_.midiAssnType = learned.midiAssnType;
  edit_.midiAssnNum = learned.midiAssnNum;
  edit_.midiAssnChannel = learned.midiAssnChannel;
  updateMidiFields();
  learn(false);
}

#include "oc_ctl/remote/kc_remote_setup_ctlr.h"

#include <algorithm>
#include <random>

#include "model/base/domain.h"
#include "model/events/midi_event.h"
#include "model/events/osc_event.h"
#include "model/files/kalei_file_utils.h"
#include "model/remote/remote_events.h"
#include "model/remote/setup_types.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/modal_dialogs.h"
#include "oc_ctl/remote/kv_control_list_item.h"
#include "platform/files.h"
#include "platform/ui/app.h"
#include "platform/ui/buttons.h"
#include "platform/ui/panel.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"
#include "views/resources.h"

using namespace quarlo_model;
using namespace quarlo_event;
using quarlo_base::Integer;
using ui::TextField;

namespace {

enum Tag { Add, Delete, InNav, InEdit, OutNav, OutEdit, ChannelNav, ChannelEdit, OscPort, Auto };
enum : unsigned { kRmRcsMidiLearn = 7563, kRmRcsOscLearn = 7564, kCtlrSetupDialogDidClose = 9022 };
constexpr unsigned kFirstFreeOscPort = 2512, kLastOscPort = 65535;
constexpr const char *kError = "Controller Setup Error", *kNone = "None";

struct Hint {
  unsigned setupType;
  const char* text;
};
constexpr Hint kHints[] = {
    {1, "Choose both the MIDI Input and Output for your Launchpad!"},
    {10, "For both input and output, select the 'User' ports for your Ableton Push."},
    {18, "Choose both the MIDI Input and Output for your Launchpad MkII!"},
    {19, "Choose the 'Standalone' MIDI Ports for your Launchpad PRO on both Input and Output!"},
    {22, "Choose the 'LPProMK3 MIDI' Ports for your Launchpad PRO 3 on both Input and Output!"},
    {23, "Choose the 'LPMiniMK3 MIDI' Ports for your Launchpad Mini 3 on both Input and Output!"},
    {24, "Choose the 'LPX MIDI' Ports for your Launchpad X on both Input and Output!"},
};

const SetupType* setupType(unsigned type) {
  const auto found = std::ranges::find(setupTypes(), type, &SetupType::type);
  return found == setupTypes().end() ? nullptr : &*found;
}

std::string createUUID() {
  std::random_device random;
  std::string text;
  for (const int digits : {8, 4, 4, 4, 12}) {
    if (!text.empty()) text += '-';
    for (int i = 0; i < digits; ++i) text += "0123456789ABCDEF"[random() & 15];
  }
  return text;
}

}  // namespace

KCRemoteSetupCtlr::KCRemoteSetupCtlr(KCMainCtlr& main)
    : KCController(&main), file_(ui::InterfaceFile::load(resourcePath("views/RemoteSetupProto.view"))) {}

void KCRemoteSetupCtlr::init() {
  mainCtlr()->setupController(*this, 0);
  out<KVBox>("bgBox").setBackgroundColor(paletteColor("k4NavBg2"));
  for (const char* list : {"allSpecsListView", "specEditListView"}) out<KVListView>(list).setDelegate(this);
  out<KVListView>("specEditListView").setSelectionDrawStyle(2);
  const auto control = [this](auto& view, int tag) {
    view.setTag(tag);
    view.setDelegate(this);
    view.setBackgroundColor(paletteColor("k4NavBg2"));
  };
  const auto menu = [&](const char* outlet, int tag, const ui::Ref<KVMenu>& items) {
    auto& button = out<KVMenuButton>(outlet);
    control(button, tag);
    button.setKVMenu(items);
  };
  const auto newSetups = std::make_shared<KVMenu>(0, ui::Size{55, 18});
  for (const SetupType& type : setupTypes())
    if (type.isOffered) newSetups->addItemWithTitle(std::string("Add Setup: ") + type.name, int(type.type));
  menu("addSpecMenuBtn", Add, newSetups);
  out<KVMenuButton>("addSpecMenuBtn").setMenuMode(1);
  out<KVMenuButton>("addSpecMenuBtn").setDetail1Color(ui::Color::white(1));
  using quarlo_primitive::kMidiPort;
  auto& ports = mainCtlr()->portMenus();
  const auto inputs = ports.menuFor(kMidiPort, quarlo_primitive::kOutputPort, false);
  const auto outputs = ports.menuFor(kMidiPort, quarlo_primitive::kInputPort, false);
  menu("midiInNavMenuBtn", InNav, inputs);
  menu("midiInEditMenuBtn", InEdit, inputs);
  menu("midiOutNavMenuBtn", OutNav, outputs);
  menu("midiOutEditMenuBtn", OutEdit, outputs);
  const auto channels = KVViewManager::instance().getMenu("MidiChWOmni");
  menu("midiChNavMenuBtn", ChannelNav, channels);
  menu("midiChEditMenuBtn", ChannelEdit, channels);
  control(out<KVButton>("deleteSpecButton"), Delete);
  out<KVButton>("deleteSpecButton").setLabel("-");
  out<KVButton>("deleteSpecButton").setMode(1);
  control(out<KVButton>("autoLearnBtn"), Auto);
  out<KVButton>("autoLearnBtn").setLabel("Auto");
  out<KVButton>("autoLearnBtn").setMainColor(paletteColor("KaleiBrightBlueClr"));
  auto& port = out<KVNumberBox>("oscPortNumBox");
  control(port, OscPort);
  port.setMode(1);
  port.setMinValue(ControllerSpec::kFirstOscPort);
  port.setMaxValue(kLastOscPort);
  const auto name = file_.out<TextField>("specNameField");
  name->textChanged = [this, name] {
    if (const std::string safe = filenameSafeStringFor(name->text()); safe != name->text()) name->setText(safe);
    setCurrSpecModified();
  };
  file_.onAction("saveAction", [this] { save(); });
  out<ui::Panel>("dialogPanel").panel()->shouldClose = [this] {
    if (checkSaveCurrSpec()) return false;
    ui::App::later([this] { stop(); });
    return true;
  };
}

// Window --------------------------------------------------------------------------------------------------------------

void KCRemoteSetupCtlr::run() {
  if (!std::exchange(wasRead_, true)) readAllSpecs();
  out<ui::Panel>("dialogPanel").panel()->show();
}

void KCRemoteSetupCtlr::stop() {
  cancelLearning();
  sendEvent(kCtlrSetupDialogDidClose, nullptr, nullptr, mainCtlr()->dispatcherEid());
  out<ui::Panel>("dialogPanel").panel()->hide();
}

bool KCRemoteSetupCtlr::visible() { return out<ui::Panel>("dialogPanel").panel()->visible(); }

void KCRemoteSetupCtlr::show(bool shown, std::initializer_list<const char*> outlets) {
  for (const char* outlet : outlets) out<ui::View>(outlet).setHidden(!shown);
}

// Set-ups -------------------------------------------------------------------------------------------------------------

void KCRemoteSetupCtlr::readAllSpecs() {
  quarlo_base::Ref<ArrayList> all = ArrayList::newArray(mm(), 8);
  KaleiFileUtils::readAllControllerSpecs(mm(), all);
  for (const auto& spec : *all) specs_.emplace_back(static_cast<ControllerSpec*>(spec.get()));
  out<KVListView>("allSpecsListView").reload();
  out<KVListView>("allSpecsListView").selectItemAtIndex(0);
  editSpecAtIndex(specs_.empty() ? -1 : 0);
}

void KCRemoteSetupCtlr::editSpecAtIndex(int index) {
  cancelLearning();
  current_ = index;
  ControllerSpec* spec = currSpec();
  show(spec, {"specNameField", "specNameLabelField", "specTypeLabel", "specTypeLabelField", "deleteSpecButton"});
  show(!spec, {"promptLabelField"});
  show(spec && spec->modified.value, {"saveButton"});
  show(false, {"navIoLabel", "editIoLabel", "inputLabelField", "outputLabelField", "midiChannelLabel", "oscIoLabel",
               "oscPortNumBox", "midiInNavMenuBtn", "midiOutNavMenuBtn", "midiChNavMenuBtn", "midiInEditMenuBtn",
               "midiOutEditMenuBtn", "midiChEditMenuBtn", "notesLabelField"});
  show(spec && spec->io().editable, {"controlSetupLabel", "specEditListView", "autoLearnBtn"});
  if (spec) {
    const SetupType* type = setupType(spec->setupType);
    out<TextField>("specNameField").setText(textOf(spec->name));
    out<TextField>("specTypeLabel").setText(type ? type->name : "");
    const auto hint = std::ranges::find(kHints, spec->setupType, &Hint::setupType);
    show(hint != std::end(kHints), {"notesLabelField"});
    if (hint != std::end(kHints)) out<TextField>("notesLabelField").setText(hint->text);
    showConnections(*spec);
  }
  out<KVListView>("specEditListView").reload();
}

void KCRemoteSetupCtlr::showConnections(const ControllerSpec& spec) {
  const ControllerIo io = spec.io();
  const bool two = io.mode == 2 || io.mode == 3;
  const bool navMidi = io.nav == ControllerIo::kMidi, editMidi = two && io.edit == ControllerIo::kMidi;
  show(two, {"navIoLabel", "editIoLabel"});
  out<TextField>("navIoLabel").setText(io.mode == 3 ? "Controls" : "Nav");
  out<TextField>("editIoLabel").setText(io.mode == 3 ? "Keys" : "Edit");
  show(navMidi || editMidi, {"inputLabelField", "outputLabelField"});
  show(navMidi, {"midiInNavMenuBtn", "midiOutNavMenuBtn"});
  show(editMidi, {"midiInEditMenuBtn", "midiOutEditMenuBtn", "midiChEditMenuBtn"});
  show(io.channel, {"midiChNavMenuBtn"});
  show(io.channel || editMidi, {"midiChannelLabel"});
  show(io.nav == ControllerIo::kOsc || (two && io.edit == ControllerIo::kOsc), {"oscIoLabel", "oscPortNumBox"});
  const auto select = [this](const char* outlet, const String* port) {
    auto& menu = out<KVMenuButton>(outlet);
    if (!port || !menu.selectItemWithTitle(port->str())) menu.selectItemWithTag(0);
  };
  select("midiInNavMenuBtn", spec.getMidiInputName(0));
  select("midiInEditMenuBtn", spec.getMidiInputName(1));
  select("midiOutNavMenuBtn", spec.getMidiOutputName(0));
  select("midiOutEditMenuBtn", spec.getMidiOutputName(1));
  out<KVMenuButton>("midiChNavMenuBtn").selectItemWithTag(int(spec.getMidiChannel(0)));
  out<KVMenuButton>("midiChEditMenuBtn").selectItemWithTag(int(spec.getMidiChannel(1)));
  out<KVNumberBox>("oscPortNumBox").setIntValue(int(spec.oscPortNum));
}

void KCRemoteSetupCtlr::addSetupOfType(unsigned typeNumber) {
  const SetupType* type = setupType(typeNumber);
  ControllerSpec* spec = newControllerSpec(mm(), typeNumber);
  if (!type || !spec) return;
  const auto exists = [this](auto matches) { return std::ranges::any_of(specs_, matches); };
  std::string name;
  for (int n = 1; name.empty() || exists([&](const auto& other) { return textOf(other->name) == name; }); ++n)
    name = std::string(type->fileWord) + "_" + std::to_string(n);
  if (type->needsOscPort) {
    spec->oscPortNum = kFirstFreeOscPort;
    while (spec->oscPortNum < kLastOscPort &&
           exists([&](const auto& other) { return other->oscPortNum == spec->oscPortNum; }))
      ++spec->oscPortNum;
  }
  spec->name = String::newFromCString(mm(), name);
  spec->uuid = String::newFromCString(mm(), createUUID());
  specs_.emplace_back(spec);
  auto& list = out<KVListView>("allSpecsListView");
  list.reload();
  list.selectItemAtIndex(int(specs_.size()) - 1);
  editSpecAtIndex(int(specs_.size()) - 1);
  setCurrSpecModified();
}

void KCRemoteSetupCtlr::setCurrSpecModified() {
  if (!currSpec()) return;
  currSpec()->modified.value = true;
  show(true, {"saveButton"});
}

bool KCRemoteSetupCtlr::nameIsUnique() {
  const std::string name = out<TextField>("specNameField").text();
  const bool taken = name.empty() || std::ranges::any_of(specs_, [&](const auto& other) {
                       return other.get() != currSpec() && textOf(other->name) == name;
                     });
  if (taken) mainCtlr()->showInfoMessage("Each controller must have a unique name!", kError);
  return !taken;
}

void KCRemoteSetupCtlr::save() {
  ControllerSpec* spec = currSpec();
  if (!spec || !nameIsUnique()) return;
  spec->name = String::newFromCString(mm(), out<TextField>("specNameField").text());
  if (!KaleiFileUtils::saveControllerSpecFile(spec))
    return mainCtlr()->showInfoMessage("The setup could not be written to disk.", kError);
  sendEvent(kRmUpdateRunningCtlrSpec, nullptr, spec->clone(), mainCtlr()->dispatcherEid());
  show(false, {"saveButton"});
  mainCtlr()->updateOscPortsMenu();
  auto& list = out<KVListView>("allSpecsListView");
  list.reload();
  list.selectItemAtIndex(current_);
}

bool KCRemoteSetupCtlr::checkSaveCurrSpec() {
  const ControllerSpec* spec = currSpec();
  if (!spec || !spec->modified.value) return false;
  KCQuitChangesCtlr question;
  question.setTitle("Save Changes to Controller Setup");
  const int answer = question.runModalWithMessage("Save changes to " + textOf(spec->name) + "?");
  if (answer == KCQuitChangesCtlr::Yes) save();
  return answer == KCQuitChangesCtlr::Cancel || (answer == KCQuitChangesCtlr::Yes && spec->modified.value);
}

void KCRemoteSetupCtlr::deleteCurrSpec() {
  const quarlo_base::Ref<ControllerSpec> spec = currSpec();
  if (!spec || !mainCtlr()->showConfirmMessage("Delete Controller: " + textOf(spec->name), "Delete Controller")) return;
  if (!spec->filePath)
    warn("KCRemoteSetupCtlr deleteCurrSpec: no path for spec!\n");
  else if (const auto failure = platform::removeFile(spec->filePath->str()))
    error("KCRemoteSetupCtlr: can't delete %s: %s\n", spec->filePath->getCString(), failure.message().c_str());
  sendEvent(kRmDeleteRemoteCtlr, spec->name->clone(), nullptr, mainCtlr()->dispatcherEid());
  mainCtlr()->updateOscPortsMenu();
  specs_.erase(specs_.begin() + current_);
  auto& list = out<KVListView>("allSpecsListView");
  list.reload();
  list.selectItemAtIndex(int(specs_.size()) - 1);
  editSpecAtIndex(int(specs_.size()) - 1);
}

// Lists ---------------------------------------------------------------------------------------------------------------

int KCRemoteSetupCtlr::numRowsForListView(KVListView& list) {
  if (&list == &out<KVListView>("allSpecsListView")) return int(specs_.size());
  return currSpec() ? int(currSpec()->getEventKeys()->size()) : 0;
}

double KCRemoteSetupCtlr::heightForRow(int, KVListView& list) {
  return &list == &out<KVListView>("allSpecsListView") ? 24 : 32;
}

ui::Ref<KVListItem> KCRemoteSetupCtlr::listItemForRow(int row, KVListView& list) {
  if (&list == &out<KVListView>("allSpecsListView")) {
    const auto item = ui::make<KVSimpleListItem>(ui::Rect{0, 0, list.bounds().w, 24});
    item->setTitle(textOf(specs_[size_t(row)]->name));
    item->setFont({"Liberation Sans", 12, ui::Color::white(1), true});
    item->setBackgroundColor(paletteColor("k4NavBg3"));
    return item;
  }
  const ControllerSpec& spec = *currSpec();
  const int key = spec.getEventKeys()->get(size_t(row)).asInt();
  const auto item =
      ui::make<KVControlListItem>(ui::Rect{0, 0, list.bounds().w, 32}, key, spec.controlTypeForKey(key) == kLitSwitch);
  item->setBackgroundColor(paletteColor("k4NavBg3"));
  item->layout();
  item->setTitle(textOf(spec.descriptionForKey(key)));
  item->showMeta(spec.getEventMeta(key));
  return item;
}

void KCRemoteSetupCtlr::itemSelectedInListView(int item, KVListView& list) {
  if (&list != &out<KVListView>("allSpecsListView") || item == current_) return;
  ui::App::later([this, item] {  // the list goes on with its click
    if (!checkSaveCurrSpec()) editSpecAtIndex(item);
    out<KVListView>("allSpecsListView").selectItemAtIndex(current_);
  });
}

// From the controls ---------------------------------------------------------------------------------------------------

void KCRemoteSetupCtlr::viewChangedIntValue(int tag, int value) {
  ControllerSpec* spec = currSpec();
  switch (tag) {
    case Add:
      return checkSaveCurrSpec() ? void() : addSetupOfType(unsigned(value));
    case Delete:
      return value ? ui::App::later([this] { deleteCurrSpec(); }) : void();
    case Auto:
      if (!value) return cancelLearning();
      if (KVControlListItem* first = rowAt(0)) learn(*first);
      return;
  }
  if (!spec) return;
  if (tag == ChannelNav || tag == ChannelEdit) spec->setMidiChannel(tag == ChannelEdit, value);
  if (tag == OscPort) spec->oscPortNum = unsigned(value);
  setCurrSpecModified();
}

void KCRemoteSetupCtlr::viewChangedIndexObjectValueSelectionTypeModFlags(int tag, int, const ObjectValue&, int,
                                                                         unsigned) {
  ControllerSpec* spec = currSpec();
  if (!spec) return;
  const auto chosen = [this](const char* outlet) {
    return String::newFromCString(mm(), out<KVMenuButton>(outlet).selectedItemTitle());
  };
  if (tag == InNav) spec->setMidiInputName(0, chosen("midiInNavMenuBtn"));
  if (tag == InEdit) spec->setMidiInputName(1, chosen("midiInEditMenuBtn"));
  if (tag == OutNav) spec->setMidiOutputName(0, chosen("midiOutNavMenuBtn"));
  if (tag == OutEdit) spec->setMidiOutputName(1, chosen("midiOutEditMenuBtn"));
  setCurrSpecModified();
}

void KCRemoteSetupCtlr::viewChangedIntValueListItem(int tag, int value, KVListItem& item) {
  auto& row = static_cast<KVControlListItem&>(item);
  ControllerSpec* spec = currSpec();
  EventMeta* meta = spec ? spec->getEventMeta(row.key) : nullptr;
  if (!meta) return error("KCRemoteSetupCtlr no spec for key: %d\n", row.key);
  if (tag == KVControlListItem::LearnTag) return value ? learn(row) : cancelLearning();
  setCurrSpecModified();
  auto* midi = dynamic_cast<MidiEventMeta*>(meta);
  if (tag == KVControlListItem::NumberTag && midi) midi->number = value;
  if (tag != KVControlListItem::TypeTag) return;
  const int channel = int(spec->getMidiEditChannel());
  if (!midi) {
    auto* osc = OscEventMeta::newOscEventMeta(mm(), "");
    if (!value) osc->eventType = kUnassignedEvent;
    spec->setEventMeta(row.key, osc);
  } else if (value == KVControlListItem::NoEvent) {
    spec->setupMidiParamDefault(row.key);
  } else if (value == KVControlListItem::MidiCc) {
    spec->setEventMeta(row.key, MidiEventMeta::newMidiCcMeta(mm(), 0, channel));
  } else if (value == KVControlListItem::MidiProgram) {
    spec->setEventMeta(row.key, MidiEventMeta::newMidiProgChangeMeta(mm(), 0, channel));
  } else if (value == KVControlListItem::MidiNote) {
    spec->setEventMeta(row.key, MidiEventMeta::newMidiNoteOnMeta(mm(), 0, channel));
  }
  row.showMeta(spec->getEventMeta(row.key));
}

void KCRemoteSetupCtlr::viewChangedListItemObjectValue(int tag, KVListItem& item, const ObjectValue& value) {
  const int key = static_cast<KVControlListItem&>(item).key;
  EventMeta* meta = currSpec() ? currSpec()->getEventMeta(key) : nullptr;
  if (!meta || !value.text()) return error("KCRemoteSetupCtlr no spec for key: %d\n", key);
  setCurrSpecModified();
  String* text = String::newFromCString(mm(), *value.text());
  if (auto* osc = dynamic_cast<OscEventMeta*>(meta); osc && tag == KVControlListItem::OscAddressTag)
    osc->oscAddress = text;
  if (auto* midi = dynamic_cast<MidiEventMeta*>(meta); midi && tag != KVControlListItem::OscAddressTag)
    (tag == KVControlListItem::OnStringTag ? midi->onString : midi->offString) = text;
}

// Learning ------------------------------------------------------------------------------------------------------------

KVControlListItem* KCRemoteSetupCtlr::rowAt(int index) {
  return dynamic_cast<KVControlListItem*>(out<KVListView>("specEditListView").listItemAtIndex(index).get());
}

void KCRemoteSetupCtlr::cancelLearning() {
  for (int i = 0; KVControlListItem* row = rowAt(i); ++i) row->setLearning(false);
  out<KVButton>("autoLearnBtn").setIntValue(0);
  learningRow_ = -1;
  lastLearned_ = nullptr;
}

void KCRemoteSetupCtlr::learn(KVControlListItem& row) {
  const int index = out<KVListView>("specEditListView").indexOfListItem(row);
  for (int i = 0; KVControlListItem* other = rowAt(i); ++i) other->setLearning(i == index);
  learningRow_ = index;
  const ControllerSpec& spec = *currSpec();
  const bool osc = dynamic_cast<const OscEventMeta*>(spec.getEventMeta(row.key));
  const String* input = spec.getMidiInputName(0);
  if (osc ? !spec.oscPortNum : !input || input->equals(kNone)) {
    cancelLearning();
    const char* message = osc ? "Learn mode cannot be used with OSC until an OSC port set for this controller!"
                              : "Learn mode cannot be used with MIDI until a MIDI input is setup for this controller!";
    return ui::App::later([this, message] { mainCtlr()->showInfoMessage(message, kError); });
  }
  const auto number = [this](int n) { return Integer::newInteger(mm(), n); };
  ArrayList* request = ArrayList::newArray(mm(), 6);
  request->add(spec.name->clone());
  request->add(number(row.key));
  if (osc) {
    request->add(number(int(spec.oscPortNum)));
  } else {
    request->add(const_cast<String*>(input)->clone());
    request->add(number(int(spec.getMidiChannel(0)) - 1));
    if (String* edit = spec.getMidiInputName(1)) {
      request->add(edit->clone());
      request->add(number(int(spec.getMidiChannel(1)) - 1));
    }
  }
  sendEvent(osc ? kRmRcsOscLearn : kRmRcsMidiLearn, request, nullptr, mainCtlr()->dispatcherEid());
}

void KCRemoteSetupCtlr::handleEvent(quarlo_base::Event* event) {
  const auto* reply = dynamic_cast<const StandardMessage*>(event);
  if (reply && (reply->getEventType() == kRmRcsMidiLearn || reply->getEventType() == kRmRcsOscLearn))
    return learned(*reply);
  KCController::handleEvent(event);
}

// What a control goes on to send after it was learned isn't taken for the next one.
void KCRemoteSetupCtlr::learned(const StandardMessage& reply) {
  KVControlListItem* row = rowAt(learningRow_);
  const auto* event = dynamic_cast<const quarlo_base::Event*>(reply.getValue());
  if (!row || !event || !currSpec()) return;
  if (lastLearned_ && lastLearned_->matches(*event)) return learn(*row);
  constexpr int kAnyChannel = -1;
  EventMeta* meta = nullptr;
  if (const auto* midi = dynamic_cast<const MidiEvent*>(event)) {
    const int number = int(midi->getData2());
    if (midi->getEventType() == kControlChange) meta = MidiEventMeta::newMidiCcMeta(mm(), number, kAnyChannel);
    if (midi->getEventType() == kProgramChange) meta = MidiEventMeta::newMidiProgChangeMeta(mm(), number, kAnyChannel);
    if (midi->getEventType() == kNoteOn) meta = MidiEventMeta::newMidiNoteOnMeta(mm(), number, kAnyChannel);
  } else if (const auto* osc = dynamic_cast<const OscEvent*>(event); osc && osc->getAddress()) {
    meta = OscEventMeta::newOscEventMeta(mm(), osc->getAddress()->view());
  }
  if (!meta) return cancelLearning();
  currSpec()->setEventMeta(row->key, meta);
  row->showMeta(meta);
  KVControlListItem* next = out<KVButton>("autoLearnBtn").intValue() ? rowAt(learningRow_ + 1) : nullptr;
  setCurrSpecModified();
  if (!next) return cancelLearning();
  lastLearned_ = meta;
  learn(*next);
}

/*
 * Runs the dialog in which controller set-ups are added, edited, saved and deleted, and in which
 * controls are learned by moving them. setups_ holds the set-ups and currIndex_ points at the one
 * on show; editSpecAtIndex fills the detail side from it, and the controls write straight into
 * that spec and mark it modified. save writes the file and sends the dispatcher a copy. Device
 * lists and learned events come back through propertyChanged and handleEvent. Selecting another
 * set-up, adding one or closing first asks checkSaveCurrSpec.
 */
#include "oc_ctl/remote/kc_remote_setup_ctlr.h"

#include <algorithm>
#include <filesystem>
#include <random>

#include "model/engine/app_engine.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/rack/device/midi_endpoint.h"
#include "model/remote/grid/grid_controller_spec.h"
#include "model/remote/setup_types.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/osc_event.h"
#include "model/runtime/events/remote_events.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/modal_dialogs.h"
#include "oc_ctl/remote/kv_control_list_item.h"
#include "platform/files.h"
#include "platform/ui/app.h"
#include "platform/ui/buttons.h"
#include "platform/ui/text_field.h"
#include "views/fitted_text.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/kv_view_manager.h"

using namespace quarlo_event;
using namespace quarlo_model;
using quarlo_base::Integer;
using ui::TextField;

namespace {

// init gives one of these to each control, and viewChangedIntValue tells by it what has changed.
// The rows of the control list have tags of their own in KVControlListItem.
enum Tag {
  AddMenu,
  Delete,
  NavInput,
  EditInput,
  NavOutput,
  EditOutput,
  NavChannel,
  EditChannel,
  OscPort,
  AutoLearn,
  Sharing
};
constexpr unsigned kFirstNewOscPort = 2512, kLastOscPort = 65535;
constexpr const char *kErrorTitle = "Controller Setup Error", *kNoPort = "None";

// By the type of the set-up: which of a device's ports to choose.
constexpr std::pair<unsigned, const char*> kNotes[] = {
    {kClassicGridSetup, "Choose both the MIDI Input and Output for your Launchpad!"},
    {kPushSetup, "For both input and output, select the 'User' ports for your Ableton Push."},
    {kLpad2Setup, "Choose both the MIDI Input and Output for your Launchpad MkII!"},
    {kLpadProSetup, "Choose the 'Standalone' MIDI Ports for your Launchpad PRO on both Input and Output!"},
    {kLpadPro3Setup, "Choose the 'LPProMK3 MIDI' Ports for your Launchpad PRO 3 on both Input and Output!"},
    {kLpadMini3Setup, "Choose the 'LPMiniMK3 MIDI' Ports for your Launchpad Mini 3 on both Input and Output!"},
    {kLpadXSetup, "Choose the 'LPX MIDI' Ports for your Launchpad X on both Input and Output!"},
};

const SetupType* setupType(unsigned type) {
  const auto found = std::ranges::find(setupTypes(), type, &SetupType::type);
  return found == setupTypes().end() ? nullptr : &*found;
}

// A type without a make function can't be built, and one that needs an OSC port is left out in a
// plug-in that isn't a VST. A preference may be stored as a number or as a flag, so both are read;
// a missing one counts as off.
bool isOfferedIn(KCMainCtlr& main, const SetupType& type) {
  const bool isAudioUnit = main.isPlugin() && !main.isVst();
  if (!type.isOffered || !type.make || (type.needsOscPort && isAudioUnit)) return false;
  return !type.preference || main.settings().number(type.preference).value_or(0) != 0 ||
         main.settings().flag(type.preference).value_or(false);
}

// Builds the 8-4-4-4-12 form of a random UUID from 32 hexadecimal digits. The hyphens don't count
// in i, so i == 12 is the first digit of the third group.
std::string createUUID() {
  std::random_device random;
  std::string text;
  for (int i = 0; i < 32; ++i) {
    if (i == 8 || i == 12 || i == 16 || i == 20) text += '-';
    const unsigned digit = random() % 16;
    // Digit 12 is the version, fixed at 4. Digit 16 carries the variant and must be 8, 9, A or B:
    // a random 13 gives 8 + 13 % 4 = 9.
    text += "0123456789ABCDEF"[i == 12 ? 4 : i == 16 ? 8 + digit % 4 : digit];
  }
  return text;
}

// The name of a set-up, and a light that tells how it is.
class SetupListItem final : public KVSimpleListItem {
 public:
  using KVSimpleListItem::KVSimpleListItem;
  void setState(ui::Color light, std::string meaning) {
    setMainColor(light);
    setToolTip(std::move(meaning));
  }
  // The title is drawn here, so this calls KVListItem and passes over the direct base. The name
  // starts at 27, right of the light, and 19 stay free at the end: a row 200 wide leaves it 154.
  void drawRect(ui::Canvas& canvas, ui::Rect dirty) override {
    KVListItem::drawRect(canvas, dirty);
    const double y = bounds().midY();
    canvas.fill(ui::Path::oval({10, y - 4, 8, 8}), mainColor().value_or(ui::Color()));
    const FittedText name = fitText(_title, {"Liberation Sans", 12, ui::Color::white(1), true}, bounds().w - 46);
    canvas.text(name.text, {27, y - ui::textSize(name.text, name.font).h / 2}, name.font);
  }
};

}  // namespace

KCRemoteSetupCtlr::KCRemoteSetupCtlr(KCMainCtlr& main)
    : KCController(&main), KCDialog("RemoteSetupProto", "dialogPanel") {}

// The callback holds this, so it is taken off first; a panel that loses the focus later would
// otherwise call into an object that is gone.
KCRemoteSetupCtlr::~KCRemoteSetupCtlr() { panel()->didResignKey = nullptr; }

void KCRemoteSetupCtlr::init() {
  mainCtlr()->setupController(*this, 0);
  const ui::Color background = paletteColor("k4NavBg2");
  out<KVBox>("bgBox")->setBackgroundColor(background);
  out<KVBox>("bgBox")->setBorderColor(background);
  out<KVListView>("allSpecsListView")->setBackgroundColor(paletteColor("k4NavBg"));
  for (const auto& [outlet, tag] : {std::pair{"addSpecMenuBtn", AddMenu},
                                    {"deleteSpecButton", Delete},
                                    {"midiInNavMenuBtn", NavInput},
                                    {"midiInEditMenuBtn", EditInput},
                                    {"midiOutNavMenuBtn", NavOutput},
                                    {"midiOutEditMenuBtn", EditOutput},
                                    {"midiChNavMenuBtn", NavChannel},
                                    {"midiChEditMenuBtn", EditChannel},
                                    {"oscPortNumBox", OscPort},
                                    {"autoLearnBtn", AutoLearn},
                                    {"lpadAbletonCompatMenuBtn", Sharing}}) {
    const auto control = out<KVView>(outlet);
    control->setTag(tag);
    control->setDelegate(this);
    control->setBackgroundColor(background);
  }
  const auto types = std::make_shared<KVMenu>(0, ui::Size{55, 18});
  for (const SetupType& type : setupTypes())
    if (isOfferedIn(*mainCtlr(), type)) types->addItemWithTitle("Add Setup: " + std::string(type.name), int(type.type));
  const auto add = out<KVMenuButton>("addSpecMenuBtn");
  add->setKVMenu(types);
  add->setMenuMode(KVMenuButton::Gear);
  add->setMainColor(ui::Color::white(1));
  add->setDetail1Color(ui::Color::white(1));
  const auto remove = out<KVButton>("deleteSpecButton");
  remove->setLabel("-");
  remove->setMode(KVButton::Momentary);
  const auto autoLearn = out<KVButton>("autoLearnBtn");
  autoLearn->setLabel("Auto");
  autoLearn->setMainColor(paletteColor("KaleiBrightBlueClr"));
  for (const char* outlet : {"midiChNavMenuBtn", "midiChEditMenuBtn"})
    out<KVMenuButton>(outlet)->setKVMenu(KVViewManager::instance().getMenu("MidiChWOmni"));
  out<KVMenuButton>("lpadAbletonCompatMenuBtn")->setKVMenu(KVViewManager::instance().getMenu("onOff"));
  const auto port = out<KVNumberBox>("oscPortNumBox");
  port->setMode(KVView::Whole);
  port->setMinValue(ControllerSpec::kFirstOscPort);
  port->setMaxValue(kLastOscPort);
  const auto type = out<KVLabel>("specTypeLabel");
  type->setJustification(KVLabel::Left);
  type->setFontAttrKey("KGroupTitleFont");
  type->setTextColor(ui::Color::white(1));
  type->setBackgroundColor(background);
  type->setDrawBorder(false);
  out<TextField>("specNameField")->textChanged = [this] { nameChanged(); };
  out<KVListView>("allSpecsListView")->setDelegate(this);
  out<KVListView>("specEditListView")->setDelegate(this);
  out<KVListView>("specEditListView")->setSelectionDrawStyle(KVListItem::Unmarked);

  file_.onAction("saveAction", [this] { save(); });
  file_.onAction("cancelAction", [this] { panel()->close(); });
  // False keeps the panel open, as when the user cancels the question about unsaved changes.
  // Otherwise stop ends the learning and tells the dispatcher before the panel goes.
  panel()->shouldClose = [this] {
    if (checkSaveCurrSpec()) return false;
    stop();
    return true;
  };
  // Controllers stand still while an event is awaited, so the request is withdrawn as soon as the
  // user turns to another window.
  panel()->didResignKey = [this] { cancelAnyCtlrLearn(); };
  subscribeToPropertyChange(kMidiEnvironment, mainCtlr()->dispatcherEid());
  editSpecAtIndex(-1);
}

// Once the files have given a set-up they aren't read again, and setups_ lasts from one showing to
// the next. The devices are asked for each time.
void KCRemoteSetupCtlr::run() {
  if (setups_.empty()) readAllSpecs();
  askForDevices();
  panel()->show();
}

void KCRemoteSetupCtlr::stop() {
  cancelAnyCtlrLearn();
  sendEvent(kCtlrSetupDialogDidClose, nullptr, nullptr, mainCtlr()->dispatcherEid());
  panel()->hide();
}

// Put off until the present call has returned, so that no modal message opens in the middle of
// reading files or starting to learn. It captures the main controller and a copy of the text but
// not this, so it doesn't need the dialog to be there still.
void KCRemoteSetupCtlr::showError(const std::string& message) {
  ui::App::later([main = mainCtlr(), message] { main->showInfoMessage(message, kErrorTitle); });
}

// From the dispatcher -------------------------------------------------------------------------------------------------

void KCRemoteSetupCtlr::handleEvent(Event* event) {
  const unsigned type = event->getEventType();
  auto* message = dynamic_cast<StandardMessage*>(event);
  if (message && (type == kRmRcsMidiLearn || type == kRmRcsOscLearn)) return handleCtlrLearn(*message);
  KCController::handleEvent(event);
}

// The answers come through propertyChanged, so a caller can't count on fresh lists when this
// returns.
void KCRemoteSetupCtlr::askForDevices() {
  for (const unsigned id : {kMidiInputs, kMidiOutputs, kActiveOscPorts}) getProperty(id, mainCtlr()->dispatcherEid());
}

void KCRemoteSetupCtlr::propertyChanged(PropertyChangedMessage& change) {
  if (change.propertyId == kMidiEnvironment) return askForDevices();
  const auto* list = dynamic_cast<const ArrayList*>(change.value.get());
  if (!list) return;
  if (change.propertyId == kActiveOscPorts) {
    oscPorts_.clear();
    for (const auto& port : *list) oscPorts_.insert(unsigned(intOf(port)));
  } else {
    // ports_[0] holds the inputs and ports_[1] the outputs. A list that is neither the OSC ports
    // nor the outputs lands in the inputs, so a further list property needs a branch of its own.
    auto& ports = ports_[change.propertyId == kMidiOutputs];
    ports.clear();
    for (const auto& item : *list)
      if (const auto* endpoint = dynamic_cast<const MidiEndpoint*>(item.get())) ports.push_back(endpoint->nameText());
    showPorts();
  }
  showStates();
}

// The list of set-ups -------------------------------------------------------------------------------------------------

void KCRemoteSetupCtlr::readAllSpecs() {
  ArrayList* specs = ArrayList::newArray(mm(), 8);
  KaleiFileUtils::readAllControllerSpecs(mm(), specs);
  std::set<std::string> read;
  for (const auto& item : *specs) {
    auto* spec = as<ControllerSpec>(item.get());
    // What comes from a file counts as running under its name, hence the filled runsAs; a new
    // set-up has an empty one until it is saved.
    setups_.push_back({spec, spec->name->str()});
    read.insert(std::filesystem::path(spec->filePath->str()).filename());
  }
  std::string damaged;
  // A .qcs file that gave no set-up counts as damaged: with a.qcs and b.qcs on disk and only a.qcs
  // read, the message lists b.qcs.
  for (const std::string& name : platform::entriesOf(KaleiFileUtils::getPathnameForControllerSpecs()))
    if (name.ends_with(".qcs") && !read.contains(name)) damaged += "\n" + name;
  if (!damaged.empty()) showError("These controller setups are damaged and can't be used:" + damaged);
  out<KVListView>("allSpecsListView")->reload();
  editSpecAtIndex(setups_.empty() ? -1 : 0);
}

// One that was renamed and not yet saved still runs, and has its file, under its former name.
bool KCRemoteSetupCtlr::nameIsTaken(const std::string& name, const ControllerSpec* bySomebodyElseThan) const {
  // Three names of each other set-up are compared: its present one, the one it runs under and its
  // file's without the extension. If A has become B and isn't saved, both A and B are taken. The
  // pointer test leaves out the set-up that asks; with null none is left out.
  return std::ranges::any_of(setups_, [&](const Setup& setup) {
    return setup.spec.get() != bySomebodyElseThan &&
           (name == setup.spec->name->view() || name == setup.runsAs ||
            name == std::filesystem::path(textOf(setup.spec->filePath)).stem());
  });
}

std::string KCRemoteSetupCtlr::newUniqueName(const std::string& base) const {
  // The first free number wins: with Pad_1 and Pad_3 taken, the base Pad gives Pad_2.
  for (int n = 1;; ++n)
    if (const std::string name = base + "_" + std::to_string(n); !nameIsTaken(name)) return name;
}

unsigned KCRemoteSetupCtlr::nextOscPortNum() const {
  unsigned port = kFirstNewOscPort;
  // port is captured by reference, so each turn of the loop tests the raised number: with 2512 and
  // 2513 in use the result is 2514. Only the set-ups in this list are compared.
  const auto taken = [&](const Setup& setup) { return setup.spec->oscPortNum == port; };
  while (port < kLastOscPort && std::ranges::any_of(setups_, taken)) ++port;
  return port;
}

void KCRemoteSetupCtlr::addSetupOfType(unsigned typeNum) {
  const SetupType* type = setupType(typeNum);
  if (!type || checkSaveCurrSpec()) return;
  ControllerSpec* spec = newControllerSpec(mm(), typeNum);
  if (!spec) return;
  if (type->needsOscPort) spec->oscPortNum = nextOscPortNum();
  spec->name = String::newFromCString(mm(), newUniqueName(type->fileWord));
  // This still concerns the former set-up: its typed name is taken over before editSpecAtIndex
  // puts the new name in the field.
  updateCurrSpecInMemory();
  spec->uuid = String::newFromCString(mm(), createUUID());
  setups_.push_back({spec, ""});
  out<KVListView>("allSpecsListView")->reload();
  editSpecAtIndex(int(setups_.size()) - 1);
  // Marks the current set-up, so it has to come after editSpecAtIndex has made the new one
  // current.
  setCurrSpecModified();
}

void KCRemoteSetupCtlr::deleteCurrSpec() {
  if (!currSpec() || mainCtlr()->showConfirmMessage("Delete Controller: " + currSpec()->name->str(),
                                                    "Delete Controller") != Confirmation::Ok)
    return;
  const Setup deleted = setups_[size_t(currIndex_)];
  const std::string path = textOf(deleted.spec->filePath);
  if (path.empty()) info("KCRemoteSetupCtlr deleteCurrSpec: no path for spec!\n");
  if (!path.empty() && platform::removeFile(path))
    error("KCRemoteSetupCtlr deleteCurrSpec: can't delete file: %s\n", path.c_str());
  // The message names the controller as it was last read or saved, not by a name typed since. A
  // set-up that was never saved has an empty runsAs, and none is sent.
  if (!deleted.runsAs.empty())
    sendEvent(kRmDeleteRemoteCtlr, String::newFromCString(mm(), deleted.runsAs), nullptr, mainCtlr()->dispatcherEid());
  setups_.erase(setups_.begin() + currIndex_);
  // The old index would now point at the next entry or past the end, so none is current until the
  // list is rebuilt. Then the last set-up left is shown; with none left the index is -1 and the
  // prompt appears.
  currIndex_ = -1;
  mainCtlr()->updateOscPortsMenu();
  askForDevices();
  out<KVListView>("allSpecsListView")->reload();
  editSpecAtIndex(int(setups_.size()) - 1);
}

// Both lists have this object as delegate and are told apart by address. The control list has no
// rows without a current set-up or when its controls can't be edited, and listItemForRow relies on
// that when it dereferences currSpec.
int KCRemoteSetupCtlr::numRowsForListView(KVListView& list) {
  if (&list == out<KVListView>("allSpecsListView").get()) return int(setups_.size());
  return currSpec() && currSpec()->io().editable ? int(currSpec()->getEventKeys()->size()) : 0;
}

// These heights match the frames that listItemForRow gives its items, so change both together.
double KCRemoteSetupCtlr::heightForRow(int, KVListView& list) {
  return &list == out<KVListView>("allSpecsListView").get() ? 24 : 32;
}

ui::Ref<KVListItem> KCRemoteSetupCtlr::listItemForRow(int row, KVListView& list) {
  const double width = list.bounds().w;
  if (&list == out<KVListView>("allSpecsListView").get()) {
    const auto item = ui::make<SetupListItem>(ui::Rect{0, 0, width, 24});
    item->setTitle(setups_[size_t(row)].spec->name->str());
    return item;
  }
  const ControllerSpec& spec = *currSpec();
  const int key = spec.getEventKeys()->get(size_t(row)).asInt();
  const auto item =
      ui::make<KVControlListItem>(ui::Rect{0, 0, width, 32}, key, spec.controlTypeForKey(key) == kLitSwitch);
  std::string title = spec.descriptionForKey(key)->str();
  std::erase(title, '\n');
  item->setTitle(title);
  item->layout();
  item->showMeta(*spec.getEventMeta(key));
  return item;
}

void KCRemoteSetupCtlr::itemSelectedInListView(int row, KVListView& list) {
  if (&list != out<KVListView>("allSpecsListView").get() || row == currIndex_) return;
  // After a cancel the selection goes back to the old row. Should that call in here again, row
  // equals currIndex_ and it ends at once.
  if (checkSaveCurrSpec()) return list.selectItemAtIndex(currIndex_);
  // The typed name must be taken over while currIndex_ still points at the old set-up, since
  // editSpecAtIndex fills the field with the next name.
  updateCurrSpecInMemory();
  editSpecAtIndex(row);
}

// The current one -----------------------------------------------------------------------------------------------------

void KCRemoteSetupCtlr::editSpecAtIndex(int index) {
  // Learning ends before currIndex_ and the rows change, because cancelAnyCtlrLearn looks up the
  // learning row in the list as it stands.
  cancelAnyCtlrLearn();
  currIndex_ = index;
  const ControllerSpec* spec = currSpec();
  const auto show = [this](const char* outlet, bool visible) { out<ui::View>(outlet)->setHidden(!visible); };
  show("detailView", spec);
  show("promptLabelField", !spec);
  show("deleteSpecButton", spec);
  out<KVListView>("allSpecsListView")->selectItemAtIndex(index);
  out<KVListView>("specEditListView")->reload();
  showStates();
  // Behind the hidden view the fields keep their old contents, so what is in them means nothing
  // while currSpec is null.
  if (!spec) return;

  out<TextField>("specNameField")->setText(spec->name->str());
  const SetupType* type = setupType(spec->setupType);
  out<KVLabel>("specTypeLabel")->setStringValue(type ? type->name : "");
  const ControllerIo io = spec->io();
  const bool hasPair = io.mode != ControllerIo::kOneConnection;
  // With a single connection only the navigation side counts, so edit becomes kNone whatever
  // io.edit holds, and the edit view stays hidden.
  const ControllerIo::Way edit = hasPair ? io.edit : ControllerIo::kNone;
  const auto caption = [&](const char* outlet, const char* nav, const char* keys) {
    // One connection makes both labels read MIDI. Under kEditConnection they are Nav and Edit,
    // otherwise Controls and Keys.
    out<TextField>(outlet)->setText(!hasPair ? "MIDI" : io.mode == ControllerIo::kEditConnection ? nav : keys);
  };
  caption("navIoLabel", "Nav", "Controls");
  caption("editIoLabel", "Edit", "Keys");
  const bool midi = io.nav == ControllerIo::kMidi || edit == ControllerIo::kMidi;
  const bool osc = io.nav == ControllerIo::kOsc || edit == ControllerIo::kOsc;
  show("portCaptions", midi);
  show("midiChannelLabel", io.channel);
  show("navIoView", io.nav == ControllerIo::kMidi);
  show("midiChNavMenuBtn", io.channel);
  show("editIoView", edit == ControllerIo::kMidi);
  show("oscIoView", osc);
  const auto* grid = dynamic_cast<const GridControllerSpec*>(spec);
  show("sharingView", grid && grid->model().isClassic);
  out<KVMenuButton>("lpadAbletonCompatMenuBtn")->selectItemWithTag(grid && grid->getAbletonCompatMode());
  const auto note = std::ranges::find(kNotes, spec->setupType, &std::pair<unsigned, const char*>::first);
  out<TextField>("notesLabelField")->setText(note == std::end(kNotes) ? "" : note->second);
  for (const char* outlet : {"controlSetupLabel", "specEditListView", "autoLearnBtn"}) show(outlet, io.editable);
  out<KVMenuButton>("midiChNavMenuBtn")->selectItemWithTag(int(spec->getMidiChannel(0)));
  out<KVMenuButton>("midiChEditMenuBtn")->selectItemWithTag(int(spec->getMidiChannel(1)));
  out<KVNumberBox>("oscPortNumBox")->setIntValue(int(spec->oscPortNum));
  showPorts();
}

// The devices that are there, and the one that the set-up names.
void KCRemoteSetupCtlr::showPorts() {
  const ControllerSpec* spec = currSpec();
  if (!spec) return;
  const auto show = [&](const char* outlet, const std::vector<std::string>& ports, const String* chosen) {
    const auto menu = std::make_shared<KVMenu>(0, ui::Size{150, 15});
    menu->addItemWithTitle(kNoPort);
    for (const std::string& port : ports) menu->addItemWithTitle(port, menu->numItems());
    const std::string name = chosen ? chosen->str() : kNoPort;
    // A port that the set-up names but that isn't there is added as a disabled item, so that the
    // menu can still show the choice. With ports A and B present and C chosen, it reads None, A, B
    // and a disabled C.
    if (!menu->itemWithTitle(name)) menu->addItemWithTitle(name, menu->numItems())->setEnabled(false);
    const auto button = out<KVMenuButton>(outlet);
    button->setKVMenu(menu);
    button->selectItemWithTitle(name);
  };
  // Index 0 is the navigation side and 1 the edit side, for port names and channels alike.
  show("midiInNavMenuBtn", ports_[0], spec->getMidiInputName(0));
  show("midiInEditMenuBtn", ports_[0], spec->getMidiInputName(1));
  show("midiOutNavMenuBtn", ports_[1], spec->getMidiOutputName(0));
  show("midiOutEditMenuBtn", ports_[1], spec->getMidiOutputName(1));
}

KCRemoteSetupCtlr::State KCRemoteSetupCtlr::stateOf(const ControllerSpec& spec) const {
  // Unsaved changes come before the connection. For MIDI the navigation side decides: its input
  // must be there, and its output too if the set-up uses one. A set-up whose OSC port is among the
  // active ones is connected as well.
  if (spec.modified.value) return State::Changed;
  const auto isThere = [](const std::vector<std::string>& ports, const String* name) {
    return name && std::ranges::find(ports, name->view()) != ports.end();
  };
  const bool midi = isThere(ports_[0], spec.getMidiInputName(0)) &&
                    (!spec.io().output || isThere(ports_[1], spec.getMidiOutputName(0)));
  return midi || oscPorts_.contains(spec.oscPortNum) ? State::Connected : State::NotConnected;
}

void KCRemoteSetupCtlr::showStates() {
  // Indexed by the number of a State, so the entries must keep the order of that enum. Being
  // static, the palette colours are fetched once, at the first call.
  static const std::pair<ui::Color, const char*> kStates[] = {{paletteColor("k3MainSel"), "Not saved"},
                                                              {ui::Color::hsb(0.36, 0.7, 0.75), "Connected"},
                                                              {paletteColor("Gray3Clr"), "Not connected"}};
  const auto list = out<KVListView>("allSpecsListView");
  for (int i = 0; i < list->numberOfListItems(); ++i) {
    // Row i of the list stands for setups_[i], so both must have the same order.
    const auto& [light, meaning] = kStates[int(stateOf(*setups_[size_t(i)].spec))];
    as<SetupListItem>(*list->listItemAtIndex(i)).setState(light, meaning);
    if (i == currIndex_) out<TextField>("stateLabel")->setText(meaning);
  }
  out<ui::View>("saveButton")->setHidden(!currSpec() || !currSpec()->modified.value);
}

void KCRemoteSetupCtlr::setCurrSpecModified() {
  if (!currSpec()) return;
  currSpec()->modified.value = true;
  showStates();
}

// The name is also compared with file names, so it is kept to what filenameSafeStringFor lets
// through; the field is rewritten only if that changed something. The spec gets the name later, in
// updateCurrSpecInMemory.
void KCRemoteSetupCtlr::nameChanged() {
  const auto field = out<TextField>("specNameField");
  if (const std::string safe = filenameSafeStringFor(field->text()); safe != field->text()) field->setText(safe);
  setCurrSpecModified();
}

// Tests the text in the field, not the name in the spec. updateCurrSpecInMemory applies the same
// test without a message.
bool KCRemoteSetupCtlr::checkCurrSpecNameIsUnique() {
  const std::string name = out<TextField>("specNameField")->text();
  if (!name.empty() && !nameIsTaken(name, currSpec())) return true;
  mainCtlr()->showInfoMessage("Each controller must have a unique name!", kErrorTitle);
  return false;
}

// Takes the name from the field into the spec and its list row. With an empty or taken name the
// spec keeps its former one. Other settings need no such step, as the controls write them into the
// spec at once.
void KCRemoteSetupCtlr::updateCurrSpecInMemory() {
  const std::string name = out<TextField>("specNameField")->text();
  if (!currSpec() || name.empty() || nameIsTaken(name, currSpec())) return;
  currSpec()->name = String::newFromCString(mm(), name);
  const auto item = out<KVListView>("allSpecsListView")->listItemAtIndex(currIndex_);
  if (item) item->setTitle(name);
}

// The running controller follows even when the disk is full.
void KCRemoteSetupCtlr::save() {
  finishTyping();
  if (!currSpec() || !checkCurrSpecNameIsUnique()) return;
  updateCurrSpecInMemory();
  Setup& setup = setups_[size_t(currIndex_)];
  const bool saved = KaleiFileUtils::saveControllerSpecFile(setup.spec);
  // From here on deleteCurrSpec and nameIsTaken go by the new name.
  setup.runsAs = setup.spec->name->str();
  // A clone goes out, so later edits in the dialog don't reach the running controller before the
  // next save.
  sendEvent(kRmUpdateRunningCtlrSpec, nullptr, setup.spec->clone(), mainCtlr()->dispatcherEid());
  mainCtlr()->updateOscPortsMenu();
  askForDevices();
  showStates();
  if (!saved) showError("\"" + setup.runsAs + "\" could not be saved. The changes are kept until you quit.");
}

// True means that the user has cancelled and the caller must stop. A set-up without changes gives
// false with no question asked. After Save the result is false too, even if the file couldn't be
// written, because the changes stay in memory.
bool KCRemoteSetupCtlr::checkSaveCurrSpec() {
  finishTyping();
  if (!currSpec() || !currSpec()->modified.value || !checkCurrSpecNameIsUnique()) return false;
  if (!quitChangesCtlr_) quitChangesCtlr_ = std::make_unique<KCQuitChangesCtlr>();
  quitChangesCtlr_->setTitle("Save Changes to Controller Setup");
  const auto answer = quitChangesCtlr_->runModalWithMessage("Save changes to " + currSpec()->name->str() + "?");
  if (answer == KCQuitChangesCtlr::Answer::Save) save();
  return answer == KCQuitChangesCtlr::Answer::Cancel;
}

// From the controls ---------------------------------------------------------------------------------------------------

void KCRemoteSetupCtlr::viewChangedIntValue(int tag, int value) {
  // Adding comes before the test for a current set-up, because it must work with none. The value
  // is the type number that init gave the menu item.
  if (tag == AddMenu) return addSetupOfType(unsigned(value));
  ControllerSpec* spec = currSpec();
  if (!spec) return;
  const auto chosenPort = [&](const char* outlet) {
    return String::newFromCString(mm(), out<KVMenuButton>(outlet)->selectedItemTitle());
  };
  switch (tag) {
    case Delete:
      return value ? deleteCurrSpec() : void();
    case AutoLearn:
      return value ? learnNext(0) : cancelAnyCtlrLearn();
    case NavInput:
      spec->setMidiInputName(0, chosenPort("midiInNavMenuBtn"));
      break;
    case EditInput:
      spec->setMidiInputName(1, chosenPort("midiInEditMenuBtn"));
      break;
    case NavOutput:
      spec->setMidiOutputName(0, chosenPort("midiOutNavMenuBtn"));
      break;
    case EditOutput:
      spec->setMidiOutputName(1, chosenPort("midiOutEditMenuBtn"));
      break;
    case NavChannel:
    case EditChannel:
      // The comparison serves as the index: 0 for the navigation channel, 1 for the edit channel.
      spec->setMidiChannel(tag == EditChannel, value);
      break;
    case Sharing:
      if (auto* grid = dynamic_cast<GridControllerSpec*>(spec)) grid->setAbletonCompatMode(value);
      break;
    case OscPort:
      spec->oscPortNum = unsigned(value);
      break;
    // An unknown tag leaves by return, so it neither stops the learning nor marks the set-up as
    // modified.
    default:
      return;
  }
  cancelAnyCtlrLearn();  // it listens to the old port
  setCurrSpecModified();
}

void KCRemoteSetupCtlr::viewChangedIntValueListItem(int tag, int value, KVListItem& item) {
  auto& row = as<KVControlListItem>(item);
  if (!currSpec()) return error("KCRemoteSetupCtlr no spec for key: %d\n", row.key);
  if (tag == KVControlListItem::LearnTag)
    return value ? startCtlrLearn(out<KVListView>("specEditListView")->indexOfListItem(item)) : cancelAnyCtlrLearn();
  const EventMeta* meta = currSpec()->getEventMeta(row.key);
  if (tag == KVControlListItem::NumberTag) {
    if (auto* midi = dynamic_cast<MidiEventMeta*>(currSpec()->getEventMeta(row.key))) midi->number = value;
  } else if (tag == KVControlListItem::TypeTag) {
    // A new type replaces the whole meta but not its kind: an OSC control gets an OSC meta with an
    // empty address, any other a MIDI meta with number 0 and the edit channel.
    const unsigned type = KVControlListItem::eventTypeFor(value);
    if (dynamic_cast<const OscEventMeta*>(meta)) {
      OscEventMeta* osc = OscEventMeta::newOscEventMeta(mm(), "");
      osc->eventType = type;
      setEventMeta(row, osc);
    } else {
      setEventMeta(row, MidiEventMeta::newMidiEventMeta(mm(), type, 0, int(currSpec()->getMidiEditChannel())));
    }
  }
  setCurrSpecModified();
}

void KCRemoteSetupCtlr::viewChangedListItemObjectValue(int tag, KVListItem& item, const ObjectValue& value) {
  auto& row = as<KVControlListItem>(item);
  if (!currSpec()) return error("KCRemoteSetupCtlr no spec for key: %d\n", row.key);
  // A text goes only into a meta of the matching kind. A mismatch is logged and returns before the
  // set-up is marked as modified.
  EventMeta* meta = currSpec()->getEventMeta(row.key);
  auto* midi = dynamic_cast<MidiEventMeta*>(meta);
  auto* osc = dynamic_cast<OscEventMeta*>(meta);
  String* text = String::newFromCString(mm(), value.text() ? *value.text() : "");
  if (tag == KVControlListItem::OnStringTag && midi)
    midi->onString = text;
  else if (tag == KVControlListItem::OffStringTag && midi)
    midi->offString = text;
  else if (tag == KVControlListItem::OscAddressTag && osc)
    osc->oscAddress = text;
  else
    return error("KCRemoteSetupCtlr, text of another kind of control, key: %d\n", row.key);
  setCurrSpecModified();
}

// A button keeps its light, whatever it sends.
void KCRemoteSetupCtlr::setEventMeta(KVControlListItem& row, EventMeta* meta) {
  // Held by a reference because the spec puts the new meta in its place below. The on and off
  // strings are carried over only when both metas are MIDI.
  const Ref<EventMeta> former = currSpec()->getEventMeta(row.key);
  const auto* before = dynamic_cast<const MidiEventMeta*>(former.get());
  if (auto* midi = dynamic_cast<MidiEventMeta*>(meta); midi && before) {
    midi->onString = before->onString;
    midi->offString = before->offString;
  }
  currSpec()->setEventMeta(row.key, meta);
  row.showMeta(*meta);
}

// Learning ------------------------------------------------------------------------------------------------------------

ui::Ref<KVControlListItem> KCRemoteSetupCtlr::controlRow(int row) {
  // Callers must test for null: learningRow_ is -1 while nothing is learned, and learnNext can ask
  // for the row after the last.
  return as<KVControlListItem>(out<KVListView>("specEditListView")->listItemAtIndex(row));
}

void KCRemoteSetupCtlr::startCtlrLearn(int row) {
  // One control is learned at a time, so the former row's button goes off. It stays on when the
  // same row is asked for again, as handleCtlrLearn does.
  if (const auto former = controlRow(learningRow_); former && row != learningRow_) former->setLearnBtn(false);
  learningRow_ = row;
  const auto item = controlRow(row);
  const ControllerSpec* spec = currSpec();
  if (!item || !spec) return;
  const auto number = [this](int value) { return Integer::newInteger(mm(), value); };
  // Six entries are the most: the name, the key, and an input with its channel for each of the two
  // sides. For OSC the port follows the key instead.
  ArrayList* request = ArrayList::newArray(mm(), 6);
  request->add(spec->name->clone());
  request->add(number(item->key));
  if (dynamic_cast<OscEventMeta*>(spec->getEventMeta(item->key))) {
    if (!spec->oscPortNum) {
      // learningRow_ is already set, so cancelling also puts the row's button and the auto button
      // back.
      cancelAnyCtlrLearn();
      return showError("Learn mode cannot be used with OSC until an OSC port set for this controller!");
    }
    request->add(number(int(spec->oscPortNum)));
    return askForNextEvent(kRmRcsOscLearn, request);
  }
  if (const String* input = spec->getMidiInputName(0); !input || input->equals(std::string_view(kNoPort))) {
    cancelAnyCtlrLearn();
    return showError("Learn mode cannot be used with MIDI until a MIDI input is setup for this controller!");
  }
  for (size_t i = 0; i < 2; ++i) {
    // The first side is sure to have a name by now. Without one for the second the request has
    // four entries.
    if (!spec->getMidiInputName(i)) continue;
    request->add(spec->getMidiInputName(i)->clone());
    // Channels go out one lower than they are stored: 1 as 0, 16 as 15, and 0 as -1.
    request->add(number(int(spec->getMidiChannel(i)) - 1));
  }
  askForNextEvent(kRmRcsMidiLearn, request);
}

// Meanwhile no controller works. Without a request the dispatcher forgets the last one.
void KCRemoteSetupCtlr::askForNextEvent(unsigned eventType, ArrayList* request) {
  // awaited_ remembers the type of the open request, so that cancelAnyCtlrLearn can withdraw it by
  // sending the same type with null; 0 means that none is open.
  sendEvent(eventType, request, nullptr, mainCtlr()->dispatcherEid());
  awaited_ = request ? eventType : 0;
}

void KCRemoteSetupCtlr::learnNext(int row) {
  const auto item = controlRow(row);
  // This is how auto learning ends: the row after the last has no item. With no rows at all the
  // auto button goes off again at once.
  if (!item) return cancelAnyCtlrLearn();
  item->setLearnBtn(true);
  out<KVListView>("specEditListView")->scrollToItem(row);
  startCtlrLearn(row);
}

// Can be called when nothing is being learned: awaited_ is 0 then and no message goes out.
// Clearing lastLearned_ lets the next round accept the same control again.
void KCRemoteSetupCtlr::cancelAnyCtlrLearn() {
  if (awaited_) askForNextEvent(awaited_, nullptr);
  if (const auto item = controlRow(learningRow_)) item->setLearnBtn(false);
  learningRow_ = -1;
  lastLearned_ = nullptr;
  out<KVButton>("autoLearnBtn")->setIntValue(0);
}

void KCRemoteSetupCtlr::handleCtlrLearn(StandardMessage& reply) {
  // The answer uses up the request, so it is marked as closed before the returns below; a later
  // cancel then sends nothing.
  awaited_ = 0;
  const auto row = controlRow(learningRow_);
  const auto* event = dynamic_cast<const Event*>(reply.getValue());
  const auto* request = dynamic_cast<const ArrayList*>(reply.getArg());
  // The answer brings its request back, and the key in it must be that of the row now learning; a
  // late answer for another control is dropped.
  if (!row || !event || !currSpec() || !request || intOf(request->get<Integer>(kLearnKey), -1) != row->key) return;
  // Set only by auto learning. A turned knob sends many events, and without this test the next row
  // would take the same knob again.
  if (lastLearned_ && lastLearned_->matches(*event)) return startCtlrLearn(learningRow_);  // the last one still moves

  EventMeta* meta = nullptr;
  if (const auto* osc = dynamic_cast<const OscEvent*>(event); osc && osc->getAddress())
    meta = OscEventMeta::newOscEventMeta(mm(), osc->getAddress()->view());
  if (const auto* midi = dynamic_cast<const MidiEvent*>(event))
    meta = MidiEventMeta::newMidiEventMeta(mm(), midi->getEventType(), midi->getCcNum(), -1);
  // An event that is neither MIDI nor OSC, or an OSC event without an address, has given no meta,
  // and the row keeps what it had.
  if (!meta) return cancelAnyCtlrLearn();
  setEventMeta(*row, meta);
  setCurrSpecModified();
  // A single learning is done here. Auto learning remembers what it got and moves on to the next
  // row.
  if (!out<KVButton>("autoLearnBtn")->intValue()) return cancelAnyCtlrLearn();
  lastLearned_ = meta;
  learnNext(learningRow_ + 1);
}

/*
 * Fills the preferences dialog from the stored settings, and writes them back and tells the engine
 * and the dispatcher when the user confirms. The constructor sets up the menus once; run() then
 * works on a fresh userPrefs_ each time, so a cancelled dialog leaves the stored values as they
 * were. Most options come from the tables kChoices and kSwitches, which tie a control to a field.
 * Audio devices need more care, because the menus may show a substitute for the stored device.
 * Installing and uninstalling take effect at once, whatever button ends the dialog.
 */
#include "oc_ctl/app/kc_prefs_ctlr.h"

#include <algorithm>

#include "model/dispatcher/audio_devices.h"
#include "model/engine/app_engine.h"
#include "model/media/files/k_audio_file.h"
#include "model/music/units.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "platform/ui/buttons.h"
#include "platform/ui/tab_view.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"

using namespace quarlo_model;

namespace {

constexpr const char* kSampleRateKey = "AudioSampleRate";
enum Tag {
  InputDevice = 0,
  OutputDevice = 1,
  BufferSize = 4,
  SchedulingDevice = 17,
  // Three components take 18 to 20 for installing and 21 to 23 for uninstalling. A fourth would
  // make 18 + 3 = 21 collide with the first uninstall tag.
  FirstInstall = 18,  // one for each component
  FirstDeinstall = 21
};
// These stand in the menus beside real device ids, so no device may have the id 0: "None" works
// because find() meets no device for it.
constexpr int kNoDevice = 0, kDefaultDevice = -1;

// A menu for each of these; `shown` stands for a stored value that the menu lacks.
struct Choice {
  // The second half of an item is both its tag in the menu and the value stored in the field. A
  // choice with fromNextStart set brings up the restart warning when the user changes it.
  const char* outlet;
  int32_t UserPrefs::*field;
  std::vector<std::pair<const char*, int>> items;
  int shown;
  const char* toolTip;
  bool fromNextStart = true;
};
// A choice's place in this table gives its tag, counted from kFirstChoice: the record depth, at
// index 1, has 101. viewChangedIntValue turns the tag back into the index, so both have to count
// alike.
const Choice kChoices[] = {
    {"controlRateMenuBtn",
     &UserPrefs::controlRate,
     {{"1/32", 32}, {"1/16", 16}, {"1/8", 8}, {"1/4", 4}},
     music::kDefaultControlRate,
     "Sets the sample rate for CV signals as a fraction of the audio sample rate."},
    {"recordDepthMenuBtn",
     &UserPrefs::audioRecordDepth,
     {{"16", 16}, {"24", 24}},
     16,
     "Sets the bit depth for all audio recordings.",
     false},
    {"recordFormatMenuBtn",
     &UserPrefs::audioRecordFormat,
     {{"AIFF", kAiffFile}, {"WAV", kWaveFile}},
     kAiffFile,
     "Sets the audio file format for all audio recordings",
     false},
    {"reflectLearnedCcMenuBtn",
     &UserPrefs::reflectLearnedCc,
     {{"Off", 0}, {"On", 1}},
     0,
     "When on, Kaleidorum will send MIDI CCs messages to connected controllers."},
    {"startupActionMenuBtn",
     &UserPrefs::startupAction,
     {{"Do Nothing", UserPrefs::kStartIdle},
      {"New Project", UserPrefs::kStartNewProject},
      {"Open Last Project", UserPrefs::kStartLastProject},
      {"Show Project Navigator", UserPrefs::kStartNavigator}},
     UserPrefs::kStartLastProject,
     "Sets what Kaleidorum will do right after it starts.",
     false},
    {"autoSaveMenuBtn",
     &UserPrefs::autoSaveMode,
     {{"Never", UserPrefs::kSaveNever},
      {"Always", UserPrefs::kSaveWhenDue},
      {"Not While Playing", UserPrefs::kSaveWhileStanding}},
     UserPrefs::kSaveNever,
     "Sets if and when Kaleidorum saves a copy of your project automatically.",
     false},
    {"logLevelMenuBtn", &UserPrefs::logLevel, {{"Off", 0}, {"Low", 1}, {"High", 2}}, 1, nullptr},
    {"caClockModeMenuBtn",
     &UserPrefs::caClockMode,
     {{"Audio Device", UserPrefs::kByAudioDevice}, {"CPU", UserPrefs::kByComputerTime}},
     UserPrefs::kByAudioDevice,
     "Set to CPU if you are having any problems getting Kaleidorum to work with your audio device."},
    {"keyboardLayoutMenuBtn",
     &UserPrefs::keyboardLayout,
     {{"QWERTY", 0}, {"AZERTY", 1}, {"QWERTZ", 2}},
     2,
     "Set to match your keyboard layout: US = QWERTY, FR = AZERTY, DE = QWERTZ",
     false},
    {"enableMidiSchedMenu", &UserPrefs::enableMidiScheduling, {{"Off", 0}, {"On", 1}}, 1, nullptr, false},
};
// Has to stay above all values of Tag, since lower tags are taken for devices, the buffer size and
// the install buttons.
constexpr int kFirstChoice = 100;  // tag

struct Switch {
  const char* outlet;
  int32_t UserPrefs::*field;
  const char* toolTip;
};
constexpr Switch kSwitches[] = {
    {"resetOnStopBtn", &UserPrefs::resetOnStop, "If on, the transport will reset to 0 each time it is stopped."},
    {"disableAutoRoutingBtn", &UserPrefs::autoRouting, "Disables auto-routing when adding new modules to a stack."},
    {"disableAudioUnitIoCheckingBtn", &UserPrefs::disableAudioUnitIoChecking, ""},
    {"checkForUpdatesBtn", &UserPrefs::checkForUpdates,
     "Allows Kaleidorum to consult Quarlo's web site for available updates. This version contacts no server."},
    {"autoSendCrashReportsBtn", &UserPrefs::autoSendCrashReports, "Automatically send crash reports to Quarlo."},
    {"moreResponsiveSyncBtn", &UserPrefs::syncResponsiveness, ""},
};

struct InstallRow {
  Installation::Component component;
  const char *install, *deinstall, *status;
};
constexpr InstallRow kInstallRows[] = {
    {Installation::kAu, "installAuBtn", "deinstallAuBtn", "installAuStatusLbl"},
    {Installation::kVst, "installVstBtn", "deinstallVstBtn", "installVstStatusLbl"},
    {Installation::kRwd, "installRwdBtn", "deinstallRwdBtn", "installRwdStatusLbl"},
};

// Stands in when the constructor gets no devices, so the loops over inputs and outputs simply find
// nothing.
const AudioDevices kNoAudioDevices({});

// Null when no device has the id, as for "None" or for a menu without a selection that matches.
const platform::AudioDeviceDesc* find(const std::vector<const platform::AudioDeviceDesc*>& devices, int id) {
  const auto found = std::ranges::find(devices, uint32_t(id), &platform::AudioDeviceDesc::id);
  return found == devices.end() ? nullptr : *found;
}

}  // namespace

KCPrefsCtlr::KCPrefsCtlr(KCMainCtlr& main, const AudioDevices* devices)
    : KCDialog("PrefsProto", "dialogPanel"),
      main_(main),
      rewireMode_(!devices),
      devices_(devices ? *devices : kNoAudioDevices),
      installation_(main.settings()) {
  endWith("saveAction", Ok);
  setupMenus();
  setupInstallBtns();
}

void KCPrefsCtlr::setupMenus() {
  const auto menuOf = [&](const char* outlet, int tag, const char* toolTip) {
    const auto menu = std::make_shared<KVMenu>(0, ui::Size{150, 16});
    const auto button = out<KVMenuButton>(outlet);
    button->setTag(tag);
    button->setDelegate(this);
    button->setKVMenu(menu);
    if (toolTip) button->setToolTip(toolTip);
    return menu;
  };
  const auto inputs = menuOf("audioInputMenuBtn", InputDevice,
                             "Select an audio input device.  If it is not the same as the audio output, it should be "
                             "configured to use the same audio sample rate and digital audio clock source used by the "
                             "audio output device.");
  inputs->addItemWithTitle("None", kNoDevice);
  for (const auto* device : devices_.inputs()) inputs->addItemWithTitle(device->name, int(device->id));
  const auto outputs = menuOf("audioOutputMenuBtn", OutputDevice, "Select and audio output device.");
  for (const auto* device : devices_.outputs()) outputs->addItemWithTitle(device->name, int(device->id));
  // The menu starts empty, because its sizes depend on the chosen devices; updateAudioDetailMenus
  // replaces it. As a panel it stays empty and disabled.
  menuOf("bufferSizeMenuBtn", BufferSize,
         "Sets the audio buffer size. Shorter sizes use more CPU but reduce I/O latency.");
  const auto schedulers = menuOf("schedAudioOutMenu", SchedulingDevice, nullptr);
  schedulers->addItemWithTitle("Default", kDefaultDevice);
  for (const auto* device : devices_.outputs()) schedulers->addItemWithTitle(device->name, int(device->id));
  // Hidden, but still filled and read like the others, so their stored values survive a save.
  for (const char* outlet : {"enableMidiSchedMenu", "schedAudioOutMenu"}) out<KVMenuButton>(outlet)->setHidden(true);
  for (const char* outlet : {"audioInputMenuBtn", "audioOutputMenuBtn", "bufferSizeMenuBtn"})
    out<KVMenuButton>(outlet)->setEnabled(!rewireMode_);
  int tag = kFirstChoice;
  for (const Choice& choice : kChoices) {
    const auto menu = menuOf(choice.outlet, tag++, choice.toolTip);
    for (const auto& [title, value] : choice.items) menu->addItemWithTitle(title, value);
  }
  for (const Switch& option : kSwitches) out<ui::CheckBox>(option.outlet)->setToolTip(option.toolTip);
  const auto offset = out<KVNumberBox>("midiAudioSampleOffsetNumBox");
  offset->setMode(KVView::Whole);
  offset->setMinValue(0);
  offset->setMaxValue(2048);
}

void KCPrefsCtlr::run() {
  userPrefs_ = UserPrefs::newPrefs(main_.mm());
  userPrefs_->readPrefs(main_.settings());
  updateSelfFromUserPrefs();
  // Cleared after the controls have been filled, so that only what happens while the panel is open
  // counts as the user's choice.
  needToShowRestartWarning_ = inputWasChosen_ = outputWasChosen_ = bufferSizeWasChosen_ = false;
  out<ui::TabView>("prefsTabView")->selectPage(0);
  // Any other answer leaves without writing; userPrefs_ is read anew at the next run.
  if (runPanel() != Ok) return;
  updateUserPrefsFromSelf();
  if (needToShowRestartWarning_)
    main_.showInfoMessage("Changes to Audio preferences will not take effect until Kaleidorum is restarted!",
                          "Restart Required");
}

void KCPrefsCtlr::updateSelfFromUserPrefs() {
  if (!rewireMode_) {
    out<KVMenuButton>("audioInputMenuBtn")->selectItemWithTag(int(devices_.getAudioInputDeviceId()));
    // The devices in use are selected, which need not be those stored by name. The sizes are
    // worked out afterwards, as they depend on both selections.
    out<KVMenuButton>("audioOutputMenuBtn")->selectItemWithTag(int(devices_.getAudioOutputDeviceId()));
    updateAudioDetailMenus();
  }
  for (const Choice& choice : kChoices) {
    const auto button = out<KVMenuButton>(choice.outlet);
    // A stored value that the menu lacks is shown as the fallback, and confirming the dialog then
    // stores that fallback.
    if (!button->selectItemWithTag(userPrefs_->*choice.field)) button->selectItemWithTag(choice.shown);
  }
  for (const Switch& option : kSwitches) out<ui::CheckBox>(option.outlet)->setOn(userPrefs_->*option.field != 0);
  // The opposite of "more responsive" and kept in the same field, so it is only shown here and not
  // read back.
  out<ui::CheckBox>("moreStableSyncBtn")->setOn(!userPrefs_->syncResponsiveness);
  out<KVMenuButton>("schedAudioOutMenu")->selectItemWithTag(userPrefs_->schedulingDeviceId);
  out<KVNumberBox>("midiAudioSampleOffsetNumBox")->setIntValue(userPrefs_->midiAudioSampleOffset);
  updateInstallBtns();
}

// Offers the device's two limits and the powers of two between them: 64 to 300 frames gives 64,
// 128, 256 and 300. The set sorts them and drops duplicates, so a device with one fixed size
// yields just that one; no device yields none.
std::set<unsigned> KCPrefsCtlr::getBufferSizesForDevice(const platform::AudioDeviceDesc* device) {
  std::set<unsigned> sizes;
  if (!device) return sizes;
  sizes.insert(device->minFrames);
  for (unsigned size = 1; size < device->maxFrames; size *= 2)
    if (size >= device->minFrames) sizes.insert(size);
  sizes.insert(device->maxFrames);
  return sizes;
}

// What both devices can do.
void KCPrefsCtlr::updateAudioDetailMenus() {
  constexpr unsigned kLeast = 32, kMost = 1024, kUsual = 512;
  const auto* output = find(devices_.outputs(), out<KVMenuButton>("audioOutputMenuBtn")->selectedItemTag());
  // Without an output there is nothing to compute from, and the menu keeps the sizes it had.
  if (!output) return main_.warn("KCPrefsCtlr updateAudioDetailMenus, no AudioDeviceInfo for Output!\n");
  const auto* input = find(devices_.inputs(), out<KVMenuButton>("audioInputMenuBtn")->selectedItemTag());
  const auto inputSizes = getBufferSizesForDevice(input);
  const auto menu = std::make_shared<KVMenu>(0, ui::Size{80, 16});
  // An output with 64 to 2048 frames and an input with 128 to 512 leave 128, 256 and 512. With
  // "None" as input, the output alone decides, within 32 to 1024.
  for (const unsigned size : getBufferSizesForDevice(output))
    if (size >= kLeast && size <= kMost && (!input || inputSizes.contains(size)))
      menu->addItemWithTitle(std::to_string(size), int(size));
  // If the devices share no size in that range, 512 is offered alone, so the menu is never empty
  // for the selection below.
  if (!menu->numItems()) menu->addItemWithTitle(std::to_string(kUsual), kUsual);
  const auto button = out<KVMenuButton>("bufferSizeMenuBtn");
  button->setKVMenu(menu);
  // Prefers the stored size, then 512, then the last entry, which is the largest because the sizes
  // came sorted.
  if (!button->selectItemWithTag(userPrefs_->audioBufferSize) && !button->selectItemWithTag(kUsual))
    button->selectItemWithTag(menu->tagAtIndex(menu->numItems() - 1));
}

void KCPrefsCtlr::viewChangedIntValue(int tag, int value) {
  for (const InstallRow& row : kInstallRows) {
    const bool install = tag == FirstInstall + int(row.component);
    // A momentary button reports its release as 0 as well; only the press may start the work, or
    // it would run twice.
    if (install || tag == FirstDeinstall + int(row.component))
      return value ? changeInstallation(row.component, install) : void();
  }
  if (tag == SchedulingDevice) {  // only a choice counts: the stored device may not be here today
    userPrefs_->schedulingDeviceId = value;
    return;
  }
  // The flags only gather: choosing another device and then going back still counts as a choice.
  inputWasChosen_ |= tag == InputDevice;
  outputWasChosen_ |= tag == OutputDevice;
  bufferSizeWasChosen_ |= tag == BufferSize;
  if (tag == InputDevice || tag == OutputDevice) updateAudioDetailMenus();
  // Tags below kFirstChoice that get this far are audio settings and need a restart; the test also
  // keeps them from indexing the table. Tag 100, the control rate, sets the warning, while 101,
  // the record depth, does not.
  needToShowRestartWarning_ |= tag < kFirstChoice || kChoices[tag - kFirstChoice].fromNextStart;
}

void KCPrefsCtlr::storeAudioChoices() {
  const auto nameOf = [this](const platform::AudioDeviceDesc* device) {
    // No device becomes an empty name, which is how "None" is stored for the input.
    return String::newFromCString(main_.mm(), device ? device->name : "");
  };
  const auto chosen = [this](const char* outlet) { return out<KVMenuButton>(outlet)->selectedItemTag(); };
  // What the menus show may only stand in for a device that is unplugged: it is stored when the user has chosen it.
  if (inputWasChosen_) userPrefs_->audioInputDevice = nameOf(find(devices_.inputs(), chosen("audioInputMenuBtn")));
  const auto* output = find(devices_.outputs(), chosen("audioOutputMenuBtn"));
  if (output && outputWasChosen_) userPrefs_->audioOutputDevice = nameOf(output);
  // Read after the new output name may have been put in, so it names the device the user wants
  // from now on.
  const std::string wanted = textOf(userPrefs_->audioOutputDevice);
  // A sound server's one size is no wish of the user's for the next card.
  const bool sizesAreTheDevices =
      output && (wanted.empty() || wanted == output->name) && output->minFrames < output->maxFrames;
  // With "Card A" stored but unplugged and "Card B" shown, the size on display belongs to B and is
  // not stored, unless the user picked it. The same holds for a device whose smallest and largest
  // size are equal.
  if (sizesAreTheDevices || bufferSizeWasChosen_) userPrefs_->audioBufferSize = chosen("bufferSizeMenuBtn");
}

void KCPrefsCtlr::updateUserPrefsFromSelf() {
  // Skipped as a panel: its audio menus were never filled, and their selections would overwrite
  // the user's devices.
  if (!rewireMode_) storeAudioChoices();
  for (const Choice& choice : kChoices) userPrefs_->*choice.field = out<KVMenuButton>(choice.outlet)->selectedItemTag();
  for (const Switch& option : kSwitches) userPrefs_->*option.field = out<ui::CheckBox>(option.outlet)->on();
  userPrefs_->midiAudioSampleOffset = out<KVNumberBox>("midiAudioSampleOffsetNumBox")->intValue();
  // Asked before writePrefs, which may add the key itself; afterwards it could not be told whether
  // the user's settings had it.
  const bool hadRate = main_.settings().number(kSampleRateKey).has_value();
  userPrefs_->writePrefs(main_.settings());
  if (!hadRate) main_.settings().remove(kSampleRateKey);  // nothing here sets it: the card keeps its own
  // Sent once the settings are written, so a receiver that reads them finds the new values. Each
  // domain gets its own clone, as userPrefs_ stays with this dialog.
  for (const entityId domain : {main_.engineEid(), main_.dispatcherEid()})
    main_.sendEvent(kPrefsUpdated, nullptr, userPrefs_->clone(), domain);
}

// The plug-ins and the device -----------------------------------------------------------------------------------------

void KCPrefsCtlr::setupInstallBtns() {
  const auto setupButton = [this](const char* outlet, int tag, const char* label) {
    const auto button = out<KVButton>(outlet);
    button->setTag(tag);
    button->setLabel(label);
    // Momentary, because the button starts an action and holds no state; the label beside it tells
    // the state.
    button->setMode(KVButton::Momentary);
    button->setDelegate(this);
  };
  for (const InstallRow& row : kInstallRows) {
    setupButton(row.install, FirstInstall + int(row.component), "Install");
    setupButton(row.deinstall, FirstDeinstall + int(row.component), "Uninstall");
    out<KVLabel>(row.status)->setJustification(KVLabel::Left);
  }
}

void KCPrefsCtlr::updateInstallBtns() {
  for (const InstallRow& row : kInstallRows) {
    // A library from another build counts as not installed, so the button offers to install over
    // it.
    const bool installed = installation_.isInstalled(row.component);
    // Both buttons go back to 0 before one of them is hidden, so neither comes back looking
    // pressed. That change is harmless in viewChangedIntValue, which ignores 0.
    for (const char* outlet : {row.install, row.deinstall}) out<KVButton>(outlet)->setIntValue(0);
    out<KVButton>(row.install)->setHidden(installed);
    out<KVButton>(row.deinstall)->setHidden(!installed);
    out<KVLabel>(row.status)->setStringValue(installed ? "INSTALLED" : "NOT INSTALLED");
  }
}

void KCPrefsCtlr::changeInstallation(Installation::Component component, bool install) {
  const std::string trouble = install ? installation_.install(component) : installation_.deinstall(component);
  // The state is asked again even after a failure, and before the message, so the buttons behind
  // it already show what is really there.
  updateInstallBtns();
  if (!trouble.empty()) main_.showInfoMessage(trouble, "Installation");
}

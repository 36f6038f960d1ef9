/*
 * Fills a settings dialog from a stack and from the plugin's preferences, and writes both back on
 * OK. run loads the controls before showing them, and okAction reads them before the panel ends.
 * The scheduling part runs only where the build has it, and its values go two ways: into the
 * preferences for later, and to the engine and dispatcher as properties for now.
 */
#include "plugins/ui/kc_sequencer_au_prefs_ctlr.h"

#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/engine_ids.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "plugins/ui/kc_plugin_ctlr.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"
#include "views/kv_view_manager.h"

using namespace quarlo_event;

namespace {
// All four reach viewChangedIntValue, but only the two adjustments are acted on there; the switch
// and the device wait for OK.
enum SchedulingTag { EnableTag = 1, DeviceTag, AutoAdjustTag, FineAdjustTag };
constexpr const char *kEnableKey = "EnableMidiScheduling", *kDeviceKey = "SchedulingDeviceId",
                     *kAutoAdjustKey = "SchedulingAutoAdjust", *kFineAdjustKey = "SchedulingFineAdjust";
constexpr int kDefaultDevice = -1, kMostFineAdjust = 1024;  // samples
}  // namespace

KCSequencerAuPrefsCtlr::KCSequencerAuPrefsCtlr(KCPluginCtlr& plugin)
    : KCPresetSettingsDialog("SequencerAuPrefsProto", "panel"),
      plugin_(plugin),
      schedules_(plugin.build().hasSchedulingOffset) {
  file_.onAction("okAction", [this] { okAction(); });
  // Only the tab is hidden. Its controls are still set up below, because they carry the
  // preferences from updateUiFromPrefs to OK.
  out<ui::View>("midiSchedulingTabItem")->setHidden(true);
  const auto onOff = KVViewManager::instance().getMenu("onOff");
  setupMenu("enableMidiSchedMenu", EnableTag, onOff);
  setupMenu("schedAudioOutMenu", DeviceTag, plugin.audioOutputMenu());
  setupMenu("autoAdjustMenu", AutoAdjustTag, onOff);
  const auto fine = out<KVNumberBox>("schedFineAdjustNumBox");
  fine->setTag(FineAdjustTag);
  fine->setDelegate(this);
  fine->setMode(KVView::Whole);
  fine->setMinValue(-kMostFineAdjust);
  fine->setMaxValue(kMostFineAdjust);
}

void KCSequencerAuPrefsCtlr::run(const ui::Ref<KCGroupCtlr>& stack) {
  // Held weakly, so an open dialog doesn't keep a removed stack alive.
  stack_ = stack;
  showPresetSettings(stack->stackSettings());
  if (schedules_) updateUiFromPrefs();
  show();
}

void KCSequencerAuPrefsCtlr::okAction() {
  out<KVNumberBox>("_midiAssnNumBox")->makeNextValueActive();
  updateSettingsFromUi();
  if (schedules_) updatePrefsAndPropertiesFromUi();
  endPanel(Ok);
}

// Name and colour may have been changed elsewhere meanwhile.
void KCSequencerAuPrefsCtlr::updateSettingsFromUi() {
  const auto stack = stack_.lock();
  // The stack may have gone while the dialog was open, and then its settings have nowhere to go.
  if (!stack) return;
  // Starts from the stack's settings as they are now, and readPresetSettings then puts the
  // dialog's values over them. Starting from those read in run would undo changes made since.
  StackEdit settings = stack->stackSettings();
  readPresetSettings(settings);
  stack->updateStackSettings(settings);
}

// Unasked, nothing plays early: nobody could see why.
void KCSequencerAuPrefsCtlr::updateUiFromPrefs() {
  const platform::Settings& prefs = plugin_.settings();
  // The flag turns into the tag 0 or 1 of the on/off menu, and a missing preference selects 0.
  out<KVMenuButton>("enableMidiSchedMenu")->selectItemWithTag(prefs.flag(kEnableKey).value_or(false));
  out<KVMenuButton>("schedAudioOutMenu")
      ->selectItemWithTag(quarlo_primitive::clampToInt(prefs.number(kDeviceKey).value_or(kDefaultDevice)));
  out<KVMenuButton>("autoAdjustMenu")->selectItemWithTag(prefs.flag(kAutoAdjustKey).value_or(false));
  out<KVNumberBox>("schedFineAdjustNumBox")
      ->setIntValue(quarlo_primitive::clampToInt(prefs.number(kFineAdjustKey).value_or(0)));
}

void KCSequencerAuPrefsCtlr::updatePrefsAndPropertiesFromUi() {
  const auto chosen = [this](const char* outlet) { return out<KVMenuButton>(outlet)->selectedItemTag(); };
  const int enable = chosen("enableMidiSchedMenu"), device = chosen("schedAudioOutMenu"),
            autoAdjust = chosen("autoAdjustMenu"), fineAdjust = out<KVNumberBox>("schedFineAdjustNumBox")->intValue();
  // The preferences take the two switches as true or false, while the properties below take the
  // menu tags as numbers.
  plugin_.settings().set({{kEnableKey, enable == 1},
                          {kDeviceKey, device},
                          {kAutoAdjustKey, autoAdjust == 1},
                          {kFineAdjustKey, fineAdjust}});
  // The device belongs to the engine, the other three to the dispatcher, so the entity ids are not
  // interchangeable.
  plugin_.setIntProperty(kSchedulerDevice, device, plugin_.engineEid());
  plugin_.setIntProperty(kEngineMidiScheduling, enable, plugin_.dispatcherEid());
  plugin_.setIntProperty(kSchedulerAutoAdjust, autoAdjust, plugin_.dispatcherEid());
  plugin_.setIntProperty(kSchedulerFineAdjust, fineAdjust, plugin_.dispatcherEid());
}

void KCSequencerAuPrefsCtlr::viewChangedIntValue(int tag, int value) {
  // Both adjustments are passed on at once, so their effect can be heard while the dialog is open.
  // The preferences change only on OK. The base class gets every tag, these included.
  if (schedules_ && (tag == AutoAdjustTag || tag == FineAdjustTag))
    plugin_.setIntProperty(tag == AutoAdjustTag ? kSchedulerAutoAdjust : kSchedulerFineAdjust, value,
                           plugin_.dispatcherEid());
  KCPresetSettingsDialog::viewChangedIntValue(tag, value);
}

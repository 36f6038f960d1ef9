/*
 * Keeps the editor of the live sampler in step with its module. createBindings sets up the
 * controls and lists, subscribes to the notices, and covers the body until a major mode is known.
 * Notices come in through propertyChanged and go to one buffer's panel, to a case here, or on to
 * the base class. What the user does arrives by tag and leads to a button's action, the main menu
 * or the base class. A change of major mode sends its settings to the module and then sets up the
 * panels, which are all found through zones_ and buffers_.
 */
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"

#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/param_change.h"
#include "model/runtime/primitive/param_value_array.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/sampler_dialogs.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "platform/ui/app.h"
#include "platform/ui/indicators.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_view_manager.h"

using namespace quarlo_model;
using namespace quarlo_event;
using quarlo_module::SamplerIds;

namespace {

// Each of these has a case in samplerPropertyChanged. An id added here without one would go to the
// base class.
constexpr unsigned kEditorNotices[] = {
    kPropModSources,
    kPropModDestinations,
    SamplerIds::kPropMajorMode,
    SamplerIds::kPropNumBuffers,
    SamplerIds::kPropZoneTypes,
    SamplerIds::kPropZoneAdded,
    SamplerIds::kPropZoneRemoved,
    SamplerIds::kPropBufferAdded,
    SamplerIds::kPropBufferRemoved,
    SamplerIds::kPropZoneName,
    SamplerIds::kPropBufferName,
    SamplerIds::kPropBufferColor,
    SamplerIds::kPropCurrBufferChanged,
    SamplerIds::kPropCurrZoneChanged,
    SamplerIds::kPropZoneEnableFlags,
};

// Each goes to the panel of the buffer that it names.
constexpr unsigned kBufferNotices[] = {
    SamplerIds::kPropWaveformChanged,   SamplerIds::kPropPlaybackPositions, SamplerIds::kPropBufferLabel,
    SamplerIds::kPropBufferLengthLabel, SamplerIds::kPropMultiplyCount,     SamplerIds::kPropMultiplyEnded,
    SamplerIds::kPropRecEnabled,        SamplerIds::kPropOverdubEnabled,    SamplerIds::kPropCanUndo,
    SamplerIds::kPropCanRedo,           SamplerIds::kPropUndoCounts,        SamplerIds::kPropBufferEnableFlags,
    SamplerIds::kPropSlicesChanged,     SamplerIds::kPropMidiClipPath,      SamplerIds::kPropSliceTempo,
    SamplerIds::kPropCleared,           SamplerIds::kPropBufferReplaced,
};

}  // namespace

KCMultiSamplerCtlr::KCMultiSamplerCtlr(std::string moduleName, std::string title, std::string refString,
                                       entityId module, std::string nibFile, KCStackCtlr* parent)
    : KCModuleCtlr(std::move(moduleName), std::move(title), std::move(refString), module, std::move(nibFile), parent) {}

// Listening stops first, so that no notice reaches a panel that is being closed. The panels are
// shared references and may live on elsewhere, so they are told to close and not just let go.
KCMultiSamplerCtlr::~KCMultiSamplerCtlr() {
  stopListening();
  for (const auto& zone : zones_) zone->close();
  for (const auto& buffer : buffers_) buffer->close();
}

void KCMultiSamplerCtlr::createBindings() {
  static constexpr Control kControls[] = {
      toggle("muteBtn", kMainMute, "Mute").body(),
      slider("volumeSlider", kMasterVolume, 0, 110).withBox("volumeNumBox", 0).body(),
      meter("levelMeter", kOutputLevels, -80, 6).channels(2).body(),
      label("mainOutLbl1", "Main", Just::Centre),
      label("mainOutLbl2", "Out", Just::Centre),
      label("ram2Lbl", "0 / "),
      label("ram3Lbl", "250", Just::Centre),
  };
  // The tag, and not the outlet, is what viewChangedIndexIntValueModFlags and buttonPressed go by.
  static constexpr std::pair<Control, int> kActions[] = {
      {push("addBufferBtn", {}, "+"), AddBufferTag},
      {push("deleteBufferBtn", {}, "-"), DeleteBufferTag},
      {push("addZoneBtn", {}, "+"), AddZoneTag},
      {push("deleteZoneBtn", {}, "-"), DeleteZoneTag},
      {push("expandAllZonesBtn", {}, ">>").tip("Open all zones"), ExpandZonesTag},
      {push("collapseAllZonesBtn", {}, "<<").tip("Close all zones"), CollapseZonesTag},
      {block("globalPrefsMenuBtn"), MainMenuTag},
  };
  // A nib need not have all of these outlets; a control without one is passed over, here and in
  // setupAction.
  for (const Control& control : kControls)
    if (has(control.outlet)) setup(control);
  for (const auto& [control, tag] : kActions) setupAction(control, tag);
  // The lists must stand before the subscriptions below, since notices add panels to them.
  setupLists();
  if (!isSampleKit()) setupGlobalsAndKeymap();

  for (const unsigned id : kEditorNotices) subscribeToPropertyChange(id);
  for (const unsigned id : kBufferNotices) subscribeToPropertyChange(id);
  // These are asked for outright. The hue is in neither table of notices, so this is the only time
  // that its value is requested here.
  for (const unsigned id : std::initializer_list<unsigned>{kPropNextBufferHue, kPropModSources, kPropModDestinations})
    getProperty(id);
  // Memory belongs to the engine and not to the module, hence the other id. The total is asked for
  // first, because the used amount is worked out from it.
  if (has("ram2Lbl")) {
    subscribeToPropertyChange(kEngineAvailableSampleMemMB, mainCtlr()->engineEid());
    getProperty(kEngineTotalSampleMemMB, mainCtlr()->engineEid());
    getProperty(kEngineAvailableSampleMemMB, mainCtlr()->engineEid());
  }

  // Until the module has told its mode
  const auto cover = load("MSampModestyPanelProto").out<KVBox>("modestyPanelView");
  // The cover keeps to the size of the body while it waits. setupMajorModeUI takes it off and
  // stops the progress bar.
  cover->setFrame(bodyView()->bounds());
  cover->setResizeMask(ui::FlexWidth | ui::FlexHeight);
  bodyView()->addSubview(cover);
  out<ui::ProgressBar>("progressIndicator").setRunning(true);
}

void KCMultiSamplerCtlr::setupAction(const Control& control, int tag) {
  if (!has(control.outlet)) return;
  setup(control.body());
  out<KVView>(control.outlet).setTag(tag);
}

// For what must not happen inside the report of a control, or between two notices that belong together.
void KCMultiSamplerCtlr::later(void (KCMultiSamplerCtlr::*work)()) {
  // The work holds the editor only weakly: if it is gone by then, nothing runs. While the work
  // runs, the locked pointer keeps it alive.
  ui::App::later([who = std::weak_ptr(ref<KCMultiSamplerCtlr>()), work] {
    if (const auto self = who.lock()) (*self.*work)();
  });
}

// Its steps name zones and buffers by their numbers.
void KCMultiSamplerCtlr::flushUndoStack() {
  if (KCRackCtlr* rack = parentRackCtlr()) rack->flushUndoStack();
}

// With 12 zones and 4 buffers, a parameter of zones has 12 values and one of buffers has 4. The
// rest are counted by the base class.
int KCMultiSamplerCtlr::getNumIndexedValuesForParamId(int id) const {
  if (isZoneParam(unsigned(id))) return numZones();
  return isBufferParam(unsigned(id)) ? numBuffers() : KCModuleCtlr::getNumIndexedValuesForParamId(id);
}

int KCMultiSamplerCtlr::numIndexedItemsToDisplayForParamMeta(const ParamMeta& meta) const {
  return getNumIndexedValuesForParamId(int(meta.paramId));
}

KCItemDetailCtlr& KCMultiSamplerCtlr::itemDetailCtlr() {
  // Made at the first call and kept, so later callers get the same one.
  if (!itemDetailCtlr_) itemDetailCtlr_ = std::make_unique<KCItemDetailCtlr>();
  return *itemDetailCtlr_;
}

// The user ------------------------------------------------------------------------------------------------------------

void KCMultiSamplerCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  const auto self = shared_from_this();  // the module may be deleted while a dialog is open
  // This test must come before the next: the menu's tag, -115, is also below AddZoneTag and would
  // be taken for a button.
  if (tag == MainMenuTag) return mainMenuChosen(value);
  // All tags of actions are -104 or lower. A button acts on value 1; its other reports end here
  // and don't reach the base class.
  if (tag <= AddZoneTag) return value == 1 ? buttonPressed(tag) : void();
  KCModuleCtlr::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
  // After a new choice of type, the parameter menu is treated as if its item 0 had been chosen.
  // The base class has handled the type by then.
  if (tag > 0 && tag == tagOf("globalParamTypesMBtn")) viewChangedIntValue(tagOf("globalParamsMBtn"), 0);
}

// Deletions go by the current zone or buffer. Tags without a case do nothing here.
void KCMultiSamplerCtlr::buttonPressed(int tag) {
  switch (tag) {
    case AddBufferTag:
      return addNewBuffer();
    case DeleteBufferTag:
      return void(deleteBufferAtIndex(currBufferIndex_));
    case AddZoneTag:
      return addNewZone();
    case DeleteZoneTag:
      return deleteZoneAtIndex(currZoneIndex_);
    case ExpandZonesTag:
    case CollapseZonesTag:
      // One loop serves both buttons: the comparison is true for opening and false for closing.
      for (const auto& zone : zones_) zone->setSampleChVisible(tag == ExpandZonesTag);
      return;
    case NextZoneTag:
      return out<KVKeymap>("keymap").nextKeymapZone();
    case PrevZoneTag:
      return out<KVKeymap>("keymap").prevKeymapZone();
  }
}

// The module moves other bounds out of the way of one, and its step of undo has them too. They come first in it: taken
// back last, they find room again.
void KCMultiSamplerCtlr::registerUndoableCommand(const UndoableEdit& edit, const std::string& description) {
  // Read a pair as: a change of the first may move the second. kSampleStart and kLoopEnd each come
  // first in two pairs, so one edit can put two commands ahead of its own.
  static constexpr std::pair<unsigned, unsigned> kPushes[] = {{kSampleStart, kLoopEnd}, {kSampleStart, kLoopLength},
                                                              {kLoopStart, kLoopEnd},   {kLoopEnd, kSampleStart},
                                                              {kLoopEnd, kLoopStart},   {kBoundsMode, kLoopStart}};
  const auto* change = dynamic_cast<const ParamChangeCommand*>(edit.command.get());
  for (const auto& [bound, pushed] : kPushes) {
    // An edit that is no change of a parameter matches nothing and is registered alone.
    if (!change || change->paramId != bound) continue;
    const unsigned zone = change->index;
    if (pushed == kLoopLength && knownValue(kBoundsMode, int(zone)).asInt() == kFreeBounds) continue;  // it stays
    // This has to be the value from before the push, so it is read before the module's report of
    // the new one gets here.
    const ParamValue before = knownValue(pushed, int(zone));
    // The new and the previous value are the same, so the command changes nothing by itself.
    // Undone, it restores the bound: if a sample start moved to 0.9 pushed the loop end on from
    // 0.8, the loop end returns to 0.8.
    auto* kept = ParamChangeCommand::newSetParamCmd(mm(), eid(), modelEid(), pushed, zone, before, 0);
    kept->setPrevValue(before);
    KCModuleCtlr::registerUndoableCommand({kept}, description);
  }
  KCModuleCtlr::registerUndoableCommand(edit, description);
}

// Major modes ---------------------------------------------------------------------------------------------------------

void KCMultiSamplerCtlr::mainMenuChosen(int item) {
  constexpr int kPreferences = 0;
  // Item 0 is the preferences; any other item number is used as the mode itself, so the menu and
  // the enum must agree.
  if (item != kPreferences) return tryChangeMajorModeTo(MajorMode(item));
  if (!globalPrefsCtlr_) globalPrefsCtlr_ = std::make_unique<KCMSampGlobalPrefsCtlr>(mainCtlr()->settings());
  globalPrefsCtlr_->runModal();
}

// A mode with an entry demands one type of zone and sets up the buffers; a mode without one gets
// the warning about Custom Mode. Nothing is changed before the user has confirmed.
void KCMultiSamplerCtlr::tryChangeMajorModeTo(MajorMode mode) {
  const MajorModeRow& row = majorModeRow(mode);
  std::string warning =
      "Warning: Switching to Custom Mode will enable all sampling features and sub-modes, be prepared!";
  if (row.entry) {
    // One zone of another type is enough to refuse. With no zones at all the test passes.
    if (!std::ranges::all_of(zones_, [&](const auto& zone) { return zone->zoneType() == row.entry->zoneType; }))
      return mainCtlr()->showInfoMessage(std::string("Error: You cannot switch to ") + row.description +
                                             " unless all the Zones are set to be " + row.entry->zoneTypeName +
                                             " Zones",
                                         "Error: Major Mode Switch");
    warning = std::string("Warning: Switching from ") + majorModeRow(majorMode_).description + " to " +
              row.description +
              " will disable some features that are currently available.  See the manual for a complete list.  Do not "
              "make this change unless you are certain that it is what you want.";
  }
  if (mainCtlr()->showConfirmMessage(warning, "Warning: Major Mode Switch") != Confirmation::Ok) return;
  changeMajorModeTo(mode);
  // The screen changes at once. A notice of kPropMajorMode leads to the same method, so it has to
  // bear being run again with the same mode.
  setupMajorModeUI(mode);
}

// The mode and the edited mark are set in any case. The settings of the buffers follow only for a
// mode with an entry, as the loop tests it too.
void KCMultiSamplerCtlr::changeMajorModeTo(MajorMode mode) {
  setIntProperty(kPropMajorMode, mode);
  setDocEdited(true);
  const auto& entry = majorModeRow(mode).entry;
  for (unsigned buffer = 0; entry && buffer < buffers_.size(); ++buffer) {
    setParam(int(entry->recEnable), kRecEnable, buffer);
    setParam(int(entry->looperMode), kLooperMode, buffer);
    // Looping needs memory to multiply in. Switching it on goes through the buffer's panel,
    // switching it off just sets the parameter to 0.
    entry->looperMode ? buffers_[buffer]->allocMultiplyBuffer() : setParam(0, kAllocMultBuffer, buffer);
    setParam(int(entry->showSlicePanel), kShowSlicePanel, buffer);
    if (entry->resetZoom) focusBufferZoom({}, int(buffer));
  }
  if (entry) flushUndoStack();  // a step could switch a looper on that has no memory to multiply
}

void KCMultiSamplerCtlr::setupMajorModeUI(MajorMode mode) {
  // The mode is stored before the panels are called, because setupForMajorMode is not told which
  // one it is.
  majorMode_ = mode;
  for (const auto& buffer : buffers_) buffer->setupForMajorMode();
  out<ui::ProgressBar>("progressIndicator").setRunning(false);
  out<KVBox>("modestyPanelView").removeFromSuperview();
  // Without the menu button, the picture and the zone buttons below are left alone as well.
  if (!has("globalPrefsMenuBtn")) return;
  auto& skin = KVViewManager::instance();
  out<ui::ImageView>("majorModeImage").setImage(skin.getImage(majorModeRow(mode).picture));
  out<ui::ImageView>("majorModeImage").setToolTip(majorModeRow(mode).description);
  out<KVMenuButton>("globalPrefsMenuBtn")
      .setKVMenu(skin.getMenu(mode == kCustomMajorMode ? "MSampMainB" : "MSampMainA"));
  for (const char* outlet : {"addZoneBtn", "deleteZoneBtn"}) out<KVButton>(outlet).setHidden(mode == kSlicerMajorMode);
}

// The module ----------------------------------------------------------------------------------------------------------

void KCMultiSamplerCtlr::propertyChanged(PropertyChangedMessage& change) {
  // The base class sees only what the sampler has not taken.
  if (!samplerPropertyChanged(change)) KCModuleCtlr::propertyChanged(change);
}

bool KCMultiSamplerCtlr::samplerPropertyChanged(const PropertyChangedMessage& change) {
  const Object* value = change.value;
  // The index comes from the argument, with the message's own index to fall back on.
  const int index = intOf(change.arg, change.getIndex()), number = intOf(value);
  if (!value) return false;
  // A notice for a buffer that has no panel still counts as handled, so it is dropped and not
  // passed to the base class.
  if (std::ranges::count(kBufferNotices, change.propertyId)) {
    if (KCBufferCtlr* buffer = ctlrForBufferNum(index)) buffer->bufferPropertyChanged(change.propertyId, value);
    return true;
  }
  switch (change.propertyId) {
    case kPropMajorMode:
      setupMajorModeUI(MajorMode(number));
      break;
    case kPropModSources:
      buildModMenu(*modSrcMenu_, value, titleForModSrcId);
      break;
    case kPropModDestinations:
      buildModMenu(*modDestMenu_, value, titleForModDestId);
      break;
    case kEngineTotalSampleMemMB:
    case kEngineAvailableSampleMemMB:
      showSampleMemory(change.propertyId, floatOf(value));
      break;
    case kPropNumBuffers:
      // This notice gives a count, the next one a place: buffer 3 added means that 4 panels are
      // needed.
      addBufferCtlrsUpTo(number);
      break;
    case kPropBufferAdded:
      addBufferCtlrsUpTo(number + 1);
      break;
    case kPropZoneTypes:
      // The array has one type for each zone, so its size is also the number of zones.
      if (const auto* types = dynamic_cast<const ParamValueArray*>(value))
        addZoneCtlrsUpTo(int(types->size()), [types](int zone) { return ZoneType(types->get(size_t(zone)).asInt()); });
      break;
    case kPropZoneAdded:
      // If the argument gives no type, the new zone is a slice zone.
      addZoneCtlrsUpTo(number + 1, [&](int) { return ZoneType(intOf(change.arg, kSliceZone)); });
      break;
    case kPropBufferRemoved:
      updateUIForDeletedBuffer(number);
      break;
    case kPropZoneRemoved:
      updateUIForDeletedZone(number);
      break;
    case kPropCurrBufferChanged:
      // Inside follow() the choice counts as the module's own and is not sent back to it.
      follow([&] { setCurrentBuffer(number, true); });
      break;
    case kPropCurrZoneChanged:
      // The module keeps its buffer, and the row that is lit must be the one that a pedal records into.
      follow([&] { setCurrentZone(number, false, true); });
      break;
    case kPropZoneName:
      setNameForZone(textOf(value), index);
      break;
    case kPropBufferName:
      setNameForBuffer(textOf(value), index);
      break;
    case kPropBufferColor:
      bufferColorReported(index, value);
      break;
    case kPropNextBufferHue:
      nextBufferColorHue_ = floatOf(value);
      break;
    case kPropZoneEnableFlags:
      if (KCZoneCtlr* zone = ctlrForZoneNum(index)) zone->setButtonEnableFlags(unsigned(number));
      break;
    default:
      return false;
  }
  return true;
}

// The module reports what is free, but the label shows what is used: with 250 in all and 180 free
// it reads "70 of", beside "250". The total is stored as it is shown, for this subtraction.
void KCMultiSamplerCtlr::showSampleMemory(unsigned propertyId, float megabytes) {
  const auto wholeOf = [](float value) { return std::to_string(quarlo_primitive::clampToInt(value)); };
  if (propertyId == kEngineTotalSampleMemMB)
    out<KVLabel>("ram3Lbl").setStringValue(wholeOf(totalRamMB_ = megabytes));
  else
    out<KVLabel>("ram2Lbl").setStringValue(wholeOf(totalRamMB_ - megabytes) + " of");
}

// The menu is emptied and refilled, never replaced, because others hold references to it. Each
// item carries the module's id as its number, and the zones then show their menus anew.
void KCMultiSamplerCtlr::buildModMenu(KVMenu& menu, const Object* value, std::string (*titleFor)(int)) {
  const auto* ids = dynamic_cast<const ParamValueArray*>(value);
  if (!ids) return;
  menu.removeAllItems();
  for (const ParamValue id : *ids) menu.addItemWithTitle(titleFor(id.asInt()), id.asInt());
  for (const auto& zone : zones_) zone->showMenus();
}

std::string KCMultiSamplerCtlr::titleForModSrcId(int id) {
  // The titles begin at kFromLfo and must stay in the order of the ids.
  static constexpr const char* kTitles[] = {"LFO 1",  "LFO 2",  "Amp Env", "Flt Env", "NoteNum", "Velocity",
                                            "P.Bend", "ATouch", "Ext CV1", "Ext CV2", "Ext CV3", "Ext CV4"};
  return modTitle(id, kFromLfo, kTitles);
}

std::string KCMultiSamplerCtlr::titleForModDestId(int id) {
  // Counted from kToCutoff. Loop Length stands last, away from the other loop bounds, and moving
  // it would shift the titles of other ids.
  static constexpr const char* kTitles[] = {
      "Cutoff",      "Resonance",   "Filt EnvAmt", "Samp Start",   "Loop Start",   "Loop End",     "Tuning",
      "Voice Pan",   "Voice Level", "Env1 Attack", "Env1 Hold",    "Env1 Decay",   "Env1 Sustain", "Env1 Release",
      "Env2 Attack", "Env2 Hold",   "Env2 Decay",  "Env2 Sustain", "Env2 Release", "X-Fade",       "Loop Length"};
  return modTitle(id, kToCutoff, kTitles);
}

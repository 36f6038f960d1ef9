/*
 * Runs the rack in a plug-in's window, from its header controls to the layout of its boxes. Clicks
 * come in by tag and go to the plugin, to a dialog or to a property of the current group; engine
 * news comes in through handleEvent and propertyChanged and ends in the views. A group arrives
 * through setupTargetGroup, which clears the earlier one first, and modelIsComplete brings the
 * display up to date once the model is whole. Much of the code does nothing while currGroupCtlr()
 * is null, so a new method that uses the group needs the same check.
 */
#include "plugins/ui/kc_plugin_rack_ctlr.h"

#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/standard.h"
#include "model/runtime/primitive/param_value_array.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/editors/sequencers/sequencer_prefs_ctlrs.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/remote/kc_remote_ctlr.h"
#include "oc_ctl/transport/kc_rta_report_ctlr.h"
#include "plugins/core/plugin_ids.h"
#include "plugins/ui/kc_plugin_ctlr.h"
#include "plugins/ui/kc_sequencer_au_prefs_ctlr.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_number_box.h"
#include "views/palette.h"

using namespace quarlo_event;
using namespace quarlo_model;

namespace {

// Tags from PrefsTag up belong to this header. viewChangedIntValue hands lower ones to KCRackCtlr,
// so a new tag here must not fall below 101. The values run on from there, which makes ShorterTag
// 106.
enum HeaderTag { PrefsTag = 101, MenuTag, WiderTag, NarrowerTag, TallerTag, ShorterTag, GrooveTag = 109 };
// Both setupHeader and setHideResizingButtons walk this table, so a button added here is tagged
// and hidden with the others. It still needs its own case in viewChangedIntValue.
constexpr std::pair<const char*, HeaderTag> kResizeButtons[] = {{"resizeWiderBtn", WiderTag},
                                                                {"resizeNarrowerBtn", NarrowerTag},
                                                                {"resizeTallerBtn", TallerTag},
                                                                {"resizeShorterBtn", ShorterTag}};

}  // namespace

KCPluginRackCtlr::KCPluginRackCtlr(KCPluginCtlr& plugin)
    : KCRackCtlr(plugin.engineEid(), &plugin, "RackKalAUProto"), plugin_(plugin) {}

// Defined here because the header only declares the classes that the unique_ptr members hold, and
// deleting them needs their full types.
KCPluginRackCtlr::~KCPluginRackCtlr() = default;

void KCPluginRackCtlr::init() {
  KCRackCtlr::init();
  setupHeader();
  // What these bring ends in propertyChanged: the four levels as arrays for the meters, the rest
  // in its switch.
  for (const unsigned id : std::initializer_list<unsigned>{kSessionAudioInputLevels, kSessionAudioOutputLevels,
                                                           kSessionMidiInputLevels, kSessionMidiOutputLevels,
                                                           kEngineRtaState, kEngineRtaReportNeeded, kGroupGrooveAmount})
    subscribeToPropertyChange(id);
  // The cast gives both ids one type, so that the braced list has a single element type.
  // handleEvent answers both.
  for (const unsigned type : {unsigned(kGroupRemoved), unsigned(kModelUpdateDone)}) subscribeToEvent(type, modelEid());
  // The result is not used here. The label is filled where propertyChanged meets this id.
  if (plugin_.build().makesDefaultVirtualOutput) getProperty(kPrimaryAuMidiOutName);
}

// The header ----------------------------------------------------------------------------------------------------------

void KCPluginRackCtlr::setupHeader() {
  // A button set up this way reports to viewChangedIntValue under its tag, where a value of 1 sets
  // off its action.
  const auto setupButton = [this](const char* outlet, HeaderTag tag) {
    const auto button = file_.out<KVButton>(outlet);
    button->setTag(tag);
    button->setDelegate(this);
    button->setMode(KVButton::Momentary);
  };
  setupButton("prefsBtn", PrefsTag);
  setupButton("menuBtn", MenuTag);
  for (const auto& [outlet, tag] : kResizeButtons) setupButton(outlet, tag);
  file_.out<KVView>("_stackTabs")->setBackgroundColor(paletteColor("MedBgColor"));
  // The groove is shown as a whole number from 0 to 100. Its changes come to
  // viewChangedFloatValue, not to the handler of the buttons.
  const auto groove = file_.out<KVNumberBox>("grooveNumBox");
  groove->setTag(GrooveTag);
  groove->setDelegate(this);
  groove->setMode(KVView::Decimal);
  groove->setMinValue(0);
  groove->setMaxValue(100);
  groove->setPrecision(0);
}

void KCPluginRackCtlr::setVersionString(const std::string& version) {
  file_.out<KVLabel>("versionLbl")->setStringValue(version);
}

void KCPluginRackCtlr::setHideResizingButtons(bool hide) {
  for (const auto& [outlet, tag] : kResizeButtons) file_.find(outlet)->setHidden(hide);
}

void KCPluginRackCtlr::setGrooveAmount(float amount) { file_.out<KVNumberBox>("grooveNumBox")->setFloatValue(amount); }

// Lower tags go to the base class with whatever value they have. For the header's own, a value
// other than 1 stops here, so one press of a momentary button acts once.
void KCPluginRackCtlr::viewChangedIntValue(int tag, int value) {
  if (tag < PrefsTag) return KCRackCtlr::viewChangedIntValue(tag, value);
  if (value != 1) return;
  switch (tag) {
    case PrefsTag:
      return showPrefs();
    case MenuTag:
      return openMenu();
    case WiderTag:
      return plugin_.resizeWider();
    case NarrowerTag:
      return plugin_.resizeNarrower();
    case TallerTag:
      return plugin_.resizeTaller();
    case ShorterTag:
      return plugin_.resizeShorter();
  }
}

// The amount is stored with the group, so without one the change is dropped. A change made here
// also marks the document as edited, which setGrooveAmount does not do when the engine reports a
// value.
void KCPluginRackCtlr::viewChangedFloatValue(int tag, float value) {
  if (tag != GrooveTag || !currGroupCtlr()) return;
  setFloatProperty(kGroupGrooveAmount, value, currGroupCtlr()->groupEid());
  setDocEdited(true);
}

void KCPluginRackCtlr::openMenu() {
  // Built anew for each opening, so the undo and redo titles and the project flag are those of
  // this moment.
  const auto entries =
      pluginMenu({.recentProjects = {},
                  .undoTitle = undoList().undoTitle(),
                  .redoTitle = undoList().redoTitle(),
                  .hasProject = currGroupCtlr() != nullptr,
                  .offersControllerDisplay = plugin_.settings().flag("EnableAudioPlugs").value_or(false)});
  ui::View& button = *file_.find("menuBtn");
  // The callback holds its own copy of the entries, so it doesn't depend on the local list still
  // being there. The first number of the path is the index of the chosen entry, whose tag becomes
  // the command.
  ui::popUpMenu(entries, button.toWindow(ui::Point{}), button,
                [this, entries](const std::vector<int>& path) { menuChosen(entries[size_t(path.front())].tag); });
}

// Three commands are answered here, and the others go on to the base class, which the menu relies
// on for the rest of its entries.
void KCPluginRackCtlr::menuChosen(int command) {
  switch (command) {
    case kAutomation:
      return showRtaReport();
    case kControllerSetup:
      return plugin_.editControllerSetup();
    case kControllerDisplay:
      return plugin_.remoteCtlr().toggleHUD();
    default:
      return KCRackCtlr::menuChosen(command);
  }
}

// Layout --------------------------------------------------------------------------------------------------------------

// The stack keeps its width. Library and presets stand on its two sides where there is room, else one above the other.
void KCPluginRackCtlr::layOut() {
  // With a stack 500 wide and 600 high, a box of 1000 leaves 500, which is at least 426: the
  // library gets 213 and the details 287. A box of 800 leaves 300, so both share one column of
  // 300, the library 270 high above details of 330.
  constexpr double kLeastColumn = 213, kLibraryShare = 0.45;
  const ui::View &header = *file_.find("topBox"), &stack = *file_.find("_stackBox");
  // The header stands on top and y counts upward, so its y is the height left for all that lies
  // below.
  const double height = header.frame().y, stackWidth = stack.frame().w, rest = boxView()->frame().w - stackWidth;
  const bool twoColumns = rest >= 2 * kLeastColumn;
  const double left = twoColumns ? kLeastColumn : rest;
  const double libraryHeight = twoColumns ? height : std::round(height * kLibraryShare);
  // The upper edge stays at the header in both cases: with two columns y is 0, with one it is the
  // height of the details beneath.
  file_.find("_libraryBox")->setFrame({0, height - libraryHeight, left, libraryHeight});
  file_.find("_stackBox")->setFrame({left, 0, stackWidth, height});
  file_.find("detailBox")
      ->setFrame(twoColumns ? ui::Rect{left + stackWidth, 0, rest - left, height}
                            : ui::Rect{0, 0, left, height - libraryHeight});
  updateForChangedModel();
}

// The layout follows the window even without a group, but then there is nothing to keep the size
// in. Fractions are cut off in the stored numbers.
void KCPluginRackCtlr::updateForResizedWindow(ui::Size size) {
  layOut();
  if (!currGroupCtlr()) return;
  setIntProperty(kGroupAuWindowWidth, int(size.w), currGroupCtlr()->groupEid());
  setIntProperty(kGroupAuWindowHeight, int(size.h), currGroupCtlr()->groupEid());
}

// From the engine -----------------------------------------------------------------------------------------------------

void KCPluginRackCtlr::handleEvent(Event* event) {
  switch (event->getEventType()) {
    case kGroupAdded:
      return setupTargetGroup(as<const ModelEditedMessage>(*event));
    case kGroupRemoved:
      return shutdownTargetGroup();
    case kStackUiState:
      // The stack brings its own view state, so the scroll to the top that setupTargetGroup asked
      // for is called off before modelIsComplete can do it.
      primeScrollToTop_ = false;
      return stackUiStateCame(as<const ModelEditedMessage>(*event));
    case kModelUpdateDone:
      return modelIsComplete();
    case kRtaReport:
      // A value that is no ArrayList becomes null here, and updateRtaReportData counts that as no
      // rows.
      return updateRtaReportData(dynamic_cast<const ArrayList*>(as<StandardMessage>(event)->getValue()));
    default:
      KCRackCtlr::handleEvent(event);
  }
}

// All about the stack follows, so nothing is kept of what was shown: it may have had the same id.
void KCPluginRackCtlr::setupTargetGroup(const ModelEditedMessage& added) {
  shutdownTargetGroup();
  const KCGroupCtlr* stack = groupAdded(added);
  // Without a controller for the new group the rack stays empty, as the earlier one is already
  // gone.
  if (!stack) return;
  showGroupStackWithId(stack->groupId(), true);
  // Only noted here, since the modules may not be there yet. modelIsComplete does the scrolling,
  // unless a kStackUiState comes first.
  primeScrollToTop_ = true;
  // The width has to be asked for before the height: propertyChanged stores the width and resizes
  // the window when the height arrives.
  for (const unsigned id : {kGroupGrooveAmount, kGroupAuWindowWidth, kGroupAuWindowHeight})
    getProperty(id, stack->groupEid());
  updateRtaReport();
}

// Runs on removal and also before each new group. The dialogs are dealt with first, while the
// group's controller still exists, and with no current group only that part has an effect.
void KCPluginRackCtlr::shutdownTargetGroup() {
  if (prefsCtlr_) prefsCtlr_->hide();  // both show that stack's
  midiPrefsCtlr_ = nullptr;
  if (currGroupCtlr()) groupDeleted(currGroupCtlr()->groupEid());
}

// This may run many times for one group. The exchange clears the flag as it reads it, so later
// updates leave the user's scroll position alone.
void KCPluginRackCtlr::modelIsComplete() {
  if (!currGroupCtlr()) return;
  updateForChangedModel();
  if (std::exchange(primeScrollToTop_, false)) currGroupCtlr()->scrollStackToTop();
}

void KCPluginRackCtlr::propertyChanged(PropertyChangedMessage& change) {
  const unsigned id = change.propertyId;
  // The type of the value is looked at before the id: each change that carries a ParamValueArray
  // goes to the meters and never reaches the switch.
  if (const auto* readings = dynamic_cast<const ParamValueArray*>(change.value.get())) {
    const bool output = id == kSessionAudioOutputLevels || id == kSessionMidiOutputLevels;
    // This leans on the order of the ids: both MIDI levels must be numbered above
    // kSessionAudioOutputLevels, and the audio input must not be.
    return id > kSessionAudioOutputLevels ? handleMidiMetering(*readings, output)
                                          : handleAudioMetering(*readings, output);
  }
  const int value = intOf(change.value);
  switch (id) {
    case kGroupAuWindowWidth:
      prefAuWinWidth_ = value;
      return;
    case kGroupAuWindowHeight:
      // Width 900 is only remembered, and the height 600 that follows resizes to 900 by 600. Zero
      // on either side means there is no stored size, and the window stays as it is.
      if (prefAuWinWidth_ > 0 && value > 0) plugin_.resizeToWidth(prefAuWinWidth_, value);
      return;
    case kGroupGrooveAmount:
      return setGrooveAmount(floatOf(change.value));
    case kEngineRtaState:
      rtaState_ = value;
      // The window exists only after its first showing. Until then the state is kept in rtaState_,
      // and showRtaReport hands it over.
      if (rtaReportCtlr_) rtaReportCtlr_->updateRtaState(rtaState_, intOf(change.arg, -1));
      return updateRtaLabel();
    case kEngineRtaReportNeeded:
      return updateRtaReport();
    case kPrimaryAuMidiOutName:
      if (change.value) file_.out<KVLabel>("midiOutLbl")->setStringValue("Main MIDI Out: " + textOf(change.value));
  }
}

// Automation ----------------------------------------------------------------------------------------------------------

void KCPluginRackCtlr::updateRtaReport() {
  // This only sends the request, naming this controller and the group. Rows are taken in when
  // handleEvent gets a kRtaReport.
  if (!currGroupCtlr()) return;
  sendOfflineCommand(kOlGenRtaReport, 0, quarlo_base::EntityRef::newEntityRef(mm(), eid()),
                     quarlo_base::EntityRef::newEntityRef(mm(), currGroupCtlr()->groupEid()));
}

void KCPluginRackCtlr::updateRtaReportData(const ArrayList* rows) {
  // The count is kept even without a report window, because the header label needs it. Null rows
  // set it to 0 but leave an open window's rows alone.
  rtaParamCount_ = rows ? int(rows->size()) : 0;
  if (rtaReportCtlr_ && rows) rtaReportCtlr_->updateRtaReportData(*rows);
  updateRtaLabel();
}

void KCPluginRackCtlr::updateRtaLabel() {
  constexpr ui::Color kRed{1, 0, 0}, kYellow{1, 1, 0}, kWhite{1, 1, 1};
  const auto show = [label = file_.out<KVLabel>("rtaReportLbl")](const std::string& text, ui::Color color) {
    label->setStringValue(text);
    label->setTextColor(color);
  };
  // Recording comes before queued, and both before the count. Otherwise 3 rows give "RTA: 3
  // TRACKS", and 0 rows clear the label.
  if (rtaState_ == RtaRecording) return show("RTA REC", kRed);
  if (rtaState_ == RtaQueued) return show("RTA QUEUED", kYellow);
  show(rtaParamCount_ > 0 ? "RTA: " + std::to_string(rtaParamCount_) + " TRACKS" : "", kWhite);
}

// Windows beside the host's -------------------------------------------------------------------------------------------

void KCPluginRackCtlr::showRtaReport() {
  // Made once and then reused, with its last known state passed on at once. Fresh rows are asked
  // for at every showing.
  if (!rtaReportCtlr_) {
    rtaReportCtlr_ = std::make_unique<KCRtaReportCtlr>(*this);
    rtaReportCtlr_->tracksChanged = [this] { updateRtaReport(); };
    rtaReportCtlr_->updateRtaState(rtaState_, -1);
  }
  updateRtaReport();
  rtaReportCtlr_->show();
}

void KCPluginRackCtlr::showPrefs() {
  if (!currGroupCtlr()) return;
  if (!prefsCtlr_) prefsCtlr_ = std::make_unique<KCSequencerAuPrefsCtlr>(plugin_);
  // The dialog is reused, but it gets the current group at each run, as the group may be another
  // than last time.
  prefsCtlr_->run(currGroupCtlr()->ref<KCGroupCtlr>());
}

void KCPluginRackCtlr::setupMidiPrefsWithModuleCtlr(const KCModuleCtlr& sequencer) {
  // Unlike the other dialogs this one is made anew each time, because it is bound to one
  // sequencer; the assignment lets go of the one before.
  midiPrefsCtlr_ = ui::make<KCMidiPrefsCtlr>(sequencer, this);
  midiPrefsCtlr_->show();
}

// The dialogs are hidden, not destroyed, and each may be missing if it was never opened.
void KCPluginRackCtlr::hideAnyOpenDialogs() {
  if (midiPrefsCtlr_) midiPrefsCtlr_->hide();
  if (prefsCtlr_) prefsCtlr_->hide();
  if (rtaReportCtlr_) rtaReportCtlr_->hide();
  closeUndoHistoryWindow();
}

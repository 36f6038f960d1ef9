/*
 * Runs the window of one open project and carries news between the engine and the panels inside.
 * What the user does leaves as commands and property changes; what comes back arrives in
 * handleEvent and propertyChanged and is passed on to the rack, the tracks and the mixer, whose
 * lists of stacks are changed together. init has to run before the rest, since it makes the window
 * and the panel controllers, which are used almost everywhere without a check. Two counters, the
 * edits so far and the edits when the last save began, decide whether the project counts as
 * changed.
 */
#include "oc_ctl/app/kc_session_ctlr.h"

#include "model/library/stack_templates.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/rack/document/document_events.h"
#include "model/rack/document/session.h"
#include "model/rack/module/grid_surface.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/primitive/param_value_array.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/mixer/kc_mixer_ctlr.h"
#include "oc_ctl/rack/kc_add_group_ctlr.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/rack/kc_group_import_ctlr.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "oc_ctl/tracks/kc_tracks_ctlr.h"
#include "oc_ctl/transport/kc_locate_controller.h"
#include "oc_ctl/transport/kc_transport_ctlr.h"
#include "platform/ui/app.h"
#include "platform/ui/box.h"
#include "platform/ui/file_dialogs.h"
#include "views/palette.h"
#include "views/resources.h"

using namespace quarlo_model;

namespace {
// Four numbers: x, y, width and height, in the order in which saveWindowSize writes them and init
// reads them.
constexpr const char* kWindowRect = "MainWindowRect";
constexpr ui::Size kWindowSize{1280, 760}, kLeastSize{1216, 600};
}  // namespace

// Only the interface file is loaded here. The window waits for init, which hands out
// shared_from_this and weak_from_this, and these don't work in a constructor yet.
KCSessionCtlr::KCSessionCtlr(entityId session, std::string name, KCController* parent)
    : KCController(parent),
      name_(std::move(name)),
      file_(ui::InterfaceFile::load(resourcePath("views/SessionProto.view"))) {
  setModelEid(session);
}

// This runs before the members go, so the window is hidden and has let go of its view by then. The
// members follow in reverse order of declaration, mixer and tracks ahead of the rack they point
// into.
KCSessionCtlr::~KCSessionCtlr() {
  window_->hide();
  window_->setContentView(nullptr);
}

void KCSessionCtlr::init() {
  mainCtlr()->setupController(*this, modelEid().scope);
  window_ = ui::Window::open(kWindowSize, name_);
  window_->setMinSize(kLeastSize);
  window_->setBackgroundColor(paletteColor("k4NavBg"));
  const auto rect = mainCtlr()->settings().numbers(kWindowRect);
  // Anything but four numbers with a positive width leaves the window at kWindowSize. A stored
  // size is raised to the least one: 1000 x 700 comes back as 1216 x 700.
  if (rect.size() == 4 && rect[2] > 0) {
    window_->setPosition({rect[0], rect[1]});
    window_->setSize({std::max(rect[2], kLeastSize.w), std::max(rect[3], kLeastSize.h)});
  }
  const auto view = file_.out<ui::View>("_sessionView");
  window_->setContentView(view);
  // A key that no control takes climbs from the view to this controller, and from here to the
  // window.
  view->setNextResponder(shared_from_this());
  setNextResponder(window_);
  // A weak pointer, so that passing keys doesn't keep a closed project alive.
  ui::App::passKeysTo(weak_from_this());
  // These arrive in the switch of handleEvent, so a type added here needs a case there.
  // kStacksToImport is not in the list, as importGroup asks for it with a command of its own.
  for (const unsigned type : {unsigned(kGroupAdded), unsigned(kStackUiState), unsigned(kSessionUiState),
                              unsigned(kDeleteGroup), unsigned(kMoveGroup)})
    subscribeToEvent(type, modelEid());
  // The current stack and the copying of audio are not subscribed to: handleEvent asks for them
  // once kSessionUiState has come.
  for (const unsigned id : {kSessionChanged, kSessionAudioInputLevels, kSessionAudioOutputLevels,
                            kSessionMidiInputLevels, kSessionMidiOutputLevels, kSessionRemoteCtlrMode})
    subscribeToPropertyChange(id);
  transportCtlr_ = ui::make<KCTransportCtlr>(modelEid(), this);
  file_.out<ui::Box>("_transportBox")->setContentView(transportCtlr_->transportView());
  rackCtlr_ = ui::make<KCRackCtlr>(modelEid(), this);
  // The rack is put in by hand, because currentPanel_ starts as Rack and
  // navigateToView(Panel::Rack) would return at once.
  file_.out<ui::Box>("_contentBox")->setContentView(rackCtlr_->boxView());
  tracksCtlr_ = ui::make<KCTracksCtlr>(*this);
  mixerCtlr_ = ui::make<KCMixerCtlr>(modelEid(), this);
}

void KCSessionCtlr::navigateToView(Panel panel) {
  if (std::exchange(currentPanel_, panel) == panel) return;
  ui::Window::releaseMouse();  // a drag ends before its view leaves
  transportCtlr_->showPanel(int(panel));
  // In the order of enum Panel, whose value is the index.
  const ui::Ref<ui::View> views[] = {rackCtlr_->boxView(), tracksCtlr_->bodyView(), mixerCtlr_->bodyView()};
  file_.out<ui::Box>("_contentBox")->setContentView(views[size_t(panel)]);
  if (panel == Panel::Rack) rackCtlr_->updateForChangedModel();
  if (panel == Panel::Timeline) tracksCtlr_->makeFirstResponder();
  if (panel == Panel::Mixer) mixerCtlr_->makeFirstResponder();
}

bool KCSessionCtlr::mainRecEnabled() const { return transportCtlr_->mainRecEnabled(); }

// From the engine -----------------------------------------------------------------------------------------------------

void KCSessionCtlr::handleEvent(quarlo_base::Event* event) {
  // The answer to importGroup. It is a command and not a ModelEditedMessage, so it has to be
  // caught before the cast below sends it to the base class.
  if (const auto* found = dynamic_cast<const ModelEditCommand*>(event);
      found && event->getEventType() == kStacksToImport) {
    std::vector<std::string> names;
    if (const auto* list = dynamic_cast<const ArrayList*>(found->getArg()))
      for (size_t i = 0; i < list->size(); ++i) names.push_back(textOf(list->get(i)));
    // The dialog opens only after this handler has returned. Names and path are therefore copied
    // into strings, and self holds the controller until then.
    return ui::App::later([self = ref<KCSessionCtlr>(), names, path = textOf(found->getItemName())] {
      self->runImportStacksCtlr(names, path);
    });
  }
  const auto* edited = dynamic_cast<const ModelEditedMessage*>(event);
  if (!edited) return KCController::handleEvent(event);
  switch (edited->getEventType()) {
    case kGroupAdded:
      return groupAdded(*event);
    case kStackUiState:
      return rackCtlr_->stackUiStateCame(*edited);
    case kSessionUiState:  // all has been told
      getProperty(kSessionChanged);
      getProperty(kSessionCopyAudioOnSave);
      // Asked for last, since its value is what opens the window.
      return getProperty(kSessionCurrGroup);
    case kDeleteGroup:
      return groupDeleted(edited->getItemEid());
    case kMoveGroup:
      if (const auto* places = edited->getArgs()) groupMoved(intOf(places->get(0)), intOf(places->get(1)));
  }
}

void KCSessionCtlr::groupAdded(const quarlo_base::Event& event) {
  KCGroupCtlr* added = rackCtlr_->groupAdded(as<const ModelEditedMessage>(event));
  // Without a controller from the rack there is nothing a strip or a track could point to.
  if (!added) return;
  KCGroupCtlr& group = *added;
  const int index = rackCtlr_->indexOf(group.groupId());
  mixerCtlr_->createMixerChannelForGroup(group, index);
  tracksCtlr_->createTrackForGroup(group, index);
  // While a project loads, its window is still hidden and the stacks come in without being shown
  // one by one. Which one is seen first is settled by kSessionCurrGroup.
  if (window_->visible()) rackCtlr_->showGroupStackWithId(group.groupId(), true);
}

void KCSessionCtlr::groupDeleted(entityId group) {
  // The reverse of groupAdded: strip and track go before the stack they point to.
  mixerCtlr_->deleteGroupCtlr(group);
  tracksCtlr_->deleteGroupCtlr(group);
  rackCtlr_->groupDeleted(group);
}

void KCSessionCtlr::groupMoved(int from, int to) {
  // All three get the same two indexes, so their lists must hold the stacks in the same order.
  mixerCtlr_->moveGroupAt(from, to);
  tracksCtlr_->moveGroupAt(from, to);
  rackCtlr_->groupMoved(from, to);
}

void KCSessionCtlr::propertyChanged(PropertyChangedMessage& change) {
  if (const auto* readings = dynamic_cast<const ParamValueArray*>(change.value.get())) {
    const bool output = change.propertyId == kSessionAudioOutputLevels || change.propertyId == kSessionMidiOutputLevels;
    // This rests on the numbering of the ids: one above kSessionAudioOutputLevels is taken for a
    // MIDI level, so both audio ids must not be greater than that.
    if (change.propertyId > kSessionAudioOutputLevels) return rackCtlr_->handleMidiMetering(*readings, output);
    if (output) tracksCtlr_->handleAudioLevelChanges(*readings);
    mixerCtlr_->handleAudioMetering(*readings, output);
    return rackCtlr_->handleAudioMetering(*readings, output);
  }
  // Audio levels that come without an array of readings are logged and dropped.
  if (change.propertyId == kSessionAudioInputLevels || change.propertyId == kSessionAudioOutputLevels)
    return error("KCMixerCtlr handleAudioMetering, invalid PVA: %p\n", static_cast<void*>(change.value.get()));
  // Counts only until the window opens; later values are passed over here. With five stacks the
  // index is held between 1 and 4, so 0 becomes 1 and 9 becomes 4. With a single stack both bounds
  // are 0, and the clock itself is shown.
  if (change.propertyId == kSessionCurrGroup && !window_->visible()) {
    // The first stack holds the clock: the musician's own come after it.
    rackCtlr_->showGroupAt(std::clamp(intOf(change.value), std::min(1, rackCtlr_->numGroups() - 1),
                                      std::max(rackCtlr_->numGroups() - 1, 0)));
    show();
  } else if (change.propertyId == kSessionRemoteCtlrMode) {
    // The mixer is where the presets of all stacks stand side by side, as on the pads.
    const auto mode = GridMode(intOf(change.value));
    // Any other mode leads to the rack; the tracks are never called up from the hardware.
    navigateToView(mode == GridMode::kPresets || mode == GridMode::kMixer ? Panel::Mixer : Panel::Rack);
  } else if (change.propertyId == kSessionCopyAudioOnSave) {
    copiesAudioOnSave_ = intOf(change.value);
  } else if (change.propertyId == kSessionChanged && intOf(change.value) && !edited_) {
    // The count moves away from numEditsAtSave_, so saveEnded sees an edit made during a save, and
    // setDocEdited doesn't tell the engine what it has just reported.
    ++numEdits_;  // by a hardware controller
    edited_ = true;
    window_->setEdited(true);
  }
}

void KCSessionCtlr::show() {
  window_->show();
  // Emptied before it is called, so it runs once even if the window is shown again.
  if (shown) std::exchange(shown, {})();
}

// Stacks --------------------------------------------------------------------------------------------------------------

void KCSessionCtlr::createNewGroup(int type) {
  constexpr const char* kDefaultStack = "DefaultStack";
  const bool aux = type == kAuxStack;
  if (!addGroupCtlr_) addGroupCtlr_ = std::make_unique<KCAddGroupCtlr>(mainCtlr()->stackLibrary());
  auto& dialog = *addGroupCtlr_;
  const auto templates = std::make_shared<KVMenu>(0, ui::Size{150, 16});
  for (const auto name : createTemplateGroupNameList(unsigned(type)))
    templates->addItemWithTitle(std::string(name), templates->numItems());
  const auto& settings = mainCtlr()->settings();
  // Only stacks that are not aux have a default the user can choose; aux stacks start from the
  // same template each time.
  dialog.setTemplateMenu(templates, aux ? "Standard Aux" : settings.text(kDefaultStack).value_or("Standard Seq"));
  const std::string proposed = (aux ? "Aux " : "Stack ") + std::to_string(rackCtlr_->numberForNewGroup(type));
  const bool ok = dialog.runModalWithNewGroupName(proposed);
  // Stored before Cancel is looked at, so the default is kept even if no stack is made.
  if (!aux && dialog.setAsDefault()) settings.set(kDefaultStack, dialog.templateName());
  if (!ok) return;
  // A stack from the library takes its own way through the rack; the typed name and the template
  // are not used here.
  if (const std::string path = dialog.libraryStackPath(); !path.empty()) return rackCtlr_->importStackWithPath(path);
  setDocEdited(true);
  const std::string name = dialog.name().empty() ? proposed : dialog.name();  // its tab would hardly be seen
  auto* command =
      ModelEditCommand::newCreateGroupCmd(mm(), String::newFromCString(mm(), name), eid(), mainCtlr()->dispatcherEid(),
                                          modelEid(), rackCtlr_->offsetForNewGroup(type), type, 0);
  command->setArg(String::newFromCString(mm(), dialog.templateName()));
  // Nothing is added to the panels yet. That happens in groupAdded, when kGroupAdded comes back.
  sendCommand(command);
}

// The dispatcher reads the project, and answers with the names of its stacks.
void KCSessionCtlr::importGroup() {
  const auto files = ui::openFiles("Choose A Kaleidorum Project To Import Stacks From", {"kmp"},
                                   KaleiFileUtils::getBrowserPathForUserProjects());
  if (files.empty()) return;
  sendCommand(ModelEditCommand::newPreImportStacksCmd(mm(), String::newFromCString(mm(), files.front()), eid(),
                                                      mainCtlr()->dispatcherEid(), 0));
}

void KCSessionCtlr::runImportStacksCtlr(std::vector<std::string> groupNames, const std::string& pathName) {
  if (!groupImportCtlr_) groupImportCtlr_ = std::make_unique<KCGroupImportCtlr>();
  if (!groupImportCtlr_->runModalForGroupNames(std::move(groupNames), pathName)) return;
  setDocEdited(true);
  // Stacks are told apart by their row alone, so the dialog must keep the names in the order in
  // which they came.
  ArrayList* chosen = ArrayList::newArray(mm(), 4);
  for (const int row : groupImportCtlr_->selectedRows()) chosen->add(Integer::newInteger(mm(), row));
  sendCommand(ModelEditCommand::newImportStacksCmd(mm(), String::newFromCString(mm(), pathName), chosen, eid(),
                                                   mainCtlr()->dispatcherEid(), modelEid(), 0));
}

KCPresetDetailCtlr* KCSessionCtlr::presetDetailCtlr() { return rackCtlr_->presetDetailCtlr(); }
KCGroupDetailCtlr* KCSessionCtlr::groupDetailCtlr() { return rackCtlr_->groupDetailCtlr(); }

// Edits ---------------------------------------------------------------------------------------------------------------

// The engine hears of the first edit since a save began, even if that still runs: the program may end with it.
void KCSessionCtlr::setDocEdited(bool) {
  // The argument is not looked at: every call counts as an edit. If a save began at 7, the first
  // edit finds 7 and tells the engine, the next finds 8 and stays silent.
  if (numEdits_++ == numEditsAtSave_) setIntProperty(kSessionChanged, 1);
  if (!std::exchange(edited_, true)) window_->setEdited(true);
}

void KCSessionCtlr::registerUndoableCommand(const UndoableEdit& edit, const std::string& description) {
  rackCtlr_->registerUndoableCommand(edit, description);
}

void KCSessionCtlr::saveEnded(bool engineHasChanges) {
  // An edit made while the file was being written is not in it. If the save began at 5 and the
  // count is now 6, the project stays changed.
  const bool wasEdited = numEdits_ != numEditsAtSave_;
  if (wasEdited && !engineHasChanges) setIntProperty(kSessionChanged, 1);  // saving has cleared it
  edited_ = engineHasChanges || wasEdited;
  window_->setEdited(edited_);
}

void KCSessionCtlr::setName(std::string name) {
  name_ = std::move(name);
  window_->setTitle(name_);
}

// The user ------------------------------------------------------------------------------------------------------------

// What no control takes: the space bar, and the keys that play.
void KCSessionCtlr::keyDown(const ui::Event& event) {
  // Shift is not in the list, so Shift+Space works like the space bar alone. With Control, Option
  // or Command it is offered to the rack like other keys, and then goes up the chain.
  if (event.keys != U" " || event.mods & (ui::Control | ui::Option | ui::Command)) {
    if (!rackCtlr_->playKey(event, true)) KCController::keyDown(event);
  } else if (!event.repeat && !mainCtlr()->settings().flag("DisableSpacebar").value_or(false)) {
    // A held bar repeats and must not start and stop in turn. The repeats, and a bar disabled in
    // the settings, are swallowed and go no further.
    transportCtlr_->toggleTransport();
  }
}

void KCSessionCtlr::keysWereLost() {
  // Keys are passed here from the middle of init on, when the rack doesn't exist yet.
  if (rackCtlr_) rackCtlr_->keysWereLost();
}

void KCSessionCtlr::keyUp(const ui::Event& event) {
  if (!rackCtlr_->playKey(event, false)) KCController::keyUp(event);
}

void KCSessionCtlr::runLocateDialog() {
  if (!locateCtlr_) locateCtlr_ = std::make_unique<KCLocateController>();
  if (locateCtlr_->runModal()) transportCtlr_->locateToBar(locateCtlr_->location());
}

void KCSessionCtlr::saveWindowSize() {
  const ui::Point at = window_->position();
  mainCtlr()->settings().set(kWindowRect, std::vector<double>{at.x, at.y, window_->size().w, window_->size().h});
}

void KCSessionCtlr::setMessage(const std::string& text) {
  constexpr double kSeconds = 4;
  transportCtlr_->setMessage(text);
  // Turned into ticks of animate: if a tick took 0.25 seconds, 4 seconds would be 16. Each message
  // starts the count anew, so an earlier one can't cut it short.
  messageTicks_ = int(kSeconds / KCMainCtlr::kTickSeconds);
}

void KCSessionCtlr::animate(int blinkPhase) {
  // The text is cleared once, on the step from 1 to 0; after that the count rests at 0.
  if (messageTicks_ > 0 && --messageTicks_ == 0) transportCtlr_->setMessage("");
  rackCtlr_->animate(blinkPhase);
  tracksCtlr_->animate(blinkPhase);
  mixerCtlr_->animate(blinkPhase);
}

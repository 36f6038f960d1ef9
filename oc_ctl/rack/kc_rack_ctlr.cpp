/*
 * Keeps one controller per stack of the session, in the order of the tabs, and shows one of them
 * next to its presets or the browser. Adding, moving and deleting go out as commands; groups_ and
 * the tabs change in groupAdded, groupMoved and groupDeleted. Stacks are found by id, but the
 * engine is told the shown one by its index, so groups_, tabs and engine must keep the same order.
 * Menu commands, keys, metering and undo steps also pass through here to the controllers or the
 * engine.
 */
#include "oc_ctl/rack/kc_rack_ctlr.h"

#include <algorithm>
#include <filesystem>

#include "model/modules/cv/param_modulation.h"
#include "model/modules/cv/processors/param_mod.h"
#include "model/modules/sequencers/control_seq.h"
#include "model/modules/sequencers/param_ids.h"
#include "model/modules/sequencers/step_length.h"
#include "model/rack/document/list_edits.h"
#include "model/rack/document/session.h"
#include "model/rack/module/module_meta.h"
#include "model/rack/port/engine_buses.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/placeholder.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/string.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/document_ids.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/param_change.h"
#include "model/runtime/events/remote_events.h"
#include "model/runtime/primitive/param_value_array.h"
#include "oc_ctl/app/kc_session_ctlr.h"
#include "oc_ctl/app/main_menu.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/browser/kc_browser_ctlr.h"
#include "oc_ctl/dialogs/modal_dialogs.h"
#include "oc_ctl/editors/cv/kc_add_modulation_ctlr.h"
#include "oc_ctl/editors/editor_classes.h"
#include "oc_ctl/rack/kc_configure_io_ctlr.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/rack/kc_group_preset_ctlr.h"
#include "oc_ctl/rack/kc_import_stack_ctlr.h"
#include "oc_ctl/rack/kc_preset_detail_ctlr.h"
#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "oc_ctl/rack/kc_stack_modesty_ctlr.h"
#include "oc_ctl/rack/kc_undo_history_ctlr.h"
#include "oc_ctl/stack_io/kc_stack_io_ctlr.h"
#include "platform/ui/app.h"
#include "platform/ui/box.h"
#include "platform/ui/scroll_view.h"
#include "views/kv_box.h"
#include "views/kv_menu_button.h"
#include "views/kv_tabs_button.h"
#include "views/palette.h"
#include "views/resources.h"

using namespace quarlo_model;
using quarlo_base::ArrayList;
using quarlo_base::Integer;
using quarlo_base::String;

namespace {
enum RackTag { LibraryMenu = 6, StackTabs = 10, DetailTabs = 11 };
// The values serve as indexes into kLibraryNames and as tags of the menu items, so both lists must
// keep this order.
enum Library { Standard, Advanced };
constexpr const char* kLibraryNames[] = {"Standard", "Advanced"};
constexpr const char* kLibrarySetting = "DefaultModuleLibrary";
}  // namespace

KCRackCtlr::KCRackCtlr(entityId owner, KCController* parent, const std::string& nibFile)
    : KCController(parent), file_(ui::InterfaceFile::load(resourcePath("views/" + nibFile + ".view"))) {
  setModelEid(owner);
}

KCRackCtlr::~KCRackCtlr() = default;

void KCRackCtlr::init() {
  mainCtlr()->setupController(*this, modelEid().scope);
  boxView()->setNextResponder(shared_from_this());
  file_.out<KVBox>("_libraryBox")->setBackgroundColor(paletteColor("k4NavBg"));
  const auto tabs = file_.out<KVTabsButton>("_stackTabs");
  tabs->setTag(StackTabs);
  tabs->setDelegate(this);
  tabs->setAllowsDragging(true);
  tabs->setEditable(true);
  tabs->setToolTip("Double-click to edit stack properties such as name, color, etc.");
  tabs->setPasteboardDataType("KaleiGroupRef");
  // The same type as for dragging out, so a tab can be dropped on the bar again to change the
  // order of the stacks.
  tabs->registerForDraggedTypes({"KaleiGroupRef"});
  tabs->setBackgroundColor(paletteColor("k4NavBg"));

  const auto detail = file_.out<KVTabsButton>("_detailTabs");
  // The order counts: showDetail takes item 0 for the presets and any other for the browser.
  for (const char* title : {"Presets", "Browser"}) detail->addItem(title);
  detail->setTag(DetailTabs);
  detail->setDelegate(this);
  detail->setMainColor(paletteColor("KaleiLightBlueClr"));
  detail->setBackgroundColor(paletteColor("k4NavBg"));

  const auto menu = std::make_shared<KVMenu>(0, ui::Size{200, 18});
  // The number of items before each addition becomes the tag, so the names get 0 and 1 as in
  // Library.
  for (const char* name : kLibraryNames) menu->addItemWithTitle(name, menu->numItems());
  const auto button = file_.out<KVMenuButton>("_libraryMenu");
  button->setTag(LibraryMenu);
  button->setDelegate(this);
  button->setKVMenu(menu);
  button->setBackgroundColor(paletteColor("k4NavBg3"));
  // Falls back to the standard library when nothing is stored or when the stored name is not in
  // the menu.
  if (!button->selectItemWithTitle(mainCtlr()->settings().text(kLibrarySetting).value_or(kLibraryNames[Standard])))
    button->selectItemWithTag(Standard);
  moduleTree_.added = [this](const std::string& refString) { insertModuleWithRef(refString, -1, 0); };
  const auto outline = file_.out<ui::OutlineView>("_libraryOutline");
  outline->setRowHeight(20);
  outline->setExpandedNames({"Note Sequencer"});
  // The tree may still be empty here; setupModuleTree fills it once a catalogue has come.
  outline->setSource(&moduleTree_);
}

// Null when the parent is not a session controller, so callers have to check.
KCSessionCtlr* KCRackCtlr::parentSessionCtlr() const { return dynamic_cast<KCSessionCtlr*>(parent()); }

// Stacks --------------------------------------------------------------------------------------------------------------

KCGroupCtlr& KCRackCtlr::createGroupCtlrForGroup(entityId group, const std::string& name, int index, int type,
                                                 entityId groupIn, entityId groupOut) {
  // An index below 0 or beyond the end appends the stack.
  const auto place = index < 0 || index > numGroups() ? groups_.end() : groups_.begin() + index;
  // Chosen before the insertion, so that the new stack is not counted among those that already
  // have a colour.
  const ui::Color color = unusedGroupColor();
  const auto made = *groups_.insert(place, ui::make<KCGroupCtlr>(name, group, type, this, groupIn, groupOut));
  // Read back from the list instead of using index, which may be out of range: with three stacks,
  // an index of -1 puts both stack and tab at 3.
  const int position = indexOf(group.id);
  file_.out<KVTabsButton>("_stackTabs")->insertItem(name, position, color, group.id);
  made->setGroupColor(color);  // until the stack has told its own
  made->setColorProperty(quarlo_model::kPropDefaultColor, color);
  // Asks for the stack's own colour after the default has been sent; the answer may replace the
  // one set above.
  made->getProperty(quarlo_model::kPropColor);
  return *made;
}

KCGroupCtlr* KCRackCtlr::groupAdded(const ModelEditedMessage& added) {
  // The places of the values in the message's argument list.
  enum { Index, Type, Output, Input };
  const auto* details = added.getArgs();
  // A stack that already has a controller is not made again, so a repeated message does no harm.
  // Null tells the caller that nothing was added.
  if (!details || groupCtlrForGroup(added.getItemEid().id)) return nullptr;
  // Without an index in the message the -1 leads to an append.
  return &createGroupCtlrForGroup(added.getItemEid(), textOf(added.getItemName()), intOf(details->get(Index), -1),
                                  intOf(details->get(Type)), entityIdOf(details->get(Input)),
                                  entityIdOf(details->get(Output)));
}

void KCRackCtlr::stackUiStateCame(const ModelEditedMessage& state) {
  // State for a stack that is not known here, or a message without arguments, is dropped.
  if (KCGroupCtlr* group = groupCtlrForGroup(state.getItemEid().id); group && state.getArgs())
    group->updateUiStateFromProps(state.getArgs()->get(0));
}

// Hues that lie far from their neighbours; of these the one that the fewest stacks have.
ui::Color KCRackCtlr::unusedGroupColor() const {
  static constexpr float kHues[] = {0.58f, 0.09f, 0.36f, 0.78f, 0.0f, 0.48f, 0.15f, 0.9f};
  constexpr float kSaturation = 0.6f, kBrightness = 0.62f;  // white can be read on all
  const auto colorOfHue = [](float hue) { return ui::Color::hsb(hue, kSaturation, kBrightness); };
  // Among equal counts the first hue wins, so the table is also an order of preference: the first
  // stack gets 0.58, the second 0.09, and once all eight are used equally often it starts again at
  // 0.58. A stack whose colour matches none of the table counts for no hue.
  return colorOfHue(std::ranges::min(
      kHues, {}, [&](float hue) { return std::ranges::count(groups_, colorOfHue(hue), &KCGroupCtlr::groupColor); }));
}

// The place of a stack in groups_ and in the tabs, or -1 if there is no such stack.
int KCRackCtlr::indexOf(int groupId) const {
  const auto found = std::ranges::find_if(groups_, [&](const auto& group) { return group->groupId() == groupId; });
  return found == groups_.end() ? -1 : int(found - groups_.begin());
}

KCGroupCtlr* KCRackCtlr::groupCtlrForGroup(int groupId) const {
  const int index = indexOf(groupId);
  return index < 0 ? nullptr : groups_[size_t(index)].get();
}

void KCRackCtlr::groupDeleted(entityId group) {
  const int index = indexOf(group.id);
  if (index < 0) return;
  // Compared before the erase, after which the same index means the next stack.
  const bool wasShown = groups_[size_t(index)] == current_;
  groups_.erase(groups_.begin() + index);
  file_.out<KVTabsButton>("_stackTabs")->removeItemAtIndex(index);
  // Recorded steps may aim at the stack that has just gone.
  flushUndoStack();
  // The shown stack stays, but it may have moved up by one place, and the engine knows it by its
  // place.
  if (!wasShown) return tellShownGroup();
  current_ = nullptr;
  // Shows the stack that moved into the gap, or the last one: of four stacks, deleting number 3
  // leads to 2. With none left this is -1, which showGroupAt ignores.
  showGroupAt(std::min(index, numGroups() - 1));
}

void KCRackCtlr::groupMoved(int from, int to) {
  // If the list was not changed the tabs must not be either, or the two orders would part.
  if (!moveWithin(groups_, from, to)) return;
  const auto tabs = file_.out<KVTabsButton>("_stackTabs");
  tabs->moveItemAt(from, to);
  // By id, since the places have just shifted.
  if (current_) tabs->selectTabWithTag(current_->groupId());
  tellShownGroup();
}

// The engine reports the values of that stack only, and hardware controllers go along. Both know it by its place.
void KCRackCtlr::tellShownGroup() {
  // Does nothing until there is both a shown stack and a session to tell.
  if (!current_ || !sessionEid()) return;
  const int index = indexOf(current_->groupId());
  setIntProperty(kSessionCurrGroup, index);
  sendEvent(kRmStackSelected, nullptr, Integer::newInteger(mm(), index), mainCtlr()->dispatcherEid());
}

void KCRackCtlr::showGroupAt(int index) {
  if (index >= 0 && index < numGroups()) showGroupStackWithId(groups_[size_t(index)]->groupId(), true);
}

// Pass false for notifyTabs when the tabs themselves reported the choice, and true when it comes
// from elsewhere and the tab has yet to follow. An unknown id leaves the shown stack as it is.
void KCRackCtlr::showGroupStackWithId(int groupId, bool notifyTabs) {
  const int index = indexOf(groupId);
  if (index < 0) return;
  current_ = groups_[size_t(index)];
  file_.out<ui::Box>("_stackBox")->setContentView(current_->bodyView());
  // Needs current_ to be set already, as the preset panel is taken from it.
  showDetail();
  if (notifyTabs) file_.out<KVTabsButton>("_stackTabs")->selectTabWithTag(groupId);
  current_->updateLayout();
  tellShownGroup();
}

void KCRackCtlr::groupNameChanged(KCGroupCtlr& group) {
  file_.out<KVTabsButton>("_stackTabs")->setTitleForItemWithTag(group.groupName(), group.groupId());
}

void KCRackCtlr::groupColorChanged(KCGroupCtlr& group) {
  file_.out<KVTabsButton>("_stackTabs")->setColorForItemWithTag(group.groupColor(), group.groupId());
}

int KCRackCtlr::numGroupsOfType(int type) const {
  return int(std::ranges::count_if(groups_, [type](const auto& group) { return group->groupType() == type; }));
}

// Other stacks are numbered by count, so with two of a type the next is 3. An aux stack is
// numbered by the first bus that no aux stack listens to, so a gap left by a deleted one is filled
// again.
int KCRackCtlr::numberForNewGroup(int type) const {
  if (type != kAuxStack) return numGroupsOfType(type) + 1;
  return 1 + int(firstFreeAuxBus([this](PortRef bus) {
           return std::ranges::any_of(groups_, [bus](const auto& group) {
             if (group->groupType() != kAuxStack) return false;
             const auto input = group->stackCtlr().getModuleCtlrForModId(group->groupInEid().id);
             // A stack whose input module has no controller counts as not using the bus.
             return input && std::ranges::count(input->connectionsOf(quarlo_module::GroupIn::kAudioIn), bus);
           });
         }));
}

// The musician's own stacks stand before the aux stacks that they send to.
int KCRackCtlr::offsetForNewGroup(int type) const {
  // The -1 means at the end, as createGroupCtlrForGroup reads it.
  if (type == kAuxStack) return -1;
  const auto aux = std::ranges::find_if(groups_, [](const auto& group) { return group->groupType() == kAuxStack; });
  // The place of the first aux stack, which then moves back by one: with the clock, one stack and
  // one aux stack this gives 2.
  return aux == groups_.end() ? -1 : int(aux - groups_.begin());
}

void KCRackCtlr::duplicateGroup() {
  // The clock stack is left out, so that a session does not get a second one.
  if (!current_ || current_->groupType() == kClockStack) return;
  setDocEdited(true);
  // Only asks for the copy; groups_ is not touched here.
  sendCommand(ModelEditCommand::newDuplicateGroupCmd(mm(), eid(), sessionEid(), current_->groupEid(), 0));
}

void KCRackCtlr::confirmDeleteGroup() {
  if (!current_ || current_ == groups_.front()) return;  // without its clock nothing would play
  // The stack is captured now, so the answer concerns the one named in the question even if
  // another is shown by then. The command is sent only from this callback.
  confirmController()->runModalWithMessage(
      "Delete Stack \"" + current_->groupName() + "\"?\n(This operation cannot be undone.)", "Delete Stack",
      KCConfirmationCtlr::OkAndCancel, [this, group = current_->groupEid()] {
        setDocEdited(true);
        sendCommand(ModelEditCommand::newDeleteGroupCmd(mm(), eid(), sessionEid(), group, 0));
      });
}

void KCRackCtlr::importStack() {
  // Kept for later imports, so the dialog remembers its category. An empty path means that nothing
  // was chosen.
  if (!importStackCtlr_) importStackCtlr_ = std::make_unique<KCImportStackCtlr>(mainCtlr()->stackLibrary());
  const std::string path = importStackCtlr_->runModal();
  if (!path.empty()) importStackWithPath(path);
}

void KCRackCtlr::importStackWithPath(const std::string& path) {
  if (KCSessionCtlr* session = parentSessionCtlr()) session->setMessage("Importing Stack: " + path);
  setDocEdited(true);
  // The cover goes up before the command is sent and stays until handleEvent gets
  // kStackImportEnded. Without that event the stacks would remain hidden.
  showStackModestyView(std::filesystem::path(path).stem());
  sendCommand(ModelEditCommand::newImportStackFromLibraryCmd(mm(), String::newFromCString(mm(), path), eid(),
                                                             mainCtlr()->dispatcherEid(), modelEid(), 0));
}

void KCRackCtlr::showStackModestyView(const std::string& stackName) {
  if (!modestyCtlr_) modestyCtlr_ = ui::make<KCStackModestyCtlr>(this);
  const auto stacks = file_.out<ui::View>("_stackBox");
  modestyCtlr_->setPrompt("Loading : " + stackName + "\n");
  // The cover is placed in the superview of the stack box, so the box's frame fits it without
  // conversion.
  modestyCtlr_->bodyView()->setFrame(stacks->frame());
  // A second import during the first only changes the prompt; the view is not added twice.
  if (!stacksAreCovered()) stacks->superview()->addSubview(modestyCtlr_->bodyView());
  hideWhatIsCovered(true);
}

void KCRackCtlr::hideWhatIsCovered(bool hide) {
  for (const char* outlet : {"_stackBox", "_presetBox", "_detailTabs"}) file_.out<ui::View>(outlet)->setHidden(hide);
}

void KCRackCtlr::hideStackModestyView() {
  // The end of an import may be reported when no cover is up, and then nothing is to be shown
  // again.
  if (!stacksAreCovered()) return;
  modestyCtlr_->bodyView()->removeFromSuperview();
  hideWhatIsCovered(false);
}

// Whether the cover has a superview is the state itself, so there is no separate flag to keep in
// step.
bool KCRackCtlr::stacksAreCovered() const { return modestyCtlr_ && modestyCtlr_->bodyView()->superview(); }

// Takes out two kinds of event and leaves the rest to the base class: the end of an import, and
// edit commands that carry one of the two I/O flags, which are questions that wait for an answer.
void KCRackCtlr::handleEvent(quarlo_base::Event* event) {
  if (event->getEventType() == quarlo_event::kStackImportEnded) return hideStackModestyView();
  auto* question = dynamic_cast<ModelEditCommand*>(event);
  if (question && question->getFlags() & (quarlo_event::kMecChooseIoConfig | quarlo_event::kMecIoConfigList))
    return answerIoQuestion(question);
  KCController::handleEvent(event);
}

void KCRackCtlr::editViewItem(KVView&) {
  // Ignores which view asked and edits the stack that is shown.
  if (current_) current_->editGroupDetail();
}

void KCRackCtlr::updateForChangedModel() {
  if (current_) current_->updateLayout();
}

void KCRackCtlr::willBeSavedToPath(const std::string& path) {
  // Goes through all stacks, not just the shown one, as each has a state of its own to save.
  for (const auto& group : groups_) {
    group->saveUiState();
    group->stackCtlr().willBeSavedToPath(path);
  }
}

bool KCRackCtlr::usesAudioSamples() const {
  return std::ranges::any_of(groups_, [](const auto& group) { return group->stackCtlr().usesAudioSamples(); });
}

void KCRackCtlr::settingsListUpdatedForModule(const std::string& folder) {
  for (const auto& group : groups_) group->stackCtlr().settingsListUpdatedForModule(folder);
}

// Searches the stacks in order and gives null when none has an editor for the module, so callers
// must check.
ui::Ref<KCModuleCtlr> KCRackCtlr::getModuleCtlrForModId(int moduleId) const {
  for (const auto& group : groups_)
    if (const auto editor = group->stackCtlr().getModuleCtlrForModId(moduleId)) return editor;
  return nullptr;
}

KCBrowserCtlr& KCRackCtlr::browserCtlr() {
  // Made at the first use. Code that only wants to keep an existing browser up to date tests
  // browserCtlr_ instead, so as not to create one.
  if (!browserCtlr_) browserCtlr_ = ui::make<KCBrowserCtlr>(*this);
  return *browserCtlr_;
}

void KCRackCtlr::showBrowser(bool shown) {
  // The flag doubles as the index of the tab: false is Presets, true is Browser.
  file_.out<KVTabsButton>("_detailTabs")->setIntValue(shown);
  showDetail();
}

void KCRackCtlr::showDetail() {
  const auto box = file_.out<ui::Box>("_presetBox");
  // Tested before current_, because the browser can be shown without a stack.
  if (file_.out<KVTabsButton>("_detailTabs")->intValue()) return box->setContentView(browserCtlr().bodyView());
  if (!current_) return box->removeAllSubviews();
  box->setContentView(current_->groupPresetCtlr().boxView());
  // After the panel has been placed in the box, since the strip is chosen and laid out by the
  // panel's height and width.
  current_->groupPresetCtlr().layoutMixStrip();
}

void KCRackCtlr::focusModuleCtlr(KCModuleCtlr& editor, BrowseMode mode, bool autoLoad) {
  browserCtlr().setBrowseMode(mode, &editor);
  // Only ever switches it on here; with autoLoad false the browser keeps its present setting.
  if (autoLoad) browserCtlr().setAutoLoad(true);
  showBrowser(true);
}

std::string KCRackCtlr::getPasteboardDataForItemForTabsButton(int item, int) {
  if (item < 0 || item >= numGroups()) return {};
  // Eight raw bytes: the stack's id and then its tab, each as a 32-bit number in the byte order of
  // the machine. The length is passed explicitly because the bytes contain zeros.
  const uint32_t stackAndTab[] = {uint32_t(groups_[size_t(item)]->groupId()), uint32_t(item)};
  return {reinterpret_cast<const char*>(stackAndTab), sizeof stackAndTab};
}

void KCRackCtlr::groupTabMovedFrom(int from, int to, int, int) {
  // Neither may a stack be dropped before the clock nor the clock be dragged away, and a drop at
  // the same place is no edit.
  if (from == to || from <= 0 || to <= 0) return;  // the first stack has the clock
  setDocEdited(true);
  sendCommand(ModelEditCommand::newMoveGroupCmd(mm(), eid(), sessionEid(), from, to, 0));
}

void KCRackCtlr::viewChangedIntValue(int tag, int value) {
  // The tabs carry stack ids as tags, so the value is an id and not a place. The tab is already
  // selected and need not be told.
  if (tag == StackTabs) return showGroupStackWithId(value, false);
  if (tag == DetailTabs) return showBrowser(value);
  if (tag != LibraryMenu) return;
  // Any value but Advanced is stored as the standard library, which keeps the index within
  // kLibraryNames.
  mainCtlr()->settings().set(kLibrarySetting, kLibraryNames[value == Advanced ? Advanced : Standard]);
  setupModuleTree();
}

void KCRackCtlr::animate(int blinkPhase) {
  if (current_) current_->animate(blinkPhase);
  // Tests the pointers directly, so that a blink does not create a browser or an undo window.
  if (browserCtlr_) browserCtlr_->animate(blinkPhase);
  if (undoHistoryCtlr_) undoHistoryCtlr_->update();
}

void KCRackCtlr::handleAudioMetering(const ParamValueArray& levels, int mode) {
  // The array holds records of kSize values one after the other. The bound is written as a sum
  // because subtracting from the size of an empty array could wrap around; an incomplete record at
  // the end is skipped.
  for (unsigned i = 0; i + LevelRecord::kSize - 1 < levels.size(); i += LevelRecord::kSize)
    if (KCGroupCtlr* group = groupCtlrForGroup(levels.get(i + LevelRecord::kSource).asInt()))
      group->meterAudioForMode(mode, levels.get(i + LevelRecord::kDecibels).asFloat(),
                               levels.get(i + LevelRecord::kChannel).asInt());
}

void KCRackCtlr::handleMidiMetering(const ParamValueArray& events, int mode) {
  using Record = MidiActivityRecord;
  for (unsigned i = 0; i + Record::kSize - 1 < events.size(); i += Record::kSize)
    if (KCGroupCtlr* group = groupCtlrForGroup(events.get(i + Record::kStack).asInt()))
      group->meterMidiForMode(mode,
                              {events.get(i + Record::kType).asInt(), events.get(i + Record::kNumber).asInt(),
                               events.get(i + Record::kValue).asFloat(), events.get(i + Record::kChannel).asInt() - 1});
}

// Dialogs, menu and keys ----------------------------------------------------------------------------------------------

KCPresetDetailCtlr* KCRackCtlr::presetDetailCtlr() {
  if (!presetDetailCtlr_) presetDetailCtlr_ = std::make_unique<KCPresetDetailCtlr>();
  return presetDetailCtlr_.get();
}

KCGroupDetailCtlr* KCRackCtlr::groupDetailCtlr() {
  if (!groupDetailCtlr_) groupDetailCtlr_ = std::make_unique<KCGroupDetailCtlr>();
  return groupDetailCtlr_.get();
}

void KCRackCtlr::menuChosen(int command) {
  // Commands that work on the rack itself, and so also without a shown stack.
  static const std::map<int, void (KCRackCtlr::*)()> kOfRack{{kUndo, &KCRackCtlr::undo},
                                                             {kRedo, &KCRackCtlr::redo},
                                                             {kUndoHistory, &KCRackCtlr::showUndoHistoryWindow},
                                                             {kImportLibraryStack, &KCRackCtlr::importStack},
                                                             {kAddModulation, &KCRackCtlr::performAddModulation}};
  // Commands for the shown stack. They do nothing while there is none.
  static const std::map<int, void (KCGroupCtlr::*)()> kOfStack{{kEditStack, &KCGroupCtlr::editGroupDetail},
                                                               {kExportStackFile, &KCGroupCtlr::exportGroup},
                                                               {kImportModuleFile, &KCGroupCtlr::importModule},
                                                               {kSwitchStackTab, &KCGroupCtlr::tabNavigation},
                                                               {kScrollStackToTop, &KCGroupCtlr::scrollStackToTop},
                                                               {kNextPreset, &KCGroupCtlr::nextPreset},
                                                               {kPrevPreset, &KCGroupCtlr::prevPreset},
                                                               {kEditPreset, &KCGroupCtlr::editCurrPreset}};
  if (const auto found = kOfRack.find(command); found != kOfRack.end()) return (this->*found->second)();
  if (const auto found = kOfStack.find(command); found != kOfStack.end() && current_) ((*current_).*found->second)();
}

void KCRackCtlr::controllerWantsKeyboardFocus(KCController& who) {
  // The former holder is told before the new one, so that two controllers do not both think they
  // have the keyboard. One that asks again does not lose it in between.
  if (const auto before = keyboardFocus_.lock(); before && before.get() != &who) before->setKeyboardFocus(false);
  keyboardFocus_ = who.ref<KCController>();
  who.setKeyboardFocus(true);
}

bool KCRackCtlr::playKey(const ui::Event& event, bool isDown) {
  // Only presses are filtered. A release always goes on, so a key that was held when Control went
  // down can still be let go.
  if (isDown && (event.keys.empty() || event.mods & (ui::Control | ui::Option | ui::Command))) return false;
  if (const auto player = keyboardFocus_.lock()) {
    player->handleKeyEvent(event, isDown);
    // With a controller in focus the key counts as used, whatever that controller did with it.
    return true;
  }
  // Without a player only fresh presses from '!' to '~' go to the engine; repeats, releases, the
  // space and control characters are left to others. keys is not empty here, as the first line has
  // ruled that out for presses.
  if (!isDown || event.repeat || event.keys.front() <= ' ' || event.keys.front() > '~') return false;
  sendEvent(kKeyPressed, nullptr, Integer::newInteger(mm(), int(event.keys.front())), mainCtlr()->engineEid());
  return true;
}

void KCRackCtlr::keysWereLost() {
  if (const auto player = keyboardFocus_.lock()) player->keysWereLost();
}

// The library ---------------------------------------------------------------------------------------------------------

void KCRackCtlr::setProtoTreeList(ArrayList* catalogue) {
  // Cloned so that it can be read again each time the library menu changes, after the caller's
  // list may be gone.
  catalogue_ = cloneOf(catalogue);
  setupModuleTree();
  // A browser that is made later does not need this call.
  if (browserCtlr_) browserCtlr_->buildAuTrees();
}

// Only what has a panel is offered. A hosted unit is described once it is first used.
void KCRackCtlr::setupModuleTree() {
  // The library menu can be used before a catalogue has arrived.
  if (!catalogue_) return;
  moduleTree_.read(
      *catalogue_, file_.out<KVMenuButton>("_libraryMenu")->selectedItemTitle(), [this](const std::string& refString) {
        const ModuleMeta* meta = mainCtlr()->getModuleMeta(refString);
        if (!meta) return true;
        const std::string editor = textOf(meta->controllerClassName);
        // An empty or unknown class name matches no editor, and the module is left out of the
        // tree.
        return std::ranges::any_of(editorClasses(), [&](const EditorClass& c) { return editor == c.name; });
      });
  file_.out<ui::OutlineView>("_libraryOutline")->reload();
}

// New modules ---------------------------------------------------------------------------------------------------------

void KCRackCtlr::sendEdit(ModelEditCommand* command, int offset, unsigned modFlags) {
  command->setIndex(quarlo_module::kWhereItBelongs);
  // The neighbour is given by its id and not by its place, while the index leaves the exact place
  // to the receiver.
  command->setIndex2(current_->stackCtlr().moduleIdAt(offset));
  // Either the Option key or the setting is enough to leave the new module unconnected.
  const bool unconnected = modFlags & ui::Option || mainCtlr()->settings().flag("DisableAutoRouting").value_or(false);
  command->setFlags(unconnected ? unsigned(kMecNoAutoConnect) : 0u);
  ArrayList* presets = ArrayList::newArray(mm(), 2);
  // The order is fixed: first the number of presets, then the current one.
  presets->add(Integer::newInteger(mm(), current_->numPresets()));
  presets->add(Integer::newInteger(mm(), current_->currPresetNum()));
  command->setArg2(presets);
  sendCommand(command);
}

void KCRackCtlr::insertModuleWithRef(const std::string& refString, int offset, unsigned modFlags,
                                     ArrayList* extraEvents) {
  if (!current_) return;
  setDocEdited(true);
  auto* command = ModelEditCommand::newCreateModuleCmd(mm(), String::newFromCString(mm(), refString), eid(),
                                                       mainCtlr()->dispatcherEid(), current_->groupEid(), 0);
  const int sameKind = current_->stackCtlr().getNumModsWithSimilarRefString(refString);
  // Tells modules of one kind apart: the first gets no suffix, the second "-2", the third "-3".
  if (sameKind) command->setArg(String::newFromCString(mm(), "-" + std::to_string(sameKind + 1)));
  command->setExtraEvents(extraEvents);
  sendEdit(command, offset, modFlags);
}

void KCRackCtlr::insertModuleWithPath(const std::string& path, const std::string& refString, int offset,
                                      unsigned modFlags) {
  if (!current_) return;
  setDocEdited(true);
  sendEdit(ModelEditCommand::newLoadModuleCmd(mm(), String::newFromCString(mm(), path), eid(),
                                              mainCtlr()->dispatcherEid(), current_->groupEid(), 0),
           offset, modFlags);
}

// Modulation ----------------------------------------------------------------------------------------------------------

void KCRackCtlr::performAddModulation() {
  if (!current_) return;
  if (!addModulationCtlr_) addModulationCtlr_ = std::make_unique<KCAddModulationCtlr>();
  // A cancelled dialog adds nothing.
  if (!addModulationCtlr_->runModalForGroup(current_->stackCtlr())) return;
  const auto target = current_->stackCtlr().getModuleCtlrForModId(addModulationCtlr_->targetModId());
  // The dialog gives only ids, so module and parameter are looked up again; if either cannot be
  // found nothing is inserted.
  const ParamMeta* meta = target ? target->paramMetaForParamId(addModulationCtlr_->targetParamId()) : nullptr;
  if (meta) insertModulation(*target, *meta, addModulationCtlr_->targetParamIndex());
}

void KCRackCtlr::addModulationTo(KCModuleCtlr& target, const ParamMeta& meta, int index) {
  if (!addModulationCtlr_) addModulationCtlr_ = std::make_unique<KCAddModulationCtlr>();
  if (addModulationCtlr_->runModalForParam(target, meta, index))
    insertModulation(target, meta, addModulationCtlr_->targetParamIndex());
}

// Right before the target, so that it is rendered first.
void KCRackCtlr::insertModulation(KCModuleCtlr& target, const ParamMeta& meta, int oneBasedIndex) {
  // Reads the choices of the dialog's last run, so both callers have to run it first and get here
  // only when it was accepted.
  const auto& dialog = *addModulationCtlr_;
  const auto types = dialog.modRefStringArray();
  if (types.empty()) return;
  using namespace quarlo_module;
  using Values = std::vector<std::pair<unsigned, ParamValue>>;
  // Collects the settings that travel with the command that creates the module. Their target is
  // left blank, since the module has no id yet.
  const auto eventsOf = [this](const std::string& type, const Values& values, const std::string& comment) {
    const ModuleMeta* meta = mainCtlr()->getModuleMeta(type);
    // One more than the values, for the comment that closes the list.
    ArrayList* events = ArrayList::newArray(mm(), values.size() + 1);
    for (const auto& [id, value] : values)
      if (meta && meta->getParamMetaForParamId(id))  // not all modulators have all of them
        events->add(ParamChangeCommand::newSetParamCmd(mm(), eid(), {}, id, 0, value, 0));
    events->add(PropertyCommand::newSetPropertyCmd(mm(), eid(), {}, quarlo_model::kPropComment, nullptr,
                                                   String::newFromCString(mm(), comment)));
    return events;
  };
  // At least 1, so a target at place 0 does not put the new module before the stack's first one.
  const int position = std::max(current_->stackCtlr().positionOf(target.moduleEid()), 1);
  if (types.size() > 1) {
    // A second type is a partner that triggers the modulator, here once a beat. It is sent before
    // the modulator and with the same position.
    insertModuleWithRef(types[1], position, 0,
                        eventsOf(types[1], {{kSeqClockDivModeID, music::kOneBeatDiv}}, "Trigger Envelope"));
  }
  Values values{{kModFirstVoiceMute, 0},
                {kModTargetModule, target.moduleId()},
                {kModTargetParam, int(meta.paramId)},
                {kModTargetIndex, oneBasedIndex},
                {ParamMod::kAutoScale, 0}};
  // A target with whole numbers gets quantizing as well; eventsOf leaves these two out for
  // modulators that do not have them.
  if (meta.type == kIntParam) values.insert(values.end(), {{kSeqQuantizeFlagID, 1}, {ControlSeq::kInterpolation, 1}});
  // The choice of the parameter sets the range too: ours comes after it.
  values.insert(values.end(), {{kModMin, dialog.minParamValue()}, {kModMax, dialog.maxParamValue()}});
  const std::string comment = "Modulate " + target.moduleName() + " : " + textOf(meta.displayName);
  insertModuleWithRef(types[0], position, 0, eventsOf(types[0], values, comment));
}

// The user's steps ----------------------------------------------------------------------------------------------------

void KCRackCtlr::registerUndoableCommand(const UndoableEdit& edit, const std::string& description) {
  undoList_.add(edit, description, ui::App::gesture());
}

void KCRackCtlr::send(const UndoList::Commands& commands) {
  // With nothing to undo or redo the document is not marked as changed.
  if (!commands.empty()) setDocEdited(true);
  for (const auto& command : commands) {
    command->setRefNum(0);  // for all panels, ours too
    // Not every property is echoed: the controller that set it asks for it, and so moves its control.
    PropertyCommand* question = nullptr;
    if (const auto* set = dynamic_cast<const PropertyCommand*>(command.get())) {
      // Asked in the name of the controller that made the change, so that the answer reaches its
      // control. The argument is the same number as in the command that sets the value.
      question = PropertyCommand::newGetPropertyCmd(mm(), set->getSourceEid(), set->getTargetEid(), set->propertyId,
                                                    Integer::newInteger(mm(), intOf(set->getArg())));
      // The index is not among the arguments above and has to be copied, or the question would not
      // be about the same element.
      question->setIndex(set->getIndex());
    }
    sendCommand(command);
    // After the change, so that the answer holds the new value.
    if (question) sendCommand(question);
  }
}

void KCRackCtlr::showUndoHistoryWindow() {
  if (!undoHistoryCtlr_) undoHistoryCtlr_ = std::make_unique<KCUndoHistoryCtlr>(*this);
  undoHistoryCtlr_->show();
}

void KCRackCtlr::closeUndoHistoryWindow() {
  // Only hidden and kept for the next time; closing a window that was never opened does nothing.
  if (undoHistoryCtlr_) undoHistoryCtlr_->hide();
}

void KCRackCtlr::undo() { send(undoList_.undo()); }
void KCRackCtlr::redo() { send(undoList_.redo()); }

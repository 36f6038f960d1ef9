/*
 * Answers a grid's events for one player: messages from the dispatch come in through handleEvent,
 * change the mode, the current module or its page, and leave colors in drawn_. render() sends
 * drawn_ on and empties it, so drawing functions never talk to the device themselves. A module's
 * page takes a longer path: requestRedraw sends a command away, handleOfflineEvent paints the
 * page, and takeRedraw puts the result into drawn_ for the next render. Pads, pedals and wheel
 * that are still held are tracked here, and must be released before the module or page that saw
 * them is exchanged.
 */
#include "model/remote/grid/grid_remote_manager.h"

#include <algorithm>

#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/offline_command.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

using namespace music;
using namespace quarlo_event;

namespace {

// Two blocks share a column of the grid: with eight rows, rows 0 to 3 belong to one stack and rows
// 4 to 7 to another.
constexpr unsigned kModulesInBlock = kGridSize / 2;

// A type missing from the table gets kAmberLow, so its pad still differs from an empty slot, which
// rackNavColorAt leaves at kPadOff.
unsigned rackNavColorForModule(const StandardModule& module) {
  constexpr std::pair<uint32_t, PadColor> kByType[] = {
      {typeCode("mono"), kRedFull},   {typeCode("poly"), kGreenFull}, {typeCode("dseq"), kYellowFull},
      {typeCode("chsq"), kAmberFull}, {typeCode("mxsq"), kGreenFull}, {typeCode("cseq"), kRedLow},
      {typeCode("gseq"), kGreenLow},  {typeCode("keyb"), kYellowFull}};
  for (const auto& [type, color] : kByType)
    if (module.getTypeCode() == type) return color;
  return kAmberLow;
}

}  // namespace

// Events --------------------------------------------------------------------------------------------------------------

void GridRemoteManager::handleEvent(Event* event) {
  // Grid messages are picked out by class before the switch on type, so the cases below see just
  // the other kinds of event.
  if (const auto* message = dynamic_cast<LaunchpadMessage*>(event)) return handleGridMessage(*message);
  switch (event->getEventType()) {
    case kLpadOfflineRedraw:
      return takeRedraw(*event);
    case kLpadAddLinkage:
      // Without a current module the linkage is dropped. A value that is no String reaches the
      // hook as null.
      if (const auto* message = dynamic_cast<StandardMessage*>(event); message && getCurrModule())
        getCurrModule()->gr_addSlaveLinkage(*this, dynamic_cast<String*>(message->getValue()));
      return;
    case kRmToggleTransport:
      return toggleTransport();
    case kRmToggleMainRecord:
      return toggleMainRecord();
    case kRmToggleRtaRecording:
      return toggleRtaRecording();
    case kRmToggleRtaModulePlayback:
      return toggleModuleRtaPlayback();
    case kRmExitPlaylistLoop:
      return exitCurrPlaylistLoop();
    case kRmUndo:
      return undo();
    case kRmRedo:
      return redo();
    case kRmStackActive:  // a grid stays where its player put it
      return;
    case kRmDisabled:
    case kRmFocusLost:
      // Done before the base class hears of the event, so that the releases go to the module that
      // saw the presses.
      releaseHeldPads();
      releasePedals();
      [[fallthrough]];
    default:
      RemoteManager::handleEvent(event);
  }
}

// The message's fields change meaning with its type: rowNum may be a row, a mode, a sub-mode or a
// preset part, and isNoteOn may be a press or the section. The pad built here makes sense for the
// pad messages alone.
void GridRemoteManager::handleGridMessage(const LaunchpadMessage& message) {
  const GridPad pad{message.rowNum, message.colNum};
  switch (message.getEventType()) {
    case kLpadSetActive:
      releaseHeldPads();
      // No top button counts as held across a change of the active manager.
      topButtons_.reset();
      return setActive(message.colNum);
    case kLpadSetMode:
      // Not setMode(), which would answer this message by sending kLpadSetMode to the dispatch
      // again.
      basicSetMode(GridMode(message.rowNum));
      if (mode_ != GridMode::kRackNav) notifySessionUI();
      if (mode_ == GridMode::kRackEdit) notifyGroupUI();
      return;
    case kLpadTopButton:
      topButtons_[message.colNum] = message.isNoteOn;
      return;
    case kLpadUpdateFullGridForPresetMode:
      presetPart_ = message.rowNum;
      section_ = message.isNoteOn;
      return updateStacks();
    case kLpadUpdateFullGridForMixerMode:
      mixerSubMode_ = MixerSubMode(message.rowNum);
      section_ = message.isNoteOn;
      return updateStacks();
    case kLpadUpdateFullGridForRackNavMode:
      // colNum is either the mark for the whole grid or the number of one block.
      if (message.colNum == LaunchpadMessage::kWholeGrid) return updateFullGridForRackNavMode();
      return updateGridColForRackNavMode(message.colNum);
    case kLpadUpdateFullGridForRackEditMode:
      return updateFullGridForRackEditMode();
    case kLpadPresetPad:
      return handlePresetGridBtn(pad);
    case kRmPlaylistExitLoop:
      return handlePlaylistToggleExitLoop(pad.column);
    case kLpadMixerPad:
      return handleMixerGridBtn(pad);
    case kLpadMixerKnob:
      return handleMixerGridKnob(message.rowNum, message.colNum, message.isNoteOn);
    case kLpadMasterVolumeKnob:
      return handleMixerMainVolumeKnob(float(message.colNum), message.isNoteOn);
    case kLpadSnapshot:
      return snapshotCurrGroup();
    case kLpadRackNavPad:
      return handleRackNavGridBtn(pad);
    case kLpadRackNavAway:
      // Leaves kRackEdit without a module: a redraw then gives a blank picture, and pads are
      // ignored by the default case below until a module is chosen.
      setCurrModule(nullptr);
      return setMode(GridMode::kRackEdit);
    default:
      // Module messages that arrive in another mode, or with no module, are dropped here;
      // handleRackEditEvent and what it calls rely on this check and use getCurrModule() without
      // testing it.
      if (getCurrModule() && mode_ == GridMode::kRackEdit) handleRackEditEvent(*getCurrModule(), message);
  }
}

void GridRemoteManager::basicSetMode(GridMode mode) {
  releaseHeldPads();
  centreWheel();
  // Colors not yet sent belong to the mode being left, and sendPicture would label them with the
  // new one. Setting the same mode again keeps them.
  if (std::exchange(mode_, mode) != mode) drawn_ = {};
}

void GridRemoteManager::setMode(GridMode mode) {
  basicSetMode(mode);
  // The dispatch keeps a mode of its own, which has to follow when the change starts on this side.
  sendMessageToGridDispatch(kLpadSetMode, unsigned(mode));
}

void GridRemoteManager::sendMessageToGridDispatch(unsigned type, unsigned row) {
  sendMessageToRemoteDispatch(LaunchpadMessage::newMessage(mm(), type, row));
}

void GridRemoteManager::notifySessionUI() {
  if (getSession()) getSession()->setRemoteCtlrMode(int(mode_));
}

// The model changes ---------------------------------------------------------------------------------------------------

void GridRemoteManager::addSession(Session* session) {
  RemoteManager::addSession(session);
  if (!session || !getEnabled()) return;
  resetController();
  setMode(GridMode::kRackNav);
}

void GridRemoteManager::removeSession(Session* session) {
  if (session != getSession()) return;
  // Read before the base class lets go of the session, because the current module may be gone
  // afterwards.
  const bool hadModule = getCurrModule();
  RemoteManager::removeSession(session);
  if (getEnabled()) resetController();
  showWhatIsLeft(hadModule);
}

// A plug-in's stack comes after its manager has signed in, and anew with each state that the host gives it.
void GridRemoteManager::addGroup(Group* group) {
  RemoteManager::addGroup(group);
  handleSessionGroupUpdate();
}

void GridRemoteManager::removeGroup(Group* group) {
  const bool hadModule = getCurrModule();
  RemoteManager::removeGroup(group);
  showWhatIsLeft(hadModule);
}

// hadModule tells the state before the removal. Someone who was editing a module is taken back to
// kRackNav; in all other cases the mode stays and its view is drawn anew.
void GridRemoteManager::showWhatIsLeft(bool hadModule) {
  if (!getEnabled()) return;
  hadModule&& mode_ == GridMode::kRackEdit ? setMode(GridMode::kRackNav) : handleSessionGroupUpdate();
}

void GridRemoteManager::resetController() {
  // Unsent colors are dropped for every model, even one that needs no reset message.
  drawn_ = {};
  if (!model().resetWithProject) return;
  // Controller values are fractions of the highest data byte, 127, so these two messages carry 0
  // and then 1.
  for (const float value : {0.f, 1.f / midi::kHighestDataByte})
    queueMidiOutput(MidiEvent::newCcEvent(mm(), 0, 0, value));
  sendMidiIfNeeded();
}

void GridRemoteManager::setCurrModule(StandardModule* module) {
  // Has to come before the change: handOverPad tells whichever module is current, and the new one
  // never saw these presses.
  releaseHeldPads();
  // Choosing the same module again leaves its pedals down, so sustained notes go on.
  if (module != getCurrModule()) releasePedals();
  place_ = module ? module->getModuleRemoteInfo(this) : nullptr;
  RemoteManager::setCurrModule(module);
}

void GridRemoteManager::handleCurrModuleRemoved() {
  if (mode_ == GridMode::kRackEdit) setMode(GridMode::kRackNav);
}

void GridRemoteManager::handleSessionGroupUpdate() {
  mode_ == GridMode::kRackNav ? updateFullGridForRackNavMode() : updateStacks();
}

void GridRemoteManager::modulesChanged() {
  if (mode_ == GridMode::kRackNav) updateFullGridForRackNavMode();
}

// Drawing -------------------------------------------------------------------------------------------------------------

void GridRemoteManager::updateGridBtn(unsigned row, unsigned column, unsigned color) {
  drawn_.set({row, column}, color);
  // Remembered for sendPicture, which reports single pads as output on a classic model but not
  // whole pictures or columns.
  drewSinglePads_ = true;
}

void GridRemoteManager::updateGridCol(unsigned column, const GridColumn& colors) {
  for (unsigned row = 0; row < kGridSize; ++row) drawn_.set({row, column}, colors[row]);
}

void GridRemoteManager::sendPicture() {
  if (!drawn_.changed) return;
  if (draws()) sendMessageToRemoteDispatch(GridColorsMessage::newMessage(mm(), mode_, drawn_));
  // The exchange stands first so that the flag is cleared on all models, not just the classic one.
  if (std::exchange(drewSinglePads_, false) && model().isClassic) outputWasSent();
  // Emptied even if this manager doesn't draw at present; old colors must not turn up once it
  // does.
  drawn_ = {};
}

void GridRemoteManager::render(RenderContext* context) {
  // 50 ms between redraws, so redrawSoon_ leads to at most about twenty a second. redrawNow_ skips
  // this wait and the throttle.
  constexpr uint64_t kBetweenRedrawsNs = 50'000'000;
  RemoteManager::render(context);
  // Comes before sendPicture, so that what it draws leaves in the same render.
  if (draws() && mode_ == GridMode::kPresets) followPresets();
  sendPicture();
  // While a page is out being drawn, the hold timer waits too, and the redraw flags stay set for a
  // render after its return.
  if (!draws() || mode_ != GridMode::kRackEdit || redrawIsOut_) return;
  checkGridBtnDownTimer();
  const bool hasRested = now() - lastRedrawNs_ >= kBetweenRedrawsNs && !needToThrottle();
  if (redrawNow_ || (redrawSoon_ && hasRested && !editIsInProgress())) requestRedraw();
}

// Navigation ----------------------------------------------------------------------------------------------------------

// Sixteen stacks, each with a block of four pads. The project's first has the clock.
StandardModule* GridRemoteManager::moduleAtGridIndexes(GridPad pad) {
  // With eight columns, the pad at row 5, column 2 asks for getGroup(2, 9), and then for the
  // second module there that supports the grid. The 1 steps over the clock's stack. A plug-in has
  // one stack, so its column doesn't matter.
  const Group* stack = isPlugin() ? getCurrGroup() : getGroup(pad.column, 1 + kGridSize * (pad.row / kModulesInBlock));
  unsigned before = pad.row % kModulesInBlock;
  // Modules without grid support take up no pad: before counts down just for those that have it. A
  // missing stack or too few modules ends in null.
  for (unsigned i = 0; stack && i < stack->getNumModules(); ++i)
    if (stack->getModule(i)->gr_SupportsGridRemote(this) && before-- == 0) return stack->getModule(i);
  return nullptr;
}

unsigned GridRemoteManager::rackNavColorAt(GridPad pad) {
  const StandardModule* module = moduleAtGridIndexes(pad);
  return module ? rackNavColorForModule(*module) : unsigned(kPadOff);
}

void GridRemoteManager::updateFullGridForRackNavMode() {
  if (mode_ != GridMode::kRackNav) return;
  // A plug-in has one block of a shared grid, and a full picture from it would blank its
  // neighbours. It asks the dispatch instead, and draws its own part in
  // updateGridColForRackNavMode.
  if (isPlugin()) return sendMessageToGridDispatch(kLpadUpdateFullGridForRackNavMode);
  drawn_ = GridPicture::blank();
  for (unsigned i = 0; i < kGridPads; ++i) drawn_.pads[i] = rackNavColorAt(GridPad::at(i));
  updateLcdForStacks(kLpadRackNavDisplay);
}

void GridRemoteManager::updateGridColForRackNavMode(unsigned block) {
  for (unsigned i = 0; mode_ == GridMode::kRackNav && i < kModulesInBlock; ++i) {
    // Blocks count along the upper half first, then the lower: block 10 is column 2, rows 4 to 7.
    const GridPad pad{block / kGridSize * kModulesInBlock + i, block % kGridSize};
    drawn_.set(pad, rackNavColorAt(pad));
  }
}

void GridRemoteManager::handleRackNavGridBtn(GridPad pad) {
  StandardModule* module = moduleAtGridIndexes(pad);
  if (!module) return;
  // The old module gets its releases before it hears gr_RackNavAway, and both come before the
  // current module changes.
  releaseHeldPads();
  if (getCurrModule()) getCurrModule()->gr_RackNavAway(this);
  if (!isPlugin()) setCurrGroup(dynamic_cast<Group*>(module->getGroup()), 0);
  setCurrModule(module);
  module->gr_RackNavTo(this);
  setMode(GridMode::kRackEdit);
}

// A module's pages ----------------------------------------------------------------------------------------------------

void GridRemoteManager::handleRackEditEvent(StandardModule& module, const LaunchpadMessage& message) {
  // Pads and wheel are let go before the turn, so that the page that saw them go down also sees
  // them come up. A turn that returns false, as at the last page, draws nothing.
  const auto turnPage = [this](auto turn) {
    releaseHeldPads();
    centreWheel();
    if (turn()) updateFullGridForRackEditMode();
  };
  switch (message.getEventType()) {
    case kLpadRackEditPad:
      return handleRackEditGridBtn({message.rowNum, message.colNum}, message.isNoteOn, message.velocity);
    case kLpadRackEditKnob:
      module.gr_HandleGridKnob(this, message.rowNum, message.colNum, message.isNoteOn);
      return module.setSessionChanged();
    case kLpadRackEditScene:
      // A scene button may change the page when pressed; its release leaves held pads alone.
      if (message.isNoteOn) releaseHeldPads();
      if (module.gr_HandleSceneButton(this, message.rowNum, message.isNoteOn)) updateFullGridForRackEditMode();
      return;
    case kLpadIncrementPart:
      return turnPage([&] { return module.gr_IncrementPart(this); });
    case kLpadDecrementPart:
      return turnPage([&] { return module.gr_DecrementPart(this); });
    case kLpadIncrementSection:
      return turnPage([&] { return module.gr_IncrementSection(this); });
    case kLpadDecrementSection:
      return turnPage([&] { return module.gr_DecrementSection(this); });
    case kLpadShowEditMenu:
      return turnPage(
          [&] { return module.gr_HasRackEditMenu(this) && module.gr_SetEditPage(this, GridHooks::kEditMenuPage); });
  }
}

void GridRemoteManager::handleRackEditGridBtn(GridPad pad, bool pressed, float velocity) {
  if (heldPads_[pad.index()] == pressed) return;  // it went down on another page, or the device repeats itself
  if (fineAdjust_) {
    // Pads in the adjusting column keep the mode on. Any other ends it, including the release of
    // the held pad itself, which always lies in a different column.
    if (pad.column != fineAdjust_->column) exitRackEditFineAdjustMode();
  } else if (pressed && (!model().isClassic || getCurrModule()->gr_needsGridButtonTimer())) {
    // Starts the wait for fine adjustment, which checkGridBtnDownTimer ends. A later press takes
    // the place of an earlier one. On a classic model the module has to ask for the timer.
    hold_ = {pad, now()};
  } else {
    // Letting go of any pad cancels the wait, even if it isn't the one being timed.
    hold_.reset();
  }
  handOverPad(pad, pressed, velocity);
  getCurrModule()->setSessionChanged();
}

void GridRemoteManager::handOverPad(GridPad pad, bool pressed, float velocity) {
  // Set before the hook runs, so that a release of all pads from within it doesn't hand over this
  // same release twice.
  heldPads_[pad.index()] = pressed;
  getCurrModule()->gr_HandleGridButton(this, pad, pressed, velocity);
  lastHeld_ = pressed ? std::optional(pad) : std::nullopt;
}

// Call this while the module and page that saw the presses are still current. The device's own
// releases come later and are then ignored, as heldPads_ already has those pads up.
void GridRemoteManager::releaseHeldPads() {
  exitRackEditFineAdjustMode();
  for (unsigned i = 0; heldPads_.any() && i < kGridPads; ++i)
    if (heldPads_[i]) handOverPad(GridPad::at(i), false, 0);
}

void GridRemoteManager::handleWrappedMidiEvent(MidiEvent* event) {
  if (event->getEventType() == kControlChange && size_t(event->getCcNum()) < heldPedals_.size()) {
    // With no module to hear it, a pedal counts as up, and no release is owed for it.
    heldPedals_[size_t(event->getCcNum())] = getCurrModule() && event->getCcValue() > 0;
    pedalChannel_ = event->getChannel();
  }
  if (event->getEventType() == kPitchWheel)
    bentChannel_ = event->getBendAmount() != 0 ? std::optional(event->getChannel()) : std::nullopt;
  RemoteManager::handleWrappedMidiEvent(event);
}

// The module won't hear it go back.
void GridRemoteManager::centreWheel() {
  // The zero bend passes through handleWrappedMidiEvent, which clears bentChannel_, so a second
  // call does nothing.
  if (bentChannel_) handleWrappedMidiEvent(MidiEvent::newPitchWheelEvent(mm(), *bentChannel_, 0));
}

// The module won't hear them come up: its notes would be sustained for good.
void GridRemoteManager::releasePedals() {
  centreWheel();
  // Each release clears its own bit on its way through handleWrappedMidiEvent, so the loop stops
  // after the last held pedal.
  for (unsigned pedal = 0; heldPedals_.any() && pedal < heldPedals_.size(); ++pedal)
    if (heldPedals_[pedal]) handleWrappedMidiEvent(MidiEvent::newCcEvent(mm(), pedalChannel_, pedal, 0));
}

void GridRemoteManager::checkGridBtnDownTimer() {
  constexpr uint64_t kHoldNs = 300'000'000;
  if (!hold_ || now() - hold_->sinceNs < kHoldNs) return;
  // The hold is used up here, so one press is tried once, even if the module then turns out not to
  // support fine adjustment.
  const GridPad pad = std::exchange(hold_, std::nullopt)->pad;
  if (!getCurrModule()->gr_CurrModeSupportsFineAdjust(this)) return;
  // The adjusting column lies half a grid away, wrapping round: a pad in column 6 gets (6 + 4) % 8
  // = 2.
  fineAdjust_ = {pad, (pad.column + kGridSize / 2) % kGridSize};
  updateFullGridForRackEditMode();
}

void GridRemoteManager::exitRackEditFineAdjustMode() {
  hold_.reset();
  // Redraws just when the mode was on, as releaseHeldPads comes through here on every call.
  if (std::exchange(fineAdjust_, std::nullopt)) updateFullGridForRackEditMode();
}

// A whole page is drawn on the dispatcher's thread, while the model is held still; one at a time. It comes back here,
// so that it reaches the device in order with all else.
void GridRemoteManager::requestRedraw() {
  // Cleared before the page is drawn, so that a change made meanwhile sets them again and gets its
  // own redraw.
  redrawNow_ = redrawSoon_ = false;
  lastRedrawNs_ = now();
  if (!getCurrModule()) {
    // Nothing to ask a module for, so the blank picture is ready at once and no command goes out.
    drawn_ = GridPicture::blank();
    return;
  }
  auto* command = OfflineCommand::newOfflineCmd(mm(), getEntityId(), engine().getDispatcherEid(),
                                                engine().getEntityId(), kLpadOfflineRedraw, nullptr, nullptr);
  command->setEntity(this);
  command->setFlags(kOcfLockModel | kOcfReturnToSender);
  // Set before the command leaves; takeRedraw clears it when the command returns.
  redrawIsOut_ = true;
  getDomain()->sendCommand(command);
}

bool GridRemoteManager::handleOfflineEvent(Event* event, quarlo_base::Domain* offlineDomain) {
  auto* command = event->getEventType() == kLpadOfflineRedraw ? dynamic_cast<OfflineCommand*>(event) : nullptr;
  if (!command) return false;
  // This runs on the dispatcher's thread, so the message comes from that domain's memory and not
  // from mm(). It travels back as the command's value.
  command->setValue(
      GridColorsMessage::newMessage(offlineDomain->getMemoryManager(), mode_, olh_updateFullGridForRackEditMode()));
  return true;
}

// Builds a picture of its own and leaves drawn_ alone, which belongs to the other thread. The
// module may have gone since the request; the page is then blank.
GridPicture GridRemoteManager::olh_updateFullGridForRackEditMode() {
  GridPicture picture = GridPicture::blank();
  StandardModule* module = getCurrModule();
  if (!module) return picture;
  module->gr_UpdateFullGrid(this, picture.pads);
  module->gr_GetSceneColors(this, picture.scenes);
  const GridHooks::TwoColors parts = module->gr_GetPartColors(this), sections = module->gr_GetSectionColors(this);
  picture.partsAndSections = {parts.first, parts.second, sections.first, sections.second};
  return picture;
}

void GridRemoteManager::takeRedraw(const Event& event) {
  // Cleared even if the result is thrown away below, or no page would be drawn again.
  redrawIsOut_ = false;
  const auto* command = dynamic_cast<const OfflineCommand*>(&event);
  const auto* colors = command ? dynamic_cast<GridColorsMessage*>(command->getValue()) : nullptr;
  // The mode may have changed while the page was being drawn, and the picture would then overwrite
  // another view.
  if (!colors || mode_ != GridMode::kRackEdit) return;
  drawn_ = colors->picture;
  updateLcdForRackEditMode();
}

void GridRemoteManager::updateLcdForRackEditMode() {
  StandardModule* module = getCurrModule();
  const auto* stack = module ? dynamic_cast<Group*>(module->getGroup()) : nullptr;
  if (!model().hasDisplay || !stack) return;
  ArrayList* texts = ArrayList::newArray(mm(), 4);
  // A missing name becomes an empty text, so that the entries after it keep their places: stack,
  // module, section.
  for (const String* name : {stack->getName(), module->getName()})
    texts->add(String::newFromCString(mm(), name ? name->view() : ""));
  // Any negative section is sent as -1.
  texts->add(quarlo_base::Integer::newInteger(mm(), std::max(module->gr_currSection(this), -1)));
  // The page's text comes last because it may be absent, leaving three entries instead of four.
  if (String* page = module->gr_currRackEditPageDesc(this)) texts->add(page);
  notifyDispatch(kLpadRackEditDisplay, nullptr, texts);
}

}  // namespace quarlo_model

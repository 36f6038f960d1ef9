/*
 * Turns MIDI from a pad controller into messages for the managers, and what they draw into MIDI
 * for the device. Notes and controllers are sorted into pads, scene buttons and top buttons, and
 * the mode, section and part decide which manager hears of them. setMajorMode announces a mode and
 * asks for a new picture; the managers answer with colours, which takeColors filters by mode and
 * sender before they are sent. On a device shared with another program, output waits for
 * ownsGrid(), and the edit button claims the grid.
 */
#include "model/remote/grid/grid_remote_dispatch.h"

#include <algorithm>
#include <cmath>

#include "model/runtime/base/values.h"
#include "model/runtime/events/engine_ids.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

using namespace music;
using namespace quarlo_event;

namespace {
// A note-on with this in its channel bits carries two colours instead of a note and a velocity.
constexpr uint8_t kPairsChannel = 2;
constexpr unsigned kNumPresetParts = 4, kNumStackSections = 2, kRowsInBlock = kGridSize / 2;
}  // namespace

// Coming and going ----------------------------------------------------------------------------------------------------

void GridRemoteDispatch::shutdown() {
  resetController();
  RemoteDispatch::shutdown();
}

void GridRemoteDispatch::setControllerSpec(ControllerSpec* spec) {
  RemoteDispatch::setControllerSpec(spec);
  abletonCompatMode_ = as<GridControllerSpec>(spec)->getAbletonCompatMode();
}

// The device may be another one now, or have been away: it is in its own layout, and nothing is held.
void GridRemoteDispatch::bound() {
  // The channel is later ORed into the status byte, so it is counted from zero: 1 becomes 0, 10
  // becomes 9, and 0 stays 0.
  setMidiOutChannel(model().hasChannel ? std::max(getMidiOutChannel() - 1, 0) : 0);
  topButtonStates_.reset();
  send(model().setUp);
}

void GridRemoteDispatch::refreshController() {
  tellWhetherActive(kAllManagers);
  if (ownsGrid()) setMajorMode(GridMode::kRackNav, true);
}

void GridRemoteDispatch::resetController() {
  constexpr unsigned kCommand = 0, kAllOff = 0, kRowsAndColumns = 1;
  if (!model().isClassic) return;
  sendController(kCommand, kAllOff);
  sendController(kCommand, kRowsAndColumns);
}

void GridRemoteDispatch::newRemoteManagerRegistered(size_t index) {
  if (!ownsGrid()) return;
  // The newcomer has to know whether the grid is ours before it is asked to draw. The mode is set
  // by force, since it may be rack navigation already and setMajorMode would then do nothing.
  tellWhetherActive(index);
  send(model().setUp);
  setMajorMode(GridMode::kRackNav, true);
}

void GridRemoteDispatch::remoteManagerUnRegistered() {
  // Plug-ins may have moved up to other blocks, and the redraw also darkens pads that no longer
  // have a manager.
  if (ownsGrid()) setMajorMode(GridMode::kRackNav, true);
}

void GridRemoteDispatch::tellWhetherActive(size_t index) {
  sendMessageToGridManager(kLpadSetActive, index, unsigned(majorMode_), ownsGrid());
}

void GridRemoteDispatch::addSlaveLinkage(const RemoteDispatch& other) {
  if (getName() && other.getName())
    sendMessageToRemoteManager(getCurrManagerIndex(), kLpadAddLinkage, getName()->clone(), other.getName()->clone());
}

void GridRemoteDispatch::idle() {
  constexpr uint64_t kRecentNs = 1'000'000'000;
  // After a second the last use of the edit button is forgotten, so that a later press no longer
  // counts as a repeat in pressTopBtn.
  if (btn6Time_ && clock() - *btn6Time_ > kRecentNs) btn6Time_.reset();
}

// From the device -----------------------------------------------------------------------------------------------------

void GridRemoteDispatch::handleMidiEvent(const MidiEndpoint*, MidiEvent* event) {
  if (!getEnabled()) return;
  const unsigned type = event->getEventType(), number = unsigned(event->getCcNum());
  // Controllers are looked at before the ownership check, because the edit button must be heard
  // while another program has the grid. The value comes as a fraction of the highest data byte:
  // 1.0 gives 127 and 0.5 rounds to 64.
  if (type == kControlChange)
    return handleController(number, unsigned(std::lround(event->getCcValue() * midi::kHighestDataByte)), event);
  if (!ownsGrid()) return;
  if (type == kNoteOn || type == kNoteOff) return handleNote(number, event->isNoteOnEquivalent(), event->getVelocity());
  // The wheel and pressure pass only in rack editing, and only if they have been asked for with
  // kRmWantsMidi.
  const bool wanted = (type == kPitchWheel && forwardsPitchWheel_) || (type == kAftertouch && forwardsAftertouch_);
  if (wanted && model().hasWheelAndPressure && majorMode_ == GridMode::kRackEdit)
    forwardMidiToRemoteManager(getCurrManagerIndex(), event);
}

void GridRemoteDispatch::handleNote(unsigned note, bool pressed, float velocity) {
  if (note >= model().padsByNote.size()) return;
  // A note between two presses of the edit button, even a release, breaks the repeat.
  btn6Time_.reset();
  const GridPad pad = model().padsByNote[note];
  // A scene button has a valid row but column 8, so it fails exists() and is caught by the next
  // test. On the classic grid note 24 is row 1, column 8.
  if (pad.exists()) return handlePad(pad, pressed, model().hasVelocity ? velocity : LaunchpadMessage::kNoVelocity);
  if (pad.column == GridModel::kSceneColumn) return handleSceneBtn(pad.row, pressed);
  if (pressed) handleOtherNote(note);
}

void GridRemoteDispatch::handleController(unsigned number, unsigned value, MidiEvent*) {
  const GridModel& device = model();
  // The position in the list is the button's number: with controllers from 91 on, 93 is button 2.
  // A value of 0 is a release.
  if (const auto top = std::ranges::find(device.topButtons, number); top != device.topButtons.end())
    return handleTopBtn(unsigned(top - device.topButtons.begin()), value != 0);
  if (device.scenes != GridModel::kSceneNotesAndControllers || number >= device.padsByNote.size()) return;
  if (const GridPad pad = device.padsByNote[number]; pad.column == GridModel::kSceneColumn)
    handleSceneBtn(pad.row, value != 0);
}

size_t GridRemoteDispatch::managerForColumn(unsigned column) const {
  // In a plug-in each section is eight managers wide, so column 3 of section 1 is manager 11.
  // Otherwise manager 0 has the whole grid.
  return isPlugin() ? column + kGridSize * section_ : 0;
}

size_t GridRemoteDispatch::managerForPad(GridPad pad) const {
  if (majorMode_ == GridMode::kRackEdit) return getCurrManagerIndex();
  if (majorMode_ != GridMode::kRackNav) return managerForColumn(pad.column);
  // Rack navigation shows both sections at once, with four rows of a column for each manager: row
  // 5, column 2 is manager 2 + 8 * 1 = 10.
  return isPlugin() ? pad.column + kGridSize * (pad.row / kRowsInBlock) : 0;
}

void GridRemoteDispatch::handlePad(GridPad pad, bool pressed, float velocity) {
  if (majorMode_ == GridMode::kRackEdit)
    return sendMessageToGridManager(kLpadRackEditPad, getCurrManagerIndex(), pad.row, pad.column, pressed, velocity);
  if (!pressed) return;
  if (majorMode_ == GridMode::kRackNav) return handleRackNavGridBtn(pad);
  const unsigned type = majorMode_ == GridMode::kMixer  ? kLpadMixerPad
                        : topButtonStates_[kPresetsBtn] ? kRmPlaylistExitLoop
                                                        : kLpadPresetPad;
  sendMessageToGridManager(type, managerForColumn(pad.column), pad.row, pad.column, true);
}

void GridRemoteDispatch::handleRackNavGridBtn(GridPad pad) {
  const size_t index = managerForPad(pad);
  if (index >= getNumRemoteManagers()) return;
  // What the previous module asked for doesn't hold for the next one, which can ask anew once it
  // is told of the pad below.
  forwardsPitchWheel_ = forwardsAftertouch_ = false;
  // This has to precede moveFocusTo, after which the current index is the new one.
  if (index != getCurrManagerIndex()) sendMessageToGridManager(kLpadRackNavAway, getCurrManagerIndex());
  moveFocusTo(int(index));
  sendMessageToGridManager(kLpadRackNavPad, index, pad.row, pad.column, true);
}

void GridRemoteDispatch::handleGridKnob(unsigned knob, unsigned value, bool relative) {
  if (majorMode_ == GridMode::kMixer)
    sendMessageToGridManager(kLpadMixerKnob, managerForColumn(knob), knob, value, relative);
  if (majorMode_ == GridMode::kRackEdit)
    sendMessageToGridManager(kLpadRackEditKnob, getCurrManagerIndex(), knob, value, relative);
}

void GridRemoteDispatch::handleSceneBtn(unsigned row, bool pressed) {
  // The edit button has to be held for an action. A release goes to the manager even when the
  // press was used up as an action.
  if (majorMode_ == GridMode::kRackEdit && !(pressed && topButtonStates_[kEditBtn] && handleActionScene(row)))
    sendMessageToGridManager(kLpadRackEditScene, getCurrManagerIndex(), row, 0, pressed);
  const MixerSubMode last = isPlugin() ? MixerSubMode::kPan : MixerSubMode::kAux;
  if (majorMode_ != GridMode::kMixer || row > unsigned(last) || row == unsigned(mixerSubMode_)) return;
  mixerSubMode_ = MixerSubMode(row);
  updateFullGridForStacks();
}

// False: the module may have a use for it.
bool GridRemoteDispatch::handleActionScene(unsigned row) {
  enum { kTransport = 0, kLink = 1, kExitLoop = 3, kRtaPlayback = 6, kRtaRecording = 7 };
  switch (row) {
    case kTransport:
      if (!abletonCompatMode_) toggleTransport();
      return true;
    case kLink:
      return true;
    case kExitLoop:
      exitCurrPlaylistLoop();
      return true;
    case kRtaPlayback:
      toggleRtaModulePlayback();
      return true;
    case kRtaRecording:
      toggleRtaRecording();
      return true;
    default:
      return false;
  }
}

// The top buttons -----------------------------------------------------------------------------------------------------

void GridRemoteDispatch::handleTopBtn(unsigned button, bool pressed) {
  if (!ownsGrid()) {
    if (button != kEditBtn || !pressed) return;
    // Only a press of the edit button starts a take-over, and the rest waits for a release in the
    // code below. The button counts as held from here on.
    sharing_ = Sharing::kTakingOver;
    topButtonStates_.set(kEditBtn);
    return editBtnWasUsed();
  }
  topButtonStates_[button] = pressed;
  // While shared, the presets, navigation and mixer buttons hand the grid back; the part and
  // section buttons go on working as usual.
  if (abletonCompatMode_ && pressed && button >= kPresetsBtn && button != kEditBtn) return giveGridBack();
  if (abletonCompatMode_ && !pressed && sharing_ == Sharing::kTakingOver) completeTakeOver();
  // pressTopBtn must run before the time is renewed, or every press of the edit button would look
  // like a repeat. The release renews it too, so the second is counted from then.
  if (pressed) pressTopBtn(button);
  button == kEditBtn ? editBtnWasUsed() : btn6Time_.reset();
  sendMessageToGridManager(kLpadTopButton, kAllManagers, 0, button, pressed);
}

void GridRemoteDispatch::editBtnWasUsed() { btn6Time_ = clock(); }

void GridRemoteDispatch::pressTopBtn(unsigned button) {
  using enum GridMode;
  switch (button) {
    case kPartBack:
      return decrementPart();
    case kPartOn:
      return incrementPart();
    case kSectionBack:
      return decrementSection();
    case kSectionOn:
      return incrementSection();
    case kPresetsBtn:
      return topButtonStates_[kEditBtn] ? snapshotCurrGroup() : setMajorMode(kPresets, false);
    case kNavBtn:
      return setMajorMode(kRackNav, true);
    case kMixerBtn:
      return setMajorMode(kMixer, false);
    default:  // on a shared grid it is the only one: pressed again at once, it goes round the modes
      if (!abletonCompatMode_ || !btn6Time_) return setMajorMode(kRackEdit, false);
      return setMajorMode(majorMode_ == kRackEdit ? kPresets : majorMode_ == kPresets ? kRackNav : kRackEdit, false);
  }
}

void GridRemoteDispatch::completeTakeOver() {
  sharing_ = Sharing::kTakenOver;
  tellWhetherActive(kAllManagers);
  // The edit button doesn't reach the mixer on a shared grid, so navigation stands in for it.
  // Force is needed because the mode may be unchanged while the device still shows another
  // picture.
  setMajorMode(majorMode_ == GridMode::kMixer ? GridMode::kRackNav : majorMode_, true);
}

// No release will be heard: whatever is held is let go here, and by the managers.
void GridRemoteDispatch::giveGridBack() {
  sharing_ = Sharing::kGivenBack;
  topButtonStates_.reset();
  btn6Time_.reset();
  tellWhetherActive(kAllManagers);
}

void GridRemoteDispatch::movePart(int by) {
  if (majorMode_ == GridMode::kRackEdit)
    sendMessageToGridManager(by > 0 ? kLpadIncrementPart : kLpadDecrementPart, getCurrManagerIndex());
  // A step back from 0 wraps to the largest unsigned number and a step on from 3 gives 4, so one
  // comparison stops both. Stepping back from 2 wraps round to 1.
  if (majorMode_ != GridMode::kPresets || presetPart_ + unsigned(by) >= kNumPresetParts) return;
  presetPart_ += unsigned(by);
  updateFullGridForStacks();
}

void GridRemoteDispatch::moveSection(int by) {
  if (majorMode_ == GridMode::kRackEdit)
    return sendMessageToGridManager(by > 0 ? kLpadIncrementSection : kLpadDecrementSection, getCurrManagerIndex());
  if (majorMode_ == GridMode::kRackNav || section_ + unsigned(by) >= kNumStackSections) return;
  section_ += unsigned(by);
  updateFullGridForStacks();
}

// The managers --------------------------------------------------------------------------------------------------------

// A column without a plug-in has no manager.
void GridRemoteDispatch::sendMessageToGridManager(unsigned type, size_t index, unsigned row, unsigned column,
                                                  unsigned flag, float velocity) {
  if (index != kAllManagers && index >= getNumRemoteManagers()) return;
  LaunchpadMessage* message = LaunchpadMessage::newMessage(mm(), type, row, column, flag);
  message->velocity = velocity;
  sendMessageToRemoteManager(index, message);
}

void GridRemoteDispatch::handleEvent(Event* event) {
  const auto* request = dynamic_cast<LaunchpadMessage*>(event);
  switch (event->getEventType()) {
    case kLpadGridColors:
      if (const auto* colors = dynamic_cast<GridColorsMessage*>(event)) takeColors(*colors);
      return;
    case kLpadUpdateFullGridForRackNavMode:
      if (ownsGrid() && majorMode_ == GridMode::kRackNav) updateFullGridForRackNavMode();
      return;
    case kLpadSetMode:
      if (request && ownsGrid()) setMajorMode(GridMode(request->rowNum), true);
      return;
    case kRmNavigationReset:
      if (ownsGrid()) setMajorMode(GridMode::kRackNav, true);
      return;
    case kRmWantsMidi: {
      const auto* message = dynamic_cast<StandardMessage*>(event);
      const auto* type = message ? dynamic_cast<quarlo_base::Integer*>(message->getArg()) : nullptr;
      const auto* wants = message ? dynamic_cast<quarlo_base::Integer*>(message->getValue()) : nullptr;
      if (!type || !wants) return;
      if (type->getIntValue() == kPitchWheel) forwardsPitchWheel_ = wants->getIntValue();
      if (type->getIntValue() == kAftertouch) forwardsAftertouch_ = wants->getIntValue();
      return;
    }
    case kRtaRecordQueued:
    case kRtaRecordStarted:
    case kRtaRecordEnded:
      RemoteDispatch::handleEvent(event);
      if (majorMode_ == GridMode::kRackEdit) updateModeBtns();
      return;
    default:
      RemoteDispatch::handleEvent(event);
  }
}

// While a picture is on its way the mode may change, or plug-ins move up: only what is still its sender's is shown.
void GridRemoteDispatch::takeColors(const GridColorsMessage& colors) {
  if (colors.mode != majorMode_) return;
  GridPicture picture = colors.picture;
  const auto sender = size_t(indexOfRemoteManager(colors.getSourceEid()));
  // In a plug-in the pads of other managers are struck out: in section 0 of the mixer, manager 2
  // keeps only column 2. Outside a plug-in a single manager draws all pads and needs no test.
  for (unsigned i = 0; isPlugin() && i < kGridPads; ++i)
    if (managerForPad(GridPad::at(i)) != sender) picture.changed &= ~(uint64_t(1) << i);
  if (picture.changed) updateGridColors(picture);
}

// Modes ---------------------------------------------------------------------------------------------------------------

void GridRemoteDispatch::setMajorMode(GridMode mode, bool force) {
  if (mode == majorMode_ && !force) return;
  majorMode_ = mode;
  // The managers must learn the mode before updateFullGrid asks them to draw, since takeColors
  // drops pictures made for another one.
  sendMessageToGridManager(kLpadSetMode, kAllManagers, unsigned(mode));
  updateModeBtns();
  updateFullGrid();
}

void GridRemoteDispatch::updateModeBtns() {
  const unsigned editing = getRtaState() == kRtaWaiting     ? kAmberFull
                           : getRtaState() == kRtaRecording ? kRedFull
                                                            : kGreenFull;
  const unsigned own[] = {kRedFull, kYellowFull, editing, kAmberFull};    // by mode, each on its button
  const unsigned shared[] = {kGreenFull, kYellowFull, editing, kPadOff};  // all on the edit button
  // The four buttons have to stand in the order of GridMode, as the mode is added to the first to
  // find the lit one. On a shared grid only the edit button is lit, and its colour tells the mode.
  const unsigned mode = unsigned(majorMode_), lit = abletonCompatMode_ ? unsigned(kEditBtn) : kPresetsBtn + mode;
  for (unsigned button = kPresetsBtn; button <= kMixerBtn; ++button)
    updateTopBtn(button, button != lit ? unsigned(kPadOff) : abletonCompatMode_ ? shared[mode] : own[mode]);
}

void GridRemoteDispatch::updateFullGrid() {
  if (majorMode_ == GridMode::kRackNav) return updateFullGridForRackNavMode();
  if (majorMode_ != GridMode::kRackEdit) return updateFullGridForStacks();
  sendMessageToGridManager(kLpadUpdateFullGridForRackEditMode, getCurrManagerIndex());
}

// Presets or the mixer. Managers outside the section hear of it too, so that they stop drawing.
void GridRemoteDispatch::updateFullGridForStacks() {
  const bool mixer = majorMode_ == GridMode::kMixer;
  sendMessageToGridManager(mixer ? kLpadUpdateFullGridForMixerMode : kLpadUpdateFullGridForPresetMode, kAllManagers,
                           mixer ? unsigned(mixerSubMode_) : presetPart_, 0, section_);
  // No manager draws a column without a plug-in, so it is darkened here: with five managers,
  // columns 5 to 7 of section 0.
  for (unsigned i = 0; isPlugin() && i < kGridPads; ++i)
    if (const GridPad pad = GridPad::at(i); managerForColumn(pad.column) >= getNumRemoteManagers())
      updateGridBtn(pad.row, pad.column, kPadOff);
  for (unsigned row = 0; model().scenes != GridModel::kNoScenes && row < kGridSize; ++row)
    updateGridBtn(row, GridModel::kSceneColumn, mixer && row == unsigned(mixerSubMode_) ? kAmberFull : kPadOff);
  // The button lit tells the half and the colour the place in it: part 1 is amber on the first
  // button, part 3 green on the second.
  constexpr unsigned kPartColors[kNumPresetParts][2] = {
      {kGreenFull, kPadOff}, {kAmberFull, kPadOff}, {kPadOff, kAmberFull}, {kPadOff, kGreenFull}};
  updateTopBtn(kPartBack, mixer ? unsigned(kPadOff) : kPartColors[presetPart_][0]);
  updateTopBtn(kPartOn, mixer ? unsigned(kPadOff) : kPartColors[presetPart_][1]);
  updateTopBtn(kSectionBack, section_ == 0 ? kGreenFull : kPadOff);
  updateTopBtn(kSectionOn, section_ == 1 ? kGreenFull : kPadOff);
}

void GridRemoteDispatch::updateFullGridForRackNavMode() {
  constexpr unsigned kWhole = LaunchpadMessage::kWholeGrid;
  if (!isPlugin()) return sendMessageToGridManager(kLpadUpdateFullGridForRackNavMode, 0, kWhole, kWhole);
  for (unsigned i = 0; i < kGridPads; ++i)
    if (const GridPad pad = GridPad::at(i); managerForPad(pad) >= getNumRemoteManagers())
      updateGridBtn(pad.row, pad.column, kPadOff);
  for (unsigned button = kPartBack; model().isClassic && button <= kSectionOn; ++button) updateTopBtn(button, kPadOff);
  for (size_t i = 0; i < getNumRemoteManagers(); ++i)
    sendMessageToGridManager(kLpadUpdateFullGridForRackNavMode, i, 0, unsigned(i));
}

// To the device -------------------------------------------------------------------------------------------------------

void GridRemoteDispatch::send(std::span<const uint8_t> message) {
  // An empty message is normal: models without set-up bytes pass one. Being disabled or not owning
  // the grid also drops the message silently, before the endpoint is checked.
  if (message.empty() || !getEnabled() || !ownsGrid()) return;
  if (!getMidiOutputEndpoint())
    return error("GridRemoteDispatch.queueMidiOutput, NULL endpoint! (this: %p)\n", static_cast<void*>(this));
  queueMidiSysEx(message);
}

void GridRemoteDispatch::queueMidiEvent(const MidiEvent* event) {
  // Events queued this way don't go through send(), so ownership is tested here as well.
  if (ownsGrid()) RemoteDispatch::queueMidiEvent(event);
}

void GridRemoteDispatch::sendNote(unsigned note, unsigned velocity) {
  send(std::array{uint8_t(midi::kNoteOn | getMidiOutChannel()), uint8_t(note), uint8_t(velocity)});
}

void GridRemoteDispatch::sendController(unsigned number, unsigned value) {
  send(std::array{uint8_t(midi::kController | getMidiOutChannel()), uint8_t(number), uint8_t(value)});
}

void GridRemoteDispatch::updateGridBtn(unsigned row, unsigned column, unsigned color) {
  sendNote(model().noteFor(row, column), model().mapColor(color));
}

void GridRemoteDispatch::updateTopBtn(unsigned button, unsigned color) {
  // Models without top buttons have an empty list, so for them each call ends here.
  if (button >= model().topButtons.size()) return;
  const unsigned number = model().topButtons[button], value = model().mapColor(color);
  model().topLitByNotes ? sendNote(number, value) : sendController(number, value);
}

// The device counts along: first the pads, then the scene buttons.
void GridRemoteDispatch::sendInPairs(std::span<const unsigned> colors) {
  // No note number is sent, so the count must be even and nothing can be left out: 64 pads take 32
  // messages and 8 scene buttons 4.
  for (size_t i = 0; i < colors.size(); i += 2)
    send(std::array{uint8_t(midi::kNoteOn | kPairsChannel), model().mapColor(colors[i]),
                    model().mapColor(colors[i + 1])});
}

void GridRemoteDispatch::updateGridColors(const GridPicture& picture) {
  if (picture.isWhole && model().isClassic) {
    // The two calls must follow each other directly, because the device goes on counting from the
    // last pad.
    sendInPairs(picture.pads);
    sendInPairs(picture.scenes);
  } else {
    for (unsigned i = 0; i < kGridPads; ++i)
      if (picture.has(i)) updateGridBtn(GridPad::at(i).row, GridPad::at(i).column, picture.pads[i]);
    for (unsigned row = 0; picture.isWhole && model().scenes != GridModel::kNoScenes && row < kGridSize; ++row)
      updateGridBtn(row, GridModel::kSceneColumn, picture.scenes[row]);
  }
  // The index is the top button's number, 0 to 3 for the parts and sections.
  for (unsigned button = 0; picture.isWhole && button < picture.partsAndSections.size(); ++button)
    updateTopBtn(button, picture.partsAndSections[button]);
}

}  // namespace quarlo_model

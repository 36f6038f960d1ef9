// The two modes in which a column is a stack: its presets, and its place in the mix.
#include "model/music/gain.h"
#include "model/rack/stack_io/group_out.h"
#include "model/remote/grid/grid_mixer.h"
#include "model/remote/grid/grid_remote_manager.h"

namespace quarlo_model {

using namespace music;
using quarlo_base::Integer;
using quarlo_module::GroupOut;

namespace {

// One row ties a mixer sub-mode to a parameter of the stack's output module, with the range and
// step that a knob turn works in.
struct MixerValue {
  unsigned paramId;
  float min, max;
  double step;  // of a knob without ends
};
// The sub-mode is cast to a number and used as the index without a check, so the rows must keep
// the order of MixerSubMode, and a new sub-mode needs a row here before it can be chosen.
constexpr MixerValue kMixerValues[] = {  // by MixerSubMode
    {GroupOut::kVolume, 0, music::kFaderTop, 0.5},
    {GroupOut::kPan, -1, 1, 0.01},
    {GroupOut::kAuxLevel, 0, 1, 0.01}};

}  // namespace

// Outside a plug-in every column belongs to this manager. A plug-in has just one, and only while
// its section is shown: were the grid 8 wide, engine 10 would own column 2 of section 1 and
// nothing in section 0.
bool GridRemoteManager::ownsColumn(unsigned column) const {
  return !isPlugin() || getEngineIndex() == column + kGridSize * section_;
}

// A plug-in's column is its current group, wherever that column lies. Otherwise the section moves
// the window over the groups by one grid width at a time. Callers must expect null.
Group* GridRemoteManager::stackOf(unsigned column) const {
  if (isPlugin()) return ownsColumn(column) ? getCurrGroup() : nullptr;
  return getGroup(column, 1 + kGridSize * section_);  // the first has the clock
}

StandardModule* GridRemoteManager::outputOf(unsigned column) const {
  Group* stack = stackOf(column);
  return stack ? stack->getGroupOutModule() : nullptr;
}

// Does nothing in the other modes, so callers need not look at the mode first. Columns that are
// not owned are skipped, not darkened.
void GridRemoteManager::updateStacks() {
  if (mode_ != GridMode::kPresets && mode_ != GridMode::kMixer) return;
  for (unsigned column = 0; column < kGridSize; ++column)
    if (ownsColumn(column)) mode_ == GridMode::kMixer ? updateColumnForMixer(column) : updatePresetGridColumn(column);
  updateLcdForStacks(kLpadStacksDisplay);
}

// With kLpadStacksDisplay the list alternates name and value; with another type it has names
// alone. A column without a stack still adds its entries, an empty name and -1, because the reader
// finds a column by its position in the list.
void GridRemoteManager::updateLcdForStacks(unsigned eventType) {
  if (!model().hasDisplay || isPlugin()) return;
  ArrayList* list = ArrayList::newArray(mm(), 2 * kGridSize);
  for (unsigned column = 0; column < kGridSize; ++column) {
    const Group* stack = stackOf(column);
    const StandardModule* output = outputOf(column);
    list->add(String::newFromCString(mm(), stack && stack->getName() ? stack->getName()->view() : ""));
    if (eventType == kLpadStacksDisplay)
      list->add(quarlo_base::Float::newFloat(mm(), output ? mixerValueOf(*output) : -1));
  }
  notifyDispatch(eventType, nullptr, list);
}

// Presets -------------------------------------------------------------------------------------------------------------

GridRemoteManager::ShownPresets GridRemoteManager::presetsOf(unsigned column) const {
  const Group* stack = stackOf(column);
  if (!stack) return {};
  return {stack->getNumPresets(), stack->getCurrPresetNum(), stack->getNextPresetNum()};
}

// Three numbers of each stack: looking costs less than being told of all the ways in which they change.
void GridRemoteManager::followPresets() {
  // Compares with what updatePresetGridColumn stored when it last drew, so a column is sent again
  // only after its count, current or queued preset has changed.
  for (unsigned column = 0; column < kGridSize; ++column)
    if (ownsColumn(column) && presetsOf(column) != shownPresets_[column]) updatePresetGridColumn(column);
}

// The numbers are stored as they are drawn, which is what keeps followPresets quiet afterwards.
// Without a stack the count is 0, so all its pads go dark.
void GridRemoteManager::updatePresetGridColumn(unsigned column) {
  const ShownPresets presets = shownPresets_[column] = presetsOf(column);
  for (unsigned row = 0; row < kGridSize; ++row) {
    // The part shifts the rows by whole grids: with 8 rows, row 3 of part 2 is preset 19.
    const unsigned preset = kGridSize * presetPart_ + row;
    updateGridBtn(row, column, preset >= presets.count ? kPadOff : preset == presets.current ? kGreenFull : kAmberLow);
  }
}

// Red until the stack has changed, or waits for another preset.
void GridRemoteManager::handlePresetGridBtn(GridPad pad) {
  Group* stack = stackOf(pad.column);
  const unsigned preset = kGridSize * presetPart_ + pad.row;
  // A pad beyond the last preset, or of the one that is playing, is ignored.
  if (!stack || preset >= stack->getNumPresets() || preset == stack->getCurrPresetNum()) return;
  stack->queueNextPresetNum(preset);
  stack->setSessionChanged();
  // This draws the column and stores the queued preset as already seen. The red pad must come
  // after it: drawn earlier it would be painted over, and without the stored numbers followPresets
  // would soon do the same.
  updatePresetGridColumn(pad.column);
  // If the stack has switched at once, the pad is already green and stays so.
  if (preset != stack->getCurrPresetNum()) updateGridBtn(pad.row, pad.column, kRedFull);
}

void GridRemoteManager::handlePlaylistToggleExitLoop(unsigned column) {
  Group* stack = stackOf(column);
  if (!stack) return;
  // A property that is missing or no Integer counts as off, so the first press turns the exit on.
  const auto* exits = dynamic_cast<Integer*>(stack->getProperty(kGroupPlaylistExitLoop, 0, nullptr));
  stack->setPlaylistExitLoop(!exits || !exits->getIntValue());
}

void GridRemoteManager::snapshotCurrGroup() {
  // Takes the group of the current module, not that of a column; without a module, or if its group
  // is no Group, nothing happens.
  if (auto* stack = getCurrModule() ? dynamic_cast<Group*>(getCurrModule()->getGroup()) : nullptr)
    stack->dupPresetAndNotify();
}

// The mixer -----------------------------------------------------------------------------------------------------------

float GridRemoteManager::mixerValueOf(const StandardModule& output) const {
  // Only the sends are several values under one parameter, told apart by index; volume and pan are
  // at 0. setMixerValue must choose the index in the same way, or a knob would start from one
  // value and change another.
  const unsigned index = mixerSubMode_ == MixerSubMode::kAux ? auxIndex_ : 0;
  return output.getFloatParamById(kMixerValues[unsigned(mixerSubMode_)].paramId, index);
}

// The value is passed on as it comes, without a check against the range in kMixerValues, so
// callers bring one that fits.
void GridRemoteManager::setMixerValue(StandardModule& output, float value) {
  const unsigned index = mixerSubMode_ == MixerSubMode::kAux ? auxIndex_ : 0;
  output.setParamById(kMixerValues[unsigned(mixerSubMode_)].paramId, index, value, {.origin = Origin::kController});
}

// A plug-in's stack has no sends.
void GridRemoteManager::updateColumnForMixer(unsigned column) {
  const bool sends = mixerSubMode_ == MixerSubMode::kAux;
  // Starting from dark pads means that a column without an output module, or a plug-in's in the
  // sends mode, is cleared and does not keep its former picture.
  auto colors = filledWith<GridColumn>(kPadOff);
  if (const StandardModule* output = outputOf(column); output && !(sends && isPlugin())) {
    const float value = mixerValueOf(*output);
    colors = sends ? grid_mixer::sendColumn(value)
             : mixerSubMode_ == MixerSubMode::kPan
                 ? grid_mixer::panColumn(value)
                 : grid_mixer::volumeColumn(value, output->getIntParamById(GroupOut::kMute));
  }
  // Laid over the send's own colours, so it has to come last. It is drawn for columns without a
  // stack too, since a column here stands for an aux and not for its stack.
  if (sends && !isPlugin()) colors[grid_mixer::kAuxChoiceRow] = column == auxIndex_ ? kRedFull : kPadOff;
  updateGridCol(column, colors);
}

void GridRemoteManager::handleMixerGridBtn(GridPad pad) {
  // Tested before the output is looked up, so that an aux can be chosen in a column that has no
  // stack. The choice changes which send each column shows, hence the full update.
  if (mixerSubMode_ == MixerSubMode::kAux && pad.row == grid_mixer::kAuxChoiceRow) {
    auxIndex_ = pad.column;
    return updateStacks();
  }
  StandardModule* output = outputOf(pad.column);
  if (!output) return;
  if (mixerSubMode_ == MixerSubMode::kAux) {
    setMixerValue(*output, grid_mixer::sendForRow(pad.row));
  } else if (mixerSubMode_ == MixerSubMode::kPan) {
    // The new pan depends on the present one as well as on the row, so it is read before it is
    // written.
    setMixerValue(*output, grid_mixer::panForRow(pad.row, mixerValueOf(*output)));
  } else if (pad.row == grid_mixer::kMuteRow) {
    // Any value but 0 counts as muted and becomes 0; 0 becomes 1. The fader's value is left as it
    // is.
    output->setParamById(GroupOut::kMute, 0, int(!output->getIntParamById(GroupOut::kMute)),
                         {.origin = Origin::kController});
  } else {
    setMixerValue(*output, grid_mixer::volumeForRow(pad.row));
  }
  output->setSessionChanged();
  // Only this column's pads are sent again, but the display's list has no form for a single column
  // and goes out whole.
  updateColumnForMixer(pad.column);
  updateLcdForStacks(kLpadStacksDisplay);
}

// Knobs are numbered like columns, so a knob works on the stack above which it would stand in the
// shown section. In the sends mode it turns the aux last chosen on the pads.
void GridRemoteManager::handleMixerGridKnob(unsigned knob, unsigned value, bool relative) {
  StandardModule* output = outputOf(knob);
  if (!output) return;
  const MixerValue& range = kMixerValues[unsigned(mixerSubMode_)];
  setMixerValue(*output, turnedValue(mixerValueOf(*output), value, relative, range.min, range.max, range.step));
  output->setSessionChanged();
  updateColumnForMixer(knob);
  updateLcdForStacks(kLpadStacksDisplay);
}

}  // namespace quarlo_model

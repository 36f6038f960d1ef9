/*
 * Holds one constant per make of pad controller: the arithmetic from pad to note, the colour
 * table, the top buttons and what the device can do. Every one is finished by withPadsByNote(),
 * which works out the reverse table at compile time from the same arithmetic. That step has to
 * come after the scenes are set, as they decide whether there is a ninth column. The header's
 * extern declarations give these constexpr objects external linkage.
 */
#include "model/remote/grid/grid_model.h"

#include "platform/midi_bytes.h"

namespace quarlo_model {
namespace {

constexpr uint8_t kTopFrom104[] = {104, 105, 106, 107, 108, 109, 110, 111};
constexpr uint8_t kTopFrom91[] = {91, 92, 93, 94, 95, 96, 97, 98};
// The place in the list is the button's number for the dispatch, so 80 is button 0, 70 button 1
// and 91 button 2.
constexpr uint8_t kTopWithArrows[] = {80, 70, 91, 92, 93, 94, 95, 96};

constexpr uint8_t kPro3SetUp[] = {midi::kSysEx, 0x00, 0x20, 0x29, 0x02, 0x0E, 0x00, 0x11, 0x00, 0x00, midi::kSysExEnd};
constexpr uint8_t kMini3SetUp[] = {midi::kSysEx, 0x00, 0x20, 0x29, 0x02, 0x0D, 0x0E, 0x01, midi::kSysExEnd};
constexpr uint8_t kXSetUp[] = {midi::kSysEx, 0x00, 0x20, 0x29, 0x02, 0x0C, 0x0E, 0x01, midi::kSysExEnd};

// Notes fall by ten a row: row 0 runs from 81 to 88 with its scene button at 89, and row 7 starts
// at 11. The reverse table is still to be filled here.
constexpr GridModel kSecondGeneration{.firstNote = 81,
                                      .perColumn = 1,
                                      .perRow = -10,
                                      .palette = {0, 120, 5, 68, 62, 76, 13, 126},
                                      .scenes = GridModel::kSceneNotes,
                                      .topButtons = kTopFrom104,
                                      .hasVelocity = true};

constexpr GridModel laterModel(std::span<const uint8_t> topButtons, std::span<const uint8_t> setUp) {
  GridModel model = kSecondGeneration;
  model.scenes = GridModel::kSceneNotesAndControllers;
  model.topButtons = topButtons;
  model.setUp = setUp;
  model.topLitByNotes = model.hasChannel = true;
  return model.withPadsByNote();
}

}  // namespace

// Row 1 starts at 16 and its scene button is 24.
constexpr GridModel kClassicGrid = GridModel{.firstNote = 0,
                                             .perColumn = 1,
                                             .perRow = 16,
                                             .palette = {12, 13, 15, 28, 29, 60, 62, 63},
                                             .scenes = GridModel::kSceneNotes,
                                             .topButtons = kTopFrom104,
                                             .isClassic = true,
                                             .resetWithProject = true}
                                       .withPadsByNote();
constexpr GridModel kLpad2Grid = kSecondGeneration.withPadsByNote();
constexpr GridModel kLpadProGrid = laterModel(kTopFrom91, {});
constexpr GridModel kLpadPro3Grid = laterModel(kTopWithArrows, kPro3SetUp);
constexpr GridModel kLpadMini3Grid = laterModel(kTopFrom91, kMini3SetUp);
constexpr GridModel kLpadXGrid = laterModel(kTopFrom91, kXSetUp);
constexpr GridModel kPushGrid = GridModel{.firstNote = 92,
                                          .perColumn = 1,
                                          .perRow = -8,
                                          .palette = {0, 6, 5, 22, 11, 21, 13, 10},
                                          .resetWithProject = true,
                                          .hasVelocity = true,
                                          .hasDisplay = true,
                                          .hasWheelAndPressure = true}
                                    .withPadsByNote();
// Notes run down the columns here: row 2 of column 3 is 8 * 3 + 2 = 26.
constexpr GridModel kRgbGrid =
    GridModel{
        .firstNote = 0, .perColumn = 8, .perRow = 1, .palette = {0, 5, 1, 6, 4, 2, 3, 4}, .resetWithProject = true}
        .withPadsByNote();

}  // namespace quarlo_model

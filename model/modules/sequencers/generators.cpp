// The pattern generators that come with the product.
#include "model/modules/sequencers/generators.h"

#include <optional>
#include <span>

#include "model/modules/sequencers/param_ids.h"
#include "model/modules/sequencers/step_length.h"
#include "model/rack/libraries/transformations.h"

namespace quarlo_module {
namespace {

// One transformation as constant data, which add turns into an EvoTrans. Its arguments are the
// first numInts of ints, then level if that is set.
struct GeneratorStep {
  unsigned type;
  float probability;
  unsigned repeats;
  int numInts = 0;
  int ints[3] = {};
  // Optional, because 0 is a real level: the tables set kSeqStepValueID to 0.0f, and that argument
  // must still be passed.
  std::optional<float> level = {};
};
constexpr GeneratorStep tries(unsigned type, float probability, unsigned repeats) {
  return {type, probability, repeats};
}
constexpr GeneratorStep tries(unsigned type, float probability, unsigned repeats, int semitones) {
  return {type, probability, repeats, 1, {semitones}};
}
// Probability 1 and one repeat, for steps that prepare a pattern rather than vary it. The number
// in each overload must match its values, since add reads no more than numInts of them.
constexpr GeneratorStep once(unsigned type, int a) { return {type, 1, 1, 1, {a}}; }
constexpr GeneratorStep once(unsigned type, int a, int b) { return {type, 1, 1, 2, {a, b}}; }
constexpr GeneratorStep once(unsigned type, int a, int b, int c) { return {type, 1, 1, 3, {a, b, c}}; }
// The id is kept in ints and the value in level, so add passes the id first as an int and the
// value after it as a float.
constexpr GeneratorStep level(unsigned type, int paramId, float value) { return {type, 1, 1, 1, {paramId}, value}; }

// Settings come first: the clock division, steps 0 to 15, the levels of all items and the glide
// mode. The pitch moves must follow them, as setting all step values to 0 afterwards would undo
// the moves. Ties and accents end the list.
constexpr GeneratorStep kAcid01[] = {once(kEvoSetParam2, kSeqClockDivModeID, music::kQuarterBeatDiv),
                                     once(kEvoSetParam2, kSeqStartStepID, 0),
                                     once(kEvoSetParam2, kSeqEndStepID, 15),
                                     level(kEvoSetAllItems, kNsGateLenID, 0.5f),
                                     level(kEvoSetAllItems, kNsVelocityID, 0.5f),
                                     level(kEvoSetAllItems, kSeqStepValueID, 0.0f),
                                     once(kEvoSetParam2, kMnPitchGlideModeID, 2),
                                     tries(kEvoMovePitchByOctave, 1, 3),
                                     tries(kEvoMovePitchBy7, 0.5f, 2),
                                     tries(kEvoMovePitchBy5, 0.5f, 1),
                                     tries(kEvoMovePitchBy6, 0.5f, 1),
                                     tries(kEvoMovePitchBy2, 0.25f, 3),
                                     tries(kEvoMovePitchBy1, 0.25f, 3),
                                     tries(kEvoTieStep, 0.8f, 7),
                                     tries(kEvoAccentStep, 0.8f, 4)};
// The seven settings at the start and the ties and accents at the end are those of kAcid01. Just
// the pitch moves between them differ.
constexpr GeneratorStep kAcid02[] = {once(kEvoSetParam2, kSeqClockDivModeID, music::kQuarterBeatDiv),
                                     once(kEvoSetParam2, kSeqStartStepID, 0),
                                     once(kEvoSetParam2, kSeqEndStepID, 15),
                                     level(kEvoSetAllItems, kNsGateLenID, 0.5f),
                                     level(kEvoSetAllItems, kNsVelocityID, 0.5f),
                                     level(kEvoSetAllItems, kSeqStepValueID, 0.0f),
                                     once(kEvoSetParam2, kMnPitchGlideModeID, 2),
                                     tries(kEvoMovePitchBy, 0.9f, 11, 3),
                                     tries(kEvoMovePitchBy, 0.7f, 1, 3),
                                     tries(kEvoMovePitchBy, 0.7f, 2, 2),
                                     tries(kEvoMovePitchBy, 0.9f, 6, 2),
                                     tries(kEvoMovePitchBy, 0.7f, 8, 2),
                                     tries(kEvoMovePitchBy, 0.7f, 9, 2),
                                     tries(kEvoMovePitchBy, 0.7f, 12, 2),
                                     tries(kEvoTieStep, 0.8f, 7),
                                     tries(kEvoAccentStep, 0.8f, 4)};
constexpr GeneratorStep kBerlin01[] = {once(kEvoSetParam2, kSeqClockDivModeID, music::kHalfBeatDiv),
                                       once(kEvoSetParam2, kSeqStartStepID, 0),
                                       once(kEvoSetParam2, kSeqEndStepID, 7),
                                       level(kEvoSetAllItems, kNsGateLenID, 0.5f),
                                       level(kEvoSetAllItems, kNsVelocityID, 0.5f),
                                       level(kEvoSetAllItems, kSeqStepValueID, 0.0f),
                                       tries(kEvoMovePitchByOctave, 1, 3),
                                       tries(kEvoMovePitchBy7, 0.5f, 2),
                                       tries(kEvoMovePitchBy5, 0.5f, 1),
                                       tries(kEvoMovePitchBy4, 0.5f, 2),
                                       tries(kEvoMovePitchBy2, 0.25f, 1)};
// The order matters: the length of a cell is chosen, the fills write that cell, and the repeats
// copy it. Odd lengths from 3 to 7 are 3, 5 and 7. The list has no step for the clock division.
constexpr GeneratorStep kSeq357[] = {
    level(kEvoSetAllItems, kNsGateLenID, 0.5f), once(kEvoOddCellLength, 3, 7),
    level(kEvoFillCell, kSeqStepValueID, 1.0f), level(kEvoFillCell, kNsVelocityID, 1.0f),
    once(kEvoRepeatCell, kSeqStepValueID),      once(kEvoRepeatCell, kNsVelocityID)};
// Like kSeq357, but 4 and 6 are possible lengths too, and the clock division is set. Step values
// and velocities are copied by separate transformations.
constexpr GeneratorStep kCell[] = {once(kEvoSetParam2, kSeqClockDivModeID, music::kQuarterBeatDiv),
                                   level(kEvoSetAllItems, kNsGateLenID, 0.5f),
                                   once(kEvoAnyCellLength, 3, 7),
                                   level(kEvoFillCell, kSeqStepValueID, 1.0f),
                                   level(kEvoFillCell, kNsVelocityID, 1.0f),
                                   once(kEvoRepeatCell, kSeqStepValueID),
                                   once(kEvoRepeatCell, kNsVelocityID)};
// One transformation copies the three lanes, where kCell has one for each lane. The gate length is
// 0.8, against 0.5 in the other lists.
constexpr GeneratorStep kMinmal[] = {once(kEvoSetParam2, kSeqClockDivModeID, music::kQuarterBeatDiv),
                                     level(kEvoSetAllItems, kNsGateLenID, 0.8f),
                                     once(kEvoAnyCellLength, 2, 8),
                                     level(kEvoFillCell, kSeqStepValueID, 1.0f),
                                     level(kEvoFillCell, kNsVelocityID, 1.0f),
                                     once(kEvoRepeatCellPieces, kSeqStepValueID, kNsVelocityID, kNsStepLenID)};
// Has the longest clock division of these lists, one beat. Step lengths are filled as well, and
// this has to come before the joint copy that takes them along.
constexpr GeneratorStep kObliq[] = {once(kEvoSetParam2, kSeqClockDivModeID, music::kOneBeatDiv),
                                    level(kEvoSetAllItems, kNsGateLenID, 0.5f),
                                    once(kEvoAnyCellLength, 3, 7),
                                    level(kEvoFillCell, kSeqStepValueID, 1.0f),
                                    level(kEvoFillCell, kNsVelocityID, 1.0f),
                                    level(kEvoFillCell, kNsStepLenID, 1.0f),
                                    once(kEvoRepeatCellPieces, kSeqStepValueID, kNsVelocityID, kNsStepLenID)};

// The spans own nothing and point at the arrays above, which must therefore keep static storage.
// The order of the rows is the order in which the algorithms are added.
constexpr struct {
  const char* name;
  std::span<const GeneratorStep> steps;
} kMonoNote[] = {{"Acid01", kAcid01}, {"Acid02", kAcid02}, {"Berlin01", kBerlin01}, {"357", kSeq357},
                 {"Cell", kCell},     {"Minmal", kMinmal}, {"Obliq", kObliq}};

// Drum rows get rhythms of a cell that repeats: one of a random length is filled, then copied over the pattern.
struct DrumCell {
  // The type of the transformation that picks the length, given shortest and longest as its
  // arguments. An even length from 2 to 8 is 2, 4, 6 or 8.
  unsigned chooseLength;
  int shortest, longest;
  int firstRow, numRows;  // parameter ids, one a row
  float levels[2];        // of the first row, of the others
  unsigned copy = kEvoRepeatCell;
  // With 0, each row is copied by a step of its own. Otherwise a single step copies this
  // parameter, firstRow and the row after it, so such a cell needs numRows to be 2.
  int withSteps = 0;  // copied together, with this parameter first
};
// Rows are reached by adding to the first id, here and in add, so the ids of the eight rows must
// stay consecutive.
constexpr int kRow1 = kDsStepValues1ID, kRow3 = kRow1 + 2, kRow5 = kRow1 + 4, kRow7 = kRow1 + 6;
// Each pair of rows has a length of its own, so the pairs can repeat at different periods. Rows 1
// and 2 have no entry, and nothing here changes them.
constexpr DrumCell kCell3x2[] = {{kEvoAnyCellLength, 2, 8, kRow3, 2, {0.25f, 0.25f}},
                                 {kEvoAnyCellLength, 2, 8, kRow5, 2, {0.25f, 0.25f}},
                                 {kEvoAnyCellLength, 2, 8, kRow7, 2, {0.25f, 0.25f}}};
constexpr DrumCell kCell3x2E[] = {{kEvoEvenCellLength, 2, 8, kRow3, 2, {0.25f, 0.25f}},
                                  {kEvoEvenCellLength, 2, 8, kRow5, 2, {0.25f, 0.25f}},
                                  {kEvoEvenCellLength, 2, 8, kRow7, 2, {0.25f, 0.25f}}};
constexpr DrumCell kCell4x2[] = {{kEvoAnyCellLength, 2, 8, kRow1, 2, {0.25f, 0.25f}},
                                 {kEvoAnyCellLength, 2, 8, kRow3, 2, {0.25f, 0.25f}},
                                 {kEvoAnyCellLength, 2, 8, kRow5, 2, {0.25f, 0.25f}},
                                 {kEvoAnyCellLength, 2, 8, kRow7, 2, {0.25f, 0.25f}}};
// Two lengths serve eight rows: one for rows 1 to 4, the other for rows 5 to 8. Each cell becomes
// 1 + 4 + 4 = 9 transformations: the length, the fills and the copies.
constexpr DrumCell kCell2x4[] = {{kEvoAnyCellLength, 2, 8, kRow1, 4, {0.25f, 0.25f}},
                                 {kEvoAnyCellLength, 2, 8, kRow5, 4, {0.25f, 0.25f}}};
// The first cell copies its two rows separately, the other three copy both rows together with the
// step values. Keep the first in front: Mal3x2 is this table without its first entry.
constexpr DrumCell kMal4x2[] = {
    {kEvoEvenCellLength, 2, 8, kRow1, 2, {0.35f, 0.25f}},
    {kEvoEvenCellLength, 2, 8, kRow3, 2, {0.45f, 0.45f}, kEvoRepeatCellPieces, kSeqStepValueID},
    {kEvoEvenCellLength, 2, 8, kRow5, 2, {0.25f, 0.25f}, kEvoRepeatCellPieces, kSeqStepValueID},
    {kEvoEvenCellLength, 2, 8, kRow7, 2, {0.15f, 0.15f}, kEvoRepeatCellPieces, kSeqStepValueID}};
// Cells are up to 26 steps long, against 8 in the other tables. The last two change the kind of
// copy but leave withSteps at 0, so their rows are still copied one at a time.
constexpr DrumCell kSparse[] = {{kEvoAnyCellLength, 8, 20, kRow1, 2, {0.15f, 0.15f}},
                                {kEvoAnyCellLength, 9, 18, kRow3, 2, {0.1f, 0.15f}},
                                {kEvoAnyCellLength, 7, 24, kRow5, 2, {0.15f, 0.15f}, kEvoRepeatCellPieces},
                                {kEvoAnyCellLength, 10, 26, kRow7, 2, {0.05f, 0.05f}, kEvoRepeatCellPieces}};
constexpr struct {
  const char* name;
  std::span<const DrumCell> cells;
} kDrumSeq[] = {{"Cell3x2", kCell3x2},
                {"Cell3x2E", kCell3x2E},
                {"Cell4x2", kCell4x2},
                {"Cell2x4", kCell2x4},
                {"Mal3x2", std::span(kMal4x2).subspan(1)},
                {"Mal4x2", kMal4x2},
                {"Sprse", kSparse}};

// Creates the transformation with the algorithm's own memory manager and completes its arguments
// before the algorithm gets it. Repeated calls keep the order of the table.
void add(GeneratorAlg* algorithm, const GeneratorStep& step) {
  EvoTrans* transformation = EvoTrans::newEvoTrans(algorithm->mm(), step.type, step.probability, step.repeats);
  for (int i = 0; i < step.numInts; ++i) transformation->args->add(step.ints[i]);
  if (step.level) transformation->args->add(*step.level);
  algorithm->addEvoTrans(transformation);
}

// Unfolds a cell into length, fills and copies, in that order, as a fill needs the length just
// chosen. The second cell of kMal4x2 gives four steps: the length, fills of kRow3 and kRow3 + 1 at
// 0.45, and one joint copy.
void add(GeneratorAlg* algorithm, const DrumCell& cell) {
  add(algorithm, once(cell.chooseLength, cell.shortest, cell.longest));
  // The comparison gives index 0 for the first row and 1 for the rest, so two levels are enough
  // for a cell of four rows.
  for (int row = 0; row < cell.numRows; ++row)
    add(algorithm, level(kEvoFillCell, cell.firstRow + row, cell.levels[row > 0]));
  if (cell.withSteps) return add(algorithm, once(cell.copy, cell.withSteps, cell.firstRow, cell.firstRow + 1));
  for (int row = 0; row < cell.numRows; ++row) add(algorithm, once(cell.copy, cell.firstRow + row));
}

}  // namespace

// Returns a library with a list for each of five modules. MonoNote and DrumSeq get 7 + 4 = 11
// algorithms, the other three just the 4 that randomize.
GeneratorLib* setupGeneratorLibrary(MemoryManager* mm) {
  GeneratorLib* library = GeneratorLib::newGeneratorLib(mm);
  // Takes steps of either kind, as the element type selects the overload of add. The algorithm
  // joins the list once its steps are complete.
  const auto addAll = [mm](ArrayList* list, const char* name, const auto& steps) {
    GeneratorAlg* algorithm = GeneratorAlg::newGeneratorAlg(mm, name, "");
    for (const auto& step : steps) add(algorithm, step);
    list->add(algorithm);
  };
  // The step is an array of one so that addAll can loop over it as it does over the spans.
  constexpr struct {
    const char* name;
    GeneratorStep step[1];
  } kRandomize[] = {{"RndFew", {tries(kEvoRandomizeLittle, 1, 1)}},
                    {"RndSome", {tries(kEvoRandomizeSome, 1, 1)}},
                    {"RndMost", {tries(kEvoRandomizeMuch, 1, 1)}},
                    {"RndAll", {tries(kEvoRandomizeAll, 1, 1)}}};
  // As string_view, the names are compared by their characters below. With const char* the
  // comparison would be one of addresses.
  for (const std::string_view module : {"MonoNote", "PolyNote", "DrumSeq", "ChordSeq", "MatrixSeq"}) {
    ArrayList* algorithms = ArrayList::newArray(mm, 16);
    if (module == "MonoNote")
      for (const auto& row : kMonoNote) addAll(algorithms, row.name, row.steps);
    if (module == "DrumSeq")
      for (const auto& row : kDrumSeq) addAll(algorithms, row.name, row.cells);
    for (const auto& row : kRandomize) addAll(algorithms, row.name, row.step);
    library->addGeneratorAlgsForModule(module, algorithms);
  }
  return library;
}

}  // namespace quarlo_module

// The pattern generators that come with the product. The types of steps are those of performTransformation().
#include "model/rack/libraries/generator_library.h"

#include <optional>
#include <span>

namespace quarlo_model {
namespace {

// One step of an algorithm as constant data, which add() turns into an EvoTrans.
struct Step {
  unsigned type;
  float probability;
  unsigned repeats;
  int numInts = 0;
  int ints[3] = {};
  // Optional because 0 is a real value: level(12002, 21, 0.0f) passes on an argument of 0.0, while
  // a step without a level passes none.
  std::optional<float> level = {};
};
// The probability holds for each repeat: (1008, 0.5f, 2) stands for two tries at one half each.
constexpr Step tries(unsigned type, float probability, unsigned repeats) { return {type, probability, repeats}; }
constexpr Step tries(unsigned type, float probability, unsigned repeats, int semitones) {
  return {type, probability, repeats, 1, {semitones}};
}
constexpr Step once(unsigned type, int a) { return {type, 1, 1, 1, {a}}; }
constexpr Step once(unsigned type, int a, int b) { return {type, 1, 1, 2, {a, b}}; }
constexpr Step once(unsigned type, int a, int b, int c) { return {type, 1, 1, 3, {a, b, c}}; }
// The parameter id goes as an integer, with the value after it as a float.
constexpr Step level(unsigned type, int paramId, float value) { return {type, 1, 1, 1, {paramId}, value}; }

// The order matters: the once() and level() steps come first, and the tries() steps then work on
// what those have left.
constexpr Step kAcid01[] = {once(12003, 19, 6),      once(12003, 14, 0),      once(12003, 15, 15),
                            level(12002, 238, 0.5f), level(12002, 237, 0.5f), level(12002, 21, 0.0f),
                            once(12003, 517, 2),     tries(1009, 1, 3),       tries(1008, 0.5f, 2),
                            tries(1006, 0.5f, 1),    tries(1007, 0.5f, 1),    tries(1003, 0.25f, 3),
                            tries(1002, 0.25f, 3),   tries(2201, 0.8f, 7),    tries(3004, 0.8f, 4)};
// The 1010 steps differ in their semitones: 11 + 1 = 12 tries pass a 3, and 2 + 6 + 8 + 9 + 12 =
// 37 pass a 2.
constexpr Step kAcid02[] = {
    once(12003, 19, 6),      once(12003, 14, 0),       once(12003, 15, 15),     level(12002, 238, 0.5f),
    level(12002, 237, 0.5f), level(12002, 21, 0.0f),   once(12003, 517, 2),     tries(1010, 0.9f, 11, 3),
    tries(1010, 0.7f, 1, 3), tries(1010, 0.7f, 2, 2),  tries(1010, 0.9f, 6, 2), tries(1010, 0.7f, 8, 2),
    tries(1010, 0.7f, 9, 2), tries(1010, 0.7f, 12, 2), tries(2201, 0.8f, 7),    tries(3004, 0.8f, 4)};
constexpr Step kBerlin01[] = {once(12003, 19, 9),      once(12003, 14, 0),      once(12003, 15, 7),
                              level(12002, 238, 0.5f), level(12002, 237, 0.5f), level(12002, 21, 0.0f),
                              tries(1009, 1, 3),       tries(1008, 0.5f, 2),    tries(1006, 0.5f, 1),
                              tries(1005, 0.5f, 2),    tries(1003, 0.25f, 1)};
constexpr Step kSeq357[] = {level(12002, 238, 0.5f), once(12019, 3, 7), level(12017, 21, 1.0f),
                            level(12017, 237, 1.0f), once(12021, 21),   once(12021, 237)};
// Some of these types have names further down: 12018 chooses a length, here from 3 to 7, 12017
// fills a parameter and 12021 copies it. So 21 and 237 are both filled before either is copied.
constexpr Step kCell[] = {once(12003, 19, 6),      level(12002, 238, 0.5f), once(12018, 3, 7), level(12017, 21, 1.0f),
                          level(12017, 237, 1.0f), once(12021, 21),         once(12021, 237)};
constexpr Step kMinmal[] = {once(12003, 19, 6),     level(12002, 238, 0.8f), once(12018, 2, 8),
                            level(12017, 21, 1.0f), level(12017, 237, 1.0f), once(12022, 21, 237, 239)};
constexpr Step kObliq[] = {once(12003, 19, 12),      level(12002, 238, 0.5f), once(12018, 3, 7),
                           level(12017, 21, 1.0f),   level(12017, 237, 1.0f), level(12017, 239, 1.0f),
                           once(12022, 21, 237, 239)};

constexpr struct {
  const char* name;
  std::span<const Step> steps;
} kMonoNote[] = {{"Acid01", kAcid01}, {"Acid02", kAcid02}, {"Berlin01", kBerlin01}, {"357", kSeq357},
                 {"Cell", kCell},     {"Minmal", kMinmal}, {"Obliq", kObliq}};

// Drum rows get rhythms of a cell that repeats: one of a random length is filled, then copied over the pattern.
enum : unsigned { kFill = 12017, kAnyLength = 12018, kEvenLength = 12020, kCopy = 12021, kCopyTogether = 12022 };
// A short form for the steps of one group of rows, which add() unfolds. The rows of a cell share a
// single choice of length.
struct Cell {
  unsigned chooseLength;
  int shortest, longest;
  // Rows have consecutive ids, so 361 with 2 rows means 361 and 362.
  int firstRow, numRows;  // parameter ids, one a row
  float levels[2];        // of the first row, of the others
  unsigned copy = kCopy;
  // 0 means one copy step for each row. Otherwise a single step names this parameter, firstRow and
  // firstRow + 1, so numRows has to be 2.
  int withSteps = 0;  // copied together, with this parameter first
};
constexpr int kRow1 = 359, kRow3 = 361, kRow5 = 363, kRow7 = 365, kStepValue = 21;
// Three pairs, 361 to 366; rows 359 and 360 get no steps.
constexpr Cell kCell3x2[] = {{kAnyLength, 2, 8, kRow3, 2, {0.25f, 0.25f}},
                             {kAnyLength, 2, 8, kRow5, 2, {0.25f, 0.25f}},
                             {kAnyLength, 2, 8, kRow7, 2, {0.25f, 0.25f}}};
constexpr Cell kCell3x2E[] = {{kEvenLength, 2, 8, kRow3, 2, {0.25f, 0.25f}},
                              {kEvenLength, 2, 8, kRow5, 2, {0.25f, 0.25f}},
                              {kEvenLength, 2, 8, kRow7, 2, {0.25f, 0.25f}}};
constexpr Cell kCell4x2[] = {{kAnyLength, 2, 8, kRow1, 2, {0.25f, 0.25f}},
                             {kAnyLength, 2, 8, kRow3, 2, {0.25f, 0.25f}},
                             {kAnyLength, 2, 8, kRow5, 2, {0.25f, 0.25f}},
                             {kAnyLength, 2, 8, kRow7, 2, {0.25f, 0.25f}}};
// Four rows share one length here instead of two: 359 to 362, then 363 to 366.
constexpr Cell kCell2x4[] = {{kAnyLength, 2, 8, kRow1, 4, {0.25f, 0.25f}},
                             {kAnyLength, 2, 8, kRow5, 4, {0.25f, 0.25f}}};
constexpr Cell kMal4x2[] = {{kEvenLength, 2, 8, kRow1, 2, {0.35f, 0.25f}},
                            {kEvenLength, 2, 8, kRow3, 2, {0.45f, 0.45f}, kCopyTogether, kStepValue},
                            {kEvenLength, 2, 8, kRow5, 2, {0.25f, 0.25f}, kCopyTogether, kStepValue},
                            {kEvenLength, 2, 8, kRow7, 2, {0.15f, 0.15f}, kCopyTogether, kStepValue}};
constexpr Cell kSparse[] = {{kAnyLength, 8, 20, kRow1, 2, {0.15f, 0.15f}},
                            {kAnyLength, 9, 18, kRow3, 2, {0.1f, 0.15f}},
                            {kAnyLength, 7, 24, kRow5, 2, {0.15f, 0.15f}, kCopyTogether},
                            {kAnyLength, 10, 26, kRow7, 2, {0.05f, 0.05f}, kCopyTogether}};
// Mal3x2 is a view of kMal4x2 from its second cell on. It leaves out rows 359 and 360, and a
// change to the later cells reaches both algorithms.
constexpr struct {
  const char* name;
  std::span<const Cell> cells;
} kDrumSeq[] = {{"Cell3x2", kCell3x2},
                {"Cell3x2E", kCell3x2E},
                {"Cell4x2", kCell4x2},
                {"Cell2x4", kCell2x4},
                {"Mal3x2", std::span(kMal4x2).subspan(1)},
                {"Mal4x2", kMal4x2},
                {"Sprse", kSparse}};

// The integers go in before the level, so level(12002, 238, 0.5f) ends up with the arguments 238
// and 0.5.
void add(GeneratorAlg* algorithm, const Step& step) {
  EvoTrans* transformation = EvoTrans::newEvoTrans(algorithm->mm(), step.type, step.probability, step.repeats);
  for (int i = 0; i < step.numInts; ++i) transformation->args->add(step.ints[i]);
  if (step.level) transformation->args->add(*step.level);
  algorithm->addEvoTrans(transformation);
}

// The length comes first, then the fills, then the copies, as each builds on the one before. The
// first cell of kCell3x2 gives five steps: 12018 with 2 and 8, 12017 for 361 and for 362 at 0.25,
// 12021 for 361 and for 362.
void add(GeneratorAlg* algorithm, const Cell& cell) {
  add(algorithm, once(cell.chooseLength, cell.shortest, cell.longest));
  for (int row = 0; row < cell.numRows; ++row) add(algorithm, level(kFill, cell.firstRow + row, cell.levels[row > 0]));
  // The second cell of kMal4x2 ends here with one step: 12022 with 21, 361 and 362.
  if (cell.withSteps) return add(algorithm, once(cell.copy, cell.withSteps, cell.firstRow, cell.firstRow + 1));
  for (int row = 0; row < cell.numRows; ++row) add(algorithm, once(cell.copy, cell.firstRow + row));
}

}  // namespace

GeneratorLib* setupGeneratorLibrary(MemoryManager* mm) {
  GeneratorLib* library = GeneratorLib::newGeneratorLib(mm);
  // Takes rows of steps and of cells alike, as the element type picks the add() overload.
  const auto addAll = [mm](ArrayList* list, const char* name, const auto& steps) {
    GeneratorAlg* algorithm = GeneratorAlg::newGeneratorAlg(mm, name, "");
    for (const auto& step : steps) add(algorithm, step);
    list->add(algorithm);
  };
  // The step is an array of one, so that addAll() can loop over it as over the longer lists.
  constexpr struct {
    const char* name;
    Step step[1];
  } kRandomize[] = {{"RndFew", {tries(12006, 1, 1)}},
                    {"RndSome", {tries(12007, 1, 1)}},
                    {"RndMost", {tries(12008, 1, 1)}},
                    {"RndAll", {tries(12009, 1, 1)}}};
  // Modules without a table of their own get just the four kRandomize algorithms, while MonoNote
  // and DrumSeq get 7 + 4 = 11. The names are the keys for getGeneratorAlgsForModule(), so they
  // must match what the module types give.
  for (const std::string_view module : {"MonoNote", "PolyNote", "DrumSeq", "ChordSeq", "MatrixSeq"}) {
    ArrayList* algorithms = ArrayList::newArray(mm, 16);
    if (module == "MonoNote")
      for (const auto& row : kMonoNote) addAll(algorithms, row.name, row.steps);
    if (module == "DrumSeq")
      for (const auto& row : kDrumSeq) addAll(algorithms, row.name, row.cells);
    // Added last, so that a module's own algorithms keep the first places. Each module gets new
    // objects rather than shared ones.
    for (const auto& row : kRandomize) addAll(algorithms, row.name, row.step);
    library->addGeneratorAlgsForModule(module, algorithms);
  }
  return library;
}

}  // namespace quarlo_model

/*
 * Holds the built-in chords as constant tables and offers them in two forms. chordFamilies() gives
 * a view of the tables themselves, while createChordLibrary() builds new objects from the same
 * rows on each call. Both follow the order of the tables, so a family or chord has the same index
 * in either.
 */
#include "model/rack/libraries/chord_library.h"

namespace quarlo_model {
namespace {

// The number counts the intervals that follow, root included. It has to match: unused places of
// the six are zero, so a count too high would add more roots, and one too low would drop the top
// notes.
constexpr ChordRow kDyads[] = {{"U", 1, {0}},     {"m2", 2, {0, 1}}, {"M2", 2, {0, 2}},  {"m3", 2, {0, 3}},
                               {"M3", 2, {0, 4}}, {"P4", 2, {0, 5}}, {"tt", 2, {0, 6}},  {"P5", 2, {0, 7}},
                               {"m6", 2, {0, 8}}, {"M6", 2, {0, 9}}, {"m7", 2, {0, 10}}, {"M7", 2, {0, 11}},
                               {"P8", 2, {0, 12}}};
constexpr ChordRow kTriads[] = {{"Maj", 3, {0, 4, 7}}, {"Min", 3, {0, 3, 7}},  {"Aug", 3, {0, 4, 8}},
                                {"Dim", 3, {0, 3, 6}}, {"sus4", 3, {0, 5, 7}}, {"sus2", 3, {0, 2, 7}}};
// The names with +8, +5 and +3 double a note of the triad an octave up: Maj+5 adds 7 + 12 = 19,
// Dim+5 adds 6 + 12 = 18. The last two rows add a 9 instead.
constexpr ChordRow kExtended[] = {{"Maj+8", 4, {0, 4, 7, 12}}, {"Min+8", 4, {0, 3, 7, 12}}, {"Aug+8", 4, {0, 4, 8, 12}},
                                  {"Dim+8", 4, {0, 3, 6, 12}}, {"Maj+5", 4, {0, 4, 7, 19}}, {"Min+5", 4, {0, 3, 7, 19}},
                                  {"Aug+5", 4, {0, 4, 8, 20}}, {"Dim+5", 4, {0, 3, 6, 18}}, {"Maj+3", 4, {0, 4, 7, 16}},
                                  {"Min+3", 4, {0, 3, 7, 15}}, {"Aug+3", 4, {0, 4, 8, 16}}, {"Dim+3", 4, {0, 3, 6, 15}},
                                  {"Maj6", 4, {0, 4, 7, 9}},   {"min6", 4, {0, 3, 7, 9}}};
constexpr ChordRow kSevenths[] = {{"Maj7", 4, {0, 4, 7, 11}}, {"Dom7", 4, {0, 4, 7, 10}},  {"m/M7", 4, {0, 3, 7, 11}},
                                  {"min7", 4, {0, 3, 7, 10}}, {"M7+5", 4, {0, 4, 8, 11}},  {"m7+5", 4, {0, 4, 8, 10}},
                                  {"7-5", 4, {0, 4, 6, 11}},  {"M7-5", 4, {0, 4, 6, 10}},  {"m7-5", 4, {0, 3, 6, 10}},
                                  {"Dim7", 4, {0, 3, 6, 9}},  {"7sus4", 4, {0, 5, 7, 10}}, {"m7b5", 4, {0, 3, 6, 11}},
                                  {"aug7", 4, {0, 4, 8, 10}}};
// Intervals beyond the octave aren't folded back: 14 is 12 + 2, and 13 and 15 lie a semitone to
// either side.
constexpr ChordRow kNinths[] = {{"Maj9", 5, {0, 4, 7, 11, 14}}, {"min9", 5, {0, 3, 7, 11, 14}},
                                {"Dom9", 5, {0, 4, 7, 10, 14}}, {"7b9", 5, {0, 4, 7, 10, 13}},
                                {"7#9", 5, {0, 4, 7, 10, 15}},  {"V-9", 4, {0, 4, 11, 14}},
                                {"Dm9", 5, {0, 4, 7, 11, 13}},  {"6/9", 5, {0, 4, 7, 9, 14}},
                                {"add9", 4, {0, 4, 7, 14}},     {"mAdd9", 4, {0, 3, 7, 14}}};
constexpr ChordRow kElevenths[] = {
    {"Maj11", 6, {0, 4, 7, 11, 14, 18}}, {"M11-3", 5, {0, 7, 11, 14, 18}}, {"M11-3,5", 4, {0, 11, 14, 18}},
    {"min11", 6, {0, 3, 7, 10, 14, 17}}, {"m11-3", 5, {0, 7, 10, 14, 17}}, {"m11-3,5", 5, {0, 7, 10, 14, 17}},
    {"Dom11", 6, {0, 4, 7, 10, 14, 18}}, {"D11-3", 5, {0, 7, 10, 14, 18}}, {"D11-3,5", 4, {0, 10, 14, 18}},
    {"7#11", 5, {0, 4, 7, 10, 17}},      {"#11", 4, {0, 7, 11, 17}},       {"13th", 6, {0, 4, 7, 10, 14, 21}}};

// Places in this list serve as parameter values, so a family inserted in the middle would shift
// what the later values choose.
constexpr ChordFamilyRow kFamilies[] = {{"Dyad", kDyads},    {"Triad", kTriads}, {"Extd", kExtended},
                                        {"7ths", kSevenths}, {"9ths", kNinths},  {"11&13", kElevenths}};

}  // namespace

// The tables are static, so the view stays valid for the whole run and needs no memory manager.
std::span<const ChordFamilyRow> chordFamilies() { return kFamilies; }

ArrayList* createChordLibrary(MemoryManager* mm) {
  ArrayList* library = ArrayList::newArray(mm, std::size(kFamilies));
  for (const auto& row : kFamilies) {
    ChordFamily* family = ChordFamily::newChordFamily(mm);
    family->displayName = String::newFromCString(mm, row.name);
    for (const ChordRow& chordRow : row.chords) {
      Chord* chord = Chord::newChord(mm, String::newFromCString(mm, chordRow.name));
      // Stops at the count, so the unused zeros of the row don't become notes.
      for (int i = 0; i < chordRow.numIntervals; ++i) chord->addInterval(chordRow.intervals[i]);
      family->addChord(chord);
    }
    library->add(family);
  }
  return library;
}

}  // namespace quarlo_model

#pragma once
#include <span>

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"
#include "model/runtime/base/values.h"

namespace quarlo_model {

// A chord as semitones above its root.
class Chord : public Class<Chord, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("chrd"), "Chord", "Chord"};
  static Chord* newChord(MemoryManager* mm, String* name) {
    Chord* chord = make(mm);
    chord->displayName = name;
    return chord;
  }
  void fields(Fields& f) override {
    f.segment();
    f.ref(displayName);
    f.ref(intervals);
    f.ref(scaleType);
  }
  Object* clone() override { return copy(); }
  void addInterval(int semitones) { intervals->add(Integer::newInteger(mm(), semitones)); }

  Ref<String> displayName, scaleType;
  Ref<ArrayList> intervals;

 protected:
  void initSelf() override {
    intervals = ArrayList::newArray(mm());
    scaleType = String::newFromCString(mm(), "Std");
  }
};

// Chords that are chosen from together. Their places, and that of the family in the library, are parameter values.
class ChordFamily : public Class<ChordFamily, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("chfm"), "ChordFamily", "ChordFamily"};
  static ChordFamily* newChordFamily(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override {
    f.segment();
    f.ref(chords);
    f.ref(displayName);
    f.ref(pathName);
  }
  Object* clone() override { return copy(); }
  void addChord(Chord* chord) { chords->add(chord); }
  Chord* getChord(size_t index) const { return chords->get<Chord>(index); }

  Ref<ArrayList> chords;
  Ref<String> displayName, pathName;

 protected:
  void initSelf() override { chords = ArrayList::newArray(mm()); }
};

// The chords that the product comes with. They never change, so any thread reads them.
struct ChordRow {
  const char* name;
  int numIntervals;
  int intervals[6];

  std::span<const int> semitones() const { return {intervals, size_t(numIntervals)}; }
};
struct ChordFamilyRow {
  const char* name;
  std::span<const ChordRow> chords;
};
std::span<const ChordFamilyRow> chordFamilies();
ArrayList* createChordLibrary(MemoryManager*);  // the same as ChordFamilies, for messages

}  // namespace quarlo_model

#pragma once
#include <optional>

#include "model/modules/samplers/live/sampler_ids.h"
#include "views/view_images.h"

// What a sampler is set up for: what a switch to that mode asks and does, and which buffer settings it offers.
struct MajorModeRow {
  struct Entry {
    quarlo_module::SamplerIds::ZoneType zoneType;  // that all zones must have
    const char* zoneTypeName;
    bool recEnable, looperMode, showSlicePanel, resetZoom;  // of every buffer afterwards
  };
  const char* description;
  int picture;
  bool recPrefs, looperPrefs, slicerPrefs;
  std::optional<Entry> entry = {};
};

inline const MajorModeRow& majorModeRow(int mode) {
  using Ids = quarlo_module::SamplerIds;
  using Entry = MajorModeRow::Entry;
  static constexpr MajorModeRow kRows[] = {
      {"No Mode", imageNamed("CustomMode"), true, true, true},
      {"Sampler Mode", imageNamed("SamplerMode"), true, false, false,
       Entry{Ids::kFreeZone, "Free", true, false, false, true}},
      {"Slicer Mode", imageNamed("SlicerMode"), false, false, true,
       Entry{Ids::kSliceZone, "Slice", false, false, true, false}},
      {"Looper Mode", imageNamed("LooperMode"), true, true, false,
       Entry{Ids::kLoopZone, "Loop", true, true, false, false}},
      {"Custom Mode", imageNamed("CustomMode"), true, true, true},
  };
  return kRows[mode >= Ids::kNoMode && mode <= Ids::kCustomMajorMode ? mode : Ids::kCustomMajorMode];
}

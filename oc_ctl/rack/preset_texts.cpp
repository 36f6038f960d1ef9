/*
 * Turns one field of a preset into the text of a picker's cell, chosen by column number. Values
 * that are unset or out of range mostly become an empty text.
 */
#include "oc_ctl/rack/preset_texts.h"

#include <algorithm>

#include "model/runtime/base/string.h"
#include "model/runtime/notes.h"

using quarlo_model::PresetDetail;

namespace {

std::string midiAssignment(const PresetDetail& preset) {
  // Channels are stored from 0 and shown from 1: controller 7 on channel 0 reads "c7, c1".
  const std::string number = std::to_string(preset.midiAssnNum),
                    channel = ", c" + std::to_string(preset.midiAssnChannel + 1);
  switch (preset.midiAssnType) {
    case quarlo_model::kPresetOnNote:
      return quarlo_model::K2NoteNameFromNum(preset.midiAssnNum) + channel;
    case quarlo_model::kPresetOnProgramChange:
      return "p" + number + channel;
    case quarlo_model::kPresetOnController:
      return "c" + number + channel;
    default:
      return "";
  }
}

}  // namespace

std::string presetLabel(const PresetDetail& preset, int column) {
  // The order is the column numbering that callers pass in.
  enum { Name, Rating, Notes, Key, Midi, PlayCount, Length };
  constexpr int kMostStars = 5;
  constexpr int kLongLabelBelow = 100;
  switch (column) {
    case Name:
      return textOf(preset.name);
    case Rating:
      // One star fewer than the rating: 3 gives "**" and 5 gives "****". Ratings below 2 or above
      // 5 show nothing.
      return preset.rating >= 2 && preset.rating <= kMostStars ? std::string(size_t(preset.rating) - 1, '*') : "";
    case Notes:
      return textOf(preset.notes);
    case Key:
      return preset.keyAssn ? std::string("'") + char(preset.keyAssn) + "'" : "";
    case Midi:
      return midiAssignment(preset);
    case PlayCount:
      return preset.playCount ? std::to_string(preset.playCount) : "-";
    case Length:
      // The unit shrinks as the number widens: "99 bts", but "100b".
      return std::to_string(preset.lengthInBeats) + (preset.lengthInBeats < kLongLabelBelow ? " bts" : "b");
    default:
      return "";
  }
}

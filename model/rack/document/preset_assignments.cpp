/*
 * Finds the preset that a MIDI event or key chooses, writes such assignments, and makes up names
 * for copies. Both lookups read the details themselves and keep no index, so what learnMidiAssign
 * or PresetNumbering::apply writes counts from the next lookup on.
 */
#include "model/rack/document/preset_assignments.h"

#include <charconv>
#include <cstdlib>

#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

namespace {
template <class Matches>
PresetDetail* findLast(const ArrayList& details, Matches matches) {
  for (size_t i = details.size(); i-- > 0;)
    if (auto* detail = details.get<PresetDetail>(i); detail && matches(*detail)) return detail;
  return nullptr;
}
}  // namespace

PresetDetail* presetForMidiEvent(const ArrayList& details, const MidiEvent& event) {
  const uint32_t hash = event.hash();
  // An unassigned detail has the hash 0, so without the type test it would answer to an event
  // whose hash is 0.
  return findLast(details, [hash](const PresetDetail& d) { return d.midiAssnType && d.getMidiEventHash() == hash; });
}

PresetDetail* presetForKey(const ArrayList& details, int keyCode) {
  return keyCode ? findLast(details, [keyCode](const PresetDetail& d) { return d.keyAssn == keyCode; }) : nullptr;
}

bool learnMidiAssign(PresetDetail& detail, const MidiEvent& event) {
  const unsigned type = event.getEventType();
  // An unsuitable event still clears the type, while channel and number keep their old values.
  detail.midiAssnType = type == kProgramChange ? kPresetOnProgramChange
                        : type == kNoteOn      ? kPresetOnNote
                                               : kNoPresetAssign;
  if (!detail.midiAssnType) return false;
  detail.midiAssnChannel = int(event.getData1());
  detail.midiAssnNum = type == kProgramChange ? event.getProgNum() : int(event.getNoteNum());
  return true;
}

void PresetNumbering::apply(const ArrayList& details) const {
  for (size_t i = 0; i < details.size(); ++i) {
    auto* detail = details.get<PresetDetail>(i);
    if (!detail) continue;
    detail->ctlrAutoAssign = int(on);
    if (!on) continue;
    detail->midiAssnType = int(type);
    // An entry that is no PresetDetail uses up its number too: from base 1, the third entry gets 3
    // either way.
    detail->midiAssnNum = int(i + base);
    detail->midiAssnChannel = int(channel);
  }
}

quarlo_base::PoolText autonumberPresetName(const ArrayList& details, std::string_view name) {
  const size_t dash = name.rfind('-');
  // atoi gives 0 for text, so "Lead-Soft" stays whole and "Lead-2" loses its ending.
  if (dash != std::string_view::npos && dash > 0 && std::atoi(quarlo_base::PoolText(name.substr(dash + 1)).c_str()))
    name = name.substr(0, dash);
  // Counting from 1 makes the first copy of a lone "Bass" number 2.
  unsigned count = 1;
  for (const Ref<Object>& item : details)
    if (const auto* detail = dynamic_cast<const PresetDetail*>(item.get()))
      count += detail->name && detail->name->view().starts_with(name);
  return numberedName(name, int(count));
}

quarlo_base::PoolText numberedName(std::string_view name, int number) {
  char suffix[16] = "-";
  return quarlo_base::PoolText(name).append(suffix, std::to_chars(suffix + 1, std::end(suffix), number).ptr);
}

}  // namespace quarlo_model

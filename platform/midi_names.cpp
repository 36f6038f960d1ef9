/*
 * Makes names and ids from raw port names: changing numbers are cut out, the client's name goes in
 * front unless the port's already begins with it, and the id is derived from the result and its
 * place among equal names.
 */
#include "platform/midi_names.h"

#include <map>

#include "platform/stable_id.h"

namespace platform {
namespace {

// Takes out client and process numbers, as in "Synth (4711)", "Synth (4711:0)" and "Keys [20]". One digit may well be
// the maker's own.
std::string withoutNumbers(std::string name) {
  for (size_t open = 0; (open = name.find_first_of("([", open)) != std::string::npos; ++open) {
    const size_t close = name.find_first_not_of("0123456789:", open + 1);
    // "Synth (4711:0)" has open at 6 and close at 13 and becomes "Synth"; "Keys [2]" stays, as its
    // close, 7, is below 5 + 3.
    if (close == std::string::npos || name[close] != (name[open] == '(' ? ')' : ']') || close < open + 3) continue;
    const size_t begin = open > 0 && name[open - 1] == ' ' ? open - 1 : open;
    name.erase(begin, close + 1 - begin);
    open = begin - (begin > 0);
  }
  return name;
}

int32_t midiPortId(const std::string& name, unsigned place) {
  for (uint32_t round = 0;; ++round) {
    const int32_t id = stableId(name, place, round);
    const bool ourOwn = id >= kFirstOwnInputId && id <= kLastOwnPortId;
    if (id != 0 && !ourOwn) return id;
  }
}

}  // namespace

std::vector<MidiPortDesc> describeMidiPorts(const std::vector<RawMidiPort>& ports) {
  std::map<std::string, unsigned> equals;
  std::vector<MidiPortDesc> result;
  for (const RawMidiPort& raw : ports) {
    const std::string client = withoutNumbers(raw.client), port = withoutNumbers(raw.port);
    const std::string name = port.starts_with(client) ? port : client + " " + port;
    // Two ports named "Keys" get places 0 and 1, in the order of the list.
    result.push_back({name, midiPortId(name, equals[name]++), raw.address});
  }
  return result;
}

}  // namespace platform

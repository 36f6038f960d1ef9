/*
 * Does what all units share, around the run, saveState and loadState of each kind: it keeps
 * parameters, queues MIDI, saves and restores state, and cuts blocks to a length that the unit
 * accepts. MIDI sent before a call of process is handed out during it. The flag inUse_ keeps
 * rendering and the loading of state apart: the loader waits for it, while process never waits and
 * gives silence instead.
 */
#include "platform/units/unit.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <thread>

#include "platform/midi_bytes.h"

namespace platform {

namespace {
unsigned channelsOfAll(const std::vector<unsigned>& buses) { return std::accumulate(buses.begin(), buses.end(), 0u); }

// A note-on with velocity 0 is a note-off, and lifting the pedal ends the notes that it held.
// sendMidi still takes such messages when the others no longer fit, so that no note hangs.
bool endsNotes(const UnitMidi& message) {
  const uint8_t kind = message.status & midi::kKindBits;
  if (kind != midi::kController) return kind == midi::kNoteOff || (kind == midi::kNoteOn && message.data2 == 0);
  return message.data1 == midi::kAllSoundOff || message.data1 == midi::kAllNotesOff ||
         (message.data1 == midi::kSustainPedal && message.data2 < midi::kPedalDown);
}

// Both end notes.
bool endTheSame(const UnitMidi& a, const UnitMidi& b) {
  // A note-off for key 60 equals a note-on with velocity 0 for it on the same channel. For
  // controllers, the first data byte is the controller's number.
  return midi::isNoteOnOrOff(a.status) == midi::isNoteOnOrOff(b.status) &&
         midi::channelOf(a.status) == midi::channelOf(b.status) && a.data1 == b.data1;
}
}  // namespace

// A factory preset goes before a state. With neither there is nothing to do, which counts as
// success.
bool applySetting(Unit& unit, const UnitSetting& setting) {
  if (setting.factoryPreset >= 0) return unit.selectFactoryPreset(setting.factoryPreset);
  if (setting.state.empty()) return true;
  const std::optional<PropertyList> state = parsePropertyList(setting.state);
  return state && unit.restore(*state);
}

bool isStateOf(const UnitId& unit, const PropertyList& state) {
  const auto is = [&](const char* key, uint32_t code) {
    const auto number = integerOf(state, key);
    // Compared as 32 bits, so a code that was stored as a negative number still matches:
    // -2147483647 is 0x80000001.
    return number && uint32_t(*number) == code;
  };
  return is("type", unit.kind) && is("subtype", unit.subtype) && is("manufacturer", unit.maker);
}

PropertyList emptyStateOf(const UnitId& unit, const std::string& name) {
  return {{"type", int64_t(unit.kind)},
          {"subtype", int64_t(unit.subtype)},
          {"manufacturer", int64_t(unit.maker)},
          {"name", name}};
}

// All unconnected inputs share one silent channel, but each output has its own stretch of
// unheard_: two outputs and a longest block of 512 make 1024 samples.
Unit::Unit(UnitFacts facts)
    : facts_(std::move(facts)),
      values_(facts_.params.size()),
      inputs_(channelsOfAll(facts_.inputs)),
      outputs_(channelsOfAll(facts_.outputs)),
      silence_(inputs_.empty() ? 0 : facts_.terms.longestBlock),
      unheard_(outputs_.size() * facts_.terms.longestBlock) {
  for (size_t i = 0; i < values_.size(); ++i) values_[i] = facts_.params[i].initial;
  // Room made now spares sendMidi from allocating later.
  midi_.reserve(kMostMidi);
}

// Parameters ----------------------------------------------------------------------------------------------------------

std::optional<size_t> Unit::placeOf(uint32_t id) const {
  // A binary search, so the parameters must be sorted by id.
  const auto found = std::ranges::lower_bound(facts_.params, id, {}, &UnitParam::id);
  if (found == facts_.params.end() || found->id != id) return {};
  return size_t(found - facts_.params.begin());
}

float Unit::param(uint32_t id) const {
  const auto place = placeOf(id);
  return place ? valueAt(*place) : 0;
}

// True only if the stored value changes: with a maximum of 1, a 3 is stored as 1, and a second 3
// gives false. NaN is refused first, since clamp would let it through.
bool Unit::setParam(uint32_t id, float value) {
  const auto place = placeOf(id);
  if (!place || std::isnan(value)) return false;
  const UnitParam& described = facts_.params[*place];
  value = std::clamp(value, described.min, described.max);
  return values_[*place].exchange(value, std::memory_order_relaxed) != value;
}

// State ---------------------------------------------------------------------------------------------------------------

Unit::Pause::Pause(Unit& unit) : lock_(unit.stateMutex_), inUse_(unit.inUse_) {
  while (inUse_.test_and_set(std::memory_order_acquire)) std::this_thread::yield();
}

// Takes the mutex but not inUse_, so the unit can go on rendering while its state is saved.
std::optional<PropertyList> Unit::state(const std::string& name) {
  const std::lock_guard lock(stateMutex_);
  PropertyList list = emptyStateOf(facts_.id, name);
  if (!saveState(list)) return {};
  return list;
}

std::optional<std::string> Unit::stateText(const std::string& name) {
  const std::optional<PropertyList> list = state(name);
  return list ? propertyListText(*list) : std::nullopt;
}

// A state of another unit is refused before the pause, and so costs no gap in the sound.
bool Unit::restore(const PropertyList& state) {
  if (!isStateOf(facts_.id, state)) return false;
  const Pause pause(*this);
  ownPresetChanged_ = false;
  return loadState(state);
}

bool Unit::selectFactoryPreset(int number) {
  if (number < 0 || size_t(number) >= facts_.factoryPresets.size()) return false;
  const Pause pause(*this);
  ownPresetChanged_ = false;
  return loadFactoryPreset(unsigned(number));
}

// Rendering -----------------------------------------------------------------------------------------------------------

void Unit::sendMidi(UnitMidi message) {
  // No note begins behind the room, so one end for each is enough there.
  if (midi_.size() >= kMidiRoom &&
      (!endsNotes(message) || std::any_of(midi_.begin() + kMidiRoom, midi_.end(),
                                          [&](const UnitMidi& queued) { return endTheSame(queued, message); })))
    return;
  // Keeps the queue in order of frames, which the search in process needs: behind a message at
  // 300, one for 120 moves to 300.
  if (!midi_.empty()) message.frame = std::max(message.frame, midi_.back().frame);
  midi_.push_back(message);
}

void Unit::process(std::span<const float* const> inputs, std::span<float* const> outputs, unsigned frames,
                   const UnitTransport& transport) {
  // If state is being loaded, the block is silent and its messages stay queued, for the start of
  // the next one. With no frames the flag isn't even tried, so there is none to clear.
  if (frames == 0 || inUse_.test_and_set(std::memory_order_acquire)) {
    for (float* out : outputs)
      if (out) std::fill_n(out, frames, 0.0f);
    for (UnitMidi& message : midi_) message.frame = 0;
    return;
  }
  auto waiting = midi_.begin();
  const unsigned longest = facts_.terms.longestBlock;
  for (unsigned first = 0; first < frames; first += longest) {
    const unsigned end = std::min(first + longest, frames);
    // With a longest block of 512, 1000 frames become 0 to 511 and 512 to 999. The last slice
    // takes all remaining messages, even those timed beyond the block, so none is lost when the
    // queue is cleared.
    const auto later =
        end == frames ? midi_.end() : std::ranges::lower_bound(waiting, midi_.end(), end, {}, &UnitMidi::frame);
    runSlice(inputs, outputs, first, end - first, {waiting, later}, transport);
    waiting = later;
  }
  midi_.clear();
  inUse_.clear(std::memory_order_release);
}

// Gives run a pointer for each channel, whatever the caller left out, so that it needs no checks
// for null.
void Unit::runSlice(std::span<const float* const> inputs, std::span<float* const> outputs, unsigned first,
                    unsigned frames, std::span<UnitMidi> midi, const UnitTransport& transport) {
  const auto given = [](auto channels, size_t c) { return c < channels.size() && channels[c]; };
  for (size_t c = 0; c < inputs_.size(); ++c) inputs_[c] = given(inputs, c) ? inputs[c] + first : silence_.data();
  for (size_t c = 0; c < outputs_.size(); ++c)
    outputs_[c] = given(outputs, c) ? outputs[c] + first : &unheard_[c * facts_.terms.longestBlock];
  // Counts from the slice's start: in the slice of 488 frames from 512, a message at 600 moves to
  // 88, and one at 1200 to the last frame, 487.
  for (UnitMidi& message : midi) message.frame = std::min(message.frame - first, frames - 1);

  Block block{inputs_, outputs_, frames, midi, transport};
  // The beat given is that of the whole block's start. At 48000 Hz and a tempo of 120, a slice
  // from frame 480 begins 0.02 beats later.
  if (transport.playing) block.transport.beat += first / facts_.terms.rate * transport.tempo / 60;
  run(block);

  // An infinity or NaN becomes silence here, before it can spread to whatever the caller mixes it
  // with.
  for (size_t c = 0; c < outputs_.size(); ++c)
    if (given(outputs, c))
      for (float& sample : std::span(outputs_[c], frames)) sample = std::isfinite(sample) ? sample : 0;
}

}  // namespace platform

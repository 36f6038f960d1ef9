/*
 * Gives tests a machine with units whose sound can be worked out by hand, without loading any
 * plug-in. FakeUnits answers from the table it was built with: it lists units, tells their buses,
 * and opens a FakeUnit by id. It remembers opened units only weakly, so a test can reach one
 * without keeping it alive. FakeUnit renders in run(), notes the MIDI and transport it gets there,
 * and carries its parameters in and out of a saved state by name.
 */
#pragma once
#include <algorithm>
#include <memory>

#include "model/runtime/base/type_code.h"
#include "platform/units/unit.h"

// A unit that can be played. Each output channel is the input channel of its number times "Gain", plus 1/128 for each
// note that is held, plus "Offset".
class FakeUnit final : public platform::Unit {
 public:
  // The ids have gaps: 0, 5 and 7 stand at positions 0, 1 and 2 of the parameter list, so code
  // that mixes up id and position shows itself.
  enum Param : uint32_t { kGain = 0, kOffset = 5, kLatencyFrames = 7 };
  FakeUnit(const platform::UnitId& id, const platform::UnitTerms& terms, const platform::UnitBuses& buses,
           unsigned channels)
      : Unit({id,
              terms,
              std::vector(buses.inputs, channels),
              std::vector(buses.outputs, channels),
              {{kGain, "Gain", 0, 2, 1}, {kOffset, "Offset", -1, 1, 0}, {kLatencyFrames, "Latency", 0, 4800, 0}},
              {"Quiet", "Loud"}}) {
    // Room for 16384 messages is taken here so that run() need not allocate; hear() drops what
    // comes after that.
    heard.reserve(1 << 14);
  }

  std::vector<platform::UnitMidi> heard;
  platform::UnitTransport transport;
  int heldNotes = 0;
  bool givesState = true;

  void chooseOwnPreset(std::string name, float offset) {  // as its own editor would
    ownPreset_ = std::move(name);
    setParam(kOffset, offset);
    announceOwnPreset();
  }

 private:
  void run(const Block& block) override {
    transport = block.transport;
    setLatencyFrames(param(kLatencyFrames));
    auto next = block.midi.begin();
    for (unsigned i = 0; i < block.frames; ++i) {
      // A note takes effect at its own frame: one at frame 10 leaves frames 0 to 9 as they were.
      // The messages must be sorted by frame, since one that lies behind `i` would hold up all
      // that follow it in the block.
      for (; next != block.midi.end() && next->frame == i; ++next) hear(*next);
      // An output without an input of its number gets only notes and offset. With input 0.25, gain
      // 1, two held notes and offset 0 the sample is 0.25 + 2/128 = 0.265625.
      for (size_t c = 0; c < block.outputs.size(); ++c)
        block.outputs[c][i] =
            (c < block.inputs.size() ? block.inputs[c][i] * param(kGain) : 0) + float(heldNotes) / 128 + param(kOffset);
    }
  }
  void hear(const platform::UnitMidi& message) {
    if (heard.size() < heard.capacity()) heard.push_back(message);
    // The mask lets note on and note off through on every channel: 0x93 & 0xE0 is 0x80. A note on
    // with velocity 0 counts as an end, and surplus ends stop at 0.
    if ((message.status & 0xE0) != 0x80) return;
    heldNotes = std::max(heldNotes + ((message.status & 0xF0) == 0x90 && message.data2 ? 1 : -1), 0);
  }
  // The list is filled even when `givesState` is false; only the answer then says that there is no
  // state.
  bool saveState(platform::PropertyList& state) override {
    for (const platform::UnitParam& each : facts().params) state[each.name] = double(param(each.id));
    if (!ownPreset_.empty()) state["name"] = ownPreset_;
    return givesState;
  }
  bool loadState(const platform::PropertyList& state) override {
    // A state without "Gain" is refused before any parameter changes. Other parameters may be
    // missing and then keep their value.
    if (!state.contains("Gain")) return false;
    for (const platform::UnitParam& each : facts().params)
      if (state.contains(each.name)) setParam(each.id, float(std::get<double>(state.at(each.name))));
    return true;
  }
  bool loadFactoryPreset(unsigned number) override {
    // Number 0, "Quiet", halves the input; any other number doubles it. The offset stays.
    setParam(kGain, number ? 2 : 0.5f);
    return true;
  }

  std::string ownPreset_;
};

// A machine with these units installed.
class FakeUnits final : public platform::HostedUnits {
 public:
  struct Unit {
    platform::UnitDesc desc;
    platform::UnitBuses buses;
    unsigned channels = 2;  // of each bus
    // If false, the unit is still listed and its buses are known, but open() gives null.
    bool opens = true;
  };
  explicit FakeUnits(std::vector<Unit> units) : units_(std::move(units)) {}
  // The array types take exactly four characters and the closing zero, so a code of another length
  // does not compile.
  static Unit unit(platform::UnitKind kind, const char (&subtype)[5], const char (&maker)[5], std::string name,
                   platform::UnitBuses buses = {1, 1, false, false, {}}, uint64_t version = 1) {
    return {{{kind, quarlo_base::typeCode(subtype), quarlo_base::typeCode(maker)}, std::move(name), version}, buses};
  }

  std::vector<platform::UnitDesc> installedUnits(platform::UnitKind kind) override {
    std::vector<platform::UnitDesc> found;
    for (const Unit& unit : units_)
      if (unit.desc.id.kind == kind) found.push_back(unit.desc);
    return found;
  }
  std::optional<platform::UnitBuses> busesOf(const platform::UnitId& id) override {
    for (const Unit& unit : units_)
      if (unit.desc.id == id) return unit.buses;
    return {};
  }
  std::shared_ptr<platform::Unit> open(const platform::UnitId& id, const platform::UnitTerms& terms) override {
    for (const Unit& unit : units_) {
      if (unit.desc.id != id || !unit.opens) continue;
      auto made = std::make_shared<FakeUnit>(id, terms, unit.buses, unit.channels);
      opened.push_back(made);
      return made;
    }
    return nullptr;
  }

  std::unique_ptr<platform::UnitTrial> tryOut(const platform::UnitId&, const platform::UnitTerms&,
                                              const platform::UnitSetting&) override {
    return std::make_unique<Trial>(trialsWait);
  }

  std::vector<std::weak_ptr<FakeUnit>> opened;  // in their order
  bool trialsWait = false;

 private:
  struct Trial final : platform::UnitTrial {
    // The trial holds a reference to the flag, not its value: clearing `trialsWait` lets trials
    // pass that are already under way. The FakeUnits object must therefore outlive its trials.
    explicit Trial(const bool& waits) : waits(waits) {}
    Verdict poll() override { return waits ? kPending : kPassed; }
    const bool& waits;
  };
  std::vector<Unit> units_;
};

#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// Instruments and effects of other makers that this machine can host, whatever their format. A bridge to one stands
// behind it.
namespace platform {

// Four-character codes, as the other two that name a unit.
enum UnitKind : uint32_t {
  kEffectUnit = 0x61756678,       // 'aufx'
  kMusicEffectUnit = 0x61756d66,  // 'aumf': an effect that is played by MIDI
  kInstrumentUnit = 0x61756d75,   // 'aumu'
};

// Projects name a unit by these three: they are the same at every start, on every machine, and for no other unit.
struct UnitId {
  uint32_t kind, subtype, maker;
  bool operator==(const UnitId&) const = default;
};

struct UnitDesc {
  UnitId id;
  std::string name;      // "Maker: Unit"; "": it has none
  uint64_t version = 1;  // grows; what was learned about an older one is asked again
};

struct UnitBuses {
  unsigned inputs = 0, outputs = 0;
  bool canSetInputs = false, canSetOutputs = false;  // how many there are
  // What a bus may carry. Negative: -1 and -2 stand for any number, others for up to that many.
  struct Channels {
    int16_t in, out;
  };
  std::optional<std::vector<Channels>> channels;  // none: it doesn't say, and takes any
};

class Unit;

// What a unit is told when it opens, and keeps for life.
struct UnitTerms {
  double rate = 0;
  unsigned longestBlock = 8192;  // that it is ever given, and the usual one
  bool operator==(const UnitTerms&) const = default;
};

// What a unit is to be given: a state as its file holds it, or one of its own presets, or neither.
struct UnitSetting {
  std::string state = {};
  int factoryPreset = -1;
};

// A unit is tried where its crash harms nobody. A trial that is dropped ends at once.
class UnitTrial {
 public:
  enum Verdict { kPending, kPassed, kFailed };
  virtual ~UnitTrial() = default;
  virtual Verdict poll() = 0;  // never waits
};

// Any threads, but never the one that renders. Nothing here throws, asks the user or fails because of one bad unit:
// that one is left out.
class HostedUnits {
 public:
  static std::unique_ptr<HostedUnits> ofThisMachine();
  virtual ~HostedUnits() = default;
  virtual std::vector<UnitDesc> installedUnits(UnitKind) = 0;   // may take a while: asked once, at the start
  virtual std::optional<UnitBuses> busesOf(const UnitId&) = 0;  // none: it isn't here

  // Comes before each open(), and before a unit is given anything from a file. Null: this unit needs no trial.
  virtual std::unique_ptr<UnitTrial> tryOut(const UnitId&, const UnitTerms&, const UnitSetting&) { return nullptr; }
  virtual std::shared_ptr<Unit> open(const UnitId&, const UnitTerms&) = 0;  // may take a second; null: it won't
};

}  // namespace platform

#pragma once
#include <cstdint>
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

// One thread at a time, never the one that renders. Nothing here throws, asks the user or fails because of one bad
// unit: that one is left out.
class HostedUnits {
 public:
  virtual ~HostedUnits() = default;
  virtual std::vector<UnitDesc> installedUnits(UnitKind) = 0;   // may take a while: asked once, at the start
  virtual std::optional<UnitBuses> busesOf(const UnitId&) = 0;  // opens it for a moment; none: it won't
};

}  // namespace platform

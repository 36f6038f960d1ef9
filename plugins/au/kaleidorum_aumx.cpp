// The MIDI effect: the host carries its notes on, so it has no port of its own and never plays ahead.
#include "plugins/au/component.h"
#include "plugins/au/quarlo_synth_au.h"

namespace {
using namespace quarlo_plugin;
using quarlo_base::typeCode;

constexpr AuProduct kProduct{kAuMidiEffectBuild,
                             {typeCode("aumi"), typeCode("kmmx"), typeCode("Qz05")},
                             {"QuarloKaleidorumAUMXCocoaView", "QuarloKaleidorumAUMX_CocoaViewFactory"}};
constexpr au::Component kKaleidorumAUMX{
    0x00055000, []() -> std::unique_ptr<au::UnitBase> { return std::make_unique<QuarloSynthAU>(kProduct); }};
}  // namespace

extern "C" [[gnu::visibility("default")]] au::Status KaleidorumAUMXEntry(const au::EntryCall* call,
                                                                         au::Interface* unit) {
  return au::entry(kKaleidorumAUMX, call, unit);
}

extern "C" [[gnu::visibility("default")]] au::Interface* KaleidorumAUMXFactory(const au::Description*) {
  return au::factory(kKaleidorumAUMX);
}

// The instrument.
#include "plugins/au/component.h"
#include "plugins/au/quarlo_synth_au.h"

namespace {
using namespace quarlo_plugin;
using quarlo_base::typeCode;

constexpr AuProduct kProduct{kAuInstrumentBuild,
                             {typeCode("aumu"), typeCode("kal3"), typeCode("Qz05")},
                             {"QuarloKaleidorumAUCocoaView", "QuarloKaleidorumAU_CocoaViewFactory"}};
// The lambda captures nothing, so it converts to the plain function pointer that Component::make
// is. kProduct has to keep static storage, because each unit made here holds a reference to it for
// life.
constexpr au::Component kKaleidorumAU{
    0x00050004, []() -> std::unique_ptr<au::UnitBase> { return std::make_unique<QuarloSynthAU>(kProduct); }};
}  // namespace

// C linkage and default visibility keep this name findable from outside the binary.
extern "C" [[gnu::visibility("default")]] au::Status KaleidorumAUEntry(const au::EntryCall* call, au::Interface* unit) {
  return au::entry(kKaleidorumAU, call, unit);
}

extern "C" [[gnu::visibility("default")]] au::Interface* KaleidorumAUFactory(const au::Description*) {
  return au::factory(kKaleidorumAU);
}

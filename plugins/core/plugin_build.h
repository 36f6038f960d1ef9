#pragma once

namespace quarlo_plugin {

// What differs between the three plug-in libraries.
struct PluginBuild {
  enum Kind { kAuInstrument, kAuMidiEffect, kVst };
  Kind kind;
  const char *name, *bundleId;
  bool makesDefaultVirtualOutput = false;  // a MIDI source of its own, "KaleidorumAU Out 1"
  bool hasSchedulingOffset = false;        // it plays as much earlier as the preferences say
  bool hasHostParams = false;              // the host sees parameters of the stack
  const char* nameInWriteError = "Kaleidorum";
};

inline constexpr PluginBuild kAuInstrumentBuild{.kind = PluginBuild::kAuInstrument,
                                                .name = "KaleidorumAU",
                                                .bundleId = "com.quarlo.KaleidorumAU",
                                                .makesDefaultVirtualOutput = true,
                                                .hasSchedulingOffset = true,
                                                .hasHostParams = true};
inline constexpr PluginBuild kAuMidiEffectBuild{.kind = PluginBuild::kAuMidiEffect,
                                                .name = "KaleidorumAUMX",
                                                .bundleId = "com.quarlo.KaleidorumAUMX",
                                                .hasHostParams = true};
inline constexpr PluginBuild kVstBuild{.kind = PluginBuild::kVst,
                                       .name = "KaleidorumVST",
                                       .bundleId = "com.quarlo.KaleidorumVST",
                                       .nameInWriteError = "Quarlo"};

inline constexpr char kPluginVersion[] = "4.0";

// What a host, or an editor through it, may ask of an instance by number.
enum PluginProperty : unsigned {
  kPluginUiDomain = 10001,
  kPluginEngine = 10002,
  kPluginGroupEid = 10006,
  kPluginAudioUnitHandle = 10007,
  kPluginController = 10008,
  kPluginTopView = 10009,
  kPluginFlags = 10010,
  kPluginGroupOutEid = 10011,
  kPluginGroupInEid = 10012,
};

enum PluginFlag : unsigned {
  kPluginHasModel = 1,  // there is a stack, or one is on its way: an editor must not make another
};

}  // namespace quarlo_plugin

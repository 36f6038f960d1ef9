#pragma once

// The events and properties that all modules have. Those of one type stand in its class.
namespace quarlo_event {

// Parameters that only some types have, and that the base of all modules knows.
inline constexpr unsigned kModuleIdParam = 120;  // a modulator's target: presets renumber it as they do connections
inline constexpr unsigned kTargetParamParam = 121, kTargetIndexParam = 123;  // what it moves there
inline constexpr unsigned kRndModeParam = 370;                               // how much "randomize" changes

enum ModuleEvent : unsigned {
  kFindTargetAgain = 1751,  // from its editor to a modulator: the project is up
};

enum ModuleProperty : unsigned {
  kPropChangedParams = 1001,  // a ParamValueArray of ChangedParam records
  kPropParamMetaList = 1002,
  kPropPortMetaList = 1006,
  kPropModuleSize = 1019,
  kPropItemName = 1021,  // of a pad, fader, button or channel; the argument says which
  kPropModuleError = 1024,
  kPropMinimized = 1031,
  kPropMaxDelayLength = 1044,  // in units: what a delay's line has room for at this tempo
  kPropSupportedEvoTransformations = 1045,
  kPropEvolveTransformations = 1046,  // one for each dimension, as the next three
  kPropEvolveProbabilities = 1049,
  kPropEvolveSettings = 1052,
  kPropAutoEvolveAmounts = 1055,
  kPropAutoEvolveEnabled = 1058,
  kPropGeneratorAlgName = 1066,  // files keep it; chosen by its index among the supported ones
  kPropGeneratorSupportedAlgs = 1067,
  kPropGeneratorAlgIndex = 1068,
  kPropParamDetailMap = 1102,
  kPropParamDetail = 1108,
  kPropAllParamsChanged = 7002,
};

struct ChangedParam {
  enum : unsigned { kId, kIndex, kValue, kRefNum, kSize };
};

}  // namespace quarlo_event

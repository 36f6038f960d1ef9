#pragma once
#include "model/modules/cv/param_mod_node.h"
#include "model/rack/module/standard_module.h"

// What all modules share that can drive a parameter of another one: its address and range are parameters of theirs.
namespace quarlo_module {

enum ParamModEvent : unsigned {
  kStackWasAdded = 1118,    // from the project: the target may be there now
  kProjectWasAdded = 1751,  // from the editor
};

inline void updateModulationTargets(const StandardModule& module, quarlo_node::ParamModNode& node) {
  node.setModuleId(unsigned(module.getIntParamById(120)));
  node.setParamIndex(module.getIntParamById(123));
  node.setParamId(unsigned(module.getIntParamById(121)));
  node.setMute(module.getIntParamById(381));
  node.setDataRate(module.getIntParamById(65));
  if (node.getTargetModule()) node.setMinMaxFromParamMeta();
  node.setMinValue(module.getFloatParamById(331));
  node.setMaxValue(module.getFloatParamById(332));
}

// A new target parameter brings its range with it.
inline void paramModWasSet(StandardModule& module, quarlo_node::ParamModNode& node, unsigned id, ParamValue value) {
  switch (id) {
    case 65:
      return node.setDataRate(value.asInt());
    case 120:
      return node.setModuleId(unsigned(value.asInt()));
    case 121:
      node.setParamId(unsigned(value.asInt()));
      if (!node.getTargetModule()) return;
      node.setMinMaxFromParamMeta();
      {
        const float min = node.getMinValue(), max = node.getMaxValue();
        module.setFloatParamById(331, min);
        module.setFloatParamById(332, max);
      }
      return;
    case 123:
      return node.setParamIndex(value.asInt());
    case 331:
      return node.setMinValue(value.asFloat());
    case 332:
      return node.setMaxValue(value.asFloat());
    case 381:
      return node.setMute(value.asInt());
  }
}

}  // namespace quarlo_module

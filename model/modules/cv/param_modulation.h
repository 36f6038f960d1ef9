#pragma once
#include "model/modules/cv/param_mod_node.h"
#include "model/rack/module/module_stack.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/module_ids.h"

// What all modules share that can drive a parameter of another one: its address and range are parameters of theirs.
namespace quarlo_module {

enum ParamModParam : unsigned {
  kModTargetModule = quarlo_event::kModuleIdParam,
  kModTargetParam = quarlo_event::kTargetParamParam,
  kModTargetIndex = quarlo_event::kTargetIndexParam,
  kModMute = 381,
  kModFirstVoiceMute = 41,  // where a modulator has a switch for each voice
  kModDataRate = 65,
  kModMin = 331,
  kModMax = 332,
};

// The target may lie in a stack that comes later: kStackAdded tells the module of each.
inline void hearOfNewStacks(const StandardModule& module) {
  const entityId session = module.getGroup() ? module.getGroup()->getSessionEid() : entityId();
  if (Domain* domain = module.getDomain(); domain && session != entityId())
    domain->subscribeToEvent(module.getEntityId(), session, kStackAdded);
}

inline void updateModulationTargets(const StandardModule& module, quarlo_node::ParamModNode& node) {
  node.setModuleId(unsigned(module.getIntParamById(kModTargetModule)));
  node.setParamIndex(module.getIntParamById(kModTargetIndex));
  node.setParamId(unsigned(module.getIntParamById(kModTargetParam)));
  node.setMute(module.getIntParamById(kModMute));
  node.setDataRate(module.getIntParamById(kModDataRate));
  if (node.getTargetModule()) node.setMinMaxFromParamMeta();
  node.setMinValue(module.getFloatParamById(kModMin));
  node.setMaxValue(module.getFloatParamById(kModMax));
}

// The module is about to go, and another one may get its number: no preset keeps it.
inline void forgetTarget(StandardModule& module, const StandardModule& deleted) {
  const int id = int(deleted.getModuleId());
  for (unsigned voice = 0; voice < module.numParamItems(kModTargetModule); ++voice) {
    for (unsigned param : {kModTargetParam, kModTargetModule}) {
      for (unsigned n = 0; n < module.numPresets(); ++n)
        if (module.getParamByIdForPreset(kModTargetModule, voice, n).asInt() == id)
          module.setParamByIdForPreset(param, voice, n, 0);
      module.setParamChanged(param, int(voice), module.getParamById(param, voice), 0);
    }
  }
}
inline void forgetTarget(StandardModule& module, quarlo_node::ParamModNode& node, const StandardModule& deleted) {
  node.moduleWillBeDeleted(&deleted);
  forgetTarget(module, deleted);
}

inline void takeRangeOfTarget(StandardModule& module, quarlo_node::ParamModNode& node) {
  if (!node.getTargetModule()) return;
  node.setMinMaxFromParamMeta();
  const float min = node.getMinValue(), max = node.getMaxValue();
  module.setFloatParamById(kModMin, min);
  module.setFloatParamById(kModMax, max);
}

// A new target parameter brings its range with it, and so does an item whose range is another: faders have one each.
inline void paramModWasSet(StandardModule& module, quarlo_node::ParamModNode& node, unsigned id, ParamValue value) {
  switch (id) {
    case kModDataRate:
      return node.setDataRate(value.asInt());
    case kModTargetModule:
      return node.setModuleId(unsigned(value.asInt()));
    case kModTargetParam:
      node.setParamId(unsigned(value.asInt()));
      return takeRangeOfTarget(module, node);
    case kModTargetIndex: {
      const ModulatedParam before = node.targetParam();
      node.setParamIndex(value.asInt());
      const ModulatedParam now = node.targetParam();
      if (now.isKnown() && (now.min() != before.min() || now.max() != before.max())) takeRangeOfTarget(module, node);
      return;
    }
    case kModMin:
      return node.setMinValue(value.asFloat());
    case kModMax:
      return node.setMaxValue(value.asFloat());
    case kModMute:
      return node.setMute(value.asInt());
  }
}

}  // namespace quarlo_module

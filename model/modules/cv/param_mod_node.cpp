#include "model/modules/cv/param_mod_node.h"

#include <cmath>

#include "model/music/units.h"
#include "model/rack/module/standard_module.h"

namespace quarlo_node {

ParamModNode* ParamModNode::newParamModNode(MemoryManager* mm, NodeGraph* graph) {
  ParamModNode* node = make(mm);
  node->init(graph);
  return node;
}

void ParamModNode::unsetDomain(Domain* domain) {
  target_ = nullptr;
  Node::unsetDomain(domain);
}

void ParamModNode::setModuleId(unsigned id) {
  if (id == moduleId_) return;
  moduleId_ = id;
  paramId_ = 0;
  target_ = nullptr;
}

void ParamModNode::setParamId(unsigned id) {
  debug("ParamModNode.setParamId: %d, curr: %d\n", int(id), int(paramId_));
  if (id == paramId_) return;
  paramId_ = id;
  setupTargetParam();
}

void ParamModNode::setupTargetParam() {
  if (paramId_ == 0 || moduleId_ == 0) return;
  debug("ParamModNode, setupTargetParam: %d\n", int(paramId_));
  Patchbay* patchbay = parent_ && parent_->getGroup() ? parent_->getPatchbay() : nullptr;
  target_ = patchbay ? patchbay->findModule(moduleId_) : nullptr;
  if (!target_) {
    warn("ParamMod, cannot find module with modId: %d\n", int(moduleId_));
    moduleId_ = paramId_ = 0;
    return;
  }
  if (!paramMeta()) {
    error("ParamModNode, illegal paramId: %d\n", int(paramId_));
    target_ = nullptr;
    return;
  }
  lastSent_ = 0;
  debug(".. pm activated, mod: %p paramMeta: %p\n", static_cast<void*>(target_), static_cast<const void*>(paramMeta()));
}

const ParamMeta* ParamModNode::paramMeta() const {
  return target_ ? target_->getModuleMeta()->getParamMetaForParamId(paramId_) : nullptr;
}

void ParamModNode::setDataRate(int rate) {
  dataRate_ = rate;
  intervalMs_ = rate == 0 ? 100 : rate == 1 ? 30 : 10;
}

void ParamModNode::setMinMaxFromParamMeta() {
  const ParamMeta* meta = paramMeta();
  if (!meta) return error("ERR ParamModNode.setMinMax, error, no param meta (or module)!\n");
  target_->getMinMaxValuesForParam(paramId_, itemIndex(), meta, &targetMin_, &targetMax_);
  const float shownFrom = meta->getType() != kFloatParam && meta->has(kPfOneBased) ? 1 : 0;
  minValue_ = targetMin_ + shownFrom;
  maxValue_ = targetMax_ + shownFrom;
  debug("PMNode.setMinMaxFromParamMeta, min: %f max: %f\n", double(minValue_), double(maxValue_));
}

void ParamModNode::renderFloatPM(RenderContext* context, const float* cv) {
  const ParamMeta* meta = mute_ ? nullptr : paramMeta();
  if (!meta) return;
  const auto ms = float(context->msPerControlFrame);
  for (unsigned i = 0; i < context->controlFrames; ++i) {
    if (elapsedMs_ < intervalMs_) {
      elapsedMs_ += ms;
      continue;
    }
    float value = cv[i];
    if (autoScale_) value = (value * 0.5f + 0.5f) * (maxValue_ - minValue_) + minValue_;
    if (meta->getType() == kIntParam) value = std::round(value);
    if (meta->has(kPfOneBased)) value -= 1;
    value = music::limitValue(value, targetMin_, targetMax_);
    if (value == lastSent_) {
      elapsedMs_ += ms;
      continue;
    }
    lastSent_ = value;
    elapsedMs_ = 0;
    sendParamChange(meta, value);
    if (!(meta = paramMeta())) return;  // the change may have ended its own target
  }
}

void ParamModNode::sendParamChange(const ParamMeta* meta, float value) {
  const unsigned index = meta->isIndexed() ? itemIndex() : 0;
  if (meta->getType() == kIntParam) {
    target_->setIntParamById(paramId_, index, quarlo_primitive::clampToInt(value));
  } else {
    target_->setFloatParamById(paramId_, index, value);
  }
}

void ParamModNode::moduleWillBeDeleted(const StandardModule* module) {
  if (!module || module->getModuleId() != moduleId_) return;
  moduleId_ = paramId_ = 0;
  paramIndex_ = 0;
  lastSent_ = 0;
  target_ = nullptr;
}

}  // namespace quarlo_node

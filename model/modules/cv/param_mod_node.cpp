/*
 * Finds a parameter of another module and writes a control signal to it at a limited rate. A new
 * module id drops the old target, and a new parameter id looks the next one up through the
 * parent's patchbay. Rendering then takes a fresh view of the target for each block and again
 * after each write.
 */
#include "model/modules/cv/param_mod_node.h"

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
  // The old parameter belonged to the old module, so nothing is driven until setParamId() names
  // one again.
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
    // With both ids at 0, a later update with the same numbers counts as a change and searches
    // again, as when a stack is added.
    moduleId_ = paramId_ = 0;
    return;
  }
  if (!targetParam().isKnown()) {
    error("ParamModNode, illegal paramId: %d\n", int(paramId_));
    target_ = nullptr;
    return;
  }
  lastSent_ = 0;
}

void ParamModNode::setDataRate(int rate) {
  dataRate_ = rate;
  intervalMs_ = modulationIntervalMs(rate);
}

void ParamModNode::setMinMaxFromParamMeta() {
  const ModulatedParam target = targetParam();
  if (!target.isKnown()) return error("ERR ParamModNode.setMinMax, error, no param meta (or module)!\n");
  // A one-based whole number stored as 0 to 3 gets the range 1 to 4.
  minValue_ = target.min() + target.shownFrom();
  maxValue_ = target.max() + target.shownFrom();
}

void ParamModNode::renderFloatPM(RenderContext* context, const float* cv) {
  ModulatedParam target = mute_ ? ModulatedParam() : targetParam();
  const auto ms = float(context->msPerControlFrame);
  for (unsigned i = 0; i < context->controlFrames && target.isWritable(); ++i) {
    if (elapsedMs_ < intervalMs_) {
      elapsedMs_ += ms;
      continue;
    }
    // With a range of 0 to 10, signals of -1, 0 and 1 become 0, 5 and 10 before they are turned
    // into the stored form.
    const float value =
        target.storedFor(autoScale_ ? (cv[i] * 0.5f + 0.5f) * (maxValue_ - minValue_) + minValue_ : cv[i]);
    // An equal value leaves the elapsed time as it is, so the next different one goes out at once.
    if (value == lastSent_) continue;
    lastSent_ = value;
    elapsedMs_ = 0;
    target.write(value);
    target = targetParam();  // the change may have ended its own target
  }
}

void ParamModNode::moduleWillBeDeleted(const StandardModule* module) {
  if (!module || module->getModuleId() != moduleId_) return;
  moduleId_ = paramId_ = 0;
  lastSent_ = 0;
  target_ = nullptr;
}

}  // namespace quarlo_node

#pragma once
#include "model/modules/cv/modulated_param.h"
#include "model/nodes/node_graph.h"

namespace quarlo_node {

// Drives a parameter of another module by a control signal: at most one change in each interval, and only when the
// value differs from the last one. Its owner sets the target in this order: module id, index, parameter id, then the
// rest.
class ParamModNode : public Class<ParamModNode, Node> {
 public:
  static constexpr ClassInfo kClass{typeCode("nmix"), "ParamModNode", "ParamModNode"};
  static ParamModNode* newParamModNode(MemoryManager*, NodeGraph*);
  void unsetDomain(Domain*) override;  // the target stays behind

  void setParentModule(StandardModule* module) { parent_ = module; }
  void setModuleId(unsigned id);
  void setParamIndex(int index) { paramIndex_ = index; }  // counts from 1
  void setParamId(unsigned id);                           // looks the target up
  void updateModulationTargets() { setupTargetParam(); }
  void moduleWillBeDeleted(const StandardModule*);

  void setMute(bool mute) { mute_ = mute; }
  void setDataRate(int rate);                      // 0: 10 changes a second, 1: 33, 2: 100
  void setAutoScale(bool on) { autoScale_ = on; }  // -1 to 1 becomes the range below
  void setMinValue(float value) { minValue_ = value; }
  void setMaxValue(float value) { maxValue_ = value; }
  void setMinMaxFromParamMeta();

  unsigned getModuleId() const { return moduleId_; }
  unsigned getParamId() const { return paramId_; }
  int getParamIndex() const { return paramIndex_; }
  bool getMute() const { return mute_; }
  int getDataRate() const { return dataRate_; }
  bool getAutoScale() const { return autoScale_; }
  float getMinValue() const { return minValue_; }
  float getMaxValue() const { return maxValue_; }
  StandardModule* getTargetModule() const { return target_; }
  ModulatedParam targetParam() const { return {target_, paramId_, paramIndex_}; }

  void renderFloatPM(RenderContext*, const float* cv);  // once a block

 private:
  void setupTargetParam();

  StandardModule *parent_ = nullptr, *target_ = nullptr;  // not held: moduleWillBeDeleted() comes in time
  unsigned moduleId_ = 0, paramId_ = 0;
  int paramIndex_ = 1, dataRate_ = 0;
  bool mute_ = false, autoScale_ = false;
  float intervalMs_ = 100, elapsedMs_ = 0;
  float minValue_ = 0, maxValue_ = 1, lastSent_ = 0;
};

}  // namespace quarlo_node

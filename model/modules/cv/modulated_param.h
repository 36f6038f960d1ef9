#pragma once
#include <cmath>

#include "model/music/units.h"
#include "model/rack/module/standard_module.h"

namespace quarlo_model {

// The least time between two writes: 10 a second at rate 0, 33 at 1, else 100.
inline float modulationIntervalMs(int dataRate) { return dataRate == 0 ? 100 : dataRate == 1 ? 30 : 10; }

// The parameter that a modulator moves, as it is now. Made for each block: descriptions and ranges change.
class ModulatedParam {
 public:
  ModulatedParam() = default;
  ModulatedParam(StandardModule* module, unsigned paramId, int itemFromOne) : module_(module) {
    meta_ = module ? module->getModuleMeta()->getParamMetaForParamId(paramId) : nullptr;
    if (meta_ && meta_->type == kPortRefListParam) meta_ = nullptr;
    if (!meta_) return;
    item_ = meta_->isIndexed() && itemFromOne > 0 ? unsigned(itemFromOne - 1) : 0;
    module->getMinMaxValuesForParam(paramId, item_, meta_, &min_, &max_);
    writable_ = !meta_->isIndexed() || item_ < module->numParamItems(paramId);  // a write would make the list grow
  }

  bool isKnown() const { return meta_; }
  bool isWritable() const { return writable_; }
  float min() const { return min_; }  // as stored, as the next
  float max() const { return max_; }
  float shownFrom() const { return meta_->type == kIntParam && meta_->has(kPfOneBased) ? 1 : 0; }

  float storedFor(float shown) const {
    return music::limitValue((meta_->type == kIntParam ? std::round(shown) : shown) - shownFrom(), min_, max_);
  }
  void write(float stored) const {
    module_->setParamById(meta_->paramId, item_,
                          meta_->type == kIntParam ? ParamValue(music::toWhole(stored)) : ParamValue(stored),
                          {.origin = Origin::kPlayed});
  }

 private:
  StandardModule* module_ = nullptr;
  const ParamMeta* meta_ = nullptr;
  unsigned item_ = 0;
  float min_ = 0, max_ = 1;
  bool writable_ = false;
};

}  // namespace quarlo_model

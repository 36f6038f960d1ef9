#pragma once
#include "model/media/groove_map.h"
#include "model/media/render_context.h"

namespace quarlo_model {

// The groove of a stack that has no clock module to bend its time, as in a plug-in. A new one swings.
class GrooveMapper final : public Class<GrooveMapper, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("grvm"), "GrooveMapper", "GrvMapper"};
  static GrooveMapper* newGroove(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override { f.segment(); }  // its stack keeps the amount
  Object* clone() override { return make(mm()); }   // with the initial settings

  void setGrooveAmount(float percent) { amount_ = percent; }
  // These two count from the next recalcGrooveSteps() on.
  void setGrooveLenInBeats(int beats) { length_ = beats; }
  void setTimingOffset(unsigned step, float percent) {
    if (step < offsets_.size()) offsets_[step] = percent;
  }
  void recalcGrooveSteps() { map_.build(length_, offsets_); }

  double grooveBeatForStdBeat(double beat, int* step = nullptr) const {
    if (step) *step = map_.stepAt(beat);
    return map_.grooveBeat(beat, amount_);
  }
  void render(const RenderContext& context, MediaBuffer& clock) const {  // bends the beats of this part, in place
    for (double& beat : std::span(clock.beats(), context.controlFrames)) beat = grooveBeatForStdBeat(beat);
  }

 protected:
  void initSelf() override { recalcGrooveSteps(); }

 private:
  int length_ = 1;
  float amount_ = 100;
  std::array<float, 16> offsets_{0, 50, 0, 50};
  music::GrooveMap map_;
};

}  // namespace quarlo_model

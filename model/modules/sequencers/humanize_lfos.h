#pragma once
#include <array>
#include <vector>

#include "model/nodes/lfo_oscillator.h"
#include "model/runtime/base/memory_pool.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/random_number.h"

namespace quarlo_model {

class RenderContext;

// The slow drift that makes a sequence sound played: five sines whose cycles hardly ever meet. From -1 to 1.
class HumanizeLfos {
 public:
  HumanizeLfos();
  void resize(unsigned controlFrames);  // allocates
  void render(const RenderContext&, RandomNumber&);
  bool isRendered() const { return rendered_; }
  float at(unsigned frame) const { return frame < sum_.size() ? sum_[frame] : 0; }

 private:
  std::array<music::LfoOscillator, 5> lfos_;
  std::vector<float, quarlo_base::PoolAllocator<float>> sum_, one_;
  bool rendered_ = false;
};

}  // namespace quarlo_model

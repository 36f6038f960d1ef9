/*
 * Declares a sample and hold with two inputs and eight outputs. held_ keeps one value per output,
 * the newest first, and render moves them along on a trigger. The parameters tie the ports to
 * their numbers and report the held values.
 */
#pragma once
#include <array>

#include "model/rack/module/module_type.h"

namespace quarlo_module {

// A shift register: each trigger moves the held values one output on, and takes the input into the first.
class SampleHold final : public ModuleType<SampleHold> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("shdl"), "SampleHold", "SampleHold"}, "Sample & Hold", "Qz05_SampleHold"};
  enum Param : unsigned {
    kCvIn = 337,
    kTriggerIn = 338,
    kCvOut = 351,     // and the seven after it
    kOutValue = 271,  // only shown
  };
  // Sizes held_ and the shown values, but the output parameters and ports are listed by hand and
  // must be kept in step with it.
  static constexpr unsigned kStages = 8;
  static constexpr auto kParams = extend(
      StandardModule::kParams, {portParam(kCvIn, "CV In Port", 0), portParam(kTriggerIn, "Trig In Port", 1),
                                portParam(kCvOut, "CV Out 1 Port", 0), portParam(kCvOut + 1, "CV Out 2 Port", 1),
                                portParam(kCvOut + 2, "CV Out 3 Port", 2), portParam(kCvOut + 3, "CV Out 4 Port", 3),
                                portParam(kCvOut + 4, "CV Out 5 Port", 4), portParam(kCvOut + 5, "CV Out 6 Port", 5),
                                portParam(kCvOut + 6, "CV Out 7 Port", 6), portParam(kCvOut + 7, "CV Out 8 Port", 7),
                                floatParam(kOutValue, "Out Value", 0, -9999, 9999, 0, kStages)});
  // Inputs and outputs are numbered apart. The index of an output must equal its stage, since
  // render fetches the buffer for held_[stage] by that number.
  static constexpr PortDecl kPorts[] = {
      {"CV In", kCvPort, kInputPort, 0, kCvIn},          {"Trig In", kCvPort, kInputPort, 1, kTriggerIn},
      {"CV Out 1", kCvPort, kOutputPort, 0, kCvOut},     {"CV Out 2", kCvPort, kOutputPort, 1, kCvOut + 1},
      {"CV Out 3", kCvPort, kOutputPort, 2, kCvOut + 2}, {"CV Out 4", kCvPort, kOutputPort, 3, kCvOut + 3},
      {"CV Out 5", kCvPort, kOutputPort, 4, kCvOut + 4}, {"CV Out 6", kCvPort, kOutputPort, 5, kCvOut + 5},
      {"CV Out 7", kCvPort, kOutputPort, 6, kCvOut + 6}, {"CV Out 8", kCvPort, kOutputPort, 7, kCvOut + 7}};

  void handleEvent(Event*) override;
  void reset() override;
  void render(RenderContext*) override;

 private:
  void showStages();

  std::array<float, kStages> held_{};
  // Kept between passes, so that a trigger in the first frame of a pass is still judged against
  // the frame before it.
  float lastTrigger_ = 0;
};

}  // namespace quarlo_module

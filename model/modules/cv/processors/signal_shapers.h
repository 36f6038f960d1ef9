/*
 * Declares two modules with one control input and one output each. ScaleOffset needs only its two
 * parameters, whereas SignalProc keeps its last output and a cached slew coefficient between
 * passes. Both write zeros when bypassed.
 */
#pragma once
#include "model/rack/module/module_type.h"

// Modules that change one control signal, value by value.
namespace quarlo_module {

// Its scale may be negative, so it can invert without a switch: a signal of 0.5 with scale -2 and
// offset 1 gives 0.
class ScaleOffset final : public ModuleType<ScaleOffset> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("scof"), "ScaleOffset", "ScaleOffset"}, "Scale & Offset", "Qz05_ScaleOffset"};
  enum Param : unsigned { kScale = 103, kOffset = 104, kCvIn = 253, kCvOut = 254 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {floatParam(kScale, "Scale", kPfAssignable, -1000, 1000, 1),
                                       floatParam(kOffset, "Offset", kPfAssignable, -1000, 1000, 0),
                                       portParam(kCvIn, "Ctl Src Port", 0), portParam(kCvOut, "Ctl Dest Port", 0)});
  static constexpr PortDecl kPorts[] = {{"CV In", kCvPort, kInputPort, 0, kCvIn},
                                        {"CV Out", kCvPort, kOutputPort, 0, kCvOut}};
  void render(RenderContext*) override;
};

// In this order: one range onto another, rectify, invert, scale and offset, a window, slew.
class SignalProc final : public ModuleType<SignalProc> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("sigp"), "SignalProc", "SignalProc"}, "Signal Processor", "Qz05_SigProc"};
  enum Param : unsigned {
    kScale = 103,
    kOffset = 104,
    kCvIn = 253,
    kCvOut = 254,
    // The mapping starts from this value and takes the distance to kInMax as positive, so swapped
    // bounds do not turn the signal round. With input -1 to 1 and output 0 to 1, a signal of 0.5
    // becomes 1.5 * 1 / 2 = 0.75.
    kInMin = 255,
    kInMax = 256,
    kOutMin = 257,
    kOutMax = 258,
    // Negates the scale and not the offset: 0.5 with scale 2 and offset 1 gives 2, or 0 when
    // inverted.
    kInvert = 29,
    kRectify = 102,
    kSlew = 105,  // thousands of control frames until a millionth of a step is left
    kClipLow = 106,
    kClipHigh = 107,
    kClipMode = 108,
    kSlewCoef = 110,  // only shown: files keep too few of its digits
  };
  // The order must match the values 0 to 2 of kClipMode, as render passes that number on
  // unchanged.
  enum ClipMode : int { kClip, kWrap, kFold };
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {floatParam(kScale, "Scale", kPfAssignable, 0, 1000, 1),
       floatParam(kOffset, "Offset", kPfAssignable, -1000, 1000, 0), portParam(kCvIn, "Ctl Src Port", 0),
       portParam(kCvOut, "Ctl Dest Port", 0), floatParam(kInMin, "InputRangeMin", kPfAssignable, -1000, 1000, -1),
       floatParam(kInMax, "InputRangeMax", kPfAssignable, -1000, 1000, 1),
       floatParam(kOutMin, "OutputRangeMin", kPfAssignable, -1000, 1000, -1),
       floatParam(kOutMax, "OutputRangeMax", kPfAssignable, -1000, 1000, 1),
       intParam(kInvert, "Invert", kPfAssignable, 0, 1, 0), intParam(kRectify, "Rectify", kPfAssignable, 0, 1, 0),
       floatParam(kSlew, "Slew", kPfAssignable | kPfNotify, 0, 100, 0),
       floatParam(kClipLow, "ClipLow", kPfAssignable, -9000, 9000, -100),
       floatParam(kClipHigh, "ClipHigh", kPfAssignable, -9000, 9000, 100),
       intParam(kClipMode, "ClipMode", kPfAssignable | kPfOneBased, 0, 2, 0),
       floatParam(kSlewCoef, "SlewCoef", kPfKeep, 0, 10, 0)});
  static constexpr PortDecl kPorts[] = {{"CV In", kCvPort, kInputPort, 0, kCvIn},
                                        {"CV Out", kCvPort, kOutputPort, 0, kCvOut}};

  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void render(RenderContext*) override;

 private:
  float slewCoefficient();

  // The last smoothed output, from which the slew goes on in the next pass.
  float last_ = 0;
  // Both start at 0, which is the right pair for no slew, so slewCoefficient computes nothing
  // until kSlew differs from slew_.
  float slew_ = 0, coefficient_ = 0;  // the second follows from the first
};

}  // namespace quarlo_module

/*
 * Declares three pads with current and target coordinates, a glide time for each pad, and six
 * control outputs. Parameters are arrays indexed by pad, and so are the two arrays of glides that
 * carry the movement from block to block. The targets are what a movement heads for; the current
 * values report how far it has come.
 */
#pragma once
#include "model/music/glide.h"
#include "model/rack/module/item_names.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// Three pads, each two control signals from -1 to 1 that glide to where the hand has put them.
class TripleXY final : public NamedItems<ModuleType<TripleXY>, 3> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("trxy"), "TripleXY", "TripleXY"}, "Triple XY", "Qz05_TripleXY"};
  enum Param : unsigned {
    kCurrX = 169,
    kCurrY = 170,
    kTargX = 171,
    kTargY = 172,
    // In beats, so the duration depends on the tempo: 4 beats last 2 seconds at 120 BPM.
    kGlideBeats = 173,
    kAutoCenter = 174,
    // The ids list all X outputs before the Y outputs, unlike the port numbers, which alternate.
    kOutX1 = 219,
    kOutX2 = 220,
    kOutX3 = 221,
    kOutY1 = 222,
    kOutY2 = 223,
    kOutY3 = 224,
  };
  static constexpr unsigned kPads = 3, kSet = kPfAssignable | kPfNotify;
  // The last argument of an output is its port number and must agree with kPorts.
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {floatParam(kCurrX, "Curr X Value", kSet, -1, 1, 0, kPads),
       floatParam(kCurrY, "Curr Y Value", kSet, -1, 1, 0, kPads),
       floatParam(kTargX, "Targ X Value", kSet, -1, 1, 0, kPads),
       floatParam(kTargY, "Targ Y Value", kSet, -1, 1, 0, kPads),
       floatParam(kGlideBeats, "Glide Rate", kSet, 0, 100, 0, kPads),
       intParam(kAutoCenter, "Auto Center", 0, 0, 1, 0, kPads), portParam(kOutX1, "X1", 0), portParam(kOutX2, "X2", 2),
       portParam(kOutX3, "X3", 4), portParam(kOutY1, "Y1", 1), portParam(kOutY2, "Y2", 3), portParam(kOutY3, "Y3", 5)});
  // X of a pad has twice the pad's number, and Y one more: the third pad, number 2, has ports 4
  // and 5.
  static constexpr PortDecl kPorts[] = {
      {"CV Out X 1", kCvPort, kOutputPort, 0, kOutX1}, {"CV Out Y 1", kCvPort, kOutputPort, 1, kOutY1},
      {"CV Out X 2", kCvPort, kOutputPort, 2, kOutX2}, {"CV Out Y 2", kCvPort, kOutputPort, 3, kOutY2},
      {"CV Out X 3", kCvPort, kOutputPort, 4, kOutX3}, {"CV Out Y 3", kCvPort, kOutputPort, 5, kOutY3}};

  void initProductionData() override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void handleOscEvent(OscEvent*) override;
  void render(RenderContext*) override;

 private:
  // One glide for each axis, at the same index as the pad's parameters.
  music::Glide x_[kPads], y_[kPads];
};

}  // namespace quarlo_module

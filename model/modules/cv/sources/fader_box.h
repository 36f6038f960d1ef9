/*
 * Declares the parameters, ports and state of a bank of faders. The tables fix how many values
 * each parameter has, and the code indexes them by fader, except for the glide time, which a group
 * shares, and the MIDI channel. Parameters hold what is set and shown, while faders_ holds what
 * must last between blocks: the moving position and the last MIDI value sent.
 */
#pragma once
#include "model/music/glide.h"
#include "model/rack/module/item_names.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

// Eight faders that glide, each in a range of its own, to a control signal and a MIDI controller.
class FaderBox final : public NamedItems<ModuleType<FaderBox>, 8> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("fbox"), "FaderBox", "FaderBox"}, "Fader Box", "Qz05_FaderBox"};
  enum Param : unsigned {
    // Where the fader is, as against kTarg, where it is heading.
    kCurr = 169,
    kTarg = 171,
    kGlideBeats = 173,  // one for four faders
    kAutoCenter = 174,
    kChannel = 35,     // the first serves all
    kController = 61,  // 0: none
    // Each fader has its own pair of bounds, which also set what share of the way a controller or
    // a MIDI value stands for.
    kMin = 257,
    kMax = 258,
    kQuantize = 56,
    kMidiOut = 188,
    // The ids run on without a gap: fader 3, counted from 0, has 354.
    kCvOut = 351,  // and the seven after it
  };
  // Eight faders in groups of four give the two values of kGlideBeats.
  static constexpr unsigned kFaders = 8, kFadersPerGlide = 4, kSet = kPfAssignable | kPfNotify;
  // The bounds carry kPfAllPresets, the positions do not; a preset can therefore bring a position
  // that no longer fits, and presetWasSet has to limit it. The default bounds equal the declared
  // -1 to 1 of the positions.
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {floatParam(kCurr, "Curr Value", kSet, -1, 1, 0, kFaders),
       floatParam(kTarg, "Targ Value", kSet, -1, 1, 0, kFaders),
       floatParam(kGlideBeats, "Glide Rate", kSet, 0, 100, 0, kFaders / kFadersPerGlide),
       intParam(kAutoCenter, "Auto Center", 0, 0, 1, 0),
       intParam(kChannel, "MIDI Channel", kPfAllPresets, 1, 16, 1, kFaders),
       intParam(kController, "ControllerNum", kPfAllPresets, 0, 127, 0, kFaders),
       floatParam(kMin, "CC Min Value", kPfAllPresets | kPfNotify, -1000, 1000, -1, kFaders),
       floatParam(kMax, "CC Max Value", kPfAllPresets | kPfNotify, -1000, 1000, 1, kFaders),
       intParam(kQuantize, "Quantize", kPfAllPresets, 0, 1, 0, kFaders), portParam(kMidiOut, "MIDI Dest Port", 0),
       portParam(kCvOut, "CV Out 1", 0), portParam(kCvOut + 1, "CV Out 2", 1), portParam(kCvOut + 2, "CV Out 3", 2),
       portParam(kCvOut + 3, "CV Out 4", 3), portParam(kCvOut + 4, "CV Out 5", 4), portParam(kCvOut + 5, "CV Out 6", 5),
       portParam(kCvOut + 6, "CV Out 7", 6), portParam(kCvOut + 7, "CV Out 8", 7)});
  // The port number of each control output equals the fader number, which renderFader relies on to
  // find its buffer.
  static constexpr PortDecl kPorts[] = {
      {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}, {"CV Out 1", kCvPort, kOutputPort, 0, kCvOut},
      {"CV Out 2", kCvPort, kOutputPort, 1, kCvOut + 1}, {"CV Out 3", kCvPort, kOutputPort, 2, kCvOut + 2},
      {"CV Out 4", kCvPort, kOutputPort, 3, kCvOut + 3}, {"CV Out 5", kCvPort, kOutputPort, 4, kCvOut + 4},
      {"CV Out 6", kCvPort, kOutputPort, 5, kCvOut + 5}, {"CV Out 7", kCvPort, kOutputPort, 6, kCvOut + 6},
      {"CV Out 8", kCvPort, kOutputPort, 7, kCvOut + 7}};

  void initProductionData() override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta*, float* min, float* max) const override;
  void handleMidiCcAssign(unsigned id, unsigned index, float value) override;
  void handleOscAssign(unsigned id, unsigned index, float value) override;
  void render(RenderContext*) override;

 private:
  struct Fader {
    music::Glide glide;
    // Compared with the next value in renderFader, to leave out repeats.
    int lastSent = 0;  // the controller's value, 0 to 127
  };
  // Includes the test of the index, so callers may use it directly for the arrays once this is
  // true.
  static bool isPosition(unsigned id, unsigned index) { return (id == kCurr || id == kTarg) && index < kFaders; }
  void keepInRange(unsigned fader);
  void setFromController(unsigned id, unsigned fader, float share);
  void renderFader(RenderContext*, unsigned fader);

  // Indexed by fader, as the parameters are.
  Fader faders_[kFaders];
};

}  // namespace quarlo_module

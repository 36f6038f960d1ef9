/*
 * Declares generators that read control signals and send MIDI, with the data rate setting the
 * spacing: 100, 50 or 20 ms. ControllerGen keeps the timers, last values and start flag for two
 * inputs, and its two derived types differ in parameters, resolution and the kind of event.
 * PitchBender stands apart with one input and its own timer. In all of them a message goes out
 * only when its value, in the steps used for comparison, has changed, except for the forced ones
 * after a start.
 */
#pragma once
#include "model/modules/midi/midi_numbers.h"
#include "model/rack/module/module_type.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_module {

// The least time between two messages.
inline float sendIntervalMs(int dataRate) { return dataRate <= 0 ? 100 : dataRate == 1 ? 50 : 20; }

// Two control signals become controllers: each at most once in an interval, when the message would be another one, and
// again whenever the transport starts.
class ControllerGen : public StandardModule {
 public:
  enum Param : unsigned {
    kChannel = 35,
    kLow = 63,
    kHigh = 64,
    kMute = 58,
    kDataRate = 65,
    kCvIn1 = 83,
    kCvIn2 = 84,
    kMidiOut = 188,
    kScaleMode = 328,
  };
  // How a signal is read: kFromZero takes 0 to 1 as the full range, kFromMinusOne takes -1 to 1,
  // so that 0 is the middle, and kAsMidiValue takes MIDI numbers and uses the range only as
  // limits.
  enum ScaleMode : int { kFromZero, kFromMinusOne, kAsMidiValue };
  // Also the number of elements in each parameter that belongs to an input; kDataRate is single
  // and serves both.
  static constexpr unsigned kInputs = 2;
  static constexpr PortDecl kPorts[] = {{"CV In 1", kCvPort, kInputPort, 0, kCvIn1},
                                        {"CV In 2", kCvPort, kInputPort, 1, kCvIn2},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};

  void initProductionData() override;
  void autoConnect() override { autoConnectPort(kMidiOut, kMidiPort, kPlainSignal, kInputPort); }
  void handleEvent(Event*) override;

 protected:
  // What separates the two derived types in the shared loop, apart from the event itself.
  struct Resolution {
    float perUnit;         // of the range's two parameters
    bool keepsInRange;     // a signal beyond its own range goes no further
    // Applied to values already limited to 0 to 1. It must be no coarser than the message, or real
    // changes would be held back.
    int (*stepOf)(float);  // equal steps make the same message
  };
  // The body is in the source file, so only the renders defined there can use it. Make is called
  // with the input, the channel field and the value, and returns the new event.
  template <class Type, class Make>
  static void renderInputs(Type&, RenderContext*, Resolution, Make eventFor);

 private:
  // The time in milliseconds since this input last sent, and the value it sent, scaled and
  // limited. Each input has its own, so a busy one does not delay the other.
  struct Voice {
    float rateTimer = 0, lastValue = 0;
  };
  Voice voices_[kInputs];
  // True from the start, so the first active pass sends the value of each connected and unmuted
  // input without waiting for a clock start.
  bool sendOnStart_ = true;
};

class CcGen final : public ModuleType<CcGen, ControllerGen> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("ccg "), "CcGen", "CcGen"}, "CC Gen", "Qz05_CcGen"};
  enum : unsigned { kController = 61 };
  // Both inputs are muted by default and send nothing until kMute is set to 0. The loop takes kLow
  // as the value at the bottom of the signal and kHigh as the one at the top, not as a factor.
  static constexpr auto kParams =
      extend(StandardModule::kParams, {intParam(kChannel, "MIDI Channel", 0, 1, 16, 1, kInputs),
                                       intParam(kController, "ControllerNum", kPfAssignable, 1, 127, 1, kInputs),
                                       floatParam(kLow, "Base Value", kPfAssignable | kPfNotify, 0, 127, 0, kInputs),
                                       floatParam(kHigh, "Ctl Scale", kPfAssignable, 0, 127, 127, kInputs),
                                       intParam(kMute, "Mute", kPfAssignable, 0, 1, 1, kInputs),
                                       intParam(kDataRate, "Data Rate", 0, 0, 2, 1), portParam(kCvIn1, "Ctl In 1", 0),
                                       portParam(kCvIn2, "Ctl In 2", 1), portParam(kMidiOut, "MIDI Dest Port", 0),
                                       intParam(kScaleMode, "ScaleMode", 0, 0, 2, kFromMinusOne, kInputs)});
  void render(RenderContext*) override;
};

class NrpnGen final : public ModuleType<NrpnGen, ControllerGen> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("nrg "), "NrpnGen", "NrpnGen"}, "NRPN Gen", "Qz05_NrpnGen"};
  enum : unsigned { kMsb = 66, kLsb = 67 };
  // The range parameters are wide here, up to 16383, and the default scale mode expects a signal
  // from 0 to 1, where CcGen expects one from -1 to 1. The mutes are on by default here too.
  static constexpr auto kParams =
      extend(StandardModule::kParams, {intParam(kChannel, "MIDI Channel", 0, 1, 16, 1, kInputs),
                                       intParam(kMsb, "MsbNum", kPfAssignable, 0, 127, 0, kInputs),
                                       intParam(kLsb, "LsbNum", kPfAssignable, 0, 127, 0, kInputs),
                                       floatParam(kLow, "Base Value", kPfAssignable | kPfNotify, 0, 16383, 0, kInputs),
                                       floatParam(kHigh, "Min Value", kPfAssignable, 0, 16383, 16383, kInputs),
                                       intParam(kMute, "Mute", kPfAssignable, 0, 1, 1, kInputs),
                                       intParam(kDataRate, "Data Rate", 0, 0, 2, 1), portParam(kCvIn1, "Ctl In 1", 0),
                                       portParam(kCvIn2, "Ctl In 2", 1), portParam(kMidiOut, "MIDI Dest Port", 0),
                                       intParam(kScaleMode, "ScaleMode", 0, 0, 2, kFromZero, kInputs)});
  void render(RenderContext*) override;
};

// A control signal becomes the pitch wheel. It looks in the first millisecond of each interval.
class PitchBender final : public ModuleType<PitchBender> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("bend"), "PitchBender", "PitchBender"}, "Pitch Bender", "Qz05_PitchBender"};
  // Ids 63 and 64 are those of kLow and kHigh in ControllerGen, but here they are an offset in
  // semitones and a factor, not the two ends of a range.
  enum Param : unsigned {
    kChannel = 35,
    kBase = 63,
    kScale = 64,
    kBendRange = 73,
    kMute = 58,
    kDataRate = 65,
    kCvIn = 83,
    kMidiOut = 188,
    kAutoScale = 176,
  };
  // With these defaults a signal of 1 gives 12 semitones, which auto scaling turns into a full
  // bend of 1. The base is added after scaling, and the sum is limited to the bend range on both
  // sides.
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {intParam(kChannel, "MIDI Channel", 0, 1, 16, 1),
              floatParam(kBase, "Base Value", kPfAssignable | kPfNotify, -12, 12, 0),
              floatParam(kScale, "Ctl Scale", kPfAssignable, 0, 2, 1),
              intParam(kBendRange, "Bend Range", kPfAssignable | kPfNotify, 1, 24, 12),
              intParam(kMute, "Mute", kPfAssignable, 0, 1, 0), intParam(kDataRate, "Data Rate", 0, 0, 2, 1),
              portParam(kCvIn, "Ctl In 1", 0), portParam(kMidiOut, "MIDI Dest Port", 0),
              intParam(kAutoScale, "AutoScale", 0, 0, 1, 1)});
  static constexpr PortDecl kPorts[] = {{"CV In", kCvPort, kInputPort, 0, kCvIn},
                                        {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};

  void autoConnect() override;
  void render(RenderContext*) override;

 private:
  // Milliseconds since the interval began. It returns to 0 and does not carry over what exceeds
  // the interval.
  float rateTimer_ = 0;
  // The last bend in steps of 1/4096, with 0 as the middle; compared so that tiny movements of the
  // signal send nothing.
  int lastStep_ = 0;
};

}  // namespace quarlo_module

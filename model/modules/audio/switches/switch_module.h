#pragma once
#include "model/media/clock_watcher.h"
#include "model/music/switch_selector.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// What the switches that come in sizes share: the choice of one of their numbered ports, by the clock, by a program
// signal or by hand, and by triggers. Each size is a type of its own in the library and in files.
class SwitchModule : public Declared<SwitchModule, StandardModule> {
 public:
  static constexpr unsigned kMostPorts = 8;
  enum Param : unsigned {
    kSwitchMode = 178,
    kBeatLength = 179,
    kProgRange = 180,
    kSwitchValue = 181,
    kClockIn = 28,
    kTrigIn = 253,
    kProgramIn = 62,
  };
  enum Property : unsigned { kPropSwitchSize = 1069 };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {intParam(kSwitchMode, "Switch Mode", 0, 0, 2, music::SwitchSelector::kClock),
              intParam(kBeatLength, "Beat Length", 0, 1, 1000, 4), intParam(kProgRange, "Prog Range", 0, 0, 2, 0),
              intParam(kSwitchValue, "Switch Value", kPfAssignable | kPfOneBased, 0, kMostPorts - 1, 0)});
  static constexpr PortDecl kPorts[] = {{"Clock In", kClockPort, kInputPort, 0, kClockIn},
                                        {"Trig In", kCvPort, kInputPort, 0, kTrigIn},
                                        {"CV Prog In", kCvPort, kInputPort, 1, kProgramIn}};

  unsigned size() const;
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void handleEvent(Event*) override;
  void autoConnect() override;
  void reset() override;

 protected:
  // The ports that a type switches between, or the one that they lead to or come from.
  struct Ports {
    PortDecl first;         // the others count on from its ids
    const char* paramName;  // null: they are numbered, and named like their ports
  };
  // The size is appended to the reference string.
  static ModuleMeta* describe(ModuleDecl, std::span<const ParamDecl>, std::initializer_list<Ports>, unsigned size);
  MediaBuffer* switchedBuffer(RenderContext* context, const Ports& ports, unsigned number = 0) const {
    return getMediaBuffer(context, ports.first.type, ports.first.mode, ports.first.portId + number);
  }
  void sizeField(Fields&);

  // The choices of one block, control frame by control frame. The last one becomes the "Switch Value".
  class Choices {
   public:
    Choices(SwitchModule&, RenderContext*);
    ~Choices();
    Choices(const Choices&) = delete;
    unsigned next();  // beyond the block's control frames: the same again

   private:
    SwitchModule& module_;
    const music::SwitchSelector::Settings settings_;
    const double* const beats_;
    const float *const triggers_, *const programs_;
    const unsigned frames_;
    unsigned frame_ = 0;
    int choice_;
  };

 private:
  ClockWatcher clock_;
  music::SwitchSelector selector_;
};

}  // namespace quarlo_module

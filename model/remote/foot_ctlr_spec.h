/*
 * Describes a set of MIDI pedals to the remote control code: a fixed table of controls, and
 * factories for the dispatch and the manager that act on them at run time. The io settings ask for
 * MIDI input with a channel and no output, so nothing is sent back to the pedals.
 */
#pragma once
#include "model/remote/controller_spec.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

// Pedals for the looper. They play one live sampler at a time, in its current buffer and zone, and show nothing.
class VelmoraFootCtlrSpec : public Class<VelmoraFootCtlrSpec, ControllerSpec> {
 public:
  static constexpr ClassInfo kClass{typeCode("vfcs"), "VelmoraFootCtlrSpec", "KnobCtlrSpec"};
  // The numbers come in three groups, 2 and 4, 10 to 18, and 20 to 22, so after kReverse the
  // middle group has room for one more key, 19, before it meets kFeedback.
  enum Key {
    kNextModule = 2,
    kNextBuffer = 4,
    kRecord = 10,
    kOverdub,
    kMultiply,
    kReplace,
    kUndo,
    kRedo,
    kClear,
    kHalfSpeed,
    kReverse,
    kFeedback = 20,
    kInputLevel,
    kCutoff,
  };
  // Each row has the same key as its first and its last, so it stands for one control. A key
  // without a row here would be missing from controls().
  static constexpr ControlRow kControls[] = {
      {kNextModule, kNextModule, "Next Module", 1, 1, 0, "/1/nextModule"},
      {kNextBuffer, kNextBuffer, "Next Buffer", 1, 1, 0, "/1/nextBuffer"},
      {kRecord, kRecord, "Record", 1, 1, 0, "/1/Record"},
      {kOverdub, kOverdub, "Overdub", 1, 1, 0, "/1/Overdub"},
      {kMultiply, kMultiply, "Multiply", 1, 1, 0, "/1/Multiply"},
      {kReplace, kReplace, "Replace", 1, 1, 0, "/1/Replace"},
      {kUndo, kUndo, "Undo", 1, 1, 0, "/1/Undo"},
      {kRedo, kRedo, "Redo", 1, 1, 0, "/1/Redo"},
      {kClear, kClear, "Clear Buffer", 1, 1, 0, "/1/ClearBuffer"},
      {kHalfSpeed, kHalfSpeed, "Halfspeed", 1, 1, 0, "/1/Halfspeed"},
      {kReverse, kReverse, "Reverse", 1, 1, 0, "/1/Reverse"},
      {kFeedback, kFeedback, "Feedback Lvl", 1, 1, 0, "/1/FeedbackLvl"},
      {kInputLevel, kInputLevel, "Input Lvl", 1, 1, 0, "/1/InputLvl"},
      {kCutoff, kCutoff, "Filter Cutoff", 1, 1, 0, "/1/Cutoff"},
  };
  static VelmoraFootCtlrSpec* newCtlrSpec(MemoryManager* mm, unsigned eventType);
  void fields(Fields&) override;
  Object* clone() override { return copy(); }

  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
  RemoteManager* createRemoteManager(bool multipleManagers) override;
  std::span<const ControlRow> controls() const override { return kControls; }
  ControllerIo io() const override { return {.nav = ControllerIo::kMidi, .output = false, .channel = true}; }

 protected:
  float pressValue(const Event&, int key) override;

 private:
  int32_t firstSetupValue_ = 1, secondSetupValue_ = 1, controlsOnPage_ = 8;  // only stored
  int32_t defaultEventType_ = quarlo_event::kControlChange;
};

}  // namespace quarlo_model

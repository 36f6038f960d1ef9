#pragma once
#include <cstdint>
#include <functional>

#include "model/music/units.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/events/property.h"

namespace quarlo_model {

class EngineDomain;
class MediaBuffer;
class Port;
class RenderContext;
class SyncSource;

// What the ends of a stack ask of the engine inside a plug-in.
class PluginMidi {
 public:
  // Plays the host's events of this part of the pass, each at its control frame, and keeps those of the next part.
  virtual void sendAuMidiEventsToGroupIn(RenderContext*, Port& midiOut) = 0;
  virtual void setSecondaryMidiOutputByOffset(int offset) = 0;  // into the sorted list of outputs; -1: none

 protected:
  ~PluginMidi() = default;
};

// What the lengths of all buffers follow from.
struct RenderSizes {
  double sampleRate;
  unsigned controlRate, audioBufferLength;
  bool operator==(const RenderSizes&) const = default;
};

// What rendering code must know of its engine; changes only with the audio device or the preferences.
// A control frame is a slot of control values and MIDI events: controlRate audio frames long.
class EngineContext : public Class<EngineContext, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("ectx"), "EngineContext", "EngineContext"};
  void fields(Fields& f) override {
    f.own(midiReflectionEvents_);
    f.own(oscReflectionEvents_);
  }
  Object* clone() override { return copy(); }

  // Sets all that follows from these. audioBufferLength: frames in a pass at most.
  void setRates(double sampleRate, unsigned controlRate, unsigned audioBufferLength);
  RenderSizes getSizes() const { return {sampleRate, controlRate, audioBufferLength}; }

  double sampleRate = music::kDefaultSampleRate;
  unsigned controlRate = music::kDefaultControlRate;
  unsigned audioBufferLength = music::kDefaultBlockFrames;
  unsigned controlBufferLength =
      music::kDefaultBlockFrames / music::kDefaultControlRate;  // control frames in a pass at most
  double msPerControlFrame = 1000.0 * music::kDefaultControlRate / music::kDefaultSampleRate;
  double msPerAudioFrame = 1000.0 / music::kDefaultSampleRate;
  uint64_t hostTicksPerControlFrame = 0;
  double hostTicksPerAudioFrame = 0;
  unsigned midiSampleOffset = 0;

  EngineDomain* engine = nullptr;    // null in tests without one
  PluginMidi* pluginMidi = nullptr;  // null in the program
  SyncSource* syncSource = nullptr;  // null: clocks can't follow other programs
  entityId getEngineEid() const;
  float getMsPerBeat(float tempo) const { return 60000.f / tempo; }

  // A port's buffer: elements in a pass, and bytes of each.
  unsigned getBufferLengthForType(unsigned portType) const;
  static unsigned getElementSizeForType(unsigned portType) {
    return portType == kMidiPort || portType == kClockPort ? 8 : 4;
  }

  // Takes a command to learn a controller or address for a parameter; the next one that moves is it. A command to
  // unlearn takes back the one that waits.
  std::function<void(PropertyCommand*)> learnHandler;

  // What modules want to send back to the controllers that they learned; the engine sends it after the pass.
  bool reflectLearnedParams = false;
  void addMidiReflectionEvent(Object* event) { midiReflectionEvents_->add(event); }
  void addOscReflectionEvent(Object* event) { oscReflectionEvents_->add(event); }
  ArrayList* getMidiReflectionEvents() const { return midiReflectionEvents_; }
  ArrayList* getOscReflectionEvents() const { return oscReflectionEvents_; }

  float totalSampleMemMB = 0, availableSampleMemMB = 0;
  bool rtaReportUpdateNeeded = false;  // the list of automation tracks must be sent again

 protected:
  void initSelf() override;

 private:
  Ref<ArrayList> midiReflectionEvents_, oscReflectionEvents_;
};

}  // namespace quarlo_model

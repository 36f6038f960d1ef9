#pragma once
#include "model/modules/samplers/players/bounds_rules.h"
#include "model/modules/samplers/players/sample_instrument.h"
#include "model/modules/samplers/players/sample_module.h"

namespace quarlo_module {

// A module that plays notes on one SampleInstrument or several, its parts. In a module with several, each parameter of
// the instrument has an item for each part.
class SamplePlayer : public SampleModule, public PlayerIds {
 public:
  void preProdSetup(EngineContext*) override;
  void initProductionData() override;
  void handleEvent(Event*) override;
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void setProperty(unsigned id, int index, Object* value, Object* arg) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned preset) override;

 protected:
  virtual SampleInstrument& instrument(unsigned part) = 0;
  virtual void apply(unsigned paramId, unsigned part);  // brings the part up to date with that value
  virtual music::BoundsLinks boundsLinks() const {
    return {.loopStartToSampleStart = false, .loopEndToLoopStart = true};
  }

  void addNodes(EngineContext*) override;
  void sampleWasChanged(unsigned part) override;

  unsigned partOf(int index) const { return numSamples() == 1 ? 0 : unsigned(index); }  // may be none that there is
  float valueInRange(unsigned paramId, unsigned index) const;
  Object* newOutline(unsigned part, const Object* columns, WholeSample::Window) const;
  Object* newModulationList(unsigned propertyId) const;
  void silenceAllParts();

  template <class Play>
  static void forEachEvent(const RenderContext& context, MidiEvent* const* slots, Play play) {
    for (unsigned slot = 0; slot < context.controlFrames; ++slot)
      for (MidiEvent* event = slots[slot]; event; event = event->getNextEvent()) play(event, slot);
  }

 private:
  music::ClipBounds boundsOf(unsigned part) const;
  void keepBoundsInOrder(unsigned moved, unsigned part, float oldValue);
};

// One part, whose base note the transport can start and stop.
class SingleSamplePlayer : public SamplePlayer {
 public:
  static constexpr PortDecl kPorts[] = {{"MIDI In", kMidiPort, kInputPort, 0, kMidiIn},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void initProductionData() override;
  void handleEvent(Event*) override;
  void loadPropertiesFromModule(StandardModule*) override;
  void render(RenderContext*) override;

 protected:
  SampleInstrument& instrument(unsigned) override { return instrument_; }
  virtual void bendPitch(float amount) {}

  SampleInstrument instrument_;
};

}  // namespace quarlo_module

#pragma once
#include "model/rack/device/midi_endpoint.h"
#include "model/rack/port/port.h"

namespace quarlo_model {

// A patchbay port that stands for a MIDI device. An output has what the device plays; what reaches an input is sent to
// the device, each event when it is due.
class MidiDirectPort : public Class<MidiDirectPort, Port> {
 public:
  static constexpr ClassInfo kClass{typeCode("mdpt"), "MidiDirectPort", "MidiDirectPort"};
  static MidiDirectPort* newMidiDirectPort(MemoryManager* mm, const PortMeta* meta, int level, Patchbay* patchbay,
                                           const EngineContext* context) {
    MidiDirectPort* port = make(mm);
    port->init(meta, level, patchbay, context, nullptr);
    return port;
  }
  void fields(Fields& f) override {
    Port::fields(f);
    f.own(inputEndpoint_);
    f.own(outputEndpoint_);
  }
  bool isOffline() const override { return isInput() ? !outputEndpoint_ : !inputEndpoint_; }
  void postRender(RenderContext*) override;

  void setMidiInputEndpoint(MidiEndpoint* endpoint) { inputEndpoint_ = endpoint; }
  MidiEndpoint* getMidiInputEndpoint() const { return inputEndpoint_; }
  void setMidiOutputEndpoint(MidiOutputEndpoint* endpoint) { outputEndpoint_ = endpoint; }
  MidiOutputEndpoint* getMidiOutputEndpoint() const { return outputEndpoint_; }

 private:
  Ref<MidiEndpoint> inputEndpoint_;
  Ref<MidiOutputEndpoint> outputEndpoint_;
};

}  // namespace quarlo_model

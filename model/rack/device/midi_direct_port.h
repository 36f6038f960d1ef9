#pragma once
#include "model/rack/device/doubtful_notes.h"
#include "model/rack/device/midi_endpoint.h"
#include "model/rack/port/port.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

// A patchbay port that stands for a MIDI device. An output has what the device plays; what reaches an input is sent to
// the device, each event when it is due.
class MidiDirectPort : public Class<MidiDirectPort, Port> {
 public:
  static constexpr ClassInfo kClass{typeCode("mdpt"), "MidiDirectPort", "MidiDirectPort"};
  static constexpr unsigned kSustainPedal = midi::kSustainPedal;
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
    f.own(formerOutput_);
  }
  bool isOffline() const override { return isInput() ? !outputEndpoint_ : !inputEndpoint_; }
  void postRender(RenderContext*) override;

  void deviceIsAway();  // it keeps its place until it returns
  // Another device, or none: the notes that came from the old one, or went to it, end first.
  void setMidiInputEndpoint(MidiEndpoint*);
  MidiEndpoint* getMidiInputEndpoint() const { return inputEndpoint_; }
  void setMidiOutputEndpoint(MidiOutputEndpoint*);
  MidiOutputEndpoint* getMidiOutputEndpoint() const { return outputEndpoint_; }

 private:
  static constexpr unsigned kNotes = midi::kNotes, kChannels = midi::kChannels;
  // Keys: the notes of all channels, then their pedals and wheels.
  static constexpr unsigned kFirstPedal = kNotes * kChannels, kFirstWheel = kFirstPedal + kChannels;
  using Doubtful = DoubtfulNotes<kFirstWheel + kChannels>;
  using Keys = Doubtful::Keys;

  void track(const MidiEvent*);
  void hold(unsigned key, bool down);
  template <class Send>
  void endKeys(Keys, Send);
  void sendEnds(const Keys&, unsigned slot, MidiOutputEndpoint&, RenderContext&);
  void endDoubtfulNotes(RenderContext&);
  void send(const MediaBuffer&, MidiOutputEndpoint&, RenderContext&);

  Keys held_;    // by the device that it sends to
  Keys missed_;  // it was away when they ended, or may have been
  Doubtful doubtful_;
  uint64_t lastDue_ = 0;  // of what was sent to the device
  Ref<MidiEndpoint> inputEndpoint_;
  Ref<MidiOutputEndpoint> outputEndpoint_;
  bool forwarded_ = false;                // the last pass went by the scheduler
  Ref<MidiOutputEndpoint> formerOutput_;  // its notes end with the next pass, behind those that wait in the scheduler
};

}  // namespace quarlo_model

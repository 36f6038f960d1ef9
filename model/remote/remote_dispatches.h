#pragma once
#include <map>
#include <memory>
#include <vector>

#include "model/runtime/base/hash_map.h"
#include "model/runtime/events/standard.h"
#include "platform/midi.h"

namespace quarlo_event {
class MidiEvent;
class OscEvent;
}  // namespace quarlo_event

namespace quarlo_model {

class ControllerSpec;
class IpPortAddr;
class KaleiDomain;
class MidiEndpoint;
class RemoteDispatch;

// The controllers of the process, in the dispatcher's domain: a dispatch for each set-up.
class RemoteDispatches {
 public:
  RemoteDispatches(KaleiDomain& dispatcher, platform::MidiSystem& midi);
  ~RemoteDispatches();

  // Reads the set-ups, at the first engine that reports. `inputs` and `outputs` hold the MIDI endpoints by name.
  void readControllerSpecs(bool plugins, const quarlo_base::HashMap* inputs, const quarlo_base::HashMap* outputs);
  void midiDevicesChanged(const quarlo_base::HashMap* inputs, const quarlo_base::HashMap* outputs);
  void shutdown();

  void handleMidiEvent(const MidiEndpoint& source, quarlo_event::MidiEvent*);
  void handleOscEvent(const IpPortAddr* sender, quarlo_event::OscEvent*);
  void handleEvent(quarlo_base::Event*);  // of those that concern all: the stack that the windows show, automation
  void render();                          // once a pass

  void signinRemoteManager(const quarlo_event::StandardMessage&);
  void engineWasDeleted(unsigned domainId);
  bool remove(const quarlo_base::String* name);  // false: there is none
  void update(ControllerSpec*, bool& isNew);     // a set-up was edited, or is new

  size_t size() const { return dispatches_.size(); }
  RemoteDispatch* get(size_t index) const { return dispatches_[index]; }
  RemoteDispatch* getControllerBySpecName(const quarlo_base::String* name) const;  // null: there is none

  // Two grids are linked by asking one after the other. The first is kept and gets null; the later ones get the first.
  RemoteDispatch* setControllerForLinkage(RemoteDispatch*);

 private:
  void add(ControllerSpec*);
  const quarlo_base::HashMap* outputsOf(const ControllerSpec&);

  KaleiDomain& dispatcher_;
  platform::MidiSystem& midi_;
  std::map<uint32_t, std::unique_ptr<platform::MidiOut>> ways_;  // by address
  bool isSetUp_ = false, plugins_ = false;
  quarlo_base::Ref<quarlo_base::HashMap> inputs_, outputs_;
  std::vector<quarlo_base::Ref<RemoteDispatch>> dispatches_;
  RemoteDispatch* controllerForLinkage_ = nullptr;  // one of them
};

}  // namespace quarlo_model

#pragma once
#include <unordered_map>

#include "model/rack/port/port_table.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/hash_map.h"

namespace quarlo_model {

class MidiDirectPort;

// The switchboard of one level: it has the ports of that level, knows the modules that can be reached from there, and
// finds the ports that connections name, its own or those of the levels above. Used by the engine's thread only.
class Patchbay : public Class<Patchbay, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("PchB"), "Patchbay", "Patchbay"};
  static Patchbay* newPatchbay(MemoryManager*, const EngineContext*, Patchbay* parent, int level);
  void fields(Fields&) override;
  void print() const override { quarlo_base::print("Patchbay"); }

  int getPatchbayLevel() const { return level_; }
  Patchbay* getParent() const { return parent_; }
  void setParent(Patchbay* parent) { parent_ = parent; }
  Patchbay* getParent(int level);  // this one or the nearest above with that level; null: none

  // Modules stay with their stacks, which take them out again before they go.
  void addModule(StandardModule*);
  void removeModule(StandardModule*);
  StandardModule* findModule(unsigned moduleId) const;

  void addPort(Port*);  // takes the place of one with the same type, mode and number
  Port* getPort(PortType, PortMode, unsigned id) const;
  Port* searchForPort(PortType, unsigned subType, PortMode) const;
  Port* findPort(PortRef) const;
  const PortTable& ports() const { return ports_; }

  void reinitializeBuffers(const EngineContext*);
  MediaBuffer* zeroBufferForType(PortType) const;  // what unconnected inputs read; null for kinds without silence
  void preRender(RenderContext*);                  // before and after all stacks
  void postRender(RenderContext*);

  // MIDI devices by name: MidiEndpoints, and MidiOutputEndpoints.
  void setMidiEndpointMaps(HashMap* inputs, HashMap* outputs);
  void queueMidiEvent(MidiEvent*, int uniqueId, RenderContext*);  // to each port that hears this input, at once
  // `device` names the port as the devices do: their input is an output here. Null: no device.
  void setMidiDeviceName(PortRef device, const String* name);
  void updateMidiDirectPortDeviceName(MidiDirectPort*, const String* name);

  // What the windows may connect to: the ports of this level and of those above, and for each the parameter that it
  // would be. Added to the lists.
  void createPortAndParamMetaLists(PortMode, ArrayList* ports, ArrayList* params) const;

 private:
  void createMetaForTypeAndMode(PortType, PortMode, bool bus, ArrayList* ports, ArrayList* params) const;

  PortTable ports_;
  Patchbay* parent_ = nullptr;
  int level_ = 0;
  std::unordered_map<unsigned, StandardModule*, std::hash<unsigned>, std::equal_to<unsigned>,
                     PoolAllocator<std::pair<const unsigned, StandardModule*>>>
      modules_;
  Ref<HashMap> midiInputs_, midiOutputs_;
  Ref<MediaBuffer> zeroBuffers_[kClockPort + 1];  // by port type
};

}  // namespace quarlo_model

#pragma once
#include <vector>

#include "model/media/midi/note_tracker.h"
#include "model/rack/module/port_meta.h"
#include "model/rack/port/port_meter.h"
#include "model/rack/port/port_recorder.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_model {

class Patchbay;
class StandardModule;

// One live connector of a module or a patchbay, with the buffer that carries its signal for a pass.
//
// What a module reads and writes always begins at the first frame of the part that is rendered: a buffer's window
// follows whoever asks for it. Nobody adds an offset.
class Port : public Class<Port, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("port"), "Port", "Port"};
  // A module's port takes its id from the module, a patchbay's (module null) from `moduleId`, the patchbay's level.
  static Port* newPort(MemoryManager* mm, const PortMeta* meta, int moduleId, Patchbay* patchbay,
                       const EngineContext* context, StandardModule* module = nullptr) {
    Port* port = make(mm);
    port->init(meta, moduleId, patchbay, context, module);
    return port;
  }
  void init(const PortMeta*, int moduleId, Patchbay*, const EngineContext*, StandardModule*);
  void fields(Fields&) override;

  PortRef getPortRef() const;
  int getModuleId() const;
  const PortMeta* getPortMeta() const { return meta_; }  // its own copy
  PortMeta* getPortMeta() { return meta_; }
  PortType getPortType() const { return meta_->getPortType(); }
  PortMode getPortMode() const { return meta_->getPortMode(); }
  bool isInput() const { return meta_->portMode == kInputPort; }
  StandardModule* getModule() const { return module_; }
  Patchbay* getPatchbay() const;
  const char* nameText() const { return meta_->name ? meta_->name->getCString() : ""; }
  virtual bool isOffline() const { return false; }  // stands for a device that isn't there
  void reinitializeBuffers(const EngineContext*);

  // Connections are symmetric: each side knows the other.
  bool isConnected() const { return !connectedPorts_.empty(); }
  unsigned getNumConnectedPorts() const { return unsigned(connectedPorts_.size()); }
  Port* getConnectedPort(unsigned index) const {
    return index < connectedPorts_.size() ? connectedPorts_[index] : nullptr;
  }
  Port* getConnectedPort(PortRef) const;
  bool isConnectedTo(const Port*) const;
  bool portIsCompatible(PortRef) const;
  void connectPorts(PortRef);
  void disconnectPorts(PortRef);
  void disconnectAll();
  bool updateConnections(const ParamValueArray* refs);  // follows a port-reference list; true when anything changed

  // The signal of this part of the pass. An output answers its own buffer, an input that of its one source, the sum of
  // several, or silence. Null only for an unconnected input of a kind that has no silence (level ports).
  MediaBuffer* getMediaBuffer(RenderContext*);
  MediaBuffer* getOwnBuffer() const { return buffer_; }
  // True when nobody else reads the buffer that this input answers: the module may work in place.
  bool canUseBufferForProcessing() const;
  void setIsInputEndpoint(bool is) {
    inputEndpoint_ = is;
  }  // unconnected, it answers its own buffer, filled from outside
  bool getIsInputEndpoint() const { return inputEndpoint_; }
  // A MIDI output remembers what it has played. Whoever loses the cable to it, for whatever reason, hears with the next
  // pass how all of that ends. So a module sees only to its own silence.
  void setMayDouble(bool may) { mayDouble_ = may; }  // the module can play more notes than it hears
  void receive(MidiEvent*, unsigned frame);          // from outside: a device, a host or the network plays it
  // In the buffer, behind what is there up to this frame: all that sounds, or just the notes of a channel.
  void endNotes(unsigned frame, std::optional<unsigned> channel = {});
  void leaveNotes();                        // at the other ends, though the cables stay: nothing more will come
  virtual void addHeldNotes(NoteTracker&);  // that may sound because of this output
  virtual void orderWillChange();           // who renders first, this port's module or those at the other ends
  bool hasLostNotes() const { return !lostNotes_.isEmpty(); }
  void mergeAgain() { doneControlFrames_ = doneAudioFrames_ = 0; }  // for the next reader, when a source changed late

  virtual void preRender(RenderContext*);  // before each part of a pass
  virtual void postRender(RenderContext*);

  // Audio ports. The gain moves to its target without a click; what is read of the port is scaled.
  void setEnableVolume(bool enable) { volumeEnabled_ = enable; }
  void setVolume(float ratio) { volume_ = ratio; }
  float getVolume() const { return volume_; }
  void setMute(bool mute) { mute_ = mute; }
  bool getMute() const { return mute_; }

  void setEnableMetering(bool enable) { metering_ = enable; }
  void checkMeterValues(StandardModule*, unsigned paramId,
                        unsigned firstIndex = 0);          // sets the parameter to the levels
  void collectMeterValues(ParamValueArray*, int paramId);  // appends id, channel and level of each that changed

  // Audio and MIDI ports.
  void enableRecording(const String* name, entityId owner);
  void disableRecording() { recorder_ = nullptr; }
  PortRecorder* getRecorder() const { return recorder_; }  // null until enabled

  void printConnections() const;
  void print() const override { quarlo_base::print("Port[]"); }

 protected:
  void deInit() override;
  virtual MediaBuffer* source(RenderContext&);  // where there is just one
  virtual bool readsThrough() const { return false; }
  const NoteTracker& lostNotes() const { return lostNotes_; }

 private:
  void connect(Port*);
  void disconnect(Port*);
  void followMidi(const RenderContext&);
  bool needsMerging() const { return isInput() && (connectedPorts_.size() > 1 || hasLostNotes() || endsLostNotes_); }
  void mergeInputs(RenderContext&);
  void applyVolume(const MediaBuffer& source, const RenderContext&);

  Ref<PortMeta> meta_;
  Ref<MediaBuffer> buffer_;
  Patchbay* patchbay_ = nullptr;  // of a patchbay's port
  StandardModule* module_ = nullptr;
  int moduleId_ = 0;
  std::vector<Port*, PoolAllocator<Port*>> connectedPorts_;

  // Up to where the own buffer holds this pass's merged or scaled signal. Later readers find it done.
  unsigned doneControlFrames_ = 0, doneAudioFrames_ = 0;
  bool answering_ = false;
  bool inputEndpoint_ = false;

  bool volumeEnabled_ = false, mute_ = false;
  float volume_ = 1, currVolume_ = 1;
  bool metering_ = false;
  PortMeter meter_;
  Ref<PortRecorder> recorder_;

  NoteTracker played_;     // by an output, up to the last part of a pass
  NoteTracker lostNotes_;  // an input still has to hear their ends
  bool endsLostNotes_ = false, mayDouble_ = false, isFlooded_ = false;
};

}  // namespace quarlo_model

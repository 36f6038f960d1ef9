#pragma once
#include "model/engine/patchbay_ids.h"
#include "model/music/gain.h"
#include "model/rack/port/bus_port.h"

namespace quarlo_model {

// One of the two mixes that all stacks play into: its fader, the outputs that it plays on, and its recorder.
class MasterBus {
 public:
  // With the engine's patchbay whole. `out` is the number of the outputs' port; negative: none.
  void setup(Patchbay&, RenderContext*, unsigned busPortId, const char* name, int out);

  float getVolume() const { return volume_; }
  void setVolume(float faderMm);
  bool getMute() const { return mute_; }
  void setMute(bool);
  PortRef getOutRef() const { return outRef_; }
  void setOutRef(Patchbay&, PortRef);  // outputs that are missing are remembered; "None" is silent

  bool getRecEnable() const { return recEnable_; }
  void setRecEnable(bool enable) { recEnable_ = enable; }
  void startRecording(const String* path, unsigned take);  // when enabled
  void stopRecording();
  void recycleBuffer(MediaBuffer*);

  void collectMeterValues(ParamValueArray* levels, int index) {
    if (port_) port_->collectMeterValues(levels, index);
  }

 private:
  PortRecorder* recorder() const { return port_ ? port_->getRecorder() : nullptr; }

  BusPort* port_ = nullptr;  // the half that is heard; the patchbay's, as the next
  Port* out_ = nullptr;
  PortRef outRef_;
  float volume_ = music::kUnityFader;  // on the fader, in millimetres
  bool mute_ = false, recEnable_ = false;
};

}  // namespace quarlo_model

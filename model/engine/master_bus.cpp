/*
 * Drives one mix bus of the patchbay and keeps its volume, mute and output choice beside the ports
 * that carry them out. Until setup has found the bus port, setVolume and setMute only store their
 * values, and recording calls do nothing. The ports are borrowed from the patchbay, so they must
 * outlive their use here.
 */
#include "model/engine/master_bus.h"

#include "model/engine/engine.h"
#include "model/music/gain.h"
#include "model/rack/device/audio_direct_port.h"

namespace quarlo_model {

void MasterBus::setup(Patchbay& patchbay, RenderContext* context, unsigned busPortId, const char* name, int out) {
  port_ = dynamic_cast<BusPort*>(patchbay.getPort(kAudioPort, kOutputPort, busPortId));
  if (!port_) return patchbay.error("AppEngine.setupMasterChannelPrefs, missing mix bus: %s\n", name);
  port_->setEnableMetering(true);
  port_->setEnableVolume(true);
  port_->enableRecording(String::newFromCString(patchbay.mm(), name), context->getEngineEid());
  setOutRef(patchbay, {kAudioPort, kInputPort, int16_t(out < 0 ? 0 : out),
                       int16_t(out < 0 ? 0 : quarlo_primitive::kEnginePatchbay)});
}

void MasterBus::setVolume(float faderMm) {
  volume_ = faderMm;
  if (port_) port_->setVolume(music::faderMMToRatio(faderMm));
}

void MasterBus::setMute(bool mute) {
  mute_ = mute;
  if (port_) port_->setMute(mute);
}

void MasterBus::setOutRef(Patchbay& patchbay, PortRef ref) {
  Port* out =
      namesPort(ref) ? patchbay.getPort(PortType(ref.portType), PortMode(ref.portMode), unsigned(ref.portId)) : nullptr;
  // A port of the wrong kind is refused before anything changes. A missing one is accepted: its
  // ref is kept, and the bus is left unconnected.
  if (out && !dynamic_cast<AudioDirectPort*>(out)) return;
  outRef_ = ref;
  if (!port_) return;
  if (out_) out_->disconnectPorts(port_->getPortRef());
  out_ = out;
  if (out_) out_->connectPorts(port_->getPortRef());
}

void MasterBus::startRecording(const String* path, unsigned take) {
  if (recorder() && recEnable_) recorder()->startRecording(path, take, 0);
}

void MasterBus::stopRecording() {
  // Doesn't ask for recEnable_, so a recording still ends if it was disabled midway.
  if (recorder()) recorder()->stopRecording(0);
}

void MasterBus::recycleBuffer(MediaBuffer* buffer) {
  if (recorder()) recorder()->recycleBuffer(buffer);
}

}  // namespace quarlo_model

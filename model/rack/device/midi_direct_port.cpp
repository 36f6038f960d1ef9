#include "model/rack/device/midi_direct_port.h"

namespace quarlo_model {

void MidiDirectPort::postRender(RenderContext* context) {
  if (isInput() && (isConnected() || hasLastEvents()) && outputEndpoint_) {
    const MediaBuffer& midi = *getMediaBuffer(context);
    if (context->getForwardMidi()) {
      context->forwardMidi(midi, outputEndpoint_);
    } else {
      for (unsigned i = 0; i < context->controlFrames; ++i)
        outputEndpoint_->addMidiEvents(midi.midi()[i], context->passHostTime + i * context->hostTicksPerControlFrame);
    }
  }
  Port::postRender(context);
}

}  // namespace quarlo_model

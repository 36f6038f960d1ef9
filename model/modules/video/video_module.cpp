/*
 * Lets a module pull a picture from whatever feeds its input. Each video output buffer carries a
 * pointer to its module as source; pictureAtInput follows the connection to that buffer and asks
 * its source to render. The pointers are set again whenever buffers are initialized.
 */
#include "model/modules/video/video_module.h"

namespace quarlo_model {

namespace {
// Null for a missing port and for a buffer of another kind, so callers need just one test.
MediaBufferVideo* videoBufferOf(const Port* port) {
  return port ? dynamic_cast<MediaBufferVideo*>(port->getOwnBuffer()) : nullptr;
}
}  // namespace

void VideoModule::initProductionData() {
  StandardModule::initProductionData();
  setBufferSources();
}

void VideoModule::reinitializeBuffers(EngineContext* context) {
  StandardModule::reinitializeBuffers(context);
  // After the base class, so that the buffers marked are the ones now in place.
  setBufferSources();
}

void VideoModule::setBufferSources() {
  for (const PortMode mode : {kInputPort, kOutputPort})
    for (unsigned id = 0; id < getNumPorts(kVideoPort, mode); ++id)
      if (MediaBufferVideo* buffer = videoBufferOf(getPort(kVideoPort, mode, id)))
        buffer->source = mode == kOutputPort ? this : nullptr;
}

Object* VideoModule::getProperty(unsigned propertyId, int index, Object* arg) {
  if (propertyId == kPropVideoModule) return quarlo_base::PointerWrapper::newWrapper(mm(), this);
  return StandardModule::getProperty(propertyId, index, arg);
}

unsigned VideoModule::getConnectedPortId(PortType type, PortMode mode, unsigned portId) const {
  // 0 is also a real port id, so it doesn't prove that nothing is connected.
  return isPortConnected(type, mode, portId) ? getPort(type, mode, portId)->getConnectedPort(0)->getPortMeta()->portId
                                             : 0;
}

platform::Picture VideoModule::pictureAtInput(unsigned portId) {
  if (pulling_ || !isPortConnected(kVideoPort, kInputPort, portId)) return nullptr;  // a circle ends where it began
  const MediaBufferVideo* buffer = videoBufferOf(getPort(kVideoPort, kInputPort, portId)->getConnectedPort(0));
  if (!buffer || !buffer->source) return nullptr;
  // Set only while the upstream module renders: if the chain leads back here, the inner call
  // returns null instead of recursing for ever.
  pulling_ = true;
  platform::Picture picture = buffer->source->renderImage(getConnectedPortId(kVideoPort, kInputPort, portId));
  pulling_ = false;
  return picture;
}

}  // namespace quarlo_model

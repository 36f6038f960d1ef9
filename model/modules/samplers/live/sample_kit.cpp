/*
 * Adds and deletes a kit's parts, each a buffer with its zone, so that their indexes stay equal,
 * and leaves other events to MultiSampler.
 */
#include "model/modules/samplers/live/sample_kit.h"

namespace quarlo_module {

void SampleKit::handleEvent(Event* event) {
  if (event->getEventType() == kAddBuffer) {
    if (hasRoomForZones(1) && setupNewBuffer()) addNewZone(kFreeZone, numBuffers() - 1, 0, 100);
  } else if (event->getEventType() == kDeleteBuffer) {
    const unsigned part = indexIn(Payload(event).arg);
    // The last part stays.
    if (numBuffers() < 2) return;
    deleteZone(part, false);
    deleteBuffer(part);
  } else {
    MultiSampler::handleEvent(event);
  }
}

}  // namespace quarlo_module

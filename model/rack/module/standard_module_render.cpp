/*
 * Carries the module's work around a render pass: its ports before and after, events scheduled for
 * single control frames, and the conversion between parameter values and the range 0 to 1.
 * allocEventBuffers must come before scheduleEvent, which drops events while there are no buffers.
 */
#include <algorithm>

#include "model/rack/module/standard_module.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

void StandardModule::preRender(RenderContext* context) {
  ports_.forEach([&](Port& port) { port.preRender(context); });
  // Moves still waiting are handled even if the preset has no tracks. currPreset_ must be set by
  // now.
  if (currPreset_->hasRtaTracks() || !rtaMoves_.empty()) rtaRender(context);
}

void StandardModule::postRender(RenderContext* context) {
  ports_.forEach([&](Port& port) { port.postRender(context); });
}

void StandardModule::allocEventBuffers(const EngineContext* context) {
  constexpr size_t kEventsInFrame = 4;  // a list grows when there are more
  eventBuffers_ = ArrayList::newArray(mm(), context->controlBufferLength);
  // One list for each control frame. Calling this again replaces the lists, along with events
  // still in them.
  for (unsigned i = 0; i < context->controlBufferLength; ++i)
    eventBuffers_->add(ArrayList::newArray(mm(), kEventsInFrame));
}

void StandardModule::scheduleEvent(Event* event, unsigned frame) {
  if (auto* events = eventBuffers_ ? eventBuffers_->get<ArrayList>(frame) : nullptr) events->add(event);
}

void StandardModule::processScheduledEvents(unsigned frame) {
  // The Ref keeps the list alive even if a handler causes the buffers to be replaced.
  const Ref<ArrayList> events = eventBuffers_ ? eventBuffers_->get<ArrayList>(frame) : nullptr;
  if (!events) return;
  for (size_t i = 0; i < events->size(); ++i) handleScheduledEvent(events->get<Event>(i));  // it may add to them
  // Emptied so that the events don't run again when this frame number comes round. An event added
  // for a frame already done waits until then.
  events->clear();
}

MediaBuffer* StandardModule::getMediaBuffer(RenderContext* context, PortType type, PortMode mode, unsigned id) const {
  Port* port = getPort(type, mode, id);
  return port ? port->getMediaBuffer(context) : nullptr;
}

void StandardModule::copyMidiInToOut(RenderContext* context, MidiEvent* const* in, MidiEvent** out) {
  for (unsigned i = 0; i < context->controlFrames; ++i)
    for (MidiEvent* event = in[i]; event; event = event->getNextEvent()) addMidiOutputEvent(out, i, cloneOf(event));
}

void StandardModule::getMinMaxValuesForParam(unsigned, unsigned, const ParamMeta* meta, float* min, float* max) const {
  *min = meta->minValue.asFloat();
  *max = meta->maxValue.asFloat();
}

float StandardModule::getCCValueForParamValue(unsigned id, unsigned index, ParamValue value) const {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  // A list of port refs has no position on a scale. For a range of 20 to 120, a value of 45 gives
  // 0.25, and 140 gives 1.2, cut to 1.
  if (!meta || meta->type == kPortRefListParam) return 0;
  float min = 0, max = 1;
  getMinMaxValuesForParam(id, index, meta, &min, &max);
  // In this order a range of no width gives 1.
  return std::min(1.f, std::max((value.asFloat() - min) / (max - min), 0.f));
}

float StandardModule::scale0to1ValueToParam(float value, unsigned id, unsigned index) const {
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  if (!meta || meta->type != kFloatParam) return 0;
  float min = 0, max = 1;
  getMinMaxValuesForParam(id, index, meta, &min, &max);
  // The reverse for float parameters: 0.25 in a range of 20 to 120 gives 45. The result isn't
  // clamped, so 1.5 gives 170.
  return min + (max - min) * value;
}

}  // namespace quarlo_model

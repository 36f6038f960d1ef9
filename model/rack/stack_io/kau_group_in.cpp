#include "model/rack/stack_io/kau_group_in.h"

#include <algorithm>

#include "model/rack/module/module_stack.h"

namespace quarlo_module {

ModuleMeta* KAuGroupIn::createModuleMeta() {
  ModuleMeta* meta = ModuleType::createModuleMeta();
  const HeapScope heap;
  meta->controllerClassName = String::newFromCString(nullptr, "KCGroupInCtlr");
  return meta;
}

void KAuGroupIn::preProdSetup(EngineContext* context) {
  GroupIn::preProdSetup(context);
  getPort(kClockPort, kInputPort, 0)->setIsInputEndpoint(true);
  getPort(kAudioPort, kInputPort, 0)->setIsInputEndpoint(true);
}

void KAuGroupIn::preRender(RenderContext* context) {
  GroupIn::preRender(context);
  if (context->pluginMidi)
    context->pluginMidi->sendAuMidiEventsToGroupIn(context, *getMediaBuffer(context, kMidiPort, kOutputPort, 0));
}

void KAuGroupIn::render(RenderContext* context) {
  const auto forEachEvent = [&](PortMode mode, auto visit) {
    MidiEvent** slots = getMediaBuffer(context, kMidiPort, mode, 0)->midi();
    for (unsigned i = 0; i < context->controlFrames; ++i)
      for (MidiEvent* event = slots[i]; event; event = event->getNextEvent()) visit(event);
  };
  const auto toStack = [&](MidiEvent* event) {
    if (getGroup()) getGroup()->handleMidiEvent(event);
  };
  if (isPortConnected(kMidiPort, kInputPort, 0)) forEachEvent(kInputPort, toStack);
  forEachEvent(kOutputPort, [&](MidiEvent* event) {
    toStack(event);
    midiTracker_.track(event);
  });
  std::copy_n(getMediaBuffer(context, kClockPort, kInputPort, 0)->beats(), context->controlFrames,
              getMediaBuffer(context, kClockPort, kOutputPort, 0)->beats());
  copyAudio(context);
}

}  // namespace quarlo_module

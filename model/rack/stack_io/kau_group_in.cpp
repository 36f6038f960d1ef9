/*
 * Takes in what a plug-in host delivers: preRender() lets the host's MIDI into the MIDI output,
 * then render() shows the events at both MIDI ports to the stack and passes clock and audio on.
 */
#include "model/rack/stack_io/kau_group_in.h"

#include <algorithm>

#include "model/rack/module/module_stack.h"
#include "model/rack/port/engine_buses.h"

namespace quarlo_module {

void KAuGroupIn::preProdSetup(EngineContext* context) {
  GroupIn::preProdSetup(context);
  portOf(kClockIn)->setIsInputEndpoint(true);
  portOf(kAudioIn)->setIsInputEndpoint(true);
}

void KAuGroupIn::preRender(RenderContext* context) {
  GroupIn::preRender(context);
  if (context->pluginMidi) context->pluginMidi->sendAuMidiEventsToGroupIn(context, *portOf(kMidiOut));
}

void KAuGroupIn::render(RenderContext* context) {
  const auto forEachEvent = [&](PortMode mode, auto visit) {
    MidiEvent** slots = getMediaBuffer(context, kMidiPort, mode, kMainPort)->midi();
    for (unsigned i = 0; i < context->controlFrames; ++i)
      for (MidiEvent* event = slots[i]; event; event = event->getNextEvent()) visit(event);
  };
  const auto toStack = [&](MidiEvent* event) {
    if (getGroup()) getGroup()->handleMidiEvent(event);
  };
  if (isConnected(kMidiIn)) forEachEvent(kInputPort, toStack);
  // The host's events are in these slots since preRender(). They reach the meter as well, unlike
  // those from the input port.
  forEachEvent(kOutputPort, [&](MidiEvent* event) {
    toStack(event);
    midiTracker_.track(event);
  });
  std::copy_n(beatsOf(context, kClockIn), context->controlFrames, beatsOf(context, kClockOut));
  copyAudio(context);
}

}  // namespace quarlo_module

/*
 * Catches the next movement of a controller for the setup dialog and sends it back as the answer
 * to the request that asked. The dispatcher offers each incoming MIDI event to handleMidiLearn()
 * first, and only what that leaves goes to the remotes. A request stays in midi_ or osc_ until it
 * is answered, replaced or dropped by stop(). The functions at the end connect the dialog's
 * messages to the dispatcher's learner.
 */
#include "model/dispatcher/controller_learn.h"

#include "model/dispatcher/dispatcher.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/osc_event.h"
#include "model/runtime/events/remote_events.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {
// Null if the request has no argument, if that is no list, or if the list has no T at this index,
// so callers can test one pointer for all of these.
template <class T>
const T* argument(const StandardMessage& request, size_t index) {
  const auto* arguments = dynamic_cast<const ArrayList*>(request.getArg());
  return arguments ? arguments->get<T>(index) : nullptr;
}
}  // namespace

// The request is a reference to midi_ or osc_, so clearing it ends the waiting. The event is
// cloned because the answer travels on to another domain.
void ControllerLearn::answer(Dispatcher& dispatcher, Ref<StandardMessage>& request, Object* event) {
  request->setValue(event->clone());
  dispatcher.reply(request, request->getEventType());
  request = nullptr;
}

const String* ControllerLearn::getMidiDevice() const {
  return midi_ ? argument<String>(*midi_, kLearnSource) : nullptr;
}

bool ControllerLearn::handleMidiLearn(Dispatcher& dispatcher, const MidiEndpoint& source, MidiEvent* event) {
  if (!midi_) return false;
  const unsigned type = event->getEventType();
  const String* device = getMidiDevice();
  const auto* channel = argument<Integer>(*midi_, kLearnChannel);
  // A missing channel or -1 takes any. With 3 in the request, an event on channel 3 answers and
  // one on channel 4 is swallowed while the waiting goes on.
  const bool anyChannel = !channel || channel->getIntValue() == -1;
  if ((event->isNoteOnEquivalent() || type == kControlChange || type == kProgramChange) && device &&
      device->equals(source.portName) && (anyChannel || unsigned(channel->getIntValue()) == event->getChannel()))
    answer(dispatcher, midi_, event);
  return true;
}

bool ControllerLearn::handleOscLearn(Dispatcher& dispatcher, OscEvent* event) {
  if (!osc_) return false;
  const auto* port = argument<Integer>(*osc_, kLearnSource);
  if (port && unsigned(port->getIntValue()) == event->getPortNum()) answer(dispatcher, osc_, event);
  return true;
}

void ControllerLearn::setRcsOscLearnCmd(Dispatcher& dispatcher, StandardMessage* request) {
  osc_ = request->getArg() ? request : nullptr;
  // A request without a port leaves the open one as it is; only another port or stop() closes it.
  if (const auto* port = argument<Integer>(*request, kLearnSource)) listenAt(dispatcher, unsigned(port->getIntValue()));
}

void ControllerLearn::listenAt(Dispatcher& dispatcher, unsigned oscPort) {
  if (oscPort == oscPort_) return;
  if (oscPort_) dispatcher.shutdownOscServer(oscPort_, &dispatcher);
  // A port that couldn't be opened is noted as 0, so that the next request for it tries again
  // instead of returning early.
  oscPort_ = oscPort && dispatcher.setupOscServer(oscPort, &dispatcher) ? oscPort : 0;
}

void ControllerLearn::stop(Dispatcher& dispatcher) {
  midi_ = osc_ = nullptr;
  listenAt(dispatcher, 0);
}

// Requests ------------------------------------------------------------------------------------------------------------

static void setRcsMidiLearnCmd(Dispatcher& dispatcher, StandardMessage* request) {
  dispatcher.getLearn().setRcsMidiLearnCmd(request);
}
static void setRcsOscLearnCmd(Dispatcher& dispatcher, StandardMessage* request) {
  dispatcher.getLearn().setRcsOscLearnCmd(dispatcher, request);
}
static void tellEngines(Dispatcher& dispatcher, StandardMessage* message) {
  dispatcher.sendMessageToAllEngines(message);
}

// One setup for all windows: whoever has it open is asked to show it.
static void requestDialog(Dispatcher& dispatcher, Message* request) {
  // With no dialog open, the message goes back to whoever asked, which may then open one.
  const entityId open = dispatcher.getLearn().openDialog;
  dispatcher.sendMessage(StandardMessage::newStandardMsg(dispatcher.mm(), kCtlrSetupShowDialog,
                                                         dispatcher.getEntityId(),
                                                         open == entityId() ? request->getSourceEid() : open));
}
static void dialogDidShow(Dispatcher& dispatcher, Message* message) {
  dispatcher.getLearn().openDialog = message->getSourceEid();
}
// The owner is forgotten and the learning ended together; otherwise a waiting request would go on
// taking the controllers' events.
static void dialogDidClose(Dispatcher& dispatcher, Message*) {
  dispatcher.getLearn().openDialog = {};
  dispatcher.getLearn().stop(dispatcher);
}

std::span<const Route> controllerRoutes() {
  static constexpr Route kRoutes[] = {
      route<StandardMessage, setRcsMidiLearnCmd>(kRmRcsMidiLearn),
      route<StandardMessage, setRcsOscLearnCmd>(kRmRcsOscLearn),
      route<StandardMessage, tellEngines>(kRtaParamChanged),
      route<Message, requestDialog>(kCtlrSetupRequestDialog),
      route<Message, dialogDidShow>(kCtlrSetupDialogDidShow),
      route<Message, dialogDidClose>(kCtlrSetupDialogDidClose),
  };
  return kRoutes;
}

}  // namespace quarlo_model

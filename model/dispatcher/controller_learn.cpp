#include "model/dispatcher/controller_learn.h"

#include "model/dispatcher/dispatcher.h"
#include "model/events/osc_event.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {
enum : unsigned {
  kRtaState = 7020,
  kRmRcsMidiLearn = 7563,
  kRmRcsOscLearn = 7564,
  kCtlrSetupRequestDialog = 9019,
  kCtlrSetupShowDialog = 9020,
  kCtlrSetupDialogDidShow = 9021,
  kCtlrSetupDialogDidClose = 9022,
};

template <class T>
const T* argument(const StandardMessage& request, size_t index) {
  const auto* arguments = dynamic_cast<const ArrayList*>(request.getArg());
  return arguments ? arguments->get<T>(index) : nullptr;
}
}  // namespace

void ControllerLearn::answer(Dispatcher& dispatcher, Ref<StandardMessage>& request, Object* event) {
  request->setValue(event->clone());
  dispatcher.reply(request, request->getEventType());
  request = nullptr;
}

bool ControllerLearn::handleMidiLearn(Dispatcher& dispatcher, const MidiEndpoint& source, MidiEvent* event) {
  if (!midi_) return false;
  const unsigned type = event->getEventType();
  const auto* device = argument<String>(*midi_, 2);
  const auto* channel = argument<Integer>(*midi_, 3);
  const bool anyChannel = !channel || channel->getIntValue() == -1;
  if ((type == kNoteOn || type == kControlChange || type == kProgramChange) && device &&
      device->equals(source.portName) && (anyChannel || unsigned(channel->getIntValue()) == event->getChannel()))
    answer(dispatcher, midi_, event);
  return true;
}

bool ControllerLearn::handleOscLearn(Dispatcher& dispatcher, OscEvent* event) {
  if (!osc_) return false;
  const auto* port = argument<Integer>(*osc_, 2);
  if (port && unsigned(port->getIntValue()) == event->getPortNum()) answer(dispatcher, osc_, event);
  return true;
}

// Requests ------------------------------------------------------------------------------------------------------------

static void setRcsMidiLearnCmd(Dispatcher& dispatcher, StandardMessage* request) {
  dispatcher.getLearn().setRcsMidiLearnCmd(request);
}
static void setRcsOscLearnCmd(Dispatcher& dispatcher, StandardMessage* request) {
  dispatcher.getLearn().setRcsOscLearnCmd(request);
}
static void tellEngines(Dispatcher& dispatcher, StandardMessage* message) {
  dispatcher.sendMessageToAllEngines(message);
}

// One setup for all windows: whoever has it open is asked to show it.
static void requestDialog(Dispatcher& dispatcher, Message* request) {
  const entityId open = dispatcher.getLearn().openDialog;
  dispatcher.sendMessage(StandardMessage::newStandardMsg(dispatcher.mm(), kCtlrSetupShowDialog,
                                                         dispatcher.getEntityId(),
                                                         open == entityId() ? request->getSourceEid() : open));
}
static void dialogDidShow(Dispatcher& dispatcher, Message* message) {
  dispatcher.getLearn().openDialog = message->getSourceEid();
}
static void dialogDidClose(Dispatcher& dispatcher, Message*) {
  dispatcher.getLearn().openDialog = {};
  dispatcher.getLearn().stop();
}

std::span<const Route> controllerRoutes() {
  static constexpr Route kRoutes[] = {
      route<StandardMessage, setRcsMidiLearnCmd>(kRmRcsMidiLearn),
      route<StandardMessage, setRcsOscLearnCmd>(kRmRcsOscLearn),
      route<StandardMessage, tellEngines>(kRtaState),
      route<Message, requestDialog>(kCtlrSetupRequestDialog),
      route<Message, dialogDidShow>(kCtlrSetupDialogDidShow),
      route<Message, dialogDidClose>(kCtlrSetupDialogDidClose),
  };
  return kRoutes;
}

}  // namespace quarlo_model

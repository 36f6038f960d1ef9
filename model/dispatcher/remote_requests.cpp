// What the controllers, their managers and the controller setup ask for.
#include "model/dispatcher/dispatcher.h"
#include "model/engine/engine.h"
#include "model/remote/controller_spec.h"
#include "model/runtime/events/remote_events.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {

// An engine runs now, or has ended.
void domainStateChanged(Dispatcher& dispatcher, StandardMessage* message) {
  const auto* state = dynamic_cast<Integer*>(message->getValue());
  const entityId engine = message->getSourceEid();
  // A message without a state is ignored, as are states other than the two handled below.
  if (!state) return;
  if (state->getIntValue() == kDomainEnded) return dispatcher.getRemotes().engineWasDeleted(engine.domain);
  if (state->getIntValue() != kDomainRuns) return;
  // The specs are read, with the MIDI endpoints known at this moment, before the engine is asked
  // to report its remote managers.
  dispatcher.getRemotes().readControllerSpecs(quarlo_base::Domain::isPluginRenderDomain(engine.domain),
                                              dispatcher.getMidi().getMidiInputEndpointMap(),
                                              dispatcher.getMidi().getMidiOutputEndpointMap());
  dispatcher.sendMessage(
      StandardMessage::newStandardMsg(dispatcher.mm(), kRmReportAllRemoteManagers, dispatcher.getEntityId(), engine));
}

void signIn(Dispatcher& dispatcher, StandardMessage* message) { dispatcher.getRemotes().signinRemoteManager(*message); }
// The event is passed on unread. Five types are routed here, so handleEvent has to tell them
// apart.
void tellRemotes(Dispatcher& dispatcher, Event* event) { dispatcher.getRemotes().handleEvent(event); }

void deleteRemote(Dispatcher& dispatcher, StandardMessage* message) {
  // The engines hear of the deletion, through the same message, only if remove() reports success.
  if (dispatcher.getRemotes().remove(dynamic_cast<String*>(message->getArg())))
    dispatcher.sendMessageToAllEngines(message);
}

void updateRemote(Dispatcher& dispatcher, StandardMessage* message) {
  auto* spec = dynamic_cast<ControllerSpec*>(message->getValue());
  if (!spec) return;
  bool isNew = false;
  // The dispatcher's side gets a clone, while the received spec itself can go on to the engines
  // below.
  dispatcher.getRemotes().update(cloneOf(spec), isNew);
  // A change to a controller that is already known ends here; engines are told only of new ones.
  if (!isNew) return;
  // For the plug-in product a new controller is kept by the update above, but it is reported as an
  // error instead of being announced to the engines.
  if (dispatcher.isProduct(kPluginProduct))
    return dispatcher.error("Dispatcher.updateRunningCtlrSpec NIY FOR PLUGINS!\n");
  dispatcher.sendMessageToAllEngines(
      StandardMessage::newStandardMsg(dispatcher.mm(), kRmNewRemoteCtlr, dispatcher.getEntityId(), {}, nullptr, spec));
}

void handleOscLearn(Dispatcher& dispatcher, StandardMessage* message) {
  auto* event = dynamic_cast<OscEvent*>(message->getValue());
  // Learning comes first: an event that it takes doesn't reach the remotes, so a control being
  // learned doesn't also act.
  if (event && !dispatcher.getLearn().handleOscLearn(dispatcher, event))
    dispatcher.getRemotes().handleOscEvent(dynamic_cast<IpPortAddr*>(message->getArg()), event);
}
void transmitOsc(Dispatcher& dispatcher, StandardMessage* message) {
  dispatcher.getOscServers().transmitOscEventList(dynamic_cast<ArrayList*>(message->getValue()));
}
// Both the address and the event are needed; if either is missing or of another type, nothing is
// sent.
void sendOscTo(Dispatcher& dispatcher, StandardMessage* message) {
  const auto* address = dynamic_cast<IpPortAddr*>(message->getArg());
  const auto* event = dynamic_cast<OscEvent*>(message->getValue());
  if (address && event) dispatcher.getOscServers().transmitOscEventTo(*address, *event);
}
// An error message without a number is reported as 0.
void serverStopped(Dispatcher& dispatcher, StandardMessage* message) {
  dispatcher.error("Dispatcher, kUdpDidStopWithError: %d\n", integerOr(message->getValue(), 0));
}
// The three UDP events routed here need nothing from the dispatcher.
void ignore(Dispatcher&, Event*) {}

}  // namespace

// The table is static, so the span stays valid after the return. The type named in each route is
// the one its handler takes.
std::span<const Route> remoteRoutes() {
  static constexpr Route kRoutes[] = {
      route<StandardMessage, domainStateChanged>(kReportDomainState),
      route<StandardMessage, signIn>(kRmRemoteManagerSignin),
      route<StandardMessage, deleteRemote>(kRmDeleteRemoteCtlr),
      route<StandardMessage, updateRemote>(kRmUpdateRunningCtlrSpec),
      route<Event, tellRemotes>(kRmStackSelected),
      route<Event, tellRemotes>(kRmStackActive),
      route<Event, tellRemotes>(kRtaRecordQueued),
      route<Event, tellRemotes>(kRtaRecordStarted),
      route<Event, tellRemotes>(kRtaRecordEnded),
      route<StandardMessage, handleOscLearn>(kOscEventReceived),
      route<StandardMessage, transmitOsc>(kOscReflection),
      route<StandardMessage, sendOscTo>(kSendOscEvent),
      route<StandardMessage, serverStopped>(kUdpDidStopWithError),
      route<Event, ignore>(kUdpDidStart),
      route<Event, ignore>(kUdpDidFailToSend),
      route<Event, ignore>(kUdpDidFailToReceive),
  };
  return kRoutes;
}

}  // namespace quarlo_model

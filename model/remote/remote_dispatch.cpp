/*
 * Stands between one controller and the managers in the engines that it plays. MIDI and OSC input
 * is matched to a key of the spec and handed to controlMoved; what is queued for managers gathers
 * in controls_, which holds events for one target at a time, and render sends it on in limited
 * parts. Managers confirm these parts, and the count of unconfirmed ones holds back further
 * sending. Messages that can't wait go through tell, which flushes the queue first to keep the
 * order. Managers are addressed by their index in managers_, which changes when another one
 * leaves.
 */
#include "model/remote/remote_dispatch.h"

#include <algorithm>

#include "model/rack/device/former_names.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/osc_event.h"
#include "model/runtime/kalei_domain.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::Integer;

void RemoteDispatch::fields(Fields& f) {
  f.own(spec_);
  f.own(input_);
  f.own(editInput_);
  f.own(output_);
  f.own(controls_);
  f.own(oscEvents_);
}

// The lists must exist before setControllerSpec, because it tells the managers and that flushes
// controls_. The spec in turn must be set before the inputs and outputs, which are looked up by
// its names.
void RemoteDispatch::init(ControllerSpec* spec, bool multipleManagers, const HashMap* inputs, const HashMap* outputs) {
  Entity::init(-1, quarlo_primitive::kRemoteEntity);
  multipleManagers_ = multipleManagers;
  controls_ = ArrayList::newArray(mm(), 16);
  oscEvents_ = ArrayList::newArray(mm(), 64);
  setControllerSpec(spec);
  setupInputsAndOutputs(inputs, outputs);
}

// The managers hear that the device is off while this object is still in its domain: deliver needs
// the domain to send.
void RemoteDispatch::shutdown() {
  prepareForNewControllerSpec();
  setEnabled(false);
  removeFromDomain();
}

// The set-up ----------------------------------------------------------------------------------------------------------

static KaleiDomain* domainOf(const Object& object) { return as<KaleiDomain>(object.getDomain()); }

// Returns true only if the port could be opened. A number below kFirstOscPort means that the
// set-up doesn't use OSC.
bool RemoteDispatch::runsOnOsc() {
  const unsigned port = spec_->oscPortNum;
  if (port < ControllerSpec::kFirstOscPort) return false;
  info("RemoteDispatch.setupInputsAndOutputs, OSC PORT NUM: %u\n", port);
  if (!domainOf(*this)->setupOscServer(port, this)) {
    // takenOscPort_ holds the port that failed last. If 9000 is taken, the exchange gives 0 the
    // first time and the user is told; the next time it gives 9000 and nothing is said.
    if (std::exchange(takenOscPort_, port) != port)  // once: every change of the MIDI devices leads here
      domainOf(*this)->userError("OSC port %u is in use by another program. The set-up \"%s\" can't receive.\n", port,
                                 getName() ? getName()->getCString() : "");
    return false;
  }
  openOscPort_ = port;
  // Forgets the failure, so that the user hears of it if the port is taken again later.
  takenOscPort_ = 0;
  return true;
}

void RemoteDispatch::setupInputsAndOutputs(const HashMap* inputs, const HashMap* outputs) {
  const ControllerIo io = spec_->io();
  if (const String* name = spec_->getMidiInputName(0)) input_ = findStored<MidiEndpoint>(*inputs, name->view());
  if (const String* name = spec_->getMidiInputName(1);
      name && io.mode != ControllerIo::kOneConnection && io.edit == ControllerIo::kMidi)
    editInput_ = findStored<MidiEndpoint>(*inputs, name->view());
  const String* output = spec_->getMidiOutputName(0);
  output_ = output ? outputs->get<MidiOutputEndpoint>(output->view()) : nullptr;  // its way out may have ended
  midiOutChannel_ = int(spec_->getMidiChannel(0));
  info("RemoteDispatch.setupInputsAndOutputs, this: %p in: %p out: %p\n", static_cast<void*>(this),
       static_cast<void*>(input_.get()), static_cast<void*>(output_.get()));
  const bool osc = runsOnOsc();
  // An open OSC port is enough by itself. Otherwise the MIDI input must be there, and the output
  // as well if the spec asks for one.
  setEnabled(osc || (input_ && (output_ || !io.output)));
  bound();
}

// Tells the managers on each call, also when the state hasn't changed. Since tell flushes first,
// controls that were queued before arrive ahead of kRmDisabled.
void RemoteDispatch::setEnabled(bool enabled) {
  debug("RemoteDispatch.setEnabled, this: %p flag: %d\n", static_cast<void*>(this), enabled);
  enabled_ = enabled;
  tell(kAllManagers, StandardMessage::newStandardMsg(mm(), enabled ? kRmEnabled : kRmDisabled, {}, {}));
}

// Two specs without an id don't match, not even if both lack one.
bool RemoteDispatch::controllerSpecMatches(const ControllerSpec& spec) const {
  return spec_->uuid && spec.uuid && spec_->uuid->equals(spec.uuid);
}

void RemoteDispatch::prepareForNewControllerSpec() {
  // Goes by the port that was really opened, not by the one in the spec, which may have failed to
  // open. The exchange below sets it to 0, so a second call does nothing.
  if (!openOscPort_) return;
  info("RemoteDispatch.prepareForNewControllerSpec, OLD OSC PORT NUM: %u\n", openOscPort_);
  domainOf(*this)->shutdownOscServer(std::exchange(openOscPort_, 0), this);
}

void RemoteDispatch::setControllerSpec(ControllerSpec* spec) {
  spec_ = spec;
  tell(kAllManagers, StandardMessage::newStandardMsg(mm(), kRmUpdateRunningCtlrSpec, {}, {}, nullptr, spec));
}

// Input ---------------------------------------------------------------------------------------------------------------

bool RemoteDispatch::wantsMidiEvent(const MidiEndpoint* endpoint, const MidiEvent& event) const {
  const bool any = !spec_->io().channel;
  const auto hears = [&](const MidiEndpoint* input, unsigned channel) {
    // Events count channels from 0 and the spec from 1, with 0 for any: channel 10 in the spec
    // matches an event with 9.
    return input && input == endpoint && (any || channel == 0 || event.getChannel() + 1 == channel);
  };
  return hears(input_, spec_->getMidiChannel(0)) || hears(editInput_, spec_->getMidiChannel(1));
}

void RemoteDispatch::handleEvent(Event* event) {
  auto* message = dynamic_cast<StandardMessage*>(event);
  const auto* number = message ? dynamic_cast<Integer*>(message->getValue()) : nullptr;
  switch (event->getEventType()) {
    case kOscEvent:
      if (auto* osc = dynamic_cast<OscEvent*>(event)) handleOscEvent(nullptr, osc);
      return;
    case kRtaRecordQueued:
      rtaState_ = kRtaWaiting;
      return;
    case kRtaRecordStarted:
      rtaState_ = kRtaRecording;
      return;
    case kRtaRecordEnded:
      rtaState_ = kRtaOff;
      return;
    case kRmMidiOutput:
      if (message) queueMidiEvents(dynamic_cast<ArrayList*>(message->getValue()));
      return;
    case kRmCurrGroupIndex:
      if (number) currGroupIndex_ = number->getIntValue();
      return;
    case kRmStackSelected:
      // The dispatch follows the selection itself and then falls through, so that the managers
      // hear of it too.
      if (number) uiSetCurrentGroupIndex(number->getIntValue());
      [[fallthrough]];
    case kRmStackActive:
      if (message) tell(kAllManagers, message);
      return;
    case kRmUiSetCurrManager:
      if (message) setCurrManagerByEid(message->getSourceEid());
      return;
    case kRmControlsTaken:
      // The test keeps the unsigned count from wrapping below 0: unRegisterRemoteManagerForDomain
      // resets it while confirmations from other managers may still be on their way.
      if (controlsOut_) --controlsOut_;
      return;
    case kRmNavigationReset:  // for those that show where the user is
    case kRmWantsMidi:        // for those with wheels and pedals
      return;
    default:
      warn("RemoteDispatch.handleEvent, unexpected event type: %u\n", event->getEventType());
      Entity::handleEvent(event);
  }
}

// From controls to managers -------------------------------------------------------------------------------------------

void RemoteDispatch::handleMidiEvent(const MidiEndpoint*, MidiEvent* event) {
  int key = 0;
  if (spec_->findMatchingEvent(*event, key)) controlMoved(key, *event);
}

void RemoteDispatch::handleOscEvent(const IpPortAddr*, OscEvent* event) {
  int key = 0;
  // The port is compared first, so that an event for another port isn't matched against this spec.
  if (cameHere(*event) && spec_->findMatchingEvent(*event, key)) controlMoved(key, *event);
}

bool RemoteDispatch::cameHere(const OscEvent& event) const { return event.getPortNum() == spec_->oscPortNum; }

// For OSC only a single number of 0 counts, so an event with other arguments is no release. For
// MIDI, a control change to 0 counts as well as a note-off, as with a button that sends 127 when
// pressed and 0 when let go.
bool RemoteDispatch::isRelease(const Event& event) {
  if (const auto* osc = dynamic_cast<const OscEvent*>(&event))
    return osc->getArgFormat() == OscEvent::kOneNumber && osc->getNumericArgument1() == 0;
  const auto* midi = dynamic_cast<const MidiEvent*>(&event);
  return midi && (midi->isNoteOffEquivalent() || (midi->getEventType() == kControlChange && midi->getCcValue() == 0));
}

// The queue has one target. Before an event for another target is added, all that waits is sent,
// so events keep their order across managers. Without multiple managers each index becomes 0, also
// kAllManagers.
void RemoteDispatch::queueControl(size_t manager, Event* control) {
  if (!multipleManagers_) manager = 0;
  if (manager != controlsFor_) flushControls();
  controlsFor_ = manager;
  controls_->add(control);
}

void RemoteDispatch::sendRemoteMidiMessage(size_t manager, const MidiEvent& event, unsigned eventType) {
  // The order of the words is a contract with the managers: PerfRemoteManager reads type, channel
  // and number as first, second and third word. A negative number is raised to 0, as the cast
  // would turn -1 into 4294967295.
  queueControl(manager, RemoteParamCommand::newSetParamCmd(mm(), eventType, getEntityId(), {}, event.getEventType(),
                                                           event.getChannel(), uint32_t(std::max(0, event.getCcNum())),
                                                           event.getData3()));
}

// Counts what waits in both lists, as OSC events stay in their own until render packs them.
bool RemoteDispatch::isFull() const {
  constexpr size_t kMostWaiting = 4096;
  return controls_->size() + oscEvents_->size() >= kMostWaiting;
}

void RemoteDispatch::queueOscEvent(OscEvent* event) {
  if (event->getAddress()) oscEvents_->add(event->clone());  // several set-ups may hear it
}

// An engine takes few events a pass, and a fader that is moved fast sends more than it would take one by one. While it
// is behind, they wait here: it can't fall back further.
void RemoteDispatch::render() {
  // Counted per manager: with two of them, sending pauses once 16 messages are unconfirmed.
  constexpr unsigned kMostOut = 8;
  idle();
  // Packed before the queue is looked at, so that OSC events can leave in the same pass.
  packOsc();
  if (!enabled_ || managers_.empty()) {
    // What was moved while nobody could hear it is dropped, or it would arrive late, all at once.
    controls_->clear();
  } else if (controlsOut_ < kMostOut * std::max<size_t>(1, managers_.size())) {
    sendControls();
  }
}

namespace {
// A packed message counts with all the events in it, a single one as 1 and other controls as 0.
size_t numOscEvents(Event* control) {
  if (control->getEventType() == kOscInput) return 1;
  if (control->getEventType() != kRmOscEvents) return 0;
  return as<ArrayList>(as<StandardMessage>(control)->getValue())->size();
}
}  // namespace

// A part at a time: an engine that was held still for long would need more than its pass for all of them. OSC events
// take it longest.
void RemoteDispatch::sendControls() {
  constexpr size_t kMostInEvent = 256, kMostOscInEvent = 64;
  if (controls_->isEmpty()) return;
  // Takes the whole list and leaves a new one. What doesn't fit goes back into that one below,
  // still in its order and ahead of anything queued later.
  const Ref<ArrayList> all = std::exchange(controls_, Ref<ArrayList>(ArrayList::newArray(mm(), 16)));
  size_t count = 0;
  // The limit is tested before each control, so the last one may pass it: with packed messages of
  // 10, six make 60 and a seventh still goes, which makes 70. At least one control is taken each
  // time, and flushControls relies on that to come to an end.
  for (size_t osc = 0; count < std::min(all->size(), kMostInEvent) && osc < kMostOscInEvent; ++count)
    osc += numOscEvents(all->get<Event>(count));
  ArrayList* part = ArrayList::newArray(mm(), count);
  part->addRange(all, 0, count);
  if (all->size() > count) controls_->addRange(all, count, all->size());
  // Counts a confirmation to wait for from each manager addressed. For an index that doesn't exist
  // the comparison adds 0, as nobody would confirm.
  controlsOut_ += controlsFor_ == kAllManagers ? unsigned(managers_.size()) : controlsFor_ < managers_.size();
  deliver(controlsFor_, StandardMessage::newStandardMsg(mm(), kRmControls, {}, {}, nullptr, part));
}

// Sends all parts at once, whatever controlsOut_ says. OSC events that aren't packed yet stay
// behind in oscEvents_.
void RemoteDispatch::flushControls() {
  while (!controls_->isEmpty()) sendControls();
}

void RemoteDispatch::deliver(size_t index, Message* message) {
  // Each manager gets its own clone, because source and target are written into the message
  // itself. Without multiple managers only the first is served.
  if (index == kAllManagers) {
    for (size_t i = 0; i < (multipleManagers_ ? managers_.size() : std::min<size_t>(managers_.size(), 1)); ++i)
      deliver(i, cloneOf(message));
    return;
  }
  if (index >= managers_.size()) return error("RemoteDispatch.sendMsgToRemoteManager, no eng mgr at: %zu\n", index);
  if (!getDomain()->getConnection(managers_[index].domain)) return;  // the engine has ended before us
  message->setSourceEid(getEntityId());
  message->setTargetEid(managers_[index]);
  getDomain()->sendMessage(message);
}

// What a manager must hear also while the device is away. It takes along what waits, so that it overtakes nothing.
void RemoteDispatch::tell(size_t manager, Message* message) {
  flushControls();
  deliver(manager, message);
}

void RemoteDispatch::packOsc() {
  constexpr size_t kEventsInMessage = 10;
  const size_t count = oscEvents_->size();
  if (count == 1)
    queueControl(kAllManagers, StandardMessage::newStandardMsg(mm(), kOscInput, {}, {}, nullptr, oscEvents_->get(0)));
  // 25 events become messages of 10, 10 and 5. A single event has gone out above as kOscInput,
  // without a list.
  for (size_t from = 0; count > 1 && from < count; from += kEventsInMessage) {
    ArrayList* part = ArrayList::newArray(mm(), kEventsInMessage);
    part->addRange(oscEvents_, from, std::min(from + kEventsInMessage, count));
    queueControl(kAllManagers, StandardMessage::newStandardMsg(mm(), kRmOscEvents, {}, {}, nullptr, part));
  }
  oscEvents_->clear();
}

// Output --------------------------------------------------------------------------------------------------------------

void RemoteDispatch::queueMidiEvent(const MidiEvent* event) {
  if (enabled_ && output_ && event) output_->addMidiEvents(event, 0);
}

void RemoteDispatch::queueMidiEvents(const ArrayList* events) {
  // The list may be null: handleEvent passes on the result of a cast.
  for (size_t i = 0; events && i < events->size(); ++i) queueMidiEvent(events->get<MidiEvent>(i));
}

void RemoteDispatch::sendMidiString(const String* text) {
  if (text) queueMidiEvent(MidiEvent::newMidiStringEvent(mm(), String::newFromCString(mm(), text->view())));
}
void RemoteDispatch::sendMidiOnString(int key) {
  // A key without MIDI meta data makes the cast give null, and nothing is sent.
  if (const auto* meta = dynamic_cast<MidiEventMeta*>(spec_->getEventMeta(key))) sendMidiString(meta->onString);
}
void RemoteDispatch::sendMidiOffString(int key) {
  if (const auto* meta = dynamic_cast<MidiEventMeta*>(spec_->getEventMeta(key))) sendMidiString(meta->offString);
}

void RemoteDispatch::queueMidiSysEx(std::span<const uint8_t> message) {
  if (output_) output_->addMidiMsg(0, message);
}

// Managers ------------------------------------------------------------------------------------------------------------

void RemoteDispatch::tellIndex(size_t index) {
  // Sent at registration and again whenever the index changes, so a manager must be ready to get
  // kRmRegistered more than once.
  tell(index,
       StandardMessage::newStandardMsg(mm(), kRmRegistered, {}, {}, nullptr, Integer::newInteger(mm(), int(index))));
}

void RemoteDispatch::registerRemoteManager(entityId manager) {
  if (managers_.empty()) resetController();
  // The manager must be in the list before it is told anything, as deliver finds it by index. It
  // then learns the present state, because setEnabled reached only those who were registered at
  // the time.
  managers_.push_back(manager);
  const size_t index = managers_.size() - 1;
  info("RemoteDispatch.registerRemoteManager: new mgr idx: %zu\n", index);
  tellIndex(index);
  tell(index, StandardMessage::newStandardMsg(mm(), enabled_ ? kRmEnabled : kRmDisabled, {}, {}));
  newRemoteManagerRegistered(index);
}

// The others move up. The focus stays with its manager.
void RemoteDispatch::unRegisterRemoteManagerForDomain(unsigned domainId) {
  flushControls();  // for a manager by its old index
  // The focus is kept as an id, since an index could point to another manager after the removal.
  const entityId focus = refForCurrManager();
  const auto before = managers_;
  std::erase_if(managers_, [domainId](entityId manager) { return manager.domain == domainId; });
  info("RemoteDispatch.UNregisterNewAuEngMgr, num left: %zu\n", managers_.size());
  // Only those that moved are told. If the first of three leaves, the other two get 0 and 1; if
  // the last leaves, nobody moves.
  for (size_t i = 0; i < managers_.size(); ++i)
    if (managers_[i] != before[i]) tellIndex(i);
  // If the manager in focus has left, -1 becomes 0 and the first one left takes over.
  currManagerIndex_ = size_t(std::max(0, indexOfRemoteManager(focus)));
  // Messages to the engine that ended will never be confirmed. Left in the count, they could block
  // render for good.
  controlsOut_ = 0;
  if (managers_.empty()) resetController();
  remoteManagerUnRegistered();
}

int RemoteDispatch::indexOfRemoteManager(entityId manager) const {
  const auto found = std::find(managers_.begin(), managers_.end(), manager);
  return found == managers_.end() ? -1 : int(found - managers_.begin());
}

// Gives an empty id when the index points past the list, as it does when there are no managers.
entityId RemoteDispatch::refForCurrManager() const {
  return currManagerIndex_ < managers_.size() ? managers_[currManagerIndex_] : entityId();
}

void RemoteDispatch::setCurrManagerByEid(entityId manager) {
  const int index = indexOfRemoteManager(manager);
  if (index < 0) return error("RemoteDispatch.setCurrManagerByEid NONE FOUND!\n");
  moveFocusTo(index);
  debug("RemoteDispatch.handleEvent: kRmUiSetCurrManager, new mgr idx: %d\n", index);
}

void RemoteDispatch::moveFocusTo(int index) {
  if (index < 0 || size_t(index) >= managers_.size() || size_t(index) == currManagerIndex_) return;
  // Both messages go through the queue, so they come after the controls already queued for the old
  // manager. The change of target makes the old one's part leave before kRmFocusTaken is queued.
  queueControl(currManagerIndex_, StandardMessage::newStandardMsg(mm(), kRmFocusLost, {}, {}));
  currManagerIndex_ = size_t(index);
  queueControl(currManagerIndex_, StandardMessage::newStandardMsg(mm(), kRmFocusTaken, {}, {}));
}

void RemoteDispatch::sendMessageToRemoteManager(size_t index, unsigned eventType, Object* arg, Object* value) {
  sendMessageToRemoteManager(index, StandardMessage::newStandardMsg(mm(), eventType, {}, {}, arg, value));
}

void RemoteDispatch::forwardMidiToRemoteManager(size_t index, MidiEvent* event) {
  // The manager gets a copy, so the caller's event stays out of the message.
  sendMessageToRemoteManager(index, kRmWrappedMidi, nullptr, event->clone());
}

}  // namespace quarlo_model

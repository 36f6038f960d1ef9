/*
 * Holds the running dispatches and passes on to them what arrives: MIDI, OSC, common events,
 * sign-ins of managers and the call once a pass. readControllerSpecs() has to come first, since it
 * stores the endpoint maps in which later bindings look up their names. A set-up that is new goes
 * through add(), while an edited one is swapped into the dispatch that already runs it. Opened
 * outputs lie in ways_, shared by address, and the endpoints given to the dispatches hold bare
 * pointers to them.
 */
#include "model/remote/remote_dispatches.h"

#include <algorithm>

#include "model/media/files/kalei_file_utils.h"
#include "model/rack/device/former_names.h"
#include "model/remote/remote_dispatch.h"
#include "model/runtime/kalei_domain.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_base::EntityRef;

RemoteDispatches::RemoteDispatches(KaleiDomain& dispatcher, platform::MidiSystem& midi)
    : dispatcher_(dispatcher), midi_(midi) {}
// Here RemoteDispatch is a complete type; the header only declares it. Members go in reverse order
// of declaration, so dispatches_ lets go before ways_ closes the outputs.
RemoteDispatches::~RemoteDispatches() = default;

// With ways of their own: the engine sends to the same devices on another thread.
const HashMap* RemoteDispatches::outputsOf(const ControllerSpec& spec) {
  HashMap* own = HashMap::newHashMap(dispatcher_.mm());
  // The names end at the first null. One whose device is not there now is left out, and the others
  // still get their endpoints.
  for (size_t i = 0; String* name = spec.getMidiOutputName(i); ++i) {
    const auto* device = findStored<MidiOutputEndpoint>(*outputs_, name->view());
    if (!device) continue;
    // Two set-ups that name the same device share one opened output: the first opens it, the
    // second finds it under the address. Each gets an endpoint of its own.
    auto& way = ways_[device->address];
    if (!way) way = midi_.openOutput(device->address);
    MidiOutputEndpoint* endpoint = MidiOutputEndpoint::newEndpoint(dispatcher_.mm(), way.get());
    endpoint->portName = name;
    own->put(name, endpoint);
  }
  return own;
}

void RemoteDispatches::add(ControllerSpec* spec) {
  spec->setupForRemoteControl();
  if (RemoteDispatch* dispatch = spec->createRemoteDispatch(plugins_, inputs_, outputsOf(*spec)))
    dispatches_.push_back(dispatch);
}

void RemoteDispatches::readControllerSpecs(bool plugins, const HashMap* inputs, const HashMap* outputs) {
  // Later calls end here with their maps unread; changes of devices come through
  // midiDevicesChanged().
  if (std::exchange(isSetUp_, true)) return;
  plugins_ = plugins;
  inputs_ = const_cast<HashMap*>(inputs);
  outputs_ = const_cast<HashMap*>(outputs);
  ArrayList* specs = ArrayList::newArray(dispatcher_.mm(), 16);
  KaleiFileUtils::readAllControllerSpecs(dispatcher_.mm(), specs);
  for (ControllerSpec* spec : specs->as<ControllerSpec>()) add(spec);
}

void RemoteDispatches::midiDevicesChanged(const HashMap* inputs, const HashMap* outputs) {
  inputs_ = const_cast<HashMap*>(inputs);
  outputs_ = const_cast<HashMap*>(outputs);
  // The old outputs stay in `former` until the loop is through, as endpoints that the dispatches
  // still hold point to them.
  const auto former = std::exchange(ways_, {});  // one to a device that was away leads nowhere, also when it is back
  for (const auto& dispatch : dispatches_) {
    dispatch->setupInputsAndOutputs(inputs, outputsOf(*dispatch->getControllerSpec()));
    dispatch->refreshController();
  }
}

RemoteDispatch* RemoteDispatches::setControllerForLinkage(RemoteDispatch* dispatch) {
  if (!dispatch) return nullptr;
  // If A asks and then B, A is stored and std::exchange returns the null that was there before; B
  // gets A, which stays.
  return controllerForLinkage_ ? controllerForLinkage_ : std::exchange(controllerForLinkage_, dispatch);
}

void RemoteDispatches::shutdown() {
  controllerForLinkage_ = nullptr;
  // The list is empty before the first shutdown() runs, and the Refs taken out of it keep the
  // dispatches alive through the loop.
  for (const auto& dispatch : std::exchange(dispatches_, {})) dispatch->shutdown();
  inputs_ = outputs_ = nullptr;
}

// Input ---------------------------------------------------------------------------------------------------------------

void RemoteDispatches::handleMidiEvent(const MidiEndpoint& source, MidiEvent* event) {
  for (const auto& dispatch : dispatches_)
    if (dispatch->wantsMidiEvent(&source, *event)) dispatch->handleMidiEvent(&source, event);
}

void RemoteDispatches::handleOscEvent(const IpPortAddr* sender, OscEvent* event) {
  for (const auto& dispatch : dispatches_)
    if (!dispatch->isFull()) dispatch->handleOscEvent(sender, event);
}

void RemoteDispatches::handleEvent(Event* event) {
  for (const auto& dispatch : dispatches_) dispatch->handleEvent(event);
}

void RemoteDispatches::render() {
  for (const auto& dispatch : dispatches_) dispatch->render();
}

// Managers and set-ups ------------------------------------------------------------------------------------------------

RemoteDispatch* RemoteDispatches::getControllerBySpecName(const String* name) const {
  for (const auto& dispatch : dispatches_)
    if (name && dispatch->getName() && dispatch->getName()->equals(name)) return dispatch;
  return nullptr;
}

void RemoteDispatches::signinRemoteManager(const StandardMessage& message) {
  const auto* name = dynamic_cast<String*>(message.getArg());
  const auto* manager = dynamic_cast<EntityRef*>(message.getValue());
  RemoteDispatch* dispatch = getControllerBySpecName(name);
  if (dispatch && manager) return dispatch->registerRemoteManager(manager->getEntityId());
  dispatcher_.error("Dispatcher.signinRemoteManager, no RemoteDisp for spec: %s\n", name ? name->getCString() : "");
}

void RemoteDispatches::engineWasDeleted(unsigned domainId) {
  for (const auto& dispatch : dispatches_) dispatch->unRegisterRemoteManagerForDomain(domainId);
}

bool RemoteDispatches::remove(const String* name) {
  // A Ref, because the one in the list may be the last: the dispatch must live until its
  // shutdown() has run.
  const Ref<RemoteDispatch> dispatch = getControllerBySpecName(name);
  if (!dispatch) {
    dispatcher_.error("KaleiDomain.deleteRemoteController: %s, NOT FOUND!\n", name ? name->getCString() : "");
    return false;
  }
  // A bare pointer, which would outlive the dispatch. The next one to ask for linkage becomes the
  // first.
  if (controllerForLinkage_ == dispatch.get()) controllerForLinkage_ = nullptr;
  std::erase(dispatches_, dispatch);
  dispatch->shutdown();
  return true;
}

void RemoteDispatches::update(ControllerSpec* spec, bool& isNew) {
  const auto running = std::find_if(dispatches_.begin(), dispatches_.end(), [spec](const RemoteDispatch* dispatch) {
    return dispatch->controllerSpecMatches(*spec);
  });
  isNew = running == dispatches_.end();
  if (isNew) return add(spec);
  (*running)->prepareForNewControllerSpec();
  // The running dispatch has just given up what hangs on the old set-up, while it still had it.
  // The new one must be set up before it is handed over, the ports are then looked up by its
  // names, and the refresh comes last so that it goes to the new ports.
  spec->setupForRemoteControl();
  (*running)->setControllerSpec(spec);
  (*running)->setupInputsAndOutputs(inputs_, outputsOf(*spec));
  (*running)->refreshController();
}

}  // namespace quarlo_model

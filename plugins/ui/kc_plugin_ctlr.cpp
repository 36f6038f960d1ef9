/*
 * Runs one open editor between the host's window, the rack's views and the plug-in's engine and
 * dispatcher. bootstrap() builds the rack, asks for port lists and the stack, then starts the
 * ticks; the answers come in through handleMessage() and propertyChanged(), which fill menus or
 * have a first stack made. Wishes for a new size leave through askFor(), while animate() watches
 * the host's window for changes made there. Closing takes two calls in order: leaveHost() cuts the
 * ties to the host, then shutdown() takes the views and controllers apart.
 */
#include "plugins/ui/kc_plugin_ctlr.h"

#include "model/media/files/file_header.h"
#include "model/modules/sequencers/mono_note.h"
#include "model/rack/device/audio_device_info.h"
#include "model/rack/device/midi_endpoint.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/document_ids.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/remote_events.h"
#include "model/runtime/events/standard.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/remote/kc_remote_ctlr.h"
#include "oc_ctl/remote/kc_remote_setup_ctlr.h"
#include "platform/system.h"
#include "platform/ui/app.h"
#include "plugins/core/plugin_ids.h"
#include "plugins/ui/kc_plugin_rack_ctlr.h"
#include "views/palette.h"

using namespace quarlo_event;
using namespace quarlo_model;
using quarlo_plugin::kPluginHasModel;

KCPluginCtlr::KCPluginCtlr(quarlo_plugin::PluginInstance& instance, ui::Ref<ui::Window> topView)
    : KCMainCtlr(instance.getUiDomain(), instance.getSettings()), instance_(instance), window_(std::move(topView)) {}

KCPluginCtlr::~KCPluginCtlr() = default;

bool KCPluginCtlr::hostNameHas(std::string_view word) {
  // The match is case-sensitive and may lie anywhere in the program's name.
  return platform::hostProgramName().find(word) != std::string::npos;
}

const ModuleMeta* KCKaleidorumPluginCtlr::createPrimaryModuleMeta() {
  return lookupModuleMetaByRef(quarlo_module::MonoNote::kClass.refString);
}

// Beginning and end ---------------------------------------------------------------------------------------------------

void KCPluginCtlr::bootstrap(const std::vector<quarlo_plugin::UserMessage>& untold) {
  for (const auto& [level, text] : untold) addUserMessage(level, text);
  createRackCtlr();
  // The dispatcher's answer comes back as the same event, and handleMessage() compares the
  // versions.
  sendEvent(kProductVersion, nullptr, Integer::newInteger(mm(), FileHeader::kProductVersion), dispatcherEid());
  for (const unsigned id : {kModuleTree, kMidiInputs, kAudioOutputs}) getProperty(id, dispatcherEid());
  getProperty(kMidiOutputs, engineEid());
  tellInDomainsName(kKalAuGetModel, engineEid());
  tellInDomainsName(kUiOpened, engineEid());
  finishPass();
  startTicking();
  window_->show();
}

void KCPluginCtlr::createRackCtlr() {
  rackCtlr_ = ui::make<KCPluginRackCtlr>(*this);
  rackCtlr_->setVersionString(quarlo_plugin::kPluginVersion);
  rackCtlr_->setHideResizingButtons(hostIsReaper());
  window_->setBackgroundColor(paletteColor("k4NavBg"));
  const auto top = ui::make<ui::View>();
  window_->setContentView(top);
  top->setNextResponder(shared_from_this());
  // Keys that no view takes climb from the top view to this controller, and from here to the
  // window.
  setNextResponder(window_);
  ui::App::passKeysTo(weak_from_this());
  const auto rack = rackCtlr_->boxView();
  // With a band of 26 in a window 581 tall, the rack starts at 26 and is 555 tall.
  rack->setFrame({0, bandBelow(), window_->size().w, window_->size().h - bandBelow()});
  rack->setResizeMask(ui::FlexWidth | ui::FlexHeight);
  top->addSubview(rack);
  rackCtlr_->layOut();
  window_->didResize = [this] {
    rackCtlr_->updateForResizedWindow(window_->size());
    // Called without a check, so the owner must set sizeChanged before the window can be resized.
    sizeChanged(window_->size());
  };
  window_->didBecomeKey = [this] { windowDidBecomeKey(); };
}

void KCPluginCtlr::leaveHost() {
  stopTicking();
  // From here on askFor() does nothing, even if a dialog that still runs asks for a size.
  askHostForSize = nullptr;
  window_->didResize = window_->didBecomeKey = nullptr;
  window_->surface()->leaveHost();
}

// Nothing that the hand holds sounds on, and what was typed counts.
void KCPluginCtlr::shutdown() {
  ui::Window::releaseMouse();
  // This and the next two steps may still call into the rack controller, so they come before it is
  // dropped.
  window_->makeFirstResponder(nullptr);
  keysWereLost();
  hideAnyOpenDialogs();
  window_->setContentView(nullptr);
  // It goes before the rack controller, which its lookups reach through this object.
  remoteCtlr_ = nullptr;
  rackCtlr_ = nullptr;
  tellInDomainsName(kRemoveNotificationsForEntity, dispatcherEid());  // the instance tells the engine
}

// Other domains know the windows only as a whole.
void KCPluginCtlr::tellInDomainsName(unsigned eventType, entityId whom) {
  uiDomain().sendMessage(StandardMessage::newStandardMsg(mm(), eventType, uiDomainEid(), whom));
}

// From the engine and the dispatcher ----------------------------------------------------------------------------------

void KCPluginCtlr::handleMessage(Message& message) {
  switch (message.getEventType()) {
    case kProductVersion:
      // A mismatch is only logged; the editor goes on.
      if (const int theirs = intOf(as<StandardMessage>(message).getValue()); theirs != int(FileHeader::kProductVersion))
        error("KCPluginCtlr, dispatcher version mismatch: %d vs: %u\n", theirs, FileHeader::kProductVersion);
      return;
    case kKalAuGetModel:  // it comes back when there is no stack
      // The flag is looked at again here, because a stack may have arrived since the question was
      // sent.
      if (!(instance_.getFlags() & kPluginHasModel)) createNewStack();
      return;
    case kModelUpdateDone:
      // The flag lives in the instance and so outlasts this controller: the next opening finds it
      // set and makes no second stack.
      if (message.getSourceEid() == engineEid()) instance_.setFlags(instance_.getFlags() | kPluginHasModel);
      return;
    case kGroupAdded:
    case kStackUiState:  // without a project nobody can subscribe to these
      return rackCtlr_->handleEvent(&message);
  }
}

void KCPluginCtlr::createNewStack() {
  sendCommand(ModelEditCommand::newCreateKalAuStackCmd(mm(), uiDomainEid(), dispatcherEid(), engineEid()));
}

void KCPluginCtlr::propertyChanged(PropertyChangedMessage& change) {
  if (change.propertyId == kMidiEnvironment) return;  // a project's ports are not ours
  // Null when the value is missing or no list; such a change goes on to the base class.
  const auto* list = dynamic_cast<const ArrayList*>(change.value.get());
  if (list && (change.propertyId == kMidiInputs || change.propertyId == kMidiOutputs))
    return midiDevicesChanged(*list, change.propertyId == kMidiOutputs);
  if (list && change.propertyId == kAudioOutputs) return buildAudioOutputMenu(*list);
  KCMainCtlr::propertyChanged(change);
}

void KCPluginCtlr::protoTreesChanged() { rackCtlr_->setProtoTreeList(protoTreeList()); }

// Our own source gets the stack's MIDI anyway.
void KCPluginCtlr::midiDevicesChanged(const ArrayList& endpoints, bool outputs) {
  KVMenu& menu = outputs ? *midiOutputMenu() : *midiInputMenu();
  menu.removeAllItems();
  // For outputs -1 means no device, as 0 is a valid place in the list.
  menu.addItemWithTitle("None", outputs ? -1 : 0);
  for (size_t i = 0; i < endpoints.size(); ++i)
    if (const auto* device = dynamic_cast<const MidiEndpoint*>(endpoints.get(i));
        device && !(outputs && device->isVirtual))
      menu.addItemWithTitle(textOf(device->deviceName), int(i));
  // Sent when the menu is complete, so that whoever shows it can read it anew.
  uiDomain().notifyPropertyChanged(uiDomainEid(), kPortMenusChanged, nullptr,
                                   Integer::newInteger(mm(), portMenuKey(quarlo_primitive::kMidiPort, !outputs)));
}

void KCPluginCtlr::buildAudioOutputMenu(const ArrayList& devices) {
  audioOutputMenu_->removeAllItems();
  audioOutputMenu_->addItemWithTitle("Default", -1);
  // Tagged by device id, not by place as the MIDI ports are.
  for (const auto& item : devices)
    if (const auto* device = dynamic_cast<const AudioDeviceInfo*>(item.get()))
      audioOutputMenu_->addItemWithTitle(textOf(device->getDeviceName()), int(device->getDeviceId()));
}

// The host's window ---------------------------------------------------------------------------------------------------

void KCPluginCtlr::animate(int blinkPhase) {
  followHostWindow();
  rackCtlr_->animate(blinkPhase);
}

// Hosts say nothing when they hide it, or when the user pulls at its corner.
void KCPluginCtlr::followHostWindow() {
  const std::optional<ui::Size> seen = window_->surface()->hostSize();
  // hostSize_ keeps the last size seen, so a window that comes back with another size counts as
  // changed.
  if (!seen) return hideAnyOpenDialogs();
  const std::optional<ui::Size> before = std::exchange(hostSize_, seen);
  // The first size seen is only remembered. Later, a window 1000 wide stays so when the host's is
  // 1008, within the rim of 12, but follows it to 1100 if the screen is that wide.
  if (before && before != seen) window_->setSize(sizes().following(window_->size(), *seen));
}

void KCPluginCtlr::hideAnyOpenDialogs() {
  rackCtlr_->hideAnyOpenDialogs();
  // Tested directly, since remoteCtlr() would make one just to hide it.
  if (remoteCtlr_) remoteCtlr_->hideHUD();
  if (KCRemoteSetupCtlr* setup = remoteSetupCtlr(); setup && setup->visible()) setup->stop();  // now others may open it
}

// Hardware controllers go to the instance that the user turns to.
void KCPluginCtlr::windowDidBecomeKey() {
  if (const KCGroupCtlr* stack = rackCtlr_->currGroupCtlr())
    sendEvent(kRmStackActive, nullptr, Integer::newInteger(mm(), stack->groupId()), dispatcherEid());
}

EditorSizes KCPluginCtlr::sizes() const { return {ui::App::screenSize(), {50, 50}}; }

// On a screen 1440 wide with a margin of 50, a step up from 1300 gives 1390 instead of 1450, and
// one down from 989 stays at 989.
void KCPluginCtlr::resizeBySteps(int wider, int taller) { askFor(sizes().stepped(window_->size(), wider, taller)); }

void KCPluginCtlr::resizeToWidth(double width, double height) {
  // A size beyond the screen is ignored, not cut down; one below the least is raised to 989 by
  // 581.
  if (sizes().fits({width, height})) askFor(sizes().limited({width, height}));
}

void KCPluginCtlr::askFor(ui::Size size) {
  // The copy keeps the function alive should the member be cleared during the call. A size that
  // the window already has is not asked for.
  if (const auto ask = askHostForSize; ask && size != window_->size()) ask(size);
}

// The user ------------------------------------------------------------------------------------------------------------

void KCPluginCtlr::keyDown(const ui::Event& event) {
  // Space goes to the host before the rack can take it. A held bar is passed on once, and its
  // repeats are swallowed.
  if (event.keys.find(U' ') != std::u32string::npos) return event.repeat ? void() : window_->surface()->passKeyToHost();
  // Tested before playKey(), so that undo does not also count as a played key.
  if (event.has(ui::Control) && (event.keys == U"z" || event.keys == U"Z"))
    return event.has(ui::Shift) ? rackCtlr_->redo() : rackCtlr_->undo();
  if (!rackCtlr_->playKey(event, true)) KCMainCtlr::keyDown(event);
}

void KCPluginCtlr::keysWereLost() {
  // There is no rack controller before createRackCtlr() or after shutdown().
  if (rackCtlr_) rackCtlr_->keysWereLost();
}

void KCPluginCtlr::keyUp(const ui::Event& event) {
  // The rack is offered each release, also of keys whose press it never got, such as space.
  if (!rackCtlr_->playKey(event, false)) KCMainCtlr::keyUp(event);
}

KCRemoteCtlr& KCPluginCtlr::remoteCtlr() {
  if (remoteCtlr_) return *remoteCtlr_;
  // The lookups ask the rack controller at each call and keep no pointers of their own to groups
  // or modules.
  const KCRemoteCtlr::Rack rack{[this](int id) { return rackCtlr_->groupCtlrForGroup(id); },
                                [this](int id) { return rackCtlr_->getModuleCtlrForModId(id).get(); }};
  return *(remoteCtlr_ = ui::make<KCRemoteCtlr>(*this, rack));
}

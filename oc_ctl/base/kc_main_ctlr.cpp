/*
 * Runs the user interface's passes and holds what the other controllers share: port menus, dialogs
 * and the stack library. A timer tick lets the domain deliver its events, moves the blinking on,
 * ends the pass and then shows collected messages. Events reach handleEvent, which sorts them into
 * dialog requests, log lines, property changes and other messages, and then tells the domain's
 * observers. Ports are asked for with getProperty, and the lists that come back through
 * propertyChanged rebuild the menus. init has to run before anything is sent, since it gives this
 * controller its address.
 */
#include "oc_ctl/base/kc_main_ctlr.h"

#include "model/engine/app_engine.h"
#include "model/rack/module/module_meta.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/remote_events.h"
#include "model/runtime/events/standard.h"
#include "oc_ctl/dialogs/kc_export_module_ctlr.h"
#include "oc_ctl/dialogs/kc_nameit_controller.h"
#include "oc_ctl/dialogs/kc_speak_detail_ctlr.h"
#include "oc_ctl/dialogs/modal_dialogs.h"
#include "oc_ctl/dialogs/sampler_dialogs.h"
#include "oc_ctl/rack/stack_library.h"
#include "oc_ctl/remote/kc_remote_setup_ctlr.h"
#include "platform/ui/app.h"
#include "platform/ui/timer.h"

using quarlo_base::Event;
using quarlo_base::PointerRef;
using quarlo_event::kActiveOscPorts;
using quarlo_event::StandardMessage;

KCMainCtlr::KCMainCtlr(quarlo_base::Domain& ui, platform::Settings settings)
    : KCController(nullptr), ui_(ui), settings_(std::move(settings)) {
  // The base found no parent to copy this from. It has to be set before children are made, because
  // they copy it in their constructors.
  mainCtlr_ = this;
}

// The timer and these callbacks hold a bare this, so they are cleared before the members go. A
// tick or key event after that would otherwise call into a destroyed object.
KCMainCtlr::~KCMainCtlr() {
  timer_ = nullptr;
  ui::App::afterInput({});
  ui::App::whenKeysAreLost({});
  ui_.registerEventHandlerProc({});
}

// Kept apart from the constructor because setPointerRef needs a controller that already has a
// shared owner.
void KCMainCtlr::init() {
  ViewLog::setLogLevelFromPrefs(int(settings_.number("LogLevel").value_or(1)));
  setupController(*this);
  // This catches what comes to the domain itself, while setupController has attached the handler
  // of the controller's own address. Both lead to handleEvent.
  ui_.registerEventHandlerProc([this](Event* event) { handleEvent(event); });
  // Input ends its pass at once, without waiting for the next tick.
  ui::App::afterInput([this] { finishPass(); });
  ui::App::whenKeysAreLost([this] { keysWereLost(); });
}

// The ref is initialised before setPointerRef attaches the handler to it. A controller that has an
// address already gets a new one in its place.
void KCMainCtlr::setupController(KCController& controller, int scope) {
  PointerRef* ref = PointerRef::make(ui_.getMemoryManager());
  ref->init(scope, quarlo_primitive::kPointerEntity);
  controller.setPointerRef(ref);
}

// Passes --------------------------------------------------------------------------------------------------------------

void KCMainCtlr::startTicking() {
  // Assigning destroys an earlier timer, so a second call doesn't make the ticks come twice as
  // often.
  timer_ = std::make_unique<ui::Timer>(kTickSeconds, true, [this] { handleDomainEvents(); });
}

void KCMainCtlr::stopTicking() { timer_ = nullptr; }

void KCMainCtlr::handleDomainEvents() {
  constexpr int kTicksPerBlink = 13;
  ui_.handleAllEvents();
  // Twelve ticks pass -1 and the thirteenth passes the flipped phase, so a full blink, on and off,
  // takes 26 ticks.
  if (++blinkCounter_ == kTicksPerBlink) {
    blinkCounter_ = 0;
    blinkPhase_ = !blinkPhase_;
    animate(blinkPhase_);
  } else {
    animate(-1);
  }
  // The pass ends before messages are shown, because a modal dialog handles events of its own, and
  // these end passes too.
  finishPass();
  showUserMessages();
}

void KCMainCtlr::finishPass() { ui_.finishPass(); }

void KCMainCtlr::handleEvent(Event* event) {
  if (!event->isMessage()) return debug("KCMainCtlr, event: %u\n", event->getEventType());
  auto& message = as<quarlo_base::Message>(*event);
  const unsigned type = message.getEventType();
  if (type == quarlo_model::kCtlrSetupShowDialog) {
    if (!remoteSetupCtlr_) remoteSetupCtlr_ = ui::make<KCRemoteSetupCtlr>(*this);
    // The dispatcher is told before the dialog runs. This branch returns early, so the observers
    // are not notified of the request.
    sendEvent(quarlo_model::kCtlrSetupDialogDidShow, nullptr, nullptr, dispatcherEid());
    return remoteSetupCtlr_->run();
  }
  // The distance from kLogLine is the level: a type of kLogLine + 3 is a line of level 3. kLogLine
  // itself is not in the range and goes on to the branches below.
  if (type > quarlo_event::kLogLine && type <= quarlo_event::kLogLine + unsigned(quarlo_base::kLogPanic)) {
    if (const auto* line = dynamic_cast<StandardMessage*>(event))
      addUserMessage(type - quarlo_event::kLogLine, textOf(line->getValue()));
  } else if (auto* change = dynamic_cast<quarlo_event::PropertyChangedMessage*>(event)) {
    propertyChanged(*change);
  } else {
    handleMessage(message);
  }
  // Comes after the handling above, so that observers who look at a menu or tree find it already
  // changed.
  ui_.notify(&message);
}

// MIDI devices come and go; the dispatcher tells of it.
void KCMainCtlr::askForPorts() {
  // Inputs and outputs are answered separately, each as a property change with its own id.
  getProperty(quarlo_model::kPatchbayInputPorts, engineEid());
  getProperty(quarlo_model::kPatchbayOutputPorts, engineEid());
}

void KCMainCtlr::editControllerSetup() {
  // This only asks. The dialog opens when kCtlrSetupShowDialog arrives in handleEvent.
  sendEvent(quarlo_model::kCtlrSetupRequestDialog, nullptr, nullptr, dispatcherEid());
}

void KCMainCtlr::updateOscPortsMenu() { getProperty(kActiveOscPorts, dispatcherEid()); }

void KCMainCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  using namespace quarlo_event;
  // Stands before the test for a list, since this change is only a signal and its value is not
  // read.
  if (change.propertyId == kMidiEnvironment) return askForPorts();
  auto* list = dynamic_cast<quarlo_base::ArrayList*>(change.value.get());
  // A missing value or one of another type is ignored here, though handleEvent still passes the
  // change on to the observers.
  if (!list) return;
  switch (change.propertyId) {
    case kActiveOscPorts:
      return oscPortsChanged(*list);
    case kPatchbayInputPorts:
      return portsChanged(quarlo_primitive::kInputPort, *list);
    case kPatchbayOutputPorts:
      return portsChanged(quarlo_primitive::kOutputPort, *list);
    case kModuleTree:
      return setTopLevelProtoTree(*list);
    case kAuSynthTrees:
      return addProtoTrees(*list, proto_tree::kSynthGroup);
    case kAuEffectTrees:
      return addProtoTrees(*list, proto_tree::kEffectGroup);
    case kAuSynthChunk:
      return addProtoTreeChunk(*list, proto_tree::kSynthGroup);
    case kAuEffectChunk:
      return addProtoTreeChunk(*list, proto_tree::kEffectGroup);
  }
}

void KCMainCtlr::oscPortsChanged(const quarlo_base::ArrayList& ports) {
  // The menu is rebuilt from nothing, so ports that have gone disappear. The port number serves as
  // title and as the item's number: 9000 gives "9000" and 9000. The notice follows the rebuild and
  // carries the new count of items.
  oscPortsMenu_->removeAllItems();
  for (const auto& port : ports) oscPortsMenu_->addItemWithTitle(std::to_string(intOf(port)), intOf(port));
  ui_.notifyPropertyChanged(uiDomainEid(), kOscPortsMenuChanged, nullptr,
                            quarlo_base::Integer::newInteger(mm(), oscPortsMenu_->numItems()));
}

void KCMainCtlr::portsChanged(PortMenus::PortMode mode, const quarlo_base::ArrayList& ports) {
  using namespace quarlo_primitive;
  portMenus_.setPorts(mode, ports);
  // One change of ports sends four notices, one for each type. The key in the value joins type and
  // direction, so a view can tell whether its own menu is meant.
  for (const int type : {kCvPort, kMidiPort, kAudioPort, kClockPort})
    ui_.notifyPropertyChanged(uiDomainEid(), kPortMenusChanged, nullptr,
                              quarlo_base::Integer::newInteger(mm(), portMenuKey(type, mode == kOutputPort)));
}

const ui::Ref<KVMenu>& KCMainCtlr::externalMidiInputMenu() {
  // The direction is turned round on purpose: what comes in from an external device is an output
  // as the patchbay sees it. The method below mirrors this.
  return portMenus_.menuFor(quarlo_primitive::kMidiPort, quarlo_primitive::kOutputPort, false);
}

const ui::Ref<KVMenu>& KCMainCtlr::externalMidiOutputMenu() {
  return portMenus_.menuFor(quarlo_primitive::kMidiPort, quarlo_primitive::kInputPort, false);
}

// What the others know ------------------------------------------------------------------------------------------------

const quarlo_model::ModuleMeta* KCMainCtlr::getModuleMeta(const std::string& refString) const {
  const quarlo_model::ModuleMeta* meta = quarlo_model::lookupModuleMetaByRef(refString);
  // Without a match the part after the last colon is dropped and the rest tried: "a:b:c" is looked
  // up again as "a:b". With no colon rfind gives npos, so the same text is tried twice. The result
  // can still be null.
  return meta ? meta : quarlo_model::lookupModuleMetaByRef(refString.substr(0, refString.rfind(':')));  // own buses
}

// Dialogs -------------------------------------------------------------------------------------------------------------

void KCMainCtlr::showUserMessages() {
  // While a dialog is open the lines stay where they are, and a later tick shows them.
  if (userMessages_.empty() || ui::App::modal()) return;
  unsigned level = 0;
  std::string text;
  // The list is emptied before the dialog runs, so lines that arrive meanwhile are kept for the
  // next one and none is shown twice.
  for (const auto& [itsLevel, line] : std::exchange(userMessages_, {})) {
    level = std::max(level, itsLevel);
    text += line + "\n";
  }
  static constexpr const char* kTitles[] = {"Debug Message", "Info Message", "Warning Message", "Error Message",
                                            "Warning",       "Error",        "Panic!"};
  using quarlo_base::kLogDebug, quarlo_base::kLogPanic;
  // The highest level picks the title, so a warning and an error together appear under the error's
  // title. The titles are indexed from kLogDebug and must keep the order of the levels; a level
  // outside the range gives an empty title.
  showInfoMessage(
      text, level >= kLogDebug && level <= kLogPanic ? std::string("Kaleidorum ") + kTitles[level - kLogDebug] : "");
}

// The dialog is shared with showConfirmMessage, so the title and buttons are set anew each time;
// those of the last use would remain otherwise. The answer is not passed on.
void KCMainCtlr::showInfoMessage(const std::string& message, const std::string& title) {
  if (!messageCtlr_) messageCtlr_ = std::make_unique<KCMessageCtlr>();
  messageCtlr_->setTitle(title);
  messageCtlr_->setOkButtonTitle("Ok");
  messageCtlr_->hideCancelButton();
  messageCtlr_->runModalWithMessage(message);
}

Confirmation KCMainCtlr::showConfirmMessage(const std::string& message, const std::string& title,
                                            const std::string& okLabel, const std::string& cancelLabel) {
  if (!messageCtlr_) messageCtlr_ = std::make_unique<KCMessageCtlr>();
  messageCtlr_->setTitle(title);
  messageCtlr_->setOkButtonTitle(okLabel);
  messageCtlr_->setCancelButtonTitle(cancelLabel);
  // The answer can also be Closed, so a caller that tests only for Cancel would take a closed
  // window for consent.
  return messageCtlr_->runModalWithMessage(message);
}

void KCMainCtlr::runProgressDialog(const std::string& messageA, const std::string& messageB, const std::string& title) {
  if (!progressCtlr_) progressCtlr_ = std::make_unique<KCProgressCtlr>();
  progressCtlr_->show(messageA, messageB, title);
}

void KCMainCtlr::cancelModalAndHide() {
  // If no progress was ever shown there is no dialog, and the call does nothing.
  if (progressCtlr_) progressCtlr_->cancelModalAndHide();
}

// Ends the climb that KCController::confirmController starts. The dialog is made on first use and
// stays owned here, so callers must not delete it.
KCConfirmationCtlr* KCMainCtlr::confirmController() {
  if (!confirmationCtlr_) confirmationCtlr_ = std::make_unique<KCConfirmationCtlr>();
  return confirmationCtlr_.get();
}

KCNameitController& KCMainCtlr::nameitCtlr() {
  if (!nameitCtlr_) nameitCtlr_ = std::make_unique<KCNameitController>();
  return *nameitCtlr_;
}

StackLibrary& KCMainCtlr::stackLibrary() {
  // Built with mm(), which is null until init has set the address, so the first call must come
  // after that.
  if (!stackLibrary_) stackLibrary_ = std::make_unique<StackLibrary>(mm());
  return *stackLibrary_;
}

KCExportModuleCtlr& KCMainCtlr::exportModuleCtlr() {
  if (!exportModuleCtlr_) exportModuleCtlr_ = std::make_unique<KCExportModuleCtlr>();
  return *exportModuleCtlr_;
}

KCSpeakDetailCtlr& KCMainCtlr::speakCtlr() {
  if (!speakCtlr_) speakCtlr_ = std::make_unique<KCSpeakDetailCtlr>();
  return *speakCtlr_;
}

KCNewAudioBufferCtlr& KCMainCtlr::newAudioBufferCtlr() {
  if (!newAudioBufferCtlr_) newAudioBufferCtlr_ = std::make_unique<KCNewAudioBufferCtlr>();
  return *newAudioBufferCtlr_;
}

void KCMainCtlr::editModuleDetail(const std::string& name, const std::string& comment, const std::string& title,
                                  const std::string& groupName,
                                  const std::function<void(const std::string&, const std::string&)>& update) {
  // The dialog is made once and reused, so each call hands over all texts and the callback again.
  // Nothing is returned; edits come back through update.
  if (!moduleDetailCtlr_) moduleDetailCtlr_ = std::make_unique<KCModuleDetailCtlr>();
  moduleDetailCtlr_->editModuleDetail(name, comment, title, groupName, update);
}

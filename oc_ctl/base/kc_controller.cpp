/*
 * Gives a controller its address in the user interface's domain and turns its calls into commands
 * and messages for the model. The typed setters box a value and end in setProperty, which hands a
 * command to sendCommand and so to the domain; what comes back enters through handleEvent. All of
 * this needs setPointerRef first: without a domain the senders log an error and drop the request.
 * Requests such as setDocEdited climb the parents until an override takes them. The rest converts
 * between the model's number and colour objects and plain values, cleans names for files, and
 * writes log lines.
 */
#include "oc_ctl/base/kc_controller.h"

#include <cstdarg>
#include <cstdio>

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/string.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/param_change.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/kc_style_ctlr.h"
#include "platform/utf8.h"

using namespace quarlo_event;
using quarlo_base::ArrayList;
using quarlo_base::Domain;
using quarlo_base::Event;
using quarlo_base::Float;
using quarlo_base::Integer;
using quarlo_base::LogLevel;
using quarlo_base::PointerRef;
using quarlo_base::String;

// The main controller is copied down from the parent, so a child finds it without climbing. A root
// gets null here and has to set mainCtlr_ itself. There is no address yet, so nothing can be sent
// from a constructor.
KCController::KCController(KCController* parent) : mainCtlr_(parent ? parent->mainCtlr_ : nullptr), parent_(parent) {}

KCController::~KCController() { shutdownPointerRef(); }

// Address -------------------------------------------------------------------------------------------------------------

void KCController::setPointerRef(PointerRef* ref) {
  // The old address is taken out first, so that it can't go on delivering events beside the new
  // one. The new ref is used without a check and must not be null; shutdownPointerRef is the way
  // to have none.
  shutdownPointerRef();
  pointerRef_ = ref;
  // An event can end the controller that handles it.
  ref->registerEventHandlerProc([who = weak_from_this()](Event* event) {
    // The lock holds the controller until handleEvent returns; if it is gone already, the event is
    // dropped. The weak pointer is empty until a shared owner exists, so an address set in a
    // constructor would hear nothing.
    if (const auto self = as<KCController>(who.lock())) self->handleEvent(event);
  });
}

// May be called twice, as the second call finds no ref. The handler is replaced before the
// removal, so that an event still under way does not reach this controller. Afterwards eid() is
// empty and domain() is null.
void KCController::shutdownPointerRef() {
  if (!pointerRef_) return;
  pointerRef_->registerEventHandlerProc([](Event*) {});
  pointerRef_->removeFromDomain();
  pointerRef_ = nullptr;
}

quarlo_base::MemoryManager* KCController::mm() const { return domain() ? domain()->getMemoryManager() : nullptr; }

// Subclasses override this for other events; what is no property change is only logged here.
void KCController::handleEvent(Event* event) {
  if (auto* change = dynamic_cast<PropertyChangedMessage*>(event)) return propertyChanged(*change);
  debug("KCController, event: %u\n", event->getEventType());
}

// To the model --------------------------------------------------------------------------------------------------------

void KCController::sendCommand(quarlo_base::Command* command) {
  if (!domain()) return error("KCController: attempt to send a command w/ no domain set\n");
  domain()->sendCommand(command);
}

// The domain is checked here as well as in sendCommand, because the command is allocated from
// mm(), which is null without a domain. Nothing is returned: the command carries eid() so that the
// answer can find its way back as an event.
void KCController::getProperty(unsigned id, entityId entity, quarlo_base::Object* arg) {
  if (!domain()) return error("KCControler: attempt to get prop: %u w/ no domain set\n", id);
  sendCommand(PropertyCommand::newGetPropertyCmd(mm(), eid(), entity, id, arg));
}

void KCController::setProperty(unsigned id, quarlo_base::Object* arg, quarlo_base::Object* value, entityId entity) {
  if (!domain()) return error("KCControler: attempt to set prop: %u w/ no domain set\n", id);
  sendCommand(PropertyCommand::newSetPropertyCmd(mm(), eid(), entity, id, arg, value));
}

void KCController::getPropertyAt(unsigned id, int index, quarlo_base::Object* arg) {
  if (!domain()) return error("KCControler: attempt to get prop: %u w/ no domain set\n", id);
  auto* command = PropertyCommand::newGetPropertyCmd(mm(), eid(), modelEid_, id, arg);
  // The index has to be on the command before it is sent. Unlike getProperty, this form takes no
  // entity and goes to the controller's own model.
  command->setIndex(index);
  sendCommand(command);
}

void KCController::setPropertyAt(unsigned id, int index, quarlo_base::Object* arg, quarlo_base::Object* value) {
  if (!domain()) return error("KCControler: attempt to set prop: %u w/ no domain set\n", id);
  auto* command = PropertyCommand::newSetPropertyCmd(mm(), eid(), modelEid_, id, arg, value);
  command->setIndex(index);
  sendCommand(command);
}

void KCController::setIntProperty(unsigned id, int value, entityId entity) {
  if (!domain()) return error("KCControler: attempt to set prop: %u w/ no domain set\n", id);
  // The int is boxed with the domain's memory manager. The null is the argument, which comes
  // before the value in setProperty; swapping the two would compile just as well.
  setProperty(id, nullptr, Integer::newInteger(mm(), value), entity);
}

void KCController::setFloatProperty(unsigned id, float value, entityId entity) {
  if (!domain()) return error("KCControler: attempt to set prop: %u w/ no domain set\n", id);
  setProperty(id, nullptr, Float::newFloat(mm(), value), entity);
}

void KCController::setTextProperty(unsigned id, const std::string& text) {
  if (!domain()) return error("KCControler: attempt to set prop: %u w/ no domain set\n", id);
  setProperty(id, nullptr, String::newFromCString(mm(), text));
}

void KCController::setColorProperty(unsigned id, ui::Color color) {
  if (!domain()) return error("KCControler: attempt to set prop: %u w/ no domain set\n", id);
  setProperty(id, nullptr, newColor(mm(), color));
}

void KCController::setParam(quarlo_primitive::ParamValue value, unsigned paramId, unsigned index) {
  if (!domain()) return error("KCControler: attempt to set param: %u w/ no domain set\n", paramId);
  sendCommand(ParamChangeCommand::newSetParamCmd(mm(), eid(), modelEid_, paramId, index, value, 0));
}

void KCController::getParam(unsigned paramId, unsigned index) {
  if (!domain()) return error("KCControler: attempt to get param: %u w/ no domain set\n", paramId);
  sendCommand(ParamChangeCommand::newGetParamCmd(mm(), eid(), modelEid_, paramId, index, 0));
}

// The short form sends a command to the controller's own model by way of sendCommand. The longer
// one below sends a StandardMessage to an entity that the caller names, through the domain's
// sendMessage.
void KCController::sendEvent(unsigned eventType) {
  if (!domain()) return error("KCControler: attempt to send event: %u w/ no domain set\n", eventType);
  sendCommand(quarlo_base::Command::newCmd(mm(), eid(), modelEid_, eventType, 0));
}

void KCController::sendEvent(unsigned eventType, quarlo_base::Object* arg, quarlo_base::Object* value,
                             entityId entity) {
  if (!domain()) return error("KCControler: attempt to send event: %u w/ no domain set\n", eventType);
  domain()->sendMessage(StandardMessage::newStandardMsg(mm(), eventType, eid(), entity, arg, value));
}

void KCController::sendOfflineCommand(unsigned eventType, unsigned flags, quarlo_base::Object* arg,
                                      quarlo_base::Object* value, ArrayList* extraEvents) {
  if (!domain()) return error("KCControler: attempt to send event: %u w/ no domain set\n", eventType);
  // Both targets of the command are the engine, not modelEid_, so the entity to work on has to be
  // named in the value. The main controller is used unchecked and must be set.
  const entityId engine = mainCtlr()->engineEid();  // which finds the entity that the value names
  auto* command = OfflineCommand::newOfflineCmd(mm(), eid(), engine, engine, eventType, arg, value);
  command->setFlags(flags);
  command->setExtraEvents(extraEvents);
  sendCommand(command);
}

void KCController::subscribeToPropertyChange(unsigned id, entityId entity) {
  if (!domain()) return error("KCControler: attempt to sub to prop: %u w/ no domain set\n", id);
  domain()->subscribeToPropertyChange(eid(), entity, id);
}

void KCController::unsubscribeToPropertyChange(unsigned id, entityId entity) {
  // No error without a domain, unlike subscribing: a controller that is being taken down may have
  // given up its address already.
  if (domain()) domain()->unsubscribeToPropertyChange(eid(), entity, id);
}

void KCController::subscribeToEvent(unsigned eventType, entityId entity) {
  if (!domain()) return error("KCControler: attempt to sub to event: %u w/ no domain set\n", eventType);
  // An empty entity is passed over silently, so a controller that shows nothing yet may call this.
  if (entity) domain()->subscribeToEvent(eid(), entity, eventType);
}

void KCController::unsubscribeToEvent(unsigned eventType, entityId entity) {
  if (domain()) domain()->unSubscribeToEvent(eid(), entity, eventType);
}

// Up the parents ------------------------------------------------------------------------------------------------------

void KCController::setDocEdited(bool edited) {
  // Each parent passes it on until one overrides it; at a root that doesn't, the call ends without
  // effect.
  if (parent_) parent_->setDocEdited(edited);
}

void KCController::registerUndoableCommand(const UndoableEdit& edit, const std::string& description) {
  if (parent_) parent_->registerUndoableCommand(edit, description);
}

// The climb normally ends at KCMainCtlr, whose override returns one shared dialog. Callers under
// another root can get null.
KCConfirmationCtlr* KCController::confirmController() { return parent_ ? parent_->confirmController() : nullptr; }

// Texts ---------------------------------------------------------------------------------------------------------------

std::string KCController::filenameSafeStringFor(std::string text) {
  // The characters are dropped, not replaced: "Kick/Snare?" becomes "KickSnare". Two different
  // texts can thus give the same name, and a text of such characters alone gives an empty one.
  std::erase_if(text, [](char c) { return std::string_view("/\\?%*|\"<>").find(c) != std::string_view::npos; });
  return text;
}

std::string KCController::directoryNameFromString(const std::string& text) {
  // Only the ends are trimmed: 'My:Set' in single quotes becomes My:Set, with its inner colon
  // kept.
  return std::string(platform::trimEnds(text, "\n\r\t\"'\\:"));
}

// A null object fails both casts and gives the fallback, as any other type does. A Float goes
// through clampToInt, since converting a float beyond the range of int is undefined in C++.
int intOf(const quarlo_base::Object* object, int otherwise) {
  if (const auto* number = dynamic_cast<const Integer*>(object)) return number->getIntValue();
  if (const auto* number = dynamic_cast<const Float*>(object))
    return quarlo_primitive::clampToInt(number->getFloatValue());
  return otherwise;
}

float floatOf(const quarlo_base::Object* object, float otherwise) {
  if (const auto* number = dynamic_cast<const Float*>(object)) return number->getFloatValue();
  // A float holds whole numbers exactly only up to 16777216, so an Integer of 16777217 comes out
  // as 16777216.
  if (const auto* number = dynamic_cast<const Integer*>(object)) return float(number->getIntValue());
  return otherwise;
}

ui::Color colorOf(const quarlo_base::Color& color) { return {color.red, color.green, color.blue, color.alpha}; }

quarlo_base::Color* newColor(quarlo_base::MemoryManager* mm, ui::Color color) {
  return quarlo_base::Color::newColor(mm, color.r, color.g, color.b, color.a);
}

// Log -----------------------------------------------------------------------------------------------------------------

namespace {
// Without a main controller there is no domain to ask for its level, so the line is printed
// unfiltered under id 0. That is the case in a root until it has set mainCtlr_.
void logLine(const KCMainCtlr* main, LogLevel level, const char* format, va_list arguments) {
  const Domain* domain = main ? &main->uiDomain() : nullptr;
  if (domain && !domain->logs(level)) return;
  quarlo_base::printLine(domain ? domain->getDomainId() : 0, level, format, arguments);
}
}  // namespace

// Variadic arguments can't be passed on as they are, so each method packs them into a va_list for
// logLine. va_start and va_end have to stand in the same function, and logLine may read the list
// only once. A new level needs a line below and a declaration in the header, whose format
// attribute counts the hidden this as argument 1.
#define KC_LOG(name, level)                                \
  void KCController::name(const char* format, ...) const { \
    va_list arguments;                                     \
    va_start(arguments, format);                           \
    logLine(mainCtlr_, level, format, arguments);          \
    va_end(arguments);                                     \
  }
KC_LOG(debug, quarlo_base::kLogDebug)
KC_LOG(info, quarlo_base::kLogInfo)
KC_LOG(warn, quarlo_base::kLogWarn)
KC_LOG(error, quarlo_base::kLogError)
#undef KC_LOG

/*
 * Turns changes of a panel's controls into commands for the model. Each factory stores who sends,
 * which control and which model, and the change handlers build a command from these and pass it to
 * send, which hands it to the domain. Without a domain nothing is sent. Parameter bindings answer
 * with a copy of their command, port bindings with a text for undo, and the others with null.
 */
#include "model/rack/binding/binding.h"

#include "model/runtime/base/domain.h"
#include "model/runtime/base/string.h"
#include "model/runtime/base/values.h"

namespace quarlo_model {

void Binding::send(Command* command) {
  if (Domain* domain = getDomain()) domain->sendCommand(command);
}

ParamBinding* ParamBinding::newBinding(MemoryManager* mm, entityId owner, int tag, entityId model, unsigned paramId,
                                       int paramIndex) {
  ParamBinding* binding = make(mm);
  binding->bindTo(owner, tag, model);
  binding->paramId_ = paramId;
  binding->paramIndex_ = paramIndex;
  return binding;
}

ParamChangeCommand* ParamBinding::setParam(unsigned item, ParamValue value, int64_t refNum, int64_t undoRefNum) {
  auto* command = ParamChangeCommand::newSetParamCmd(mm(), owner_, model_, paramId_, indexFor(item), value, refNum);
  return sendAndCopy(command, undoRefNum);
}

ParamChangeCommand* ParamBinding::setDefaultValue(unsigned item, int64_t undoRefNum) {
  return sendAndCopy(ParamChangeCommand::newSetDefaultValueCmd(mm(), owner_, model_, paramId_, indexFor(item)),
                     undoRefNum);
}

// The copy has to be made before send, which gives the command away. It is also made before the
// undo number is set, so that number travels with the sent command and is not put into the copy.
ParamChangeCommand* ParamBinding::sendAndCopy(ParamChangeCommand* command, int64_t undoRefNum) {
  ParamChangeCommand* copy = cloneOf(command);
  command->setUndoRefNum(undoRefNum);
  send(command);
  return copy;
}

PropertyBinding* PropertyBinding::newBinding(MemoryManager* mm, entityId owner, int tag, entityId model,
                                             unsigned propertyId, int propertyIndex) {
  PropertyBinding* binding = make(mm);
  binding->bindTo(owner, tag, model);
  binding->propertyId_ = propertyId;
  binding->propertyIndex_ = propertyIndex;
  return binding;
}

PropertyCommand* PropertyBinding::setProperty(unsigned item, Object* value) {
  // A fixed index wins over the control's item: index 2 with item 5 gives 2, while index -1 with
  // item 5 gives 5.
  const int index = propertyIndex_ >= 0 ? propertyIndex_ : int(item);
  auto* command =
      PropertyCommand::newSetPropertyCmd(mm(), owner_, model_, propertyId_, Integer::newInteger(mm(), index), value);
  if (dynamic_cast<Integer*>(value)) command->setIndex(index);  // other values name their element in the argument only
  return command;
}

// A value not tagged as a float travels as an Integer, so setProperty also sets the index on its
// command.
PropertyCommand* PropertyBinding::newCommand(unsigned item, ParamValue value) {
  if (value.tag == ParamValue::kFloat) return setProperty(item, Float::newFloat(mm(), value.asFloat()));
  return setProperty(item, Integer::newInteger(mm(), value.asInt()));
}

// Neither reference number reaches the command. Null goes back because what is sent is a
// PropertyCommand, not a ParamChangeCommand; a caller that needs an equal command can get one from
// newCommand.
ParamChangeCommand* PropertyBinding::intValueChanged(unsigned item, int value, int64_t, int64_t) {
  send(newCommand(item, value));
  return nullptr;
}

ParamChangeCommand* PropertyBinding::floatValueChanged(unsigned item, float value, int64_t, int64_t) {
  send(newCommand(item, value));
  return nullptr;
}

void PropertyBinding::objectValueChanged(unsigned item, Object* value, int64_t) { send(setProperty(item, value)); }

EventBinding* EventBinding::newBinding(MemoryManager* mm, entityId owner, int tag, entityId model, unsigned eventType) {
  EventBinding* binding = make(mm);
  binding->bindTo(owner, tag, model);
  binding->eventType_ = eventType;
  return binding;
}

// The argument stays ours: what is sent is given away.
StandardCommand* EventBinding::newCommand() {
  return StandardCommand::newStandardCmd(mm(), owner_, model_, eventType_, cloneOf(arg_));
}

// Only the change to 1 counts, so a button that goes back to 0 does not send its event a second
// time.
ParamChangeCommand* EventBinding::intValueChanged(unsigned, int value, int64_t, int64_t) {
  if (value == 1) send(newCommand());
  return nullptr;
}

MultiEventBinding* MultiEventBinding::newBinding(MemoryManager* mm, entityId owner, int tag, entityId model) {
  MultiEventBinding* binding = make(mm);
  binding->bindTo(owner, tag, model);
  return binding;
}

// With the types 5, 0 and 9, value 2 sends 9. Value 1 finds type 0, and -1 and 3 lie outside the
// list, so these send nothing.
ParamChangeCommand* MultiEventBinding::intValueChanged(unsigned, int value, int64_t, int64_t) {
  const unsigned type = value >= 0 ? getEventType(unsigned(value)) : 0;
  if (type) send(Command::newCmd(mm(), owner_, model_, type, 0));
  return nullptr;
}

PortRefBinding* PortRefBinding::newBinding(MemoryManager* mm, entityId owner, int tag, entityId model, PortType type,
                                           PortMode mode, unsigned paramId) {
  PortRefBinding* binding = make(mm);
  binding->bindTo(owner, tag, model);
  binding->portType_ = type;
  binding->portMode_ = mode;
  binding->paramId_ = paramId;
  return binding;
}

String* PortRefBinding::paramValueChanged(unsigned selection, PortRef ref, int64_t refNum, int64_t undoRefNum) {
  struct Step {
    unsigned eventType;
    const char* description;
  };
  Step step;
  if (selection == kRemove) {
    step = {kRemovePortRef, "Remove Port Ref"};
  } else if (selection == kAdd) {
    // Adding a reference that names no port becomes a clear. Removing does not look at the
    // reference.
    step = namesPort(ref) ? Step{kAddPortRef, "Add Port Ref"} : Step{kClearPortRef, "Clear Port Ref"};
  } else {
    return nullptr;
  }
  auto* command = ParamChangeCommand::newParamChangeCmd(mm(), step.eventType, owner_, model_, paramId_, 0, ref, refNum);
  // The undo number must be in place before send, since the command is given away there.
  command->setUndoRefNum(undoRefNum);
  send(command);
  return String::newFromCString(mm(), step.description);
}

}  // namespace quarlo_model

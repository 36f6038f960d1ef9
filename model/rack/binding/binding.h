#pragma once
#include "model/rack/binding/view_spec.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/events/param_change.h"
#include "model/runtime/events/property.h"

namespace quarlo_model {

// Ties one control of a panel, known by its tag, to something in the model: a change of the control becomes a command
// from the panel's controller to the model, sent through the domain where the binding lives, that of the windows.
// Values go as they come: the control's range is set up from the parameter's description.
class Binding : public Class<Binding, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("bind"), "Binding", "Binding"};
  enum Type { kParam = 1, kProperty = 2, kEvent = 3, kMultiEvent = 4, kPortRef = 5 };

  virtual Type getType() const = 0;
  void fields(Fields& f) override { f.own(viewSpec_); }

  // `item`: the part of the control that changed, such as the step of a row. `undoRefNum`: the step of undo in which
  // the module keeps what it overwrites; 0: none. What comes back is a copy of the command; null where there is none.
  virtual ParamChangeCommand* intValueChanged(unsigned item, int value, int64_t refNum, int64_t undoRefNum = 0) {
    return nullptr;
  }
  virtual ParamChangeCommand* floatValueChanged(unsigned item, float value, int64_t refNum, int64_t undoRefNum = 0) {
    return nullptr;
  }
  virtual void objectValueChanged(unsigned item, Object* value, int64_t refNum) {}

  int getTag() const { return tag_; }
  void setTag(int tag) { tag_ = tag; }
  entityId getOwnerEid() const { return owner_; }
  void setOwnerEid(entityId owner) { owner_ = owner; }
  entityId getModelEid() const { return model_; }
  void setModelEid(entityId model) { model_ = model; }
  ViewSpec* getViewSpec() const { return viewSpec_; }  // without one no control shows the value
  void setViewSpec(ViewSpec* spec) { viewSpec_ = spec; }

 protected:
  void bindTo(entityId owner, int tag, entityId model) {
    owner_ = owner;
    tag_ = tag;
    model_ = model;
  }
  void send(Command*);

  int tag_ = 0;
  entityId owner_, model_;
  Ref<ViewSpec> viewSpec_;
};

class ParamBinding : public Class<ParamBinding, Binding> {
 public:
  static constexpr ClassInfo kClass{typeCode("prmb"), "ParamBinding", "ParamBinding"};
  // Index -1: that of the control's item.
  static ParamBinding* newBinding(MemoryManager*, entityId owner, int tag, entityId model, unsigned paramId,
                                  int paramIndex = -1);
  Object* clone() override { return copy(); }

  Type getType() const override { return kParam; }
  ParamChangeCommand* intValueChanged(unsigned item, int value, int64_t refNum, int64_t undoRefNum = 0) override {
    return setParam(item, value, refNum, undoRefNum);
  }
  ParamChangeCommand* floatValueChanged(unsigned item, float value, int64_t refNum, int64_t undoRefNum = 0) override {
    return setParam(item, value, refNum, undoRefNum);
  }
  ParamChangeCommand* setDefaultValue(unsigned item, int64_t undoRefNum = 0);  // answers the same

  unsigned getParamId() const { return paramId_; }
  void setParamId(unsigned paramId) { paramId_ = paramId; }
  int getParamIndex() const { return paramIndex_; }
  void setParamIndex(int index) { paramIndex_ = index; }
  unsigned indexFor(unsigned item) const { return paramIndex_ >= 0 ? unsigned(paramIndex_) : item; }

 private:
  ParamChangeCommand* sendAndCopy(ParamChangeCommand*, int64_t undoRefNum);
  ParamChangeCommand* setParam(unsigned item, ParamValue, int64_t refNum, int64_t undoRefNum);
  unsigned paramId_ = 0;
  int paramIndex_ = -1;
};

class PropertyBinding : public Class<PropertyBinding, Binding> {
 public:
  static constexpr ClassInfo kClass{typeCode("prpb"), "PropertyBinding", "PropertyBinding"};
  static PropertyBinding* newBinding(MemoryManager*, entityId owner, int tag, entityId model, unsigned propertyId,
                                     int propertyIndex = -1);
  Object* clone() override { return copy(); }

  Type getType() const override { return kProperty; }
  ParamChangeCommand* intValueChanged(unsigned item, int value, int64_t refNum, int64_t undoRefNum = 0) override;
  ParamChangeCommand* floatValueChanged(unsigned item, float value, int64_t refNum, int64_t undoRefNum = 0) override;
  void objectValueChanged(unsigned item, Object* value, int64_t refNum) override;

  unsigned getPropertyId() const { return propertyId_; }
  void setPropertyId(unsigned id) { propertyId_ = id; }
  int getPropertyIndex() const { return propertyIndex_; }
  void setPropertyIndex(int index) { propertyIndex_ = index; }
  PropertyCommand* newCommand(unsigned item, ParamValue);  // as a change sends it: for undo

 private:
  PropertyCommand* setProperty(unsigned item, Object* value);
  unsigned propertyId_ = 0;
  int propertyIndex_ = -1;
};

// A button: the event goes out when the control becomes 1.
class EventBinding : public Class<EventBinding, Binding> {
 public:
  static constexpr ClassInfo kClass{typeCode("evtb"), "EventBinding", "EventBinding"};
  static EventBinding* newBinding(MemoryManager*, entityId owner, int tag, entityId model, unsigned eventType);
  void fields(Fields& f) override {
    Binding::fields(f);
    f.own(arg_);
  }

  Type getType() const override { return kEvent; }
  ParamChangeCommand* intValueChanged(unsigned item, int value, int64_t refNum, int64_t undoRefNum = 0) override;
  ParamChangeCommand* floatValueChanged(unsigned item, float value, int64_t refNum, int64_t undoRefNum = 0) override {
    return intValueChanged(item, quarlo_primitive::clampToInt(value), refNum, undoRefNum);
  }
  StandardCommand* newCommand();  // as a press sends it
  unsigned getEventType() const { return eventType_; }
  void setEventType(unsigned type) { eventType_ = type; }
  Object* getArg() const { return arg_; }
  void setArg(Object* arg) { arg_ = arg; }

 private:
  unsigned eventType_ = 0;
  Ref<Object> arg_;
};

// A row of buttons: the value chooses the event. A type of 0 sends nothing.
class MultiEventBinding : public Class<MultiEventBinding, Binding> {
 public:
  static constexpr ClassInfo kClass{typeCode("mevb"), "MultiEventBinding", "MultiEventBinding"};
  static MultiEventBinding* newBinding(MemoryManager*, entityId owner, int tag, entityId model);

  Type getType() const override { return kMultiEvent; }
  ParamChangeCommand* intValueChanged(unsigned item, int value, int64_t refNum, int64_t undoRefNum = 0) override;
  ParamChangeCommand* floatValueChanged(unsigned item, float value, int64_t refNum, int64_t undoRefNum = 0) override {
    return intValueChanged(item, quarlo_primitive::clampToInt(value), refNum, undoRefNum);
  }
  void addEventType(unsigned type) { eventTypes_.push_back(type); }
  unsigned getNumEvents() const { return unsigned(eventTypes_.size()); }
  unsigned getEventType(unsigned position) const { return position < eventTypes_.size() ? eventTypes_[position] : 0; }

 private:
  std::vector<unsigned, PoolAllocator<unsigned>> eventTypes_;
};

// The connections of a port, in a menu of ports.
class PortRefBinding : public Class<PortRefBinding, Binding> {
 public:
  static constexpr ClassInfo kClass{typeCode("prbd"), "PortRefBinding", "PortRefBinding"};
  enum Selection { kAdd = 1, kRemove = 2 };
  static PortRefBinding* newBinding(MemoryManager*, entityId owner, int tag, entityId model, PortType, PortMode,
                                    unsigned paramId);

  Type getType() const override { return kPortRef; }
  // Answers what the undo menu calls the step; null when nothing was sent. A reference to no port clears the list.
  String* paramValueChanged(unsigned selection, PortRef, int64_t refNum, int64_t undoRefNum);

  unsigned getParamId() const { return paramId_; }
  void setParamId(unsigned id) { paramId_ = id; }
  PortType getPortType() const { return portType_; }
  PortMode getPortMode() const { return portMode_; }

 private:
  PortType portType_ = kCvPort;
  PortMode portMode_ = kInputPort;
  unsigned paramId_ = 0;
};

}  // namespace quarlo_model

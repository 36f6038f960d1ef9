/*
 * Keeps a phrase on three levels: SeqData lists the steps, StepData lists the events of one step,
 * and SeqEvent carries a type with three numbers. Adding an event makes its step if there is none,
 * whereas the counting and info calls answer for a missing step with zeros and create nothing.
 * Each level has its own clone(), and those of the two lists clone their list instead of sharing
 * it.
 */
#pragma once
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/events/standard.h"

namespace quarlo_event {

// Something that happens on a step of a phrase. A note has the type kNoteOn and its number first.
class SeqEvent : public quarlo_base::Class<SeqEvent, quarlo_base::Event> {
 public:
  static constexpr ClassInfo kClass{typeCode("seqe"), "SeqEvent", "SeqEvent"};
  static SeqEvent* newSeqEvent(MemoryManager* mm, unsigned type, float arg1, float arg2, float arg3) {
    SeqEvent* event = make(mm);
    event->setEventType(type);
    event->args = {arg1, arg2, arg3};
    return event;
  }
  void fields(Fields& f) override {
    Event::fields(f);
    f.segment();
    for (float& arg : args) f.f32(arg);
  }
  Object* clone() override { return copy(); }

  // For a note the first is its number; what they hold otherwise depends on the event's type.
  std::array<float, 3> args{};
};

}  // namespace quarlo_event

namespace quarlo_model {

// The events of one step, in the order of their coming. Streams don't hold them.
class StepData : public Class<StepData, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("stpd"), "StepData", "StepData"};
  static StepData* newStepData(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override {
    f.segment();
    f.own(events_);
  }
  Object* clone() override {
    StepData* clone = make(mm());
    clone->events_ = cloneOf(events_);
    return clone;
  }

  size_t getNumEvents() const { return events_->size(); }
  quarlo_event::SeqEvent* getEvent(size_t index) const { return events_->get<quarlo_event::SeqEvent>(index); }
  void addEvent(quarlo_event::SeqEvent* event) { events_->add(event); }

 protected:
  void initSelf() override { events_ = ArrayList::newArray(mm(), 4); }

 private:
  Ref<ArrayList> events_;
};

// A phrase: steps with any number of events. Streams don't hold them.
class SeqData : public Class<SeqData, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("seqd"), "SeqData", "SeqData"};
  static SeqData* newSeq(MemoryManager* mm) { return make(mm); }
  void fields(Fields& f) override {
    f.segment();
    f.own(steps_);
  }
  Object* clone() override {
    SeqData* clone = make(mm());
    clone->steps_ = cloneOf(steps_);
    // Members outside the list are copied one by one, so a new one needs its line here as well.
    clone->startStep = startStep;
    clone->endStep = endStep;
    return clone;
  }

  size_t getNumSteps() const { return steps_->size(); }
  // Every step has the same length for now, four to a beat, so the 16 steps of a new phrase last 4
  // beats.
  float getBeatLengthForStep(size_t step) const { return 0.25f; }
  // Events already on the step are lost with the old StepData. To keep them, go through
  // getStepDataAtStep(), which comes here only when the step has no data.
  StepData* createStepDataForStep(size_t step) {  // in place of what was there
    steps_->set(step, StepData::newStepData(mm()));
    return stepAt(step);
  }
  StepData* getStepDataAtStep(size_t step) { return stepAt(step) ? stepAt(step) : createStepDataForStep(step); }
  void addEventAtStep(quarlo_event::SeqEvent* event, size_t step) { getStepDataAtStep(step)->addEvent(event); }
  size_t numEventsAtStep(size_t step) const { return stepAt(step) ? stepAt(step)->getNumEvents() : 0; }

  struct EventInfo {
    unsigned type = 0;  // 0: there is no such event
    std::array<float, 3> args{};
  };
  // The type and numbers are copied out, so the caller holds no pointer into the phrase. A missing
  // step and a missing event look the same: type 0.
  EventInfo getEventInfo(size_t step, size_t index) const {
    const quarlo_event::SeqEvent* event = stepAt(step) ? stepAt(step)->getEvent(index) : nullptr;
    return event ? EventInfo{event->getEventType(), event->args} : EventInfo{};
  }

  uint32_t startStep = 0, endStep = 0;

 protected:
  // Each of the first 16 steps gets an empty StepData at once, so getNumEvents() is 0 there and
  // not a call on null.
  void initSelf() override {
    constexpr size_t kFirstSize = 16;
    steps_ = ArrayList::newArray(mm(), kFirstSize);
    for (size_t step = 0; step < kFirstSize; ++step) createStepDataForStep(step);
  }

 private:
  // This may be null for a step without data, which is why the callers test it before use.
  StepData* stepAt(size_t step) const { return steps_->get<StepData>(step); }

  Ref<ArrayList> steps_;
};

}  // namespace quarlo_model

#pragma once
#include "model/runtime/events/standard.h"
#include "model/runtime/events/transport_ids.h"

namespace quarlo_event {

// A change of the transport, at a position in beats.
class ClockMessage : public Class<ClockMessage, Message> {
 public:
  static constexpr ClassInfo kClass{typeCode("clkm"), "ClockMessage", "StandardMsg"};
  static ClockMessage* newMessage(MemoryManager* mm, entityId source, entityId target, unsigned eventType) {
    ClockMessage* message = make(mm);
    message->address(source, target, eventType);
    return message;
  }
  void fields(Fields& f) override {
    Message::fields(f);
    f.segment();
    single(f, beatTime_);
    single(f, realTime_);
    f.u32(cvOffset_);
  }
  Object* clone() override { return copy(); }

  double getBeatTime() const { return beatTime_; }
  void setBeatTime(double beats) { beatTime_ = beats; }
  double getRealTime() const { return realTime_; }
  void setRealTime(double time) { realTime_ = time; }
  unsigned getCvOffset() const { return cvOffset_; }  // the control frame of the render pass where it takes effect
  void setCvOffset(unsigned frame) { cvOffset_ = frame; }

 private:
  static void single(Fields& f, double& time) {  // streams keep single precision
    float narrow = float(time);
    f.f32(narrow);
    if (f.reading()) time = narrow;
  }
  double beatTime_ = 0, realTime_ = 0;
  uint32_t cvOffset_ = 0;
};

}  // namespace quarlo_event

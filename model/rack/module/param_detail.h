#pragma once
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"

namespace quarlo_model {

enum MidiAssignType : int32_t { kNoAssignment = 0, kNoteAssignment = 1, kControllerAssignment = 3 };

// Performance controllers have channels that no device has: one for all stacks, and one for each by its id.
inline constexpr int kGlobalKnobChannel = 17, kStackKnobChannels = 18;

// What moves one parameter item from outside: a note or controller, an OSC address.
class ParamDetail : public Class<ParamDetail, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("prmd"), "ParamDetail", "ParamDet"};
  static ParamDetail* newDetail(MemoryManager* mm, unsigned paramId, unsigned index, int offset) {
    ParamDetail* detail = make(mm);
    detail->paramId = paramId;
    detail->index = index;
    detail->offset = offset;
    return detail;
  }
  void fields(Fields& f) override {
    f.segment();
    f.u32(paramId);
    f.u32(index);
    f.s32(offset);
    f.requiredSoFar();
    f.s32(midiAssnType);
    f.s32(midiAssnNum);
    f.s32(midiAssnChannel);
    f.f32(midiAssnMinValue);
    f.f32(midiAssnMaxValue);
    f.ref(oscAssignAddr);
    f.u32(oscPortNum);
  }
  Object* clone() override { return copy(); }

  bool hasMidiAssignment() const { return midiAssnType == kNoteAssignment || midiAssnType == kControllerAssignment; }
  uint32_t getEventHash() const;  // of the note or controller; 0: there is none
  uint32_t getOscEventHash() const;

  uint32_t paramId = 0, index = 0;
  int32_t offset = -1;
  int32_t midiAssnType = kNoAssignment, midiAssnNum = 1, midiAssnChannel = 1;
  float midiAssnMinValue = 0, midiAssnMaxValue = 1;
  Ref<String> oscAssignAddr;
  uint32_t oscPortNum = 0;  // of the connection that the address was learned from
};

}  // namespace quarlo_model

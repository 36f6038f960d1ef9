#pragma once
#include <string_view>

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/namespaces.h"
#include "model/runtime/base/string.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

// The parameters of a custom panel: they carry the changes of its controls, and hold no value.
inline constexpr unsigned kFirstCustomParam = 20000, kLastCustomParam = 22000;
constexpr bool isCustomParam(unsigned id) { return id >= kFirstCustomParam && id <= kLastCustomParam; }

// One control of a custom panel: what it looks like, and what it moves.
class ControlSpec : public Class<ControlSpec, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("ctsp"), "ControlSpec", "ControlSpec"};
  enum Type : uint32_t { kNone = 0, kLabel = 1, kButton = 2, kSlider = 3, kKnob = 13 };  // files know more
  enum MidiType : uint32_t { kNoMidi, kController, kWideController, kNote, kSysEx };

  static ControlSpec* newControlSpec(MemoryManager*, uint32_t type, float x, float y, float width, float height);
  void fields(Fields&) override;
  Object* clone() override;

  std::string_view getTypeDescription() const;
  void setLabel(std::string_view text) { label = String::newFromCString(mm(), text); }
  bool showsLabel() const { return type == kLabel || type == kButton; }  // of others it is the name in the list
  unsigned targetIndex() const { return targetParamIndex < 0 ? 0 : unsigned(targetParamIndex); }
  // Between the control's travel, 0 to 1, and its range. Without a range the two are the same.
  float valueAt(float travel) const;
  float travelOf(float value) const;

  uint32_t type = kNone, flags = 0, layoutFlags = 0;
  uint32_t customParamId = 0;  // 0: it moves nothing
  Ref<String> label;
  float minValue = 0, maxValue = 0;
  float x = 0, y = 0, width = 0, height = 0;
  static constexpr int32_t kNoTarget = -1;
  int32_t targetModuleId = kNoTarget, targetParamId = kNoTarget, targetParamIndex = kNoTarget;
  uint32_t midiAssnType = kNoMidi, midiAssnNum = midi::kMiddleC, midiAssnNum2 = midi::kMiddleC;
  uint32_t midiAssnChannel = 1;  // 1 to 16
  float midiAssnMinValue = 0, midiAssnMaxValue = midi::kHighestDataByte;
  Ref<String> midiAssnString;

 private:
  bool hasRange() const;
  uint32_t reserved_ = 0;
};

// The controls of a custom panel, in the order in which they are drawn and listed.
class PanelSpec : public Class<PanelSpec, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("pnls"), "PanelSpec", "PanelSpec"};
  static constexpr float kUsualSize = 200;

  static PanelSpec* newPanelSpec(MemoryManager*, float size = kUsualSize);
  void fields(Fields&) override;
  Object* clone() override { return copy(); }

  // Null where a file has put something else into the list.
  ControlSpec* getControlSpecAtIndex(size_t index) const {
    return controls_ ? controls_->get<ControlSpec>(index) : nullptr;
  }
  size_t numControlSpecs() const { return controls_ ? controls_->size() : 0; }
  void addControlSpec(ControlSpec*);
  void removeControlSpec(const ControlSpec*);
  int getIndexForControlSpecWithParam(unsigned customParamId) const;  // the first; -1: none
  ControlSpec* getControlSpecWithParam(unsigned customParamId) const;
  unsigned freeCustomParam() const;  // the lowest; 0: all are taken

  float size = kUsualSize;
  uint32_t flags = 0;

 private:
  Ref<ArrayList> controls_;  // null: a file had none
};

}  // namespace quarlo_model

/*
 * Describes the controls of a panel as plain data, apart from the views that show them. A common
 * base holds the label, the undo settings and a weak link to the live view; two templates add
 * creation, copying, the kind and, for some controls, a range of numbers. The final classes at the
 * end mostly just name their kind. Code that holds a ViewSpec asks getSpecKind which class it has.
 */
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "model/runtime/base/class.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

using quarlo_base::Class;
using quarlo_base::ClassInfo;
using quarlo_base::MemoryManager;
using quarlo_base::Object;
using quarlo_base::typeCode;

// What a binding's control looks like. The panel's controller sets the control up from it, and then finds it here.
class ViewSpec : public Class<ViewSpec, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("vwsp"), "ViewSpec", "ViewSpec"};
  // The numbers are written out, so reordering the list changes none of them; 7 is not in use.
  enum Kind {
    kLabel = 1,
    kButton = 2,
    kSlider = 3,
    kMenu = 4,
    kNumberBox = 5,
    kSliderRow = 6,
    kMultiButton = 8,
    kPortBox = 9,
    kRow = 10,
    kPortView = 11,
    kXyPad = 12,
    kKnob = 13,
    kEnvelope = 14,
    kImageGrid = 15,
    kFaderPad = 16,
    kTimingRow = 17,
    kLed = 18,
    kAudioWaveform = 19,
    kKeyboard = 20,
    kMeter = 21,
    kKeyMap = 22,
  };
  // Use this to tell specs apart, not the type code: SliderRowSpec and RowSpec, for example, have
  // the same code but different kinds.
  virtual Kind getSpecKind() const = 0;

  // The link is weak, so a spec does not keep its view alive. The pointer is to void, which frees
  // this header from the view classes but drops the type: whoever reads it back must cast to the
  // type that was stored.
  void setView(std::weak_ptr<void> view) { view_ = std::move(view); }
  // The result shares ownership, so the view cannot vanish while the caller uses it. Holding on to
  // it would keep the view alive after the panel has let go.
  std::shared_ptr<void> getView() const { return view_.lock(); }  // null until the panel is there, and after its end

  std::string label;
  std::string step;  // what undo calls an order that the control gives; empty: it takes back no order
  bool readonly = false, undoable = true;

 private:
  std::weak_ptr<void> view_;
};

// Each concrete spec passes itself as Self, so newSpec makes and returns that very class without a
// cast. Base lets a layer such as RangeSpec slip in between. The kind is fixed by the template
// argument, so it cannot change during an object's life.
template <class Self, ViewSpec::Kind kKind, class Base = ViewSpec>
class ViewSpecOf : public Class<Self, Base> {
 public:
  static Self* newSpec(MemoryManager* mm) { return Self::make(mm); }
  ViewSpec::Kind getSpecKind() const override { return kKind; }
  Object* clone() override { return this->copy(); }
};

// A control of numbers. Mode 1 counts in whole numbers, 2 in fractions.
class RangeSpec : public Class<RangeSpec, ViewSpec> {
 public:
  // Still abstract, as it leaves getSpecKind to the classes made through RangeSpecOf.
  static constexpr ClassInfo kClass{typeCode("vwsp"), "RangeSpec", "ViewSpec"};
  unsigned mode = 1;
  float minValue = 0, maxValue = 100;
};
template <class Self, ViewSpec::Kind kKind>
class RangeSpecOf : public ViewSpecOf<Self, kKind, RangeSpec> {
 public:
  using ViewSpecOf<Self, kKind, RangeSpec>::newSpec;
  // SliderSpec::newSpec(mm, 2, 0, 1) describes a slider of fractions from 0 to 1. The limits are
  // stored as given, without a check of their order. The shorter newSpec keeps the defaults: whole
  // numbers from 0 to 100.
  static Self* newSpec(MemoryManager* mm, unsigned mode, float minValue, float maxValue) {
    // This overload would hide the inherited newSpec, so the using-declaration above brings that
    // one back for this call and for users of the class.
    Self* spec = newSpec(mm);
    spec->mode = mode;
    spec->minValue = minValue;
    spec->maxValue = maxValue;
    return spec;
  }
};

// The pattern for the classes below: name the class itself and its kind as template arguments,
// give it a kClass, and add only the members that this control needs.
class LabelSpec final : public ViewSpecOf<LabelSpec, ViewSpec::kLabel> {
 public:
  static constexpr ClassInfo kClass{typeCode("lbsp"), "LabelSpec", "ViewSpec"};
};
class ButtonSpec final : public ViewSpecOf<ButtonSpec, ViewSpec::kButton> {
 public:
  static constexpr ClassInfo kClass{typeCode("btns"), "ButtonSpec", "ViewSpec"};
  unsigned mode = 0;  // 1: on only while it is pressed
};
class SliderSpec final : public RangeSpecOf<SliderSpec, ViewSpec::kSlider> {
 public:
  static constexpr ClassInfo kClass{typeCode("ssvs"), "SliderSpec", "ViewSpec"};
};
class KnobSpec final : public RangeSpecOf<KnobSpec, ViewSpec::kKnob> {
 public:
  static constexpr ClassInfo kClass{typeCode("kbvs"), "KnobSpec", "ViewSpec"};
};
class NumberBoxSpec final : public RangeSpecOf<NumberBoxSpec, ViewSpec::kNumberBox> {
 public:
  static constexpr ClassInfo kClass{typeCode("NbVs"), "NumberBoxSpec", "ViewSpec"};
};
class MenuSpec final : public ViewSpecOf<MenuSpec, ViewSpec::kMenu> {
 public:
  static constexpr ClassInfo kClass{typeCode("mnsp"), "MenuSpec", "ViewSpec"};
  std::string menuKey;  // of a standard menu; empty: the editor brings its own
};
class MultiButtonSpec final : public ViewSpecOf<MultiButtonSpec, ViewSpec::kMultiButton> {
 public:
  static constexpr ClassInfo kClass{typeCode("BtVs"), "MultiButtonSpec", "ViewSpec"};
  std::vector<std::string> labels;  // one a segment
};
// Built on ViewSpecOf directly, so it has no mode or limits of its own; the same holds for the
// specs after it.
class SliderRowSpec final : public ViewSpecOf<SliderRowSpec, ViewSpec::kSliderRow> {
 public:
  static constexpr ClassInfo kClass{typeCode("SrVs"), "SliderRowSpec", "ViewSpec"};
};
class RowSpec final : public ViewSpecOf<RowSpec, ViewSpec::kRow> {
 public:
  static constexpr ClassInfo kClass{typeCode("SrVs"), "RowSpec", "ViewSpec"};
};
class XyPadSpec final : public ViewSpecOf<XyPadSpec, ViewSpec::kXyPad> {
 public:
  static constexpr ClassInfo kClass{typeCode("XyVs"), "XyPadSpec", "ViewSpec"};
};
class EnvelopeSpec final : public ViewSpecOf<EnvelopeSpec, ViewSpec::kEnvelope> {
 public:
  static constexpr ClassInfo kClass{typeCode("envs"), "EnvelopeSpec", "ViewSpec"};
};
class ImageGridSpec final : public ViewSpecOf<ImageGridSpec, ViewSpec::kImageGrid> {
 public:
  static constexpr ClassInfo kClass{typeCode("BtVs"), "ImageGridSpec", "ViewSpec"};
};
class MeterSpec final : public ViewSpecOf<MeterSpec, ViewSpec::kMeter> {
 public:
  static constexpr ClassInfo kClass{typeCode("metr"), "MeterSpec", "ViewSpec"};
};
class FaderPadSpec final : public ViewSpecOf<FaderPadSpec, ViewSpec::kFaderPad> {
 public:
  static constexpr ClassInfo kClass{typeCode("fpvs"), "FaderPadSpec", "ViewSpec"};
};
class TimingRowSpec final : public ViewSpecOf<TimingRowSpec, ViewSpec::kTimingRow> {
 public:
  static constexpr ClassInfo kClass{typeCode("TrVs"), "TimingRowSpec", "ViewSpec"};
};
class LedSpec final : public ViewSpecOf<LedSpec, ViewSpec::kLed> {
 public:
  static constexpr ClassInfo kClass{typeCode("leds"), "LedSpec", "ViewSpec"};
};
class AudioWaveformSpec final : public ViewSpecOf<AudioWaveformSpec, ViewSpec::kAudioWaveform> {
 public:
  static constexpr ClassInfo kClass{typeCode("awvs"), "AudioWaveformSpec", "ViewSpec"};
};
class KeyboardSpec final : public ViewSpecOf<KeyboardSpec, ViewSpec::kKeyboard> {
 public:
  static constexpr ClassInfo kClass{typeCode("fpvs"), "KeyboardSpec", "ViewSpec"};
};
class KeymapViewSpec final : public ViewSpecOf<KeymapViewSpec, ViewSpec::kKeyMap> {
 public:
  static constexpr ClassInfo kClass{typeCode("envs"), "KeymapViewSpec", "ViewSpec"};
};
// A port's box in a menu of ports, and a port on a routing panel.
class PortBoxSpec final : public ViewSpecOf<PortBoxSpec, ViewSpec::kPortBox> {
 public:
  static constexpr ClassInfo kClass{typeCode("pbsp"), "PortBoxSpec", "ViewSpec"};
  std::string menuKey;
};
class PortViewSpec final : public ViewSpecOf<PortViewSpec, ViewSpec::kPortView> {
 public:
  static constexpr ClassInfo kClass{typeCode("pbsp"), "PortViewSpec", "ViewSpec"};
  // MenuSpec, PortBoxSpec and PortViewSpec each declare their own menuKey without a common base
  // for it, so code that reads the key needs the concrete class.
  std::string menuKey;
};

}  // namespace quarlo_model

#pragma once
#include "model/remote/controller_spec.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

// Eight knobs or faders with eight buttons, which show one page of a module at a time, and buttons to go elsewhere.
class KnobControllerSpec : public Class<KnobControllerSpec, ControllerSpec> {
 public:
  static constexpr ClassInfo kClass{typeCode("kncs"), "KnobControllerSpec", "KnobCtlrSpec"};
  enum Key {
    kSelectStack = 1,
    kPrevStack = 5,
    kNextStack,
    kPrevModule,
    kNextSection = 12,
    kParamKnob = 30,
    kParamButton = 70,
  };
  static constexpr int kPage = 8;
  static constexpr ControlRow kControls[] = {
      // "@": a knob or a fader
      {kSelectStack, kSelectStack, "Stack Select @"},
      {2, 2, "Module Select @"},
      {3, 3, "Page Select @"},
      {4, 4, "Section Select @"},
      {kPrevStack, kPrevStack, "Prev Stack Button", 1, 1, 24, "/1/prevStack"},
      {kNextStack, kNextStack, "Next Stack Button", 1, 1, 25, "/1/nextStack"},
      {kPrevModule, kPrevModule, "Prev Module Button", 1, 1, 26, "/1/prevModule"},
      {8, 8, "Next Module Button", 1, 1, 27, "/1/nextModule"},
      {9, 9, "Prev Page Button", 1, 1, 28, "/1/prevPage"},
      {10, 10, "Next Page Button", 1, 1, 29, "/1/nextPage"},
      {11, 11, "Prev Section Button", 1, 1, 30, "/1/prevSection"},
      {kNextSection, kNextSection, "Next Section Button", 1, 1, 31, "/1/nextSection"},
      {13, 13, "Master Volume @", 1, 1, 32, "/1/masterVol"},
      {14, 14, "Master Mute Button", 1, 1, 33, "/1/masterMute"},
      {15, 15, "Alt Volume @", 1, 1, 34, "/1/altVol"},
      {16, 16, "Alt Mute Button", 1, 1, 35, "/1/altMute"},
      {17, 17, "Play Button", 1, 1, 36, "/1/play"},
      {18, 18, "Stop Button", 1, 1, 37, "/1/stop"},
      {19, 19, "Rewind Button", 1, 1, 38, "/1/rewind"},
      {20, 20, "Rec Button", 1, 1, 39, "/1/rec"},
      {21, 21, "Automation Button", 1, 1, 40, "/1/auto"},
      {22, 22, "Group Name Label", 0, 1, 0, "/1/groupName"},
      {23, 23, "Module Name Label", 0, 1, 0, "/1/moduleName"},
      {24, 24, "Page Name Label", 0, 1, 0, "/1/pageName"},
      {25, 25, "Section Name Label", 0, 1, 0, "/1/sectionName"},
      {kParamKnob, 62, "Param @ %d\n", kPage, kPage, 41, "/1/fader%d"},
      {kParamButton, 102, "Param Button %d\n", kPage, kPage, 41 + kPage, "/1/button%d"},
      {110, 142, "Bookmark Btn %d\n", kPage, 16, 41 + 2 * kPage, "/1/bookmark%d"},
      {143, 143, "????", 0, 1, 0, "/1/setBookmark"},
      {190, 222, "Knob Name Label %d\n", 0, kPage, 0, "/1/knobName%d"},
      {230, 262, "Knob Value Label %d\n", 0, kPage, 0, "/1/knobDisplValue%d"},
      {270, 302, "Button Label %d\n", 0, kPage, 0, "/1/buttonName%d"},
      {310, 342, "Step Led %d\n", 0, kPage, 0, "/1/stepLed%d"},
  };
  static KnobControllerSpec* newCtlrSpec(MemoryManager* mm, bool knobs, unsigned mappingType) {
    KnobControllerSpec* spec = make(mm);
    spec->knobs_ = knobs;
    spec->mappingType_ = int(mappingType);
    spec->genDefaultMapping(mappingType);
    return spec;
  }
  void fields(Fields& f) override {
    ControllerSpec::fields(f);
    f.segment();
    f.s32(knobs_);
    f.s32(buttons_);
    f.s32(controlsOnPage_);
    f.s32(mappingType_);
  }
  Object* clone() override { return copy(); }

  RemoteDispatch* createRemoteDispatch(bool multipleManagers, const HashMap* inputs, const HashMap* outputs) override;
  std::span<const ControlRow> controls() const override { return kControls; }
  String* descriptionForKey(int key) const override;
  ControllerIo io() const override {
    ControllerIo io = ControllerSpec::io();
    io.channel = true;
    return io;
  }

 private:
  int32_t knobs_ = 1, buttons_ = 1;  // 0: faders
  int32_t controlsOnPage_ = kPage, mappingType_ = quarlo_event::kControlChange;
};

}  // namespace quarlo_model

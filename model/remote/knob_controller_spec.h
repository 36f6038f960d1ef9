/*
 * Describes the controls of a knob or fader device as a table of keys, labels and OSC addresses,
 * and holds the few settings that tell one such device from another. newCtlrSpec stores the
 * settings and then fills in the default mapping. The dispatch made by createRemoteDispatch asks
 * this spec which key an event belongs to and what value it carries, so keys, table and dispatch
 * have to change together.
 */
#pragma once
#include "model/remote/controller_spec.h"
#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

// Eight knobs or faders with eight buttons, which show one page of a module at a time, and buttons to go elsewhere.
class KnobControllerSpec : public Class<KnobControllerSpec, ControllerSpec> {
 public:
  static constexpr ClassInfo kClass{typeCode("kncs"), "KnobControllerSpec", "KnobCtlrSpec"};
  // The dispatch walks through ranges of these keys and subtracts their first, so the order from
  // kPrevStack to kNextSection matters, and 0 must stay free as its sign for no key.
  enum Key {  // of a run, the first
    kSelectStack = 1,
    kSelectModule,
    kSelectPage,
    kSelectSection,
    kPrevStack,
    kNextStack,
    kPrevModule,
    kNextModule,
    kPrevPage,
    kNextPage,
    kPrevSection,
    kNextSection,
    kMainVolume,
    kMainMute,
    kAltVolume,
    kAltMute,
    kPlay,
    kStop,
    kRewind,
    kRecord,
    kAutomation,
    kStackName,
    kModuleName,
    kPageName,
    kSectionName,
    // Runs begin 40 keys apart and take 33 of them: the knobs have 30 to 62, the buttons 70 to
    // 102.
    kParamKnob = 30,
    kParamButton = 70,
    kBookmark = 110,
    // Directly after the last bookmark, 110 + 32 = 142. A longer run would swallow this key.
    kSetBookmark = 143,
    kKnobName = 190,
    kKnobValue = 230,
    kButtonName = 270,
    kStepLight = 310,
  };
  static constexpr int kMoreInRun = 32;  // keys after the first
  // Controls shown at a time. A run has more keys than that, but the dispatch listens to the first
  // eight of the knobs and of the buttons.
  static constexpr int kPage = 8;
  // Each row covers its keys from first to last, both included, and has a "%d" in label and
  // address where it covers more than one. The numbers 24 to 40 belong to one control each. The
  // runs start at 41, 49 and 57, a page apart, so the eight knobs end at 48, just before the
  // buttons.
  static constexpr ControlRow kControls[] = {
      // "@": a knob or a fader
      {kSelectStack, kSelectStack, "Stack Select @"},
      {kSelectModule, kSelectModule, "Module Select @"},
      {kSelectPage, kSelectPage, "Page Select @"},
      {kSelectSection, kSelectSection, "Section Select @"},
      {kPrevStack, kPrevStack, "Prev Stack Button", 1, 1, 24, "/1/prevStack"},
      {kNextStack, kNextStack, "Next Stack Button", 1, 1, 25, "/1/nextStack"},
      {kPrevModule, kPrevModule, "Prev Module Button", 1, 1, 26, "/1/prevModule"},
      {kNextModule, kNextModule, "Next Module Button", 1, 1, 27, "/1/nextModule"},
      {kPrevPage, kPrevPage, "Prev Page Button", 1, 1, 28, "/1/prevPage"},
      {kNextPage, kNextPage, "Next Page Button", 1, 1, 29, "/1/nextPage"},
      {kPrevSection, kPrevSection, "Prev Section Button", 1, 1, 30, "/1/prevSection"},
      {kNextSection, kNextSection, "Next Section Button", 1, 1, 31, "/1/nextSection"},
      {kMainVolume, kMainVolume, "Master Volume @", 1, 1, 32, "/1/masterVol"},
      {kMainMute, kMainMute, "Master Mute Button", 1, 1, 33, "/1/masterMute"},
      {kAltVolume, kAltVolume, "Alt Volume @", 1, 1, 34, "/1/altVol"},
      {kAltMute, kAltMute, "Alt Mute Button", 1, 1, 35, "/1/altMute"},
      {kPlay, kPlay, "Play Button", 1, 1, 36, "/1/play"},
      {kStop, kStop, "Stop Button", 1, 1, 37, "/1/stop"},
      {kRewind, kRewind, "Rewind Button", 1, 1, 38, "/1/rewind"},
      {kRecord, kRecord, "Rec Button", 1, 1, 39, "/1/rec"},
      {kAutomation, kAutomation, "Automation Button", 1, 1, 40, "/1/auto"},
      {kStackName, kStackName, "Group Name Label", 0, 1, 0, "/1/groupName"},
      {kModuleName, kModuleName, "Module Name Label", 0, 1, 0, "/1/moduleName"},
      {kPageName, kPageName, "Page Name Label", 0, 1, 0, "/1/pageName"},
      {kSectionName, kSectionName, "Section Name Label", 0, 1, 0, "/1/sectionName"},
      {kParamKnob, kParamKnob + kMoreInRun, "Param @ %d\n", kPage, kPage, 41, "/1/fader%d"},
      {kParamButton, kParamButton + kMoreInRun, "Param Button %d\n", kPage, kPage, 41 + kPage, "/1/button%d"},
      {kBookmark, kBookmark + kMoreInRun, "Bookmark Btn %d\n", kPage, 16, 41 + 2 * kPage, "/1/bookmark%d"},
      {kSetBookmark, kSetBookmark, "????", 0, 1, 0, "/1/setBookmark"},
      {kKnobName, kKnobName + kMoreInRun, "Knob Name Label %d\n", 0, kPage, 0, "/1/knobName%d"},
      {kKnobValue, kKnobValue + kMoreInRun, "Knob Value Label %d\n", 0, kPage, 0, "/1/knobDisplValue%d"},
      {kButtonName, kButtonName + kMoreInRun, "Button Label %d\n", 0, kPage, 0, "/1/buttonName%d"},
      {kStepLight, kStepLight + kMoreInRun, "Step Led %d\n", 0, kPage, 0, "/1/stepLed%d"},
  };
  // The mapping type is used twice: kept as a field, and passed on to choose the default mapping.
  static KnobControllerSpec* newCtlrSpec(MemoryManager* mm, bool knobs, unsigned mappingType) {
    KnobControllerSpec* spec = make(mm);
    spec->knobs_ = knobs;
    spec->mappingType_ = int(mappingType);
    spec->genDefaultMapping(mappingType);
    return spec;
  }
  // The values carry no names, so their order is what tells them apart. They follow those of the
  // base class, in a segment of their own.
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
  // Takes over what the base class says and only adds the channel.
  ControllerIo io() const override {
    ControllerIo io = ControllerSpec::io();
    io.channel = true;
    return io;
  }

 private:
  // knobs_ also decides the word that descriptionForKey puts in place of "@".
  int32_t knobs_ = 1, buttons_ = 1;  // 0: faders
  // The defaults hold for a spec from make alone; newCtlrSpec replaces the mapping type with its
  // argument.
  int32_t controlsOnPage_ = kPage, mappingType_ = quarlo_event::kControlChange;
};

}  // namespace quarlo_model

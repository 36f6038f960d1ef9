// The grid with encoders, lit buttons for each mode, and a display.
#include "model/remote/grid/grid_remote_dispatch.h"
#include "model/remote/grid/push_display.h"
#include "model/runtime/base/values.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

// Buttons and encoders arrive in handleController and become changes of mode or messages to the
// manager. What the display shows comes back as events with a list, which handleEvent turns into a
// screen of four messages.
class PushRemoteDispatch final : public Class<PushRemoteDispatch, GridRemoteDispatch> {
 public:
  static constexpr ClassInfo kClass{typeCode("pshd"), "PushRemoteDispatch", "PushRemoteDispatch"};

  void resetController() override {
    constexpr std::pair<unsigned, unsigned> kAllButtons[] = {{3, 3},   {9, 9},     {28, 29}, {36, 63},
                                                             {85, 90}, {110, 115}, {20, 27}, {102, 109}};
    for (const auto& [first, last] : kAllButtons) light(first, last, false);
    updateGridColors(GridPicture::blank());
  }

  // The second argument is ignored and true is always passed on. The buttons are lit afterwards
  // because lightBtns reads the mode that has just been set.
  void setMajorMode(GridMode mode, bool) override {
    GridRemoteDispatch::setMajorMode(mode, true);
    lightBtns();
  }

  void handleEvent(Event* event) override {
    const unsigned type = event->getEventType();
    // The three display events end here, even if their list is missing; all others go to the base
    // class.
    if (type != kLpadRackEditDisplay && type != kLpadRackNavDisplay && type != kLpadStacksDisplay)
      return GridRemoteDispatch::handleEvent(event);
    const auto* message = dynamic_cast<quarlo_event::StandardMessage*>(event);
    const auto* list = message ? dynamic_cast<ArrayList*>(message->getValue()) : nullptr;
    if (!list) return;
    if (type == kLpadRackEditDisplay) return show(rackEditScreen(*list));
    if (type == kLpadRackNavDisplay) return show(push_display::rackNavigation(stacksIn(*list, false)));
    show(push_display::stacks(title(), stacksIn(*list, true)));
  }

 protected:
  void idle() override {
    GridRemoteDispatch::idle();
    // Nothing is due unless the user button has set a time, and that time has come.
    if (!welcomeAt_ || clock() < *welcomeAt_) return;
    // Cleared so that the welcome is shown once. The pads, buttons and display are then all sent
    // anew.
    welcomeAt_.reset();
    updateFullGrid();
    lightBtns();
    show(push_display::welcome());
  }

  void handleController(unsigned number, unsigned value, MidiEvent* event) override {
    // Scene buttons are numbered from the top down: controller 43 is scene 0 and 36 is scene 7.
    // They hear of the release too, so this has to stand before the test for a value of 0.
    if (number >= kLastScene && number <= kFirstScene) return handleSceneBtn(kFirstScene - number, value != 0);
    // Controllers 71 to 78 are knobs 0 to 7. They report a movement and not a position, hence the
    // true.
    if (number >= kFirstEncoder && number < kMasterEncoder) return handleGridKnob(number - kFirstEncoder, value, true);
    if (number == kMasterEncoder)
      return sendMessageToGridManager(kLpadMasterVolumeKnob, getCurrManagerIndex(), 0, value, true);
    // The pedals go on as the event itself, with press and release alike.
    if (number == kFirstPedal || number == kSecondPedal)
      return forwardMidiToRemoteManager(getCurrManagerIndex(), event);
    // Other buttons act when pressed. The user button alone acts on its release.
    if (value != 0) return press(number);
    if (number == kUser) wasSwitchedToUs();
  }

 private:
  enum Controller : unsigned {
    kLastScene = 36,
    kAuxScene = 41,
    kFirstScene = 43,
    kLeft = 44,
    kRight = 45,
    kUp = 46,
    kDown = 47,
    kUser = 59,
    kFirstPedal = 64,
    kSecondPedal = 69,
    kFirstEncoder = 71,
    kMasterEncoder = 79,
    kPlay = 85,
    kRecord = 86,
    kDuplicate = 88,
    kAutomation = 89,
    kEditMode = 110,
    kNavMode = 111,
    kPresetMode = 113,
    kVolumeMode = 114,
    kPanAndSendMode = 115,
  };

  void press(unsigned number) {
    switch (number) {
      case kPresetMode:
        return setMajorMode(GridMode::kPresets, true);
      case kNavMode:
        return setMajorMode(GridMode::kRackNav, true);
      case kEditMode:
        return setMajorMode(GridMode::kRackEdit, true);
      case kVolumeMode:
        return showMixer(MixerSubMode::kVolume);
      case kPanAndSendMode:
        // Goes back and forth between pan and sends. It looks at the sub-mode last used, which is
        // kept while another mode is shown.
        return showMixer(mixerSubMode_ == MixerSubMode::kPan ? MixerSubMode::kAux : MixerSubMode::kPan);
      case kUp:
        return decrementPart();
      case kDown:
        return incrementPart();
      case kLeft:
        return decrementSection();
      case kRight:
        return incrementSection();
      case kPlay:
        return toggleTransport();
      case kRecord:
        return toggleMainRecord();
      case kAutomation:
        return toggleRtaRecording();
      case kDuplicate:
        if (getMajorMode() == GridMode::kRackEdit) snapshotCurrGroup();
        return;
    }
  }

  void showMixer(MixerSubMode subMode) {
    // Stored before the mode changes, so that whatever the change sets off finds the new sub-mode.
    mixerSubMode_ = subMode;
    setMajorMode(GridMode::kMixer, true);
  }

  // It takes a moment before it listens.
  void wasSwitchedToUs() {
    constexpr uint64_t kSwitchingNs = 200'000'000;
    tellWhetherActive(kAllManagers);
    // Another release of the button within these 200 ms starts the wait again.
    welcomeAt_ = clock() + kSwitchingNs;
  }

  // Both ends are included; a single button is passed as first and last.
  void light(unsigned first, unsigned last, bool on) {
    for (unsigned number = first; number <= last; ++number) sendController(number, on ? midi::kHighestDataByte : 0);
  }

  // Those that do something in this mode.
  void lightBtns() {
    const bool edit = getMajorMode() == GridMode::kRackEdit, mixer = getMajorMode() == GridMode::kMixer;
    const bool presets = getMajorMode() == GridMode::kPresets;
    // Ranges that share a condition are sent together. Scene controllers 36 to 40 are lit only for
    // a module's pages, 41 to 43 in the mixer as well. Each range is sent as lit or dark, so
    // nothing stays on from the former mode.
    light(kLastScene, kAuxScene - 1, edit);
    light(kAuxScene, kFirstScene, edit || mixer);
    light(kLeft, kRight, edit || mixer || presets);
    light(kUp, kDown, edit || presets);
    light(kDuplicate, kDuplicate, edit);
    for (const unsigned always :
         {kPlay, kRecord, kAutomation, kEditMode, kNavMode, kPresetMode, kVolumeMode, kPanAndSendMode})
      light(always, always, true);
  }

  const char* title() const {
    constexpr const char* kMixerTitles[] = {"        ** Mixer  Volume **", "        ** Mixer  Pan **",
                                            "        ** Mixer  Aux Send **"};
    // The titles are in the order of MixerSubMode, whose number is the index. Every mode but the
    // mixer gets the title of the presets.
    return getMajorMode() == GridMode::kMixer ? kMixerTitles[unsigned(mixerSubMode_)] : "        ** Stack  Presets **";
  }

  // A null entry reads as an empty text. What is returned may point into the list's string, so it
  // must be used or copied while the list is there.
  static std::string_view textAt(const ArrayList& list, size_t index) {
    const String* text = list.get<String>(index);
    return text ? text->view() : "";
  }

  // Has to match the order in which the manager's updateLcdForStacks fills the list: with values,
  // column 3 has its name at 6 and its value at 7; without them, its name is at 3. A missing value
  // becomes 0.
  static push_display::Stacks stacksIn(const ArrayList& list, bool withValues) {
    push_display::Stacks stacks;
    for (size_t i = 0; i < stacks.size(); ++i) {
      const auto* value = withValues ? list.get<quarlo_base::Float>(2 * i + 1) : nullptr;
      stacks[i] = {std::string(textAt(list, withValues ? 2 * i : i)), value ? value->getFloatValue() : 0};
    }
    return stacks;
  }

  static push_display::Screen rackEditScreen(const ArrayList& list) {
    // The page is last because it may be left out: a list of three entries means a module without
    // a page, which hides the heading too. An empty page name still keeps the heading.
    enum { kStack, kModule, kSection, kPage };
    const auto* section = list.get<quarlo_base::Integer>(kSection);
    // A null section becomes -1, which rackEdit shows as no steps at all.
    return push_display::rackEdit(textAt(list, kStack), textAt(list, kModule),
                                  list.size() > kPage ? std::optional(textAt(list, kPage)) : std::nullopt,
                                  section ? section->getIntValue() : -1);
  }

  void show(const push_display::Screen& screen) {
    // All four lines are sent each time, also the empty ones, which lineMessage fills with spaces
    // and so wipes what stood there.
    for (unsigned line = 0; line < screen.size(); ++line) send(push_display::lineMessage(line, screen[line]));
  }

  // When the device should be drawn again after a switch, by clock(); empty while no switch is
  // pending.
  std::optional<uint64_t> welcomeAt_;
};

RemoteDispatch* PushControllerSpec::createRemoteDispatch(bool multipleManagers, const HashMap* inputs,
                                                         const HashMap* outputs) {
  return initialised(PushRemoteDispatch::make(mm()), this, multipleManagers, inputs, outputs);
}

}  // namespace quarlo_model

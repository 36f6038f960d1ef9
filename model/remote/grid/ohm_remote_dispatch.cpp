// The grid with a row of function keys, whose lights all go in one message.
#include <utility>

#include "model/remote/grid/grid_remote_dispatch.h"
#include "model/remote/grid/rgb_led_map.h"

namespace quarlo_model {

// Changes of single pads and of the keys are gathered in lights_, and idle() sends the whole set,
// so many changes between two calls cost one message.
class OhmRemoteDispatch final : public Class<OhmRemoteDispatch, GridRemoteDispatch> {
 public:
  static constexpr ClassInfo kClass{typeCode("ordp"), "OhmRemoteDispatch", "OhmRemoteDispatch"};

 protected:
  void idle() override {
    GridRemoteDispatch::idle();
    // The flag is cleared as it is read; with nothing changed, nothing is sent.
    if (std::exchange(changed_, false)) send(lights_.message());
  }

  void handleOtherNote(unsigned note) override {
    enum {
      kPresetsOrMixer = 69,
      kPrevPart = 70,
      kNextPart = 71,
      kMenu = 77,
      kPrevSection = 78,
      kNextSection = 79,
      kNav = 87
    };
    switch (note) {
      case kPresetsOrMixer:
        // From any mode other than the presets this key leads to the presets; only from there does
        // it lead to the mixer.
        return setMajorMode(getMajorMode() == GridMode::kPresets ? GridMode::kMixer : GridMode::kPresets, true);
      case kNav:
        return setMajorMode(GridMode::kRackNav, true);
      case kPrevPart:
        return decrementPart();
      case kNextPart:
        return incrementPart();
      case kPrevSection:
        return decrementSection();
      case kNextSection:
        return incrementSection();
      case kMenu:
        // The menu belongs to a module's pages, so in other modes the key does nothing.
        if (getMajorMode() == GridMode::kRackEdit) sendMessageToGridManager(kLpadShowEditMenu, getCurrManagerIndex());
        return;
    }
  }

  void updateGridBtn(unsigned row, unsigned column, unsigned color) override {
    lights_.pads[music::GridPad{row, column}.index()] = model().mapColor(color);
    changed_ = true;
  }

  void updateGridColors(const GridPicture& picture) override {
    // Position in the picture's partsAndSections gives the light of the key: entry 0 goes to light
    // 2, entry 1 to light 1, entry 2 to light 5 and entry 3 to light 4.
    constexpr size_t kKeysOfPartsAndSections[] = {2, 1, 5, 4};
    GridRemoteDispatch::updateGridColors(picture);
    // A partial picture, or one for another mode, leaves the key lights as they were.
    if (!picture.isWhole || getMajorMode() != GridMode::kRackEdit) return;
    for (size_t i = 0; i < picture.partsAndSections.size(); ++i)
      lights_.functions[kKeysOfPartsAndSections[i]] = model().mapColor(picture.partsAndSections[i]);
  }

 private:
  // Holds the state of every light, changed or not, because the message cannot carry only a part.
  RgbLedMap lights_;
  bool changed_ = false;
};

RemoteDispatch* OhmControllerSpec::createRemoteDispatch(bool multipleManagers, const HashMap* inputs,
                                                        const HashMap* outputs) {
  return initialised(OhmRemoteDispatch::make(mm()), this, multipleManagers, inputs, outputs);
}

}  // namespace quarlo_model

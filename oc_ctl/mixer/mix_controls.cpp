/*
 * Colours and guards the mixing controls for whatever panel holds them, finding them by outlet
 * name or view type and keeping no state of its own.
 */
#include "oc_ctl/mixer/mix_controls.h"

#include "oc_ctl/base/kc_binding_ctlr.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "views/kv_button.h"
#include "views/kv_knob.h"
#include "views/kv_scroller.h"
#include "views/palette.h"
#include "views/view_images.h"

namespace mix {

void colorSlidersAndKnobs(KCBindingCtlr& panel, ui::Color color) {
  // Only views of files already loaded are reached, so this must run after loading. The cast to a
  // slider also accepts a scroller, which the second test leaves out.
  for (const auto& file : panel.files())
    for (const auto& [outlet, view] : file.outlets())
      if (dynamic_cast<KVKnob*>(view.get()) ||
          (dynamic_cast<KVSlider*>(view.get()) && !dynamic_cast<KVScroller*>(view.get())))
        as<KVView>(*view).setMainColor(color);
}

void colorMuteAndSolo(KCBindingCtlr& panel, ui::Color stackColor) {
  constexpr ui::Color kOrange{1, 0.5f, 0};
  const bool grey = stackColor.saturation() == 0;
  panel.out<KVView>(kMute.outlet).setMainColor(grey ? stackColor : paletteColor("KaleiBrightBlueClr"));
  // The panel must have the mute button, while solo is optional.
  if (panel.has(kSolo.outlet)) panel.out<KVView>(kSolo.outlet).setMainColor(grey ? stackColor : kOrange);
}

void dressRecordButtons(KCBindingCtlr& panel, ui::Color background) {
  const auto dress = [&](const Control& control, int on, int off) {
    auto& button = panel.out<KVButton>(control.outlet);
    button.setMainColor(background);
    button.setBackgroundColor(background);
    button.setOnImageId(on);
    button.setOffImageId(off);
  };
  dress(kAudioRec, imageNamed("AudioRecOn"), imageNamed("AudioRecOff"));
  dress(kMidiRec, imageNamed("MidiRecOn-2"), imageNamed("MidiRecOff"));
}

bool refuseArming(KCBindingCtlr& panel, std::initializer_list<const char*> recordButtons, int tag, int value) {
  // Only a change to 1 can arm; switching off goes through even when recording isn't allowed.
  if (value != 1 || panel.mainCtlr()->sessionRecordOK()) return false;
  for (const char* outlet : recordButtons) {
    if (panel.tagOf(outlet) != tag) continue;
    // The view shows the click already, so it is set back before the message appears.
    panel.out<KVButton>(outlet).setIntValue(0);
    panel.mainCtlr()->showInfoMessage("You have to save this project before you can make recordings of it!", "Warning");
    return true;
  }
  return false;
}

}  // namespace mix

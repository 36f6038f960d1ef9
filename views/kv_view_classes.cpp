/*
 * Registers view classes under text names, each with a default size, so that interface files can
 * create them by name. Most lines use the template form of addViewClass, which needs only the
 * class, the name and the size. Two classes go through addTextClass, which hands over its own
 * maker: it makes the view and then adjusts it before anyone else sees it. The strings are what an
 * interface file has to spell, so a changed string no longer matches the files that use the old
 * one.
 */
#include "views/kv_view_classes.h"

#include "platform/ui/view_classes.h"
#include "views/decorations.h"
#include "views/kv_audio_meter.h"
#include "views/kv_audio_waveform.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/kv_chord_row.h"
#include "views/kv_cloud.h"
#include "views/kv_custom_panel_bg_view.h"
#include "views/kv_cv_meter.h"
#include "views/kv_envelope.h"
#include "views/kv_fader_pad.h"
#include "views/kv_item_picker.h"
#include "views/kv_keyboard.h"
#include "views/kv_knob.h"
#include "views/kv_label.h"
#include "views/kv_led.h"
#include "views/kv_list_view.h"
#include "views/kv_matrix_row.h"
#include "views/kv_menu_button.h"
#include "views/kv_midi_clip_well.h"
#include "views/kv_midi_meter.h"
#include "views/kv_module_bg_view.h"
#include "views/kv_module_scroll_view.h"
#include "views/kv_multi_button.h"
#include "views/kv_note_view.h"
#include "views/kv_number_box.h"
#include "views/kv_port_box.h"
#include "views/kv_port_view.h"
#include "views/kv_routing_cable_view.h"
#include "views/kv_scroller.h"
#include "views/kv_seq_view.h"
#include "views/kv_slider.h"
#include "views/kv_slider_row.h"
#include "views/kv_slider_row2.h"
#include "views/kv_step_label_row.h"
#include "views/kv_tabs_button.h"
#include "views/kv_timing_scale.h"
#include "views/kv_vert_keyboard.h"
#include "views/kv_waveform.h"
#include "views/kv_xy_pad.h"
#include "views/sampler/kv_audio_overview.h"
#include "views/sampler/kv_audio_wave_view.h"
#include "views/sampler/kv_audio_waveform2.h"
#include "views/sampler/kv_keymap.h"
#include "views/sampler/sampler_list_items.h"

using ui::addViewClass;

namespace {

// What lies in a panel has its text on one line with the buttons beside it.
template <class T>
void addTextClass(const char* name, ui::Size size, void (*prepare)(T&)) {
  // The braces pair the maker with the size. The maker copies the prepare pointer, because it runs
  // whenever a view is asked for, long after this call has returned.
  addViewClass(name, {[=](ui::Rect frame) -> ui::Ref<ui::View> {
                        // The frame goes in first, so that prepare can already read the view's
                        // bounds, as the one for KVNumberBox does.
                        auto view = ui::make<T>(frame);
                        prepare(*view);
                        return view;
                      },
                      size});
}

}  // namespace

// The name and the class in the angle brackets are independent of each other, so the compiler
// doesn't notice when a line pairs the wrong two.
void addKVViewClasses() {
  addViewClass<KVAudioMeter>("KVAudioMeter", {16, 100});
  addViewClass<KVAudioOverview>("KVAudioOverview", {400, 22});
  addViewClass<KVAudioWaveView>("KVAudioWaveView", {400, 90});
  addViewClass<KVAudioWaveform>("KVAudioWaveform", {130, 50});
  addViewClass<KVAudioWaveform2>("KVAudioWaveform2", {400, 90});
  addViewClass<KVBevel>("KVBevel", {100, 2});
  addViewClass<KVBlock>("KVBlock", {100, 60});
  addViewClass<KVBox>("KVBox", {100, 60});
  addViewClass<KVButton>("KVButton", {50, 18});
  addViewClass<KVChordRow>("KVChordRow", {512, 80});
  addViewClass<KVCloud>("KVCloud", {200, 80});
  addViewClass<KVCustomPanelBgView>("KVCustomPanelBgView", {700, 200});
  addViewClass<KVCvMeter>("KVCvMeter", {60, 10});
  addViewClass<KVEnvelope>("KVEnvelope", {260, 84});
  addViewClass<KVFaderPad>("KVFaderPad", {30, 90});
  addViewClass<KVGateRow2>("KVGateRow2", {512, 60});
  addViewClass<KVGeneralScrollView>("KVGeneralScrollView", {512, 200});
  addViewClass<KVGradient>("KVGradient", {100, 16});
  addViewClass<KVHorizListView>("KVHorizListView", {200, 60});
  addViewClass<KVItemPicker>("KVItemPicker", {160, 200});
  addViewClass<KVKeyboard>("KVKeyboard", {400, 50});
  addViewClass<KVKeymap>("KVKeymap", {1280, 271});
  addViewClass<KVKnob>("KVKnob", {35, 35});
  // The class is spelled out because it can't be deduced from a lambda; once it is known, the
  // lambda, which captures nothing, converts to the function pointer. The flat style is set only
  // on labels made by this name, not in the constructor, so a label made directly in code has to
  // ask for it.
  addTextClass<KVLabel>("KVLabel", {60, 15}, [](KVLabel& label) { label.setViewStyle(KVView::Flat); });
  addViewClass<KVLed>("KVLed", {12, 12});
  addViewClass<KVListView>("KVListView", {200, 200});
  addViewClass<KVMSampBox>("KVMSampBox", {100, 60});
  addViewClass<KVMatrixRow>("KVMatrixRow", {512, 16});
  addViewClass<KVMenuButton>("KVMenuButton", {80, 18});
  addViewClass<KVMeter>("KVMeter", {16, 100});
  addViewClass<KVMidiClipWell>("KVMidiClipWell", {30, 18});
  addViewClass<KVPresetWell>("KVPresetWell", {30, 18});
  addViewClass<KVMidiMeter>("KVMidiMeter", {100, 18});
  addViewClass<KVModuleBgView>("KVModuleBgView", {760, 96});
  addViewClass<KVModuleScrollView>("KVModuleScrollView", {780, 600});
  addViewClass<KVModuleStackView>("KVModuleStackView", {760, 600});
  addViewClass<KVMultiButton>("KVMultiButton", {120, 18});
  addViewClass<KVNeonBlock>("KVNeonBlock", {100, 60});
  addViewClass<KVNoteView>("KVNoteView", {512, 1664});
  // The offset comes from the height at creation: the default 18 gives int(18 - 12) / 2 = 3. The
  // cast comes before the division, so a height of 19 gives int(7) / 2 = 3 as well. This runs once
  // for each box, so a later change of height doesn't pass through here.
  addTextClass<KVNumberBox>("KVNumberBox", {45, 18},
                            [](KVNumberBox& box) { box.setValueYOffset(int(box.bounds().h - 12) / 2); });
  addViewClass<KVOverlay>("KVOverlay", {100, 40});
  addViewClass<KVPortBox>("KVPortBox", {170, 20});
  addViewClass<KVPortView>("KVPortView", {246, 18});
  addViewClass<KVRoutingCableView>("KVRoutingCableView", {200, 70});
  addViewClass<KVScroller>("KVScroller", {200, 16});
  addViewClass<KVSeqView>("KVSeqView", {528, 160});
  addViewClass<KVSlider>("KVSlider", {100, 16});
  addViewClass<KVSliderRow>("KVSliderRow", {520, 90});
  addViewClass<KVSliderRow2>("KVSliderRow2", {512, 60});
  addViewClass<KVStepLabelRow>("KVStepLabelRow", {512, 16});
  addViewClass<KVTabsButton>("KVTabsButton", {400, 23});
  addViewClass<KVTimingScale>("KVTimingScale", {200, 100});
  addViewClass<KVVertKeyboard>("KVVertKeyboard", {24, 200});
  // The base class can be named too, for a plain area with only a background and a border.
  addViewClass<KVView>("KVView", {100, 60});
  addViewClass<KVWaveform>("KVWaveform", {130, 50});
  addViewClass<KVXyPad>("KVXyPad", {100, 100});
}

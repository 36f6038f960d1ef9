/*
 * Builds the small settings windows of a sequencer from constant tables of controls. Each
 * constructor chooses a view file and a table; init() binds the table's entries, fills in their
 * values, attaches the menu of MIDI outputs and applies colours and fonts. show() asks the module
 * to report its values again. The panel keeps just a span of its table, so a table must outlive
 * the panel, as the constants here do.
 */
#include "oc_ctl/editors/sequencers/sequencer_prefs_ctlrs.h"

#include "model/modules/sequencers/mono_note.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "views/fonts.h"
#include "views/kv_box.h"
#include "views/kv_menu_button.h"
#include "views/palette.h"

namespace sequencer_prefs {
namespace {

using namespace quarlo_module;

// The port menu names no list of items, because its entries depend on the devices present;
// setMidiOutMenu supplies them.
constexpr Control kMidiControls[] = {
    label("mainMidiOutLbl", "Main MIDI Out: MonoNote Out 1"), label("midiChannelLbl", "MIDI Channel"),
    menu("midiChannelMenu", kMnMidiChannelID, "1to16"),       label("midiPortLbl", "Alt MIDI Out"),
    menu("midiPortMenu", kNsDirectMidiOutID, nullptr),
};

// The three CC numbers are one parameter with an index counted from 0, so "CC Num 3" is index 2.
constexpr Control kMonoNoteControls[] = {
    label("midiChannelLbl", "MIDI Channel"),
    menu("midiChannelMenu", kMnMidiChannelID, "1to16"),
    label("midiPortLbl", "MIDI Alt Output"),
    menu("midiPortMenu", kNsDirectMidiOutID, nullptr),
    label("ccNum1Lbl", "CC Num 1"),
    whole("ccNum1NumBox", param(kMnCcNumID, 0)),
    label("ccNum2Lbl", "CC Num 2"),
    whole("ccKal2NumBox", param(kMnCcNumID, 1)),
    label("ccNum3Lbl", "CC Num 3"),
    whole("ccNum3NumBox", param(kMnCcNumID, 2)),
    label("labelModeLbl", "Seq Step Labels:"),
    menu("labelModeMenu", kSeqLabelModeID, "LblModeA"),
    label("stepLengthModeLbl", "Step Len Mode:"),
    menu("stepLengthModeMenu", kNsStepLengthModeID, "StepLenMode"),
    label("legatoModeLbl", "Legato"),
    menu("legatoModeMenu", kMnLegatoModeID, "onOff"),
    label("bendRangeLbl", "Bend Range"),
    whole("bendRangeNumBox", kMnBendRangeID),
    label("pitchGlideModeLbl", "Glide Mode"),
    menu("pitchGlideModeMenu", kMnPitchGlideModeID, "PGlideMode"),
};

}  // namespace
}  // namespace sequencer_prefs

void KCSequencerPrefsPanel::init() {
  KCBindingDialog::init();
  for (const Control& control : controls_) setup(control);
  updateViewsFromBindings();
  // This has to follow the setup of the controls, since it looks up the menu button and asks for
  // its parameter.
  setMidiOutMenu(mainCtlr()->midiOutputMenu());

  const ui::Color ground = paletteColor("MedBgColor");
  out<KVBox>("bodyView").setBackgroundColor(ground);
  out<KVBox>("bodyView").setBorderColor(ground);
  for (const Control& control : controls_) {
    auto& view = out<KVView>(control.outlet);
    view.setFontAttrs(namedFont("KVMedFont"));
    // Labels get just a text colour. The other controls are drawn in the skinned style on the same
    // ground as the panel's body and border.
    if (control.kind == Control::Label) {
      view.setTextColor(paletteColor("VeryLightTextColor"));
    } else {
      view.setViewStyle(KVView::Skinned);
      view.setBackgroundColor(ground);
    }
  }
}

void KCSequencerPrefsPanel::show() {
  KCDialog::show();
  setIntProperty(quarlo_model::kPropAllParamsChanged, 1);  // the module then tells all its values
}

void KCSequencerPrefsPanel::setMidiOutMenu(const ui::Ref<KVMenu>& menu) {
  out<KVMenuButton>("midiPortMenu").setKVMenu(menu);
  // The items have just been replaced, so the value is asked for again to let the button show the
  // right one.
  getParam(quarlo_module::kNsDirectMidiOutID);
}

KCMidiPrefsCtlr::KCMidiPrefsCtlr(const KCBindingCtlr& moduleCtlr, KCController* parent)
    : KCSequencerPrefsPanel("MidiPrefsProto", sequencer_prefs::kMidiControls, moduleCtlr.moduleEid(), parent,
                            moduleCtlr.refString()) {}

// The base class has already asked for the output port, through setMidiOutMenu, so the channel is
// the one value left to ask for.
void KCMidiPrefsCtlr::init() {
  KCSequencerPrefsPanel::init();
  getParam(quarlo_module::kMnMidiChannelID);  // a rack may show it without show()
}

// The module's class is fixed here, whereas KCMidiPrefsCtlr takes the reference string of
// whichever module it is given.
KCMonoNotePrefsCtlr::KCMonoNotePrefsCtlr(const KCBindingCtlr& monoNoteCtlr, KCController* parent)
    : KCSequencerPrefsPanel("MonoNotePrefsProto", sequencer_prefs::kMonoNoteControls, monoNoteCtlr.moduleEid(), parent,
                            quarlo_module::MonoNote::kClass.refString) {}

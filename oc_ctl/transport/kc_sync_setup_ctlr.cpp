/*
 * Ties the controls of a dialog to a clock's sync parameters and MIDI ports by way of one table.
 * init sets up each entry and fills the views once; show goes through the table again and asks for
 * the values before the dialog opens.
 */
#include "oc_ctl/transport/kc_sync_setup_ctlr.h"

#include "model/modules/clock/groove_clock.h"

namespace {

using quarlo_module::GrooveClock;
using quarlo_primitive::kInputPort;
using quarlo_primitive::kMidiPort;
using quarlo_primitive::kOutputPort;

// A port menu names the direction opposite to its own side: kOutputPort for the input, kInputPort
// for the four outputs.
constexpr Control kControls[] = {
    label("syncInLabel", "Sync IN"),
    label("syncOutLabel", "Sync OUT"),
    label("smpteModeLabel", "SMPTE Format"),
    multi("midiSyncInModeMBtn", GrooveClock::kSyncModeIn, "MIDI Clock|MTC"),
    multi("midiSyncOut1ModeMBtn", GrooveClock::kSyncModeOut1, "MIDI Clock|MTC"),
    multi("midiSyncOut2ModeMBtn", GrooveClock::kSyncModeOut2, "MIDI Clock|MTC"),
    menu("smpteModeMenu", GrooveClock::kSmpteFormat, "SmpteMode"),
    portMenu("midiClockInMenu", GrooveClock::kSyncIn, kMidiPort, kOutputPort, false),
    portMenu("midiClockOut1Menu", GrooveClock::kSyncOut1, kMidiPort, kInputPort, false),
    portMenu("midiClockOut2Menu", GrooveClock::kSyncOut2, kMidiPort, kInputPort, false),
    portMenu("midiClockOut3Menu", GrooveClock::kSyncOut3, kMidiPort, kInputPort, false),
    portMenu("midiClockOut4Menu", GrooveClock::kSyncOut4, kMidiPort, kInputPort, false),
};

}  // namespace

void KCSyncSetupCtlr::init() {
  KCBindingDialog::init();
  for (const Control& control : kControls) setup(control);
  updateViewsFromBindings();
}

void KCSyncSetupCtlr::show() {
  // Labels have no value to ask for, and port menus need a port reference instead of a parameter.
  for (const Control& control : kControls)
    if (control.kind != Control::Label)
      control.kind == Control::PortMenu ? getPortRef(control.target.id) : getParam(control.target.id);
  KCDialog::show();
}

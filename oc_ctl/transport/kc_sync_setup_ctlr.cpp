#include "oc_ctl/transport/kc_sync_setup_ctlr.h"

namespace {

using quarlo_primitive::kInputPort;
using quarlo_primitive::kMidiPort;
using quarlo_primitive::kOutputPort;

constexpr Control kControls[] = {
    label("syncInLabel", "Sync IN"),
    label("syncOutLabel", "Sync OUT"),
    label("smpteModeLabel", "SMPTE Format"),
    multi("midiSyncInModeMBtn", 10, "MIDI Clock|MTC"),
    multi("midiSyncOut1ModeMBtn", 373, "MIDI Clock|MTC"),
    menu("smpteModeMenu", 372, "SmpteMode"),
    portMenu("midiClockInMenu", 191, kMidiPort, kOutputPort, false),
    portMenu("midiClockOut1Menu", 188, kMidiPort, kInputPort, false),
    portMenu("midiClockOut2Menu", 345, kMidiPort, kInputPort, false),
    portMenu("midiClockOut3Menu", 346, kMidiPort, kInputPort, false),
    portMenu("midiClockOut4Menu", 760, kMidiPort, kInputPort, false),
};

}  // namespace

void KCSyncSetupCtlr::init() {
  KCBindingDialog::init();
  for (const Control& control : kControls) setup(control);
  updateViewsFromBindings();
}

void KCSyncSetupCtlr::show() {
  for (const Control& control : kControls)
    if (control.kind != Control::Label)
      control.kind == Control::PortMenu ? getPortRef(control.target.id) : getParam(control.target.id);
  KCBindingDialog::show();
}

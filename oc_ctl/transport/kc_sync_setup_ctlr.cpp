#include "oc_ctl/transport/kc_sync_setup_ctlr.h"

#include "platform/ui/panel.h"
#include "views/decorations.h"
#include "views/palette.h"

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
  KCBindingCtlr::init();
  auto& file = load("SyncSetupProto");
  for (const Control& control : kControls) {
    setup(control);
    auto& view = out<KVView>(control.outlet);
    control.kind == Control::Label ? view.setTextColor(paletteColor("Gray8Clr"))
                                   : view.setBackgroundColor(paletteColor("Gray2Clr"));
  }
  for (const char* outlet : {"syncInBlock", "syncOutBlock", "smpteModeBlock"}) {
    auto& block = out<KVBlock>(outlet);
    block.setBackgroundColor(paletteColor("Gray1Clr"));
    block.setCorners({Corner::Rounded, Corner::Rounded, Corner::Rounded, Corner::Rounded});
  }
  file.onAction("saveAction", [this] { out<ui::Panel>("dialogPanel").panel()->hide(); });
  updateViewsFromBindings();
}

void KCSyncSetupCtlr::show() {
  for (const Control& control : kControls)
    if (control.kind != Control::Label)
      control.kind == Control::PortMenu ? getPortRef(control.target.id) : getParam(control.target.id);
  out<ui::Panel>("dialogPanel").panel()->show();
}

/*
 * Runs the transport bar, whose model is at first the session itself. init loads the panel and
 * subscribes to the session and the engine; when the session names its master clock,
 * propertyChanged makes that the model and, the first time, builds the controls. Requests to the
 * clock compare modelEid() with sessionEid_ to learn whether there is one yet. Clicks reach the
 * base bindings through viewChangedIndexIntValueModFlags, and changes come back through
 * propertyChanged and updateParamId. The automation report is asked for by a command and arrives
 * later in handleEvent.
 */
#include "oc_ctl/transport/kc_transport_ctlr.h"

#include <cmath>
#include <cstdio>

#include "model/engine/engine.h"
#include "model/modules/clock/groove_clock.h"
#include "model/rack/document/document_events.h"
#include "model/rack/document/session.h"
#include "model/runtime/base/entity.h"
#include "model/runtime/base/string.h"
#include "oc_ctl/app/kc_session_ctlr.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/transport/kc_rta_report_ctlr.h"
#include "oc_ctl/transport/kc_sync_setup_ctlr.h"
#include "views/decorations.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/kv_label.h"
#include "views/kv_multi_button.h"
#include "views/kv_number_box.h"
#include "views/palette.h"
#include "views/vector_icons.h"
#include "views/view_images.h"

using namespace quarlo_model;
using quarlo_module::GrooveClock;

namespace {

// _navigateMBtn and _rtaCountBtn have an empty target, because viewChangedIndexIntValueModFlags
// answers them before the bindings do. The loop's bars and switch are properties of the session,
// not parameters of the clock.
constexpr Control kTransportControls[] = {
    label("_bpmLabel", "BPM:"),
    label("_grooveAmtLabel", "Groove:", Just::Left),
    label("_beatBarLabel", ":", Just::Centre),
    real("_grooveAmtNumBox", GrooveClock::kGrooveAmount)
        .precision(0)
        .tip("Groove Amount -- Edit master clock to change groove pattern."),
    multi("_transMBtn", GrooveClock::kRunState, "stop|play")
        .icons(Icon::Stop, Icon::Play)
        .tip("Start or stop playback."),
    toggle("_recBtn", GrooveClock::kRecord)
        .tip("Master Rec-enable: When on and the transport is running, all rec-enabled stacks will be recorded"),
    multi("_navigateMBtn", {}, "Rack|Timeline|Mixer")
        .tip("Top-level UI navigation: Click to switch between the Rack, the Timeline and the Mixer views."),
    push("_rtaCountBtn", {}).tip("RTA Status.  Click to see a detailed report."),
    push("_resetBtn", event(kClockToStart)).icons(Icon::Reset, Icon::Reset).tip("Reset the transport."),
    whole("_barValueNumBox", GrooveClock::kCurrBar, -99999, 99999),
    whole("_beatValueNumBox", GrooveClock::kCurrBeat, -99999, 99999),
    real("_bpmNumBox", GrooveClock::kTempo).tip("Master Tempo (beats-per-minute)"),
    push("_panicBtn", event(kMidiPanic), "Panic")
        .tip("Click this button to send MIDI Note Off messages to all synth modules and MIDI Outputs"),
    label("_extSyncLabel", "SYNC:").tip("Double-click to edit sync settings"),
    toggle("_extSyncBtn", GrooveClock::kSyncEnable)
        .icons(Icon::PowerOn, Icon::PowerOff)
        .tip("External Sync On/Off.  Double-click sync label to edit sync settings"),
    label("_transLoopStateLbl", "Loop Bars:", Just::Left),
    label("_transLoopEndLbl", "-->", Just::Centre),
    whole("_transLoopStartNumBox", property(kSessionTransLoopStart), 1, 99999)
        .tip("Transport Loop starting point (in bars)"),
    whole("_transLoopEndNumBox", property(kSessionTransLoopEnd), 1, 99999)
        .tip("Transport Loop stopping point (in bars)"),
    toggle("_transLoopStateBtn", property(kSessionTransLoopState), "LoopBars").tip("Transport Loop On/Off"),
};
// These are hidden and shown together by setExternalSyncStatus.
constexpr const char* kLoopControls[] = {"_transLoopStateLbl", "_transLoopStateBtn", "_transLoopEndLbl",
                                         "_transLoopStartNumBox", "_transLoopEndNumBox"};

}  // namespace

// Defined here because destroying the owned report dialog needs its complete type.
KCTransportCtlr::~KCTransportCtlr() = default;

// The session stands in as the model until a clock is known; the equality of the two ids is what
// the other methods test.
KCTransportCtlr::KCTransportCtlr(entityId session, KCSessionCtlr* parent)
    : KCBindingCtlr("Trans-Clock", session, parent, GrooveClock::kClass.refString), sessionEid_(session) {}

void KCTransportCtlr::init() {
  KCBindingCtlr::init();
  load("TransportProto");
  const ui::Color bar = paletteColor("k3ModStdHeader"), field = paletteColor("k3StackBg"),
                  text = paletteColor("Gray9Clr");
  auto& view = out<KVBox>("_transportView");
  view.setBackgroundColor(bar);
  view.setDrawTopBorder(false);
  view.setDrawBottomBorder(false);
  out<KVGradient>("_topGradient").setGradientImage(imageNamed("GradientHorizA-5x16"));
  auto& line = out<KVBevel>("_bottomBevel");
  line.setMainColor(paletteColor("Gray4Clr"));
  auto& centre = out<KVBlock>("_centerBlock");
  centre.setBackgroundColor(field);
  centre.setCorners(Corners::all(Corner::Rounded));
  centre.setCornerRadius(10);
  centre.setDrawBorder(false);
  centre.setViewStyle(KVView::InsetOutline);
  auto& load = out<KVLabel>("_cpuLabel");
  load.setTextColor(text);
  load.setToolTip("Rendering CPU load in percent");
  showLoad(0);  // the engine tells changes
  out<KVLabel>("_messageLabel").setTextColor(text);
  setRewireMode(mainCtlr()->isReWirePanel());
  // The subscriptions come after the panel is loaded, because propertyChanged writes to its views.
  subscribeToPropertyChange(kSessionMasterClockEid, sessionEid_);
  for (const unsigned id : {kEngineRenderLoad, kEngineRtaState, kEngineRtaReportNeeded})
    subscribeToPropertyChange(id, mainCtlr()->engineEid());
}

// The mixing host leads: there is no other clock to follow.
void KCTransportCtlr::setRewireMode(bool rewire) {
  // Works in both directions: false brings the sync controls back and hides the sign.
  for (const char* outlet : {"_extSyncLabel", "_extSyncBtn"}) out<KVView>(outlet).setHidden(rewire);
  auto& sign = out<KVLabel>("_rewireLabel");
  sign.setHidden(!rewire);
  sign.setStringValue("ReWire");
  sign.setJustification(KVLabel::Centred);
  sign.setBackgroundColor(paletteColor("Gray2Clr"));
  sign.setBorderColor(paletteColor("Gray1Clr"));
  sign.setDrawBackground(true);
  sign.setDrawBorder(true);
  sign.setTextColor(ui::Color{1, 1, 0});
  sign.setToolTip("This indicator means you are running in Rewire mode.");
}

// Runs once, after the first clock has become the model, so that the first update of the views
// reads from the clock and not from the session. The looks are set after setup so that they have
// the last word.
void KCTransportCtlr::createBindings() {
  for (const Control& control : kTransportControls) setup(control);
  updateViewsFromBindings();
  const ui::Color bar = paletteColor("k3ModStdHeader"), field = paletteColor("k3StackBg"),
                  text = paletteColor("Gray9Clr");
  for (const char* outlet :
       {"_navigateMBtn", "_resetBtn", "_transMBtn", "_recBtn", "_panicBtn", "_transLoopStateBtn", "_extSyncBtn"})
    out<KVView>(outlet).setBackgroundColor(bar);
  auto& record = out<KVButton>("_recBtn");
  record.setMainColor(ui::Color{0.55f, 0.1f, 0.1f});
  record.setOnIconType(Icon::RedRecord);
  record.setOffIconType(Icon::RedRecord);
  for (const char* outlet : {"_barValueNumBox", "_beatValueNumBox", "_bpmNumBox", "_grooveAmtNumBox"}) {
    auto& box = out<KVNumberBox>(outlet);
    box.setViewStyle(KVView::Flat);
    box.setDrawBorder(false);
    box.setBackgroundColor(field);
    box.setTextColor(text);
  }
  const auto font = [&](const char* outlet, double size) {
    auto& view = out<KVView>(outlet);
    view.setFontAttrs({"Liberation Sans", size, text, true});
    view.setTextColor(text);
  };
  for (const char* outlet : {"_barValueNumBox", "_beatValueNumBox", "_beatBarLabel"}) font(outlet, 18);
  font("_bpmNumBox", 14);
  for (const char* outlet : {"_barValueNumBox", "_beatValueNumBox", "_bpmNumBox"})
    out<KVNumberBox>(outlet).setValueYOffset(1);  // their figures are taller
  // Bar and beat only show the place; moving it goes through locateToBar or resetTransport.
  out<KVNumberBox>("_barValueNumBox").setReadonly(true);
  out<KVNumberBox>("_beatValueNumBox").setReadonly(true);
  for (const char* outlet : {"_transLoopStartNumBox", "_transLoopEndNumBox"}) {
    auto& box = out<KVNumberBox>(outlet);
    box.setViewStyle(KVView::Flat);
    box.setBackgroundColor(field);
    box.setBorderColor(field);
    box.setTextColor(text);
  }
  auto& rta = out<KVButton>("_rtaCountBtn");
  // Momentary, as the button opens the report and has no state of its own to keep; its label tells
  // the state of the recording.
  rta.setMode(KVButton::Momentary);
  rta.setBackgroundColor(field);
  rta.setMainColor(field);
  rta.setCorners(Corners::all(Corner::Rounded));
  rta.setCornerRadius(4);
  rta.setDrawBorder(false);
  rta.setViewStyle(KVView::Flat);
  out<KVLabel>("_extSyncLabel").setEditable(true);
  // Asks for a first report, so that the count does not wait for the engine to announce a change.
  updateRtaReport();
}

// From the engine -----------------------------------------------------------------------------------------------------

void KCTransportCtlr::propertyChanged(PropertyChangedMessage& change) {
  if (change.propertyId == kEngineRenderLoad) return showLoad(floatOf(change.value));
  if (change.propertyId == kEngineRtaReportNeeded) return updateRtaReport();
  if (change.propertyId == kEngineRtaState) {
    rtaState_ = intOf(change.value);
    if (rtaReportCtlr_) rtaReportCtlr_->updateRtaState(rtaState_, intOf(change.arg, -1));
    return updateRtaCountBtn();
  }
  if (change.propertyId != kSessionMasterClockEid) return KCBindingCtlr::propertyChanged(change);
  const auto* clock = dynamic_cast<const quarlo_base::EntityRef*>(change.value.get());
  // A value that is no entity reference, or that names the present clock again, changes nothing.
  if (!clock || clock->getEntityId() == modelEid()) return;
  // Has to be read before setModelEid, which ends the equality that marks the first clock. With a
  // later clock only the model changes, and the controls made for the first one are kept.
  const bool known = modelEid() != sessionEid_;
  setModelEid(clock->getEntityId());
  if (!known) createBindings();
}

// The load is a fraction of 1. The colour goes by the value before rounding: 0.804 reads 80 and is
// already red, while 0.75 is yellow. The fixed width of three figures keeps short numbers from
// shifting.
void KCTransportCtlr::showLoad(float load) {
  constexpr float kHigh = 70, kTooHigh = 80;
  const float percent = load * 100;
  char text[32];
  std::snprintf(text, sizeof text, "CPU: %3.0f", double(percent));
  auto& view = out<KVLabel>("_cpuLabel");
  view.setStringValue(text);
  view.setTextColor(percent > kTooHigh ? ui::Color{1, 0, 0}
                    : percent > kHigh  ? ui::Color{1, 1, 0}
                                       : paletteColor("Gray8Clr"));
}

void KCTransportCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  // The base comes first, so that the bound controls have the new value before the sync status
  // enables, locks or hides some of them.
  KCBindingCtlr::updateParamId(id, index, value, ignoreTag);
  if (id == GrooveClock::kExtSyncStatus) setExternalSyncStatus(value.asInt());
  if (id != GrooveClock::kRtaRecord) return;
  updateRtaReport();
  // Any change of this parameter renews the count, but only switching it on opens the report.
  if (value.asInt()) showRtaReport();
}

// Automation ----------------------------------------------------------------------------------------------------------

void KCTransportCtlr::updateRtaReport() {
  // This only asks. The rows come back to handleEvent as a kRtaReport message, which renews the
  // button's count and the dialog, if there is one.
  sendOfflineCommand(kOlGenRtaReport, 0, EntityRef::newEntityRef(mm(), eid()),
                     EntityRef::newEntityRef(mm(), sessionEid_));
}

void KCTransportCtlr::handleEvent(quarlo_base::Event* event) {
  const auto* report = dynamic_cast<const quarlo_event::StandardMessage*>(event);
  if (!report || report->getEventType() != kRtaReport) return KCBindingCtlr::handleEvent(event);
  const auto* rows = dynamic_cast<const quarlo_base::ArrayList*>(report->getValue());
  // An answer without a list counts as no tracks; an open dialog then keeps the rows it has.
  rtaParamCount_ = rows ? int(rows->size()) : 0;
  if (rtaReportCtlr_ && rows) rtaReportCtlr_->updateRtaReportData(*rows);
  updateRtaCountBtn();
}

void KCTransportCtlr::updateRtaCountBtn() {
  auto& button = out<KVButton>("_rtaCountBtn");
  const std::string tracks = rtaParamCount_ ? "RTA: " + std::to_string(rtaParamCount_) + " tr" : "";
  // The state goes before the count: with three tracks the button reads "RTA: 3 tr", but "RTA Q'd"
  // as soon as recording is queued. With no tracks and nothing going on it is blank.
  button.setLabel(rtaState_ == RtaRecording ? "RTA REC" : rtaState_ == RtaQueued ? "RTA Q'd" : tracks);
  button.setTextColor(rtaState_ == RtaRecording ? ui::Color{1, 0.2f, 0.2f}
                      : rtaState_ == RtaQueued  ? ui::Color{1, 1, 0}
                                                : ui::Color::white(1));
}

void KCTransportCtlr::showRtaReport() {
  // The dialog is made on first use and then kept. Its callback may hold this, because the
  // controller owns the dialog.
  if (!rtaReportCtlr_) {
    rtaReportCtlr_ = std::make_unique<KCRtaReportCtlr>(*this);
    rtaReportCtlr_->tracksChanged = [this] { updateRtaReport(); };
    // Changes of state that came before the dialog existed were only stored, so it is told the
    // present one here. The beat is not known, hence -1; the next change brings it.
    rtaReportCtlr_->updateRtaState(rtaState_, -1);
  }
  // Asked on each opening, as a new dialog has no rows and a kept one may hold old ones.
  updateRtaReport();
  rtaReportCtlr_->show();
}

// Sync ----------------------------------------------------------------------------------------------------------------

void KCTransportCtlr::editSyncSetup() {
  if (modelEid() == sessionEid_) return;  // no clock yet
  // Made only now, because its constructor needs the id of a real clock.
  if (!syncSetupCtlr_) syncSetupCtlr_ = ui::make<KCSyncSetupCtlr>(modelEid(), this);
  syncSetupCtlr_->show();
}

// Whoever leads has start, stop and place; MIDI clock has the tempo too.
void KCTransportCtlr::setExternalSyncStatus(int status) {
  // Kept for toggleTransport, which must refuse while another clock leads.
  externalSyncStatus_ = status;
  const bool follows = status == GrooveClock::kFollowsMidiClock || status == GrooveClock::kFollowsTimeCode;
  out<KVMultiButton>("_transMBtn").setEnabled(!follows);
  out<KVButton>("_resetBtn").setEnabled(!follows);
  auto& tempo = out<KVNumberBox>("_bpmNumBox");
  // Following time code leaves the tempo open to the user, so this tests for MIDI clock alone and
  // not for follows.
  tempo.setEnabled(status != GrooveClock::kFollowsMidiClock);
  tempo.setReadonly(status == GrooveClock::kFollowsMidiClock);
  if (follows) {
    // The loop is switched off in the session and on its button. Nothing here restores it: when
    // this clock leads again the controls reappear, with the loop still off.
    setIntProperty(kSessionTransLoopState, 0);
    out<KVButton>("_transLoopStateBtn").setIntValue(0);
  }
  for (const char* outlet : kLoopControls) out<KVView>(outlet).setHidden(follows);
}

// Playing changes nothing that is saved.
void KCTransportCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  if (tag == tagOf("_navigateMBtn")) return as<KCSessionCtlr>(parent())->navigateToView(KCSessionCtlr::Panel(value));
  // Only the press opens the report; the release comes with 0 and ends here.
  if (tag == tagOf("_rtaCountBtn")) return value ? showRtaReport() : void();
  // Set for the four buttons that play rather than edit, and true only during the base call below.
  // If the base reports an edit meanwhile, setDocEdited drops it; a click on the tempo or the loop
  // still marks the project as edited.
  for (const char* outlet : {"_transMBtn", "_recBtn", "_resetBtn", "_panicBtn"}) plays_ |= tag == tagOf(outlet);
  KCBindingCtlr::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
  // Cleared at once, or later edits would go unmarked.
  plays_ = false;
}

void KCTransportCtlr::setDocEdited(bool edited) {
  if (!plays_) KCBindingCtlr::setDocEdited(edited);
}

// Requests ------------------------------------------------------------------------------------------------------------

void KCTransportCtlr::sendToClock(unsigned eventType) {
  // Without a clock the request is dropped, not kept until one appears.
  if (modelEid() != sessionEid_) sendEvent(eventType);
}

void KCTransportCtlr::toggleTransport() {
  // Any status but kLeads refuses, which covers the keyboard or menu way in as well as the
  // disabled button.
  if (externalSyncStatus_ != GrooveClock::kLeads) return;
  // The button itself holds whether the transport runs, so it is read before it is turned over
  // below. Two calls in a row thus send a start and then a stop, without waiting for the clock to
  // answer.
  const bool wasRunning = running();
  sendToClock(wasRunning ? kClockStop : kClockStart);
  out<KVMultiButton>("_transMBtn").setIntValue(!wasRunning);
}

void KCTransportCtlr::resetTransport() { sendToClock(kClockToStart); }
void KCTransportCtlr::panic() { sendToClock(kMidiPanic); }

void KCTransportCtlr::locateToBar(float bar) {
  // The mixing host decides the place in ReWire mode, so the request ends with a debug message.
  if (mainCtlr()->isReWirePanel()) return debug("Trans locate : disabled in ReWire mode\n");
  if (modelEid() != sessionEid_)
    sendEvent(kClockLocateToBar, nullptr, quarlo_base::Float::newFloat(mm(), bar), modelEid());
}

void KCTransportCtlr::showPanel(int panel) { out<KVMultiButton>("_navigateMBtn").setIntValue(panel); }
// This and the next two answer with what the controls show, not with a question to the engine;
// after toggleTransport the new state is therefore visible here at once.
bool KCTransportCtlr::running() { return out<KVMultiButton>("_transMBtn").intValue(); }
bool KCTransportCtlr::mainRecEnabled() { return out<KVButton>("_recBtn").intValue(); }
float KCTransportCtlr::tempo() { return out<KVNumberBox>("_bpmNumBox").floatValue(); }
void KCTransportCtlr::setMessage(const std::string& text) { out<KVLabel>("_messageLabel").setStringValue(text); }

/*
 * Builds the panel of a unit that makes control voltages: a fixed set of controls at once, and a
 * caption and port menu for each output bus once the module has told their count. createBindings
 * subscribes to the bus count and the output mode and asks for both; propertyChanged hands the
 * answers to layoutAudioOutputs and showOutputMode. The two share numAudioOutputs_ and outputMode_
 * and either answer may come first, so the layout ends by showing the mode again.
 */
#include "oc_ctl/editors/hosted/kc_cv_interface_au_ctlr.h"

#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "views/fonts.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"

namespace {

using CvUnit = quarlo_module::CvInterfaceAu;
constexpr const char* kPortMenuFont = "NarrowFont2";

constexpr Control kCvUnitControls[] = {
    label("audioInLbl", "Audio In"),
    portMenu("audioInMenu", CvUnit::kAudioIn, quarlo_primitive::kAudioPort, quarlo_primitive::kOutputPort),
    menu("lrsMenu", property(CvUnit::kPropInputChannelMode), "lrs"),
    label("outputModeLbl", "Output Mode", Just::Left),
    label("outputRangeMinLbl", "Min Out"),
    knob("outputRangeMinKnob", CvUnit::kAcMin, 0, 1).body().withBox("outputRangeMinNumBox", 3),
    label("outputRangeMaxLbl", "Max Out"),
    knob("outputRangeMaxKnob", CvUnit::kAcMax, 0, 1).body().withBox("outputRangeMaxNumBox", 3),
    menu("polarityMenuBtn#", CvUnit::kPolarity, "Polarity").times(CvUnit::kBusesWithPolarity),
};
// Shown in every mode but kDc. The polarity buttons are written out one by one, so this list has
// to follow kBusesWithPolarity if that changes.
constexpr const char* kCarrierOutlets[] = {"outputRangeMinLbl", "outputRangeMinKnob", "outputRangeMinNumBox",
                                           "outputRangeMaxLbl", "outputRangeMaxKnob", "outputRangeMaxNumBox",
                                           "polarityMenuBtn1",  "polarityMenuBtn2",   "polarityMenuBtn3"};

}  // namespace

void KCCvInterfaceAuCtlr::createBindings() {
  ModuleEditor::createBindings();
  for (const Control& control : kCvUnitControls) setup(control);
  out<KVView>("audioInMenu").setFontAttrs(namedFont(kPortMenuFont));
  // No answer has come yet, so this shows the initial kDc and hides the outlets of
  // kCarrierOutlets.
  showOutputMode();
  for (const unsigned id : std::initializer_list<unsigned>{M::kPropNumOutputBusses, M::kPropOutputMode}) {
    subscribeToPropertyChange(id);
    getProperty(id);
  }
}

void KCCvInterfaceAuCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId == M::kPropNumOutputBusses) layoutAudioOutputs(unsigned(intOf(change.value)));
  if (change.propertyId == M::kPropOutputMode) {
    outputMode_ = intOf(change.value);
    showOutputMode();
  }
  ModuleEditor::propertyChanged(change);
}

void KCCvInterfaceAuCtlr::showOutputMode() {
  const bool carrier = outputMode_ != quarlo_module::CvUnitKind::kDc;
  auto& mode = out<KVLabel>("outputModeLbl");
  mode.setStringValue(carrier ? "OutputMode : AC" : "OutputMode : DC");
  // numAudioOutputs_ is 0 until the layout is done, so in DC mode the label stays visible until a
  // count above kBusesWithPolarity is known.
  mode.setHidden(!carrier && numAudioOutputs_ > M::kBusesWithPolarity);
  for (const char* outlet : kCarrierOutlets) out<ui::View>(outlet).setHidden(!carrier);
}

// The outputs never change, so the first word of them counts.
void KCCvInterfaceAuCtlr::layoutAudioOutputs(unsigned count) {
  constexpr unsigned kInRow = 3;
  constexpr double kRowHeight = 20, kColumnWidth = 250, kMargin = 10;
  // A second count would grow the body again and add the same outlets twice. A count of 0 or above
  // kMostBuses is dropped without being stored, so a later one can still be used.
  if (numAudioOutputs_ || count == 0 || count > M::kMostBuses) return;
  numAudioOutputs_ = count;
  // Rounds up: 4 outputs give (4 + 2) / 3 = 2 rows, and the body grows by 40.
  const unsigned rows = (count + kInRow - 1) / kInRow;
  const ui::Ref<ui::View> body = bodyView();
  body->setFrameSize({body->frame().w, body->frame().h + rows * kRowHeight});

  for (unsigned bus = 0; bus < count; ++bus) {
    // With kOutputsWithThru outputs, bus 0 becomes pair 0, "Audio Thru", and bus 1 is "Out 1-2".
    // With another count, bus 0 is already "Out 1-2" and bus 1 is "Out 3-4".
    const unsigned pair = count == M::kOutputsWithThru ? bus : bus + 1;
    const std::string title =
        pair ? "Out " + std::to_string(2 * pair - 1) + "-" + std::to_string(2 * pair) : "Audio Thru";
    const std::string caption = "output" + std::to_string(bus + 1) + "Lbl";
    const std::string chooser = "output" + std::to_string(bus + 1) + "Menu";
    const auto views = ui::InterfaceFile::parse("KVLabel " + caption + " 80x15\nKVMenuButton " + chooser + " 150x18\n",
                                                "the outputs of a CV unit");
    // The calls of out below look the new views up by name, so their outlets have to be taken over
    // first.
    takeOutletsOf(views);
    // The first row gets the largest y. With 4 outputs, bus 0 is at 10, 30, bus 1 at 260, 30 and
    // bus 3 at 10, 10.
    const ui::Point at{kMargin + bus % kInRow * kColumnWidth, kMargin + (rows - 1 - bus / kInRow) * kRowHeight};
    out<KVView>(caption).setFrameOrigin(at);
    out<KVView>(chooser).setFrameOrigin({at.x + out<KVView>(caption).frame().w + 1, at.y});
    setup(label(caption.c_str(), title.c_str()));
    setup(portMenu(chooser.c_str(), M::kAudioOut + bus, quarlo_primitive::kAudioPort, quarlo_primitive::kInputPort));
    for (const ui::Ref<ui::View>& view : views.views()) {
      as<KVView>(*view).setFontAttrs(namedFont(kPortMenuFont));
      body->addSubview(view);
      updateViewFromBinding(as<KVView>(view));
    }
    getPortRef(M::kAudioOut + bus);
  }
  showOutputMode();
  // The body is higher now, so a stack that holds this panel has to place its modules anew.
  if (parentStackCtlr()) parentStackCtlr()->layoutModules(this);
}

/*
 * Adds to the oscillator's panel what its control table can't express: button actions, looks, the
 * menu of tables and the file dialogs for import and export. Setup lets the base bind the
 * controls, dresses them and then asks the module for its table names, which come back through
 * propertyChanged and become the menu. A change of tuning mode passes through updateParamId, which
 * swaps the coarse and fine controls before the base handles the value.
 */
#include "oc_ctl/editors/audio/kc_wave_oscil_ctlr.h"

#include "model/media/files/kalei_file_utils.h"
#include "platform/ui/file_dialogs.h"
#include "views/kv_knob.h"
#include "views/kv_menu_button.h"
#include "views/kv_number_box.h"

namespace {
constexpr const char* kWavetableExtension = "kwt";
}

void KCWaveOscilCtlr::createBindings() {
  setupAction("loadSampleBtn", "Load", [this] { doLoadSampleDialog(0); });
  setupAction("importBtn", "Import", [this] { doImportDialog(); });
  setupAction("exportBtn", "Export", [this] { doExportDialog(); });
  ModuleEditor::createBindings();
  dressViews();
  // Gives the panel a definite layout until updateParamId brings the module's own mode.
  showTuningMode(M::kTrack);
  getProperty(M::kPropWavetableNames);
  getAudioWaveform(0);  // a table shows without a file
}

void KCWaveOscilCtlr::dressViews() {
  const Look plain{.text = lightText(), .borderless = true};
  setTitleFont({"sampleLbl", "sampleNameLbl"});
  dress({"loadSampleBtn", "exportBtn", "importBtn", "buildBtn"}, plain);
  dress({"tuneModeMBtn", "intervalOffsetMBtn", "octaveOffsetMBtn"},
        {.text = lightText(), .borderless = true, .radius = 5});
  dress({"audioWaveform"}, {.border = accentColor()});
  for (const auto& part : {bodyView(), detailView()}) {
    plain.applyToEvery<KVNumberBox>(*part);
    Look{.background = darkGround(), .main = yellow()}.applyToEvery<KVKnob>(*part);
  }
}

void KCWaveOscilCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  // The cast gives null when the value is absent or is no list; such a change goes on to the base.
  const auto* names = dynamic_cast<const quarlo_base::ArrayList*>(change.value.get());
  if (change.propertyId == M::kPropWavetableNames && names) return setupWavetablesMenu(*names);
  ModuleEditor::propertyChanged(change);
}

void KCWaveOscilCtlr::setupWavetablesMenu(const quarlo_base::ArrayList& names) {
  const auto tables = std::make_shared<KVMenu>(0, ui::Size{150, 15});
  // The count before the insertion numbers the item, so three names get 0, 1 and 2 in list order.
  for (const auto& name : names) tables->addItemWithTitle(textOf(name), tables->numItems());
  out<KVMenuButton>("wavetablesMenu").setKVMenu(tables);
}

void KCWaveOscilCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  if (id == M::kTuningMode) showTuningMode(value.asInt());
  ModuleEditor::updateParamId(id, index, value, ignoreTag);
}

void KCWaveOscilCtlr::showTuningMode(int mode) {
  // These endings complete outlet names from kControls, such as "coarseTuningKnob", so a renamed
  // outlet must change in both places.
  for (const std::string part : {"Label", "Knob", "NumBox"}) {
    out<KVView>("coarseTuning" + part).setHidden(mode == M::kTrack);
    out<KVView>("fineTuning" + part).setHidden(mode != M::kTrack);
  }
}

void KCWaveOscilCtlr::doImportDialog() {
  const auto files = ui::openFiles("Load WaveTable", {kWavetableExtension},
                                   quarlo_model::KaleiFileUtils::getBrowserPathForUserAudio());
  // With no file chosen, neither the module nor the document's edited state is touched.
  if (files.empty()) return;
  setTextProperty(M::kPropImportWavetable, files.front());
  setDocEdited(true);
}

void KCWaveOscilCtlr::doExportDialog() {
  const std::string path = ui::saveFile("Export WaveTable", filenameSafeStringFor(moduleName()), kWavetableExtension,
                                        quarlo_model::KaleiFileUtils::getBrowserPathForUserAudio());
  if (!path.empty()) setTextProperty(M::kPropExportWavetable, path);
}

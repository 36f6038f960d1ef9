/*
 * Runs the panel of a hosted unit: the button for its edit window, and the loading, saving and
 * choosing of its presets. createBindings asks the module for its state, and propertyChanged
 * stores or shows the answers; presses arrive in viewChangedIndexIntValueModFlags, which finds the
 * method by the button's outlet. User presets pass between panel and module as file paths, factory
 * presets as a name and a number. factoryNames_ and factoryNumbers_ run in parallel and are filled
 * once, before the picker is made from them.
 */
#include "oc_ctl/editors/hosted/kc_generic_au_ctlr.h"

#include <filesystem>

#include "model/media/files/file_utils.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/browser/browser_rules.h"
#include "oc_ctl/dialogs/kc_export_module_ctlr.h"
#include "oc_ctl/rack/kc_pick_factory_preset_ctlr.h"
#include "platform/ui/file_dialogs.h"
#include "views/kv_label.h"
#include "views/kv_midi_clip_well.h"

using quarlo_model::AuPresetMeta;

void KCGenericAuCtlr::createBindings() {
  ModuleEditor::createBindings();
  // The return also skips the subscriptions and requests below, so audioUnitMeta_ and the factory
  // names are not asked for here.
  if (mainCtlr()->isAudioUnit()) return hideControls();  // units inside of units are left to the host
  // Stays hidden until propertyChanged receives a list of factory presets.
  hideIfVisible(out<ui::View>("_loadFactoryPresetBtn"));
  for (const char* outlet : {"_presetNameTitleLbl", "_presetNameLbl"})
    out<KVLabel>(outlet).setFontAttrKey("KGroupWhiteTitleFont");
  auto& well = out<KVPresetWell>("_presetWell");  // for the unit's preset files
  well.setState(KVMidiClipWell::Writable);
  well.setWritable(true);
  well.setAllowsDragging(true);
  showIfNotVisible(well);
  for (const unsigned id : {M::kPropPresetName, M::kPropUnitParamsChanged, M::kPropUnitPresetChanged})
    subscribeToPropertyChange(id);
  // kPropUnitParamsChanged and kPropUnitPresetChanged are not asked for: propertyChanged takes
  // each as news of a change, so an answer would mark the document edited.
  for (const unsigned id :
       {M::kPropUnitIsOpen, M::kPropAuMeta, M::kPropFactoryPresets, M::kPropPresetName})
    getProperty(id);
}

void KCGenericAuCtlr::hideControls() {
  for (const Control& control : kControls) hideIfVisible(out<ui::View>(control.outlet));
  // These two are not in kControls and are looked up with find, so a panel without them works too.
  for (const char* outlet : {"_showDetailBtn", "_presetWell"})
    if (const auto view = find(outlet)) hideIfVisible(*view);
}

void KCGenericAuCtlr::disableAudioUnitUI() {
  // This hides _presetNameLbl as well, so the label has to be shown again afterwards to carry the
  // message.
  hideControls();
  auto& name = out<KVLabel>("_presetNameLbl");
  name.setStringValue("Plugin Not Available");
  showIfNotVisible(name);
}

void KCGenericAuCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  switch (change.propertyId) {
    case M::kPropAuMeta:
      // A value of another type leaves this null, and getAuPresetDir then falls back to the
      // general folder.
      audioUnitMeta_ = dynamic_cast<quarlo_model::AudioUnitMeta*>(change.value.get());
      return;
    case M::kPropFactoryPresets:
      // Only the first list with entries is kept; a later one would append to both vectors and no
      // longer match the picker.
      if (const auto* list = dynamic_cast<quarlo_base::ArrayList*>(change.value.get()); list && factoryNames_.empty()) {
        for (size_t i = 0; const auto* preset = list->get<AuPresetMeta>(i); ++i) {
          factoryNames_.push_back(textOf(preset->presetName));
          factoryNumbers_.push_back(preset->presetNum);
        }
        showIfNotVisible(out<ui::View>("_loadFactoryPresetBtn"));
      }
      return;
    case M::kPropPresetName:
      return out<KVLabel>("_presetNameLbl").setStringValue(textOf(change.value));
    case M::kPropUnitParamsChanged:
    case M::kPropUnitPresetChanged:
      return setDocEdited(true);
    case M::kPropUnitIsOpen:
      // Unlike the other cases here, this one goes on to the base class, whether the unit is open
      // or not.
      if (!intOf(change.value)) disableAudioUnitUI();
      break;
  }
  ModuleEditor::propertyChanged(change);
}

void KCGenericAuCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  static constexpr std::pair<const char*, void (KCGenericAuCtlr::*)()> kButtons[] = {
      {"_editBtn", &KCGenericAuCtlr::showEditWindow},
      {"_loadPresetBtn", &KCGenericAuCtlr::doLoadAuPresetDialog},
      {"_savePresetBtn", &KCGenericAuCtlr::doSaveAuPresetDialog},
      {"_loadFactoryPresetBtn", &KCGenericAuCtlr::doPickFactoryPreset}};
  // A value of 0 from one of these buttons ends here: it starts nothing and does not reach the
  // base class.
  for (const auto& [outlet, action] : kButtons)
    if (tag == tagOf(outlet)) return value ? (this->*action)() : void();
  ModuleEditor::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

// Presets -------------------------------------------------------------------------------------------------------------

std::string KCGenericAuCtlr::getAuPresetDir() const {
  // Without the unit's names there is no folder of its own to find, so the user's general preset
  // folder serves.
  if (!audioUnitMeta_) return browser::getAuPresetDirWithDomainMask(browser::PresetDomain::User);
  const browser::PresetDir dir = browser::getAuPresetDirForPlugin(
      textOf(audioUnitMeta_->pluginName), textOf(audioUnitMeta_->manufName), browser::PresetDomain::User);
  if (!dir.inTheWay.empty()) error(" %s is not a directory\n", dir.inTheWay.c_str());
  return dir.path;
}

void KCGenericAuCtlr::doLoadAuPresetDialog() {
  const auto paths = ui::openFiles("Load Audio Unit Preset", {preferredPresetFileExtension()}, getAuPresetDir());
  if (!paths.empty()) loadModuleSettings(paths.front());
}

void KCGenericAuCtlr::doSaveAuPresetDialog() {
  const std::string folder = getAuPresetDir();
  // An empty path is how getAuPresetDir reports failure, so it must not reach the dialog.
  if (folder.empty()) return mainCtlr()->showInfoMessage("The preset folder could not be made.", "Export AU Preset");
  auto& dialog = mainCtlr()->exportModuleCtlr();
  // The dialog belongs to the main controller, so folder, extension, title and prompt are set
  // before each run.
  dialog.setExportPath(folder);
  // The export dialog gets the extension with its dot, ".aupreset", while openFiles above gets
  // "aupreset".
  dialog.setFileExtension("." + preferredPresetFileExtension());
  dialog.setTitle("Export AU Preset");
  dialog.setPrompt("Export AU Preset:");
  if (dialog.runExportModuleWithName(out<KVLabel>("_presetNameLbl").stringValue()))
    exportPreset(dialog.fullPath(), std::filesystem::path(dialog.fullPath()).filename());
}

void KCGenericAuCtlr::doPickFactoryPreset() {
  if (factoryNames_.empty()) return;
  // Kept for later presses. That is sound because the names and numbers do not change once they
  // are filled.
  if (!pickFactoryPresetCtlr_)
    pickFactoryPresetCtlr_ = std::make_shared<KCPickFactoryPresetCtlr>(factoryNames_, factoryNumbers_);
  KCPickFactoryPresetCtlr& picker = *pickFactoryPresetCtlr_;
  picker.runModal();
  // Cancelling, or a choice without a valid number, leaves preset, label and document as they
  // were.
  if (!picker.result() || picker.currPresetNum() < 0) return;
  setProperty(M::kPropSelectFactoryPreset, nullptr,
              AuPresetMeta::newAuPresetMeta(mm(), quarlo_base::String::newFromCString(mm(), picker.currPresetName()),
                                            picker.currPresetNum(), nullptr));
  // Set at once, without waiting for a kPropPresetName message.
  out<KVLabel>("_presetNameLbl").setStringValue(picker.currPresetName());
  setDocEdited(true);
}

bool KCGenericAuCtlr::moduleCanLoadPresetFile(const std::string& path, KVModuleBgView&) {
  return quarlo_model::FileUtils::isAuPresetFile(path);
}

void KCGenericAuCtlr::loadModuleSettings(const std::string& path) {
  setDocEdited(true);
  // Only the path is sent; the name on the panel is left to a kPropPresetName message.
  setTextProperty(M::kPropLoadUserPreset, path);
}

void KCGenericAuCtlr::startExportPresetToPath(const std::string& path) {
  // The preset is named after the file without its extension: "Soft.aupreset" gives "Soft".
  exportPreset(path, std::filesystem::path(path).stem());
}

void KCGenericAuCtlr::exportPreset(const std::string& path, const std::string& name) {
  const auto text = [this](const std::string& s) { return quarlo_base::String::newFromCString(mm(), s); };
  // kFromFile stands where a factory preset has its number, and the path fills the field that
  // doPickFactoryPreset leaves null.
  setProperty(M::kPropExportUserPreset, nullptr,
              AuPresetMeta::newAuPresetMeta(mm(), text(name), AuPresetMeta::kFromFile, text(path)));
}

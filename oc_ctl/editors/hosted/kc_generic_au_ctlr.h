#pragma once
#include "model/modules/hosted/generic_au_module.h"
#include "oc_ctl/editors/kc_module_ctlr.h"

class KCPickFactoryPresetCtlr;

// The panel of an instrument or effect of another maker. The unit's parameters are in its own window; here are the
// button for that, and its presets.
class KCGenericAuCtlr : public ModuleEditor<KCGenericAuCtlr> {
 public:
  using M = quarlo_module::GenericAuModule;
  static constexpr EditorDecl kDecl{"KCGenericAuCtlr", "GenericAuDetail"};
  static constexpr Control kControls[] = {
      push("_editBtn", {}, "edit"),
      push("_loadPresetBtn", {}, "Load"),
      push("_loadFactoryPresetBtn", {}, "Factory"),
      push("_savePresetBtn", {}, "Save"),
      label("_presetNameTitleLbl", "Preset:"),
      label("_presetNameLbl", "Untitled", Just::Left),
      label("_autoSavePresetsLbl", "Auto-Save AU Presets With Project"),
      menu("_autoSavePresetsMenu", property(M::kPropAutoSavePresets), "yesNo"),
  };
  using ModuleEditor::ModuleEditor;

  void createBindings() override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void showEditWindow() { sendEvent(M::kShowEditWindow); }  // it closes by itself when the module goes

  // Its stored settings are the unit's own preset files.
  BrowserPath preferredBrowserPath() const override { return {primaryTypeForRefString(refString())}; }
  std::string preferredExportPath() const override { return getAuPresetDir(); }
  std::string preferredPresetFileExtension() const override { return "aupreset"; }
  bool moduleCanLoadPresetFile(const std::string& path, KVModuleBgView&) override;
  void loadModuleSettings(const std::string& path) override;
  void startExportPresetToPath(const std::string& path) override;

 protected:
  virtual void disableAudioUnitUI();

 private:
  void hideControls();
  void doLoadAuPresetDialog();
  void doSaveAuPresetDialog();
  void doPickFactoryPreset();
  void exportPreset(const std::string& path, const std::string& name);
  std::string getAuPresetDir() const;  // made if it is missing; empty: that fails

  quarlo_base::Ref<quarlo_model::AudioUnitMeta> audioUnitMeta_;
  std::vector<std::string> factoryNames_;
  std::vector<int> factoryNumbers_;
  std::shared_ptr<KCPickFactoryPresetCtlr> pickFactoryPresetCtlr_;
};

#pragma once
#include <span>

#include "oc_ctl/base/kc_binding_ctlr.h"
#include "views/kv_menu.h"

class KCEvolveEditCtlr;
class KCMappingCtlr;
class KCModulePresetCtlr;
class KCRackCtlr;
class KCStackCtlr;

// What the tables of an editor don't say.
struct EditorDecl {
  const char* className;                 // as module types name their editor
  const char* detailFile = nullptr;      // the part that opens below the panel
  const char* settingsFolder = nullptr;  // none: the module's settings can't be stored by themselves
  struct {
    float hue = 0, saturation = 0, brightness = 0;
  } accent = {};  // of the controls and blocks marked with accent()
  const char* bodyColor = "k3MnSidebar";
};

// A block behind a group of controls, in the accent colour. The outer ends of a row of blocks are round.
enum RoundEnd : uint8_t { NoEnd = 0, LeftEnd = 1, RightEnd = 2, BothEnds = 3 };
struct Frame {
  const char* outlet;
  RoundEnd round = NoEnd;
};

// The panel of one module in its stack: header, body, and a detail part that opens below. An editor is a table of its
// controls and an interface file (see KCLfoCtlr); code says only what it reacts to.
class KCModuleCtlr : public KCBindingCtlr {
 public:
  KCModuleCtlr(std::string moduleName, std::string title, std::string refString, entityId module, std::string nibFile,
               KCStackCtlr* parent);
  ~KCModuleCtlr() override;
  void init() override;
  virtual const EditorDecl& decl() const = 0;
  virtual std::span<const Control> controls() const { return {}; }
  virtual std::span<const Frame> frames() const { return {}; }

  KCStackCtlr* parentStackCtlr() const { return stack_; }
  KCRackCtlr* parentRackCtlr() const;  // null: a stack by itself
  std::string groupName() const;
  entityId sessionEid() const;  // none: a stack by itself
  const std::string& title() const { return title_; }
  ui::Ref<ui::View> bodyView() const override { return body_; }
  const ui::Ref<ui::View>& detailView() const { return detail_; }
  const ui::Ref<ui::View>& headerView() const { return header_; }

  // By the stack, once the panel is in it. Editors add to createBindings what their tables can't say.
  void setupBindings();
  virtual void createBindings();

  // Place in the stack
  const ui::Ref<ui::View>& panel() const { return panel_; }  // holds the three parts
  virtual double totalVisibleHeight() const;
  void layoutPanel(double width);
  void setBodyVisible(bool visible, bool triggerLayout);
  virtual void setDetailVisible(bool visible);
  bool bodyVisible() const { return bodyVisible_; }
  virtual bool isResizeable() const { return false; }  // resizeBy() has an effect; the column itself resizes no panel
  virtual void resizeBy(double height) {}              // to that much more than its usual height
  virtual void close();                                // the panel is about to go: its windows close
  virtual bool isCollapseable() const { return header_ != nullptr; }
  virtual bool isPlaceholderFor(const std::string& refString) const { return false; }
  virtual bool isPlaceholder() const { return false; }
  virtual bool isIndispensable() const { return false; }  // the project would be dead without it

  // What kind of module it shows
  virtual bool isNoteSequencer() const { return false; }
  virtual bool isSampleKit() const { return false; }
  virtual bool usesAudioSamples() const { return false; }  // saving then offers to copy them

  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void editViewItem(KVView&) override;
  void editModuleDetail();
  void setDocEdited(bool edited) override;
  void handleEvent(quarlo_base::Event*) override;
  const ui::Ref<KCEvolveEditCtlr>& evolveEditCtlr();  // made when it is first asked for
  void editEvolveSettings();
  std::string getPasteboardDataForViewWithTag(int tag) override;

  // Of the stack's modules, whenever they change: "None" and one item a module, by its id
  virtual void groupModListMenuUpdated(const ui::Ref<KVMenu>&) {}
  ui::Ref<KVMenu> getParamMenu();  // what of this module can be modulated
  static ui::Ref<KVMenu> buildMenuFromAlgNames(const quarlo_base::ArrayList& names);
  void runAddModulationDialogFor(int paramId, int index) override;

  // Of the modulation inside a sampler's voice; empty for an id that is none
  static std::string titleForModSrcId(int id);
  static std::string titleForModDestId(int id);
  static std::string modTitle(int id, int firstId, std::span<const char* const> titles);

  // What moves its parameters from outside
  void editMidiOscMappings();
  virtual int numIndexedItemsToDisplayForParamMeta(const quarlo_model::ParamMeta&) const;  // in the list of mappings
  void forceReloadMappingData();  // once that number is another

  // Stored settings: loaded from a window, or by a drag into the panel or its well; stored by a drag out of the well,
  // or under a name.
  bool supportsModuleSettings() const { return decl().settingsFolder; }
  virtual std::string moduleSettingsDirName() const {
    return filenameSafeStringFor(decl().settingsFolder ? decl().settingsFolder : title_);
  }
  void showModuleSettings();
  void settingsListUpdatedForModule(const std::string& folder);
  virtual void loadModuleSettings(const std::string& path);
  void exportModule();
  virtual void startExportPresetToPath(const std::string& path);
  std::vector<std::string> getDraggingPropertyListForView(KVView&) override;
  bool canLoadFile(const std::string& path) override;
  void viewChangedIndexDraggedFilesFromBrowser(int tag, int index, const std::vector<std::string>& files,
                                               bool fromBrowser) override;
  bool moduleCanLoadPresetFile(const std::string& path, KVModuleBgView&) override;
  void loadPresetFile(const std::string& path, KVModuleBgView&) override;
  void loadMidiFile(const std::string& path, KVModuleBgView&) override;

  // For the browser: the module's stored settings
  std::string name() const override { return moduleName_; }
  bool canLoadItem(const quarlo_model::KMBrowserItem&, BrowseMode) override;
  void loadItem(const quarlo_model::KMBrowserItem&, BrowseMode) override;
  void setFocused(bool) override;
  BrowserPath preferredBrowserPath() const override { return {preferredExportPath(), true}; }
  virtual std::string preferredExportPath() const;
  virtual std::string preferredPresetFileExtension() const { return "kmod"; }
  void focusBrowser(BrowseMode, bool autoLoad);  // on this editor

 protected:
  ui::Color accentColor() const override;
  ui::Color bodyColor() const override;
  std::vector<ui::Ref<ui::View>> topViews() const override { return {header_, body_, detail_}; }
  void moduleNameChanged(const std::string&) override;
  void paramMetasChanged() override;
  virtual bool hasHeader() const;

 private:
  void setupHeader();
  bool canBeBypassed() const;
  void setModuleComment(const std::string&);
  void headerChanged(int tag, int value);
  void moduleMenu(int item);

  KCStackCtlr* const stack_;
  std::string title_, comment_;
  const std::string nibFile_;
  ui::Ref<ui::View> panel_, header_, body_, detail_;
  bool bodyVisible_ = true, detailVisible_ = false;
  ui::Ref<KVMenu> paramMenu_;
  std::unique_ptr<KCModulePresetCtlr> moduleSettingsCtlr_;
  std::unique_ptr<KCMappingCtlr> mappingCtlr_;
  ui::Ref<KCEvolveEditCtlr> evolveEditCtlr_;
};

// Gives an editor class its tables.
template <class Self, class Base = KCModuleCtlr>
class ModuleEditor : public Base {
 public:
  using Base::Base;
  const EditorDecl& decl() const override { return Self::kDecl; }
  std::span<const Control> controls() const override {
    if constexpr (requires { Self::kControls; })
      return Self::kControls;
    else
      return Base::controls();
  }
  std::span<const Frame> frames() const override {
    if constexpr (requires { Self::kFrames; })
      return Self::kFrames;
    else
      return Base::frames();
  }
};

#pragma once
#include "model/rack/document/group.h"
#include "model/rack/document/preset_detail.h"
#include "oc_ctl/base/kc_binding_ctlr.h"
#include "oc_ctl/rack/kc_group_detail_ctlr.h"

class KCExportStackCtlr;
class KCGroupMixChannelCtlr;
class KCGroupPresetCtlr;
class KCGroupTrackCtlr;
class KCModuleCtlr;
class KCRackCtlr;
class KCRoutingCtlr;
class KCStackCtlr;
struct MidiReading;
struct PresetEdit;

// One stack in the rack: its column of modules, its presets as the engine last told them, and the commands that change
// either. The stack's values come with the news that it is there.
class KCGroupCtlr : public KCBindingCtlr {
 public:
  using PresetDetail = quarlo_model::PresetDetail;

  KCGroupCtlr(std::string groupName, entityId group, int type, KCRackCtlr* parent, entityId groupIn = {},
              entityId groupOut = {});
  ~KCGroupCtlr() override;
  void init() override;

  KCRackCtlr* parentRackCtlr() const { return rack_; }
  entityId groupEid() const { return modelEid(); }
  entityId groupInEid() const { return groupInEid_; }
  entityId groupOutEid() const { return groupOutEid_; }
  int groupId() const { return modelEid().id; }
  int groupType() const { return groupType_; }
  const std::string& groupName() const { return moduleName(); }
  ui::Color groupColor() const { return groupColor_; }
  void setGroupColor(ui::Color);
  KCStackCtlr& stackCtlr() const { return *stackCtlr_; }
  KCRoutingCtlr& routingCtlr() const;
  KCGroupPresetCtlr& groupPresetCtlr() const { return *groupPresetCtlr_; }
  // A project's stack has a strip and a track too, which it keeps informed.
  void setMixChannelCtlr(const ui::Ref<KCGroupMixChannelCtlr>& strip) { mixChannelCtlr_ = strip; }
  void setTrackCtlr(const ui::Ref<KCGroupTrackCtlr>& track) { trackCtlr_ = track; }
  ui::Ref<ui::View> bodyView() const override { return find("_boxView"); }

  void setDocEdited(bool) override;
  void setGroupEdited() { setProperty(quarlo_model::kGroupChanged, nullptr, nullptr); }
  void viewChangedIntValue(int tag, int value) override;
  void handleEvent(quarlo_base::Event*) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void animate(int blinkPhase) override;
  void updateLayout();
  void showStackTab(int tab);  // 0: the modules, 1: how they are connected
  void tabNavigation();        // to the other one
  void takeFirstResponder();
  void scrollStackToTop();
  void meterAudioForMode(int mode, float decibels, int channel);
  void meterMidiForMode(int mode, const MidiReading&);

  // The stack itself
  void editGroupDetail();
  void editGroupStack();  // shows it in the rack
  void updateGroupName(const std::string& name, ui::Color);
  StackEdit stackSettings() const;
  void updateStackSettings(const StackEdit&);
  void exportGroup();  // to the library
  void exportGroupWithName(const std::string& name, const std::string& category, const std::string& description);

  // Modules
  void importModule();
  void confirmDeleteModule(KCModuleCtlr&);
  void deleteModule(entityId module);
  void moveModuleWithEid(entityId module, int from, int to);

  // The place in the column, kept with the project
  void saveUiState();
  void updateUiStateFromProps(const quarlo_base::Object* props);

  // Presets: group_presets.cpp
  PresetDetail* presetDetailAtIndex(int index) const;  // null: there is none
  PresetDetail* presetDetailForId(int presetId) const;
  std::string nameForPreset(int index) const;
  int currPresetNum() const { return playingPreset_; }
  int shownPresetNum() const { return shownPreset_; }  // in the picker: one that was chosen may still wait for its bar
  int numPresets() const;
  int numItemsForPicker(int picker) override;
  std::string labelForItem(int item, int column, int picker) override;
  std::optional<ui::Color> colorForItem(int item, int picker) override;
  int playCountForItem(int item, int picker) override;
  int loopCountForItem(int item, int picker) override;
  int flagsForItem(int item, int picker) override;
  std::string getPasteboardDataForItemForPicker(int item, int picker) override;
  void editItem(int item, int picker) override { editPreset(item); }
  void pickerItemChanged(int item, int picker, unsigned modFlags) override { setPreset(item); }
  void pickerItemMovedFrom(int from, int to, int picker) override { movePresetFromOffset(from, to); }
  void pickerPlayCountChanged(int count, int item, int picker) override;
  void pickerLoopCountChanged(int count, int item, int picker) override;
  void pickerFlagsChanged(int loopMode, int item, int picker) override;

  void setPreset(int number);
  void nextPreset();
  void prevPreset();
  void snapshotPreset();
  void dupPreset();
  void savePreset() { setDocEdited(true); }  // presets are stored with the project
  void confirmDeletePreset();
  void movePresetFromOffset(int from, int to);
  void setPresetSyncMode(int mode);
  void editCurrPreset() { editPreset(shownPresetNum()); }
  void editPreset(int index);
  void editPresetWithId(int presetId);
  void updatePresetDetail(const PresetEdit&, int number);
  void learnMidiAssign(int number);  // the next note or program change becomes the preset's; -1: no preset's

 private:
  KCStackCtlr& shownStackCtlr() const;
  void setPresetList(quarlo_base::ArrayList*);
  void putPreset(PresetDetail*, int number, bool select);
  void updatePresetNumber(int playing);
  void presetSnapped(const quarlo_event::Event&);
  void presetDeleted(int number, int newCurrent);
  void presetMoved(int from, int to);
  void tellPanels(int preset, bool select);
  void autoRenumberPresetControllerAssignments();
  void setPickerProperty(unsigned propertyId, int item, int value);
  void updateNumber(int& stored, int value, unsigned propertyId);

  KCRackCtlr* const rack_;
  const int groupType_;
  const entityId groupInEid_, groupOutEid_;
  std::weak_ptr<KCGroupMixChannelCtlr> mixChannelCtlr_;
  std::weak_ptr<KCGroupTrackCtlr> trackCtlr_;
  ui::Color groupColor_;
  std::string comment_, author_;
  ui::Ref<KCStackCtlr> stackCtlr_;
  ui::Ref<KCStackCtlr> routingCtlr_;  // the same modules with their cables
  ui::Ref<KCGroupPresetCtlr> groupPresetCtlr_;
  quarlo_base::Ref<quarlo_base::ArrayList> presets_;  // PresetDetails; null until the engine has told
  StackEdit::AutoAssign autoAssign_;
  int resetOnPresetChange_ = 1;
  int playingPreset_ = 0;  // as the engine last said
  int shownPreset_ = 0;
  int editedPreset_ = -1;  // in the dialog
  std::unique_ptr<KCExportStackCtlr> exportStackCtlr_;
};

#pragma once
#include <bitset>

#include "model/remote/grid/grid_controller_spec.h"
#include "model/remote/grid/grid_messages.h"
#include "model/remote/remote_manager.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {

// The model's half of every grid controller. A column of pads is a stack: its presets, its place in the mix, or those
// of its modules that have pages; or all pads are a page of one such module. What is drawn in a pass leaves as one
// message, in colours that the dispatch translates.
//
// A page hears of each press and of its release, and of no other: before the page changes, or the device goes, it is
// told that the pads were let go.
class GridRemoteManager final : public Class<GridRemoteManager, RemoteManager>, public GridSurface {
 public:
  static constexpr ClassInfo kClass{typeCode("grmn"), "GridRemoteManager", "GridRemoteManager"};

  void handleEvent(Event*) override;
  bool handleOfflineEvent(Event*, quarlo_base::Domain* offlineDomain) override;
  void render(RenderContext*) override;
  void addSession(Session*) override;
  void removeSession(Session*) override;
  void addGroup(Group*) override;
  void removeGroup(Group*) override;
  void setCurrModule(StandardModule*) override;
  void resetController() override;
  void notifySessionUI() override;

  bool isGridCtlr() const override { return true; }
  GridSurface* asGrid() override { return this; }
  bool editIsInProgress() const override { return heldPads_.any(); }

  GridMode getMode() const override { return mode_; }
  ModuleRemoteInfo& place() const override { return *place_; }
  std::optional<music::GridPad> getHeldButtonIndexes() const override { return lastHeld_; }
  bool getTopButtonState(unsigned button) const override { return button < topButtons_.size() && topButtons_[button]; }
  std::optional<FineAdjust> fineAdjust() const override { return fineAdjust_; }
  bool needToThrottle() const override { return RemoteManager::needToThrottle(); }
  void updateGridBtn(unsigned row, unsigned column, unsigned color) override;
  void updateGridCol(unsigned column, const music::GridColumn&) override;
  void updateFullGridForRackEditMode() override { redrawNow_ = true; }
  void setNeedFullRackEditModeUpdate() override { redrawSoon_ = true; }
  void setWantsMidi(unsigned eventType, bool wants) override { RemoteManager::setWantsMidi(eventType, wants); }

 protected:
  void handleGroupAdded(entityId) override { handleSessionGroupUpdate(); }
  void handleGroupRemoved(entityId) override { handleSessionGroupUpdate(); }
  void handleGroupMoved(entityId) override { handleSessionGroupUpdate(); }
  void handleModuleAdded(entityId) override { modulesChanged(); }
  void handleModuleRemoved(entityId) override { modulesChanged(); }
  void handleModuleMoved(entityId) override { modulesChanged(); }
  void handleCurrModuleRemoved() override;
  void handleWrappedMidiEvent(MidiEvent*) override;

 private:
  using GridPad = music::GridPad;
  const GridModel& model() const { return as<const GridControllerSpec>(getControllerSpec())->model(); }
  bool draws() const { return getEnabled() && getActive(); }
  void handleGridMessage(const quarlo_event::LaunchpadMessage&);
  void basicSetMode(GridMode);
  void setMode(GridMode);  // the dispatch follows, and asks for a picture
  void sendMessageToGridDispatch(unsigned type, unsigned row = 0);
  void sendPicture();
  void handleSessionGroupUpdate();
  void modulesChanged();
  void showWhatIsLeft(bool hadModule);

  // Navigation
  StandardModule* moduleAtGridIndexes(GridPad);
  unsigned rackNavColorAt(GridPad);
  void updateFullGridForRackNavMode();
  void updateGridColForRackNavMode(unsigned block);
  void handleRackNavGridBtn(GridPad);

  // A module's pages
  void handleRackEditEvent(StandardModule&, const quarlo_event::LaunchpadMessage&);
  void handleRackEditGridBtn(GridPad, bool pressed, float velocity);
  void handOverPad(GridPad, bool pressed, float velocity);
  void releaseHeldPads();
  void releasePedals();
  void centreWheel();
  void checkGridBtnDownTimer();
  void exitRackEditFineAdjustMode();
  void requestRedraw();
  void takeRedraw(const Event&);
  GridPicture olh_updateFullGridForRackEditMode();
  void updateLcdForRackEditMode();

  // Presets and mixer: grid_remote_manager_stacks.cpp
  struct ShownPresets {
    unsigned count = 0, current = 0, next = 0;
    bool operator==(const ShownPresets&) const = default;
  };
  bool ownsColumn(unsigned column) const;
  Group* stackOf(unsigned column) const;            // null: the column has none
  StandardModule* outputOf(unsigned column) const;  // the same
  ShownPresets presetsOf(unsigned column) const;
  void updateStacks();
  void followPresets();
  void updatePresetGridColumn(unsigned column);
  void handlePresetGridBtn(GridPad);
  void handlePlaylistToggleExitLoop(unsigned column);
  void snapshotCurrGroup();
  void updateColumnForMixer(unsigned column);
  float mixerValueOf(const StandardModule& output) const;
  void setMixerValue(StandardModule& output, float value);
  void handleMixerGridBtn(GridPad);
  void handleMixerGridKnob(unsigned knob, unsigned value, bool relative);
  void updateLcdForStacks(unsigned eventType);

  GridMode mode_ = GridMode::kPresets;
  GridPicture drawn_;  // in this pass
  bool drewSinglePads_ = false;
  std::bitset<GridModel::kNumTopButtons> topButtons_;

  unsigned section_ = 0, presetPart_ = 0, auxIndex_ = 0;
  MixerSubMode mixerSubMode_ = MixerSubMode::kVolume;
  std::array<ShownPresets, music::kGridSize> shownPresets_;

  ModuleRemoteInfo* place_ = nullptr;  // the current module's
  std::bitset<music::kGridPads> heldPads_;
  std::optional<GridPad> lastHeld_;
  std::bitset<midi::kDataValues>
      heldPedals_;  // by controller; they stay down through all pages and modes of one module
  unsigned pedalChannel_ = 0;
  std::optional<unsigned> bentChannel_;  // by the wheel or the touch strip
  struct Hold {
    GridPad pad;
    uint64_t sinceNs;
  };
  std::optional<Hold> hold_;  // may become a fine adjustment
  std::optional<FineAdjust> fineAdjust_;
  bool redrawNow_ = false, redrawSoon_ = false, redrawIsOut_ = false;
  uint64_t lastRedrawNs_ = 0;
};

}  // namespace quarlo_model

/*
 * Declares the panel behind one buffer's row, which joins three concerns: recording and looping,
 * the waveform display, and the cutting into slices. They share the waveform view, the flags for
 * looper mode and slice settings, and the list of slices being edited. As the delegate of its
 * waveform view, the panel receives the user's gestures there and turns them into slice edits,
 * zone choices and requests to the module. Values and events from the module come in through the
 * overrides and update the same state.
 */
#pragma once
#include <optional>
#include <set>

#include "oc_ctl/editors/samplers/live/kc_sampler_panel_ctlr.h"
#include "views/sampler/kv_audio_overview.h"
#include "views/sampler/kv_audio_wave_view.h"

// A buffer's row: its waveform, the controls that record into it, its settings and its slices. Its zone is the one
// whose markers the waveform shows.
class KCBufferCtlr : public KCSamplerPanelCtlr, public AudioWaveDelegate {
 public:
  static constexpr const char* kPasteboardType = "MsampBufferRef";
  KCBufferCtlr(KCMultiSamplerCtlr&, int buffer);

  KVBufferListItem& listItem() const override { return *listItem_; }
  // A hook for derived rows; here it does nothing.
  virtual void updateListItemLayout() {}  // the list is about to show the row
  bool isMinimized() const { return minimized_; }
  void setMinimized(bool minimized) { minimized_ = minimized; }
  void setupForMajorMode();
  bool isInLoopMode() const { return looperMode_; }
  // True for a button that has had no notice yet, since just the disabled ones are recorded.
  bool looperButtonEnabled(unsigned paramId) const { return !disabledButtons_.contains(paramId); }
  void allocMultiplyBuffer();  // whatever switches the looper mode on does this

  void askForValues() override;
  void bufferPropertyChanged(unsigned propertyId, const quarlo_base::Object* value);  // through the editor
  void handleEvent(quarlo_base::Event*) override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;
  std::string getParamDescriptionPrefix() const override;

  // The waveform: kc_buffer_ctlr_waves.cpp
  KVAudioWaveView& audioWaveView() const { return *waveView_; }
  KVAudioOverview& audioOverview() const { return *overview_; }
  const WaveCache& waveCache() const { return *cache_; }
  void directSampleLoopMarkersToZone(int zone);
  void hideSampleLoopMarkers();
  void setCurrZoneName(const std::string&);
  // A touch on the waveform makes this buffer the editor's current one.
  void viewTouched(KVView&) override { setSelfAsCurrent(); }
  void scrubPlayToLoc(wave::Full) override;
  void zoomTo(wave::ZoomRange) override;
  void viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string& menuKey, int item) override;
  bool canLoadFile(const std::string& path) override;
  void viewChangedIndexDraggedFilesFromBrowser(int tag, int action, const std::vector<std::string>&, bool) override;

  // Slices: kc_buffer_ctlr_slices.cpp. The panel has the list that is edited, the module the one that was applied.
  bool slicePrefsVisible() const { return slicePrefsVisible_; }
  void currentZoneChanged();
  // Null until an analysis has arrived, and again after the buffer is replaced, so callers must
  // check. The pointer refers to the panel's own list, which the next analysis overwrites.
  const SliceList* slices() const override { return slices_ ? &*slices_ : nullptr; }
  void insertSliceForLoc(wave::Full) override;
  void moveSlice(int slice, wave::Full to) override;
  void sortSlices() override;
  void deleteSlice(int slice) override;
  void selectSlice(int slice) override;
  void playSlice(int slice, bool pressed) override;
  std::vector<std::string> getDraggingPropertyListForView(KVView&) override;

 protected:
  const char* nibName() const override { return "BufferPanelsProto"; }
  void setupUiComponents() override;
  std::vector<ui::Ref<ui::View>> topViews() const override;
  void setSelfAsCurrent() override;
  KVListView& listView() const override;
  void storeNameAndColor(const std::string&, ui::Color) override;
  void drawDragImage(ui::Canvas&, const ui::Image& item) const override;
  void act(int tag, int value) override;
  void wasChanged(unsigned paramId, ParamValue) override;
  void valueArrived(unsigned paramId, ParamValue) override;
  // Virtual so that a derived row can lay out its waveform differently; roomAtRight is what the
  // visible controls need beside it.
  virtual void updateWaveformWidth(double roomAtRight);

 private:
  // Tags by which act tells the commands apart. ActionTag brings the chosen menu entry as its
  // value, the others act on a value of 1.
  enum {
    LoadTag = -402,
    ActionTag = -404,
    HidePrefsTag = -405,
    HideSlicesTag = -406,
    ApplySlicesTag = -407,
    ShowSlicesTag = -408
  };
  // Numbers that the menu entries carry, not their positions: in slicer mode BufferSettings is the
  // second entry and still 3.
  enum Action { LoadAudioFile = 0, NewAudioBuffer = 1, BufferSettings = 3 };

  void updateControls();  // what the row shows follows from the buffer's values and the major mode
  void updateWarningLabels();
  void enableLooperButton(unsigned paramId, bool);
  void forgetOldBuffer();
  void meterInput(int channel, float decibels);
  void doLoadSampleDialog();
  void doNewBufferDialog();

  void setupWaveform();
  void getAudioWaveform();
  void requestWave(const WaveCache::Request&);
  void waveArrived(const quarlo_event::StandardMessage&);
  void waveformChanged(const quarlo_base::Object* numbers);
  void setSampleName(const std::string&);
  void showSampleName();
  void updateDisplayForPlaybackTaps(const quarlo_base::Object* places);
  void loadAudioFiles(const std::vector<std::string>& paths, int action);
  void setCleared(bool);

  void setupSliceControls();
  void updateSliceControls();
  void setSlicePrefsVisible(bool);
  void sliceSettingChanged(unsigned paramId);
  void askForSlices(unsigned command);
  void slicesArrived(const quarlo_event::StandardMessage&);
  void setSliceEditsSyncd(bool);
  void applySliceEdits();

  // Made in the constructor and never exchanged, so the reference from listItem() holds as long as
  // the panel does.
  const ui::Ref<KVBufferListItem> listItem_;
  // Used without a null check by the layout, label and slice methods, so these may run only once
  // the waveform has been set up.
  ui::Ref<KVAudioWaveView> waveView_;
  ui::Ref<KVAudioOverview> overview_;
  std::shared_ptr<WaveCache> cache_;
  // Having no list differs from having an empty one: without a list there is nothing to apply,
  // while an empty list is sent to the module like any other.
  std::optional<SliceList> slices_;
  std::set<unsigned> disabledButtons_;
  // An empty clip path means there is no MIDI clip to drag.
  std::string sampleName_, midiClipPath_;
  // looperMode_ follows the last value that arrived for kLooperMode. slicePrefsVisible_ should
  // change through setSlicePrefsVisible, which keeps the list item, the waveform's edit mode and
  // the controls in step with it.
  bool minimized_ = false, looperMode_ = false, slicePrefsVisible_ = false;
  bool waveformIsAskedFor_ = false;
};

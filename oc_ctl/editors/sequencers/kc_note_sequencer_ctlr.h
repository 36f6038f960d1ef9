#pragma once
#include "oc_ctl/base/outlet.h"
#include "oc_ctl/editors/sequencers/kc_sequencer_ctlr.h"
#include "oc_ctl/editors/sequencers/lane_switch.h"

class KVButton;
class KVMultiButton;

// The base of the panels of sequencers that play notes: a row with one lane of timing at a time, generators, evolution,
// recording, and MIDI files that are dropped.
class KCNoteSequencerCtlr : public KCSequencerCtlr {
 public:
  using KCSequencerCtlr::KCSequencerCtlr;

  virtual void setTimingEditMode(unsigned mode);
  virtual void setModuleSize(int size) {}

  bool isNoteSequencer() const override { return true; }
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  int numIndexedItemsToDisplayForParamMeta(const quarlo_model::ParamMeta&) const override;
  bool moduleCanLoadMidiFile(const std::string& path, KVModuleBgView&) override;
  void animate(int blinkPhase) override;

 protected:
  // What all have: the controls, the steps' numbers, the timing row with a tab for the first lanes, and the marks.
  void setupNoteSequencer(std::span<const sequencer::Lane> timingLanes, size_t numTabs);
  void setupLaneRow(LaneSwitch&, const char* outlet, std::span<const sequencer::Lane>);
  void setupTabs(const char* outlet, unsigned paramId, std::span<const sequencer::Lane>);
  void setupModuleSizeMenu(const char* caption, const char* menuKey);
  void setupLook(const Look&);  // once all is set up
  static Look slateLook();      // of all but the mono-note sequencer
  void setBodyHeight(double height);
  virtual bool isMappedByStep(unsigned paramId) const;  // the list of mappings has a line for each step

  LaneSwitch timing_;

 private:
  void showStepLengthLabels();

  Outlet<KVButton> recBtn_{this, "_recBtn"};
  Outlet<KVMultiButton> playStopBtn_{this, "_playStopMBtn"};
};

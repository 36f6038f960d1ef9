#pragma once
#include "oc_ctl/editors/samplers/live/kc_sampler_panel_ctlr.h"
#include "views/sampler/zoom_range.h"

// A zone's column: the mixer strip that every zone has. Its buffer is the one that the zone plays.
class KCZoneCtlr : public KCSamplerPanelCtlr {
 public:
  static constexpr const char* kPasteboardType = "MsampZoneRef";
  KCZoneCtlr(KCMultiSamplerCtlr&, int zone, int buffer, ZoneType);

  KVZoneListItem& listItem() const override { return *listItem_; }
  ZoneType zoneType() const { return zoneType_; }
  virtual bool suits(ZoneType type) const { return type != kLoopZone; }  // else the editor makes another panel
  bool keymapIsActive() const { return midiInputMode_ != kMidiOff; }
  void playsBuffer(int buffer);  // from now on
  void showMenus();              // the editor has filled them anew
  void setButtonEnableFlags(unsigned flags);
  void setSampleChVisible(bool);
  void scrubPlayToLoc(wave::Full);

  void askForValues() override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  std::string getParamDescriptionPrefix() const override;

 protected:
  void setupUiComponents() override;
  std::vector<ui::Ref<ui::View>> topViews() const override { return {find("mixView"), find("sampleView")}; }
  void setSelfAsCurrent() override;
  KVListView& listView() const override;
  void storeNameAndColor(const std::string&, ui::Color) override;
  void drawDragImage(ui::Canvas&, const ui::Image& item) const override;
  void act(int tag, int value) override;
  bool mayChange(unsigned paramId, int value) override;
  void wasChanged(unsigned paramId, ParamValue) override;
  void valueArrived(unsigned paramId, ParamValue) override;
  virtual void bufferChanged() {}

 private:
  enum { ShowSampleChTag = -401 };
  bool mayPlayBuffer(int buffer);
  bool mayBecomeLoopZone();
  void showSampleCh(bool);
  void focusOnZoneZoom();

  const ui::Ref<KVZoneListItem> listItem_;
  ZoneType zoneType_;
  int midiInputMode_ = kMidiPlays;
  wave::ZoomRange zoom_{0, 0};  // that its buffer was last asked to show
};

// The panel of a zone that plays samples: beside the strip, under tabs, all that shapes its voices.
class KCZoneSynthCtlr : public KCZoneCtlr {
 public:
  using KCZoneCtlr::KCZoneCtlr;
  void askForValues() override;

 protected:
  struct Tab {
    const char *title, *outlet;
  };
  struct BoundsLayout {  // from the lower left of the page
    double labelX, boxX, boxWidth;
    double startY[2], endY[2];  // by the bounds mode
  };

  const char* nibName() const override { return "ZoneSynthProto"; }
  void setupUiComponents() override;
  void valueArrived(unsigned paramId, ParamValue) override;
  virtual std::span<const Tab> tabs() const;
  virtual BoundsLayout boundsLayout() const { return {8, 50, 48, {236, 245}, {217, 209}}; }
  virtual void showSynthTab(int tab);

 private:
  void setBoundsMode(BoundsMode);
  void updateTuningRange();
};

// The panel of a loop zone: its buffer's looper buttons stand in place of Play.
class KCZoneLoopCtlr : public KCZoneSynthCtlr {
 public:
  using KCZoneSynthCtlr::KCZoneSynthCtlr;
  bool suits(ZoneType type) const override { return type == kLoopZone; }

 protected:
  const char* nibName() const override { return "ZoneLoopProto"; }
  void setupUiComponents() override;
  void bufferChanged() override;
};

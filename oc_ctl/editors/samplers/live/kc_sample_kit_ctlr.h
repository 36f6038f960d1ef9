#pragma once
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"

// The editor of the sample kit: a row for each part, which is one buffer with one zone. The row is the buffer's panel,
// and the zone's panel lends it a head and the tabs. It grows with its parts.
class KCSampleKitCtlr : public KCMultiSamplerCtlr {
 public:
  static constexpr EditorDecl kDecl{"KCSampleKitCtlr", nullptr, "SampleKit", {}, "SamplerBg1"};
  static constexpr double kExpandedRow = 145, kMinimizedRow = 34;

  using KCMultiSamplerCtlr::KCMultiSamplerCtlr;
  const EditorDecl& decl() const override { return kDecl; }
  bool isSampleKit() const override { return true; }
  void createBindings() override;

  double totalBodyHeight();
  void setBufferAtIndex(int part, bool minimized);
  bool deletePartAtIndex(int part) { return deleteBufferAtIndex(part); }  // its zone goes with its buffer
  double heightForRow(int row, KVListView&) override;

 protected:
  ui::Ref<KCBufferCtlr> createCtlrForBuffer(int part) override;
  ui::Ref<KCZoneCtlr> createCtlrForZone(int part, int buffer, ZoneType) override;
  void updateBufferBindingsForCurrZone() override {}  // every waveform shows its own part's markers
  void listsChanged() override;
  void buttonPressed(int tag) override;

 private:
  void setMinimized(int part, bool);
  void prepForLayout();
};

class KCSkBufferCtlr : public KCBufferCtlr {
 public:
  using KCBufferCtlr::KCBufferCtlr;
  void updateListItemLayout() override;

 protected:
  const char* nibName() const override { return "SampleKitBufferPanelsProto"; }
  void setupUiComponents() override;
  void updateWaveformWidth(double) override {}
};

class KCSkZoneCtlr : public KCZoneSynthCtlr {
 public:
  using KCZoneSynthCtlr::KCZoneSynthCtlr;
  bool suits(ZoneType) const override { return true; }
  void skSetMinimized(bool);

 protected:
  const char* nibName() const override { return "SampleKitZonePanelsProto"; }
  void setupUiComponents() override;
  std::vector<ui::Ref<ui::View>> topViews() const override { return {find("zoneCtlsBox"), find("zoneTabsBox")}; }
  void act(int tag, int value) override;
  std::span<const Tab> tabs() const override;
  BoundsLayout boundsLayout() const override { return {212, 254, 50, {58, 67}, {39, 31}}; }
  void showSynthTab(int tab) override;

 private:
  enum { ActionMenuTag = -501, MinimizeTag = -502 };
  KCSampleKitCtlr& kit() const { return as<KCSampleKitCtlr>(editor()); }
};

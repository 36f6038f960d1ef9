#pragma once
#include "model/modules/samplers/players/drum_kit.h"
#include "oc_ctl/editors/samplers/players/sample_panel.h"

// The drum kit: a strip for each part, and below them the deeper settings of the part whose tab is chosen.
class KCDrumKitCtlr final : public ModuleEditor<KCDrumKitCtlr, SamplePanel> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCDrumKitCtlr", "DrumKit3Detail", "DrumKit", {0.0694444f, 0.1f, 0.37f}, "k3MnBg1"};

  void createBindings() override;
  std::span<const Frame> frames() const override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void viewChangedIndexDraggedFilesFromBrowser(int tag, int index, const std::vector<std::string>& files,
                                               bool fromBrowser) override;
  void viewWantsBrowserFocus(KVView&) override;
  bool canLoadItem(const quarlo_model::KMBrowserItem&, BrowseMode) override;
  void loadItem(const quarlo_model::KMBrowserItem&, BrowseMode) override;

 protected:
  int numPlaces() const override { return quarlo_module::DrumKit::kParts; }
  std::string waveformOutlet(int part) const override { return ofPart("drumWaveform", part); }
  void showAudioFile(int part, const std::string& path) override;
  void getAudioWaveform(int part) override;

 private:
  static std::string ofPart(const char* outlet, int part) { return outlet + std::to_string(part + 1); }
  void setupStrip(int part);
  void showZone(int part);
  int partOfWaveform(int tag);  // 0 for another view

  int tabsTag_ = 0;  // the detail's controls have the tags from this one to the next
  int detailEnd_ = 0;
  int focusIndex_ = 0;  // the part that the browser loads into
};

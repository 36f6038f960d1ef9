#pragma once
#include <functional>

#include "model/runtime/events/sample_ids.h"
#include "oc_ctl/editors/facets.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "oc_ctl/editors/samplers/players/look.h"
#include "views/palette.h"

// What the panels of modules with samples share: choosing a file, and showing its name and its outline once the module
// has it. A "place" is one of a module's samples.
class SamplePanel : public KCModuleCtlr {
 public:
  using KCModuleCtlr::KCModuleCtlr;
  void createBindings() override;
  bool usesAudioSamples() const override { return true; }
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  bool canLoadFile(const std::string& path) override;
  void viewChangedIndexDraggedFilesFromBrowser(int tag, int index, const std::vector<std::string>& files,
                                               bool fromBrowser) override;

  // The last components of a path that is wider than the room, after ".../".
  static std::string fitPath(std::string path, const ui::FontAttrs&, double room);

 protected:
  static constexpr int kColumns = 600;  // of a wide outline
  static constexpr decltype(EditorDecl::accent) kBlueGrey{2.f / 3, 0.15f, 0.4f}, kPaleBlueGrey{2.f / 3, 0.1f, 0.45f};
  static ui::Color yellow() { return ui::Color::hsb(0.12777778, 1, 0.87); }
  static ui::Color darkGround() { return paletteColor("Gray1Clr"); }
  static ui::Color lightText() { return paletteColor("Gray9Clr"); }

  virtual int numPlaces() const { return 1; }
  virtual std::string waveformOutlet(int place) const { return "audioWaveform"; }
  virtual void showAudioFile(int place, const std::string& path) {}
  virtual void getAudioWaveform(int place);

  void setupAction(const std::string& outlet, const std::string& title, std::function<void()>);  // of a press
  void dress(std::initializer_list<std::string> outlets, const Look&);
  void setTitleFont(std::initializer_list<const char*> labels);
  void loadSample(int place, const std::string& path);
  void doLoadSampleDialog(int place);
  void showPathIn(const std::string& outlet, const std::string& path);
  void setAudioWaveform(int place, const std::vector<float>& values);
  // Fills the two menus with what the module offers, as sources or as destinations.
  void buildModMenus(const quarlo_event::PropertyChangedMessage&, std::initializer_list<const char*> outlets);

 private:
  struct Action {
    std::string outlet;
    std::function<void()> run;
  };
  std::map<int, Action> actions_;  // by their tags
};

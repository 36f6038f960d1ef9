#pragma once
#include <functional>
#include <optional>

#include "oc_ctl/base/kc_main_ctlr.h"
#include "platform/ui/window.h"
#include "plugins/core/plugin_instance.h"
#include "plugins/ui/editor_sizes.h"

class KCPluginRackCtlr;
class KCRemoteCtlr;

// The root of one open editor: it binds the windows to their instance, and shows its one stack in the host's window.
// Each opening makes a new one; the stack lives on in the engine.
class KCPluginCtlr : public KCMainCtlr {
 public:
  KCPluginCtlr(quarlo_plugin::PluginInstance&, ui::Ref<ui::Window> topView);
  ~KCPluginCtlr() override;

  void bootstrap(const std::vector<quarlo_plugin::UserMessage>& untold);
  void leaveHost();  // its window is about to go; a dialog may still be running
  void shutdown();   // the last call, outside all dialogs

  entityId engineEid() const override { return instance_.getEngineEid(); }
  bool isPlugin() const override { return true; }
  const quarlo_plugin::PluginBuild& build() const { return instance_.getBuild(); }
  static bool hostIsReaper() { return hostNameHas("REAPER"); }  // which has its own handle for the size
  static bool hostIsAbletonLive() { return hostNameHas("Live"); }

  ui::Window& window() const { return *window_; }
  KCPluginRackCtlr& rackCtlr() const { return *rackCtlr_; }
  KCRemoteCtlr& remoteCtlr();  // made at the first call
  const ui::Ref<KVMenu>& audioOutputMenu() const { return audioOutputMenu_; }

  // The size is the host's to give: the window gets it when the host has agreed.
  std::function<void(ui::Size)> askHostForSize, sizeChanged;
  void resizeWider() { resizeBySteps(1, 0); }
  void resizeNarrower() { resizeBySteps(-1, 0); }
  void resizeTaller() { resizeBySteps(0, 1); }
  void resizeShorter() { resizeBySteps(0, -1); }
  virtual void resizeToWidth(double width, double height);

  void setDocEdited(bool) override { instance_.getStack().markEdited(); }
  void handleMessage(quarlo_base::Message&) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void animate(int blinkPhase) override;
  void keyDown(const ui::Event&) override;
  void keyUp(const ui::Event&) override;
  void keysWereLost() override;

 protected:
  virtual EditorSizes sizes() const;
  virtual double bandBelow() const { return 0; }  // that the host draws over
  void askFor(ui::Size);

 private:
  static bool hostNameHas(std::string_view word);
  void createRackCtlr();
  void createNewStack();
  void tellInDomainsName(unsigned eventType, entityId);
  void protoTreesChanged() override;
  void midiDevicesChanged(const quarlo_base::ArrayList& endpoints, bool outputs);
  void buildAudioOutputMenu(const quarlo_base::ArrayList& devices);
  void followHostWindow();
  void hideAnyOpenDialogs();
  void windowDidBecomeKey();
  void resizeBySteps(int wider, int taller);

  quarlo_plugin::PluginInstance& instance_;
  const ui::Ref<ui::Window> window_;
  std::optional<ui::Size> hostSize_;  // as last seen
  const ui::Ref<KVMenu> audioOutputMenu_ = std::make_shared<KVMenu>(0, ui::Size{150, 16});
  ui::Ref<KCPluginRackCtlr> rackCtlr_;
  ui::Ref<KCRemoteCtlr> remoteCtlr_;
};

class KCVstPluginCtlr final : public KCPluginCtlr {
 public:
  using KCPluginCtlr::KCPluginCtlr;
  bool isVst() const override { return true; }
  void resizeToWidth(double width, double height) override { askFor(sizes().limited({width, height})); }

 private:
  EditorSizes sizes() const override { return {KCPluginCtlr::sizes().screen, {50, 120}}; }
  double bandBelow() const override { return hostIsReaper() ? 26 : 0; }
};

class KCAuPluginCtlr : public KCPluginCtlr {
 public:
  using KCPluginCtlr::KCPluginCtlr;
  bool isAudioUnit() const override { return true; }
};

// Of the instrument and of the MIDI effect.
class KCKaleidorumPluginCtlr final : public KCAuPluginCtlr {
 public:
  using KCAuPluginCtlr::KCAuPluginCtlr;
  static const quarlo_model::ModuleMeta* createPrimaryModuleMeta();  // the type that the product is built around
};

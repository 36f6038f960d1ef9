/*
 * Gives the two ends of a plug-in's stack their panels among the cables. Each sets up its bindings
 * through the base class first and then passes its MIDI menu buttons to one shared helper, which
 * fills and hides them.
 */
#pragma once
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/routing/kc_mod_routing_ctlr.h"
#include "views/kv_menu_button.h"

// The ends of a plug-in's stack. MIDI is the host's there: the menus of the devices are kept up to date, and hidden.
class KCPluginRoutingCtlr : public KCModRoutingCtlr {
 public:
  using KCModRoutingCtlr::KCModRoutingCtlr;

 protected:
  // The outlet must be a menu button of the panel's layout. Hiding it does not take its menu away,
  // so the button still has the items for its values.
  void setupHiddenMenu(const char* outlet, const ui::Ref<KVMenu>& devices) {
    auto& button = out<KVMenuButton>(outlet);
    button.setKVMenu(devices);
    button.setBackgroundColor(bodyColor());
    button.setHidden(true);
  }
};

class KCGroupInPluginRoutingCtlr final : public ModuleEditor<KCGroupInPluginRoutingCtlr, KCPluginRoutingCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCGroupInPluginRoutingCtlr", nullptr, nullptr, {}, kBodyColor};
  static constexpr Control kControls[] = {label("_groupTitleLbl", "Stack Input", Just::Left)};
  void createBindings() override {
    ModuleEditor::createBindings();
    for (const char* outlet : {"_midiInMenu", "_midiRemoteInMenu"})
      setupHiddenMenu(outlet, mainCtlr()->midiInputMenu());
  }
  // The ports start 40 from the top here, while the output panel below keeps the 10 of the common
  // base class.
  double topMarginForPortViews() const override { return 40; }
};

class KCGroupOutPluginRoutingCtlr final : public ModuleEditor<KCGroupOutPluginRoutingCtlr, KCPluginRoutingCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  static constexpr EditorDecl kDecl{"KCGroupOutPluginRoutingCtlr", nullptr, nullptr, {}, kBodyColor};
  static constexpr Control kControls[] = {label("_groupTitleLbl", "Stack Output", Just::Left)};
  void createBindings() override {
    ModuleEditor::createBindings();
    setupHiddenMenu("_midiOutMenu", mainCtlr()->midiOutputMenu());
  }
};

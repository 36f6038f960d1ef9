/*
 * Loads the cover's interface file, colours and centres its parts once, and afterwards changes
 * nothing but the prompt text.
 */
#pragma once
#include "oc_ctl/base/kc_controller.h"
#include "platform/ui/interface_file.h"
#include "views/kv_box.h"
#include "views/kv_label.h"
#include "views/palette.h"
#include "views/resources.h"

// The cover that lies over the rack's stacks while one is being read from the library.
class KCStackModestyCtlr final : public KCController {
 public:
  explicit KCStackModestyCtlr(KCController* parent) : KCController(parent) {
    file_.out<KVBox>("bodyView")->setBackgroundColor(paletteColor("k3StackBg"));
    file_.out<KVBox>("dialogPanel")->setBackgroundColor(paletteColor("k3StackMod"));
    file_.out<KVLabel>("promptLbl")->setJustification(KVLabel::Centred);
  }
  // Hands out the outermost view, which holds the cover's colour.
  ui::Ref<ui::View> bodyView() const override { return file_.out<ui::View>("bodyView"); }
  void setPrompt(std::string prompt) { file_.out<KVLabel>("promptLbl")->setStringValue(std::move(prompt)); }

 private:
  // Mutable because the const bodyView() looks up its outlet here. The initializer loads the file
  // before the constructor body uses it.
  mutable ui::InterfaceFile file_ = ui::InterfaceFile::load(resourcePath("views/StackModestyProto.view"));
};

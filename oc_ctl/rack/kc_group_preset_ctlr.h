#pragma once
#include "oc_ctl/base/kc_controller.h"
#include "platform/ui/interface_file.h"

class KCGroupCtlr;
class KCGroupSmallMixCtlr;
class KVItemPicker;

// The panel of a stack's presets. What its picker shows belongs to the stack's controller; its own is the selection.
class KCGroupPresetCtlr : public KCController {
 public:
  explicit KCGroupPresetCtlr(KCGroupCtlr* parent);
  ~KCGroupPresetCtlr() override;
  void init() override;

  ui::Ref<ui::View> boxView() { return file_.out<ui::View>("_boxView"); }
  template <class T>
  T& out(const std::string& outlet) {
    return *file_.out<T>(outlet);
  }
  KVItemPicker& picker() const { return *picker_; }
  int currPresetNum() const;
  void reloadData();
  void presetDetailUpdatedForGroup(int preset, bool select);
  void setGroupColor(ui::Color);
  KCGroupSmallMixCtlr* mixStrip() const { return mixStrip_.get(); }  // null: not shown yet, or the clock's stack
  void layoutMixStrip();
  void setArrangeMode(int mode);
  void setExitLoop(int exits);
  void setPlaylistTotal(int beats);

  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void animate(int blinkPhase) override;
  void viewChangedIntValue(int tag, int value) override;
  void scrollWheelTag(const ui::Event&, int tag) override;

 private:
  void fitPicker();
  KCGroupCtlr& group_;
  ui::InterfaceFile file_;
  ui::Ref<KVItemPicker> picker_;
  ui::Ref<KCGroupSmallMixCtlr> mixStrip_;
};

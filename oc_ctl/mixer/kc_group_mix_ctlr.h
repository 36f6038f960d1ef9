#pragma once
#include <span>

#include "oc_ctl/base/kc_binding_ctlr.h"

class KCGroupCtlr;
class KVAudioMeter;

// A panel that shows one end of a stack outside the stack's column: a strip, its input section, the header of a track.
// It listens while it is hidden too, and goes before its stack's controller does.
class KCGroupMixCtlr : public KCBindingCtlr {
 public:
  enum class End { Input, Output };
  KCGroupMixCtlr(std::string name, KCGroupCtlr&, End, KCController* parent);
  ~KCGroupMixCtlr() override;

  KCGroupCtlr& groupCtlr() const { return group_; }
  int groupId() const;
  ui::Ref<ui::View> bodyView() const override { return find("_bodyView"); }
  virtual void setGroupColor(ui::Color) {}
  void meterAudioLevel(float decibels, int channel);  // in all of its meters

  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void editViewItem(KVView&) override;  // the stack's name
  void setDocEdited(bool edited) override;
  std::string getParamDescriptionPrefix() const override;

 protected:
  void createBindings(const char* fileName, std::span<const Control>);
  void askForParams();  // their values come unasked only to a panel that is made with its stack
  void addMeter(const char* outlet, float lowestDecibels);
  void setupNameLabel();
  void colorNameLabel(ui::Color);
  void hide(std::initializer_list<const char*> outlets);
  virtual void setupAsClockChannel() {}  // the first stack has nothing to mix

  KCGroupCtlr& group_;

 private:
  const End end_;
  std::vector<KVAudioMeter*> meters_;
  bool stackIsOff_ = false;
};

#pragma once
#include "oc_ctl/mixer/kc_group_mix_ctlr.h"

// A stack's mix under its presets. The level is shown in decibels, and is the same fader as everywhere else.
class KCGroupSmallMixCtlr : public KCGroupMixCtlr {
 public:
  KCGroupSmallMixCtlr(KCGroupCtlr& group, KCController* parent)
      : KCGroupMixCtlr("GrpMix", group, End::Output, parent) {}
  void setGroupColor(ui::Color) override;
  void viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) override;
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override;
};

class KCGroupDetailMixCtlr final : public KCGroupSmallMixCtlr {
 public:
  using KCGroupSmallMixCtlr::KCGroupSmallMixCtlr;
  void init() override;
};

// For a low window
class KCGroupMiniMixCtlr final : public KCGroupSmallMixCtlr {
 public:
  using KCGroupSmallMixCtlr::KCGroupSmallMixCtlr;
  void init() override;
};

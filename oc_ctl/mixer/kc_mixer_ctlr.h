#pragma once
#include <vector>

#include "oc_ctl/base/kc_binding_ctlr.h"

class KCGroupCtlr;
class KCGroupMixChannelCtlr;
class KVBox;
class KVMixChannelScrollView;
namespace quarlo_model {
class ParamValueArray;
}

// The mixer of a project: a strip for each stack, and the engine's two mixes. Its model is the engine.
class KCMixerCtlr final : public KCBindingCtlr {
 public:
  KCMixerCtlr(entityId session, KCController* parent);
  ~KCMixerCtlr() override;
  void init() override;
  ui::Ref<ui::View> bodyView() const override { return find("_boxView"); }
  void makeFirstResponder();

  // The session tells what has become of its stacks.
  void createMixerChannelForGroup(KCGroupCtlr&, int index);
  void deleteGroupCtlr(entityId group);
  void moveGroupAt(int from, int to);
  const std::vector<ui::Ref<KCGroupMixChannelCtlr>>& strips() const { return strips_; }
  KCGroupMixChannelCtlr* groupMixCtlrForGroup(int groupId) const;  // null with an error: there is none
  KVMixChannelScrollView& scrollView() const { return *scrollView_; }

  // The drag of a strip. The row follows when the session has moved the stack.
  std::string getPasteboardDataForGroupCtlr(const KCGroupMixChannelCtlr&) const;
  bool moveGroupChannelFrom(int from, int to, int groupId);

  void handleAudioMetering(const quarlo_model::ParamValueArray&, int mode);  // mode 0: the stacks' inputs
  void animate(int blinkPhase) override;
  void propertyChanged(quarlo_event::PropertyChangedMessage&) override;
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) override;
  void viewChangedIndexObjectValueSelectionTypeModFlags(int tag, int index, const ObjectValue&, int selectionType,
                                                        unsigned modFlags) override;
  std::string getParamDescriptionPrefix() const override { return "Mixer"; }

 private:
  void createBindings();
  void layoutMixChannels();
  void handleMasterAudioLevelChanges(const quarlo_model::ParamValueArray&);
  int indexOfGroupChannelCtlr(int groupId) const;  // -1 with an error: not here

  const entityId sessionEid_;
  ui::Ref<KVMixChannelScrollView> scrollView_;
  ui::Ref<KVBox> channelsBgView_;
  std::vector<ui::Ref<KCGroupMixChannelCtlr>> strips_;
};

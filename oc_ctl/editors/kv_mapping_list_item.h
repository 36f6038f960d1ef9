#pragma once
#include "platform/ui/text_field.h"
#include "views/kv_list_item.h"
#include "views/kv_menu.h"

class KVButton;
class KVLabel;
class KVMenuButton;
class KVNumberBox;

namespace quarlo_model {
class ParamDetail;
}

// A parameter in the list of a module's mappings: the note or controller that moves it, and its OSC address.
class KVMappingListItem : public KVPanelListItem {
 public:
  enum Tag {
    MidiType = -100,
    MidiNumber = -101,
    MidiLearn = -102,
    OscLearn = -104,
    OscOn = -105,
    OscAddress = -106,
    OscPort = -107
  };
  KVMappingListItem(ui::Rect frame, unsigned paramId, unsigned index)
      : KVPanelListItem(frame), paramId(paramId), index(index) {}
  const unsigned paramId, index;

  void layout() override;
  void setTitle(std::string) override;
  void setOscPortsMenu(const ui::Ref<KVMenu>&);
  void showDetail(const quarlo_model::ParamDetail*);  // null: nothing moves it
  int oscPort() const;                                // the one that it shows
  int setDefaultOscPort();                            // selects the first one; 0: there is none

 private:
  void viewChangedIntValue(int tag, int value) override;
  void updateLayoutForMidiEventType(int type);
  void updateLayoutForOscEventType(bool on);

  bool awaitsOscAddress_ = false;  // OSC was switched on here; for the module it is on only with an address
  ui::Ref<KVLabel> idLbl_, nameLbl_;
  ui::Ref<KVMenuButton> midiTypeMenuBtn_, oscTypeMenuBtn_, oscPortMenuBtn_;
  ui::Ref<KVNumberBox> midiDataNumBox_;
  ui::Ref<KVButton> midiLearnBtn_, oscLearnBtn_;
  ui::Ref<ui::TextField> oscAddrField_;
};

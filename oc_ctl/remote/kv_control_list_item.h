#pragma once
#include "views/kv_list_item.h"

class KVButton;
class KVMenuButton;
class KVNumberBox;
namespace quarlo_event {
class EventMeta;
}
namespace ui {
class TextField;
}

// One control of a controller's set-up: which message it sends, and what switches its light.
class KVControlListItem : public KVPanelListItem {
 public:
  enum Tag {
    TypeTag = -100,
    NumberTag = -101,
    LearnTag = -102,
    OscAddressTag = -103,
    OnStringTag = -104,
    OffStringTag = -105
  };
  KVControlListItem(ui::Rect frame, int key, bool hasLight) : KVPanelListItem(frame), key(key), hasLight_(hasLight) {}
  const int key;  // in its set-up

  void layout() override;
  void showMeta(const quarlo_event::EventMeta&);
  static unsigned eventTypeFor(int value);  // that the user chose in the type's menu
  void setLearnBtn(bool on);

 private:
  enum EventType { Unassigned, MidiCc, MidiProgramChange, MidiNote, OscFloat };
  void viewChangedIntValue(int tag, int value) override;
  void showType(int type);
  void lightStringChanged(ui::TextField&, Tag);

  const bool hasLight_;
  ui::Ref<KVMenuButton> typeMenuBtn_;
  ui::Ref<KVNumberBox> midiDataNumBox_;
  ui::Ref<KVButton> learnBtn_;
  ui::Ref<ui::TextField> oscAddrField_, midiOnStringField_, midiOffStringField_;
};

#pragma once
#include "platform/ui/text_field.h"
#include "views/kv_list_item.h"

class KVButton;
class KVMenuButton;
class KVNumberBox;

namespace quarlo_event {
class EventMeta;
}

// A control of a controller's set-up: what it sends, and for a lit one what it is sent.
class KVControlListItem : public KVListItem, private ViewDelegate {
 public:
  enum Tag {
    TypeTag = -100,
    NumberTag = -101,
    LearnTag = -102,
    OscAddressTag = -103,
    OnStringTag = -104,
    OffStringTag = -105
  };
  enum Type { NoEvent, MidiCc, MidiProgram, MidiNote, OscFloat };  // in the menu of types

  KVControlListItem(ui::Rect frame, int key, bool lit) : KVListItem(frame), key(key), lit_(lit) {}
  const int key;  // of the event in its set-up

  void layout() override;
  void setTitle(std::string) override;
  void showMeta(const quarlo_event::EventMeta*);
  void setLearning(bool);
  ui::Ref<KVStyleTable> styleTable() override { return KVView::styleTable(); }

 private:
  void viewChangedIntValue(int tag, int value) override;
  void updateLayout(bool osc, int type);

  const bool lit_;
  bool osc_ = false;
  ui::Ref<ui::TextField> titleField_, oscAddrField_, midiOnStringField_, midiOffStringField_;
  ui::Ref<KVMenuButton> typeMenuBtn_;
  ui::Ref<KVNumberBox> midiDataNumBox_;
  ui::Ref<KVButton> learnBtn_;
};

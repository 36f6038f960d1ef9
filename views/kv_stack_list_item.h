#pragma once
#include "platform/ui/text_field.h"
#include "views/kv_list_item.h"

// What the library says of a stack's file.
struct KMStackInfo {
  std::string title;  // the file's name
  std::string author, description, path;
  float origBpm = 120;  // the tempo it was made at
};

// A stack in a list: name, author and tempo, and what it is.
class KVStackListItem : public KVListItem {
 public:
  using KVListItem::KVListItem;
  void setStackInfo(KMStackInfo info) { _stackInfo = std::move(info); }
  void layout() override;

  static std::string storableStringValueFrom(std::string text);  // as descriptions stand in files
  static std::string readableText(std::string text);

 private:
  KMStackInfo _stackInfo;
  ui::Ref<ui::TextField> _titleField, _authorBpmField;
  ui::Ref<ui::TextView> _descField;
};

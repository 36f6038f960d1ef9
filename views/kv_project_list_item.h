#pragma once
#include "platform/ui/text_field.h"
#include "views/kv_list_item.h"

// A project in a list: name, date and path. The texts can be set after layout().
class KVProjectListItem : public KVListItem {
 public:
  using KVListItem::KVListItem;

  void layout() override;
  void setTitle(std::string) override;
  std::string title() const { return textOf(_titleField); }
  void setDate(const std::string&);
  std::string date() const { return textOf(_dateField); }
  void setPath(const std::string&);
  std::string path() const { return textOf(_pathField); }

 private:
  static std::string textOf(const ui::Ref<ui::TextField>& field) { return field ? field->text() : ""; }
  ui::Ref<ui::TextField> _titleField, _dateField, _pathField;
};

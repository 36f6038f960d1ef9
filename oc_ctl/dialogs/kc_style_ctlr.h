#pragma once
#include <map>

#include "oc_ctl/base/kc_controller.h"
#include "platform/ui/color_well.h"
#include "platform/ui/interface_file.h"
#include "platform/ui/panel.h"
#include "platform/ui/pop_up_button.h"
#include "views/kv_box.h"
#include "views/kv_view.h"

// Edits the colours and styles of one view, or of all views of a controller: a row for each, inherited or its own.
// Every change is seen at once.
class KCStyleCtlr : public KCController {
 public:
  KCStyleCtlr(KCController& owner, ui::View* edited, ui::Ref<KVStyleTable> table);
  void init() override;
  void setTitle(std::string title) { title_ = std::move(title); }  // in place of the view's description
  void run();                                                      // not modal

  ui::Ref<ui::View> view() const { return view_.lock(); }  // null: the owner's own table
  const ui::Ref<KVStyleTable>& editedTable() const { return table_; }
  int scope();
  int area();

 private:
  struct Row {
    ui::Ref<ui::PopUpButton> inherit, choice;  // a choice or a colour
    ui::Ref<ui::ColorWell> color;
  };
  void layoutMenus();
  void layoutViews();
  void changed(int key);
  void inheritChanged(int key);
  void updateViewsFromStyle();
  void showValue(int key, Row&);
  void save();

  KCController& owner_;
  std::weak_ptr<ui::View> view_;
  const ui::Ref<KVStyleTable> table_;
  ui::InterfaceFile file_;
  std::map<int, Row> rows_;  // by style key
  std::string title_;
};

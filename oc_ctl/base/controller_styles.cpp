// The looks that users give to a controller's views.
#include "model/rack/module/kalei_model_object.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/hash_map.h"
#include "oc_ctl/base/kc_controller.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/kc_style_ctlr.h"
#include "views/kv_box.h"
#include "views/kv_view.h"
#include "views/kv_view_manager.h"

using quarlo_base::HashMap;
using quarlo_base::Integer;

ui::Ref<KVStyleTable> KCController::styleTable() {
  if (styleTable_) return styleTable_;
  return parent_ ? parent_->styleTable() : KVViewManager::instance().styleTable();
}

ui::Ref<KVStyleTable> KCController::getStyleTableForceCreate() {
  if (!styleTable_) setStyleTable(std::make_shared<KVStyleTable>());
  styleTables_[0] = styleTable_;
  return styleTable_;
}

void KCController::setStyleTable(ui::Ref<KVStyleTable> table) {
  styleTable_ = std::move(table);
  if (styleTable_)
    styleTable_->setParent(parent_ ? parent_->getStyleTableForceCreate() : KVViewManager::instance().styleTable());
}

void KCController::setAreaForSubviews(int area, ui::View& view) {
  if (auto* own = dynamic_cast<KVView*>(&view)) own->setStyleArea(area);
  if (auto* box = dynamic_cast<KVBox*>(&view)) box->setStyleArea(area);
  for (const auto& inside : view.subviews()) setAreaForSubviews(area, *inside);
}

// Editing -------------------------------------------------------------------------------------------------------------

ui::Ref<KCStyleCtlr> KCController::styleCtlrForView(ui::View* view) {
  ui::Ref<KVStyleTable> table = view ? nullptr : getStyleTableForceCreate();
  if (view)
    withStyles(*view, [&](auto& styled) {
      table = styled.styleTableNoSearch();
      if (table) return;
      table = std::make_shared<KVStyleTable>();
      table->setParent(styleTable());
      styled.setStyleTable(table);
    });
  if (!table) return nullptr;
  auto& editor = styleEditors_[table];
  if (!editor) editor = ui::make<KCStyleCtlr>(*this, view, table);
  return editor;
}

namespace {
void setupStyles(ui::View& view) {
  withStyles(view, [](auto& styled) { styled.setupStyles(); });
  for (const auto& inside : view.subviews()) setupStyles(*inside);
}
}  // namespace

void KCController::updateViewsForNewStyle(KCStyleCtlr& editor) {
  int tag = 0;
  if (const auto view = editor.view())
    withStyles(*view, [&](auto& styled) {
      styled.setupStyles();
      tag = styled.tag();
    });
  else if (const auto body = bodyView())
    setupStyles(*body);
  styleTables_[tag] = editor.editedTable();
}

// Only colours are stored.
void KCController::saveStyleEdits() {
  if (!domain()) return;
  HashMap* byTag = HashMap::newHashMap(mm());
  for (const auto& [tag, table] : styleTables_) {
    HashMap* colors = HashMap::newHashMap(mm());
    for (const auto& [key, attribute] : table->attributes())
      if (const auto* color = std::get_if<ui::Color>(&attribute))
        colors->put(Integer::newInteger(mm(), key), newColor(mm(), *color));
    if (colors->size()) byTag->put(Integer::newInteger(mm(), tag), colors);
  }
  setProperty(quarlo_model::kPropStyleMaps, nullptr, byTag);
  setDocEdited(true);
}

namespace {
ui::View* viewWithTag(ui::View& view, int tag) {
  bool found = false;
  withStyles(view, [&](auto& styled) { found = styled.tag() == tag; });
  if (found) return &view;
  for (const auto& inside : view.subviews())
    if (ui::View* deeper = viewWithTag(*inside, tag)) return deeper;
  return nullptr;
}
}  // namespace

void KCController::setupStyleTablesFromHashMap(const HashMap& byTag) {
  const auto body = bodyView();
  byTag.forEach([&](const quarlo_base::Object* key, quarlo_base::Object* value) {
    const auto* colors = dynamic_cast<const HashMap*>(value);
    if (!colors) return;
    auto table = std::make_shared<KVStyleTable>();
    colors->forEach([&](const quarlo_base::Object* style, quarlo_base::Object* stored) {
      const auto* color = dynamic_cast<const quarlo_base::Color*>(stored);
      const int number = intOf(style);
      if (color && KVStyleTable::styleKeyIsColor(number))
        table->setAttribute(colorOf(*color), number % 100, number / 100 % 100, number / 10000);
    });
    const int tag = intOf(key);
    styleTables_[tag] = table;
    if (tag == 0) {
      setStyleTable(table);
      if (body) setupStyles(*body);
    } else if (ui::View* view = body ? viewWithTag(*body, tag) : nullptr) {
      table->setParent(styleTable());
      withStyles(*view, [&](auto& styled) {
        styled.setStyleTable(table);
        styled.setupStyles();
      });
    }
  });
}

void KCController::editStylesForKVBox(KVBox& box) {
  if (!mainCtlr() || !mainCtlr()->settings().flag("EnableStyleEditor").value_or(false)) return;
  if (const auto editor = styleCtlrForView(&box)) editor->run();
}

// The looks that users give to a controller's views.
#include "model/rack/module/kalei_model_object.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/hash_map.h"
#include "oc_ctl/base/kc_controller.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/kc_style_ctlr.h"
#include "views/class_name.h"
#include "views/kv_box.h"
#include "views/kv_view.h"
#include "views/kv_view_manager.h"

using quarlo_base::HashMap;
using quarlo_base::Integer;

// Projects have a table under its view's tag, or under one of these. They must stay when a panel gets more views.
static constexpr int kControllersTable = 0, kBackgroundsTable = -1;

// The controller's own table comes first, then that of the nearest ancestor that has one, and at
// last the one of the view manager.
ui::Ref<KVStyleTable> KCController::styleTable() {
  if (styleTable_) return styleTable_;
  return parent_ ? parent_->styleTable() : KVViewManager::instance().styleTable();
}

// Also files the table under the controller's key, so that saveStyleEdits finds it.
ui::Ref<KVStyleTable> KCController::getStyleTableForceCreate() {
  if (!styleTable_) setStyleTable(std::make_shared<KVStyleTable>());
  styleTables_[kControllersTable] = styleTable_;
  return styleTable_;
}

// The parent is made to have a table, and so in turn is each ancestor. If this one were linked to
// the nearest existing table instead, a table made later for a controller in between would be
// passed over.
void KCController::setStyleTable(ui::Ref<KVStyleTable> table) {
  styleTable_ = std::move(table);
  if (styleTable_)
    styleTable_->setParent(parent_ ? parent_->getStyleTableForceCreate() : KVViewManager::instance().styleTable());
}

void KCController::setAreaForSubviews(int area, ui::View& view) {
  if (auto* styled = dynamic_cast<KVStyled*>(&view)) styled->setStyleArea(area);
  for (const auto& inside : view.subviews()) setAreaForSubviews(area, *inside);
}

// Editing -------------------------------------------------------------------------------------------------------------

ui::Ref<KCStyleCtlr> KCController::styleCtlrForView(ui::View* view) {
  // A null view stands for the controller as a whole. A view that isn't styled can't be edited and
  // gives null.
  auto* styled = dynamic_cast<KVStyled*>(view);
  if (view && !styled) return nullptr;
  // The view gets its own table before editing, or its colours would be changed for all that share
  // the inherited one.
  if (styled && !styled->styleTableNoSearch()) {
    styled->setStyleTable(std::make_shared<KVStyleTable>());
    styled->styleTableNoSearch()->setParent(styleTable());
  }
  const ui::Ref<KVStyleTable> table = styled ? styled->styleTableNoSearch() : getStyleTableForceCreate();
  // Editors are kept by table, so asking again for the same view brings back the editor it already
  // has.
  auto& editor = styleEditors_[table];
  if (editor) return editor;
  editor = ui::make<KCStyleCtlr>(*this, view, table);
  if (!view) editor->setTitle("Style Editor : " + className(typeid(*this)));
  return editor;
}

namespace {
// Where two views share a tag, the one met first keeps it. Only tags above 0 are taken, which
// leaves 0 and -1 free for the two fixed tables.
void collectTagged(ui::View& view, std::map<int, KVStyled*>& byKey) {
  if (auto* styled = dynamic_cast<KVStyled*>(&view); styled && styled->tag() > 0)
    byKey.try_emplace(styled->tag(), styled);
  for (const auto& inside : view.subviews()) collectTagged(*inside, byKey);
}

std::map<int, KVStyled*> styledViewsOf(const KCController& owner) {
  std::map<int, KVStyled*> byKey;
  for (const auto& top : owner.topViews())
    if (top) collectTagged(*top, byKey);
  if (auto* background = dynamic_cast<KVStyled*>(owner.bodyView().get())) byKey[kBackgroundsTable] = background;
  return byKey;
}

void setupStyles(ui::View& view) {
  if (auto* styled = dynamic_cast<KVStyled*>(&view)) styled->setupStyles();
  for (const auto& inside : view.subviews()) setupStyles(*inside);
}
}  // namespace

// An editor without a view has changed the controller's table, which views below may inherit from,
// so the whole body is set up anew. The body view itself is filed under -1, whatever its tag.
void KCController::updateViewsForNewStyle(KCStyleCtlr& editor) {
  const auto edited = std::dynamic_pointer_cast<KVStyled>(editor.view());
  if (!edited) {
    if (const auto body = bodyView()) setupStyles(*body);
    styleTables_[kControllersTable] = editor.editedTable();
    return;
  }
  edited->setupStyles();
  if (editor.view() == bodyView())
    styleTables_[kBackgroundsTable] = editor.editedTable();
  else if (edited->tag() > 0)
    styleTables_[edited->tag()] = editor.editedTable();
}

// Only colours are stored.
void KCController::saveStyleEdits() {
  // Stores a map from tag to a second map, from style key to colour, which
  // setupStyleTablesFromHashMap reads back. Tables without any colour are left out.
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

// Builds the tables from the stored maps and gives them to the views with the same tags; entries
// of another type are skipped. A table whose tag no view has now is still kept in styleTables_, so
// the next save doesn't lose it.
void KCController::setupStyleTablesFromHashMap(const HashMap& byTag) {
  const auto body = bodyView();
  const auto views = styledViewsOf(*this);
  byTag.forEach([&](const quarlo_base::Object* key, quarlo_base::Object* value) {
    const auto* colors = dynamic_cast<const HashMap*>(value);
    if (!colors) return;
    auto table = std::make_shared<KVStyleTable>();
    colors->forEach([&](const quarlo_base::Object* style, quarlo_base::Object* stored) {
      const auto* color = dynamic_cast<const quarlo_base::Color*>(stored);
      // The key packs three numbers of two decimal digits, taken apart from the right: 20315 gives
      // 15, 3 and 2.
      const int number = intOf(style);
      if (color && KVStyleTable::styleKeyIsColor(number))
        table->setAttribute(colorOf(*color), number % 100, number / 100 % 100, number / 10000);
    });
    const int tag = intOf(key);
    styleTables_[tag] = table;
    if (tag == kControllersTable) {
      setStyleTable(table);
      if (body) setupStyles(*body);
    } else if (const auto found = views.find(tag); found != views.end()) {
      table->setParent(styleTable());
      found->second->setStyleTable(table);
      found->second->setupStyles();
    }
  });
}

void KCController::editStylesForKVBox(KVBox& box) {
  // A setting that is absent counts as off.
  if (!mainCtlr() || !mainCtlr()->settings().flag("EnableStyleEditor").value_or(false)) return;
  if (const auto editor = styleCtlrForView(&box)) editor->run();
}

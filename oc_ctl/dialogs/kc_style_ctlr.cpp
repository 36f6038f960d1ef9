#include "oc_ctl/dialogs/kc_style_ctlr.h"

#include "views/kv_label.h"
#include "views/palette.h"
#include "views/resources.h"

namespace {

enum Inherit { Inherited, Custom };
constexpr int kFill = 1;  // what a background is when no style says otherwise
constexpr int kNumScopes = 25;

// In the order of the pop-ups; the place is the stored value, but a radius counts from 1.
std::vector<std::string> choicesOf(int key) {
  if (key == style::BorderStyle) return {"None", "Line", "Bevel"};
  if (key >= style::TopRightCorner && key <= style::BottomLeftCorner) return {"Normal", "Curve", "Bevel"};
  if (key == style::BgStyle) return {"None", "Fill", "Gradient Up", "Gradient Down"};
  std::vector<std::string> radii;
  for (int radius = 1; key == style::CornerRadius && radius <= 15; ++radius) radii.push_back(std::to_string(radius));
  return radii;
}
int firstValue(int key) { return key == style::CornerRadius; }

ui::MenuEntry entry(std::string_view title, int tag) {
  ui::MenuEntry made;
  made.title = title;
  made.tag = tag;
  return made;
}

}  // namespace

KCStyleCtlr::KCStyleCtlr(KCController& owner, ui::View* edited, ui::Ref<KVStyleTable> table)
    : KCController(&owner),
      owner_(owner),
      table_(std::move(table)),
      file_(ui::InterfaceFile::load(resourcePath("views/StyleProto.view"))) {
  if (edited) view_ = edited->ref<ui::View>();
}

void KCStyleCtlr::init() {
  const auto box = file_.out<KVBox>("_boxView");
  box->setBackgroundColor(paletteColor("Gray5Clr"));
  box->setBorderColor(paletteColor("Gray5Clr"));
  file_.onAction("saveAction", [this] { save(); });
  file_.onAction("cancelAction", [this] {
    ui::closeColorPanel();
    file_.out<ui::Panel>("_dialogPanel")->panel()->hide();
  });
  file_.onAction("scopeMenuAction", [this] { updateViewsFromStyle(); });
}

void KCStyleCtlr::run() {
  const auto panel = file_.out<ui::Panel>("_dialogPanel");
  if (rows_.empty()) {
    layoutMenus();
    layoutViews();
    const auto edited = view();
    const auto* own = dynamic_cast<const KVView*>(edited.get());
    panel->setTitle(title_.empty() ? "Style Editor: " + (own ? own->desc() : "KVBox") : title_);
  }
  panel->panel()->show();
}

// A view has one scope and area; for a controller there are all, the default one first.
void KCStyleCtlr::layoutMenus() {
  std::vector<ui::MenuEntry> scopes, areas;
  if (const auto styled = std::dynamic_pointer_cast<KVStyled>(view())) {
    scopes.push_back(entry(style::titleForScope(styled->styleScope()), styled->styleScope()));
    areas.push_back(entry(style::titleForArea(styled->styleArea()), styled->styleArea()));
  } else {
    for (int scope = 0; scope < kNumScopes; ++scope)
      if (const auto title = style::titleForScope(scope); !title.empty()) scopes.push_back(entry(title, scope));
    for (const int area : {style::BodyArea, style::HeaderArea}) areas.push_back(entry(style::titleForArea(area), area));
  }
  const auto fill = [&](const char* outlet, std::vector<ui::MenuEntry> entries) {
    const auto button = file_.out<ui::PopUpButton>(outlet);
    button->setEnabled(entries.size() > 1);
    button->setItems(std::move(entries));
  };
  fill("_scopeMenuBtn", scopes);
  fill("_areaMenuBtn", areas);
}

int KCStyleCtlr::scope() { return file_.out<ui::PopUpButton>("_scopeMenuBtn")->selectedTag(); }
int KCStyleCtlr::area() { return file_.out<ui::PopUpButton>("_areaMenuBtn")->selectedTag(); }

void KCStyleCtlr::layoutViews() {
  std::vector<int> keys;
  for (int key = style::MainColor; key <= style::TextColor; ++key) keys.push_back(key);
  if (const auto styled = std::dynamic_pointer_cast<KVStyled>(view())) keys = styled->colorStyleKeys();
  if (!std::dynamic_pointer_cast<KVBox>(view()))
    for (int key = style::BorderStyle; key <= style::CornerRadius; ++key) keys.push_back(key);
  const auto box = file_.out<KVBox>("_boxView");
  double y = box->frame().h - 30;
  for (const int key : keys) {
    const bool isColor = key <= style::TextColor;
    const auto label = ui::make<KVLabel>(ui::Rect{10, y, 120, 16});
    label->setStringValue(std::string(isColor ? style::titleForColorKey(key) : style::titleForEnumKey(key)));
    label->setJustification(KVLabel::Right);
    label->setFontAttrKey("GroupName");
    label->setTextColor(paletteColor("Gray0Clr"));
    label->setDrawBorder(false);
    box->addSubview(label);
    Row& row = rows_[key];
    const auto add = [&](auto& view, ui::Rect place, auto action) {
      view = ui::make<typename std::remove_reference_t<decltype(view)>::element_type>(place);
      view->action = action;
      box->addSubview(view);
    };
    add(row.inherit, {140, y - 4, 100, 24}, [this, key] { inheritChanged(key); });
    row.inherit->setTitles({"Inherit", "Custom"});
    if (isColor) {
      add(row.color, {250, y - 4, 52, 24}, [this, key] { changed(key); });
    } else {
      add(row.choice, {250, y - 4, 100, 24}, [this, key] { changed(key); });
      row.choice->setTitles(choicesOf(key));
    }
    y -= 30;
  }
  updateViewsFromStyle();
}

void KCStyleCtlr::showValue(int key, Row& row) {
  if (row.color) {
    if (const auto color = table_->colorForStyle(key, scope(), area())) row.color->setColor(*color);
  } else if (row.choice) {
    const bool unset = !table_->getAttributeForStyle(key, scope(), area());
    row.choice->selectIndex(unset && key == style::BgStyle
                                ? kFill
                                : std::max(table_->numberForStyle(key, scope(), area()) - firstValue(key), 0));
  }
}

void KCStyleCtlr::updateViewsFromStyle() {
  for (auto& [key, row] : rows_) {
    showValue(key, row);
    row.inherit->selectIndex(table_->getAttributeForStyle(key, scope(), area(), false) ? Custom : Inherited);
  }
}

void KCStyleCtlr::changed(int key) {
  const Row& row = rows_[key];
  if (row.color)
    table_->setAttribute(row.color->color(), key, scope(), area());
  else
    table_->setAttribute(row.choice->selectedIndex() + firstValue(key), key, scope(), area());
  row.inherit->selectIndex(Custom);
  owner_.updateViewsForNewStyle(*this);
}

void KCStyleCtlr::inheritChanged(int key) {
  Row& row = rows_[key];
  if (row.inherit->selectedIndex() == Inherited) {
    table_->clearAttributeForStyle(key, scope(), area());
    showValue(key, row);
  }
  owner_.updateViewsForNewStyle(*this);
}

void KCStyleCtlr::save() {
  ui::closeColorPanel();
  file_.out<ui::Panel>("_dialogPanel")->panel()->hide();
  for (const auto& [key, row] : rows_) {
    if (row.inherit->selectedIndex() == Inherited)
      table_->clearAttributeForStyle(key, scope(), area());
    else if (row.color)
      table_->setAttribute(row.color->color(), key, scope(), area());
  }
  owner_.updateViewsForNewStyle(*this);
  owner_.saveStyleEdits();
}

#include "platform/ui/qt/qt_menu.h"

#include <QCursor>
#include <QMenu>
#include <QTimer>
#include <QVariant>

#include "platform/ui/app.h"
#include "platform/ui/qt/qt_text.h"
#include "platform/ui/tenant.h"
#include "platform/ui/window.h"

namespace ui {
namespace {

// Rows 17 high: a menu opens with the chosen one over its button.
constexpr const char* kStyle =
    "QMenu { background: palette(base); border: 1px solid palette(mid); }"
    "QMenu::item { padding: 1px 24px 2px 20px; }"
    "QMenu::item:selected { background: palette(highlight); }"
    "QMenu::item:disabled { color: palette(placeholder-text); }";

// Calls `made` for each entry that can be chosen.
void build(QMenu& menu, const std::vector<MenuEntry>& entries, std::vector<int>& path,
           const std::function<void(QAction&, const MenuEntry&, const std::vector<int>& path)>& made) {
  for (size_t i = 0; i < entries.size(); ++i) {
    const MenuEntry& entry = entries[i];
    if (entry.title == "--") {
      menu.addSeparator();
      continue;
    }
    const QString title = toQt(entry.title).replace('&', "&&");  // an ampersand would mark a key
    path.push_back(int(i));
    if (!entry.sub.empty()) {
      QMenu& sub = *menu.addMenu(title);
      sub.setEnabled(entry.enabled);
      build(sub, entry.sub, path, made);
    } else {
      QAction& action = *menu.addAction(title);
      action.setEnabled(entry.enabled);
      action.setCheckable(entry.checked);
      action.setChecked(entry.checked);
      if (!entry.keys.empty()) action.setShortcut(QKeySequence(toQt(entry.keys)));
      action.setShortcutContext(Qt::ApplicationShortcut);  // in the windows beside the menu's, too
      made(action, entry, path);
    }
    path.pop_back();
  }
}

}  // namespace

void fillMenu(QMenu& menu, const std::vector<MenuEntry>& entries, const std::function<void(int)>& chosen) {
  menu.setStyleSheet(kStyle);
  QObject::connect(&menu, &QMenu::aboutToShow, &menu, Tenant::bind(App::keysAreLost));
  std::vector<int> path;
  build(menu, entries, path, [&](QAction& action, const MenuEntry& entry, const std::vector<int>&) {
    QObject::connect(&action, &QAction::triggered, &menu, [chosen, tag = entry.tag, tenant = Tenant::current()] {
      const TenantScope scope(tenant);
      App::newGesture();
      if (Window* front = Window::inFront()) front->endTyping();
      chosen(tag);
      App::inputHandled();
    });
  });
}

std::vector<int> runMenu(const std::vector<MenuEntry>& entries, QPoint at, QWidget* parent) {
  const ModalScope scope;
  QMenu menu(parent);
  menu.setStyleSheet(kStyle);
  std::vector<int> path, chosen;
  build(menu, entries, path, [&](QAction& action, const MenuEntry&, const std::vector<int>& where) {
    QObject::connect(&action, &QAction::triggered, &menu, [&chosen, where] { chosen = where; });
  });
  // The line under the pointer is the button's own choice: it is lit, and the arrow keys go on from it.
  QTimer::singleShot(0, &menu, [&menu] {
    QAction* under = menu.actionAt(menu.mapFromGlobal(QCursor::pos()));
    if (under && under->isEnabled() && !under->menu() && !menu.activeAction()) menu.setActiveAction(under);
  });
  menu.exec(at);
  return chosen;
}

}  // namespace ui

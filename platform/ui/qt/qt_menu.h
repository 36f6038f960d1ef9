/*
 * Declares the filling of lasting menus and the running of a pop-up until it is chosen from or
 * dismissed.
 */
#pragma once
#include <QPoint>
#include <functional>
#include <vector>

#include "platform/ui/menus.h"

class QMenu;
class QWidget;

namespace ui {

void fillMenu(QMenu&, const std::vector<MenuEntry>&, const std::function<void(int tag)>& chosen);
std::vector<int> runMenu(const std::vector<MenuEntry>&, QPoint onScreen, QWidget* parent);  // empty: dismissed

}  // namespace ui

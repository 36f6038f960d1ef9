#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/ui/window.h"

class QObject;

// A user's hand on the program's windows: it works through the events that the desktop would send.
class Hand {
 public:
  Hand();
  std::function<void()> rest;  // after each movement: what the program does meanwhile

  void press(const ui::View&, ui::Point, uint32_t mods = 0);
  void moveTo(const ui::View&, ui::Point);
  void release();
  void click(const ui::View&, ui::Point);
  void click(const ui::View& view) { click(view, middle(view)); }
  void doubleClick(const ui::View&, ui::Point);
  void doubleClick(const ui::View& view) { doubleClick(view, middle(view)); }
  void drop(const ui::View& from, ui::Point, const ui::View& to, ui::Point);  // drags from the one to the other
  void key(ui::Window&, const std::string& keys);                             // "Ctrl+Z", "Space"
  void choose(const ui::View& menuButton, const std::string& title);
  void chooseInContextualMenu(const ui::View&, const std::string& title, ui::Point);
  void chooseInContextualMenu(const ui::View& view, const std::string& title) {
    chooseInContextualMenu(view, title, middle(view));
  }

  static std::vector<ui::Window*> windows();            // that are open
  static ui::Window* window(const std::string& title);  // null: there is none
  void pressButton(ui::Window&, const std::string& title);

  // For the dialog that opens next
  void inNextDialog(std::function<void(ui::Window&)>);
  void pressInDialog(const std::string& buttonTitle);
  void nameFileInDialog(const std::string& path);

  // Until the answer is let go: takes some item of each menu that opens, and presses something in each dialog.
  // `upTo` draws the lots.
  std::shared_ptr<void> answerByChance(std::function<size_t(size_t)> upTo);

  static ui::Point middle(const ui::View& view) { return {view.frame().w / 2, view.frame().h / 2}; }

 private:
  void chooseInNextMenu(const std::string& title);
  void send(int type, const ui::View&, ui::Point, uint32_t mods, bool pressed);
  std::weak_ptr<const ui::Responder> pressed_;  // a press may do away with its view
  ui::Point at_;
  std::shared_ptr<QObject> waits_;  // for dialogs and menus that have not come; they end with the hand
};

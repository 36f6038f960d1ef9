#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "platform/ui/geometry.h"

namespace ui {

class Responder;

// The event loop. Everything in ui runs on the thread that started it.
struct App {
  static void start(int& argc, char** argv);  // once, first thing in main; a plug-in has Guest
  static bool running();
  static int run();  // until quit
  static void quit(int code = 0);
  static void pump();  // handles what waits
  // After the event that is being handled, one call after the other, and never inside a dialog, menu or drag: so each
  // may open a dialog. What its tenant leaves behind is dropped.
  static void later(std::function<void()>);
  static void onMainThread(std::function<void()>);  // as soon as it can; from any thread
  // The window system has gone, and Qt is about to end the process: `last` runs first, on whatever thread finds out.
  static void beforeDisplayLoss(std::function<void()> last);
  static void openUrl(const std::string& url);  // in the desktop's program for it; a path opens its folder or file
  static Size screenSize();
  static double screenScale();  // pixels to a point

  // Called after each press, move, release, key, wheel turn, drop and menu choice, in modal loops too, and before each
  // of these loops. Each tenant has its own.
  static void afterInput(std::function<void()>);
  static void inputHandled();
  // Called when the keys that are down will not be heard to go up: another window, program, menu or dialog has the
  // keyboard now. Each tenant has its own.
  static void whenKeysAreLost(std::function<void()>);
  static void keysAreLost();
  // Hears the keys that a panel beside the tenant's own window has no use for: the space bar works there, too.
  static void passKeysTo(const std::weak_ptr<Responder>&);
  // Grows with each press, key, wheel turn and drop: what one gesture changes is one step.
  static uint64_t gesture();
  static void newGesture();

  // True while a modal window, menu, dialog or drag has the events to itself.
  static bool modal();
};

struct ModalScope {
  ModalScope();
  ~ModalScope();
  ModalScope(const ModalScope&) = delete;
};

}  // namespace ui

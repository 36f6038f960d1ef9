#pragma once
#include <algorithm>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <string>

#include "platform/units/unit.h"

namespace quarlo_model {

// A unit's editor on the screen; it closes at its end.
class UnitWindow {
 public:
  virtual ~UnitWindow() = default;
  virtual void show() = 0;                    // in front, also after the user has closed it
  virtual void setUnit(platform::Unit&) = 0;  // another of the same kind has taken the place of the first
};

// Does for the dispatcher what must happen to hosted units on the program's main thread: they are opened, given their
// states, shown and closed there. It has no thread of its own; that thread calls handleRequests() now and then.
//
// It keeps a reference to every open unit, and closes those that nobody else holds. So a unit never ends on the render
// thread, and always ends, whatever became of its module or of a message on its way.
class AudioUnitHelper {
 public:
  // The dispatcher's thread -------------------------------------------------------------------------------------------
  struct Request {
    uint64_t line;               // those of one line are done in their order, and wait for no others
    std::function<bool()> work;  // the helper's thread; it touches no object of a domain. False: not yet, ask again
    std::function<void()> done;  // the dispatcher's thread, where both functions also end
  };
  void add(Request);
  bool isWaiting(uint64_t line) const { return std::ranges::count(linesOut_, line); }
  void handleAnswers();
  void shutdown();  // when the other thread calls no more: drops what waits, and closes all

  void keep(std::shared_ptr<platform::Unit>);  // either thread

  // The helper's thread -----------------------------------------------------------------------------------------------
  void handleRequests();
  using WindowFactory = std::function<std::unique_ptr<UnitWindow>(platform::Unit&, const std::string& title)>;
  void setWindowFactory(WindowFactory);  // closes the windows of the one before; none: units show no windows
  void showEditWindow(const std::shared_ptr<platform::Unit>&, const std::string& title);
  void closeEditWindow(const platform::Unit*);
  void moveEditWindow(const platform::Unit* from, const std::shared_ptr<platform::Unit>& to);

 private:
  // Ties a unit to its window.
  struct AudioUnitEditBridge {
    const platform::Unit* unit;
    std::unique_ptr<UnitWindow> window;
  };
  void closeUnusedUnits();

  std::mutex mutex_;  // for the next three
  std::list<Request> requests_, answers_;
  std::list<std::shared_ptr<platform::Unit>> units_;

  std::vector<uint64_t> linesOut_;  // the dispatcher's: one for each request that isn't done

  std::list<Request> atWork_;  // the helper's, as the rest
  bool handling_ = false;
  WindowFactory makeWindow_;
  std::vector<AudioUnitEditBridge> bridges_;
};

}  // namespace quarlo_model

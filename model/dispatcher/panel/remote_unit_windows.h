#pragma once
#include <map>

#include "model/dispatcher/audio_unit_helper.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/events/standard.h"

// A unit that plays in the device has its window in the panel, another process. There a stand-in has its parameters,
// and each end tells the other of the values that have changed.
namespace quarlo_model {

class Dispatcher;

// StandardMessages, whose argument is the window's number.
enum UnitWindowEvent : unsigned {
  kUnitWindowDescribed = 9040,  // first, and when another unit has taken the place; the value is for UnitStandIn
  kUnitWindowShown,
  kUnitWindowClosed,
  kUnitWindowValues,  // both ways; the value is from SharedUnitValues
};

// The values of a unit as the other end knows them.
class SharedUnitValues {
 public:
  explicit SharedUnitValues(platform::Unit&);
  quarlo_base::ArrayList* takeChanges(quarlo_base::MemoryManager*);  // null: there are none
  void apply(const quarlo_base::Object* changes);                    // as edits of the musician

 private:
  platform::Unit* unit_;
  std::vector<float> known_;
};

// The panel's end: parameters without a sound.
class UnitStandIn final : public platform::Unit {
 public:
  explicit UnitStandIn(const quarlo_base::Object* description);
  const std::string title;
  SharedUnitValues values{*this};

 private:
  void run(const Block&) override {}
  bool saveState(platform::PropertyList&) override { return false; }
  bool loadState(const platform::PropertyList&) override { return false; }
};

// The device's end, for the life of one panel. There the dispatcher and its helper have one thread.
class RemoteUnitWindows {
 public:
  explicit RemoteUnitWindows(Dispatcher&);
  ~RemoteUnitWindows();
  void sendChanges();
  void receiveChanges(const quarlo_event::StandardMessage&);

 private:
  class Window;
  void send(UnitWindowEvent, int window, quarlo_base::Object* value = nullptr);

  Dispatcher& dispatcher_;
  std::map<int, SharedUnitValues> values_;  // by window
  int lastWindow_ = 0;
};

}  // namespace quarlo_model

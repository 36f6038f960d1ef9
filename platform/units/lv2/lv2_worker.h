#pragma once
#include <lv2/worker/worker.h>
#include <semaphore.h>

#include <atomic>
#include <mutex>
#include <thread>

#include "platform/units/lv2/lv2_ring.h"

namespace platform {

// The thread on which a plug-in does what takes too long for a block, such as loading a sample.
class Lv2Worker {
 public:
  Lv2Worker();
  ~Lv2Worker();
  LV2_Worker_Schedule* schedule() { return &schedule_; }  // the feature
  void start(LV2_Handle, const LV2_Worker_Interface*);    // null: the plug-in has no work
  void stop();

  void endRun();  // after each run(): the plug-in gets the answers that are there

  // While nothing runs. Calls `change` when no work is being done, then does the work that it has asked for, so that
  // all of the change has happened at the end.
  template <class Change>
  void withoutWork(Change change) {
    const std::lock_guard lock(working_);
    catchUp();
    change();
    catchUp();
  }

 private:
  void doWork();
  bool deliverResponses();  // false: there was none
  void catchUp();

  LV2_Worker_Schedule schedule_;
  LV2_Handle plugin_ = nullptr;
  const LV2_Worker_Interface* interface_ = nullptr;
  Lv2Ring requests_, responses_;
  sem_t wake_;
  std::mutex working_;
  std::atomic<bool> stopping_ = false;
  std::thread thread_;
};

}  // namespace platform

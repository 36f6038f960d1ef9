/*
 * Carries a plug-in's slow work to a thread of its own and the answers back. schedule_ puts a
 * request into requests_ and wakes the thread; doWork() calls work(), whose answers go into
 * responses_, and endRun() delivers them after a block. The mutex working_ keeps the thread's work
 * and withoutWork() apart.
 */
#include "platform/units/lv2/lv2_worker.h"

namespace platform {

Lv2Worker::Lv2Worker() {
  sem_init(&wake_, 0, 0);
  schedule_ = {this, [](void* handle, uint32_t size, const void* data) {
                 auto& self = *static_cast<Lv2Worker*>(handle);
                 if (!self.requests_.write(size, data)) return LV2_WORKER_ERR_NO_SPACE;
                 sem_post(&self.wake_);
                 return LV2_WORKER_SUCCESS;
               }};
}

Lv2Worker::~Lv2Worker() {
  stop();
  sem_destroy(&wake_);
}

void Lv2Worker::start(LV2_Handle plugin, const LV2_Worker_Interface* interface) {
  if (!interface || !interface->work) return;
  plugin_ = plugin;
  interface_ = interface;
  thread_ = std::thread([this] {
    while (!stopping_) {
      sem_wait(&wake_);
      const std::lock_guard lock(working_);
      doWork();
    }
  });
}

void Lv2Worker::stop() {
  if (!thread_.joinable()) return;
  // Set before the post, so that the woken thread does what is left and then sees it.
  stopping_ = true;
  sem_post(&wake_);
  thread_.join();
  catchUp();  // what it has loaded gets to the plug-in, which frees it
}

void Lv2Worker::doWork() {
  const auto respond = [](void* handle, uint32_t size, const void* data) {
    return static_cast<Lv2Ring*>(handle)->write(size, data) ? LV2_WORKER_SUCCESS : LV2_WORKER_ERR_NO_SPACE;
  };
  // Callers hold working_ or have joined the thread, so the ring has one reader at a time.
  requests_.readAll(
      [&](uint32_t size, const void* data) { interface_->work(plugin_, respond, &responses_, size, data); });
}

bool Lv2Worker::deliverResponses() {
  return responses_.readAll([this](uint32_t size, const void* data) {
    if (interface_->work_response) interface_->work_response(plugin_, size, data);
  });
}

void Lv2Worker::endRun() {
  if (!interface_) return;
  deliverResponses();
  if (interface_->end_run) interface_->end_run(plugin_);
}

void Lv2Worker::catchUp() {
  constexpr int kMostRounds = 16;  // an answer may ask for more work
  for (int round = 0; interface_ && round < kMostRounds; ++round) {
    doWork();
    // Without answers nothing new can have been asked for.
    if (!deliverResponses()) return;
  }
}

}  // namespace platform

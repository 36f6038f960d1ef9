#include "platform/units/lv2/lv2_worker.h"

#include <algorithm>

namespace platform {

void Lv2Worker::Ring::copyIn(size_t at, const void* data, size_t size) {
  const size_t first = std::min(size, kBytes - at % kBytes);
  std::copy_n(static_cast<const char*>(data), first, &bytes_[at % kBytes]);
  std::copy_n(static_cast<const char*>(data) + first, size - first, bytes_.data());
}

void Lv2Worker::Ring::copyOut(size_t at, void* data, size_t size) const {
  const size_t first = std::min(size, kBytes - at % kBytes);
  std::copy_n(bytes_.data(), size - first, std::copy_n(&bytes_[at % kBytes], first, static_cast<char*>(data)));
}

bool Lv2Worker::Ring::write(uint32_t size, const void* data) {
  const size_t at = written_.load(std::memory_order_relaxed);
  if (sizeof size + size > kBytes - (at - read_.load(std::memory_order_acquire))) return false;
  copyIn(at, &size, sizeof size);
  copyIn(at + sizeof size, data, size);
  written_.store(at + sizeof size + size, std::memory_order_release);
  return true;
}

template <class Take>
bool Lv2Worker::Ring::readAll(Take take) {
  const size_t first = read_.load(std::memory_order_relaxed), end = written_.load(std::memory_order_acquire);
  for (size_t at = first; at != end;) {
    uint32_t size = 0;
    copyOut(at, &size, sizeof size);
    copyOut(at + sizeof size, message_.data(), size);
    at += sizeof size + size;
    read_.store(at, std::memory_order_release);
    take(size, message_.data());
  }
  return first != end;
}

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
  stopping_ = true;
  sem_post(&wake_);
  thread_.join();
  catchUp();  // what it has loaded gets to the plug-in, which frees it
}

void Lv2Worker::doWork() {
  const auto respond = [](void* handle, uint32_t size, const void* data) {
    return static_cast<Ring*>(handle)->write(size, data) ? LV2_WORKER_SUCCESS : LV2_WORKER_ERR_NO_SPACE;
  };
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
    if (!deliverResponses()) return;
  }
}

}  // namespace platform

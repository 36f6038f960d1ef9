/*
 * Passes requests from the dispatcher's thread to the helper's and back. add() queues a request,
 * handleRequests() does its work on the other thread, and handleAnswers() runs its ending back on
 * the first. The mutex guards only the lists both threads use, and is never held while a request's
 * functions run.
 */
#include "model/dispatcher/audio_unit_helper.h"

#include <utility>

namespace quarlo_model {

void AudioUnitHelper::add(Request request) {
  linesOut_.push_back(request.line);
  const std::lock_guard lock(mutex_);
  requests_.push_back(std::move(request));
}

void AudioUnitHelper::handleAnswers() {
  if (linesOut_.empty()) return;
  std::list<Request> answers;
  {
    const std::lock_guard lock(mutex_);
    answers.swap(answers_);
  }
  for (const Request& request : answers) {
    // The line loses one entry before done() runs, so isWaiting() no longer counts this request
    // there, and done() may add another.
    linesOut_.erase(std::ranges::find(linesOut_, request.line));
    if (request.done) request.done();
  }
}

void AudioUnitHelper::shutdown() {
  // Windows go first, as they were made for units that the last line may end.
  bridges_.clear();
  for (auto* list : {&requests_, &atWork_, &answers_}) list->clear();
  linesOut_.clear();
  units_.clear();
}

void AudioUnitHelper::keep(std::shared_ptr<platform::Unit> unit) {
  const std::lock_guard lock(mutex_);
  if (unit) units_.push_back(std::move(unit));
}

void AudioUnitHelper::handleRequests() {
  if (std::exchange(handling_, true)) return;  // a unit or a window may run the thread's event loop
  {
    const std::lock_guard lock(mutex_);
    atWork_.splice(atWork_.end(), requests_);
  }
  std::vector<uint64_t> held;
  for (auto next = atWork_.begin(); next != atWork_.end();) {
    const auto request = next++;
    if (std::ranges::count(held, request->line) || (request->work && !request->work())) {
      held.push_back(request->line);
      continue;
    }
    const std::lock_guard lock(mutex_);
    answers_.splice(answers_.end(), atWork_, request);
  }
  closeUnusedUnits();
  handling_ = false;
}

void AudioUnitHelper::closeUnusedUnits() {
  std::list<std::shared_ptr<platform::Unit>> unused;  // they end outside the lock
  {
    const std::lock_guard lock(mutex_);
    for (auto next = units_.begin(); next != units_.end();)
      if (const auto unit = next++; unit->use_count() == 1) unused.splice(unused.end(), units_, unit);
  }
  // The windows close while the local list still keeps their units alive.
  for (const auto& unit : unused) closeEditWindow(unit.get());
}

// Windows -------------------------------------------------------------------------------------------------------------

void AudioUnitHelper::setWindowFactory(WindowFactory factory) {
  bridges_.clear();
  makeWindow_ = std::move(factory);
}

void AudioUnitHelper::showEditWindow(const std::shared_ptr<platform::Unit>& unit, const std::string& title) {
  if (!makeWindow_) return;
  auto bridge = std::ranges::find(bridges_, unit.get(), &AudioUnitEditBridge::unit);
  if (bridge == bridges_.end()) bridge = bridges_.insert(bridge, {unit.get(), makeWindow_(*unit, title)});
  bridge->window->show();
}

void AudioUnitHelper::closeEditWindow(const platform::Unit* unit) {
  std::erase_if(bridges_, [unit](const AudioUnitEditBridge& bridge) { return bridge.unit == unit; });
}

// Tying the window to the new unit keeps it open when the old one is closed.
void AudioUnitHelper::moveEditWindow(const platform::Unit* from, const std::shared_ptr<platform::Unit>& to) {
  const auto bridge = std::ranges::find(bridges_, from, &AudioUnitEditBridge::unit);
  if (bridge == bridges_.end()) return;
  bridge->unit = to.get();
  bridge->window->setUnit(*to);
}

}  // namespace quarlo_model

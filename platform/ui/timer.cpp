/*
 * Keeps one list of the program's pending timers and makes the calls that are due. Timer and
 * callOnce both add entries; the owner of the queue asks wait how long it may sleep, then runs
 * fireDue. Entries are shared, so one that is ended during its own call lives until the round is
 * over.
 */
#include "platform/ui/timer.h"

#include <algorithm>
#include <chrono>
#include <vector>

#include "platform/ui/app.h"
#include "platform/ui/tenant.h"
#include "platform/ui/timer_queue.h"

namespace ui {

struct Timer::Entry {
  double due = 0, period = 0;
  std::function<void()> call;
  bool repeats = false, whileModal = false, calling = false, dead = false;
  // A timer whose call has not returned is passed over, so a modal loop run by that call doesn't
  // start it again.
  bool mayFire() const { return !dead && !calling && (whileModal || !App::modal()); }
};

namespace {
std::vector<std::shared_ptr<Timer::Entry>> entries;

std::shared_ptr<Timer::Entry> add(Timer::Entry entry) {
  const auto added = entries.emplace_back(std::make_shared<Timer::Entry>(std::move(entry)));
  if (TimerQueue::changed) TimerQueue::changed();
  return added;
}

double steadySeconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}
}  // namespace

std::function<void()> TimerQueue::changed;
std::function<double()> TimerQueue::now = steadySeconds;

std::optional<double> TimerQueue::wait() {
  std::optional<double> next;
  for (const auto& entry : entries)
    if (entry->mayFire() && (!next || entry->due < *next)) next = entry->due;
  if (next) *next = std::max(0.0, *next - now());
  return next;
}

void TimerQueue::fireDue() {
  const double time = now();
  auto due = entries;  // calls may add and end timers, and may run a modal loop that comes here again
  std::erase_if(due, [&](const auto& entry) { return entry->due > time; });
  std::stable_sort(due.begin(), due.end(), [](const auto& a, const auto& b) { return a->due < b->due; });
  for (const auto& entry : due) {
    // Asked anew, since an earlier call may have ended this timer, or a nested round may have
    // fired it and moved its due time on.
    if (!entry->mayFire() || entry->due > time) continue;
    // With due 10 and period 1, a round at 10.2 gives 11; one at 15 gives 15, a single further
    // call instead of four.
    entry->due = std::max(entry->due + entry->period, time);  // after a delay it doesn't catch up
    if (!entry->repeats) {
      entry->dead = true;
      std::erase(entries, entry);
    }
    entry->calling = true;
    entry->call();
    entry->calling = false;
  }
  // wait leaves out entries during their calls, so it has to be asked again now.
  if (changed) changed();
}

void TimerQueue::callOnce(std::function<void()> call) { add({.due = now(), .call = Tenant::bind(std::move(call))}); }

Timer::Timer(double seconds, bool repeats, std::function<void()> call, bool alsoWhileModal)
    : entry_(add({.due = TimerQueue::now() + seconds,
                  .period = std::max(seconds, 0.001),
                  .call = Tenant::bind(std::move(call)),
                  .repeats = repeats,
                  .whileModal = alsoWhileModal})) {}

Timer::~Timer() {
  // A running round has its own copy of the list, where this flag is what stops the call.
  entry_->dead = true;
  std::erase(entries, entry_);
}

}  // namespace ui

/*
 * Keeps callbacks per tenant, looked up through Tenant::current() at each call, while the gesture
 * number and the depth of modal scopes are the whole program's. ModalScope settles mouse, keys and
 * pending input before it counts itself in.
 */
#include "platform/ui/app.h"

#include <utility>

#include "platform/ui/tenant.h"
#include "platform/ui/timer_queue.h"
#include "platform/ui/window.h"

namespace ui {
namespace {
uint64_t gestures = 0;
// A count, as scopes nest: modal() stays true until the outermost has ended.
int modalScopes = 0;
}  // namespace

void App::later(std::function<void()> call) {
  Tenant::current()->leftForLater.push_back(std::move(call));
  // One timer call for each entry, and each takes the front, which keeps the order. The entry
  // leaves the queue before it runs, so it may call later() itself.
  TimerQueue::callOnce([] {
    auto& calls = Tenant::current()->leftForLater;
    const auto next = std::move(calls.front());
    calls.pop_front();
    next();
  });
}

void App::afterInput(std::function<void()> call) { Tenant::current()->afterInput = std::move(call); }
void App::inputHandled() {
  if (const auto& call = Tenant::current()->afterInput) call();
}
void App::whenKeysAreLost(std::function<void()> call) { Tenant::current()->keysAreLost = std::move(call); }
void App::keysAreLost() {
  if (const auto& call = Tenant::current()->keysAreLost) call();
}
void App::passKeysTo(const std::weak_ptr<Responder>& owner) { Tenant::current()->keysLeftOver = owner; }
uint64_t App::gesture() { return gestures; }
void App::newGesture() { ++gestures; }
bool App::modal() { return modalScopes > 0; }

ModalScope::ModalScope() {
  Window::releaseMouse();
  App::keysAreLost();
  App::inputHandled();  // what was said leaves now: the new loop may run for long
  ++modalScopes;
}

ModalScope::~ModalScope() {
  --modalScopes;
  if (TimerQueue::changed) TimerQueue::changed();  // the others go on
}

}  // namespace ui

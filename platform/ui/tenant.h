#pragma once
#include <deque>
#include <functional>
#include <memory>

namespace ui {

class Responder;

// One of those who share the windows' thread: the program, or each editor of the plug-ins in a host. Windows, timers
// and calls left for later belong to the tenant that made them, run in its surroundings, and end with it.
class Tenant {
 public:
  using Surroundings = std::shared_ptr<void>;  // hold for as long as this lives
  explicit Tenant(std::function<Surroundings()> enter = {}) : enter_(std::move(enter)) {}

  static const std::shared_ptr<Tenant>& current();  // outside every scope: the program
  bool busy() const { return depth_ > 0; }  // a call of its own has not returned, such as one that runs a dialog
  bool gone() const { return gone_; }
  void leave();  // nothing of it is called any more

  // The call, for whoever makes it later from outside.
  template <class Call>
  static auto bind(Call);

  std::function<void()> afterInput, keysAreLost;  // see App
  std::weak_ptr<Responder> keysLeftOver;
  std::deque<std::function<void()>> leftForLater;

 private:
  friend class TenantScope;
  const std::function<Surroundings()> enter_;
  int depth_ = 0;
  bool gone_ = false;
};

class TenantScope {
 public:
  explicit TenantScope(std::shared_ptr<Tenant>);
  ~TenantScope();
  TenantScope(const TenantScope&) = delete;

 private:
  std::shared_ptr<Tenant> previous_;
  Tenant::Surroundings surroundings_;
};

template <class Call>
auto Tenant::bind(Call call) {
  return [tenant = current(), call = std::move(call)](auto... arguments) {
    if (tenant->gone()) return;
    const TenantScope scope(tenant);
    call(arguments...);
  };
}

}  // namespace ui

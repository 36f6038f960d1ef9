/*
 * Keeps the tenant in whose name code is running, and lets a scope replace it until the scope
 * ends. Scopes must end in reverse order, as each puts back what it found.
 */
#include "platform/ui/tenant.h"

#include <utility>

namespace ui {
namespace {
std::shared_ptr<Tenant>& tenantInScope() {
  static auto& tenant = *new std::shared_ptr<Tenant>(std::make_shared<Tenant>());  // windows may outlive statics
  return tenant;
}
}  // namespace

const std::shared_ptr<Tenant>& Tenant::current() { return tenantInScope(); }

void Tenant::leave() {
  gone_ = true;
  leftForLater.clear();
}

TenantScope::TenantScope(std::shared_ptr<Tenant> tenant) : previous_(std::exchange(tenantInScope(), tenant)) {
  ++tenant->depth_;
  if (tenant->enter_ && !tenant->gone_) surroundings_ = tenant->enter_();
}

TenantScope::~TenantScope() {
  // The surroundings end while their tenant is still current.
  surroundings_ = nullptr;
  --tenantInScope()->depth_;
  tenantInScope() = std::move(previous_);
}

}  // namespace ui

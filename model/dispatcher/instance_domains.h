#pragma once
#include "model/runtime/base/domain.h"

// The program has one engine and one user interface; each plug-in instance has its own two. From either, the other.
namespace quarlo_model {

inline unsigned engineDomainOf(unsigned domain) {
  using namespace quarlo_base;
  if (Domain::isPluginUIDomain(domain)) return domain - kFirstPluginUiDomain + kFirstPluginRenderDomain;
  return Domain::isPluginRenderDomain(domain) ? domain : unsigned(kEngineDomain);
}

inline unsigned uiDomainOf(unsigned domain) {
  using namespace quarlo_base;
  if (Domain::isPluginRenderDomain(domain)) return domain - kFirstPluginRenderDomain + kFirstPluginUiDomain;
  return Domain::isPluginUIDomain(domain) ? domain : unsigned(kUiDomain);
}

}  // namespace quarlo_model

#pragma once
#include "oc_ctl/base/kc_binding_ctlr.h"

// A view that its controller needs at every tick or reading of a meter. It is looked up by name only once, at its
// first use, by when the interface file must be loaded. The controller's files keep it alive.
template <class T>
class Outlet {
 public:
  Outlet(KCBindingCtlr* owner, const char* name) : owner_(*owner), name_(name) {}

  T& operator*() {
    if (!view_) view_ = &owner_.out<T>(name_);
    return *view_;
  }
  T* operator->() { return &**this; }

 private:
  KCBindingCtlr& owner_;
  const char* const name_;
  T* view_ = nullptr;
};

#pragma once
#include <memory>
#include <utility>

namespace ui {

template <class T>
using Ref = std::shared_ptr<T>;

// The one way to make a view or controller: the constructor stores, init() works and may call virtual functions.
template <class T, class... Args>
Ref<T> make(Args&&... args) {
  auto made = std::make_shared<T>(std::forward<Args>(args)...);
  made->init();
  return made;
}

}  // namespace ui

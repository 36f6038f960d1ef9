#pragma once
#include <vector>

#include "platform/ui/view.h"

// What a musician's eyes do: the views of a class inside another one, from the first to the last, hidden ones too.
template <class T>
void addAllIn(ui::View& view, std::vector<T*>& found) {
  if (auto* one = dynamic_cast<T*>(&view)) found.push_back(one);
  for (const auto& inside : view.subviews()) addAllIn(*inside, found);
}
template <class T>
std::vector<T*> allIn(ui::View& view) {
  std::vector<T*> found;
  addAllIn(view, found);
  return found;
}

// The first one that fits; null: there is none.
template <class T, class Fits>
T* firstIn(ui::View& view, const Fits& fits) {
  for (T* one : allIn<T>(view))
    if (fits(*one)) return one;
  return nullptr;
}
template <class T>
T* findIn(ui::View& view, int tag) {
  return firstIn<T>(view, [tag](const T& control) { return control.tag() == tag; });
}

#pragma once
#include <algorithm>
#include <vector>

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

// Moves an element to before the one that stands at `to`, counted before the move: moved on, it ends up at `to` - 1.
// All lists of a document and their copies in the windows agree on this. False: there are no such places.
inline bool moveWithin(ArrayList& list, int from, int to) {
  const int size = int(list.size());
  if (from < 0 || from >= size || to < 0 || to > size) return false;
  if (to != from) list.move(size_t(from), size_t(to < from ? to : to - 1));
  return true;
}

template <class T>
bool moveWithin(std::vector<T>& list, int from, int to) {
  const int size = int(list.size());
  if (from < 0 || from >= size || to < 0 || to > size) return false;
  const auto moved = list.begin() + from, gap = list.begin() + to;
  to <= from ? std::rotate(gap, moved, moved + 1) : std::rotate(moved, moved + 1, gap);
  return true;
}

// What a file held is not always what the list is for, nor for one object alone.
template <class T, class Takes>
void keepOnly(Ref<ArrayList>& list, Takes takes) {
  const Ref<ArrayList> read = list;
  list = ArrayList::newArray(currentMemory);
  for (size_t i = 0; read && i < read->size(); ++i)
    if (T* item = read->get<T>(i); item && takes(*item)) list->add(item);
}
template <class T>
void keepOnly(Ref<ArrayList>& list) {
  keepOnly<T>(list, [](T&) { return true; });
}

}  // namespace quarlo_model

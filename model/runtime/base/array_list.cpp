/*
 * Implements a growable list of counted references in which a slot may be null. Removal either
 * closes the gap or leaves an empty slot so that other indices stay valid. Some searches compare
 * with equals() and others by identity.
 */
#include "model/runtime/base/array_list.h"

#include <algorithm>

namespace quarlo_base {

void ArrayList::fields(Fields& f) {
  f.emptySegment();
  f.segment();
  const uint32_t size = f.count(items_.size(), 4);
  f.requiredSoFar();
  // When reading, the slots must exist before the loop, which fills them in place.
  if (f.reading()) items_.resize(size);
  for (Ref<Object>& item : items_) f.ref(item);
}

// Both lists share the same elements; only the list of references is separate.
ArrayList* ArrayList::shallowCopy() const {
  ArrayList* copy = newArray(mm(), size());
  copy->items_ = items_;
  return copy;
}

void ArrayList::print() const {
  quarlo_base::print("[ArrayList (%p: size: %zu\n", static_cast<const void*>(this), size());
  for (const Ref<Object>& item : items_) {
    item ? item->print() : quarlo_base::print("null");
    quarlo_base::print("\n");
  }
  quarlo_base::print("]\n");
}

// With no empty slot this is size(), an index at which set() grows the list by one.
size_t ArrayList::firstEmptyIndex() const {
  return size_t(std::find(items_.begin(), items_.end(), nullptr) - items_.begin());
}

void ArrayList::addRange(const ArrayList* other, size_t from, size_t to) {
  items_.reserve(items_.size() + other->size());  // the other may be this list
  for (size_t i = from; i < std::min(to, other->size()); ++i) items_.push_back(other->items_[i]);
}

void ArrayList::insert(Object* object, size_t index) {
  // An index past the end appends: 7 in a list of 3 inserts at 3.
  items_.insert(items_.begin() + ptrdiff_t(std::min(index, items_.size())), object);
}

void ArrayList::set(size_t index, Object* object) {
  if (index >= kMaxSize) {
    panic("ArrayList, invalid index: %zu\n", index);
    return;
  }
  // Setting index 5 in a list of 2 makes it 6 long, with slots 2 to 4 null.
  if (index >= items_.size()) items_.resize(index + 1);
  items_[index] = object;
}

bool ArrayList::containsEquivalent(const Object* object) const {
  return std::any_of(items_.begin(), items_.end(),
                     [&](const Ref<Object>& item) { return item && item->equals(object); });
}

// Compares pointers, unlike containsEquivalent(), so null finds the first empty slot.
int ArrayList::indexOf(const Object* object) const {
  const auto found = std::find(items_.begin(), items_.end(), object);
  return found == items_.end() ? -1 : int(found - items_.begin());
}

// Removes the first equal element only; later equals stay.
void ArrayList::remove(const Object* object, bool compact) {
  const auto found =
      std::find_if(items_.begin(), items_.end(), [&](const Ref<Object>& item) { return item && item->equals(object); });
  if (found != items_.end()) removeItemAt(size_t(found - items_.begin()), compact);
}

// Elements are let go after the list is whole again: what their end sets off may look at it.
void ArrayList::removeItemAt(size_t index, bool compact) {
  if (index >= items_.size()) return;
  const Ref<Object> item = std::move(items_[index]);
  if (compact) items_.erase(items_.begin() + ptrdiff_t(index));
}

void ArrayList::removeAllItems() {
  auto items = std::exchange(items_, {});
  items.clear();
  // Elements that end may add to this list. If one did, the new content stays and the old storage
  // is given up.
  if (items_.empty()) items_.swap(items);  // keeps the capacity
}

void ArrayList::move(size_t from, size_t to) {
  if (from >= items_.size() || to >= items_.size()) return;
  const auto at = [&](size_t i) { return items_.begin() + ptrdiff_t(i); };
  // Elements in between shift by one. In A B C D, move(0, 2) gives B C A D, and move(3, 1) gives A
  // D B C.
  from < to ? std::rotate(at(from), at(from + 1), at(to + 1)) : std::rotate(at(to), at(from), at(from + 1));
}

void ArrayList::sort() {
  // Calls compareTo() on each element, so the list must have no null slots.
  const auto less = [](const Ref<Object>& a, const Ref<Object>& b) { return a->compareTo(b) < 0; };
  // A sorted list keeps the order of its equal elements; the heap sort below does not promise
  // that.
  if (std::is_sorted(items_.begin(), items_.end(), less)) return;
  std::make_heap(items_.begin(), items_.end(), less);  // a heap needs no memory and stands any compareTo()
  std::sort_heap(items_.begin(), items_.end(), less);
}

}  // namespace quarlo_base

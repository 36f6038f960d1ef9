#pragma once
#include <vector>

#include "model/runtime/base/class.h"

namespace quarlo_base {

// A growable list of objects, which it holds. Slots may be empty.
class ArrayList : public Class<ArrayList, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("arrl"), "ArrayList", "ArrayList"};
  static constexpr unsigned kMaxSize = 1u << 24;

  static ArrayList* newArray(MemoryManager* mm, size_t capacity = 8) { return newArray(mm, kAutoreleased, capacity); }
  static ArrayList* newArray(MemoryManager* mm, RetainType retain, size_t capacity) {
    ArrayList* list = make(mm, retain);
    list->items_.reserve(capacity);
    return list;
  }
  void fields(Fields&) override;
  Object* clone() override { return copy(); }
  ArrayList* shallowCopy() const;  // the same elements
  ArrayList* deepCopy() { return copy(); }
  void print() const override;

  size_t size() const { return items_.size(); }
  bool isEmpty() const { return items_.empty(); }
  Object* get(size_t index) const { return index < items_.size() ? items_[index].get() : nullptr; }
  template <class T>
  T* get(size_t index) const {  // null also when the element is of another class
    return dynamic_cast<T*>(get(index));
  }
  Object* getLast() const { return items_.empty() ? nullptr : items_.back().get(); }
  size_t firstEmptyIndex() const;
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }
  // For a loop over a list that is known to hold one class: `for (Port* port : list.as<Port>())`.
  template <class T>
  auto as() const {
    struct Place {
      const Ref<Object>* item;
      T* operator*() const { return ::as<T>(item->get()); }
      void operator++() { ++item; }
      bool operator==(const Place&) const = default;
    };
    struct Range {
      Place first, last;
      Place begin() const { return first; }
      Place end() const { return last; }
    };
    return Range{{items_.data()}, {items_.data() + items_.size()}};
  }

  void add(Object* object) { items_.push_back(object); }
  void addAll(const ArrayList* other) { addRange(other, 0, other->size()); }
  void addRange(const ArrayList* other, size_t from, size_t to);  // up to, not including, to
  void insert(Object* object, size_t index);                      // at or past the end: appends
  void set(size_t index, Object* object);                         // slots skipped over stay empty

  bool contains(const Object* object) const { return indexOf(object) >= 0; }
  bool containsEquivalent(const Object*) const;
  int indexOf(const Object*) const;  // by identity; -1: not there

  // By equals(). Without compact the slot stays, empty.
  void remove(const Object* object, bool compact = true);
  void removeItemAt(size_t index, bool compact = true);
  void removeAllItems();
  void clear() { removeAllItems(); }
  void move(size_t from, size_t to);  // the element ends up at index `to`

  void sort();  // ascending by compareTo()

 private:
  std::vector<Ref<Object>, PoolAllocator<Ref<Object>>> items_;
};

}  // namespace quarlo_base

/*
 * Keeps objects in an ArrayList whose end is the top, so pushing and popping work at the end of
 * the list. A missing list counts as empty, and push() makes one when needed.
 */
#pragma once
#include "model/runtime/base/array_list.h"

namespace quarlo_base {

// Last in, first out. Holds its elements.
class Stack : public Class<Stack, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("stak"), "Stack", "Stack"};
  static Stack* newStack(MemoryManager* mm, int capacity) {
    Stack* stack = make(mm);
    stack->list_ = ArrayList::newArray(mm, size_t(capacity));
    return stack;
  }
  void fields(Fields& f) override {
    f.segment();
    f.ref(list_);
    f.requiredSoFar();
  }

  void push(Object* object) {
    // Null is never stored, so a null from pop() or peek() means an empty stack.
    if (!object) return;
    if (!list_) list_ = ArrayList::newArray(mm());
    list_->add(object);
  }
  Object* pop() {  // valid until the end of the pass; null when empty
    Object* top = peek();
    if (!top) return nullptr;
    // Comes before the removal: the pool's reference keeps the object alive when the list lets go.
    top->autorelease();
    list_->removeItemAt(size() - 1);
    return top;
  }
  Object* peek() const { return list_ ? list_->getLast() : nullptr; }
  size_t size() const { return list_ ? list_->size() : 0; }
  void clear() {
    if (list_) list_->clear();
  }

 private:
  Ref<ArrayList> list_;
};

}  // namespace quarlo_base

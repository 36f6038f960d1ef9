#pragma once
#include <memory>
#include <utility>

namespace quarlo_base {

// What waits for the dispatcher to delete it.
class Discard {
 public:
  virtual ~Discard() = default;
  static void later(Discard*);  // any thread; it neither waits nor frees
  static void deleteAll();      // the dispatcher, in each pass

 private:
  Discard* next_ = nullptr;
};

// A member that keeps memory of the system's heap, in an object that may die on the render thread: a library's
// processor, a long delay line. It is made off that thread, and whoever lets go of it leaves the deleting to the
// dispatcher.
template <class T>
class HeapHeld {
 public:
  template <class... Args>
  T& emplace(Args&&... args) {
    box_.reset(new Box(std::forward<Args>(args)...));
    return box_->value;
  }
  void reset() { box_.reset(); }

  T* get() const { return box_ ? &box_->value : nullptr; }
  T* operator->() const { return &box_->value; }
  T& operator*() const { return box_->value; }
  explicit operator bool() const { return bool(box_); }

 private:
  struct Box final : Discard {
    template <class... Args>
    explicit Box(Args&&... args) : value(std::forward<Args>(args)...) {}
    T value;
  };
  struct Later {
    void operator()(Box* box) const { Discard::later(box); }
  };
  std::unique_ptr<Box, Later> box_;
};

}  // namespace quarlo_base

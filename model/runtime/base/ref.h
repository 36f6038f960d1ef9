#pragma once
#include <utility>

namespace quarlo_base {

// Set while an object is being copied: its references then start empty, and clones fill them. So a copy never touches
// the counts of what it copies, which may live on another thread (see OfflineCommand).
[[gnu::tls_model("initial-exec")]] extern constinit thread_local bool copiedRefsStartEmpty;

// An owned member: holds one reference of an Object. What it lets go is released last, so that a release which comes
// back here finds the new value.
template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(T* object) : object_(object) {
    if (object_) object_->retain();
  }
  static Ref adopt(T* object) {  // takes over the caller's reference, that of a kRetained object
    Ref ref;
    ref.object_ = object;
    return ref;
  }
  Ref(const Ref& other) : Ref(copiedRefsStartEmpty ? nullptr : other.object_) {}
  Ref(Ref&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  ~Ref() {
    if (object_) object_->release();
  }

  Ref& operator=(const Ref& other) { return *this = other.object_; }
  Ref& operator=(Ref&& other) noexcept {
    if (T* old = std::exchange(object_, other.detach())) old->release();
    return *this;
  }
  Ref& operator=(T* object) {
    if (object) object->retain();
    if (T* old = std::exchange(object_, object)) old->release();
    return *this;
  }

  T* detach() { return std::exchange(object_, nullptr); }  // gives the reference away
  T* get() const { return object_; }
  operator T*() const { return object_; }
  T* operator->() const { return object_; }

 private:
  T* object_ = nullptr;
};

}  // namespace quarlo_base

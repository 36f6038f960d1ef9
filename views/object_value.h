#pragma once
#include <memory>
#include <string>
#include <variant>

// What a menu item or a view can carry for its controller, compared by its own rule.
class KVObject {
 public:
  virtual ~KVObject() = default;
  virtual bool isEqual(const KVObject& other) const { return this == &other; }
};

// Nothing, a text, or an object.
class ObjectValue {
 public:
  ObjectValue() = default;
  ObjectValue(std::string text) : value_(std::move(text)) {}
  ObjectValue(const char* text) : value_(std::string(text)) {}
  template <std::derived_from<KVObject> T>
  ObjectValue(std::shared_ptr<T> object) {
    if (object) value_ = std::shared_ptr<const KVObject>(std::move(object));
  }

  explicit operator bool() const { return value_.index() != 0; }
  const std::string* text() const { return std::get_if<std::string>(&value_); }
  template <class T>
  std::shared_ptr<const T> as() const {  // null for anything but a T
    const auto* object = std::get_if<std::shared_ptr<const KVObject>>(&value_);
    return object ? std::dynamic_pointer_cast<const T>(*object) : nullptr;
  }

  bool operator==(const ObjectValue& other) const {
    const auto* mine = std::get_if<std::shared_ptr<const KVObject>>(&value_);
    const auto* theirs = std::get_if<std::shared_ptr<const KVObject>>(&other.value_);
    return mine && theirs ? (*mine)->isEqual(**theirs) : value_ == other.value_;
  }

 private:
  std::variant<std::monostate, std::string, std::shared_ptr<const KVObject>> value_;
};

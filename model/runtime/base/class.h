#pragma once
#include <cassert>
#include <cstring>
#include <new>
#include <span>

#include "model/runtime/base/fields.h"
#include "model/runtime/base/object.h"

namespace quarlo_base {

// What a stream needs to make an object from a type code.
struct ObjectMeta {
  const ClassInfo* info;
  size_t objectSize;
  Object* (*create)(MemoryManager*);
};

// The records of all streamable classes: one table for the process, filled before the domains start, then only read.
// Where classes share a code, the last one added is found.
void addObjectMetas(std::span<const ObjectMeta>);
const ObjectMeta* getObjectMeta(uint32_t typeCode);

// What each concrete class gets. A whole streamable class looks like this:
//
//   class PresetCommand : public Class<PresetCommand, Command> {
//    public:
//     static constexpr ClassInfo kClass{typeCode("pstc"), "PresetCommand", "PresetCmd"};
//     void fields(Fields& f) override { Command::fields(f); f.segment(); f.u32(deleteNum); f.u32(selectNum); }
//     uint32_t deleteNum = 0, selectNum = 0;
//   };
//
// Every member has an initialiser, and classes write no constructors.
template <class Self, class Base>
class Class : public Base {
 public:
  static Self* make(MemoryManager* mm, RetainType retain = kAutoreleased) {
    static_assert(sizeof(Self) < 16 << 15);
    void* block = Base::newBlock(mm, sizeof(Self));
    std::memset(block, 0, sizeof(Self));
    Self* self = ::new (block) Self();
    assert(static_cast<void*>(static_cast<Object*>(self)) == block);  // Object comes first among the bases
    self->bind(mm, sizeof(Self), hasDeInit());
    if constexpr (hasInitSelf()) self->callInitSelf();
    if (mm && retain == kAutoreleased) self->getMemoryManager()->pool(self);
    return self;
  }

  // The object as this class, or null with a line in the log. For the exact class only; use dynamic_cast for families.
  static Self* cast(Object* object) {
    if (!object || &object->classInfo() == &Self::kClass) return static_cast<Self*>(object);
    quarlo_base::print("%s: illegal cast!\n", Self::kClass.name);
    return nullptr;
  }

  const ClassInfo& classInfo() const override { return Self::kClass; }

  static ObjectMeta newMeta() {
    return {&Self::kClass, sizeof(Self), [](MemoryManager* mm) -> Object* { return make(mm); }};
  }

 protected:
  // A copy of all members, with a clone in place of each object held. A class offers it with
  //   Object* clone() override { return copy(); }
  // and sets back what a copy doesn't take over.
  Self* copy() {
    MemoryManager* mm = this->getMemoryManager();
    void* block = Base::newBlock(mm, sizeof(Self));
    copiedRefsStartEmpty = true;
    Self* self = ::new (block) Self(static_cast<const Self&>(*this));
    copiedRefsStartEmpty = false;
    self->bind(mm, sizeof(Self), hasDeInit());
    CloneHeld clones;
    this->fields(clones);
    clones.fill(self);
    if (mm) mm->pool(self);
    return self;
  }

 private:
  // Most classes override neither, and are spared the calls.
  static constexpr bool hasInitSelf() {
    return !requires { requires std::is_same_v<decltype(&Self::initSelf), void (Object::*)()>; };
  }
  static constexpr bool hasDeInit() {
    return !requires { requires std::is_same_v<decltype(&Self::deInit), void (Object::*)()>; };
  }
};

// A copy of the same class, autoreleased as every clone is; null of null. The original is only read.
template <class T>
T* cloneOf(T* object) {
  return object ? as<T>(object->clone()) : nullptr;
}
template <class T>
T* cloneOf(const T* object) {
  return cloneOf(const_cast<T*>(object));
}
template <class T>
T* cloneOf(const Ref<T>& object) {
  return cloneOf(object.get());
}

}  // namespace quarlo_base

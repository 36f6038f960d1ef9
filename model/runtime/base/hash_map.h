#pragma once
#include <string_view>
#include <vector>

#include "model/runtime/base/class.h"

namespace quarlo_base {

class ArrayList;

// Objects by key, by the key's hash() and equals(). Holds both. Goes through its entries, and writes them, in the order
// in which they came.
class HashMap : public Class<HashMap, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("hmap"), "HashMap", "HashMap"};
  static HashMap* newHashMap(MemoryManager* mm, size_t size = 0) { return newHashMap(mm, kAutoreleased, size); }
  static HashMap* newHashMap(MemoryManager* mm, RetainType retain, size_t size) {
    HashMap* map = make(mm, retain);
    map->items_.reserve(size);
    return map;
  }
  void fields(Fields&) override;
  Object* clone() override;
  HashMap* shallowCopy() const;
  int compareTo(const Object*) const override;  // by the values under the compare key
  void print() const override;

  size_t size() const { return size_; }
  void put(Object* key, Object* value);  // neither may be null; replaces the value of an equal key
  Object* get(const Object* key) const;
  // Without a key object: keys that are an Integer, a String, an EntityRef.
  Object* get(int key) const;
  Object* get(std::string_view key) const;
  Object* get(quarlo_primitive::entityId key) const;
  template <class T, class Key>
  T* get(const Key& key) const {  // null also when the value is of another class
    return dynamic_cast<T*>(get(key));
  }
  void putMulti(Object* key, Object* value);  // adds to an ArrayList under the key
  void remove(const Object* key, bool warn = true);
  void clear();

  ArrayList* getKeys() const;
  template <class Visit>
  void forEach(Visit visit) const {  // visit(key, value); the map must not change meanwhile
    for (const Item& item : items_)
      if (item.key) visit(item.key.get(), item.value.get());
  }

  void setCompareKey(Object* key) { compareKey_ = key; }
  Object* getCompareKey() const { return compareKey_; }

 private:
  struct Item {  // without a key: removed
    uint32_t hash = 0;
    Ref<Object> key, value;
  };
  static constexpr uint32_t kFree = ~0u;

  template <class Match>
  const Item* find(uint32_t hash, Match) const;
  void index(uint32_t hash, uint32_t position);
  void rebuildIndex();

  std::vector<Item, PoolAllocator<Item>> items_;
  std::vector<uint32_t, PoolAllocator<uint32_t>> index_;  // positions in items_; a power of two, at most half full
  size_t size_ = 0;
  Ref<Object> compareKey_;
};

}  // namespace quarlo_base

#pragma once
#include <string_view>
#include <vector>

#include "model/runtime/base/class.h"

namespace quarlo_base {

class ArrayList;

// Objects by key, by the key's hash() and equals(). Holds both.
// The order of its entries, in getKeys(), forEach(), copies and files: chain by chain, where a key's chain is its hash
// modulo their number; within a chain as they came, a new one taking the first place that a removed one has left.
// The chains are only that order. Keys are found through an index that grows with the map.
class HashMap : public Class<HashMap, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("hmap"), "HashMap", "HashMap"};
  static HashMap* newHashMap(MemoryManager* mm, size_t numChains = 0) {
    return newHashMap(mm, kAutoreleased, numChains);
  }
  static HashMap* newHashMap(MemoryManager* mm, RetainType retain, size_t numChains) {
    HashMap* map = make(mm, retain);
    if (numChains) map->numChains_ = uint32_t(numChains);
    return map;
  }
  void fields(Fields&) override;
  Object* clone() override;
  HashMap* shallowCopy() const;
  HashMap* deepCopy() { return as<HashMap>(clone()); }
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
  Object* getMulti(const Object* key) const { return get(key); }
  void remove(const Object* key, bool warn = true);
  void clear();

  ArrayList* getKeys() const;
  template <class Visit>
  void forEach(Visit visit) const {  // visit(key, value); the map must not change meanwhile
    inOrder([&](uint32_t at) { visit(items_[at].key.get(), items_[at].value.get()); });
  }

  void setCompareKey(Object* key) { compareKey_ = key; }
  Object* getCompareKey() const { return compareKey_; }

 private:
  static constexpr uint32_t kNone = ~0u;
  struct Item {  // without a key: removed
    uint32_t hash = 0;
    uint32_t next = kNone;  // in its chain
    Ref<Object> key, value;
  };
  struct Chain {
    uint32_t first = kNone, last = kNone, numRemoved = 0;
  };

  template <class Visit>
  void inOrder(Visit visit) const {
    if (size_ == 0) return;
    for (const Chain& chain : chains_)
      for (uint32_t at = chain.first; at < items_.size(); at = items_[at].next)
        if (items_[at].key) visit(at);
  }
  template <class Match>
  const Item* find(uint32_t hash, Match) const;
  uint32_t placeInChain(uint32_t hash);
  void index(uint32_t hash, uint32_t position);
  void rebuildIndex();

  std::vector<Item, PoolAllocator<Item>> items_;
  std::vector<Chain, PoolAllocator<Chain>> chains_;       // made with the first entry
  std::vector<uint32_t, PoolAllocator<uint32_t>> index_;  // positions in items_; a power of two, at most half full
  uint32_t numChains_ = 7;
  uint32_t numIndexed_ = 0;  // removed entries too
  size_t size_ = 0;
  Ref<Object> compareKey_;
};

}  // namespace quarlo_base

/*
 * Keeps entries in one list, threaded into chains for their order, with a separate index for
 * lookup. put(), remove() and the get() variants go through find(), which walks the index from a
 * hash's place to the first empty one. A removed entry stays in its chain without a key until a
 * new entry of that chain takes it over. Links are positions, not pointers, since items_ moves as
 * it grows.
 */
#include "model/runtime/base/hash_map.h"

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/entity.h"
#include "model/runtime/base/string.h"
#include "model/runtime/base/values.h"

namespace quarlo_base {

namespace {
// Spreads neighbouring hashes over the index: with mask 15, hash 1 goes to place 3 and hash 2 to
// place 6. The mask works only because the index size is a power of two.
size_t placeOf(uint32_t hash, size_t mask) { return (hash * 0x9E3779B1u >> 7) & mask; }
}  // namespace

void HashMap::fields(Fields& f) {
  f.emptySegment();
  f.segment();
  uint32_t entries = f.count(size_, 8);
  f.requiredSoFar();
  if (f.reading()) {
    clear();
    // The order after reading follows this new number of chains, so it can differ from the order
    // in the file.
    if (entries) numChains_ = entries;  // files don't keep their number
    for (; entries > 0; --entries) {
      Ref<Object> key, value;
      f.ref(key);
      f.ref(value);
      if (key && value) {
        put(key, value);
      } else {
        panic("HashMap.initFromStream, null read: key: %p value: %p\n", static_cast<void*>(key.get()),
              static_cast<void*>(value.get()));
      }
    }
    return;
  }
  inOrder([&](uint32_t at) {
    f.ref(items_[at].key);
    f.ref(items_[at].value);
  });
  f.own(compareKey_);
}

Object* HashMap::clone() {
  // The same number of chains, filled in the order of the walk, gives the copy the same order.
  HashMap* copy = newHashMap(mm(), numChains_);
  forEach([&](Object* key, Object* value) {
    Object *newKey = key->clone(), *newValue = value->clone();
    if (newKey && newValue) copy->put(newKey, newValue);
  });
  if (compareKey_) copy->compareKey_ = compareKey_->clone();
  return copy;
}

HashMap* HashMap::shallowCopy() const {
  HashMap* copy = newHashMap(mm(), numChains_);
  forEach([&](Object* key, Object* value) { copy->put(key, value); });
  return copy;
}

int HashMap::compareTo(const Object* other) const {
  const auto* map = dynamic_cast<const HashMap*>(other);
  // 0 also means that the two can't be compared: no compare key here, another class, or no value
  // under the key on either side.
  if (!compareKey_ || !map) return 0;
  Object *ours = get(compareKey_), *theirs = map->get(compareKey_);
  return ours && theirs ? ours->compareTo(theirs) : 0;
}

void HashMap::print() const {
  quarlo_base::print("[HashMap: %p\n", static_cast<const void*>(this));
  forEach([](Object* key, Object* value) {
    quarlo_base::print("key: ");
    key->print();
    quarlo_base::print(" value: ");
    value->print();
    quarlo_base::print("\n");
  });
  quarlo_base::print("]\n");
}

template <class Match>
const HashMap::Item* HashMap::find(uint32_t hash, Match match) const {
  if (index_.empty()) return nullptr;
  const size_t mask = index_.size() - 1;
  // Ends because at least half of the index is empty. Removed entries are stepped over, not taken
  // as the end, since a key filed after them may lie further on.
  for (size_t i = placeOf(hash, mask); index_[i] != kNone; i = (i + 1) & mask) {
    const Item& item = items_[index_[i]];
    if (item.hash == hash && item.key && match(item.key.get())) return &item;
  }
  return nullptr;
}

void HashMap::index(uint32_t hash, uint32_t position) {
  const size_t mask = index_.size() - 1;
  size_t i = placeOf(hash, mask);
  while (index_[i] != kNone) i = (i + 1) & mask;
  index_[i] = position;
  ++numIndexed_;
}

void HashMap::rebuildIndex() {
  // Makes room by the live entries only, and so sheds removed ones. With 8 entries in 16 places,
  // the ninth put() comes here and gets 64, the first power of two that reaches 4 * 9.
  size_t places = 16;
  while (places < 4 * (size_ + 1)) places *= 2;
  index_.assign(places, kNone);
  numIndexed_ = 0;
  for (uint32_t i = 0; i < items_.size(); ++i)
    if (items_[i].key) index(items_[i].hash, i);
}

uint32_t HashMap::placeInChain(uint32_t hash) {
  chains_.resize(numChains_);
  Chain& chain = chains_[hash % numChains_];
  // With 7 chains, hashes 3 and 10 share chain 3; once 3 is removed, 17 takes its place and comes
  // before 10. The count guarantees that the search finds a gap.
  if (chain.numRemoved > 0) {
    --chain.numRemoved;
    uint32_t at = chain.first;
    while (items_[at].key) at = items_[at].next;
    return at;
  }
  const auto at = uint32_t(items_.size());
  items_.emplace_back();
  (chain.last == kNone ? chain.first : items_[chain.last].next) = at;
  return chain.last = at;
}

void HashMap::put(Object* key, Object* value) {
  const uint32_t hash = key->hash();
  if (const Item* found = find(hash, [&](Object* stored) { return key->equals(stored); })) {
    // The stored key stays, and so does the entry's place in the order.
    const_cast<Item*>(found)->value = value;
    return;
  }
  if (2 * (numIndexed_ + 1) > index_.size()) rebuildIndex();
  const uint32_t at = placeInChain(hash);
  items_[at].hash = hash;
  items_[at].value = value;
  items_[at].key = key;
  index(hash, at);
  ++size_;
}

Object* HashMap::get(const Object* key) const {
  const Item* item = find(key->hash(), [&](Object* stored) { return key->equals(stored); });
  return item ? item->value.get() : nullptr;
}

Object* HashMap::get(int key) const {
  // Finds a key only if Integer::hash() is the number itself as uint32_t, so -1 is sought under
  // 4294967295.
  const Item* item = find(uint32_t(key), [&](Object* stored) {
    return &stored->classInfo() == &Integer::kClass && as<Integer>(stored)->getIntValue() == key;
  });
  return item ? item->value.get() : nullptr;
}

Object* HashMap::get(std::string_view key) const {
  const Item* item = find(String::hashOf(key), [&](Object* stored) {
    const auto* text = dynamic_cast<const String*>(stored);
    return text && text->view() == key;
  });
  return item ? item->value.get() : nullptr;
}

Object* HashMap::get(quarlo_primitive::entityId key) const {
  const Item* item = find(EntityRef::hashOf(key), [&](Object* stored) {
    return &stored->classInfo() == &EntityRef::kClass && as<EntityRef>(stored)->getEntityId() == key;
  });
  return item ? item->value.get() : nullptr;
}

void HashMap::putMulti(Object* key, Object* value) {
  ArrayList* list = dynamic_cast<ArrayList*>(get(key));
  // A value that is no ArrayList is replaced by the new list.
  if (!list) put(key, list = ArrayList::newArray(mm(), 16));
  list->add(value);
}

void HashMap::remove(const Object* key, bool warn) {
  const Item* found = find(key->hash(), [&](Object* stored) { return key->equals(stored); });
  if (!found) {
    if (warn) this->warn("HashMap, can't find item for remove!\n");
    return;
  }
  // Hash and next stay behind in the entry, so its chain still leads on to the entries after it.
  const Item gone = std::move(const_cast<Item&>(*found));  // let go last: its end may look at the map
  ++chains_[gone.hash % numChains_].numRemoved;
  --size_;
}

void HashMap::clear() {
  // The old entries live until the end of the method, so whatever their release sets off finds an
  // empty map. The number of chains and the compare key stay.
  const auto gone = std::exchange(items_, {});
  chains_.clear();
  index_.clear();
  size_ = numIndexed_ = 0;
}

// The list is separate from the map, so the map may change while a caller goes through the keys,
// unlike in forEach().
ArrayList* HashMap::getKeys() const {
  ArrayList* keys = ArrayList::newArray(mm(), size_);
  forEach([&](Object* key, Object*) { keys->add(key); });
  return keys;
}

}  // namespace quarlo_base

/*
 * Checks the value classes and the containers that hold them: texts, numbers, lists, maps, stacks
 * and pairs. Several tests pin exact results, such as hashes, key order and the first random
 * number, so a change there shows at once. Others read reference counts to see who holds an
 * object; they call pass() first where the pool's own reference would blur the count.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "model/runtime/base/array_list.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/base/random_number.h"
#include "model/runtime/base/stack.h"
#include "model/runtime/base/string.h"
#include "model/runtime/base/values.h"
#include "model/runtime/primitive/boxes.h"
#include "model/runtime/primitive/param_value_groups.h"
#include "support/domain_fixture.h"

namespace quarlo_base {
namespace {

class Values : public DomainFixture {
 protected:
  String* text(std::string_view t) { return String::newFromCString(mm(), t); }
  Integer* number(int n) { return Integer::newInteger(mm(), n); }
  std::vector<std::string> textsOf(const ArrayList* list) {
    std::vector<std::string> texts;
    for (const auto& item : *list) texts.push_back(String::cast(item)->str());
    return texts;
  }
  std::vector<int> numbersOf(const ArrayList* list) {
    std::vector<int> numbers;
    // Empty slots show up as -1, so lists compared this way shouldn't contain that number.
    for (const auto& item : *list) numbers.push_back(item ? Integer::cast(item)->getIntValue() : -1);
    return numbers;
  }
};

using Texts = std::vector<std::string>;
using Numbers = std::vector<int>;

TEST_F(Values, TextsAreSearchedSplitAndReplaced) {
  // Empty pieces are dropped, yet an empty text still gives one empty piece.
  EXPECT_EQ(textsOf(text("a,,b,")->tokenize(",")), (Texts{"a", "b"}));
  EXPECT_EQ(textsOf(text(",a")->tokenize(",")), Texts{"a"});
  EXPECT_EQ(textsOf(text("")->tokenize(",")), Texts{""});
  // Matches are counted from the front without overlap. In aaa the one at 0 uses up two letters
  // and leaves no room for another; in aaaa a second follows at 2.
  EXPECT_EQ(text("aaa")->lastIndexOf("aa"), 0);
  EXPECT_EQ(text("aaaa")->lastIndexOf("aa"), 2);
  EXPECT_EQ(text("abcde")->indexOf("", 3), 3);
  // A start beyond the end finds nothing, not even the empty text.
  EXPECT_EQ(text("ab")->indexOf("", 3), -1);
  EXPECT_EQ(text("abcb")->replace("b", "xy")->str(), "axycxy");
  EXPECT_EQ(text("abc")->replace("", "x")->str(), "abc");
  EXPECT_EQ(text("abc")->substring(1, 9)->str(), "bc");
}

TEST_F(Values, HashesAndCodesNeverChange) {
  EXPECT_EQ(text("")->hash(), 0u);
  EXPECT_EQ(text("a")->hash(), 97u);
  // The high bits are set because the byte counts as signed: 0xe4 is -28.
  EXPECT_EQ(text("\xe4")->hash(), 0x0fffff14u);
  // Floats hash by their thousandths, so 1.0004 and 1.0 share the hash 1000. Equality has to tell
  // them apart.
  EXPECT_EQ(Float::newFloat(mm(), 1.0004f)->hash(), 1000u);
  EXPECT_EQ(int(Float::newFloat(mm(), -0.5f)->hash()), -500);
  EXPECT_EQ(String::OSTypeToStr(0x415C4201), "A\\x5cB\\x01");
  EXPECT_EQ(String::OSTypeToStr(typeCode("TEST")), "TEST");
  EXPECT_EQ(String::OSTypeToStr(0xE4414141), "\\xffAAA");
}

TEST_F(Values, NumbersBeginATextOrAreNone) {
  const struct {
    const char* text;
    const char* integer;
    const char* number;
  } cases[] = {{"12 beats", "12", "12"}, {" -3.5", "-3", "-3.5"}, {"+7", "7", "7"}, {"x1", "-", "-"}, {"", "-", "-"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    const Integer* integer = text(c.text)->toInteger();
    const Float* number = text(c.text)->toFloat();
    // A dash stands for null, which is returned when the text doesn't begin with a number.
    EXPECT_EQ(integer ? std::to_string(integer->getIntValue()) : "-", c.integer);
    EXPECT_EQ(number ? (std::ostringstream() << number->getFloatValue()).str() : "-", c.number);
  }
}

TEST_F(Values, AreEqualOnlyToTheirOwnKind) {
  EXPECT_TRUE(number(3)->equals(number(3)));
  EXPECT_FALSE(number(3)->equals(Long::newLong(mm(), 3)));
  StringBuffer* buffer = StringBuffer::newBuffer(mm(), 4);
  buffer->append("a");
  buffer->append(12);
  // A text and a buffer are equal when their characters are, unlike an Integer and a Long of the
  // same value.
  EXPECT_TRUE(text("a12")->equals(buffer));
  EXPECT_LT(number(3)->compareTo(number(5)), 0);
  const auto port = PortRefObject::newPortRefObject(mm(), {1, 0, 3, 12});
  EXPECT_EQ(port->hash(), 120310u);
  EXPECT_TRUE(port->equals(port->clone()));
  EXPECT_FALSE(ParamValueRef::newParamValueRef(mm(), 0.5f)->equals(ParamValueRef::newParamValueRef(mm(), 0.25f)));
}

TEST_F(Values, AHeldValueKeepsItsObject) {
  Ref<String> shared = text("kept");
  pass();
  {
    Ref<ParamValueRef> box = ParamValueRef::newParamValueRef(mm(), ParamValue(shared.get()));
    // One reference is the local one and the other is the box's; the pool's went with the pass
    // above.
    EXPECT_EQ(shared->refCount(), 2);
    box->setParamValue(1);
    EXPECT_EQ(shared->refCount(), 1);
  }
  pass();
}

TEST_F(Values, ListsMoveSortAndKeepEmptySlots) {
  ArrayList* list = ArrayList::newArray(mm());
  for (int n : {3, 1, 2}) list->add(number(n));
  list->sort();
  EXPECT_EQ(numbersOf(list), (Numbers{1, 2, 3}));
  list->move(0, 2);
  EXPECT_EQ(numbersOf(list), (Numbers{2, 3, 1}));
  list->insert(number(9), 1);
  // The 3 passed in is a new object, so the item is found by equality and not by address.
  list->remove(number(3));
  EXPECT_EQ(numbersOf(list), (Numbers{2, 9, 1}));
  // With false the slot stays and is only emptied; the items behind it don't move up.
  list->removeItemAt(0, false);
  EXPECT_EQ(list->firstEmptyIndex(), 0u);
  list->set(5, number(7));
  EXPECT_EQ(numbersOf(list), (Numbers{-1, 9, 1, -1, -1, 7}));
  // Adding a list to itself must stop at the six items it had at the start.
  list->addAll(list);
  EXPECT_EQ(list->size(), 12u);
}

class Odd : public Class<Odd, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("odd "), "Odd", "Odd"};
  // Claims that each object is less than any other, itself included. A sort that relies on a
  // consistent order could run past the ends of the list.
  int compareTo(const Object*) const override { return -1; }
};

TEST_F(Values, AListSurvivesACompareThatContradictsItself) {
  ArrayList* list = ArrayList::newArray(mm());
  for (int i = 0; i < 100; ++i) list->add(Odd::make(mm()));
  list->sort();
  EXPECT_EQ(list->size(), 100u);
}

TEST_F(Values, MapsFindClashingKeys) {
  HashMap* map = HashMap::newHashMap(mm());
  for (int n = 0; n < 1000; ++n) map->put(Float::newFloat(mm(), float(n) * 1e-4f), number(n));  // ten a hash
  EXPECT_EQ(map->size(), 1000u);
  // The key is found among those from about 0.0770 to 0.0779, which share a hash, so the search
  // must go on to compare the values.
  EXPECT_EQ(map->get<Integer>(Float::newFloat(mm(), 0.0777f))->getIntValue(), 777);
  map->put(Float::newFloat(mm(), 0.0777f), number(-1));
  EXPECT_EQ(map->size(), 1000u);
  for (int n = 0; n < 1000; ++n)
    if (n % 10) map->remove(Float::newFloat(mm(), float(n) * 1e-4f));
  EXPECT_EQ(map->size(), 100u);
  for (int n = 0; n < 1000; n += 10)
    EXPECT_EQ(map->get<Integer>(Float::newFloat(mm(), float(n) * 1e-4f))->getIntValue(), n);

  map = HashMap::newHashMap(mm());
  map->put(number(0), number(1));
  map->put(text(""), number(2));  // the same hash
  map->put(EntityRef::newEntityRef(mm(), {2, 0, 2, 5}), number(3));
  EXPECT_EQ(map->get<Integer>(0)->getIntValue(), 1);
  EXPECT_EQ(map->get<Integer>("")->getIntValue(), 2);
  EXPECT_EQ(map->get<Integer>(entityId{2, 0, 2, 5})->getIntValue(), 3);
  map->remove(number(0));
  // Removing one key must not take along the other with the same hash.
  EXPECT_FALSE(map->get(0));
  EXPECT_TRUE(map->get(""));
}

TEST_F(Values, AStackGivesBackTheLast) {
  Stack* stack = Stack::newStack(mm(), 4);
  stack->push(nullptr);
  EXPECT_FALSE(stack->pop());
  stack->push(number(1));
  stack->push(number(2));
  EXPECT_EQ(Integer::cast(stack->pop())->getIntValue(), 2);
  EXPECT_EQ(stack->size(), 1u);
}

TEST_F(Values, RandomNumbersRepeatForASeed) {
  RandomNumber* random = RandomNumber::newRandomNumber(mm());
  // From seed 0 the 48-bit generator's multiplication gives zero, so only the added 11 remains,
  // divided by 2^48. A new generator therefore starts as if seeded with 0.
  EXPECT_EQ(random->getRandomValue(), float(11 / 281474976710656.0));
  const float second = random->getRandomValue();
  random->setSeed(0);
  random->getRandomValue();
  EXPECT_EQ(random->getRandomValue(), second);
}

TEST_F(Values, MapsGiveTheirKeysChainByChain) {
  HashMap* map = HashMap::newHashMap(mm(), 7);
  const auto keysOf = [](HashMap* of) {
    std::vector<int> keys;
    for (const Ref<Object>& key : *of->getKeys()) keys.push_back(Integer::cast(key)->getIntValue());
    return keys;
  };
  for (const int key : {5, 8, 3, 15, 1}) map->put(number(key), number(key));
  // An Integer's hash is its value, so with seven chains 8, 15 and 1 all fall into chain 1 and
  // keep the order they were put in; 3 and 5 follow in their own chains.
  EXPECT_EQ(keysOf(map), (std::vector{8, 15, 1, 3, 5}));
  map->remove(number(8));
  for (const int key : {22, 8}) map->put(number(key), number(key));  // the first takes the place that is free
  // 22 also belongs to chain 1 and fills the gap left by 8, so when 8 returns it goes to the end
  // of that chain.
  const std::vector expected{22, 15, 1, 8, 3, 5};
  EXPECT_EQ(keysOf(map), expected);
  EXPECT_EQ(keysOf(map->deepCopy()), expected);
  EXPECT_EQ(keysOf(map->shallowCopy()), expected);

  for (int key = 100; key < 5000; ++key) {  // coming and going leaves nothing behind
    map->put(number(key), number(key));
    ASSERT_TRUE(map->get(key));
    map->remove(number(key));
  }
  EXPECT_EQ(keysOf(map), expected);
}

TEST_F(Values, LongsSort) {
  ArrayList* list = ArrayList::newArray(mm());
  // The lower 32 bits of both large numbers are zero, so a comparison cut to an int would put 7
  // last.
  for (const int64_t value : {1l << 40, -(1l << 33), 7l}) list->add(Long::newLong(mm(), value));
  list->sort();
  EXPECT_EQ(list->get<Long>(0)->getLongValue(), -(1l << 33));
  EXPECT_EQ(list->get<Long>(2)->getLongValue(), 1l << 40);
}

TEST_F(Values, AMovedReferenceIsEmpty) {
  Integer *first = number(1), *second = number(2);
  Ref<Integer> a = first, b = second;
  a = std::move(b);
  EXPECT_EQ(a.get(), second);
  EXPECT_FALSE(b);
  // Moving into a has released its old object.
  EXPECT_EQ(first->refCount(), 1);  // the pool's
}

TEST_F(Values, PairsHoldTheirObjects) {
  const Ref<quarlo_model::ParamValuePair> pair = quarlo_model::ParamValuePair::newPair(mm(), ParamValue(text("a")), 1);
  const Ref<quarlo_model::ParamValuePair> copy = quarlo_model::ParamValuePair::cast(pair->clone());
  pass();
  EXPECT_NE(copy->value1.object, pair->value1.object);
  // A count of one on each side means that the text was copied as well; a shared one would show
  // two.
  EXPECT_EQ(pair->value1.object->refCount(), 1);
  EXPECT_EQ(copy->value1.object->refCount(), 1);
}

}  // namespace
}  // namespace quarlo_base

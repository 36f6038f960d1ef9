/*
 * Checks that ParamValueArray grows when a value is set past its end, filling the gap with zeros,
 * and that removal takes one equal value at a time. Reading an empty array gives 0.
 */
#include "model/runtime/primitive/param_value_array.h"

#include "support/domain_fixture.h"

using namespace quarlo_model;

namespace {

class ParamValueArrays : public DomainFixture {};

TEST_F(ParamValueArrays, GrowToTheIndexThatIsSet) {
  ParamValueArray* array = ParamValueArray::newArray(mm(), 0);
  EXPECT_EQ(array->get(0), ParamValue(0));
  array->set(3, 1);
  EXPECT_EQ(array->size(), 4u);
  EXPECT_EQ(array->get(1), ParamValue(0));
  array->set(20, 5);
  EXPECT_EQ(array->size(), 21u);
  EXPECT_EQ(array->get(3), ParamValue(1));
  // An index at the limit is ignored and the size stays.
  array->set(ParamValueArray::kMaxSize, 5);
  EXPECT_EQ(array->size(), 21u);
}

TEST_F(ParamValueArrays, RemoveTheFirstEqualValue) {
  ParamValueArray* array = ParamValueArray::newArray(mm());
  for (int v : {1, 2, 1, 3}) array->add(v);
  array->remove(1);
  array->remove(1.f);  // another kind
  // Three values are left by now, so index 3 is past the end and nothing goes.
  array->removeItemAt(3);
  EXPECT_EQ(std::vector<ParamValue>(array->begin(), array->end()), (std::vector<ParamValue>{2, 1, 3}));
}

}  // namespace

/*
 * Sends small records through the binary and text streams and checks that they come back with the
 * right class and values. Pairs and triples go out and in again through the binary format, while a
 * stack info is read from handwritten text and then cloned. Objects are read in the order in which
 * they were written.
 */
#include "model/media/files/stack_info.h"

#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/primitive/param_value_groups.h"
#include "support/domain_fixture.h"

using namespace quarlo_model;
using namespace quarlo_base;

namespace {

// The classes that occur in the streams are registered before each test.
class SmallRecords : public DomainFixture {
 protected:
  void SetUp() override {
    addObjectMetas(std::vector{String::newMeta(), ArrayList::newMeta(), StackInfo::newMeta(), ParamValuePair::newMeta(),
                               ParamValueTriple::newMeta()});
  }
};

TEST_F(SmallRecords, PairsAndTriplesKeepTheirKinds) {
  BinaryObjectOutputStream out;
  out.writeObject(ParamValuePair::newPair(mm(), 5, 0.5f));
  EXPECT_EQ(out.bytes().size(), kRecordHeaderSize + 32u);
  out.writeObject(ParamValueTriple::newPair(mm(), 1, 2, quarlo_primitive::PortRef{1, 0, 3, 4}));

  BinaryObjectInputStream in(mm(), out.bytes());
  in.setBuildNumber(207);
  ParamValuePair* pair = ParamValuePair::cast(in.readObject());
  ASSERT_TRUE(pair);
  EXPECT_EQ(pair->value1, ParamValue(5));
  EXPECT_EQ(pair->value2, ParamValue(0.5f));
  ParamValueTriple* triple = ParamValueTriple::cast(in.readObject());
  ASSERT_TRUE(triple);
  EXPECT_EQ(triple->value3, ParamValue(quarlo_primitive::PortRef{1, 0, 3, 4}));
  // A triple is no kind of pair, although its factory is called newPair too.
  EXPECT_FALSE(ParamValuePair::cast(triple));
}

TEST_F(SmallRecords, OldStackInfosGetATempo) {
  // The string carries the number 2, and the first field of the stack info refers to it by that
  // number, so the string is read first. No field holds 120; the reading supplies that tempo.
  auto in =
      TextFileObjectInputStream::newStreamWithBuffer(mm(), "\"str \",2,1,0,^,\"Lead\",\n\"stki\",1,1,0,^,2,0,0,0,\n");
  String::cast(in->readObject());
  StackInfo* info = StackInfo::cast(in->readObject());
  ASSERT_TRUE(info);
  EXPECT_TRUE(info->stackName->equals("Lead"));
  EXPECT_EQ(info->origBpm, 120);
  EXPECT_FALSE(info->url);

  // Both fields now share one string. The clone gets a string of its own for the stack name and no
  // author at all.
  info->authorName = info->stackName;
  auto* copy = cloneOf(info);
  EXPECT_TRUE(copy->stackName->equals("Lead"));
  EXPECT_NE(copy->stackName, info->stackName);
  EXPECT_FALSE(copy->authorName);
}

}  // namespace

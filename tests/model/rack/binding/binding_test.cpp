/*
 * Sends control values through bindings and checks which command reaches the entity they point to.
 * The receiver keeps the last command, so a test sends a value and then looks at the type, index
 * and reference numbers of what arrived. That a value sends nothing shows in the kept command
 * staying as it was.
 */
#include "model/rack/binding/binding.h"

#include <gtest/gtest.h>

#include "model/runtime/base/string.h"
#include "model/runtime/base/values.h"
#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

class Receiver : public Class<Receiver, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("trcv"), "Receiver", "Receiver"};
  void handleEvent(Event* event) override { last = as<Command>(event); }
  Ref<Command> last;
};

class BindingTest : public DomainFixture {
 protected:
  BindingTest() { receiver->init(0, kModuleEntity); }
  // This body runs before the destructor of the fixture, so the command and the entity are let go
  // while their domain still exists.
  ~BindingTest() override {
    receiver->last = nullptr;
    receiver->removeFromDomain();
    receiver = nullptr;
  }
  // Gives null both when nothing has arrived and when the last command is of another type.
  template <class T>
  T* last() {
    return dynamic_cast<T*>(receiver->last.get());
  }
  entityId model() { return receiver->getEntityId(); }
  const entityId owner{9, 0, 5, 3};
  Ref<Receiver> receiver = Receiver::make(mm());
};

TEST_F(BindingTest, ParametersTakeTheControlsItemOrTheirOwn) {
  auto* row = ParamBinding::newBinding(mm(), owner, 1, model(), 21);
  row->intValueChanged(5, 7, 70, 2);
  ASSERT_TRUE(last<ParamChangeCommand>());
  EXPECT_EQ(last<ParamChangeCommand>()->index, 5u);
  EXPECT_EQ(last<ParamChangeCommand>()->value, ParamValue(7));
  EXPECT_EQ(last<ParamChangeCommand>()->getRefNum(), 70);
  EXPECT_EQ(last<ParamChangeCommand>()->getUndoRefNum(), 2);
  // The last argument fixes the index at 3, so item 5 of the control no longer counts.
  ParamBinding::newBinding(mm(), owner, 1, model(), 21, 3)->floatValueChanged(5, 0.5f, 0);
  EXPECT_EQ(last<ParamChangeCommand>()->index, 3u);
}

TEST_F(BindingTest, ButtonsSendOnlyWhenPressed) {
  auto* button = EventBinding::newBinding(mm(), owner, 1, model(), 7001);
  button->intValueChanged(0, 0, 0);
  button->intValueChanged(0, 2, 0);
  EXPECT_FALSE(receiver->last);
  // 1.7 is cut to 1, which counts as pressed. Rounded to 2 it would send nothing, as the call
  // before shows.
  button->floatValueChanged(0, 1.7f, 0);
  ASSERT_TRUE(receiver->last);
  EXPECT_EQ(receiver->last->getEventType(), 7001u);

  auto* buttons = MultiEventBinding::newBinding(mm(), owner, 1, model());
  // The value picks an event type by its position. Position 0 holds type 0, which sends nothing,
  // and 2 and -1 lie outside the list of two.
  buttons->addEventType(0);
  buttons->addEventType(7002);
  for (int value : {0, 2, -1}) buttons->intValueChanged(0, value, 0);
  EXPECT_EQ(receiver->last->getEventType(), 7001u);
  buttons->intValueChanged(0, 1, 0);
  EXPECT_EQ(receiver->last->getEventType(), 7002u);
}

TEST_F(BindingTest, APortMenuAddsRemovesAndClears) {
  auto* menu = PortRefBinding::newBinding(mm(), owner, 1, model(), kCvPort, kInputPort, 83);
  const struct {
    unsigned selection;
    int16_t module;
    unsigned eventType;
    const char* description;
  } cases[] = {{PortRefBinding::kAdd, 12, kAddPortRef, "Add Port Ref"},
               {PortRefBinding::kRemove, 12, kRemovePortRef, "Remove Port Ref"},
               {PortRefBinding::kAdd, 0, kClearPortRef, "Clear Port Ref"},
               {PortRefBinding::kAdd, -999, kClearPortRef, "Clear Port Ref"}};
  // Only a module number above 0 in these cases is a target. With 0 or -999 the command clears the
  // port, even though the selection says kAdd.
  for (const auto& c : cases) {
    EXPECT_TRUE(
        menu->paramValueChanged(c.selection, {kCvPort, kOutputPort, 1, c.module}, 0, 42)->equals(c.description));
    EXPECT_EQ(receiver->last->getEventType(), c.eventType);
    EXPECT_EQ(receiver->last->getUndoRefNum(), 42);
  }
  EXPECT_FALSE(menu->paramValueChanged(0, {}, 0, 0));
}

}  // namespace
}  // namespace quarlo_model

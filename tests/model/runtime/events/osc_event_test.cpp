/*
 * Checks how an OSC address and its one number become a request to the system, with a subtype and
 * typed arguments. Addresses of other controls give kNoControl, while a known command with
 * missing, surplus or unreadable parts gives kNotUnderstood, and neither leaves any arguments
 * behind.
 */
#include "model/runtime/events/osc_event.h"

#include <gtest/gtest.h>

#include "model/runtime/base/values.h"
#include "support/domain_fixture.h"

namespace quarlo_event {
namespace {

class OscEvents : public DomainFixture {};

TEST_F(OscEvents, AskTheSystemByTheirAddress) {
  const struct {
    const char* address;
    float number;
    unsigned subType;
    std::vector<std::string> arguments;
  } cases[] = {
      {"/Quarlo/SetParam/Lead/12/3", 0.5f, OscEvent::kSetParameter, {"Lead", "12", "3", "0.5"}},
      {"/Quarlo/SetParam/Lead/12/3/0.25", 1, OscEvent::kSetParameter, {"Lead", "12", "3", "0.25"}},
      {"/Quarlo/SetParam/Lead/12/3", 0, OscEvent::kNoControl, {}},  // a release
      {"/Quarlo/SetParam/Lead/x/3", 1, OscEvent::kNotUnderstood, {}},
      {"/Quarlo/SetParam/Lead/12", 1, OscEvent::kNotUnderstood, {}},
      {"/Quarlo/SetParam/Lead/12/3/loud", 1, OscEvent::kNotUnderstood, {}},
      {"/Quarlo/SetParam/Lead/12/3/1/5", 1, OscEvent::kNotUnderstood, {}},
      {"/Quarlo/SetPreset/Lead/4", 1, OscEvent::kSelectPreset, {"Lead", "4"}},
      {"/Quarlo/SetPreset/Lead", 1, OscEvent::kNotUnderstood, {}},
      {"/1/fader3", 1, OscEvent::kNoControl, {}},
      {"", 1, OscEvent::kNoControl, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.address);
    // SetParam takes its value from the address if a fifth part is there, otherwise from the
    // number: 0.25 in the address wins over 1. A number of 0 is a button let go and must not set
    // the parameter a second time.
    const OscEvent* event = OscEvent::newOscEvent(mm(), c.address, c.number);
    EXPECT_EQ(event->getSubType(), c.subType);
    EXPECT_EQ(event->getArgFormat(), OscEvent::kOneNumber);
    // The loop below indexes the arguments by this count, so a mismatch has to end the test.
    ASSERT_EQ(event->getNumArguments(), c.arguments.size());
    for (unsigned i = 0; i < c.arguments.size(); ++i) {
      Object* expected = String::newFromCString(mm(), c.arguments[i]);
      // The first argument stays text and the later ones are integers, except the fourth, the
      // value, which is replaced by a float.
      if (i > 0) expected = String::cast(expected)->toInteger();
      if (i == 3) expected = String::newFromCString(mm(), c.arguments[i])->toFloat();
      EXPECT_TRUE(event->getArgument(i)->equals(expected));
    }
  }
}

}  // namespace
}  // namespace quarlo_event

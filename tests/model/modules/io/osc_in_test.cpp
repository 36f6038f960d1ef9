/*
 * Sends OSC events to the OscIn module and reads the control signals and MIDI it makes of them. A
 * test gives a module an address, lets an event arrive through the domain's notifications and runs
 * a pass, after which the outputs hold the result. Passes are 64 frames long.
 */
#include "model/modules/io/osc_in.h"

#include <cmath>

#include "model/runtime/base/notifications.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/primitive/param_value_array.h"
#include "support/sound_fixture.h"

namespace quarlo_module {
namespace {

using namespace quarlo_event;

class OscInputs : public SoundFixture {
 protected:
  OscInputs() : SoundFixture(48000, 64) {}
  static void SetUpTestSuite() { OscIn::createModuleMeta(); }
  String* text(const char* s) { return String::newFromCString(mm(), s); }
  // A module hears nothing of use to a test until it has an address, so this sets one right after
  // adding it.
  OscIn* listenTo(const char* address) {
    OscIn* module = add<OscIn>();
    module->setProperty(OscIn::kPropOscAddress, 0, text(address), nullptr);
    return module;
  }
  void arrive(OscEvent* event) { domain->getNotificationManager().notifyEventLocal(event, domain->getEntityId()); }
  // Packs the numbers into one list event for the address /1/aq, which the module under test
  // listens to.
  void arrive(std::vector<float> values) {
    ParamValueArray* list = ParamValueArray::newArray(mm());
    for (const float value : values) list->add(value);
    arrive(OscEvent::newOscEvent(mm(), text("/1/aq"), list));
  }
  // Runs a pass first, as the event has only been delivered until then. Index 7 is the pass's last
  // control frame, by which the new values must have arrived.
  std::vector<float> outputs(OscIn* module) {
    pass();
    std::vector<float> values;
    for (unsigned i = 0; i < OscIn::kOutputs; ++i)
      values.push_back(module->getMediaBuffer(context, kCvPort, kOutputPort, i)->cv()[7]);
    return values;
  }
};

TEST_F(OscInputs, NumbersBecomeControlSignals) {
  OscIn* module = listenTo("/1/aq");
  arrive(OscEvent::newOscEvent(mm(), text("/1/aq"), 0.2f, 0.8f));
  EXPECT_EQ(outputs(module), (std::vector<float>{0.2f, 0.8f, 0, 0, 0, 0, 0, 0}));
  // An event with fewer numbers sets the remaining outputs to zero, so the 0.8 from before does
  // not stay.
  arrive(OscEvent::newOscEvent(mm(), "/1/aq", 0.5f));
  EXPECT_EQ(outputs(module), (std::vector<float>{0.5f, 0, 0, 0, 0, 0, 0, 0}));
  EXPECT_EQ(module->getFloatParamById(OscIn::kInputValue, 0), 0.5f);

  // The ninth number has no output and is dropped.
  arrive({1, 2, 3, 4, 5, 6, 7, 8, 9});
  const std::vector<float> eight{1, 2, 3, 4, 5, 6, 7, 8};
  EXPECT_EQ(outputs(module), eight);
  // Numbers that are not finite must leave the signals as they were.
  arrive({NAN, INFINITY});
  EXPECT_EQ(outputs(module), eight);
  // The module has to compare the address itself, as the hash alone would let this one in.
  arrive(OscEvent::newOscEvent(mm(), "/1/ba", 0.5f));  // has the hash of the other
  EXPECT_EQ(outputs(module), eight);

  module->setIntParamById(OscIn::kBypass, 1);
  EXPECT_EQ(outputs(module), std::vector<float>(8));
}

TEST_F(OscInputs, EachModulePlaysTheMidiThatArrives) {
  OscIn* modules[] = {listenTo("/m"), listenTo("/m")};
  arrive(OscEvent::newOscEvent(mm(), text("/m"), MidiEvent::newNoteOnEvent(mm(), 0, 60, 1)));
  pass();
  for (OscIn* module : modules) {
    const MidiEvent* note = module->getMediaBuffer(context, kMidiPort, kOutputPort, 0)->midi()[0];
    ASSERT_TRUE(note);
    EXPECT_EQ(note->getNoteNum(), 60);
    // Both modules listen to the same address, and each must hold exactly one note. An event
    // carries the link to the next one, so two lists cannot share it without getting mixed up.
    EXPECT_FALSE(note->getNextEvent());
  }
}

}  // namespace
}  // namespace quarlo_module

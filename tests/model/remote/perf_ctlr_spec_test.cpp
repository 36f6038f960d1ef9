/*
 * Works the sequencers of two stacks from a surface with buttons, knobs and lights, while a
 * keyboard on a second input plays notes into the mode that is on. The tests press keys, then read
 * the sequencer's parameters and the MIDI that went out to the lights or the synth. Much of it
 * turns on the focus: what a mode, a held note, a learned knob or a held button does when the
 * focus moves or a sequencer goes. One test leaves the program's own dispatch aside and drives one
 * that two plug-in managers share, going back and forth between the domains of engine and
 * dispatcher.
 */
#include "model/remote/perf_ctlr_spec.h"

#include "model/modules/clock/groove_clock.h"
#include "model/modules/sequencers/param_ids.h"
#include "model/runtime/events/property.h"
#include "support/controller_fixture.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using Key = PerfCtlrSpec::Key;

// Two stacks with a sequencer each, a surface and a keyboard.
class PerformanceControllers : public ControllerFixture {
 protected:
  using Bytes = std::vector<uint8_t>;
  static constexpr uint8_t kKnob = 10, kGlobalKnob = 11;
  PerformanceControllers() {
    addStack("Two");
    for (size_t i : {1, 2}) {
      // The sequencer has to become module 1 of its stack, since value() and removeSequencer()
      // look for it there.
      send(createCommand("Qz05_MonoNote", kAfterInput, i));
      run(16);
    }
    plugIn();
    save([&](MemoryManager* mm) { return surface(mm, "Box"); });
  }
  // Takes the memory manager of the domain that will own the set-up: the plug-in test builds it
  // with the engine's for the managers and with the dispatcher's for the dispatch.
  ControllerSpec* surface(MemoryManager* mm, const char* name) {
    ControllerSpec* spec = newSetup(mm, 20, name);
    spec->setMidiInputName(1, String::newFromCString(mm, "Keys"));
    for (const int key : {1, 2, 3, 4, 5, 48, 49, 50, 51, 52, 71, 72}) {  // the note has the key's number
      learn(spec, key, kNoteOn, key);
      auto* meta = as<MidiEventMeta>(spec->getEventMeta(key));
      // From key 10 on, a light therefore has another note than its button: key 72 lights 0x72,
      // which is 114, while key 4 lights 4. The leading zero keeps the byte two digits wide.
      const std::string bytes = "90 " + std::string(key < 10 ? "0" : "") + std::to_string(key);  // read as hexadecimal
      meta->onString = String::newFromCString(mm, (bytes + " 7F").c_str());
      meta->offString = String::newFromCString(mm, (bytes + " 00").c_str());
    }
    learn(spec, Key::kStackKnob, kControlChange, kKnob);
    learn(spec, Key::kGlobalKnob, kControlChange, kGlobalKnob);
    return spec;
  }
  void press(int key) {
    play({0x90, uint8_t(key), 100});
    play({0x80, uint8_t(key), 0});
  }
  void turn(uint8_t knob, uint8_t position) { play({0xB0, knob, position}); }
  void playKeyboard(Bytes message) {
    midi->play(midi->sources()[0].address, message);
    run();
  }
  // Taking the messages empties the list, so a check sees what has been sent since the one before.
  // Where the tests call midi->sent() and drop the result, they clear away earlier messages.
  std::vector<Bytes> sentTo(uint32_t destination) {
    std::vector<Bytes> all;
    for (const platform::TimedMidi& message : midi->sent(destination)) all.push_back(message.bytes);
    return all;
  }
  int value(unsigned id, size_t stack = 1) { return session()->getGroup(stack)->getModule(1)->getIntParamById(id); }
  // Learning needs the knob itself, so it is turned after the command. The tests count on the
  // volume being at position 100 afterwards, which is 110 * 100 / 127 = 86.6.
  void learnVolume(size_t stack, uint8_t knob) {
    const entityId id = mix(stack)->getEntityId();
    send([&](MemoryManager* mm) {
      return PropertyCommand::newLearnCmd(mm, kMidiLearnForParam, ui(), id, quarlo_module::GroupOut::kVolume);
    });
    turn(knob, 100);
    turn(knob, 100);
  }
  void removeSequencer(size_t stack) {
    send(deleteCommand(session()->getGroup(stack)->getModule(1)));
    run(16);
  }
  // kInputMode reads 0 with the mode off, 1 after kModeRealtimeRec, 3 after kModeTranspose and 4
  // after kModeThru.
  static constexpr unsigned kInputMode = 767, kSemitones = 711, kMute = 33;
};

TEST_F(PerformanceControllers, KeysWorkTheSequencerInFocus) {
  midi->sent(lights);
  press(Key::kModeTranspose);
  EXPECT_EQ(sentTo(lights), (std::vector<Bytes>{{0x90, 1, 0}, {0x90, 4, 0x7F}}));
  EXPECT_EQ(value(kInputMode), 3);
  // Transposition counts from note 60, so 72 gives 12. The last message is a release, as its
  // velocity is 0, and must not bring the value back to 0.
  for (const Bytes& message : {Bytes{0x90, 60, 100}, {0x90, 72, 100}, {0x90, 60, 0}}) playKeyboard(message);
  EXPECT_EQ(value(kSemitones), 12);
  // 20 - 60 would be -40, which stops at the lower end, -24.
  playKeyboard({0x90, 20, 100});
  EXPECT_EQ(value(kSemitones), -24);
  press(Key::kModeTranspose);  // again: off
  EXPECT_EQ(value(kInputMode), 0);
  EXPECT_EQ(sentTo(lights), (std::vector<Bytes>{{0x90, 4, 0}, {0x90, 1, 0x7F}}));

  for (const int muted : {1, 0}) {
    press(Key::kMute);
    EXPECT_EQ(value(kMute), muted);
  }
  EXPECT_EQ(sentTo(lights), (std::vector<Bytes>{{0x90, 0x72, 0x7F}, {0x90, 0x72, 0}}));

  press(Key::kModeTranspose);
  unplug();
  plugIn();
  EXPECT_TRUE(sentTo(lights).empty());
  // Leaving a stack ends its mode, so stack 1 reads 0 and the mute that follows lands on stack 2.
  press(Key::kNextStack);
  EXPECT_EQ(value(kInputMode), 0);
  press(Key::kMute);
  EXPECT_EQ(value(kMute), 0);
  EXPECT_EQ(value(kMute, 2), 1);
  press(Key::kNextStack);  // goes round, past the clock
  press(Key::kMute);
  EXPECT_EQ(value(kMute), 1);
}

TEST_F(PerformanceControllers, WhatTheyChangeIsToBeSaved) {
  EXPECT_TRUE(edits({0x90, Key::kMute, 100}));
  press(Key::kModeTranspose);
  // Cleared after the mode key, so that the note from the keyboard is the one thing that can set
  // it again.
  session()->setChanged(false);
  playKeyboard({0x90, 72, 100});
  EXPECT_TRUE(session()->getChanged());
  press(Key::kModeStepRec);
  session()->setChanged(false);
  playKeyboard({0x90, 64, 100});
  EXPECT_TRUE(session()->getChanged());
}

TEST_F(PerformanceControllers, KnobsMoveTheStackInFocus) {
  learnVolume(1, kKnob);
  press(Key::kStack + 1);
  // The same knob is learned a second time with another stack in focus. This adds to what it does
  // for stack 1 and does not replace it.
  learnVolume(2, kKnob);
  turn(kKnob, 20);
  EXPECT_NEAR(volume(1), 110 * 100 / 127.0, 1e-3);
  EXPECT_NEAR(volume(2), 110 * 20 / 127.0, 1e-3);

  press(Key::kStack);
  turn(kKnob, 30);
  EXPECT_NEAR(volume(1), 110 * 30 / 127.0, 1e-3);
  EXPECT_NEAR(volume(2), 110 * 20 / 127.0, 1e-3);

  // Stack 1 has the focus here, yet the global knob moves stack 2: it keeps to what it has learned
  // wherever the focus is.
  learnVolume(2, kGlobalKnob);
  turn(kGlobalKnob, 64);
  EXPECT_NEAR(volume(2), 110 * 64 / 127.0, 1e-3);
}

TEST_F(PerformanceControllers, TheCopyOfAStackHasKnobsOfItsOwn) {
  learnVolume(1, kKnob);
  const entityId original = session()->getGroup(1)->getEntityId();
  send([&](MemoryManager* mm) {
    return ModelEditCommand::newDuplicateGroupCmd(mm, ui(), session()->getEntityId(), original, 0);
  });
  run(16);
  ASSERT_EQ(session()->getNumGroups(), 4u);
  // The copy is stack 3. If it still shared the original's assignment, this turn would move stack
  // 1 away from 100.
  press(Key::kStack + 2);
  turn(kKnob, 20);
  EXPECT_NEAR(volume(1), 110 * 100 / 127.0, 1e-3);
  EXPECT_NEAR(volume(3), 110 * 20 / 127.0, 1e-3);
  press(Key::kStack);
  turn(kKnob, 30);
  EXPECT_NEAR(volume(1), 110 * 30 / 127.0, 1e-3);
  EXPECT_NEAR(volume(3), 110 * 20 / 127.0, 1e-3);
}

TEST_F(PerformanceControllers, TheKeyOfTheStackInFocusEndsItsRecording) {
  press(Key::kModeRealtimeRec);
  ASSERT_EQ(value(kInputMode), 1);
  press(Key::kStack);
  EXPECT_EQ(value(kInputMode), 0);
}

TEST_F(PerformanceControllers, StepsOnOnlyWhenItsOwnModuleGoes) {
  addStack("Three");
  press(Key::kStack + 2);
  // If the focus stepped on now, it would have to land on stack 1, the one stack that still has a
  // sequencer, and the next press would mute it.
  removeSequencer(2);
  press(Key::kMute);
  EXPECT_EQ(value(kMute), 0);  // the focus is still on the stack without a sequencer
  press(Key::kStack);
  press(Key::kMute);
  EXPECT_EQ(value(kMute), 1);
}

TEST_F(PerformanceControllers, AModeEndsWithItsSequencer) {
  press(Key::kModeTranspose);
  removeSequencer(1);
  playKeyboard({0x90, 72, 100});
  EXPECT_EQ(value(kSemitones, 2), 0) << "the stack that has the focus now is left alone";
  press(Key::kModeTranspose);  // the surface knows: this is no second press
  playKeyboard({0x90, 72, 100});
  EXPECT_EQ(value(kSemitones, 2), 12);
}

TEST_F(PerformanceControllers, NotesThatAreHeldEndWithTheirMode) {
  const uint32_t synth = midi->destinations()[0].address;
  press(Key::kModeThru);
  midi->sent(synth);
  playKeyboard({0x90, 64, 100});
  EXPECT_EQ(sentTo(synth), (std::vector<Bytes>{{0x90, 64, 100}}));
  // The program ends the note itself, with a release velocity of 64. The keyboard's own release
  // comes later and must not send a second note-off.
  press(Key::kModeOff);
  EXPECT_EQ(sentTo(synth), (std::vector<Bytes>{{0x80, 64, 64}}));
  playKeyboard({0x80, 64, 0});
  EXPECT_TRUE(sentTo(synth).empty());
}

TEST_F(PerformanceControllers, PedalAndWheelGoBackWhenTheKeyboardIsUnplugged) {
  const uint32_t synth = midi->destinations()[0].address, keyboard = midi->sources()[0].address;
  press(Key::kModeThru);
  // A note, the sustain pedal and the pitch wheel. The wheel's low byte comes first: 0x60 * 128 =
  // 12288 is above the centre, 0x40 * 128 = 8192, to which it has to return.
  for (const Bytes& held : {Bytes{0x90, 64, 100}, {0xB0, 64, 127}, {0xE0, 0, 0x60}}) playKeyboard(held);
  midi->sent(synth);
  midi->remove(keyboard);
  run(4);
  EXPECT_EQ(sentTo(synth), (std::vector<Bytes>{{0x80, 64, 64}, {0xB0, 64, 0}, {0xE0, 0, 0x40}}));
}

// Plug-ins share the dispatch. Here they have the program's stacks, and live in its engine.
TEST_F(PerformanceControllers, NotesAndLightsFollowTheFocusFromPluginToPlugin) {
  const uint32_t synth = midi->destinations()[0].address, desk = midi->addDestination("Desk");
  const auto way = midi->openOutput(desk);
  Ref<RemoteDispatch> shared;
  Ref<MidiEndpoint> keys, buttons;
  std::vector<Ref<RemoteManager>> plugins;
  // Does the work in the dispatcher's domain, then lets render() and passes of the program take
  // turns, so that events reach the managers in the engine and their answers come back. The scope
  // is closed before run(). Without a dispatch, before it is made or after it is gone, there are
  // no such passes.
  const auto inDispatcher = [&](auto work) {
    {
      const quarlo_base::DomainScope scope(app->getDispatcher());
      work(app->getDispatcher().mm());
    }
    for (int pass = 0; shared && pass < 6; ++pass, run(1)) {
      const quarlo_base::DomainScope scope(app->getDispatcher());
      shared->render();
    }
  };
  inEngine([&] {
    for (const size_t stack : {1, 2}) {
      plugins.emplace_back(surface(app->getEngine().mm(), "Desk")->createRemoteManager(true));
      plugins.back()->addGroup(session()->getGroup(stack));
    }
  });
  inDispatcher([&](MemoryManager* mm) {
    HashMap *inputs = HashMap::newHashMap(mm), *outputs = HashMap::newHashMap(mm);
    inputs->put(String::newFromCString(mm, "Desk"), (buttons = MidiEndpoint::newEndpoint(mm)).get());
    inputs->put(String::newFromCString(mm, "Keys"), (keys = MidiEndpoint::newEndpoint(mm)).get());
    outputs->put(String::newFromCString(mm, "Desk"), MidiOutputEndpoint::newEndpoint(mm, way.get()));
    shared = surface(mm, "Desk")->createRemoteDispatch(true, inputs, outputs);
    for (const auto& plugin : plugins) shared->registerRemoteManager(plugin->getEntityId());
  });
  // Press and release go in separately, with the passes of inDispatcher() after each, so the
  // manager has dealt with the press before the release comes.
  const auto tapMode = [&] {
    for (const unsigned type : {kNoteOn, kNoteOff})
      inDispatcher([&](MemoryManager* mm) {
        shared->handleMidiEvent(buttons, MidiEvent::newMidiEvent(mm, type, 0, float(Key::kModeThru), 1));
      });
  };
  const auto focus = [&](size_t plugin) {
    inDispatcher([&](MemoryManager*) { shared->setCurrManagerByEid(plugins[plugin]->getEntityId()); });
  };
  const Bytes lit{0x90, 5, 0x7F}, dark{0x90, 5, 0};
  // Changing the focus can set other lights too, so what is sent to the desk is narrowed down to
  // key 5, the one for kModeThru.
  const auto lightsSent = [&] {
    std::vector<Bytes> sent = sentTo(desk);
    std::erase_if(sent, [](const Bytes& bytes) { return bytes[1] != 5; });
    return sent;
  };
  lightsSent();
  tapMode();
  EXPECT_EQ(lightsSent(), std::vector<Bytes>{lit});
  inDispatcher([&](MemoryManager* mm) { shared->handleMidiEvent(keys, MidiEvent::newNoteOnEvent(mm, 0, 64, 1)); });
  EXPECT_EQ(sentTo(synth), (std::vector<Bytes>{{0x90, 64, 127}}));
  // The note began in the first plug-in and has to end as that one loses the focus. The light goes
  // dark because the second plug-in has its mode off.
  focus(1);
  EXPECT_EQ(sentTo(synth), (std::vector<Bytes>{{0x80, 64, 64}}));
  EXPECT_EQ(lightsSent(), std::vector<Bytes>{dark});
  tapMode();
  EXPECT_EQ(value(kInputMode, 2), 4) << "with one press";
  EXPECT_EQ(lightsSent(), std::vector<Bytes>{lit});
  tapMode();
  EXPECT_EQ(lightsSent(), std::vector<Bytes>{dark});
  // A plug-in keeps its mode while another has the focus, whereas a change of stack within the
  // program ends it. The light has to be sent anew to show that.
  focus(0);
  EXPECT_EQ(lightsSent(), std::vector<Bytes>{lit}) << "it is still in its mode";
  focus(1);
  // The dispatch goes first, while its managers still exist, and the pointer is cleared so that
  // inDispatcher() stops rendering. The managers are then shut down and released in the engine's
  // domain, and the endpoints in the dispatcher's, where they were made.
  inDispatcher([&](MemoryManager*) { std::exchange(shared, nullptr)->shutdown(); });
  run();
  inEngine([&] {
    for (const auto& plugin : std::exchange(plugins, {})) plugin->shutdown();
  });
  inDispatcher([&](MemoryManager*) { keys = buttons = nullptr; });
}

TEST_F(PerformanceControllers, TheNextStackBeginsWithTheModeOffAndErasesNothing) {
  press(Key::kModeTranspose);
  midi->sent(lights);
  // The button stays down across the change of focus and comes up when stack 2 has it, so stack 1
  // must stop erasing without seeing the release.
  play({0x90, Key::kErase, 100});
  press(Key::kNextStack);
  play({0x80, Key::kErase, 0});
  EXPECT_EQ(value(kInputMode), 0);
  const std::vector<Bytes> sent = sentTo(lights);
  // Other lights may change as well, hence a search for these two instead of a comparison of the
  // whole list.
  EXPECT_TRUE(std::ranges::count(sent, Bytes{0x90, 4, 0}) && std::ranges::count(sent, Bytes{0x90, 1, 0x7F}));
  press(Key::kModeTranspose);
  EXPECT_EQ(value(kInputMode, 2), 3) << "with one press";

  StandardModule* sequencer = session()->getGroup(1)->getModule(1);
  constexpr unsigned kGateLength = quarlo_module::kNsGateLenID, kSteps = 16;
  const auto sumOfGates = [&] {
    float sum = 0;
    for (unsigned step = 0; step < kSteps; ++step) sum += sequencer->getFloatParamById(kGateLength, step);
    return sum;
  };
  {
    const quarlo_base::DomainScope scope(app->getEngine());
    // 16 gates of 0.5 add up to exactly 8, so the sum can be compared without a tolerance. An
    // erase left on in stack 1 would lower it once the clock runs.
    for (unsigned step = 0; step < kSteps; ++step) sequencer->setFloatParamById(kGateLength, step, 0.5f);
    session()->getMasterClock()->setIntParamById(quarlo_module::GrooveClock::kRunState, 1);
  }
  run(2000);
  EXPECT_EQ(sumOfGates(), kSteps * 0.5f);
}

}  // namespace
}  // namespace quarlo_model

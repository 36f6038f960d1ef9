#pragma once
#include <random>

#include "model/library/class_register.h"
#include "model/modules/clock/groove_clock.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/midi_event.h"
#include "support/stack_fixture.h"

// Hears what the modules before it play.
class Listener final : public quarlo_model::ModuleType<Listener> {
 public:
  static constexpr quarlo_model::ModuleDecl kClass{
      {quarlo_base::typeCode("lstn"), "Listener", "Listener"}, "Listener", "Test_Listener"};
  static constexpr auto kParams =
      quarlo_model::extend(StandardModule::kParams, {quarlo_model::portParam(191, "MIDI", 0)});
  static constexpr quarlo_model::PortDecl kPorts[] = {
      {"MIDI In", quarlo_model::kMidiPort, quarlo_model::kInputPort, 0, 191}};

  struct Heard {
    long frame;  // control frames since the test began
    unsigned type, channel;
    float data2, data3;
  };
  void render(quarlo_model::RenderContext* context) override {
    quarlo_model::MidiEvent** in =
        getMediaBuffer(context, quarlo_model::kMidiPort, quarlo_model::kInputPort, 0)->midi();
    for (unsigned i = 0; i < context->controlFrames; ++i)
      for (const quarlo_model::MidiEvent* e = in[i]; e; e = e->getNextEvent())
        heard.push_back({passStart + long(context->controlFrameOffset + i), e->getEventType(), e->getChannel(),
                         e->getData2(), e->getData3()});
  }
  std::vector<Heard> take(unsigned type) {
    std::vector<Heard> events;
    for (const Heard& event : std::exchange(heard, {}))
      if (event.type == type) events.push_back(event);
    return events;
  }
  std::vector<Heard> heard;
  long passStart = 0;
};

// A clock, modules that follow it, and the engine's part in between, driven by hand: 512 samples a pass at 44.1 kHz.
class SoundFixture : public StackFixture {
 protected:
  static void SetUpTestSuite() {
    quarlo_module::GrooveClock::createModuleMeta();
    Listener::createModuleMeta();
  }
  SoundFixture() {
    context->setRates(44100, 8, 512);
    wholePass();
    engine->reinitializeBuffers(context);
    session->reinitializeBuffers(context);
    domain->registerEventHandlerProc([this](quarlo_base::Event* event) {  // the engine tells all who listen
      auto* message = dynamic_cast<quarlo_event::ClockMessage*>(event);
      if (!message) return;
      clockEvents.push_back({message->getEventType(), message->getCvOffset(), message->getBeatTime()});
      message->setSourceEid(message->getTargetEid());
      domain->notify(message);
    });
    clock = quarlo_module::GrooveClock::newModule(mm());
    stack->masterClock = clock;
    put(clock);
    clockEvents.clear();
  }

  void pass(unsigned samples = 512) {
    context->audioFrames = samples;
    context->controlFrames = samples / context->controlRate;
    context->setTransportRunning(clock->isRunning());
    context->tempo = clock->getFloatParamById(245);
    context->beatsPerBar = unsigned(clock->getIntParamById(8));
    context->newBar = false;
    context->newBarOffset = context->newBeatOffset = -1;
    for (Listener* listener : listeners) listener->passStart = frames;
    render(splitNext);
    splitNext = 0;
    context->sampleTime += samples;
    context->passHostTime += uint64_t(samples * 1e9 / context->sampleRate);
    frames += context->controlFrames;
    domain->finishPass();
  }
  void passUntil(double beat) {
    while (clock->getCurrBeat() < beat) pass();
  }
  void command(quarlo_model::StandardModule* target, unsigned type, quarlo_base::Object* value = nullptr) {
    domain->sendCommand(
        quarlo_event::StandardCommand::newStandardCmd(mm(), {}, target->getEntityId(), type, nullptr, value));
  }
  void run(bool on) { clock->setIntParamById(150, on); }

  // A module as a file brings it back.
  template <class Type>
  quarlo_base::Ref<Type> fromFile(Type* module) {
    quarlo_model::registerClasses();
    quarlo_base::addObjectMetas(std::vector{Type::newMeta()});
    quarlo_base::BinaryObjectOutputStream out;
    out.writeObject(module);
    const std::vector<uint8_t> bytes(out.bytes().begin(), out.bytes().end());
    quarlo_base::BinaryObjectInputStream in(mm(), bytes);
    in.setBuildNumber(207);
    in.setDefaultScope(0);
    const quarlo_base::Ref<Type> copy = in.readAllFor<Type>();
    if (copy) copy->fileWasLoaded();
    return copy;
  }

  struct ClockEvent {
    unsigned type, frame;
    double beat;
  };
  std::vector<ClockEvent> clockEvents;
  std::vector<unsigned> takeClockEvents() {
    std::vector<unsigned> types;
    for (const ClockEvent& event : std::exchange(clockEvents, {})) types.push_back(event.type);
    return types;
  }
  quarlo_module::GrooveClock* clock;
  std::vector<Listener*> listeners;
  long frames = 0;
  unsigned splitNext = 0;
};

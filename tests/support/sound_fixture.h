#pragma once
#include <gtest/gtest.h>

#include <random>

#include "model/library/class_register.h"
#include "model/modules/clock/groove_clock.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/midi_event.h"
#include "support/realtime_guard.h"
#include "support/studio.h"

// Hears what the modules before it play.
class Listener final : public quarlo_model::ModuleType<Listener> {
 public:
  static constexpr quarlo_model::ModuleDecl kClass{
      {quarlo_base::typeCode("lstn"), "Listener", "Listener"}, "Listener", "Test_Listener"};
  enum Param : unsigned { kMidiIn = 191 };
  static constexpr auto kParams =
      quarlo_model::extend(StandardModule::kParams, {quarlo_model::portParam(kMidiIn, "MIDI", 0)});
  static constexpr quarlo_model::PortDecl kPorts[] = {
      {"MIDI In", quarlo_model::kMidiPort, quarlo_model::kInputPort, 0, kMidiIn}};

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

// What module tests stand on: the real engine with a project of two real stacks, the clock's and `stack`, which has its
// input and its output and takes the modules under test between them. The test's thread is the engine's, so it may
// touch the modules between passes; what it makes and doesn't hold is gone after a pass, put() or remove().
class SoundFixture : public testing::Test {
 protected:
  static void SetUpTestSuite() {}  // add() describes a type that isn't yet
  explicit SoundFixture(double rate = 44100, unsigned samples = 512) : blockSamples(samples) {
    using namespace quarlo_event;
    quarlo_model::registerClasses();
    describe<quarlo_module::GroupIn, quarlo_module::GroupOut, quarlo_module::GrooveClock, Listener>();
    studio.start(rate, 2, samples);
    session = studio.addSessionWithClock<quarlo_module::GrooveClock>();
    scope_.emplace(*domain);
    context = domain->getRenderContext();
    stack = session->getGroup(1);
    clock = as<quarlo_module::GrooveClock>(session->getMasterClock());
    clock->setResetOnStop(false);
    spy_ = ClockSpy::make(mm());
    spy_->init(0, quarlo_primitive::kPointerEntity);
    spy_->fixture = this;
    for (unsigned type :
         std::initializer_list<unsigned>{kClockStart, kClockStop, kClockNewBeat, kClockNewBar, kClockLocate, kMidiPanic,
                                         kClockReset, kTransportRecordStarted, kTransportRecordEnded, kRtaRecordEnded})
      domain->subscribeToEvent(spy_->getEntityId(), domain->getEntityId(), type);
  }
  ~SoundFixture() override {
    spy_->removeFromDomain();
    spy_ = nullptr;
    settle();
    scope_.reset();
    studio.shutDown();
    EXPECT_EQ(studio.engineMemory.numLiveBlocks(), 0u) << "objects that nobody let go";
    EXPECT_EQ(studio.engineMemory.memoryCheck(), 0u);
    EXPECT_EQ(quarlo_base::AtomicQueue::numSharedSends.exchange(0), 0u) << "events whose sender kept a part of them";
  }

  quarlo_base::MemoryManager* mm() { return &studio.engineMemory; }
  template <class... Types>
  static void describe() {
    ((quarlo_model::lookupModuleMetaByRef(Types::kClass.refString) || Types::createModuleMeta()), ...);
  }

  // Modules -----------------------------------------------------------------------------------------------------------
  // A new one before the stack's output, or at a place in it (0 is the input), connected as its type wants it.
  template <class Type>
  Type* add(size_t index = ~0u, bool autoConnect = true) {
    describe<Type>();
    Type* module = Type::newModule(mm());
    put(module, index, autoConnect);
    return module;
  }
  void put(quarlo_model::StandardModule* module, size_t index = ~0u, bool autoConnect = true) {
    while (stack->getNumPresets() < numPresets) stack->snapshotPreset();
    module->preProdSetup(context);
    auto* command = quarlo_event::ModelEditCommand::newAddEntityCmd(mm(), module, studio.window.getEntityId(),
                                                                    domain->getEntityId(), stack->getEntityId(), 0);
    command->setIndex(index < stack->getNumModules() ? int(index) : -1);
    command->setFlags(autoConnect ? 0 : uint32_t(quarlo_event::kMecNoAutoConnect));
    domain->sendCommand(command);
    settle();
    if (auto* listener = dynamic_cast<Listener*>(module)) listeners.push_back(listener);
  }
  void remove(quarlo_model::StandardModule* module) {
    std::erase(listeners, module);
    stack->deleteModule(module->getEntityId(), true);
    settle();
  }
  void remove(size_t index) { remove(module(index)); }
  quarlo_model::StandardModule* module(size_t index) { return stack->getModule(index); }
  // A cable between the ports that these parameters stand for, in all presets.
  static void cable(quarlo_model::StandardModule* from, unsigned out, quarlo_model::StandardModule* to, unsigned in) {
    wire(from, out, to->getPortByParamId(in));
  }
  static void wire(quarlo_model::StandardModule* from, unsigned out, quarlo_model::Port* to) {
    from->addPortRefParam(out, to->getPortRef());
    from->updateConnections(out);
  }
  static void wire(quarlo_model::StandardModule* from, unsigned out, quarlo_model::StandardModule* to,
                   quarlo_model::PortType type, unsigned input = 0) {
    wire(from, out, to->getPort(type, quarlo_model::kInputPort, input));
  }
  void command(quarlo_base::Entity* target, unsigned type, quarlo_base::Object* value = nullptr) {
    domain->sendCommand(
        quarlo_event::StandardCommand::newStandardCmd(mm(), {}, target->getEntityId(), type, nullptr, value));
  }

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

  // Time --------------------------------------------------------------------------------------------------------------
  void run(bool on) { clock->setIntParamById(quarlo_module::GrooveClock::kRunState, on); }
  // A block of the device, then a round of the dispatcher and the windows.
  void pass(unsigned samples = 0) {
    if (!samples) samples = blockSamples;
    for (Listener* listener : listeners) listener->passStart = frames;
    if (splitNext) stack->queueSetPreset(stack->getNextPresetNum(), std::exchange(splitNext, 0));
    for (auto* channel : {&input[0], &input[1], &output[0], &output[1]}) channel->resize(samples);
    const float* const in[] = {input[0].data(), input[1].data()};
    float* const out[] = {output[0].data(), output[1].data()};
    const double rate = nextRate_ ? std::exchange(nextRate_, 0) : context->sampleRate;
    {
      std::optional<RealtimeScope> realtime;
      if (faults) realtime.emplace(*faults);
      domain->render({in, out, samples, {context->sampleTime, hostNs, rate}});
    }
    hostNs += uint64_t(samples * 1e9 / rate);
    frames += context->controlFrames;
    studio.runOthers();
  }
  void passUntil(double beat) {
    for (int standing = 0; clock->getCurrBeat() < beat; pass())
      ASSERT_LT(standing += !clock->isRunning(), 1000) << "the clock stands";
  }
  void changeRate(double rate) {  // as a device does it: with a block
    nextRate_ = rate;
    pass();
  }
  // All events arrive and are answered, and no time passes.
  void settle() {
    for (int round = 0; round < 2 || (domain->getModelLock() && studio.hub.works); ++round) {
      domain->finishPass();
      studio.runOthers();
      domain->handleAllEvents();
    }
  }

  struct ClockEvent {
    unsigned type, frame;
    double beat;
  };
  std::vector<unsigned> takeClockEvents() {
    std::vector<unsigned> types;
    for (const ClockEvent& event : std::exchange(clockEvents, {})) types.push_back(event.type);
    return types;
  }

  Studio studio;  // the dispatcher's stand-in, a window, and the MIDI devices: the stack's output plays its synth
  std::unique_ptr<quarlo_model::AppEngine>& domain = studio.engine;
  quarlo_model::RenderContext* context;
  quarlo_model::Session* session;
  quarlo_model::Group* stack;
  quarlo_module::GrooveClock* clock;

  unsigned blockSamples;
  unsigned numPresets = 1;                 // the stack has as many from the next put() on
  unsigned splitNext = 0;                  // the stack renders its next pass in two parts, split at this control frame
  RealtimeFaults* faults = nullptr;        // counts what the passes may not do; a Listener that hears something counts
  std::vector<float> input[2], output[2];  // the device's: of the next block, and of the last
  uint64_t hostNs = 1'000'000'000;         // of the next block
  long frames = 0;                         // control frames since the test began
  std::vector<ClockEvent> clockEvents;     // as the engine has told them, while `faults` is null
  std::vector<Listener*> listeners;

 private:
  struct ClockSpy : quarlo_base::Class<ClockSpy, quarlo_base::Entity> {
    static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("cspy"), "ClockSpy", "ClockSpy"};
    void handleEvent(quarlo_base::Event* event) override {
      if (auto* message = dynamic_cast<quarlo_event::ClockMessage*>(event); message && !fixture->faults)
        fixture->clockEvents.push_back({message->getEventType(), message->getCvOffset(), message->getBeatTime()});
    }
    SoundFixture* fixture = nullptr;
  };
  std::optional<quarlo_base::DomainScope> scope_;
  quarlo_base::Ref<ClockSpy> spy_;
  double nextRate_ = 0;
};

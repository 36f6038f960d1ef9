#pragma once
#include <algorithm>
#include <functional>
#include <optional>

#include "model/engine/app_engine.h"
#include "model/library/class_register.h"
#include "model/modules/clock/beat_clock.h"
#include "model/rack/document/group.h"
#include "model/rack/document/master_clock.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/property.h"
#include "support/quiet_log.h"

namespace quarlo_module {

// Leads a project by the device's samples.
class TestClock final : public ModuleType<TestClock>, public MasterClock {
 public:
  static constexpr ModuleDecl kClass{{typeCode("gclk"), "TestClock", "TestClock"}, "Test Clock", "Test_Clock"};
  enum Param : unsigned { kRtaRecord = 701, kGrooveOut = 211 };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kTempo, "Tempo", 0, 5, 500, 120), intParam(kBeatsPerBar, "BeatsPerBar", 0, 1, 64, 4),
              intParam(kRtaRecord, "RtaRecord", 0, 0, 1, 0), portParam(kGrooveOut, "Groove Time", 0)});
  static constexpr PortDecl kPorts[] = {{"Groove Clock", kClockPort, kOutputPort, 0, kGrooveOut},
                                        {"Standard Clock", kClockPort, kOutputPort, 1, 0}};
  void render(RenderContext* context) override {
    const platform::BlockTime time{context->sampleTime, context->passHostTime, context->sampleRate};
    // The tempo is handed over with this block's time before the beat for the same time is asked
    // for.
    clock.setTempo(floatValue(kTempo), time);
    beat = clock.beatAt(time);
    for (unsigned port = 0; port < 2; ++port) {
      double* beats = getMediaBuffer(context, kClockPort, kOutputPort, port)->beats();
      // Both ports carry the same ramp. At 120 beats a minute and 1.5 ms a control frame it climbs
      // 1.5 * 120 / 60000 = 0.003 beats a step.
      for (unsigned i = 0; i < context->controlFrames; ++i)
        beats[i] = beat + i * context->msPerControlFrame * floatValue(kTempo) / 60000;
    }
  }
  void start(RenderContext* context) { clock.start({context->sampleTime, 0, context->sampleRate}); }
  bool isRunning() const override { return clock.isRunning(); }
  double getCurrBeat() const override { return beat; }
  void setResetOnStop(bool reset) override { resetOnStop = reset; }
  // Notes just the event; the tempo and beat that come with it are not applied to the clock.
  void setTempoAndBeat(float, double, RenderContext*, unsigned event) override { hostEvents.push_back(event); }

  music::BeatClock clock;
  double beat = 0;
  bool resetOnStop = false;
  std::vector<unsigned, quarlo_base::PoolAllocator<unsigned>> hostEvents;
};

// Sounds a constant. At one control frame of each pass it clicks and plays a note.
class TestTone final : public ModuleType<TestTone> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("ttne"), "TestTone", "TestTone"}, "Test Tone", "Test_Tone"};
  enum Param : unsigned { kLevel = 1, kFrame = 2, kMidiOut = 188, kAudioOut = 193 };
  static constexpr auto kParams = extend(
      StandardModule::kParams, {floatParam(kLevel, "Level", 0, 0, 1, 0.5f), intParam(kFrame, "Frame", 0, -1, 999, -1),
                                portParam(kMidiOut, "MIDI Dest Port", 0), portParam(kAudioOut, "Audio Dest Port", 0)});
  static constexpr PortDecl kPorts[] = {{"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};
  // Goes by the flag that sendSession() sets on the modules it adds.
  bool forceAutoconnect() override { return getNeedsAutoconnect(); }
  void autoConnect() override {
    autoConnectPort(kMidiOut, kMidiPort, 0, kInputPort);
    autoConnectPort(kAudioOut, kAudioPort, 0, kInputPort);
  }
  void render(RenderContext* context) override {
    MediaBufferAudio* out = getAudioBuffer(context, kOutputPort, 0);
    for (unsigned c = 0; c < 2; ++c) std::ranges::fill(out->frames(c), floatValue(kLevel));
    const int frame = intValue(kFrame);
    // The default of -1, or a frame beyond this pass, leaves the plain constant without click or
    // note.
    if (frame < 0 || unsigned(frame) >= context->controlFrames) return;
    // Turns a control frame into a sample: frame 3 at a controlRate of 8 is sample 24. The click
    // is on the first channel alone, and stands out as long as the level is below 1.
    out->channel(0)[unsigned(frame) * context->controlRate] = 1;
    addMidiOutputEvent(getMediaBuffer(context, kMidiPort, kOutputPort, 0)->midi(), unsigned(frame),
                       MidiEvent::newNoteOnEvent(mm(), 0, 60, 1));
  }
};

}  // namespace quarlo_module

// An engine with the domains around it, driven by hand on one thread.
class Studio {
 public:
  using Domain = quarlo_base::Domain;
  using DomainScope = quarlo_base::DomainScope;
  using entityId = quarlo_primitive::entityId;

  // In the dispatcher's place: does the offline work, and keeps what else it is told.
  struct Hub : Domain {
    using Domain::Domain;
    void handleEvent(quarlo_base::Event* event) override {
      auto* command = dynamic_cast<quarlo_event::OfflineCommand*>(event);
      // What isn't offline work is kept by its type alone. A message that carries a RenderContext
      // also renews context, which sendSession() prepares its modules with.
      if (!command) {
        if (auto* message = dynamic_cast<quarlo_event::StandardMessage*>(event))
          if (auto* news = dynamic_cast<quarlo_model::RenderContext*>(message->getValue())) context = news;
        return received.push_back(event->getEventType());
      }
      // With works off, commands pile up in waiting, held by reference, and a test can pass them
      // to finish() when it wants the answer to come.
      works ? finish(command) : waiting.push_back(command);
    }
    // Does the work at once on this thread, then sends the same command back as its own answer. It
    // must therefore be marked done and addressed to the engine's entity before it goes out.
    void finish(quarlo_event::OfflineCommand* command) {
      command->getEntity()->handleOfflineEvent(command, this);
      command->setDone(true);
      command->setTargetEid(command->getEngineEid());
      sendBackdoorEvent(command, quarlo_base::kEngineDomain);
    }
    bool works = true;
    quarlo_base::Ref<quarlo_model::RenderContext> context;  // a copy of the engine's, by which modules are prepared
    std::vector<quarlo_base::Ref<quarlo_event::OfflineCommand>> waiting;
    std::vector<unsigned> received;
  };
  struct Window : Domain {
    using Domain::Domain;
    void handleEvent(quarlo_base::Event* event) override {
      received.push_back(event->getEventType());
      // A property change appears in both lists, by its event type in received and by its
      // property's id in properties.
      if (auto* message = dynamic_cast<quarlo_event::PropertyChangedMessage*>(event))
        properties.push_back(message->propertyId);
    }
    std::vector<unsigned> received, properties;
  };

  // Describes the module types that addSession() and its callers build stacks from; call it before
  // a session is made of them.
  static void makeModuleTypes() {
    quarlo_model::registerClasses();
    quarlo_module::GroupIn::createModuleMeta();
    quarlo_module::GroupOut::createModuleMeta();
    quarlo_module::TestClock::createModuleMeta();
    quarlo_module::TestTone::createModuleMeta();
  }

  // Call it first. The device has that rate and so many outputs; a "Keys" plays and a "Synth" listens.
  void start(double rate = 48000, unsigned outputs = 2, unsigned frames = 64) {
    // The preferences, maps and specification below are made in the hub's memory, so its domain is
    // the current one meanwhile.
    const DomainScope scope(hub);
    const auto prefs = quarlo_model::UserPrefs::newPrefs(&hubMemory);
    keys = midi.addSource("Keys");
    synth = midi.addDestination("Synth");
    // An output that is already there is kept, so a test can put its own in synthOut before
    // start().
    if (!synthOut) synthOut = midi.openOutput(synth);
    engine = std::make_unique<quarlo_model::AppEngine>(engineMemory, *prefs, platform::Settings("/nowhere"));
    engine->setMidiEndpointMaps(endpoint("Keys", keys, 77), endpoint("Synth", synth, 78, synthOut.get()));
    engine->setupMidi(midi);
    engine->setupForRendering(spec(outputs), {1, 2, outputs, frames, rate});
    window.connectAsPrimaryToDomain(&hub, false, false);
    hub.connectAsPrimaryToDomain(engine.get(), true, true);
    window.connectAsPrimaryToDomain(engine.get(), false, false);
    // The device calls client if there is one, so client has to be set before start(). A client of
    // that kind must pass the blocks on if the engine is to render.
    device = std::make_unique<platform::ManualAudio>(client ? *client : *engine, 2, outputs, rate);
    hub.finishPass();
    blockFrames = frames;
    // hub.context is filled by an event that the hub handles in runOthers(), so passes have to run
    // before sendSession() can rely on it.
    run(2);
  }
  ~Studio() { shutDown(); }
  void shutDown() {
    // Makes a second call harmless: the destructor calls this again after a test has done so
    // itself.
    if (!engine) return;
    // The device goes first because it refers to the engine, or to a client in front of it.
    device = nullptr;
    {
      const DomainScope scope(hub);
      // Held commands and the context are let go in the hub's own scope, while the engine still
      // exists.
      hub.waiting.clear();
      hub.context = nullptr;
      // The links to the engine are undone before it is destroyed, as the hub and the window
      // outlive it.
      window.disconnectAsPrimaryFromDomain(engine.get());
      hub.disconnectAsPrimaryFromDomain(engine.get());
      window.disconnectAsPrimaryFromDomain(&hub);
    }
    engine = nullptr;
    // Comes after the engine's end, so that blocks handed back during its destruction are freed as
    // well. Each domain cleans up in its own scope.
    for (Domain* domain : {as<Domain>(&hub), as<Domain>(&window)}) {
      const DomainScope scope(*domain);
      domain->clearAutoreleasePool();
      domain->getCurrMemoryManager()->freeReturnedBlocks();
    }
  }

  void run(unsigned passes = 1, unsigned frames = 0) {
    for (unsigned i = 0; i < passes; ++i) {
      // run(3) plays three blocks of the size given to start(); run(3, 16) plays three of 16
      // samples. The others get their turn after every block, not once at the end.
      device->run(frames ? frames : blockFrames);
      runOthers();
    }
  }
  void runOthers() {
    // The hub goes before the window, each within its own scope. The engine has no turn here, so
    // what the two send it waits until it next handles events.
    for (Domain* domain : {as<Domain>(&hub), as<Domain>(&window)}) {
      const DomainScope scope(*domain);
      domain->handleAllEvents();
      domain->finishPass();
      domain->service();
    }
  }
  // An event from the hub to the engine or one of its entities.
  template <class Make>
  void send(Make make) {
    // The event is built inside the hub's scope, so make should allocate from the memory manager
    // it is given. Sending renders nothing: a run() has to follow before the effect can be seen.
    const DomainScope scope(hub);
    hub.sendEvent(make(&hubMemory), quarlo_base::kEngineDomain);
    hub.finishPass();
  }
  void setProperty(unsigned id, std::function<quarlo_base::Object*(quarlo_base::MemoryManager*)> value) {
    // value is called within send(), which puts the new object in the same memory as the command
    // that carries it.
    send([&](auto* mm) {
      return quarlo_event::PropertyCommand::newSetPropertyCmd(mm, hub.getEntityId(), engine->getEntityId(), id, nullptr,
                                                              value(mm));
    });
  }

  // A project of a clock's stack and others with such modules, as the dispatcher makes it.
  template <class... Modules>
  quarlo_model::Session* addSession(unsigned stacks = 1) {
    return addSessionWithClock<quarlo_module::TestClock, Modules...>(stacks);
  }
  template <class Clock, class... Modules>
  quarlo_model::Session* addSessionWithClock(unsigned stacks = 1) {
    sendSession<Clock, Modules...>(stacks);
    // Sending doesn't add the session by itself; the engine needs passes to take it in. The new
    // one is then expected at the end of the list.
    run(4);
    return engine->getSession(engine->getNumSessions() - 1);
  }
  template <class Clock, class... Modules>
  void sendSession(unsigned stacks = 1) {
    using namespace quarlo_model;
    using namespace quarlo_module;
    {
      const DomainScope scope(hub);
      const auto text = [&](const char* s) { return String::newFromCString(&hubMemory, s); };
      // Once the library is described the engine has a preview player, whose id the clock must not take.
      if (engine->getNumSessions() == 0 &&
          engine->findEntity({quarlo_base::kEngineDomain, 0, quarlo_primitive::kModuleEntity, 1}))
        GroupIn::newModule(&hubMemory)->removeFromDomain();
      Session* session = Session::newSession(&hubMemory, text("Project"));
      // Puts the given modules between an input and an output of the stack's own. Without any, the
      // stack consists of those two.
      const auto stack = [&](const char* name, unsigned type, auto*... middle) {
        Group* group = Group::newGroup(&hubMemory, text(name));
        group->setType(type);
        session->addGroup(group);
        for (StandardModule* module : std::initializer_list<StandardModule*>{GroupIn::newModule(&hubMemory), middle...,
                                                                             GroupOut::newModule(&hubMemory)}) {
          // Set before the module joins the group; TestTone reports this flag from
          // forceAutoconnect().
          module->setNeedsAutoconnect(true);
          group->addModule(module);
        }
      };
      // The clock's stack goes in first and so is group 0. addSession<TestTone>(2) makes groups 1
      // and 2 as well, with a separate TestTone at index 1 of each.
      stack("Clock", kClockStack, Clock::newModule(&hubMemory));
      for (unsigned i = 0; i < stacks; ++i) stack("Stack", kStandardStack, Modules::newModule(&hubMemory)...);
      // The search for the clock comes after the stacks are filled, since the clock is one of
      // their modules.
      session->findMasterClock();
      session->preProdSetup(hub.context);
      // The finished session leaves the hub's domain before the command hands it to the engine's,
      // so it doesn't belong to both.
      session->removeFromDomain();
      hub.sendCommand(
          ModelEditCommand::newAddSessionCmd(&hubMemory, session, window.getEntityId(), engine->getEntityId(), 7));
      hub.finishPass();
    }
  }
  // For a first session led by a TestClock, as addSession() makes it; with another clock the cast
  // doesn't fit.
  quarlo_module::TestClock* clock() { return as<quarlo_module::TestClock>(engine->getSession(0)->getMasterClock()); }
  // Stack 0 is the clock's. In a stack, index 0 is its GroupIn and the first module of the test's
  // is 1.
  quarlo_model::StandardModule* module(unsigned stack, unsigned index) {
    return engine->getSession(0)->getGroup(stack)->getModule(index);
  }

  quarlo_model::PatchbaySpec* spec(unsigned outputs) {
    using namespace quarlo_model;
    MemoryManager* mm = &hubMemory;
    PatchbaySpec* spec = PatchbaySpec::newPatchbaySpec(mm, -1);
    const auto port = [&](PortType type, PortMode mode, unsigned id, const char* name) {
      PortSpec* port = PortSpec::newPortSpec(mm);
      port->name = port->deviceName = String::newFromCString(mm, name);
      port->portType = type;
      port->portMode = mode;
      port->portId = id;
      port->numChannels = type == kAudioPort ? 2 : 1;
      return port;
    };
    // These names are the ones that start() gives its two endpoint maps as keys.
    spec->addPortSpec(port(kMidiPort, kInputPort, 0, "Keys"));
    spec->addPortSpec(port(kMidiPort, kOutputPort, 0, "Synth"));
    spec->addPortSpec(port(kClockPort, quarlo_primitive::kBusPort, 0, "Clock Bus A"));
    for (unsigned i = 0; i < 8; ++i) spec->addPortSpec(port(kAudioPort, quarlo_primitive::kBusPort, i, "Audio Bus"));
    for (unsigned i = 0; i < 3; ++i) spec->addPortSpec(port(kCvPort, quarlo_primitive::kBusPort, i, "CV Bus"));
    for (const unsigned id : {200u, 201u, 200u}) {
      PortSpec* master = port(kAudioPort, quarlo_primitive::kBusPort, id, "Mix");
      master->portSubType = 7;
      spec->addPortSpec(master);
    }
    spec->inputAudioDeviceInfo = spec->outputAudioDeviceInfo =
        AudioDeviceInfo::newDeviceInfo(mm, {1, "Card", 2, outputs, {48000}});
    for (const PortMode mode : {kInputPort, kOutputPort}) {
      // One port stands for two device channels: 6 outputs give pairs 0, 1 and 2 at channels 0, 2
      // and 4. The input side has a single pair whatever outputs is.
      for (unsigned i = 0; 2 * i < (mode == kInputPort ? 2 : outputs); ++i) {
        PortSpec* pair = port(kAudioPort, mode, i, "Pair");
        pair->deviceChannel = 2 * i;
        // The number counts for both directions: 0 turns off the input pair along with the first
        // output pair, 1 just the second output pair. Set disabledPair before start(), which reads
        // it through here.
        pair->enabled = !(disabledPair && *disabledPair == i);
        spec->addAudioSpec(mode, String::newFromCString(mm, "Card"), pair);
      }
    }
    return spec;
  }
  quarlo_base::HashMap* endpoint(const char* name, uint32_t address, int uniqueId, platform::MidiOut* out = nullptr) {
    using namespace quarlo_model;
    // The endpoint receives a bare pointer to the output, which synthOut goes on owning.
    MidiEndpoint* endpoint =
        out ? MidiOutputEndpoint::newEndpoint(&hubMemory, out) : MidiEndpoint::newEndpoint(&hubMemory);
    endpoint->portName = endpoint->deviceName = String::newFromCString(&hubMemory, name);
    endpoint->address = address;
    endpoint->uniqueId = uniqueId;
    HashMap* map = HashMap::newHashMap(&hubMemory);
    // The map holds this one endpoint, under its port's name.
    map->put(endpoint->portName, endpoint);
    return map;
  }

  // Members are destroyed from the last to the first, so the order matters: the device goes before
  // the engine, the engine before the two domains, and the domains before the memory they were
  // built on.
  quarlo_base::MemoryManager hubMemory, windowMemory, engineMemory;
  Hub hub{hubMemory, quarlo_base::kDispatcherDomain};
  Window window{windowMemory, quarlo_base::kUiDomain};
  platform::LocalMidi midi;
  uint32_t keys = 0, synth = 0;
  std::unique_ptr<platform::MidiOut> synthOut;
  std::unique_ptr<quarlo_model::AppEngine> engine;
  platform::AudioClient* client = nullptr;  // in the engine's place, if it wants to see the blocks first
  std::unique_ptr<platform::ManualAudio> device;
  std::optional<unsigned> disabledPair;
  // The block size that run() falls back on; start() overwrites it.
  unsigned blockFrames = 64;
};

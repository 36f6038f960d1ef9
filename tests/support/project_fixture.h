/*
 * Builds a small project of module stacks that a test advances one pass at a time. The constructor
 * makes the engine patchbay, the session and a clock stack; a test adds more stacks, calls start()
 * and then render() for each pass. HandClock supplies the beats, and the Witness that addStack()
 * puts into other stacks notes which preset it rendered and for how long. They all work from one
 * render context, whose sample time moves on after each pass.
 */
#pragma once
#include "model/library/class_register.h"
#include "model/modules/clock/groove_clock.h"
#include "model/rack/document/session.h"
#include "model/rack/module/class_descriptions.h"
#include "model/rack/module/module_type.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/base/notifications.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/offline_command.h"
#include "support/domain_fixture.h"

// A master clock that a test sets by hand: each pass begins at `beat` and moves on by `perFrame` a control frame.
class HandClock final : public quarlo_model::ModuleType<HandClock> {
 public:
  static constexpr quarlo_model::ModuleDecl kClass{
      {quarlo_base::typeCode("gclk"), "HandClock", "HandClock"}, "Clock", "Test_HandClock"};
  static constexpr auto kParams = quarlo_model::extend(
      quarlo_model::StandardModule::kParams,
      {quarlo_model::floatParam(quarlo_model::MasterClock::kTempo, "Tempo", 0, 5, 500, 120),
       quarlo_model::intParam(quarlo_model::MasterClock::kBeatsPerBar, "BeatsPerBar", 0, 1, 64, 4)});
  static constexpr quarlo_model::PortDecl kPorts[] = {
      {"Clock", quarlo_model::kClockPort, quarlo_model::kOutputPort, 0, 0},
      {"Straight", quarlo_model::kClockPort, quarlo_model::kOutputPort, 1, 0}};

  void render(quarlo_model::RenderContext* context) override {
    using namespace quarlo_event;
    double* outputs[] = {getMediaBuffer(context, quarlo_model::kClockPort, quarlo_model::kOutputPort, 0)->beats(),
                         getMediaBuffer(context, quarlo_model::kClockPort, quarlo_model::kOutputPort, 1)->beats()};
    // Stays at -1 if no beat begins in these frames. If several do, the offset of the last one is
    // kept.
    context->newBeatOffset = -1;
    context->newBar = false;
    // Taken before the loop moves `beat`, so it is the position of the first frame.
    context->currentBeat = beat;
    for (unsigned i = 0; i < context->controlFrames; ++i, beat += perFrame) {
      for (double* output : outputs) output[i] = beat;
      context->clockBuffer->beats()[i] = beat;
      // A beat begins where the whole part changes from the frame before. At beat 0 the frame
      // before lies at -0.01, whose floor is -1, so the very first frame counts as a new beat. At
      // 0.01 a frame, 64 frames cover 0.64 beats, and beat 1 falls in the second pass.
      if (std::floor(beat) == std::floor(beat - perFrame)) continue;
      context->newBeatOffset = int(i);
      tell(quarlo_model::kClockNewBeat, i);
      // Beats 0, 4, 8 and so on also begin a bar, which is told after the beat at the same frame.
      if (int(beat) % 4 != 0) continue;
      context->newBar = true;
      context->newBarOffset = int(i);
      tell(kClockNewBar, i);
    }
  }
  // The message goes out in this module's own domain, with the control frame inside the pass as
  // its offset.
  void tell(unsigned eventType, unsigned frame, double beatTime = 0) {
    auto* message = quarlo_event::ClockMessage::newMessage(mm(), getEntityId(), getDomain()->getEntityId(), eventType);
    message->setCvOffset(frame);
    message->setBeatTime(beatTime);
    getDomain()->getNotificationManager().notifyEventLocal(message, getDomain()->getEntityId());
  }

  double beat = 0, perFrame = 0.01;
};

// Writes down what it renders: "0:12 1:52" is preset 0 for 12 control frames, then preset 1 for 52.
class Witness final : public quarlo_model::ModuleType<Witness> {
 public:
  static constexpr quarlo_model::ModuleDecl kClass{
      {quarlo_base::typeCode("wtns"), "Witness", "Witness"}, "Witness", "Test_Witness"};
  enum Param : unsigned { kVolume = 437, kSteps = 21 };
  static constexpr auto kParams =
      quarlo_model::extend(quarlo_model::StandardModule::kParams,
                           {quarlo_model::floatParam(kVolume, "Volume", quarlo_model::kPfAssignable, 0, 2, 1),
                            quarlo_model::intParam(kSteps, "Steps", quarlo_model::kPfList, 0, 10, 5, 4)});
  static constexpr quarlo_model::PortDecl kPorts[] = {
      {"CV Out", quarlo_model::kCvPort, quarlo_model::kOutputPort, 0, 0}};

  void render(quarlo_model::RenderContext* context) override {
    // Adds one entry for each call, so a pass that is rendered in pieces leaves several entries.
    // The output port is not written.
    seen += (seen.empty() ? "" : " ") + std::to_string(currPresetNum()) + ":" + std::to_string(context->controlFrames);
    sampleTime = context->sampleTime;
  }
  void reset() override { ++resets; }
  void addAuParamsToMap(quarlo_base::ArrayList* list) override {
    addKaleidorumParamToAuParamMap(kVolume, 0, list);
    // The 4 is the same as the last argument of Steps in kParams; change both together.
    addKaleidorumIndexedParamToAuParamMap(kSteps, 4, list);
  }
  float outputLatencyMs() const override { return latencyMs; }
  // Empties the record, so the next take() tells only of what was rendered in between.
  std::string take() { return std::exchange(seen, ""); }

  std::string seen;
  uint64_t sampleTime = 0;
  int resets = 0;
  float latencyMs = 0;
};

// A project with a clock stack, on an engine of 64 control frames a pass, driven by hand.
class ProjectFixture : public DomainFixture {
 protected:
  static void SetUpTestSuite() {
    using namespace quarlo_module;
    quarlo_model::registerClasses();
    addObjectMetas(std::vector{HandClock::newMeta(), Witness::newMeta(), GroupIn::newMeta(), GroupOut::newMeta()});
    // Two classes with one code, as projects look for their clock by it. The first is for files that name no type.
    for (const auto describe : {&quarlo_module::GrooveClock::createModuleMeta, &HandClock::createModuleMeta})
      quarlo_model::registerClassDescription(HandClock::kClass.typeCode, describe());
    Witness::createModuleMeta();
    GroupIn::createModuleMeta();
    GroupOut::createModuleMeta();
  }
  ProjectFixture() {
    using namespace quarlo_model;
    context->setRates(44100, 8, 512);
    context->audioFrames = 512;
    // 512 audio frames at 8 to a control frame make 64. HandClock writes one beat for each control
    // frame into clockBuffer, so that buffer must be as long.
    context->controlFrames = 64;
    context->transportRunning = true;
    context->clockBuffer = MediaBuffer::newBuffer(mm(), kClockPort, 8, 64);
    // The engine's patchbay comes first because the session's patchbay is built on it.
    engine = Patchbay::newPatchbay(mm(), context, nullptr, kEnginePatchbay);
    session->setPatchbay(Patchbay::newPatchbay(mm(), context, engine, kSessionPatchbay));
    Group* first = addStack("Clock", kClockStack);
    // A clock stack from addStack() holds just GroupIn and GroupOut, so index 1 puts the clock
    // between them. The search for the master clock has to follow, once the clock is in place.
    first->addModule(clock = HandClock::newModule(mm()), 1);
    session->findMasterClock();
  }
  // Runs before the Refs below let go of their objects and while the domain of the base class
  // still exists.
  ~ProjectFixture() override {
    session->shutdown();
    session->removeFromDomain();
  }

  quarlo_model::Group* addStack(const char* name, unsigned type = quarlo_model::kStandardStack) {
    using namespace quarlo_model;
    Group* group = Group::newGroup(mm(), String::newFromCString(mm(), name));
    group->setType(type);
    group->addModule(GroupIn::newModule(mm()));
    // The Witness lands at index 1, between GroupIn and GroupOut, where witness() looks for it. A
    // clock stack gets none.
    if (type != kClockStack) group->addModule(Witness::newModule(mm()));
    group->addModule(GroupOut::newModule(mm()));
    session->addGroup(group);
    return group;
  }
  Witness* witness(quarlo_model::Group* group) { return as<Witness>(group->getModule(1)); }
  // Call it before the first render(): it gives the session its context and prepares it for
  // production before the first pass().
  void start() {
    session->setEngineContext(context);
    session->preProdSetup(context);
    session->setInRenderLoop(true);
    session->initProductionData();
    pass();
  }
  void render() {
    // The engine's preRender and postRender enclose those of the session. The sample time moves on
    // by 512 only after both have finished, so each step of a pass sees the time at which the pass
    // began.
    engine->preRender(context);
    session->preRender(context);
    session->render(context);
    session->postRender(context);
    engine->postRender(context);
    context->sampleTime += context->audioFrames;
    pass();
  }

  quarlo_base::Ref<quarlo_model::RenderContext> context = quarlo_model::RenderContext::newRenderContext(mm(), nullptr);
  quarlo_base::Ref<quarlo_model::Patchbay> engine;
  quarlo_base::Ref<quarlo_model::Session> session =
      quarlo_model::Session::newSession(mm(), quarlo_base::String::newFromCString(mm(), "Song"));
  // Not an owner: the pointer is good while the clock stack holds the module.
  HandClock* clock = nullptr;
};

/*
 * Builds an application on made-up surroundings and steps its domains in turn on the calling
 * thread, so that a test decides when anything happens. A test passes a maker of commands to
 * send(), which creates the command in the domain of the user interface, sends it and runs some
 * passes; the events that come back are kept in told, where find() and count() look. Objects of a
 * domain are made and released within a DomainScope of that domain, and the destructor takes
 * things down in a fixed order.
 */
#pragma once
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "model/dispatcher/application.h"
#include "model/rack/document/document_events.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "support/quiet_log.h"
#include "support/scratch_folder.h"

// The program without windows and devices, its domains driven by hand on one thread. What the user interface is told
// lies in `told`.
class ApplicationFixture : public testing::Test {
 protected:
  using MemoryManager = quarlo_base::MemoryManager;
  using entityId = quarlo_primitive::entityId;

  // The change is applied after the defaults are filled in and before the application exists, so
  // it can replace any of them. The MIDI system moves into the application; the fixture keeps a
  // plain pointer to it.
  explicit ApplicationFixture(const std::function<void(quarlo_model::Surroundings&)>& change = {}) {
    auto midi = std::make_unique<platform::LocalMidi>();
    this->midi = midi.get();
    midi->addSource("Keys");
    midi->addDestination("Synth");
    platform::Settings settings(folder.path() + "/settings");
    for (const char* key : settingsOn) settings.set(key, true);
    quarlo_model::Surroundings around{settings, std::move(midi), {{1, "Card", 2, 4, {48000}}}};
    if (change) change(around);
    app = std::make_unique<quarlo_model::Application>(std::move(around));
    app->getUi().registerEventHandlerProc([this](quarlo_base::Event* event) { told.push_back(event); });
    device = std::make_unique<platform::ManualAudio>(app->getEngine(), 2, 2, 48000);
  }
  // The device goes first because it drives the engine. The events are released in the scope of
  // the user interface, while the application that owns this domain is still there.
  ~ApplicationFixture() override {
    device = nullptr;
    {
      const quarlo_base::DomainScope scope(app->getUi());
      told.clear();
    }
    app = nullptr;
  }

  // The order follows a block through the program: engine, dispatcher, recorder, application.
  // Eight passes of 64 frames make 512 frames, about 10.7 ms at 48000, and let an answer travel
  // back.
  void run(unsigned passes = 8) {
    for (unsigned i = 0; i < passes; ++i) {
      device->run(64);
      app->getDispatcher().pass(0);
      app->getTakeRecorder().pass();
      app->pass();
    }
  }
  template <class Make>
  void send(Make make) {  // as a window does
    {
      const quarlo_base::DomainScope scope(app->getUi());
      app->getUi().sendCommand(make(app->getUi().mm()));
      app->getUi().finishPass();
    }
    run();
  }

  // What send() takes, for the first project.
  using MakeCommand = std::function<quarlo_base::Command*(MemoryManager*)>;
  // The makers only return a function. It runs later, inside send(), so the path is copied into it
  // while ids are looked up at that moment.
  MakeCommand saveCommand(const std::string& path) {
    return [this, path](MemoryManager* mm) {
      return quarlo_event::OfflineCommand::newOfflineCmd(mm, ui(), app->getEngine().getEntityId(), {},
                                                         quarlo_event::kOlSaveSession,
                                                         quarlo_base::String::newFromCString(mm, path), nullptr);
    };
  }
  MakeCommand closeCommand() {
    return [this](MemoryManager* mm) {
      return quarlo_event::ModelEditCommand::newCloseSessionCmd(mm, ui(), app->getEngine().getEntityId(),
                                                                session()->getEntityId(), 0);
    };
  }
  static constexpr int kAfterInput = 1, kBeforeOutput = -1;  // places in a stack
  MakeCommand createCommand(const std::string& refString, int place, size_t stack = 1, uint32_t flags = 0,
                            quarlo_base::Object* arg3 = nullptr) {
    return [=, this](MemoryManager* mm) {
      auto* command = quarlo_event::ModelEditCommand::newCreateModuleCmd(
          mm, quarlo_base::String::newFromCString(mm, refString), ui(), dispatcher(),
          session()->getGroup(stack)->getEntityId(), 0);
      // With kAfterInput the module follows the input; kBeforeOutput counts from the other end.
      command->setIndex(place);
      command->setFlags(flags);
      // Cloned when the command is made, so the caller's object must live until then and stays the
      // caller's.
      command->setArg3(cloneOf(arg3));
      return command;
    };
  }
  // The module is read when the command is made, so it must still exist at send().
  MakeCommand deleteCommand(quarlo_model::StandardModule* module) {
    return [this, module](MemoryManager* mm) {
      return quarlo_event::ModelEditCommand::newDeleteModuleCmd(mm, ui(), module->getGroup()->getEntityId(),
                                                                module->getEntityId(), 0);
    };
  }

  template <class Work>
  void inEngine(Work work) {
    const quarlo_base::DomainScope scope(app->getEngine());
    work();
  }
  // The newest event of the type decides: if it is not an EventClass the result is null, and older
  // ones are not tried. The pointer is good until forget().
  template <class EventClass = quarlo_base::Event>
  EventClass* find(unsigned type) const {  // the last one of the type
    for (auto event = told.rbegin(); event != told.rend(); ++event)
      if ((*event)->getEventType() == type) return dynamic_cast<EventClass*>(event->get());
    return nullptr;
  }
  unsigned count(unsigned type) const {
    return unsigned(std::ranges::count_if(told, [type](const auto& event) { return event->getEventType() == type; }));
  }
  // Lets a test look only at what is told from here on.
  void forget() {
    const quarlo_base::DomainScope scope(app->getUi());
    told.clear();
  }
  quarlo_model::Session* session() { return app->getEngine().getSession(0); }
  entityId dispatcher() const { return app->getDispatcher().getEntityId(); }
  entityId ui() const { return app->getUi().getEntityId(); }

  ScratchFolder folder;
  std::vector<const char*> settingsOn;
  // Owned by the application, so not to be used after app is gone.
  platform::LocalMidi* midi;
  std::unique_ptr<quarlo_model::Application> app;
  std::unique_ptr<platform::ManualAudio> device;
  std::vector<quarlo_base::Ref<quarlo_base::Event>> told;
};

/*
 * Adds a project and a pluggable MIDI device to the application fixture, so that a test can send
 * bytes and see what they do to the project. A set-up made with newSetup() bears the name of its
 * device, gets its controls through learn() and reaches the dispatcher through save(). The helpers
 * that change something run the program afterwards, so their effects can be checked at once.
 */
#pragma once
#include <functional>

#include "model/rack/stack_io/group_out.h"
#include "model/remote/remote_dispatch.h"
#include "model/remote/remote_manager.h"
#include "model/remote/setup_types.h"
#include "support/application_fixture.h"
#include "support/udp_peer.h"

// The program with a project, and devices to play it with: real bytes go in and come out.
class ControllerFixture : public ApplicationFixture {
 protected:
  using ControllerSpec = quarlo_model::ControllerSpec;
  using MidiEventMeta = quarlo_event::MidiEventMeta;
  using StandardMessage = quarlo_event::StandardMessage;
  using String = quarlo_base::String;

  ControllerFixture() {
    app->createSession("Song");
    run();
  }

  // Adds an input and an output of one name. Only the latest pair is remembered, so after a second
  // call play() and unplug() no longer reach the first.
  void plugIn(const char* name = "Box") {
    source = midi->addSource(name);
    lights = midi->addDestination(name);
    run();
  }
  void unplug() {
    midi->remove(source);
    midi->remove(lights);
    run();
  }
  void play(std::vector<uint8_t> message) {
    midi->play(source, message);
    run();
  }

  bool edits(std::vector<uint8_t> message) {  // closing the project will ask
    // The mark is cleared first, so the result tells about this message alone and not about
    // earlier edits.
    session()->setChanged(false);
    play(message);
    return session()->getChanged();
  }

  static ControllerSpec* newSetup(MemoryManager* mm, unsigned type, const char* name) {
    ControllerSpec* spec = quarlo_model::newControllerSpec(mm, type);
    // Name and id are the same string, and both ports are looked for under it, so the name must
    // equal the one given to plugIn().
    spec->name = spec->uuid = String::newFromCString(mm, name);
    spec->setMidiInputName(0, spec->name);
    spec->setMidiOutputName(0, spec->name);
    return spec;
  }
  void tell(unsigned type, std::function<void(StandardMessage*)> fill) {  // as the set-up window does
    {
      quarlo_base::Domain& window = app->getUi();
      const quarlo_base::DomainScope scope(window);
      auto* message = StandardMessage::newStandardMsg(window.mm(), type, ui(), dispatcher());
      // The message is filled within the scope of the window's domain, so what it carries can be
      // made in that domain's memory.
      fill(message);
      window.sendMessage(message);
      window.finishPass();
    }
    run();
  }
  void save(const std::function<ControllerSpec*(MemoryManager*)>& make) {
    tell(quarlo_model::kRmUpdateRunningCtlrSpec,
         [&](StandardMessage* message) { message->setValue(make(app->getUi().mm())); });
  }
  void learn(ControllerSpec* spec, int key, unsigned eventType, int number) {
    // Changes the set-up in place, so it belongs before save(), usually inside the function given
    // to it.
    spec->setEventMeta(key, MidiEventMeta::newMidiEventMeta(spec->mm(), eventType, number));
  }

  void addStack(const char* name) {
    const entityId project = session()->getEntityId();
    send([&](MemoryManager* mm) {
      return quarlo_event::ModelEditCommand::newCreateGroupCmd(mm, String::newFromCString(mm, name), ui(), dispatcher(),
                                                               project, -1, quarlo_model::kStandardStack, 0);
    });
    // These passes come on top of the 8 that send() has run, 24 in all.
    run(16);
  }
  quarlo_model::StandardModule* mix(size_t stack = 1) { return session()->getGroup(stack)->getGroupOutModule(); }
  float volume(size_t stack = 1) {
    return mix(stack)->getFloatParamById(quarlo_module::GroupOut::kVolume);
  }  // 0 to 110

  quarlo_model::RemoteDispatch* dispatch(const char* name) {
    // The name is made in the dispatcher's memory, which calls for its scope.
    const quarlo_base::DomainScope scope(app->getDispatcher());
    return app->getDispatcher().getRemotes().getControllerBySpecName(
        String::newFromCString(app->getDispatcher().mm(), name));
  }
  // Ids from the MIDI system, 0 until plugIn() is called.
  uint32_t source = 0, lights = 0;
};

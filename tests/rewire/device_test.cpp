/*
 * Runs the ReWire device inside a mixing host while the test plays the part of the windows at the
 * far end of the panel's pipe. Each scenario that opens the device runs in a forked child, where a
 * failed check ends the process with a nonzero code that the gtest case compares with 0. Commands
 * go in through Panel::say, answers gather in Panel::heard, and Panel::find picks them out; sound
 * and notes are read from the host's buffers after a block has run. The steps of a scenario build
 * on one another, since later commands address the stack and modules that earlier answers
 * announced.
 */
#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <filesystem>
#include <functional>

#include "model/library/class_register.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/modules/audio/sine_osc.h"
#include "model/rack/device/audio_device_info_for_rewire.h"
#include "model/rack/document/document_events.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/param_change.h"
#include "model/runtime/events/property.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/panel_channel.h"
#include "platform/settings.h"
#include "support/child_process.h"
#include "support/mixing_host.h"
#include "support/other_programs.h"

namespace {

using namespace quarlo_event;

// The windows, as the device knows them: records in a pipe.
class Panel {
 public:
  // Classes are registered before the first turn, which already reads objects from the pipe. Up to
  // 100 turns wait for the first event; if none comes the constructor still returns, and the
  // caller's own check has to notice.
  explicit Panel(MixingHost& host) : channel(platform::PanelChannel::attach("QrK3")), host_(host) {
    quarlo_model::registerClasses();
    for (int i = 0; i < 100 && heard.empty(); ++i) turn();
  }
  // The events are let go here, while the scope, the domain and its memory still exist.
  ~Panel() { heard.clear(); }
  // One round of both sides: the host idles and runs a block, then the records waiting in the pipe
  // are read until a read gives size 0.
  void turn() {
    channel->state();
    host_.idle();
    host_.run();
    std::vector<uint8_t> record(65536);
    while (const size_t size = channel->read(0, record)) {
      // Only a record that is exactly one byte long counts as the request to quit; a longer one
      // that merely starts with 0xff does not.
      if (size == 1 && record[0] == 0xff) quitAsked = true;
      quarlo_base::BinaryObjectInputStream stream(&memory, {record.data(), size});
      stream.setBuildNumber(207);
      // A record can hold several objects. The stream is read to its end and the last object is
      // taken as the event; if that is no Event, the record adds nothing to heard.
      Object* last = nullptr;
      while (Object* object = stream.readObject()) last = object;
      if (auto* event = dynamic_cast<quarlo_base::Event*>(last)) heard.push_back(event);
    }
    // This comes after the reading, when the wanted events are already held by the Refs in heard.
    domain.clearAutoreleasePool();
  }
  // Twenty turns follow each command so that the device can act and answer. Nothing here checks
  // for an answer; that is left to find.
  void say(quarlo_base::Event* event) {
    quarlo_base::BinaryObjectOutputStream stream;
    stream.writeObject(event);
    channel->send(0, stream.bytes());
    for (int i = 0; i < 20; ++i) turn();
  }
  // Searches from the oldest event on and returns the first match, or null. As heard keeps
  // everything for the panel's life, an old event can match too, so callers narrow the search with
  // a predicate. The pointer stays valid as long as the panel does.
  template <class T>
  T* find(
      unsigned type, std::function<bool(T*)> matches = [](T*) { return true; }) {
    for (const auto& event : heard)
      if (auto* expected = dynamic_cast<T*>(event.get());
          expected && event->getEventType() == type && matches(expected))
        return expected;
    return nullptr;
  }

  // The order of these members counts: the domain is built on the memory and the scope on the
  // domain, so all three outlive the channel and the events declared after them.
  quarlo_base::MemoryManager memory;
  quarlo_base::Domain domain{memory, quarlo_base::kUiDomain};
  quarlo_base::DomainScope scope{domain};
  std::unique_ptr<platform::PanelChannel> channel;
  std::vector<Ref<quarlo_base::Event>> heard;
  bool quitAsked = false;

 private:
  // The host must outlive the panel, so the scenarios declare it first.
  MixingHost& host_;
};

// The device prints into its own log: what fails here is told by the exit code, and by the line.
#define REQUIRE(condition) \
  if (!(condition)) _exit(__LINE__ % 256 ? __LINE__ % 256 : 1)

// The child leaves through _exit, so it runs no exit handlers of the test program it was copied
// from. A child ended by a signal gives 1000 plus the signal, for example 1011 for SIGSEGV, which
// cannot be mistaken for an exit code of 0 to 255.
int exitCodeOf(std::function<void()> work) {
  const pid_t id = fork();
  if (id == 0) {
    work();
    _exit(0);
  }
  int status = 0;
  waitpid(id, &status, 0);
  return WIFEXITED(status) ? WEXITSTATUS(status) : 1000 + WTERMSIG(status);
}

void playProjectOfPanel() {
  platform::Settings().set("EnableExtras", true);
  MixingHost host;
  REQUIRE(host.opened == RW_OK);
  host.idle();
  host.run();  // nobody has connected yet
  // Without a panel the device may be closed, serves no channels and leaves the 1 in the host's
  // buffer. Once a panel is attached, the same fields must read 3 and 0: it then writes silence.
  REQUIRE(host.isCloseOk() && host.output.servedChannels[0] == 0 && host.left[0] == 1);

  Panel panel(host);
  REQUIRE(!host.isCloseOk());
  host.run();
  REQUIRE(host.output.servedChannels[0] == 3 && host.left[0] == 0);
  REQUIRE(panel.find<StandardMessage>(kPanelVersion));

  const auto dispatcher = quarlo_primitive::domainEntity(1), ui = panel.domain.getEntityId();
  const auto text = [&](const char* s) { return quarlo_base::String::newFromCString(&panel.memory, s); };
  // Asks a domain for a property and returns the value from the answer, or null if none came. The
  // answer is matched by the property alone and the oldest wins, so a second question about the
  // same property would get the first answer again.
  const auto ask = [&](unsigned domain, unsigned property) {
    panel.say(PropertyCommand::newGetPropertyCmd(&panel.memory, ui, quarlo_primitive::domainEntity(domain), property));
    auto* answer =
        panel.find<PropertyChangedMessage>(kPropertyChanged, [&](auto* m) { return m->propertyId == property; });
    return answer ? answer->value.get() : nullptr;
  };
  const auto* memory = dynamic_cast<quarlo_base::Float*>(ask(quarlo_base::kEngineDomain, kEngineTotalSampleMemMB));
  REQUIRE(memory && memory->getFloatValue() == 2048);
  const auto* outputs = dynamic_cast<quarlo_base::ArrayList*>(ask(quarlo_base::kDispatcherDomain, kAudioOutputs));
  REQUIRE(outputs && outputs->get<quarlo_model::AudioDeviceInfoForReWire>(0));

  panel.say(ModelEditCommand::newCreateSessionCmd(&panel.memory, text("Song"), ui, dispatcher, 0));
  const auto* stack = panel.find<ModelEditedMessage>(
      kGroupAdded, [](auto* m) { return m->getItemName() && m->getItemName()->equals("Stack 1"); });
  REQUIRE(stack);

  auto* sequencer = ModelEditCommand::newCreateModuleCmd(&panel.memory, text("Qz05_MonoNote"), ui, dispatcher,
                                                         stack->getItemEid(), 0);
  // Index 1 is the place right after the stack's input.
  sequencer->setIndex(1);
  panel.say(sequencer);

  // The stack's notes go to the host's third bus.
  const auto* mix = panel.find<ModelEditedMessage>(kModuleAdded, [&](auto* m) {
    return m->getSourceEid() == stack->getItemEid() && m->getItemTitle() && m->getItemTitle()->equals("Stack Output");
  });
  REQUIRE(mix);
  const quarlo_primitive::PortRef bus{quarlo_primitive::kMidiPort, quarlo_primitive::kInputPort, 102,
                                      quarlo_primitive::kEnginePatchbay};
  panel.say(ParamChangeCommand::newParamChangeCmd(&panel.memory, kAddPortRef, ui, mix->getItemEid(),
                                                  quarlo_module::GroupOut::kMidiOut, 0, bus, 0));
  host.input.playing = 1;
  unsigned notes = 0;
  // The wait ends with the first turn that brings a note-on. Only the first eventCount entries
  // belong to the current block, and the third bus is number 2 because buses count from 0.
  for (int i = 0; i < 400 && !notes; ++i) {
    panel.turn();
    for (unsigned e = 0; e < host.output.eventCount; ++e)
      notes += host.events[e].type == RW_MIDI_EVENT && host.events[e].bus == 2 && host.events[e].status == 0x90 &&
               host.events[e].sample < 512;
  }
  REQUIRE(notes);

  // What the stack plays comes out of the host's channels.
  panel.say(ModelEditCommand::newCreateModuleCmd(&panel.memory, text("Qz05_SineOsc"), ui, dispatcher,
                                                 stack->getItemEid(), 0));
  const auto* sine = panel.find<ModelEditedMessage>(
      kModuleAdded, [](auto* m) { return m->getItemName() && m->getItemName()->equals("Sine Osc"); });
  REQUIRE(sine);
  // The last field says who owns the port: the patchbay for the bus above, here the output module
  // by its id, narrowed to 16 bits.
  const quarlo_primitive::PortRef output{quarlo_primitive::kAudioPort, quarlo_primitive::kInputPort, 0,
                                         int16_t(mix->getItemEid().id)};
  panel.say(ParamChangeCommand::newParamChangeCmd(&panel.memory, kAddPortRef, ui, sine->getItemEid(),
                                                  quarlo_module::SineOsc::kAudioOut, 0, output, 0));
  // The buffers still hold the last block that say() ran, so no further turn is needed.
  REQUIRE(*std::ranges::max_element(host.left) > 0.1f && *std::ranges::max_element(host.right) > 0.1f);

  REQUIRE(host.call<int32_t()>("RWDEFQuitPanelApp")() == RW_OK);
  panel.turn();
  REQUIRE(panel.quitAsked);

  // A panel that goes in the middle of a note doesn't leave it on.
  const auto nextBlockHas = [&](uint8_t status) {
    host.run();
    return std::ranges::count(std::span(host.events, host.output.eventCount), status, &RwEvent::status) == 1;
  };
  for (int i = 0; !nextBlockHas(0x90); ++i) REQUIRE(i < 400);
  // The pipe is dropped just after a note-on. Only idle() is called until the device has noticed,
  // so no block passes in which the note-off could be missed.
  panel.channel = nullptr;
  for (int i = 0; i < 10; ++i) host.idle();
  REQUIRE(host.isCloseOk());
  // The first block after the loss brings the note-off, events[0] is read from that same block,
  // and the next block must not repeat it.
  REQUIRE(nextBlockHas(0x80) && host.events[0].bus == 2 && !nextBlockHas(0x80));
}
TEST(ReWireDevice, PlaysTheProjectOfItsPanel) { EXPECT_EQ(exitCodeOf(playProjectOfPanel), 0); }

// The engine and the recorder have no link to the windows.
void failInFrontOfPanel() {
  MixingHost host;
  Panel panel(host);
  const auto engine = quarlo_primitive::domainEntity(2), ui = panel.domain.getEntityId();
  const auto text = [&](const std::string& s) { return quarlo_base::String::newFromCString(&panel.memory, s); };
  const auto hears = [&](unsigned type, const char* part) {
    return panel.find<StandardMessage>(type,
                                       [&](auto* m) { return textOf(m->getValue()).find(part) != std::string::npos; });
  };
  panel.say(
      ModelEditCommand::newCreateSessionCmd(&panel.memory, text("Song"), ui, quarlo_primitive::domainEntity(1), 0));
  const auto* output = panel.find<ModelEditedMessage>(
      kModuleAdded, [](auto* m) { return m->getItemTitle() && m->getItemTitle()->equals("Stack Output"); });
  REQUIRE(output);
  // No controller has been set up in this project, so the attempt to learn is answered with a
  // warning.
  panel.say(PropertyCommand::newLearnCmd(&panel.memory, kMidiLearnForParam, ui, output->getItemEid(),
                                         quarlo_module::GroupOut::kVolume, 0));
  REQUIRE(hears(kUserWarning, "Add your controller"));

  const std::string media = platform::temporaryFolder() + "Song.media";
  // The project is saved first so that its media folder has a known place. A plain file called
  // Recordings then stands where a folder is needed, and recording has to fail.
  panel.say(OfflineCommand::newOfflineCmd(&panel.memory, ui, engine, {}, kOlSaveSession,
                                          text(platform::temporaryFolder() + "Song.kmp"), nullptr));
  REQUIRE(platform::makeFolders(media) && !platform::writeFile(media + "/Recordings", "in the way"));
  panel.say(PropertyCommand::newSetPropertyCmd(&panel.memory, ui, engine, kMainRecEnable, nullptr,
                                               quarlo_base::Integer::newInteger(&panel.memory, 1)));
  // Recording was only enabled so far; the error is expected once the transport runs.
  host.input.playing = 1;
  for (int i = 0; i < 20; ++i) panel.turn();
  REQUIRE(hears(kUserError, "could not make the audio file"));
}
TEST(ReWireDevice, TellsItsPanelWhatFails) { EXPECT_EQ(exitCodeOf(failInFrontOfPanel), 0); }

// Standard output and error are the host's: a scanner answers through them.
void playWithStreamsInAFile() {
  const std::string path = platform::temporaryFolder() + "streams";
  // The streams are redirected before the host opens the device, so whatever the device prints
  // from its start on lands in these files.
  REQUIRE(std::freopen(path.c_str(), "w", stdout) && std::freopen((path + "2").c_str(), "w", stderr));
  // This runs in the same child, so a check that fails inside it ends this scenario with its code.
  playProjectOfPanel();
  for (std::FILE* stream : {stdout, stderr}) std::fputs("the host's", stream);
  // The text may still sit in the buffers of stdio, and the files are read back by name next.
  std::fflush(nullptr);
  REQUIRE(platform::readFile(path + "2", 1 << 20)->ends_with("the host's"));  // JACK and ALSA have their say there
  REQUIRE(platform::readFile(path, 1 << 20) == "the host's");
  const auto log = platform::readFile(quarlo_model::KaleiFileUtils::getRWDLogfileBaseDir(), 1 << 20);
  REQUIRE(log && log->find("K3: PANEL STARTED!") != std::string::npos);
}
TEST(ReWireDevice, WritesToItsOwnLog) { EXPECT_EQ(exitCodeOf(playWithStreamsInAFile), 0); }

// Two libraries of ours in one host must share nothing.
TEST(ReWireDevice, ExportsItsFunctionsAndNothingElse) {
  // nm lists the dynamic symbols that the library defines, names only, so its imports are left
  // out. The count of 16 also catches a function that has gone missing, or no output at all.
  const std::string command = "nm -D --defined-only -j '" + builtFile("rewire/Kaleidorum4RW.so") + "'";
  std::istringstream names(outputOf(command));
  int count = 0;
  for (std::string name; std::getline(names, name); ++count) EXPECT_TRUE(name.starts_with("RWDEF")) << name;
  EXPECT_EQ(count, 16);
}

// Hosts look for devices by opening and closing them.
void openAndClose() {
  // Linux keeps one entry per thread in this folder.
  const auto threads = [] {
    const std::filesystem::directory_iterator all("/proc/self/task");
    return std::distance(begin(all), end(all));
  };
  size_t memory = 0;
  ptrdiff_t running = 0;  // a sanitizer may have one of its own
  for (int i = 0; i < 20; ++i) {
    {
      MixingHost host;
      Panel panel(host);
      REQUIRE(!host.isCloseOk());
    }
    // Measured after the block above has closed panel and host. The first round sets the number of
    // threads; memory is compared only from the sixth round on, with the fifth as its base and
    // 100,000 bytes to spare, so that what is allocated once does not count.
    if (i == 0) running = threads();
    REQUIRE(threads() == running);
    // Bytes in use on the heap plus those in blocks that malloc mapped separately.
    const size_t now = mallinfo2().uordblks + mallinfo2().hblkhd;
    if (i == 4) memory = now;
    REQUIRE(i < 5 || now < memory + 100'000);
  }
}
TEST(ReWireDevice, LeavesNothingBehind) { EXPECT_EQ(exitCodeOf(openAndClose), 0); }

}  // namespace

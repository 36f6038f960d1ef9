// Stacks go between a plug-in and the program as files. A process knows the stack's ends of only one of the two, so the
// program's part runs in another.
#include <gmock/gmock.h>

#include "hosts/edited_instance.h"
#include "model/modules/hosted/dls_synth.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/offline_command.h"
#include "platform/units/machine/fluid_bank_synth.h"
#include "support/hosted_fixture.h"

namespace quarlo_plugin {
namespace {

using namespace quarlo_event;
using namespace quarlo_model;

// The engine is found from the stack's own domain, so the same helper serves the program's session
// and a plug-in's instance.
Command* newExportCmd(MemoryManager* mm, entityId from, entityId stack, const std::string& path) {
  ArrayList* arguments = ArrayList::newArray(mm);
  arguments->add(String::newFromCString(mm, path));
  const entityId engine = domainEntity(stack.domain);
  return OfflineCommand::newOfflineCmd(mm, from, engine, engine, kOlExportGroup, arguments,
                                       quarlo_base::EntityRef::newEntityRef(mm, stack));
}

// Given to the synth as its bank name in the program's part, and looked for in the plug-in's state
// at the end.
constexpr const char* kExchangedBank = "/usr/share/sounds/sf2/TimGM6mb.sf2";

class TheProgramsPart : public HostedFixture {
 protected:
  TheProgramsPart() : HostedFixture(platform::FluidBankSynth::newFormat) {}
};
// DISABLED_ keeps this out of an ordinary run; the test below starts it with STACKS set. Without
// that variable getenv returns null, from which no string may be made.
TEST_F(TheProgramsPart, DISABLED_PlaysOneStackAndExportsAnother) {
  const std::string shared = std::getenv("STACKS");
  send([&](MemoryManager* mm) {
    return ModelEditCommand::newImportStackFromLibraryCmd(mm, String::newFromCString(mm, shared + "/Plugin.kstk"), ui(),
                                                          dispatcher(), session()->getEntityId(), 0);
  });
  send([&](MemoryManager* mm) {
    return Command::newCmd(mm, ui(), session()->getMasterClock()->getEntityId(), kClockStart, 0);
  });
  run(400);
  const std::vector<platform::TimedMidi> sent = midi->sent(midi->destinations().at(0).address);
  // Whole messages are compared, so only note-ons of key 60 with velocity 64 on the first channel
  // count.
  EXPECT_EQ(std::ranges::count(sent, std::vector<uint8_t>{0x90, 0x3c, 0x40}, &platform::TimedMidi::bytes), 2);

  const entityId own = session()->getGroup(1)->getEntityId();
  send([&](MemoryManager* mm) {
    auto* command = ModelEditCommand::newCreateModuleCmd(mm, String::newFromCString(mm, "Qz05_MonoNote"), ui(),
                                                         dispatcher(), own, 0);
    command->setIndex(-1);
    return command;
  });
  // Exported before the synth is added, so Program.kstk holds no unit; Hosted.kstk, written
  // afterwards, has the synth and its bank name.
  send([&](MemoryManager* mm) { return newExportCmd(mm, ui(), own, shared + "/Program.kstk"); });

  setProperty(add("Qz05_DlsSynth"), quarlo_module::DlsSynth::kPropBankName,
              [](MemoryManager* mm) { return text(mm, kExchangedBank); });
  send([&](MemoryManager* mm) { return newExportCmd(mm, ui(), own, shared + "/Hosted.kstk"); });
}

TEST(StackExchange, EachPlaysWhatTheOtherHasExported) {
  const PluginLog log;
  const ScratchFolder shared;
  EditedInstance plugin;
  plugin.createStack();
  plugin.addModule("Qz05_MonoNote");
  const std::string exported = shared.path() + "/Plugin.kstk";
  plugin.send([&](MemoryManager* mm, entityId from) {
    return newExportCmd(mm, from, plugin.instance->getStackIds().group, exported);
  });
  // The file need not be there when send returns, so blocks are rendered until it appears. The
  // program's part imports it and must not start earlier.
  ASSERT_TRUE(within(20, [&] { return plugin.render(8), std::filesystem::exists(exported); }));

  // Runs this same executable again, with STACKS set for that one command. The quotes keep paths
  // with spaces whole, and the filter picks the program's part alone.
  const std::string program = "STACKS='" + shared.path() + "' '" +
                              std::filesystem::read_symlink("/proc/self/exe").string() +
                              "' --gtest_also_run_disabled_tests --gtest_brief=1 --gtest_filter='TheProgramsPart.*'";
  // A failed expectation over there gives a nonzero exit status, and so fails this test too.
  ASSERT_EQ(std::system(program.c_str()), 0);

  const auto import = [&](const char* file) {
    // Emptied first, so that a kGroupAdded from an earlier import cannot end the wait below.
    plugin.told.clear();
    plugin.send([&](MemoryManager* mm, entityId from) {
      return ModelEditCommand::newImportStackFromLibraryCmd(mm, String::newFromCString(mm, shared.path() + file), from,
                                                            plugin.dispatcher(), plugin.instance->getEngineEid(), 0);
    });
    plugin.waitToBeTold(kGroupAdded);
  };
  import("/Program.kstk");
  // The name expected is that of the file without its extension.
  EXPECT_EQ(plugin.instance->getStack().getName(), "Program");
  plugin.play();
  plugin.run(30000);
  // 30000 frames hold two beats of 24000: one note-on at the start and one at the second beat,
  // each allowed a small delay.
  EXPECT_THAT(framesOf(plugin.played, 0x90), testing::ElementsAre(testing::Le(16), testing::AnyOf(24000, 24008)));

  // A plug-in opens no units: their modules are silent there, and keep what they have.
  import("/Hosted.kstk");
  plugin.told.clear();
  // The state goes out and back into the same instance, so the bank name found below has outlived
  // an import and a reload.
  ASSERT_TRUE(plugin.instance->setState(plugin.instance->getState(0)));
  plugin.waitToBeTold(kGroupAdded);
  plugin.play();
  plugin.run(1024);
  EXPECT_THAT(plugin.out[0], testing::Each(0));
  const std::vector<uint8_t> state = plugin.instance->getState(0);
  // The state is binary; built from both iterators, the string also keeps what follows a zero
  // byte.
  EXPECT_THAT(std::string(state.begin(), state.end()), testing::HasSubstr(kExchangedBank));
}

}  // namespace
}  // namespace quarlo_plugin

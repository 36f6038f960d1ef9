/*
 * Runs the program with a made-up set of audio units and follows them from the browser through
 * creation to saving and loading. Commands go out as a window would send them, and the answers
 * gather in told, where the tests look for questions, errors and library parts. A unit's own state
 * travels as a preset of its module, in files next to the project or inside an exported module.
 */
#include "model/media/files/kalei_file_utils.h"
#include "model/modules/hosted/generic_au_module.h"
#include "model/rack/document/document_events.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/property.h"
#include "platform/files.h"
#include "support/application_fixture.h"
#include "support/fake_units.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using quarlo_base::ArrayList;
using quarlo_base::Integer;
using quarlo_module::GenericAuModule;

constexpr platform::UnitKind kSynth = platform::kInstrumentUnit, kEffect = platform::kEffectUnit;

// One maker with 120 synths, more than fit into one part of the browser's list, and a few units
// with special traits. None of them can be opened, so the modules have to get along without a
// running unit.
std::unique_ptr<FakeUnits> installed() {
  std::vector<FakeUnits::Unit> units;
  for (int i = 0; i < 120; ++i) {
    // The subtype has four characters, with the number in three digits: 57 becomes s057.
    const char subtype[5] = {'s', char('0' + i / 100), char('0' + i / 10 % 10), char('0' + i % 10), 0};
    units.push_back(FakeUnits::unit(kSynth, subtype, "Bigg", "Big: Synth " + std::to_string(1000 + i)));
  }
  units.push_back(FakeUnits::unit(kSynth, "lead", "Able", "Able: Lead", {0, 2, false, false, {}}));
  units.push_back(FakeUnits::unit(kSynth, "self", "Qz05", "Quarlo: Ourselves"));
  units.push_back(FakeUnits::unit(kEffect, "echo", "Able", "Able: Echo", {1, 1, false, false, {}}));
  units.push_back(FakeUnits::unit(kEffect, "dcdc", "ExSl", "ExSl: DC"));
  units.push_back(FakeUnits::unit(platform::kMusicEffectUnit, "arpe", "Meld", "Meld: Arp"));
  for (FakeUnits::Unit& unit : units) unit.opens = false;
  return std::make_unique<FakeUnits>(std::move(units));
}

class HostedUnits : public ApplicationFixture {
 protected:
  // The units are put in place before the program starts, as it receives them with its
  // surroundings.
  HostedUnits() : ApplicationFixture([](Surroundings& around) { around.units = installed(); }) {
    app->getDispatcher().setLogLevel(quarlo_base::kLogPanic);
    app->createSession("Song");
    run();
  }
  // Without this, what one test found out about the units would be known to the next, and the
  // question about buses would come out differently.
  ~HostedUnits() override { platform::removeFile(KaleiFileUtils::getPathnameForAuInfoCache()); }

  // What a window asks for; answers what came back.
  ModelEditCommand* create(const char* refString, uint32_t flags = 0, Object* arg3 = nullptr) {
    // Only what arrives after the command counts, so an earlier answer is not taken for this one.
    // Null means that nothing came back and no choice is wanted.
    const size_t before = told.size();
    send(createCommand(refString, kBeforeOutput, 1, flags, arg3));
    for (size_t i = before; i < told.size(); ++i)
      if (told[i]->getEventType() == kCreateModule) return dynamic_cast<ModelEditCommand*>(told[i].get());
    return nullptr;
  }
  GenericAuModule* last() { return lastOf(session()); }
  static GenericAuModule* lastOf(Session* session) {  // before the stack's output
    const Group* stack = session->getGroup(1);
    // The last but one, since the output closes the stack. Null if that module hosts no unit.
    return dynamic_cast<GenericAuModule*>(stack->getModule(stack->getNumModules() - 2));
  }
  void giveState(const std::string& state) {  // as a preset of the last module
    const quarlo_base::DomainScope scope(app->getEngine());
    MemoryManager* mm = app->getEngine().mm();
    last()->setIntParamById(GenericAuModule::kPresetTag, 3);
    last()->setIntParamById(GenericAuModule::kBypass, 1);
    // The slash in the name is deliberate: the state is saved as a file, and the name must survive
    // although it cannot serve as a file name as it stands.
    auto* preset = AuPresetMeta::newAuPresetMeta(mm, String::newFromCString(mm, "Dark/Hall"), -1, nullptr);
    preset->setClassInfo(state);
    last()->setAuPresetMetaForTag(3, preset);
  }
  void save(const std::string& path) { send(saveCommand(path)); }
  unsigned modules() { return session()->getGroup(1)->getNumModules(); }
  // Sends an event without arguments from the window's domain and leaves time for answers that
  // come in several parts.
  void tell(unsigned event) {
    {
      const quarlo_base::DomainScope scope(app->getUi());
      app->getUi().sendMessage(StandardMessage::newStandardMsg(app->getUi().mm(), event, ui(), dispatcher()));
      app->getUi().finishPass();
    }
    run(30);
  }
};

// The list arrives in parts of at most 50 units, and no part mixes makers: 120 synths make 50, 50
// and 20. The maker's name is what stands before the colon in the unit's name. Quarlo's own unit
// is missing from the result, and the effects are not part of this request.
TEST_F(HostedUnits, TheBrowserHearsOfThemMakerByMaker) {
  constexpr unsigned kGetSynths = 1401, kSynths = 6035;
  tell(kGetSynths);
  std::vector<std::string> parts;
  for (const auto& event : told) {
    const auto* message = dynamic_cast<PropertyChangedMessage*>(event.get());
    if (!message || message->propertyId != kSynths) continue;
    const auto* folder = as<ArrayList>(message->value.get())->get<quarlo_base::HashMap>(0);
    const auto* units = folder->get<ArrayList>(ModuleLibrary::kNodeChildren);
    const auto* first = units->get<quarlo_base::HashMap>(0);
    parts.push_back(folder->get<String>(ModuleLibrary::kNodeName)->str() + " " + std::to_string(units->size()) + " " +
                    first->get<String>(ModuleLibrary::kNodeRefString)->str() + " " +
                    first->get<String>(ModuleLibrary::kNodePluginName)->str());
  }
  EXPECT_EQ(parts, (std::vector<std::string>{"Able 1 aumu_lead_Able Lead", "Big 50 aumu_s000_Bigg Synth 1000",
                                             "Big 50 aumu_s050_Bigg Synth 1050", "Big 20 aumu_s100_Bigg Synth 1100"}));
}

// Goes through the dialogue in steps: the program asks for the possible buses, the window returns
// them, the program asks which to take, and only the reply with the choice creates a module. The
// module count shows at each step whether something was really added.
TEST_F(HostedUnits, TheUserChoosesTheBusesOfAUnitOnce) {
  constexpr unsigned kEnableCustomIoConfigs = 8015;
  const unsigned before = modules();
  EXPECT_FALSE(create("aufx_echo_Able"));  // nobody asks yet
  EXPECT_EQ(modules(), before + 1);

  // This unit raises the question even before the user has turned the option on.
  const auto* always = create("aufx_dcdc_ExSl");
  ASSERT_TRUE(always);
  EXPECT_EQ(always->getFlags(), unsigned(kMecChooseIoConfig));
  tell(kEnableCustomIoConfigs);
  EXPECT_FALSE(create("aumf_arpe_Meld"));  // whose units all have the same
  EXPECT_EQ(modules(), before + 2);

  auto* question = create("aufx_echo_Able");
  ASSERT_TRUE(question);
  const auto* unit = dynamic_cast<AudioUnitMeta*>(question->getArg3());
  ASSERT_EQ(unit->ioConfigList->size(), 2u);
  // The window reports what it found. The program answers with the list to choose from and still
  // creates nothing.
  question = create("aufx_echo_Able", kMecIoConfigsLoaded, unit->ioConfigList);
  ASSERT_TRUE(question);
  EXPECT_EQ(question->getFlags(), unsigned(kMecIoConfigList));
  EXPECT_EQ(modules(), before + 2);
  // The second of the two configurations has one channel, as the name and the port of the new
  // module confirm.
  Object* mono = as<ArrayList>(question->getArg3())->get(1);
  EXPECT_FALSE(create("aufx_echo_Able", kMecIoConfigChosen, mono));
  EXPECT_EQ(modules(), before + 3);
  const PortMeta* out = last()->getModuleMeta()->getPortMetaForParamId(GenericAuModule::kAudioOut);
  EXPECT_STREQ(out->name->getCString(), "Audio Out 1 (m)");
  EXPECT_EQ(last()->getPort(kAudioPort, kOutputPort, 0)->getPortMeta()->numChannels, 1u);

  // The buses of this unit are known by now, so the first step is skipped and the list comes at
  // once.
  EXPECT_EQ(create("aufx_echo_Able")->getFlags(), unsigned(kMecIoConfigList));  // known, from now on
  {
    const quarlo_base::DomainScope scope(app->getUi());
    // With one entry left there is no choice, and the module is created without asking.
    unit->ioConfigList->removeItemAt(1);
  }
  create("aufx_echo_Able", kMecIoConfigsLoaded, unit->ioConfigList);
  EXPECT_EQ(modules(), before + 4);  // nothing to choose from
}

// A project goes to a machine where the unit never was, from there to a third place, and back.
TEST_F(HostedUnits, AProjectKeepsTheUnitsThatAreMissing) {
  const std::string state = "<plist>only the unit knows</plist>";
  const std::string here = folder.path() + "/here", there = folder.path() + "/there", back = folder.path() + "/back";
  for (const std::string& place : {here, there, back}) platform::makeFolders(place);
  // Reads back the state files that were saved beside a project, whatever their names are.
  const auto states = [&](const std::string& place) {
    std::vector<std::string> found;
    for (const std::string& file : platform::filesBelow(place + "/Song.media/AUPresets"))
      found.push_back(platform::readFile(file, 1000).value_or(""));
    return found;
  };
  create("aufx_echo_Able");
  giveState(state);
  save(here + "/Song.kmp");
  EXPECT_EQ(states(here), std::vector<std::string>{state});

  std::string project = platform::readFile(here + "/Song.kmp", 1 << 24).value();
  // The new name is as long as the old one, 14 characters, so nothing else in the file shifts. The
  // loop ends because the replacement does not contain the old name.
  for (size_t at; (at = project.find("aufx_echo_Able")) != std::string::npos;)
    project.replace(at, 14, "aufx_echo_Gone");
  platform::writeFile(there + "/Song.kmp", project);
  platform::copyFile(here + "/Song.media", there + "/Song.media");
  app->openSession(there + "/Song.kmp");
  run();
  // The first project stays open, so the moved one is the second session.
  Session* moved = app->getEngine().getSession(1);
  ASSERT_TRUE(moved);
  const GenericAuModule* module = lastOf(moved);
  ASSERT_TRUE(module);
  EXPECT_STREQ(module->getModuleMeta()->refString->getCString(), "aufx_echo_Gone");
  // No installed unit has this reference, so the name can only come from the project itself.
  EXPECT_STREQ(module->getAuMeta()->pluginName->getCString(), "Echo");
  EXPECT_EQ(module->getIntParamById(GenericAuModule::kPresetTag), 3);
  EXPECT_EQ(module->getIntParamById(GenericAuModule::kBypass), 1);
  ASSERT_TRUE(module->getAuPresetMetaForTag(3));
  EXPECT_STREQ(module->getAuPresetMetaForTag(3)->presetName->getCString(), "Dark/Hall");

  send(closeCommand());  // only the first project is saved
  save(back + "/Song.kmp");
  EXPECT_EQ(states(back), std::vector<std::string>{state});
}

TEST_F(HostedUnits, TheUserHearsOfAStateThatHasNoPlace) {
  create("aufx_echo_Able");
  giveState("state");
  forget();
  // A plain file takes the name of the folder that the states need, which makes saving them fail.
  platform::writeFile(folder / "Song.media", "in the way");
  save(folder / "Song.kmp");
  EXPECT_EQ(count(kUserError), 1u);
  EXPECT_TRUE(session()->getChanged()) << "it is not saved";
}

// Who only copies the project to the computer on stage should not find out by ear.
TEST_F(HostedUnits, TheUserHearsOfSettingsThatWereLeftBehind) {
  create("aufx_echo_Able");
  giveState("state");
  // This unit would ask about its buses every time, so the choice is sent along to have the module
  // at once.
  create("aufx_dcdc_ExSl", kMecIoConfigChosen);
  giveState("state");
  save(folder / "Song.kmp");
  // Two errors are for the two units. The folder is removed after the first round, and the second
  // round adds one error for the lost settings of both.
  for (const unsigned errors : {2, 3}) {  // the units themselves are missing, too
    send(closeCommand());
    forget();
    app->openSession(folder / "Song.kmp");
    run();
    EXPECT_EQ(count(kUserError), errors);
    std::filesystem::remove_all(folder / "Song.media");
  }
}

// The state must be inside the exported file, since no project and no folder beside one is
// involved.
TEST_F(HostedUnits, AFileOfAModuleKeepsTheStateOfItsUnit) {
  const std::string state = "<plist>only the unit knows</plist>", path = folder / "Echo.kmod";
  create("aufx_echo_Able");
  giveState(state);
  {
    const quarlo_base::DomainScope scope(app->getDispatcher());
    ASSERT_TRUE(last()->olh_exportModule(&app->getDispatcher(), path, false));
  }
  // With the original gone, the module found after the import can only be the one from the file.
  send(deleteCommand(last()));
  send([&](MemoryManager* mm) {
    return ModelEditCommand::newImportModuleCmd(mm, String::newFromCString(mm, path), ui(), dispatcher(),
                                                session()->getGroup(1)->getEntityId(), 0);
  });
  ASSERT_TRUE(last());
  const AuPresetMeta* preset = last()->getAuPresetMetaForTag(3);
  ASSERT_TRUE(preset && preset->getClassInfo());
  EXPECT_EQ(*preset->getClassInfo(), state);
}

}  // namespace
}  // namespace quarlo_model

// Modules go from stack to stack as files, with all that belongs to them.
#include <sys/resource.h>

#include <csignal>

#include "model/media/recordings/sample_events.h"
#include "model/rack/document/document_events.h"
#include "model/rack/module/module_type.h"
#include "model/runtime/base/notifications.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/osc_event.h"
#include "platform/files.h"
#include "platform/sound_file.h"
#include "support/application_fixture.h"
#include "support/child_process.h"
#include "support/test_files.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using quarlo_base::DomainScope;
using quarlo_base::EntityRef;

// Stands for a module that owns a sample file. It hands its path to whatever walks, copies or
// relocates it, and keeps what comes back when audio has been read.
class OneShot final : public ModuleType<OneShot> {
 public:
  static constexpr ModuleDecl kClass{typeCode("tsht"), "OneShot", "OneShot", "One Shot", "Test_OneShot"};
  enum Param : unsigned { kVolume = 437, kSteps = 21, kTargetModule = kModuleIdParam };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kVolume, "Volume", kPfAssignable, 0, 2, 1), intParam(kSteps, "Steps", kPfList, 0, 10, 5, 4),
              intParam(kTargetModule, "ModuleId", 0, 0, 10000, 0)});
  static constexpr std::array<PortDecl, 0> kPorts{};
  void fields(Fields& f) override {
    ModuleType::fields(f);
    f.segment();
    f.ref(sample);
  }
  void subObjects(Fields& f) override {
    ModuleType::subObjects(f);
    f.ref(sample);
  }
  // Makes a new string in this module's own memory manager instead of sharing the source's. A
  // source without a sample clears the one held here.
  void copyFrom(Object* source) override {
    ModuleType::copyFrom(source);
    const String* other = as<OneShot>(source)->sample;
    sample = other ? String::newFromCString(mm(), other->view()) : nullptr;
  }
  // The callback gets the present path and its answer replaces it, which is how the path can
  // change when files are moved.
  void manageAudioFilePaths(const ManagePath& manage) override { sample = manage(sample); }
  void handleEvent(Event* event) override {
    // Only the answer to haveAudioFilesRead is taken here. The base has to see all other events,
    // or the module would lose its usual behaviour.
    if (event->getEventType() != kReadAudioFile) return ModuleType::handleEvent(event);
    auto* message = as<StandardMessage>(event);
    // Stays null if the message carries something other than audio, which the test would notice.
    audio = dynamic_cast<MediaBufferAudio*>(message->getValue());
    request = as<ArrayList>(message->getArg())->get<ParamValueArray>(0);
  }
  Ref<MediaBufferAudio> audio;
  Ref<ParamValueArray> request;
  Ref<String> sample;
};

// Each test begins with a module that has itself been through a file: the constructor exports one
// as First.kmod, removes it and imports that file into stack 1.
class ModuleExports : public ApplicationFixture {
 protected:
  static void SetUpTestSuite() {
    // The type has to be registered before a file can name it, and once for the suite is enough.
    addObjectMetas(std::vector{OneShot::newMeta()});
    OneShot::createModuleMeta();
  }
  ModuleExports() {
    app->createSession("Song");
    run();
    // This is no real audio. The bytes are only compared, to tell whether the file came along.
    platform::writeFile(path("Kick.wav"), "deep");
    {
      const DomainScope scope(app->getDispatcher());
      const Ref<OneShot> first = OneShot::newModule(app->getDispatcher().mm());
      first->sample = String::newFromCString(first->mm(), path("Kick.wav"));
      EXPECT_TRUE(first->olh_exportModule(&app->getDispatcher(), path("First.kmod"), false));
      first->removeFromDomain();
    }
    module = import("First.kmod", 1);
  }
  std::string path(const std::string& name) const { return folder / name; }

  OneShot* import(const std::string& file, unsigned stack) {
    send([&](MemoryManager* mm) {
      return ModelEditCommand::newImportModuleCmd(mm, String::newFromCString(mm, path(file)), ui(), dispatcher(),
                                                  session()->getGroup(stack)->getEntityId(), 0);
    });
    const Group* group = session()->getGroup(stack);
    // Gives null if the module there is of another type, so tests assert the pointer before they
    // use it.
    return dynamic_cast<OneShot*>(group->getModule(group->getNumModules() - 2));  // before the stack's output
  }
  // As the window does; answers what came back.
  unsigned exported(const std::string& file, bool zip = false) {
    // Clears messages of earlier exports, as the answer below is found by counting those that
    // arrived.
    forget();
    send([&](MemoryManager* mm) {
      ArrayList* arguments = ArrayList::newArray(mm);
      arguments->add(String::newFromCString(mm, path(file)));
      arguments->add(Integer::newInteger(mm, zip));
      auto* command =
          OfflineCommand::newOfflineCmd(mm, ui(), app->getEngine().getEntityId(), app->getEngine().getEntityId(),
                                        kOlExportModule, arguments, EntityRef::newEntityRef(mm, module->getEntityId()));
      // Without the flag nothing would be asked to return to the sender, and the answer is read
      // from what returns.
      command->setFlags(kOcfReturnToSender);
      return command;
    });
    // Gives the message type if one of that type arrived and 0 otherwise, so the larger of the two
    // is the answer, and 0 means that nothing came back.
    const auto cameBackAs = [this](unsigned type) { return count(type) ? type : 0; };
    return std::max(cameBackAs(kOlExportModuleDone), cameBackAs(kOlExportModule));
  }
  // A full controller value takes the volume to its maximum of 2, and the address takes step 3 to
  // 10. As this changes the module, expectValues has to be called first.
  void expectAssignmentsOf(StandardModule* other) {
    const DomainScope scope(app->getEngine());
    MemoryManager* mm = other->mm();
    const auto play = [&](Event* event) {
      app->getEngine().getNotificationManager().notifyEventLocal(event, app->getEngine().getEntityId());
    };
    play(MidiEvent::newCcEvent(mm, 2, 7, 1));
    EXPECT_FLOAT_EQ(other->getFloatParamById(OneShot::kVolume), 2);
    play(OscEvent::newOscEvent(mm, "/steps/3", 1.f));
    EXPECT_EQ(other->getIntParamById(OneShot::kSteps, 3), 10);
  }

  OneShot* module = nullptr;
};

TEST_F(ModuleExports, TakeValuesAssignmentsCommentAndSampleAlong) {
  ASSERT_TRUE(module);
  {
    const DomainScope scope(app->getEngine());
    session()->getGroup(1)->snapshotPreset();
    // The change of preset is only queued. It takes the run() below to make preset 1 the current
    // one, so that the edits that follow go into the second preset and not the first.
    session()->getGroup(1)->queueNextPresetNum(1);
  }
  run();
  ASSERT_EQ(module->currPresetNum(), 1u);
  {
    const DomainScope scope(app->getEngine());
    MemoryManager* mm = module->mm();
    module->setFloatParamById(OneShot::kVolume, 0.25f);
    module->setIntParamById(OneShot::kSteps, 2, 9);
    // Refers to a module by id, which means something only among the modules it was set for. The
    // copy is expected to have 0 instead.
    module->setIntParamById(OneShot::kTargetModule, 1);
    module->comment = String::newFromCString(mm, "for the chorus");
    module->learnMidiAssignForParam(MidiEvent::newCcEvent(mm, 2, 7, 0.f), OneShot::kVolume, 0);
    module->learnOscAssignForParam(OscEvent::newOscEvent(mm, "/steps/3", 0.f), OneShot::kSteps, 3);
  }
  // Noted before the export, which handles the paths of samples and must leave this module's own
  // as it was.
  const std::string ownSample = module->audioFileFor(module->sample);
  ASSERT_EQ(exported("Bass.kmod", true), kOlExportModuleDone);
  EXPECT_TRUE(platform::factsOf(path("Bass.zip")).exists);
  EXPECT_EQ(module->numPresets(), 2u);
  EXPECT_EQ(module->audioFileFor(module->sample), ownSample) << "the module goes on with its own";
  // With the first sample and the media of the first export gone, a copy can get its sample only
  // from what the export of Bass.kmod stored.
  platform::removeFile(path("Kick.wav"));
  platform::removeFile(path("First.media"));

  const auto expectValues = [&](const StandardModule* other) {
    EXPECT_FLOAT_EQ(other->getFloatParamById(OneShot::kVolume), 0.25f);
    EXPECT_EQ(other->getIntParamById(OneShot::kSteps, 2), 9);
    EXPECT_TRUE(other->comment && other->comment->equals("for the chorus"));
  };
  OneShot* copy = import("Bass.kmod", 0);
  ASSERT_TRUE(copy);
  // The name is that of the file, without its ending.
  EXPECT_STREQ(copy->nameText(), "Bass");
  expectValues(copy);
  EXPECT_EQ(copy->getIntParamById(OneShot::kTargetModule), 0) << "nor does it move a stranger";
  EXPECT_EQ(contentOf(copy->audioFileFor(copy->sample)), "deep");
  expectAssignmentsOf(copy);

  // Another module of the type takes the settings over, one of another type refuses them.
  OneShot* other = import("First.kmod", 0);
  ASSERT_TRUE(other);
  StandardModule* stranger = session()->getMasterClock();
  // Makes sure that an error found below comes from one of the two loads.
  forget();
  for (StandardModule* taker : {as<StandardModule>(other), stranger})
    send([&](MemoryManager* mm) {
      return ModelEditCommand::newLoadModuleSettingsCmd(mm, String::newFromCString(mm, path("Bass.kmod")), ui(),
                                                        dispatcher(), taker->getEntityId());
    });
  expectValues(other);
  expectAssignmentsOf(other);
  // The refused file must leave no trace, and the comment would be the plainest one.
  EXPECT_FALSE(stranger->comment);
  const auto* refused = find<StandardMessage>(kUserError);
  ASSERT_TRUE(refused);
  EXPECT_EQ(as<String>(refused->getValue())->str(), "That module settings file cannot be loaded into this module!\n");
}

TEST_F(ModuleExports, AFullDiskKeepsTheOldFile) {
  ASSERT_TRUE(module);
  ASSERT_EQ(exported("Bass.kmod"), kOlExportModuleDone);
  const std::string old = contentOf(path("Bass.kmod"));
  // The size limit holds for a whole process, so it is set in a child. The parent can go on
  // writing files afterwards.
  ChildProcess child([&] {
    // By default this signal ends the process. When it is ignored, the write that passes the limit
    // fails with an error that the export can deal with.
    signal(SIGXFSZ, SIG_IGN);
    // Half the old size lets the export begin and then stops it midway, the moment at which a file
    // overwritten in place would be damaged.
    const rlimit limit{old.size() / 2, old.size() / 2};
    setrlimit(RLIMIT_FSIZE, &limit);
    const DomainScope scope(app->getDispatcher());
    // A successful export answers true, which would make the exit status 1. The child therefore
    // succeeds only if the export reported failure.
    _exit(module->olh_exportModule(&app->getDispatcher(), path("Bass.kmod"), false));
  });
  EXPECT_TRUE(child.succeeds());
  EXPECT_EQ(contentOf(path("Bass.kmod")), old);
  // This folder was not created, so the command returns under its own type and not as done.
  EXPECT_EQ(exported("gone/Bass.kmod"), kOlExportModule) << "it comes back as it was sent";
}

TEST_F(ModuleExports, HaveTheirSamplesRead) {
  int status = 0;
  const float level[] = {0.5f, 0.5f, 0.5f};
  const float* channels[] = {level};
  {
    // The block ends the life of the file object before the export needs the finished file. It
    // holds one channel with three frames at a rate of 22050.
    const auto file =
        platform::SoundFile::create(path("Snare.wav"), platform::SoundContainer::wave, 1, 16, 22050, status);
    EXPECT_EQ(file->write(channels, 3), 0);
  }
  ASSERT_TRUE(module);
  {
    const DomainScope scope(app->getEngine());
    module->sample = String::newFromCString(module->mm(), path("Snare.wav"));
  }
  ASSERT_EQ(exported("Bass.kmod"), kOlExportModuleDone);
  OneShot* copy = import("Bass.kmod", 0);
  ASSERT_TRUE(copy);
  {
    const DomainScope scope(app->getEngine());
    ArrayList* paths = ArrayList::newArray(copy->mm());
    // The list gets a clone, so that it does not share the module's own string.
    paths->add(copy->sample->clone());
    copy->haveAudioFilesRead(paths, {.buffer = 3});
  }
  // Reading happens after the request. The result reaches handleEvent during this run.
  run();
  ASSERT_TRUE(copy->audio);
  EXPECT_EQ(copy->audio->frames(0).size(), 3u);
  // The buffer number given with the request comes back at place 2, which lets a module tell
  // several requests apart. Place 0 has the sample rate of the file.
  EXPECT_EQ(copy->request->get(2).asInt(), 3);
  EXPECT_FLOAT_EQ(copy->request->get(0).asFloat(), 22050);
  // The audio and the request came to the module in the engine, so the references are let go
  // within that domain.
  const DomainScope scope(app->getEngine());
  copy->audio = nullptr;
  copy->request = nullptr;
}

}  // namespace
}  // namespace quarlo_model

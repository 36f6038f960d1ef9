/*
 * Takes whole projects through creating, saving, closing and reopening, and checks what the user
 * is told when a file is unusable. Commands go to the dispatcher, which reads or writes the file
 * and hands the objects to the engine; the tests then look at the engine's session and at the
 * events that came back. Several tests compare the number of entities in the dispatcher before and
 * after, since it should keep none of those it hands over. Damaged, foreign or older files are
 * made by writing them directly or by editing the text of a saved one.
 */
#include "model/media/files/file_header.h"
#include "model/modules/sequencers/param_ids.h"
#include "model/rack/document/document_events.h"
#include "model/rack/stack_io/placeholder.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/property.h"
#include "platform/files.h"
#include "support/application_fixture.h"
#include "support/realtime_guard.h"
#include "support/test_files.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using quarlo_base::EntityRef;

class ProjectTest : public ApplicationFixture {
 protected:
  std::string path(const char* name) const { return folder.path() + "/" + name; }
  void create() {
    app->createSession("Song");
    run();
  }
  void open(const std::string& file) {
    app->openSession(file);
    run();
  }
  void save(const std::string& file) { send(saveCommand(file)); }
  void close() { send(closeCommand()); }
  void addModule(const char* refString, unsigned stack = 1) { send(createCommand(refString, kBeforeOutput, stack)); }
  void request(unsigned type, const std::string& name, std::vector<int> numbers = {}) {
    // Needs an open project, whose id becomes the parent of the request. It is read before the
    // command is built.
    const entityId parent = session()->getEntityId();
    send([&](MemoryManager* mm) {
      auto* command = ModelEditCommand::newEditCmd(mm, type, ui(), dispatcher());
      command->setItemName(String::newFromCString(mm, name));
      command->setParentEid(parent);
      auto* list = quarlo_base::ArrayList::newArray(mm);
      for (const int n : numbers) list->add(quarlo_base::Integer::newInteger(mm, n));
      command->setArg(list);
      return command;
    });
  }
  // The command names the stack by a reference to its entity id, and the file is the only
  // argument.
  void exportStack(size_t stack, const std::string& file) {
    send([&](MemoryManager* mm) {
      ArrayList* arguments = ArrayList::newArray(mm);
      arguments->add(String::newFromCString(mm, file));
      return OfflineCommand::newOfflineCmd(mm, ui(), app->getEngine().getEntityId(), {}, kOlExportGroup, arguments,
                                           EntityRef::newEntityRef(mm, session()->getGroup(stack)->getEntityId()));
    });
  }
  size_t entitiesHere() { return app->getDispatcher().getDirectory().size(); }
};

TEST_F(ProjectTest, ComesBackFromItsFileAsItWas) {
  create();
  // Counted after the project exists but before the module is added, so that neither the module
  // nor the reading of the file may raise it.
  const size_t before = entitiesHere();
  addModule("Qz05_EnvFollower");
  ASSERT_EQ(session()->getGroup(1)->getNumModules(), 6u);
  save(path("Song.kmp"));
  // The two ways to save announce themselves with different events, so each is counted separately.
  EXPECT_EQ(count(kOlSaveSessionDone), 1u);
  send([&](MemoryManager* mm) {  // the other way to save
    return ModelEditCommand::newSaveSessionCmd(mm, String::newFromCString(mm, path("Song.kmp")), ui(), dispatcher(),
                                               session()->getEntityId(), 0);
  });
  EXPECT_EQ(count(kFileSaveDone), 1u);
  close();
  // Makes sure the old session is gone, or the checks below could pass without the file being
  // read.
  ASSERT_EQ(session(), nullptr);
  open(path("Song.kmp"));
  ASSERT_TRUE(session());
  const Group* stack = session()->getGroup(1);
  // The stack holds six modules: the added one at index 4, the output behind it, and at index 2 an
  // empty slot that must remember what it is for.
  ASSERT_EQ(stack->getNumModules(), 6u);
  EXPECT_STREQ(stack->getModule(4)->nameText(), "Envelope Follower");
  EXPECT_EQ(dynamic_cast<quarlo_module::Placeholder*>(stack->getModule(2))->placeholderType,
            unsigned(quarlo_module::kSoundSourceSlot));
  EXPECT_TRUE(stack->getModule(4)->isInRenderLoop());
  EXPECT_EQ(entitiesHere(), before) << "the dispatcher keeps nothing of what it hands over";
}

TEST_F(ProjectTest, ASaveThatFailsIsNotAnnouncedAsDone) {
  create();
  // A plain file stands where the path below needs a folder, so the save cannot succeed.
  platform::writeFile(path("file"), "no folder");
  send([&](MemoryManager* mm) {
    return ModelEditCommand::newSaveSessionCmd(mm, String::newFromCString(mm, path("file/Song.kmp")), ui(),
                                               dispatcher(), session()->getEntityId(), 0);
  });
  EXPECT_EQ(count(kUserError), 1u);
  EXPECT_EQ(count(kFileSaveDone), 0u);
}

TEST_F(ProjectTest, ComesAndGoesWithoutSystemCallsOnTheRenderThread) {
  create();
  for (int i = 0; i < 4; ++i) addModule("Qz05_MonoNote");
  save(path("Song.kmp"));
  // Stands between the sound device and the engine and counts the faults that occur during render.
  // The scope ends with each block, so work done between blocks is not counted.
  struct Guarded final : platform::AudioClient {
    void render(const platform::AudioBlock& block) noexcept override {
      const RealtimeScope realtime(faults);
      engine->render(block);
    }
    AppEngine* engine;
    RealtimeFaults faults;
  } guarded;
  guarded.engine = &app->getEngine();
  // The guarded device takes over only after the project is built and saved; the test is about
  // closing and opening.
  device = std::make_unique<platform::ManualAudio>(guarded, 2, 2, 48000);
  for (int i = 0; i < 3; ++i) {
    close();
    open(path("Song.kmp"));
    // Fifty more passes, so that work spread over several passes after opening also runs under the
    // guard.
    run(50);
    ASSERT_TRUE(session());
  }
  EXPECT_EQ(guarded.faults.total(), 0);
}

TEST_F(ProjectTest, ManyStacksStartAndCloseOverManyPasses) {
  const std::string path = folder.path() + "/Song.kmp";
  app->createSession("Song");
  run();
  // Each round adds one copy of stack 1 until there are 40, enough that starting and closing them
  // cannot fit into one pass.
  while (session()->getNumGroups() < 40)
    send([this](MemoryManager* mm) {
      return ModelEditCommand::newDuplicateGroupCmd(mm, ui(), session()->getEntityId(),
                                                    session()->getGroup(1)->getEntityId(), 0);
    });
  send(saveCommand(path));

  const quarlo_model::AppEngine& engine = app->getEngine();
  // Counts the passes for which the engine holds back its events. The limit of 1000 ends the loop
  // should the lock stay on, and the test goes on instead of hanging.
  const auto passesWhileBusy = [&] {
    unsigned passes = 0;
    for (; app->getEngine().eventHandlerLocked() && passes < 1000; ++passes) run(1);
    return passes;
  };
  // The session leaves the engine's list at once, while taking its stacks apart keeps the engine
  // busy for more than one pass.
  send(closeCommand());
  EXPECT_EQ(engine.getNumSessions(), 0u);
  EXPECT_GT(passesWhileBusy(), 1u);

  // Single passes are run here, so that counting begins as soon as the session appears and its
  // stacks are still being started.
  app->openSession(path);
  while (!engine.getNumSessions()) run(1);
  EXPECT_GT(passesWhileBusy(), 5u);
  ASSERT_EQ(session()->getNumGroups(), 40u);
  for (unsigned i = 0; i < 40; ++i) EXPECT_TRUE(session()->getGroup(i)->isInRenderLoop()) << i;
}

TEST_F(ProjectTest, ThePreviewPlaysWhateverProjectIsClosed) {
  // A steady level of 0.5 for 4800 frames, a tenth of a second at 48000. The threshold of 0.1
  // below leaves room for a change in gain.
  const std::string tone = writeSoundFile(path("tone.wav"), std::vector<float>(4800, 0.5f), 48000);
  const auto loudest = [&] {
    {
      quarlo_base::Domain& window = app->getUi();
      const quarlo_base::DomainScope scope(window);
      for (const unsigned type : {kPreviewLoadFile, kPreviewPlay})
        window.sendMessage(StandardMessage::newStandardMsg(window.mm(), type, ui(), app->getEngine().getEntityId(),
                                                           nullptr, String::newFromCString(window.mm(), tone)));
      window.finishPass();
    }
    float peak = 0;
    // One pass at a time, as the output holds the latest pass only and the short tone would be
    // missed by looking once at the end.
    for (int i = 0; i < 100; ++i) {
      run(1);
      for (const float sample : device->output(0)) peak = std::max(peak, std::abs(sample));
    }
    return peak;
  };
  create();
  EXPECT_GT(loudest(), 0.1f);
  close();
  EXPECT_GT(loudest(), 0.1f);
}

TEST_F(ProjectTest, StacksComeFromOtherProjectsAndFromTheLibrary) {
  create();
  send([&](MemoryManager* mm) {
    return ModelEditCommand::newCreateGroupCmd(mm, String::newFromCString(mm, "Bass"), ui(), dispatcher(),
                                               session()->getEntityId(), -1, kStandardStack, 0);
  });
  ASSERT_EQ(session()->getNumGroups(), 3u);
  save(path("Other.kmp"));
  // Taken with the extra stack already there, so the count stands for a dispatcher at rest.
  const size_t before = entitiesHere();

  // The request to import has to follow this one, which reads the file and answers with the stacks
  // to choose from.
  request(kPreImportStacks, path("Other.kmp"));
  auto* found = find<ModelEditCommand>(kStacksToImport);
  ASSERT_TRUE(found);
  // There is no stack 7, and stack 2 is asked for twice. What remains is 2 and then 1, so three
  // stacks become five, in the order of the request and not of the file.
  request(kImportStacks, path("Other.kmp"), {2, 7, 2, 1});
  ASSERT_EQ(session()->getNumGroups(), 5u);
  EXPECT_STREQ(session()->getGroup(3)->nameText(), "Bass");
  EXPECT_STREQ(session()->getGroup(4)->nameText(), "Stack 1");
  EXPECT_TRUE(session()->getGroup(4)->isInRenderLoop());
  EXPECT_EQ(entitiesHere(), before);

  request(kImportStacks, path("Other.kmp"), {0});  // the choice is over
  EXPECT_EQ(session()->getNumGroups(), 5u);

  send([&](MemoryManager* mm) {
    auto* command = ModelEditCommand::newDuplicateGroupCmd(mm, ui(), session()->getEntityId(),
                                                           session()->getGroup(3)->getEntityId(), 0);
    return command;
  });
  // The copy is added at the end, although its original is stack 3.
  ASSERT_EQ(session()->getNumGroups(), 6u);
  EXPECT_STREQ(session()->getGroup(5)->nameText(), "Bass Copy");
  EXPECT_EQ(entitiesHere(), before);
  // Inserting into the set fails for an id already seen, so this covers the whole project: neither
  // an imported nor a copied module may share an id with another.
  std::set<unsigned> ids;
  for (unsigned i = 0; i < 6; ++i)
    for (unsigned k = 0; k < session()->getGroup(i)->getNumModules(); ++k)
      EXPECT_TRUE(ids.insert(session()->getGroup(i)->getModule(k)->getModuleId()).second) << i << " " << k;
}

TEST_F(ProjectTest, AnArmedStackStaysSoWhereItsTakesHaveAPlace) {
  create();
  save(path("Song.kmp"));
  inEngine([&] {
    Group* stack = session()->getGroup(1);
    stack->setProperty(kGroupMidiRecEnable, 0, quarlo_base::Integer::newInteger(stack->mm(), 1), nullptr);
  });
  exportStack(1, path("Armed.kstk"));
  // The first round imports into the project saved above, which has a file and so a place for
  // takes. The create() at the end of the round leaves a new project without a file for the
  // second.
  for (const int hasPlace : {1, 0}) {
    request(kImportStackFromLibrary, path("Armed.kstk"));
    ASSERT_EQ(session()->getNumGroups(), 3u);
    inEngine([&] {
      const Object* armed = session()->getGroup(2)->getProperty(kGroupMidiRecEnable, 0, nullptr);
      EXPECT_EQ(as<const quarlo_base::Integer>(armed)->getIntValue(), hasPlace);
    });
    close();
    create();
  }
}

TEST_F(ProjectTest, FilesThatCannotBeReadAreExplained) {
  create();
  // Writes a project file piece by piece: the code, a header with the given version and build,
  // then any number of sessions, even none. This gives files that the program itself would not
  // save.
  const auto write = [&](const char* name, unsigned version, float build, int sessions) {
    const quarlo_base::DomainScope scope(app->getDispatcher());
    MemoryManager* mm = app->getDispatcher().mm();
    quarlo_base::TextFileObjectOutputStream out(path(name));
    out.writeMagicNumber(typeCode("kpt1"));
    out.writeObject(FileHeader::newFileHeader(mm, version, 40000, 0, build));
    for (int i = 0; i < sessions; ++i) {
      Session* session = Session::newSession(mm, String::newFromCString(mm, "S" + std::to_string(i)));
      session->addGroup(Group::newGroup(mm, String::newFromCString(mm, "G")));
      out.writeObject(session);
      // The sessions belong to the dispatcher's domain while they are written; left there, they
      // would spoil the entity counts.
      session->removeFromDomain();
    }
    EXPECT_EQ(out.close(), 0);
  };
  // An older version with two sessions, which still opens; version 400 with two different builds,
  // which are refused with different texts; and a file without a session.
  write("two.kmp", 399, 207, 2);
  write("later.kmp", 400, 207, 1);
  write("newer.kmp", 400, 300, 1);
  write("none.kmp", 300, 207, 0);
  platform::writeFile(path("text.kmp"), "Dear diary");
  const size_t before = entitiesHere();

  open(path("two.kmp"));
  // The stored names are S0 and S1, so "two" can only come from the file name.
  EXPECT_STREQ(app->getEngine().getSession(1)->nameText(), "two") << "as the file is called";
  EXPECT_EQ(entitiesHere(), before);
  const struct {
    const char* file;
    const char* text;
  } kCases[] = {{"later.kmp", "a later version of Kaleidorum"},
                {"newer.kmp", "newer version of Kaleidorum (Build: 300.0"},
                {"none.kmp", "please contact Quarlo"},
                {"text.kmp", "please contact Quarlo"},
                {"missing.kmp", "please contact Quarlo"}};
  for (const auto& c : kCases) {
    // Drops the events of the file before, so that the message found belongs to this one.
    forget();
    open(path(c.file));
    auto* message = find<StandardMessage>(kUserError);
    ASSERT_TRUE(message) << c.file;
    EXPECT_NE(as<String>(message->getValue())->str().find(c.text), std::string::npos) << c.file;
    EXPECT_EQ(count(kAddSession), 0u);
    EXPECT_EQ(entitiesHere(), before) << c.file;
    // The reader may have begun on a project before it gave up, so the default scope has to be
    // back at 0.
    EXPECT_EQ(app->getDispatcher().getDirectory().getDefaultScope(), 0u);
  }
}

TEST_F(ProjectTest, WhatADamagedOneLacksIsTold) {
  create();
  save(path("Song.kmp"));
  save(path("Song.kmp"));  // which keeps the first one
  const std::string whole = platform::readFile(path("Song.kmp"), 1 << 24).value();
  // Replaces the file while the project is open, then closes and reopens it, and returns what the
  // user is told, or nothing if there was no message. At most one message is allowed for each
  // opening.
  const auto complaint = [&](const std::string& content, bool opens) {
    platform::writeFile(path("Song.kmp"), content);
    close();
    // Comes after the close, so that only messages from opening the file are left to be found.
    forget();
    open(path("Song.kmp"));
    EXPECT_EQ(session() != nullptr, opens);
    EXPECT_LE(count(kUserError), 1u);
    const auto* message = find<StandardMessage>(kUserError);
    return message ? as<String>(message->getValue())->str() : "";
  };
  EXPECT_EQ(complaint(whole, true), "");
  // Finds the last line that begins with this mark. The cut runs from the line break before it up
  // to the one after it, so exactly one line disappears and its neighbours stay whole.
  const size_t module = whole.rfind("\n\"gin "), end = whole.find('\n', module + 1);
  ASSERT_NE(module, std::string::npos);
  // With one object missing the project still opens, but the user is told and pointed to the kept
  // copy.
  const std::string lacking = complaint(whole.substr(0, module) + whole.substr(end), true);
  EXPECT_NE(lacking.find("is damaged"), std::string::npos) << lacking;
  EXPECT_NE(lacking.find(path("Song.media/AutoSave")), std::string::npos) << lacking;
  // Without its last 100 bytes the file ends in the middle, and no project may come of it.
  const std::string cut = complaint(whole.substr(0, whole.size() - 100), false);
  EXPECT_NE(cut.find("There was an error reading"), std::string::npos) << cut;
}

TEST_F(ProjectTest, AFileThatHoldsNoStackOrModuleIsTold) {
  create();
  platform::writeFile(path("text"), "Dear diary");
  for (const unsigned type : {kImportStackFromLibrary, kImportModule}) {
    // Each kind of request must complain for itself, exactly once.
    forget();
    request(type, path("text"));
    EXPECT_EQ(count(kUserError), 1u) << type;
  }
}

// Older programs wrote three decimals: after 20 seconds a sequence of sixths was late.
TEST_F(ProjectTest, AnOlderOneKeepsTime) {
  create();
  addModule("Qz05_MonoNote");
  const auto rate = [this] {
    const Group* stack = session()->getGroup(1);
    return stack->getModule(stack->getNumModules() - 2)->getFloatParamById(quarlo_module::kSeqBeatsPerStepID);
  };
  // The mode is set on the engine's own module; the rate that follows from it is read after a run
  // and has to be a sixth before the file is worth editing.
  inEngine([&] {
    Group* stack = session()->getGroup(1);
    constexpr int kSixth = 5;
    stack->getModule(stack->getNumModules() - 2)->setIntParamById(quarlo_module::kSeqClockDivModeID, kSixth);
  });
  run();
  ASSERT_EQ(rate(), 1 / 6.f);
  save(path("Song.kmp"));
  std::string text = platform::readFile(path("Song.kmp"), 1 << 24).value();
  const std::string exact = "0:0.16666667,";
  ASSERT_NE(text.find(exact), std::string::npos);
  // Puts the rounded number in every place. The loop ends because the new text no longer contains
  // the one searched for.
  for (size_t at; (at = text.find(exact)) != std::string::npos;) text.replace(at, exact.size(), "0:0.167,");
  platform::writeFile(path("Song.kmp"), text);
  close();
  open(path("Song.kmp"));
  // The comparison is exact on purpose. With 0.167 each step would be about 0.00033 beats too
  // long, and 240 steps would drift by 0.08 beats.
  EXPECT_EQ(rate(), 1 / 6.f);
}

// What a long evening does.
TEST_F(ProjectTest, AThousandProjectsLeaveNothingBehind) {
  // Counts the open files of this process. Reading the folder may itself hold one open, but both
  // counts include it alike.
  const auto openFiles = [] { return platform::entriesOf("/proc/self/fd").size(); };
  create();
  save(path("Song.kmp"));
  const auto round = [&] {
    open(path("Song.kmp"));
    {
      // Marks the project as changed, so that each round also closes one with unsaved changes.
      const quarlo_base::DomainScope scope(app->getEngine());
      session()->setChangedWithNotify();
    }
    close();
    forget();
  };
  close();
  // Twenty rounds first, so that whatever is allocated once and then kept is already there when
  // the counts are taken.
  for (int i = 0; i < 20; ++i) round();
  const size_t blocks[] = {app->getDispatcher().mm()->numLiveBlocks(), app->getEngine().mm()->numLiveBlocks()};
  const size_t entities = entitiesHere(), engineEntities = app->getEngine().getDirectory().size(), files = openFiles();
  // One block, entity or file left behind in each round would show as a difference of 1000.
  for (int i = 0; i < 1000; ++i) round();
  EXPECT_EQ(app->getDispatcher().mm()->numLiveBlocks(), blocks[0]);
  EXPECT_EQ(app->getEngine().mm()->numLiveBlocks(), blocks[1]);
  EXPECT_EQ(entitiesHere(), entities);
  EXPECT_EQ(app->getEngine().getDirectory().size(), engineEntities);
  EXPECT_EQ(openFiles(), files);
}

}  // namespace
}  // namespace quarlo_model

/*
 * Tests that a project survives being saved, archived, moved, recovered and interrupted, together
 * with the samples that it refers to. The fixture puts projects into a scratch folder, saves the
 * open session there and reads files back as second sessions in the same domain. A sample's path
 * goes through manageAudioFilePaths() in the module, and loaded() reports where it leads after
 * loading and what the file there contains. Most sample files hold one short word, so a mix-up
 * shows in the expected string.
 */
#include "model/rack/document/project_file.h"

#include <sys/resource.h>

#include <regex>

#include "model/media/files/file_header.h"
#include "model/rack/document/kalei_file.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/events/file_message.h"
#include "model/runtime/events/midi_event.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/system.h"
#include "platform/zip.h"
#include "support/child_process.h"
#include "support/project_fixture.h"
#include "support/scratch_folder.h"
#include "support/test_files.h"

using namespace quarlo_model;
using quarlo_event::FileMessage;

namespace {

// A module with a sample, which follows the project's file.
class SampleHolder final : public ModuleType<SampleHolder> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("smpl"), "SampleHolder", "SampleHolder"}, "Sample", "Test_SampleHolder"};
  enum Param : unsigned { kSteps = 21 };
  static constexpr auto kParams = extend(StandardModule::kParams, {intParam(kSteps, "Steps", 0, 0, 10, 5)});
  static constexpr PortDecl kPorts[] = {{"CV Out", kCvPort, kOutputPort, 0, 0}};
  void fields(Fields& f) override {
    ModuleType::fields(f);
    f.segment();
    f.ref(sample);
  }
  void subObjects(Fields& f) override {
    ModuleType::subObjects(f);
    f.ref(sample);
  }
  // The callback returns the path to hold from now on, so the stored text can change. Tests ask
  // file() for the place of the sample rather than reading the member.
  void manageAudioFilePaths(const ManagePath& manage) override { sample = manage(sample); }
  std::string file() const { return audioFileFor(sample); }
  Ref<String> sample;
};

// Moves every number of an object off its value.
class Scramble : public Fields {
  void u32(uint32_t& v) override { ++v; }
  void s32(int32_t& v) override { ++v; }
  // Halves and quarters are exact in binary, so the steps themselves add no rounding that a text
  // file could lose.
  void f32(float& v) override { v += 0.5f; }
  void f64(double& v) override { v += 0.25; }
  // The added text has quotes, a comma and a caret, which the text format itself uses between its
  // fields. A writer that doesn't escape them would break the record.
  void text(quarlo_base::PoolText& t) override { t += ", \"also\": ^this"; }
};

class ProjectFiles : public ProjectFixture {
 protected:
  static void SetUpTestSuite() {
    // This static function hides the one of the base, which therefore has to be called by hand.
    ProjectFixture::SetUpTestSuite();
    addObjectMetas(std::vector{SampleHolder::newMeta()});
    SampleHolder::createModuleMeta();
  }
  std::string path(const std::string& name) const { return folder / name; }
  bool save(const std::string& name) { return session->olh_saveSession(domain.get(), path(name), false); }
  // Takes the project's name without its ending. The result is empty unless there is exactly one
  // archive, so a surplus one fails a test just as a lack does.
  std::string archiveOf(const char* project) {
    const auto archives = platform::entriesOf(path(project) + ".media/AutoSave");
    return archives.size() == 1 ? path(project) + ".media/AutoSave/" + archives[0] : "";
  }
  SampleHolder* addSample(const std::string& file, const std::string& content) {
    platform::writeFile(path(file), content);
    SampleHolder* holder = SampleHolder::newModule(mm());
    holder->sample = String::newFromCString(mm(), path(file));
    // Place 1 is where loaded() looks for the sample.
    stack->addModule(holder, 1);
    return holder;
  }
  template <class Stream>
  Ref<Session> read(Stream& in) {
    // The fixture's session stays in the domain, so what is read gets a scope of its own. This has
    // to be set before the first object is read.
    in.setDefaultScope(domain->getDirectory().allocNewScope());
    in.readMagicNumber();
    in.setBuildNumber(207);
    Ref<Session> read = in.template readAllFor<Session>();
    if (!read) return nullptr;
    // Reading alone doesn't tell the modules that their file is complete, so each one is told
    // here, after the last object.
    for (unsigned i = 0; i < read->getNumGroups(); ++i)
      for (unsigned k = 0; k < read->getGroup(i)->getNumModules(); ++k)
        read->getGroup(i)->getModule(k)->fileWasLoaded();
    return read;
  }
  Ref<Session> readText(const std::string& name) {
    quarlo_base::TextFileObjectInputStream in(mm(), path(name));
    return read(in);
  }
  void copyAudioOnSave(bool copies) {
    session->setProperty(kSessionCopyAudioOnSave, 0, Integer::newInteger(mm(), copies), nullptr);
  }
  // The sample of the project's first stack. After a crash another file takes the project's place.
  std::string loaded(const std::string& name, const std::string& recovered = {}) {
    const Ref<Session> project = readText(recovered.empty() ? name : recovered);
    auto* message = FileMessage::newFileMsg(mm(), quarlo_event::kFileWasLoaded, {}, {});
    // The message names the project's own place even if the text came from a recovered file,
    // because samples are looked up from there.
    message->setPathName(String::newFromCString(mm(), path(name)));
    if (!recovered.empty()) message->setRecoveredFile(KaleiFile::newFile(mm(), path(recovered)));
    project->handleEvent(message);
    // The path is taken before the project leaves the domain. Cutting off the scratch folder
    // leaves a result such as "/Song.media/AudioSamples/Kick.aiff deep", with "(none)" for the
    // content if the file is missing.
    const std::string file = as<SampleHolder>(project->getGroup(1)->getModule(1))->file();
    project->removeFromDomain();
    return file.substr(folder.path().size()) + " " + contentOf(file);
  }
  std::string textOf(Session* project) {  // without the ids that entities take where they are read
    // Each call overwrites the same file, so a stream that reads it must be done before the next
    // call.
    EXPECT_EQ(writeDocument(mm(), path("text"), FileHeader::kProjectVersion, {project}), 0);
    // Drops the first two of an id's four numbers: "^,3:12:5:6," becomes "^,5:6,".
    return std::regex_replace(contentOf(path("text")), std::regex("\\^,\\d+:\\d+:(\\d+):(\\d+),"), "^,$1:$2,");
  }

  static std::string difference(const std::string& a, const std::string& b) {  // the first lines that are not the same
    const size_t at = size_t(std::ranges::mismatch(a, b).in1 - a.begin());
    const auto line = [at](const std::string& text) {
      // The search begins one before the difference, so a difference at a line's end still belongs
      // to that line. Without an earlier line break, npos + 1 is 0, the start of the text. At 0
      // there is nothing before it, and at - 1 would wrap around.
      const size_t start = at ? text.rfind('\n', at - 1) + 1 : 0;
      return text.substr(start, text.find('\n', start) - start);
    };
    return a == b ? "" : line(a) + "\n" + line(b);
  }

  ScratchFolder folder;
  Group* stack = addStack("Lead");
};

TEST_F(ProjectFiles, BeginAsTheyAlwaysDid) {
  ASSERT_TRUE(save("Song.kmp"));
  const std::string text = contentOf(path("Song.kmp"));
  // The first line break is at index 4, after "kpt1", so a search from 5 finds the end of the
  // second line.
  EXPECT_EQ(text.substr(0, text.find('\n', 5)), "kpt1\n\"film\",1,1,0,^,300,40000,0,207.000000,");
  // The text ends with a line break. Starting two from the end skips it and finds the one before
  // the last record.
  const size_t last = text.rfind('\n', text.size() - 2) + 1;
  EXPECT_EQ(text.substr(last, 8), "\"ses \",2");
  EXPECT_STREQ(session->nameText(), "Song");
  EXPECT_FALSE(session->getChanged());
}

TEST_F(ProjectFiles, KeepEveryFieldInBothFormats) {
  // The stack stands here twice to get two presets, as the second one is filled below.
  for (Group* group : {session->getGroup(0), stack, stack}) group->snapshotPreset();
  PresetDetail* detail = stack->getPresetDetail(1);
  // An apostrophe and a line break have to come back from inside a quoted field.
  detail->notes = String::newFromCString(mm(), "Don't\npanic");
  detail->color = Color::newColor(mm(), 0.1f, 0.2f, 0.3f, 0.4f);
  detail->midiClip = MidiClip::newMidiClip(mm(), 4);
  int index = 0;
  for (double beat : {0.5, 1.0, 2.25})
    detail->midiClip->addMidiEvent(MidiEvent::newNoteOnEvent(mm(), 1, 60, 0.5f), index, beat);
  stack->getPresetTimeline()->addPresetBlock(detail->presetId, 1.5, 7.25, false);
  for (KaleiModelObject* o : {as<KaleiModelObject>(session.get()), as<KaleiModelObject>(stack)}) {
    for (Ref<String>* text : {&o->comment, &o->category, &o->author, &o->authorUrl})
      *text = String::newFromCString(mm(), "Ä text");
    o->color = Color::newColor(mm(), 0.5f, 0.25f, 0.75f);
    o->tags = ArrayList::newArray(mm());
    o->tags->add(String::newFromCString(mm(), "live"));
    o->setUiStateProperty(3, Integer::newInteger(mm(), 4));
  }
  session->setPathName(String::newFromCString(mm(), "/Song.kmp"));
  witness(stack)->setIntParamById(Witness::kSteps, 2, 9);
  Scramble scramble;
  // Runs after the objects are filled, so the values set above are moved too. The class infos are
  // compared by address, which leaves out derived classes and all other kinds.
  quarlo_base::Walk::over(session, [&](Object* o) {
    const ClassInfo* kinds[] = {&Session::kClass, &Group::kClass, &PresetDetail::kClass, &MidiClip::kClass};
    if (std::ranges::find(kinds, &o->classInfo()) != std::end(kinds)) o->fields(scramble);
  });
  // Has to follow the scrambling, which also moved these numbers.
  for (unsigned i = 0; i < session->getNumGroups(); ++i)  // the numbers of presets are their places
    for (unsigned n = 0; n < session->getGroup(i)->getNumPresets(); ++n)
      session->getGroup(i)->getPresetDetail(n)->presetNum = int(n);

  const std::string written = textOf(session);
  // Reads the file that textOf() has just written. It is read to the end before textOf(fromText)
  // writes over it.
  quarlo_base::TextFileObjectInputStream text(mm(), path("text"));
  const Ref<Session> fromText = read(text);
  ASSERT_TRUE(fromText);
  // Comparing the difference with an empty text prints just the two lines that differ, not two
  // whole projects.
  EXPECT_EQ(difference(textOf(fromText), written), "");

  quarlo_base::BinaryObjectOutputStream out;
  out.writeMagicNumber(typeCode("kpb2"));
  out.writeObject(session);
  quarlo_base::BinaryObjectInputStream binary(mm(), out.bytes());
  const Ref<Session> fromBinary = read(binary);
  ASSERT_TRUE(fromBinary);
  EXPECT_EQ(difference(textOf(fromBinary), written), "");
  fromText->removeFromDomain();
  fromBinary->removeFromDomain();
}

TEST_F(ProjectFiles, ReplacedFilesGoIntoAnArchive) {
  ASSERT_TRUE(save("Song.kmp"));
  EXPECT_FALSE(platform::factsOf(path("Song.media/AutoSave/x")).exists);
  const std::string first = contentOf(path("Song.kmp"));
  session->comment = String::newFromCString(mm(), "Second");
  // The second save replaces a file, and the one replaced goes into the archive.
  ASSERT_TRUE(save("Song.kmp"));
  const std::string archive = archiveOf("Song");
  ASSERT_NE(archive, "");
  // unzip() gives a value that is true on failure, as moveFile() does, hence ASSERT_FALSE.
  ASSERT_FALSE(platform::unzip(archive, path("old")));
  EXPECT_EQ(contentOf(platform::filesBelow(path("old"))[0]), first);
  // After a normal save the archived version isn't offered for recovery, as it is older than the
  // project.
  EXPECT_EQ(KaleiFile::newFile(mm(), path("Song.kmp"))->getCandidateAutoSaveProjectForRecovery(""), "");
}

TEST_F(ProjectFiles, AutoSavesChangeNothing) {
  ASSERT_TRUE(save("Song.kmp"));
  session->setChangedWithNotify();
  ASSERT_TRUE(session->olh_autoSaveSession(domain.get()));
  // The session still counts as changed and keeps its path, since the project's own file doesn't
  // have the changes yet.
  EXPECT_TRUE(session->getChanged());
  EXPECT_STREQ(session->getPathName()->getCString(), path("Song.kmp").c_str());
  ASSERT_FALSE(platform::unzip(archiveOf("Song"), path("auto")));
  EXPECT_EQ(platform::filesBelow(path("auto")).size(), 1u);
}

// Neither a full disk nor a folder that is gone costs the old file, and the project says that it isn't saved.
TEST_F(ProjectFiles, FailuresKeepTheOldFile) {
  ASSERT_TRUE(save("Song.kmp"));
  const std::string old = contentOf(path("Song.kmp"));
  // This comment alone is longer than the limit of 50000 bytes below, so the write must fail on
  // its way.
  session->comment = String::newFromCString(mm(), std::string(100000, 'x'));
  const auto failsInAChild = [&](const std::string& name, rlim_t fileSize) {
    // A lowered hard limit can't simply be raised again, so it is set in a child process and ends
    // with it.
    ChildProcess child([&] {
      // By default this signal ends the process. Ignored, it lets the write return an error that
      // the save has to handle.
      signal(SIGXFSZ, SIG_IGN);
      const rlimit limit{fileSize, fileSize};
      setrlimit(RLIMIT_FSIZE, &limit);
      session->setChangedWithNotify();
      // The exit code is 0, a success, only if the save failed and the session still says that it
      // has changes. _exit() skips the exit handlers that the child got from its parent.
      _exit(save(name) || !session->getChanged());
    });
    return child.succeeds();
  };
  EXPECT_TRUE(failsInAChild("Song.kmp", 50000));  // half-way
  EXPECT_TRUE(failsInAChild("Song.kmp", 0));
  EXPECT_TRUE(failsInAChild("gone/Song.kmp", RLIM_INFINITY));
  EXPECT_EQ(contentOf(path("Song.kmp")), old);
  // A save doesn't create the folder that is missing around the project.
  EXPECT_FALSE(platform::factsOf(path("gone")).exists);
}

TEST_F(ProjectFiles, SamplesAreFoundWhereverTheProjectGoes) {
  const SampleHolder* holder = addSample("Kick.aiff", "deep");
  copyAudioOnSave(true);
  ASSERT_TRUE(save("Song.kmp"));
  // With the original gone, only the copy beside the project can be found.
  platform::removeFile(path("Kick.aiff"));
  EXPECT_EQ(loaded("Song.kmp"), "/Song.media/AudioSamples/Kick.aiff deep");

  // An exported stack has its own copy; the project goes on with its own, also when the stack is thrown away.
  ASSERT_TRUE(stack->olh_exportGroup(domain.get(), path("Lead.kstk"), nullptr));
  EXPECT_EQ(contentOf(path("Lead.media/AudioSamples/Kick.aiff")), "deep");
  platform::removeFile(path("Lead.media"));
  EXPECT_EQ(contentOf(holder->file()), "deep");

  // Without copying, the new project refers to the copy that belongs to the first one.
  copyAudioOnSave(false);
  ASSERT_TRUE(save("Other.kmp"));  // without samples of its own
  EXPECT_EQ(loaded("Other.kmp"), "/Song.media/AudioSamples/Kick.aiff deep");
  copyAudioOnSave(true);
  ASSERT_TRUE(save("Song.kmp"));
  platform::makeFolders(path("moved"));
  // The file and its folder move together, so the sample has to be found from the project's new
  // place and not by the old path.
  for (const char* item : {"Song.kmp", "Song.media"}) platform::moveFile(path(item), path("moved/") + item);
  EXPECT_EQ(loaded("moved/Song.kmp"), "/moved/Song.media/AudioSamples/Kick.aiff deep");
}

TEST_F(ProjectFiles, NoOtherSampleOfThatNameTakesItsPlace) {
  addSample("Kick.aiff", "deep");
  // Copying is on for this one save only. The later ones have to keep a reference to Jam's folder.
  const auto saveJam = [&] {
    copyAudioOnSave(true);
    EXPECT_TRUE(save("Jam.kmp"));
    copyAudioOnSave(false);
  };
  const auto putKick = [&](const char* project, const char* content) {
    platform::makeFolders(path(project) + ".media/AudioSamples");
    platform::writeFile(path(project) + ".media/AudioSamples/Kick.aiff", content);
  };
  saveJam();
  // "high" is as long as "deep", so the size of the file can't tell the two samples apart.
  putKick("Song", "high");
  session->setPathName(String::newFromCString(mm(), path("Song.kmp")));  // the stack came from the other project
  ASSERT_TRUE(session->olh_autoSaveSession(domain.get()));
  ASSERT_FALSE(platform::unzip(archiveOf("Song"), path("kept")));
  // The recovered text lies in another folder but stands for Song.kmp. It must lead to Jam's
  // sample and not to the one of the same name in Song's folder.
  EXPECT_EQ(loaded("Song.kmp", "kept/" + platform::entriesOf(path("kept"))[0]),
            "/Jam.media/AudioSamples/Kick.aiff deep");
  ASSERT_TRUE(save("Song.kmp"));
  EXPECT_EQ(loaded("Song.kmp"), "/Jam.media/AudioSamples/Kick.aiff deep");

  saveJam();
  // This time the file of that name has the same content, so the project may take it as its own.
  putKick("Copy", "deep");
  ASSERT_TRUE(save("Copy.kmp"));
  EXPECT_EQ(loaded("Copy.kmp"), "/Copy.media/AudioSamples/Kick.aiff deep");
}

// The project was opened before its folder had followed it.
TEST_F(ProjectFiles, SamplesThatCameLaterStayFound) {
  addSample("Kick.aiff", "deep");
  copyAudioOnSave(true);
  ASSERT_TRUE(save("Song.kmp"));
  for (const auto& [from, to, copies] : {std::tuple("Song", "Moved", false), {"Moved", "Again", true}}) {
    // The folder moves while the session still has its old path, so the sample isn't where the
    // session last knew it. The save under the new name has to find it there, without copying in
    // the first round and with copying in the second.
    ASSERT_FALSE(platform::moveFile(path(from) + ".media", path(to) + ".media"));
    copyAudioOnSave(copies);
    ASSERT_TRUE(save(to + std::string(".kmp")));
    EXPECT_EQ(loaded(to + std::string(".kmp")), "/" + std::string(to) + ".media/AudioSamples/Kick.aiff deep");
  }
}

TEST_F(ProjectFiles, SamplesThatComeAfterASaveAreFoundToo) {
  addSample("Kick.aiff", "deep");
  copyAudioOnSave(true);
  for (const char* place : {"old", "new"}) platform::makeFolders(path(place));
  ASSERT_TRUE(save("old/Song.kmp"));
  // The samples now lie beside neither the old nor the new project, so both saves below happen
  // while the sample is missing.
  ASSERT_FALSE(platform::moveFile(path("old/Song.media"), path("Song.media")));
  for (const bool copies : {false, true}) {
    copyAudioOnSave(copies);
    ASSERT_TRUE(save("new/Song.kmp"));
  }
  // The missing sample keeps its old path. The "./" in it doesn't appear in
  // ALostSampleStaysLostWhereAnotherHasItsName, where the sample was still there at the save.
  EXPECT_EQ(loaded("new/Song.kmp"), "/old/Song.media/AudioSamples/./Kick.aiff (none)");
  // The second save replaced a file and so left an archive folder here, which has to make room for
  // the move.
  platform::removeFile(path("new/Song.media"));
  ASSERT_FALSE(platform::moveFile(path("Song.media"), path("new/Song.media")));
  EXPECT_EQ(loaded("new/Song.kmp"), "/new/Song.media/AudioSamples/./Kick.aiff deep");
}

TEST_F(ProjectFiles, ALostSampleStaysLostWhereAnotherHasItsName) {
  addSample("Kick.aiff", "deep");
  copyAudioOnSave(true);
  for (const char* place : {"old", "new/Song.media/AudioSamples"}) platform::makeFolders(path(place));
  platform::writeFile(path("new/Song.media/AudioSamples/Kick.aiff"), "high");
  ASSERT_TRUE(save("old/Song.kmp"));
  copyAudioOnSave(false);
  // The sample still exists at this save, so the project knows which one it means. Once the old
  // folder is gone, the "high" file in its own folder must not stand in for it.
  ASSERT_TRUE(save("new/Song.kmp"));
  platform::removeFile(path("old"));
  EXPECT_EQ(loaded("new/Song.kmp"), "/old/Song.media/AudioSamples/Kick.aiff (none)");
}

TEST_F(ProjectFiles, NoNewSampleGetsTheNameOfALostOne) {
  copyAudioOnSave(true);
  addSample("Kick.aiff", "deep");
  SampleHolder* snare = addSample("Snare.aiff", "deep");
  ASSERT_TRUE(save("Song.kmp"));
  // One lost sample is referred to by its whole path and the other in the form that the save left,
  // so both ways are covered.
  snare->sample = String::newFromCString(mm(), snare->file());  // the whole path
  ASSERT_FALSE(platform::moveFile(path("Song.media"), path("away")));
  for (const char* name : {"Kick.aiff", "Snare.aiff"}) addSample(name, "high");
  ASSERT_TRUE(save("Song.kmp"));
  for (const char* name : {"Kick", "Snare"}) {
    const std::string saved = path("Song.media/AudioSamples/") + name;
    // The names of the lost samples stay free, so that their folder can come back. The new samples
    // get "-1" instead.
    EXPECT_FALSE(platform::factsOf(saved + ".aiff").exists) << name;
    EXPECT_EQ(contentOf(saved + "-1.aiff"), "high");
  }
}

TEST_F(ProjectFiles, ASampleInTheCacheIsAlwaysCopied) {
  SampleHolder* holder = addSample("Kick.aiff", "deep");
  const std::string cached = platform::temporaryFolder() + "Kick.aiff";
  ASSERT_FALSE(platform::moveFile(path("Kick.aiff"), cached));
  holder->sample = String::newFromCString(mm(), cached);
  // Nothing here asks for copying. A file in the temporary folder may vanish, so the save has to
  // take it along anyway.
  ASSERT_TRUE(save("Song.kmp"));
  platform::removeFile(cached);
  EXPECT_EQ(loaded("Song.kmp"), "/Song.media/AudioSamples/Kick.aiff deep");
}

TEST_F(ProjectFiles, AStickThatTakesOnlyTheSamplesGetsNone) {
  const SampleHolder* holder = addSample("Kick.aiff", "deep");
  copyAudioOnSave(true);
  platform::makeFolders(path("Stick.kmp"));  // no file can take this place
  EXPECT_FALSE(save("Stick.kmp"));
  // The sample was already copied when the project's file failed. The module must still refer to
  // the original, because no saved project goes with the copy.
  EXPECT_EQ(contentOf(path("Stick.media/AudioSamples/Kick.aiff")), "deep");
  EXPECT_EQ(holder->file(), path("Kick.aiff"));
}

TEST_F(ProjectFiles, WhatTheirDiskCantKeepIsKeptAmongTheUnsaved) {
  ASSERT_TRUE(save("Song.kmp"));
  platform::removeFile(path("Song.media"));
  // A file with the folder's name keeps the archive from being written beside the project.
  platform::writeFile(path("Song.media"), "in the folder's place");
  ASSERT_TRUE(session->olh_autoSaveSession(domain.get()));
  const KaleiFile* unsaved = KaleiFile::newFile(mm(), "");
  EXPECT_NE(unsaved->getCandidateAutoSaveProjectForRecovery(platform::processMark()), "");
  ASSERT_TRUE(save("Song.kmp"));
  // A successful save withdraws the candidate, or it would be offered for recovery although
  // nothing was lost.
  EXPECT_EQ(unsaved->getCandidateAutoSaveProjectForRecovery(platform::processMark()), "");
}

TEST_F(ProjectFiles, SurviveAKillAtAnyMoment) {
  // A large sample makes the copying take longer, so that some kills can fall into the middle of
  // it.
  const std::string kick(300000, 'k');
  addSample("Kick.aiff", kick);
  session->comment = String::newFromCString(mm(), "old");
  ASSERT_TRUE(save("Song.kmp"));
  const std::string old = contentOf(path("Song.kmp"));
  copyAudioOnSave(true);
  session->comment = String::newFromCString(mm(), "new");

  // Timed in a child process as in the rounds below, so the cost of starting one is part of the
  // measure.
  const auto start = std::chrono::steady_clock::now();
  {
    EXPECT_TRUE(ChildProcess([&] { save("Song.kmp"); }).succeeds());
  }
  const auto wholeSave = std::chrono::steady_clock::now() - start;
  int olds = 0, news = 0;
  for (int i = 0; i < 200; ++i) {
    // Each round begins with the old project and no folder. The session needs no reset, since the
    // saves run in the children and leave this process's memory as it is.
    platform::writeFile(path("Song.kmp"), old);
    platform::removeFile(path("Song.media"));
    {
      ChildProcess child([&] { save("Song.kmp"); });
      // The waits go from 0 in round 0 over one whole save in round 180 to about 1.1 of it in
      // round 199, so the last saves have time to finish.
      usleep(unsigned(std::chrono::duration_cast<std::chrono::microseconds>(wholeSave).count() * i / 180));
    }  // killed here
    const Ref<Session> project = readText("Song.kmp");
    ASSERT_TRUE(project) << i;
    ++(project->comment->equals("old") ? olds : news);
    const std::string sample = as<SampleHolder>(project->getGroup(1)->getModule(1))->file();
    // The bare comparison keeps a failure from printing 300000 characters.
    ASSERT_TRUE(contentOf(sample) == kick) << i << " " << sample;
    project->removeFromDomain();
  }
  // Kills must have come both before and after the new file took its place, or the loop has shown
  // nothing about the change between them.
  EXPECT_GT(olds, 0);
  EXPECT_GT(news, 0);
}

}  // namespace

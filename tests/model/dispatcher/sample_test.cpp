/*
 * Tests the dispatcher's sample service in the place of the modules and windows that use it. A
 * request goes out from the window's domain, the program runs, and the test looks through the
 * events that came back for an answer and for messages to the user. The tests cover memory and
 * buffers, recordings written to the undo and auto-save folders with their limits, files read into
 * buffers, and pictures and slices made from audio. Both folders are emptied before each test, and
 * changes a test makes to shared limits have to be taken back within it.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <filesystem>

#include "model/media/files/file_utils.h"
#include "model/media/recordings/media_buffer_audio_ng.h"
#include "model/media/recordings/sample_events.h"
#include "model/runtime/events/standard.h"
#include "model/runtime/primitive/param_value_array.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/sound_file.h"
#include "support/application_fixture.h"
#include "support/within.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using quarlo_base::ArrayList;
using quarlo_base::Float;
using testing::ElementsAre;
using testing::HasSubstr;

class SampleTest : public ApplicationFixture {
 protected:
  SampleTest() {
    // Leftover files would count towards the folder limits and change the numbers at the end of
    // new file names.
    for (const std::string& path : {FileUtils::getTmpSamplesPath(), FileUtils::getAutoRecSamplesPath()})
      for (const std::string& name : platform::entriesOf(path)) platform::removeFile(path + "/" + name);
  }
  template <class Arg, class Value>
  StandardMessage* ask(unsigned type, Arg arg, Value value, entityId source) {
    // Old events are dropped first, so what is found answers this request. The returned message
    // belongs to the list of events and is gone after the next request; whoever needs its contents
    // for longer has to hold them in a Ref. User errors are passed over, and null means that no
    // answer came.
    forget();
    {
      const quarlo_base::DomainScope scope(app->getUi());
      MemoryManager* mm = app->getUi().mm();
      app->getUi().sendMessage(StandardMessage::newStandardMsg(mm, type, source, dispatcher(), arg(mm), value(mm)));
      app->getUi().finishPass();
    }
    run();
    for (const auto& event : told)
      if (auto* message = dynamic_cast<StandardMessage*>(event.get()); message && event->getEventType() > kUserError)
        return message;
    return nullptr;
  }
  // Answers what comes back, in place of a module.
  StandardMessage* ask(unsigned type, std::vector<ParamValue> numbers, Object* value = nullptr) {
    // The value is cloned because the message needs an object in the window's domain; the test
    // keeps its own.
    return ask(
        type, [&](MemoryManager* mm) { return list(mm, numbers); },
        [&](MemoryManager*) { return value ? value->clone() : nullptr; }, ui());
  }
  Object* filesToRead(MemoryManager* mm, const std::vector<std::string>& paths,
                      const std::vector<ParamValue>& numbers) {
    auto *arg = ArrayList::newArray(mm), *files = ArrayList::newArray(mm);
    for (const std::string& path : paths) files->add(String::newFromCString(mm, path));
    arg->add(list(mm, numbers));
    arg->add(files);
    // The project's path lets a relative name such as "./b.wav" be found in the project's media
    // folder.
    arg->add(String::newFromCString(mm, folder.path() + "/Song.kmp"));
    return arg;
  }
  StandardMessage* read(std::vector<std::string> paths, std::vector<ParamValue> numbers, Object* existing = nullptr) {
    return ask(
        kReadAudioFile, [&](MemoryManager* mm) { return filesToRead(mm, paths, numbers); },
        [&](MemoryManager*) { return existing ? existing->clone() : nullptr; }, ui());
  }
  void tell(unsigned type, uint16_t module, std::function<Object*(MemoryManager*)> value) {
    // The last part of the source id tells one pretended module from another, so the memory each
    // reports is counted separately.
    ask(
        type, [](MemoryManager*) { return nullptr; }, [&](MemoryManager* mm) { return value ? value(mm) : nullptr; },
        {9, 4, 2, module});
  }
  std::string userError() const {  // all of them
    std::string text;
    for (const auto& event : told)
      if (auto* message = dynamic_cast<StandardMessage*>(event.get()); event->getEventType() == kUserError)
        text += as<String>(message->getValue())->str();
    return text;
  }
  // The Ref keeps the buffer when the next request drops the message that brought it. The last
  // number is 0, so no multiply buffer comes with it.
  Ref<MediaBufferAudioNg> newBuffer(int frames, int channels = 2) {
    return dynamic_cast<MediaBufferAudioNg*>(ask(kAllocNGSampleBuffer, {0, frames, channels, 1.f, 0})->getValue());
  }
  std::string soundFile(const std::string& name, unsigned frames, int channels, float level) {
    const std::string path = folder.path() + "/" + name;
    int status = 0;
    const auto file = platform::SoundFile::create(path, platform::SoundContainer::wave, channels, 16, 22050, status);
    // Both channels point to the same samples, and the write below takes one or two of them.
    const std::vector<float> samples(frames, level);
    const float* both[] = {samples.data(), samples.data()};
    EXPECT_EQ(file->write({both, size_t(channels)}, frames), 0);
    return path;
  }
  static Object* list(MemoryManager* mm, const std::vector<ParamValue>& numbers) {
    auto* list = ParamValueArray::newArray(mm);
    for (const ParamValue& number : numbers) list->add(number);
    return list;
  }
  static std::vector<float> numbersOf(Object* list) {
    std::vector<float> numbers;
    for (const ParamValue& number : *dynamic_cast<ParamValueArray*>(list)) numbers.push_back(number.asFloat());
    return numbers;
  }
};

// Memory --------------------------------------------------------------------------------------------------------------

TEST_F(SampleTest, TheEngineKnowsWhatMemoryIsLeft) {
  const auto megabytes = [](float mb) { return [mb](MemoryManager* mm) { return Float::newFloat(mm, mb); }; };
  const auto available = [&] { return app->getEngine().getRenderContext()->availableSampleMemMB; };
  EXPECT_EQ(available(), 2048);
  EXPECT_EQ(app->getEngine().getRenderContext()->totalSampleMemMB, 2048);
  tell(kUsedSampleRamMB, 1, megabytes(100));
  tell(kUsedSampleRamMB, 2, megabytes(50));
  // A new figure from module 1 replaces its earlier one: 200 and 50 make 250, not 350.
  tell(kUsedSampleRamMB, 1, megabytes(200));
  EXPECT_EQ(available(), 2048 - 250);
  // Takes back the 200 of module 1, which leaves the 50 of module 2.
  tell(kSampleRamGone, 1, nullptr);
  EXPECT_EQ(available(), 2048 - 50);
}

TEST_F(SampleTest, BuffersAreMadeAndFreed) {
  // Frames are rounded up to a multiple of 4096, so 44100 gives 11 times 4096, or 45056. The
  // multiply buffer holds the frames divided by the fraction, rounded down: 44100 / 32 gives 1378.
  // Fractions of 1 and 33 give none, and counts that are zero, negative or too large give no
  // buffer at all.
  const struct {
    int frames, channels, fraction;
    unsigned room, multiply;
  } cases[] = {
      {44100, 2, 1, 45056, 0}, {44100, 2, 2, 45056, 22050}, {44100, 1, 32, 45056, 1378}, {44100, 2, 33, 45056, 0},
      {0, 2, 2, 0, 0},         {1000, 0, 2, 0, 0},          {INT32_MAX, 2, 2, 0, 0},     {-5, 2, 2, 0, 0},
      {1000, -1, 2, 0, 0}};
  for (const auto& [frames, channels, fraction, room, multiply] : cases) {
    auto* answer = ask(kAllocNGSampleBuffer, {3, frames, channels, 1.f, fraction});
    // A missing answer and an answer without a buffer both count as 0.
    const auto* buffer = answer ? dynamic_cast<MediaBufferAudioNg*>(answer->getValue()) : nullptr;
    EXPECT_EQ(buffer ? buffer->getRawNumElements() : 0, room) << frames;
    EXPECT_EQ(buffer && buffer->multiply ? buffer->multiply->getRawNumElements() : 0, multiply) << fraction;

    answer = ask(kAllocLoopMultiplyBuffer, {3, frames, channels, 0.f, fraction});
    // Unlike the request above, this one must be answered even when there is no buffer to give.
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->getEventType(), kNewLoopMultiplyBuffer);
    const auto* loop = dynamic_cast<MediaBufferAudio*>(answer->getValue());
    EXPECT_EQ(loop ? loop->getRawNumElements() : 0, multiply) << fraction;
  }
  Ref<MediaBufferAudioNg> buffer = newBuffer(100000);
  forget();
  run();
  EXPECT_EQ(ask(kFreeNGSampleBuffer, {}, buffer), nullptr);  // the module still plays it
  EXPECT_EQ(buffer->channel(1)[99999], 0);
}

// Files that are written ----------------------------------------------------------------------------------------------

TEST_F(SampleTest, AnUndoFileKeepsEveryBitAndTakesThePlaceOfAbandonedOnes) {
  namespace fs = std::filesystem;
  const std::string folder = fs::path(FileUtils::getTmpSamplesPath()).parent_path().string();
  // Two folders beside the one this process uses, made to look like those of other runs.
  const std::string stale = folder + "/999999-1", fresh = folder + "/999999-2";
  for (const std::string& path : {stale, fresh}) {
    platform::makeFolders(path);
    ASSERT_FALSE(platform::writeFile(path + "/Velmora-Buff9.aiff", ""));
  }
  // Set after the file was put inside, since adding a file would renew the folder's time. Only
  // this folder is then older than a day.
  fs::last_write_time(stale, fs::file_time_type::clock::now() - std::chrono::hours(25));

  const Ref<MediaBufferAudioNg> buffer = newBuffer(1000);
  // Two values lie beyond full scale and one is far below the smallest step of 16 or 24 bits, so
  // they come back equal only if the file holds floats.
  const std::vector<float> samples{1.5f, -3.1f, 1e-9f};
  std::ranges::copy(samples, buffer->channel(0));
  const StandardMessage* answer = ask(kAutoSaveRecordingToFile, {0, 0, 3, 1}, buffer);
  // These functions return an error that counts as true. Here it means that nothing was left to
  // remove, while the newer folder below was still there and is removed without one.
  EXPECT_TRUE(platform::removeFile(stale)) << "it was still there";
  EXPECT_FALSE(platform::removeFile(fresh));
  ASSERT_TRUE(answer);
  const std::string path = as<String>(answer->getValue())->str();
  int status = 0;
  std::vector<float> read(3);
  float* channels[] = {read.data()};
  uint32_t frames = 3;
  const auto file = platform::SoundFile::open(path, status);
  ASSERT_TRUE(file);
  file->read(channels, frames);
  EXPECT_EQ(read, samples);
  platform::removeFile(path);
}

TEST_F(SampleTest, ARecordingIsSavedWhereItBelongs) {
  const Ref<MediaBufferAudioNg> buffer = newBuffer(50000);
  // The right side is a ramp in steps of 1/1024, which 16 bits hold exactly, and the left side is
  // its negative. Both survive the file unrounded, and swapped sides would be noticed.
  for (int i = 0; i < 50000; ++i) buffer->channel(0)[i] = -(buffer->channel(1)[i] = float(i % 1000) / 1024);
  for (const int undo : {0, 1}) {
    // Saves the same range twice, so that the number ending the name goes from 1 to 2. It starts
    // at 1 again for the other folder.
    for (int i = 1; i <= 2; ++i) {
      const StandardMessage* answer = ask(kAutoSaveRecordingToFile, {4, 1003, 41003, undo}, buffer);
      ASSERT_TRUE(answer);
      EXPECT_EQ(answer->getEventType(), kRecordingWasSaved);
      EXPECT_THAT(numbersOf(answer->getArg()), ElementsAre(4, 1003, 41003, undo));
      const std::string path = as<String>(answer->getValue())->str();
      EXPECT_EQ(platform::isTemporary(path), undo);
      EXPECT_THAT(path, HasSubstr("/Velmora-Buff5_"));
      EXPECT_TRUE(path.ends_with("_" + std::to_string(i) + ".aiff"));
      int status = 0;
      const auto file = platform::SoundFile::open(path, status);
      ASSERT_TRUE(file) << status;
      EXPECT_EQ(file->facts().rate, 48000);
      ASSERT_EQ(file->facts().frames, 40000);
      std::vector<float> left(40000), right(40000);
      float* both[] = {left.data(), right.data()};
      uint32_t frames = 40000;
      EXPECT_EQ(file->read(both, frames), 0);
      // The recording starts at frame 1003, where the ramp stands at 3, hence the offset.
      for (int f = 0; f < 40000; ++f) ASSERT_EQ(right[size_t(f)], float((f + 3) % 1000) / 1024);
      EXPECT_EQ(left[5], -right[5]);
    }
  }
  // An empty range gives no file, nor does one that lies beyond the 50000 frames of the buffer.
  EXPECT_EQ(ask(kAutoSaveRecordingToFile, {4, 500, 500, 0}, buffer), nullptr);
  EXPECT_EQ(ask(kAutoSaveRecordingToFile, {4, 700000, 800000, 0}, buffer), nullptr);
}

// 16 bits, stereo: 262144 frames take a megabyte.
TEST_F(SampleTest, EachFolderHasItsLimit) {
  const struct {
    int undo;
    const char *setting, *complaint;
    std::string folder;
  } kinds[] = {{1, "maxTmpDirAudioSamplesMB", "Undo has been disabled.", FileUtils::getTmpSamplesPath()},
               {0, "maxAutoSaveDirAudioSamplesMB", "Auto-save has been disabled.", FileUtils::getAutoRecSamplesPath()}};
  const Ref<MediaBufferAudioNg> buffer = newBuffer(300000);
  for (const auto& [undo, setting, complaint, samples] : kinds) {
    // Two megabytes are allowed and the old file takes one, so exactly one is left.
    app->getDispatcher().getSettings().set(setting, 2);
    platform::writeFile(samples + "/Old.wav", std::string(1 << 20, 0));
    const int oneMegabyte = undo ? 131072 : 262144;  // in frames: undo files hold floats
    // Starts at frame 1, so the length is exactly one megabyte and still fits. The same range from
    // frame 0 is one frame longer and is refused.
    const StandardMessage* answer = ask(kAutoSaveRecordingToFile, {0, 1, oneMegabyte + 1, undo}, buffer);
    ASSERT_TRUE(answer) << userError();
    // Leaves the old file alone in the folder, as it was before this save.
    platform::removeFile(as<String>(answer->getValue())->str());
    EXPECT_EQ(ask(kAutoSaveRecordingToFile, {0, 0, oneMegabyte + 1, undo}, buffer), nullptr);
    EXPECT_THAT(userError(), HasSubstr(complaint));
    // Once the limit has been hit even a single frame is refused, this time without repeating the
    // complaint.
    EXPECT_EQ(ask(kAutoSaveRecordingToFile, {0, 0, 1, undo}, buffer), nullptr);
    EXPECT_EQ(userError(), "");
    EXPECT_EQ(platform::entriesOf(samples).size(), 1u);
    app->getDispatcher().getSettings().set(setting, 3);
    EXPECT_TRUE(ask(kAutoSaveRecordingToFile, {0, 0, 1, undo}, buffer)) << "another limit switches it on again";
    app->getDispatcher().getSettings().set(setting, 2);
    // Hits the limit again, to show that removing files lifts the refusal just as a new limit
    // does.
    EXPECT_EQ(ask(kAutoSaveRecordingToFile, {0, 0, oneMegabyte + 1, undo}, buffer), nullptr);
    platform::removeFile(samples + "/Old.wav");
    EXPECT_TRUE(ask(kAutoSaveRecordingToFile, {0, 0, 1, undo}, buffer)) << "and so do fewer files";
  }
}

TEST_F(SampleTest, ALoopThatCannotBeKeptCanStillBeUndone) {
  // A limit of 0 refuses every auto-save, so the request below has to fall back on the temporary
  // folder.
  app->getDispatcher().getSettings().set("maxAutoSaveDirAudioSamplesMB", 0);
  const Ref<MediaBufferAudioNg> buffer = newBuffer(1000);
  const StandardMessage* answer = ask(kAutoSaveRecordingToFile, {0, 0, 1000, 0, 0, 0, 1, 1, 44100.f}, buffer);
  ASSERT_TRUE(answer);
  EXPECT_THAT(userError(), HasSubstr("Auto-save has been disabled."));
  // The request asked for a kept file, with 0 in this place; the answer says 1, so the module
  // learns that its file is temporary.
  EXPECT_EQ(numbersOf(answer->getArg())[kSaveIsTemporary], 1);
  const std::string path = as<String>(answer->getValue())->str();
  EXPECT_TRUE(platform::isTemporary(path));
  int status = 0;
  // The rate comes from the last number of the request, where the other recordings get 48000.
  EXPECT_EQ(platform::SoundFile::open(path, status)->facts().rate, 44100);
}

TEST_F(SampleTest, AFullDiskLeavesNoHalfFile) {
  const Ref<MediaBufferAudioNg> buffer = newBuffer(300000);
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  // A write beyond the limit raises this signal, which by default ends the process. When it is
  // ignored the write fails with an error instead, as on a full disk.
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  // Only the soft limit is lowered; the hard one stays, so that the old value can be put back.
  const rlimit small{500000, before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  // 300000 stereo frames of floats take 2.4 million bytes, far more than the 500000 allowed.
  const StandardMessage* answer = ask(kAutoSaveRecordingToFile, {0, 0, 300000, 1}, buffer);
  // Put back before anything is checked, because the limit holds for every file this process
  // writes.
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, handler);
  EXPECT_EQ(answer, nullptr);
  EXPECT_THAT(userError(), HasSubstr("could not save an audio file: " + FileUtils::getTmpSamplesPath()));
  EXPECT_EQ(count(kUserError), 1u);
  EXPECT_THAT(platform::entriesOf(FileUtils::getTmpSamplesPath()), ElementsAre());
  // One failure must not switch undo off: the next save works.
  EXPECT_TRUE(ask(kAutoSaveRecordingToFile, {0, 0, 1000, 1}, buffer));
}

TEST_F(SampleTest, AMissingFolderIsToldOnceUntilItIsBack) {
  const Ref<MediaBufferAudioNg> buffer = newBuffer(1000);
  const auto keep = [&] { return ask(kAutoSaveRecordingToFile, {0, 0, 1000, 0}, buffer); };
  const std::string folder = FileUtils::getAutoRecSamplesPath();
  platform::removeFile(folder);
  // Each round goes from failure through silence to success. The second shows that a save that
  // worked makes the next failure worth telling again.
  for (int round = 0; round < 2; ++round) {
    platform::writeFile(folder, "in the way");
    EXPECT_FALSE(keep());
    EXPECT_THAT(userError(), HasSubstr("could not save an audio file"));
    EXPECT_FALSE(keep());
    EXPECT_EQ(userError(), "");
    platform::removeFile(folder);
    EXPECT_TRUE(keep());
    // Takes away the folder with the new file in it, so that a plain file can have its name in the
    // next round.
    platform::removeFile(folder);
  }
}

TEST_F(SampleTest, OnlyTemporaryFilesAreDeleted) {
  const std::string temporary = platform::temporaryFolder() + "take.wav", mine = folder.path() + "/mine.wav",
                    disguised = platform::temporaryFolder() + "../../../../" + "x.wav";
  for (const std::string& path : {temporary, mine}) platform::writeFile(path, "x");
  tell(kDeleteTmpFiles, 1, [&](MemoryManager* mm) {
    auto* paths = ArrayList::newArray(mm);
    // The last two begin with the temporary folder but climb out of it with "..", one of them
    // leading to mine.wav. Comparing the beginning of the path would not be enough to protect that
    // file.
    for (const std::string& path : {temporary, mine, platform::temporaryFolder() + "../../../.." + mine, disguised})
      paths->add(String::newFromCString(mm, path));
    return paths;
  });
  EXPECT_FALSE(platform::factsOf(temporary).exists);
  EXPECT_TRUE(platform::factsOf(mine).exists);
}

// Files that are read -------------------------------------------------------------------------------------------------

TEST_F(SampleTest, FilesAreReadOneAfterTheOther) {
  platform::makeFolders(folder.path() + "/Song.media/AudioSamples");
  const std::string first = soundFile("a.wav", 1000, 1, 0.25f);
  soundFile("Song.media/AudioSamples/b.wav", 500, 2, 0.5f);
  const std::vector<std::string> both{first, "./b.wav"};

  // The second number asks for a plain buffer here; with 1, as below, a MediaBufferAudioNg comes
  // back.
  auto* answer = read(both, {0.f, 0, 2, kNewBufferAndZones, 4000, 0, 4});
  ASSERT_TRUE(answer);
  auto* audio = dynamic_cast<MediaBufferAudio*>(answer->getValue());
  // The buffer has the 4000 frames asked for, of which the two files fill 1000 + 500.
  EXPECT_EQ(audio->getRawNumElements(), 4000u);
  EXPECT_EQ(audio->getNumActiveElements(), 1500u);
  EXPECT_EQ(dynamic_cast<MediaBufferAudioNg*>(audio), nullptr);
  EXPECT_EQ(numbersOf(as<ArrayList>(answer->getArg())->get(0))[0], 22050);
  EXPECT_EQ(audio->channel(0)[999], 0.25f);
  EXPECT_EQ(audio->channel(1)[999], 0.25f) << "mono comes from both sides";
  EXPECT_EQ(audio->channel(1)[1000], 0.5f);
  std::vector<std::vector<float>> zones;
  for (const auto& event : told)
    if (event->getEventType() == kAddSampleZone) zones.push_back(numbersOf(as<StandardMessage>(event.get())->getArg()));
  // Zones are given in percent of the 4000 frames: the first file ends at 1000, or 25, and the
  // second at 1500, or 37.5.
  EXPECT_THAT(zones, ElementsAre(ElementsAre(0, 25, 2), ElementsAre(25, 37.5, 2)));

  answer = read(both, {0.f, 1, 2, kNewBuffer, 4000, 0, 4});
  const Ref<MediaBufferAudioNg> loop = dynamic_cast<MediaBufferAudioNg*>(answer->getValue());
  ASSERT_TRUE(loop);
  // This kind of buffer rounds 4000 up to 4096, while the multiply buffer takes a quarter of the
  // 4000 asked for.
  EXPECT_EQ(loop->getRawNumElements(), 4096u);
  EXPECT_EQ(loop->getNumActiveElements(), 1500u);
  EXPECT_EQ(loop->multiply->getRawNumElements(), 1000u);
  EXPECT_EQ(count(kAddSampleZone), 0u);

  // Appending gives a buffer that begins with the old audio, so the new file starts at frame 1500.
  answer = read({first}, {0.f, 1, 2, kAppendToBufferWithZones, 0, 0, 0}, loop);
  const auto* longer = dynamic_cast<MediaBufferAudioNg*>(answer->getValue());
  ASSERT_TRUE(longer);
  EXPECT_EQ(longer->getNumActiveElements(), 1500u + 1000);
  EXPECT_EQ(longer->channel(1)[1499], 0.5f);
  EXPECT_EQ(longer->channel(0)[1500], 0.25f);  // no gap, as when the files are read in one go
  // The new file runs from 1500 to 2500 of 2500 frames, hence from 60 to 100 percent.
  EXPECT_THAT(numbersOf(find<StandardMessage>(kAddSampleZone)->getArg()), ElementsAre(testing::FloatEq(60), 100, 2));
}

TEST_F(SampleTest, OnItsOwnThreadTheServiceAnswersInOrderAndInTheDispatchersName) {
  // Long enough to keep the service busy, so that the small request sent right after it could
  // overtake it if order were not kept.
  const std::string slow = soundFile("slow.wav", 2'000'000, 2, 0.25f);
  run();
  forget();
  app->getDispatcher().startSampleThread();
  {
    const DomainScope scope(app->getUi());
    MemoryManager* mm = app->getUi().mm();
    app->getUi().sendMessage(
        StandardMessage::newStandardMsg(mm, kReadAudioFile, ui(), dispatcher(),
                                        filesToRead(mm, {"missing.wav", slow}, {0.f, 0, 2, kNewBuffer, 0, 0, 0})));
    app->getUi().sendMessage(
        StandardMessage::newStandardMsg(mm, kAllocNGSampleBuffer, ui(), dispatcher(), list(mm, {0, 100, 2, 1.f, 0})));
    app->getUi().finishPass();
  }
  // Waits for the answer to the second request, running one pass at a time; by then the first must
  // have been answered too.
  ASSERT_TRUE(within(20, [&] { return run(1), count(kAllocNGSampleBuffer) > 0; }));
  std::vector<unsigned> types;
  for (const auto& event : told) {
    types.push_back(event->getEventType());
    // The answers are made on another thread but have to carry the dispatcher's id as their
    // source.
    EXPECT_EQ(as<Message>(event.get())->getSourceEid(), dispatcher());
  }
  EXPECT_THAT(types, ElementsAre(kUserError, kReadAudioFile, kAllocNGSampleBuffer));
}

TEST_F(SampleTest, TheUserHearsWhatCouldNotBeRead) {
  const std::string fine = soundFile("fine.wav", 1000, 1, 0.25f), missing = folder.path() + "/missing.wav",
                    text = folder.path() + "/text.wav", huge = soundFile("huge.wav", 0, 1, 0);
  platform::writeFile(text, "not a sound");
  const uint32_t bytes = 0xfffff000;  // two thousand million frames of silence, none of them on the disk
  // Writes the length of the audio into the header, where a plain wave file has it at byte 40,
  // just before the samples begin at 44.
  FILE* header = std::fopen(huge.c_str(), "r+");
  std::fseek(header, 40, SEEK_SET);
  std::fwrite(&bytes, 4, 1, header);
  std::fclose(header);
  // Lengthens the file to match its header. The added part is a hole that reads as zeros and takes
  // hardly any room on the disk.
  ASSERT_EQ(truncate(huge.c_str(), off_t(bytes) + 44), 0);

  // A file that cannot be understood is left out and the others are still read, but too much audio
  // for the memory refuses the whole request, so the message then counts both files. An empty list
  // is answered without audio and without a complaint.
  const struct {
    std::vector<std::string> paths;
    bool answers;  // with audio
    std::string error;
  } cases[] = {
      {{fine}, true, ""},
      {{missing}, false, "Kaleidorum could not read the audio file: " + missing},
      {{text, fine}, true, "Kaleidorum could not read the audio file: " + text},
      {{huge}, false, "The audio file " + huge + " could not be read as doing so would exceed the maximum RAM"},
      {{fine, huge}, false, "2 audio files could not be read as doing so would exceed the maximum RAM"},
      {{}, false, ""},
  };
  for (const auto& [paths, answers, error] : cases) {
    const StandardMessage* answer = read(paths, {0.f, 1, 0, kNewBuffer, 0, 0, 0});
    ASSERT_TRUE(answer) << error;
    EXPECT_EQ(answer->getValue() != nullptr, answers) << error;
    EXPECT_THAT(userError(), HasSubstr(error));
    // An empty text is found in any message, so the check above says nothing for the cases without
    // an error; this one does.
    EXPECT_EQ(userError().empty(), error.empty());
  }
  // Once a module reports all 2048 megabytes as used, even a file of 1000 frames is refused,
  // though still answered.
  tell(kUsedSampleRamMB, 1, [](MemoryManager* mm) { return Float::newFloat(mm, 2048); });
  EXPECT_EQ(read({fine}, {0.f, 1, 0, kNewBuffer, 0, 0, 0})->getValue(), nullptr);
  EXPECT_THAT(userError(), HasSubstr("maximum RAM"));
}

// Buffers that are looked at ------------------------------------------------------------------------------------------

TEST_F(SampleTest, ASegmentIsCutOut) {
  const Ref<MediaBufferAudioNg> buffer = newBuffer(8192);
  buffer->setNumActiveElements(1000);
  // Each sample holds its own index, so the first one of a segment tells where the cut began.
  for (int i = 0; i < 8192; ++i) buffer->channel(1)[i] = float(i);
  // Start and end are percentages of the 1000 active frames, not of the 8192 in the buffer: 25 to
  // 75 gives 500 frames from 250 on. Values outside 0 to 100 are pulled back to the ends, and an
  // empty or reversed range gives nothing.
  const struct {
    float start, end;
    unsigned frames;
    float first;
  } cases[] = {{25, 75, 500, 250}, {0, 100, 1000, 0}, {-5, 200, 1000, 0}, {30, 30, 0, 0}, {60, 30, 0, 0}};
  for (const auto& [start, end, frames, first] : cases) {
    const StandardMessage* answer = ask(kCopyBufferSegment, {start, end, 1, 0}, buffer);
    const auto* segment = answer ? dynamic_cast<MediaBufferAudioNg*>(answer->getValue()) : nullptr;
    EXPECT_EQ(segment ? segment->getNumActiveElements() : 0, frames) << start;
    EXPECT_EQ(segment ? segment->channel(1)[0] : 0, first) << start;
  }
}

TEST_F(SampleTest, WindowsGetWaveformsAndSlices) {
  const Ref<MediaBufferAudioNg> buffer = newBuffer(8192);
  // Loud and silent stretches of 2048 frames take turns, one for each of the four columns of the
  // picture. A column takes two values: 0 and 0.5 where it is loud, 0 and 0 where it is silent.
  for (int i = 0; i < 8192; ++i) buffer->channel(0)[i] = i % 4096 < 2048 ? 0.5f : 0;
  for (const auto& [request, reply, numbers] :
       {std::tuple(kGetAudioWaveSegment, kAudioWaveSegment, std::vector<ParamValue>{0, 0, 11, 4}),
        std::tuple(kGetAudioWaveUpdate, kAudioWaveUpdate, std::vector<ParamValue>{0, 0, 8192, 11, 0, 8})}) {
    const StandardMessage* answer = ask(
        request,
        [&](MemoryManager* mm) {
          auto* arg = ArrayList::newArray(mm);
          arg->add(list(mm, numbers));
          arg->add(buffer->clone());
          return arg;
        },
        [](MemoryManager* mm) { return MediaBuffer::newBuffer(mm, kAudioPort, 4, 8); }, ui());
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->getEventType(), reply);
    // The buffer was sent along in this place and must not travel on to the window with the
    // answer.
    EXPECT_EQ(as<ArrayList>(answer->getArg())->get(1), nullptr);
    const float* picture = as<MediaBuffer>(answer->getValue())->cv();
    EXPECT_THAT(std::vector(picture, picture + 8), ElementsAre(0, 0.5, 0, 0, 0, 0.5, 0, 0));
  }

  // Returns the starts of the slices in percent of the buffer. The list is also empty when no
  // answer came.
  const auto slices = [&](std::vector<ParamValue> numbers, Object* audio) {
    const StandardMessage* answer = ask(kRunSliceAnalysis, numbers, audio);
    std::vector<float> starts;
    if (!answer) return starts;
    EXPECT_EQ(answer->getEventType(), kSliceAnalysis);
    EXPECT_THAT(numbersOf(answer->getArg()), ElementsAre(numbers[0].asFloat(), 0));
    for (const auto& start : *as<ArrayList>(answer->getValue()))
      starts.push_back(as<Float>(start.get())->getFloatValue());
    return starts;
  };
  // With 1 as the second number the buffer is cut into equal parts, four of them here.
  EXPECT_THAT(slices({3, 1, 4, 0.7f, 50.f}, buffer), ElementsAre(0, 25, 50, 75));
  // With 0 the slices follow the audio: it grows loud again at frame 4096 of 8192, which is 50
  // percent, give or take a little.
  EXPECT_THAT(slices({3, 0, 64, 0.7f, 50.f}, buffer), ElementsAre(0, testing::FloatNear(50, 0.02f)));
  // That second start comes about 85 ms after the first, which is enough for a least distance of
  // 50 but not for 90.
  EXPECT_THAT(slices({3, 0, 64, 0.7f, 90.f}, buffer), ElementsAre(0));  // 8192 frames are 171 ms
  EXPECT_THAT(slices({3, 0, 64, 0.7f, 50.f}, nullptr), ElementsAre());
}

}  // namespace
}  // namespace quarlo_model

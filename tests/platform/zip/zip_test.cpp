/*
 * Packs and unpacks real files in a scratch folder. A project with its media folder must come back
 * byte for byte, and archives forged with minizip, or damaged one byte at a time, must do no harm.
 * Throughout, an unzip that fails leaves nothing of its own behind and does not touch what was
 * there.
 */
#include "platform/zip.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <minizip/zip.h>
#include <sys/stat.h>

#include <filesystem>

#include "platform/files.h"
#include "support/scratch_folder.h"

using namespace platform;

TEST(Zip, AProjectAndItsMediaFolderComeBack) {
  const ScratchFolder folder;
  const std::string noise = [] {
    std::string text;
    // Unsigned arithmetic wraps, and the top byte of each step becomes a character. The fixed
    // start makes the noise the same on each run, and it hardly compresses.
    for (unsigned i = 0, x = 1; i < 700'000; ++i) text += char((x = x * 1664525 + 1013904223) >> 24);
    return text;
  }();
  // The leading dash must be taken as part of a name, not as an option.
  makeFolders(folder / "-m.media/AudioSamples");
  writeFile(folder / "-m.kmp", "project");
  writeFile(folder / "-m.media/AudioSamples/K\xc3\xa4se.aiff", noise);
  writeFile(folder / "-m.media/empty", "");
  ASSERT_FALSE(platform::zipFile(folder / "x.zip", folder / "-m.kmp", folder / "-m.media"));
  ASSERT_FALSE(unzip(folder / "x.zip", folder / "out/new"));
  EXPECT_EQ(readFile(folder / "out/new/-m.kmp", 100), "project");
  EXPECT_EQ(readFile(folder / "out/new/-m.media/AudioSamples/K\xc3\xa4se.aiff", 1'000'000), noise);
  EXPECT_EQ(readFile(folder / "out/new/-m.media/empty", 100), "");

  EXPECT_EQ(unzip(folder / "x.zip", folder / "out/new"), std::errc::file_exists);
  EXPECT_EQ(readFile(folder / "out/new/-m.kmp", 100), "project");
  // The noise alone has 700'000 bytes and exceeds the limit, so not even the target folder may
  // remain.
  EXPECT_EQ(unzip(folder / "x.zip", folder / "small", 500'000), std::errc::file_too_large);
  EXPECT_FALSE(factsOf(folder / "small").exists);

  ASSERT_FALSE(platform::zipFile(folder / "alone.zip", folder / "-m.kmp", folder / "none"));
  // A missing media folder is no error, but a missing project is, and this failure must leave the
  // older archive under the same name usable.
  EXPECT_TRUE(platform::zipFile(folder / "x.zip", folder / "missing"));
  EXPECT_FALSE(unzip(folder / "x.zip", folder / "still whole"));
}

TEST(Zip, HostileAndDamagedArchivesLeaveNothing) {
  const ScratchFolder folder;
  const auto archiveWith = [&](const char* name, unsigned mode) {
    // The leading colons pick minizip's handle type, as platform has a function of the same name.
    const ::zipFile zip = zipOpen64((folder / "x.zip").c_str(), APPEND_STATUS_CREATE);
    // The good entry comes first, so a refusal of the second has to take back what is already
    // unpacked.
    for (const char* entry : {"good", name}) {
      zip_fileinfo info{};
      // The upper 16 bits hold the Unix file mode. Pointers are compared here, which does no harm
      // for a second "good", as both modes are S_IFREG then.
      info.external_fa = static_cast<unsigned long>(entry == name ? mode : S_IFREG) << 16;
      zipOpenNewFileInZip(zip, entry, &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED, 6);
      zipWriteInFileInZip(zip, "/etc/passwd", 11);
      zipCloseFileInZip(zip);
    }
    zipClose(zip, nullptr);
  };
  const std::pair<const char*, unsigned> cases[] = {
      {"../evil", S_IFREG}, {"a/../../evil", S_IFREG}, {"/tmp/evil", S_IFREG}, {"a/..", S_IFREG},
      {"link", S_IFLNK},    {"pipe", S_IFIFO},         {"good", S_IFREG}};  // twice the same name
  for (const auto& [name, mode] : cases) {
    archiveWith(name, mode);
    EXPECT_TRUE(unzip(folder / "x.zip", folder / "out")) << name;
    EXPECT_THAT(entriesOf(folder.path()), testing::ElementsAre("x.zip")) << name;
  }

  archiveWith("fine", S_IFREG);
  const std::string whole = readFile(folder / "x.zip", 10'000).value();
  for (size_t i = 0; i < whole.size(); ++i) {  // any byte changed: unpacked or refused, never a crash
    std::string damaged = whole;
    damaged[i] = char(damaged[i] ^ 0x55);
    writeFile(folder / "x.zip", damaged);
    // A damaged size cannot make this unpack more than 100'000 bytes.
    unzip(folder / "x.zip", folder / "out", 100'000);
    // An unpacked folder would make the next round fail with file_exists before it reads the
    // archive.
    removeFile(folder / "out");
  }
  EXPECT_THAT(entriesOf(folder.path()), testing::ElementsAre("x.zip"));
}

/*
 * Runs the file and folder functions against a real file system, in a scratch folder for each
 * Files test and in the home and temporary folders for the Folders tests. writeFile, copyFile,
 * moveFile and removeFile give an error that is false on success, so ASSERT_FALSE(writeFile(...))
 * means that the write worked; makeFolders is the other way round and gives true. What would end
 * or restrict the test process itself, a kill or a size limit, happens in a child process, and the
 * parent then looks at what is left on disk.
 */
#include "platform/files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <filesystem>

#include "platform/folders.h"
#include "support/child_process.h"
#include "support/scratch_folder.h"
#include "support/test_files.h"

using namespace platform;
using testing::UnorderedElementsAre;

TEST(Files, AProcessKilledWhileReplacingLeavesTheOldFileOrTheNewOne) {
  const ScratchFolder folder;
  const std::string file = folder / "song.kmp", started = folder / "started";
  const std::string old(3'000'000, 'a'), fresh(2'000'000, 'b');
  for (int delay = 0; delay < 30; ++delay) {
    // The marker of the last round has to go, or the parent would not wait for this round's child.
    // In the first round there is none, and the error is ignored.
    removeFile(started);
    ChildProcess writer([&] {
      writeFile(file, old);
      // Written after the first whole file, so once the parent sees the marker there is a complete
      // file to find, whatever the moment of the kill.
      writeFile(started, "");
      for (;;) {
        writeFile(file, fresh);
        writeFile(file, old);
      }
    });
    while (!factsOf(started).exists) usleep(100);
    // The 30 kills fall 0 to 14.5 ms after the marker, in steps of 0.5 ms, to hit different stages
    // of a replacement.
    usleep(useconds_t(delay * 500));
    writer.killNow();
    const std::string left = contentOf(file);
    ASSERT_TRUE(left == old || left == fresh) << left.size() << " bytes left";
  }
}

TEST(Files, WhatAKilledProcessLeftGoesWithALaterWrite) {
  const ScratchFolder folder;
  // Makes an entry with a backdated time and returns its bare name, the form in which entriesOf
  // lists it.
  const auto put = [&](const std::string& name, int minutesAgo) {
    std::filesystem::create_directory(folder / name);  // of a copied folder; files are the same
    std::filesystem::last_write_time(folder / name,
                                     std::filesystem::file_time_type::clock::now() - std::chrono::minutes(minutesAgo));
    return name;
  };
  // The child ends at once and is waited for; until then it would remain as a zombie and its
  // number would still count as a process.
  const pid_t dead = fork();
  if (dead == 0) _exit(0);
  waitpid(dead, nullptr, 0);
  // The one entry to be cleared: a .tmp of an ended process, an hour old. Each of the others
  // differs in one respect: too young, an .old, of a living process, or without a process number.
  const std::string left = put(".~" + std::to_string(dead) + "-0-1.tmp", 60);
  const std::vector<std::string> others = {
      put(".~" + std::to_string(dead) + "-1-1.tmp", 1),       // perhaps of another machine
      put(".~" + std::to_string(dead) + "-2-1.old", 60),      // stepped aside for its successor: the only one
      put(".~" + std::to_string(getpid()) + "-3-1.tmp", 60),  // being written
      put(".~lock.tmp", 60)};
  ASSERT_FALSE(writeFile(folder / "song.kmp", "new"));
  const auto names = entriesOf(folder.path());
  EXPECT_EQ(std::ranges::count(names, left), 0);
  // The four others and song.kmp itself, so five names.
  EXPECT_EQ(names.size(), others.size() + 1);
}

TEST(Files, AFailedReplacementKeepsTheOldFileAndNothingElse) {
  const ScratchFolder folder;
  const std::string file = folder / "a";
  ASSERT_FALSE(writeFile(file, "old"));
  EXPECT_TRUE(ChildProcess([&] {
                // By default this signal ends a process that exceeds the limit. Ignored, it lets
                // the write fail with an error instead, here at 1000 of 5000 bytes.
                signal(SIGXFSZ, SIG_IGN);
                const rlimit small{1000, 1000};
                setrlimit(RLIMIT_FSIZE, &small);
                _exit(writeFile(file, std::string(5000, 'x')) == std::errc::file_too_large ? 0 : 1);
              }).succeeds());
  { FileReplacement dropped(file); }
  EXPECT_EQ(contentOf(file), "old");
  EXPECT_THAT(entriesOf(folder.path()), UnorderedElementsAre("a"));
}

TEST(Files, AReplacementKeepsRightsAndLinks) {
  const ScratchFolder folder;
  ASSERT_FALSE(writeFile(folder / "real", "old"));
  // Not the 0644 that a new file gets under the common umask of 022, so rights that were not
  // carried over would show.
  chmod((folder / "real").c_str(), 0640);
  std::filesystem::create_symlink("real", folder / "link");
  ASSERT_FALSE(writeFile(folder / "link", "new"));
  EXPECT_EQ(contentOf(folder / "real"), "new");
  struct stat facts {};
  stat((folder / "real").c_str(), &facts);
  EXPECT_EQ(facts.st_mode & 0777, 0640u);
  EXPECT_EQ(linkTarget(folder / "link"), std::filesystem::canonical(folder / "real"));
}

TEST(Files, CopyAndMove) {
  const ScratchFolder folder;
  // Builds the same tree anew before each run. Folders are among the entries, so it relies on
  // removeFile taking them with their contents; a link left behind would make create_symlink
  // throw.
  const auto fill = [&] {
    for (const std::string& name : entriesOf(folder.path())) removeFile(folder / name);
    makeFolders(folder / "full/deep");
    makeFolders(folder / "other");
    writeFile(folder / "a", "A");
    writeFile(folder / "b", "B");
    writeFile(folder / "full/deep/c", "C");
    writeFile(folder / "other/d", "D");
    std::filesystem::create_symlink("a", folder / "to-a");
    std::filesystem::create_hard_link(folder / "a", folder / "also-a");
  };
  struct Case {
    const char *from, *to;
    IfExists ifExists;
    bool succeeds;
    const char *at, *content;  // a file to look at afterwards
  };
  // Where a case fails, the file looked at shows that the target or the source kept its content. A
  // folder can go neither into itself nor onto its own parent.
  const Case cases[] = {
      {"a", "new", IfExists::fail, true, "new", "A"},
      {"a", "b", IfExists::replace, true, "b", "A"},
      {"a", "b", IfExists::fail, false, "b", "B"},
      {"a", "other/../a", IfExists::replace, true, "a", "A"},  // onto itself, by three ways
      {"to-a", "a", IfExists::replace, true, "a", "A"},
      {"also-a", "a", IfExists::replace, true, "a", "A"},
      {"missing", "b", IfExists::replace, false, "b", "B"},
      {"a", "nowhere/x", IfExists::replace, false, "a", "A"},
      {"full", "other", IfExists::replace, true, "other/deep/c", "C"},
      {"full", "other", IfExists::fail, false, "other/d", "D"},
      {"full/", "b", IfExists::replace, true, "b/deep/c", "C"},
      {"full", "full/deep/x", IfExists::replace, false, "full/deep/c", "C"},
      {"full/deep", "full", IfExists::replace, false, "full/deep/c", "C"},
  };
  for (const auto& [from, to, ifExists, succeeds, at, content] : cases)
    for (const auto work : {copyFile, moveFile}) {
      SCOPED_TRACE(std::string(work == copyFile ? "copy " : "move ") + from + " to " + to);
      fill();
      EXPECT_EQ(!work(folder / from, folder / to, ifExists), succeeds);
      EXPECT_EQ(contentOf(folder / at), content);
      // A copy leaves its source in place; after a move this is not asked, since a file moved onto
      // itself is still there.
      EXPECT_TRUE(work == moveFile || factsOf(folder / from).exists || std::string(from) == "missing");
      // No name made by fill starts with a dot, so one that does is a leftover of the work.
      for (const std::string& name : entriesOf(folder.path())) EXPECT_FALSE(name.starts_with('.')) << name;
    }
}

TEST(Files, FactsAndLists) {
  const ScratchFolder folder;
  ASSERT_TRUE(makeFolders(folder / "x/y/"));
  writeFile(folder / "x/y/.hidden", "12345");
  writeFile(folder / "file", "");
  // Leads back to the top: a walk that followed links would go round in circles. filesBelow must
  // list neither the link nor anything through it, yet it does list the broken link.
  std::filesystem::create_symlink(folder.path(), folder / "x/loop");
  std::filesystem::create_symlink("nowhere", folder / "x/broken");

  const FileFacts hidden = factsOf(folder / "x/y/.hidden");
  EXPECT_TRUE(hidden.exists && hidden.hidden && !hidden.folder);
  EXPECT_EQ(hidden.size, 5u);
  EXPECT_NEAR(double(hidden.modified), double(time(nullptr)), 60);
  EXPECT_TRUE(factsOf(folder / "x/").folder);
  EXPECT_FALSE(factsOf(folder / "x/broken").exists);
  EXPECT_EQ(linkTarget(folder / "x/broken"), std::nullopt);
  EXPECT_EQ(linkTarget(folder / "file"), std::nullopt);
  // A file in the way fails it, as the last part of the path or in the middle.
  EXPECT_FALSE(makeFolders(folder / "file"));
  EXPECT_FALSE(makeFolders(folder / "file/below"));
  EXPECT_THAT(entriesOf(folder / "x"), UnorderedElementsAre("y", "loop", "broken"));
  EXPECT_THAT(filesBelow(folder / "x"), UnorderedElementsAre(folder / "x/y/.hidden", folder / "x/broken"));
  EXPECT_EQ(removeFile(folder / "missing"), std::errc::no_such_file_or_directory);
  EXPECT_GT(freeBytesAt(folder.path()), 0u);
}

// The first check needs a home without user-dirs.dirs, and the last line removes the file again
// for whatever runs later.
TEST(Folders, FollowTheDesktopsSettings) {
  const std::string home = homeFolder();
  EXPECT_EQ(musicFolder(), home + "/Music");
  makeFolders(home + "/.config");
  // The file holds \$ for a plain dollar sign, so only $HOME is replaced. The comment and the
  // desktop's line must be passed over.
  writeFile(home + "/.config/user-dirs.dirs",
            "# x\nXDG_DESKTOP_DIR=\"$HOME/Desk\"\nXDG_MUSIC_DIR=\"$HOME/Meine \\$Musik\"\n");
  EXPECT_EQ(musicFolder(), home + "/Meine $Musik");
  // A setting that names the home folder itself counts as none, and the default returns.
  writeFile(home + "/.config/user-dirs.dirs", "XDG_MUSIC_DIR=\"$HOME/\"\n");
  EXPECT_EQ(musicFolder(), home + "/Music");
  removeFile(home + "/.config/user-dirs.dirs");
}

TEST(Folders, OnlyWhatReallyLiesInTheTemporaryFolderIsTemporary) {
  const std::string temporary = temporaryFolder();
  ASSERT_TRUE(temporary.ends_with('/'));
  struct stat facts {};
  stat(temporary.c_str(), &facts);
  EXPECT_EQ(facts.st_mode & 0777, 0700u);
  std::filesystem::create_symlink(homeFolder(), temporary + "out");

  // The .. is resolved before the comparison, and the path still ends inside.
  EXPECT_TRUE(isTemporary(temporary + "take.aiff"));
  EXPECT_TRUE(isTemporary(temporary + "Samples/../take.aiff"));
  // The folder itself does not count, nor does a path that leaves it by .. or through the link,
  // nor an empty one.
  for (const std::string& path :
       {temporary, temporary + "../x", temporary + "out/x", std::string("/var/x"), std::string()})
    EXPECT_FALSE(isTemporary(path)) << path;
}

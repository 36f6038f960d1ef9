/*
 * Tests a store of settings kept as "key = value" lines in a text file. set() and remove() return
 * something true on failure, while the single-value getters return an empty optional for a value
 * that is missing, damaged or of another type. The tests cover several processes writing at once,
 * values of different types, lines the store can't read, and the place of the default file.
 */
#include "platform/settings.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <clocale>

#include "platform/files.h"
#include "platform/folders.h"
#include "support/child_process.h"
#include "support/scratch_folder.h"

using platform::Settings;
using platform::SettingValue;
using testing::ElementsAre;
using testing::IsEmpty;

TEST(Settings, ProcessesThatWriteAtOnceLoseNothing) {
  const ScratchFolder folder;
  const Settings settings(folder / "common.conf");
  const auto write = [&](const std::string& name) {
    // The name is copied because the parameter may refer to a temporary that is gone when the
    // function runs.
    return [&, name] {
      for (int i = 0; i < 100; ++i)
        if (settings.set(name + std::to_string(i), i) || settings.set(name, i)) _exit(1);
    };
  };
  // All three exist before the first result is asked for, so their writes can overlap. A process
  // that wrote back an outdated copy of the file would lose keys of the others.
  ChildProcess application(write("application")), plugIn(write("plug-in")), device(write("device"));
  EXPECT_TRUE(application.succeeds() && plugIn.succeeds() && device.succeeds());
  for (const std::string name : {"application", "plug-in", "device"}) {
    EXPECT_EQ(settings.number(name), 99);
    for (int i = 0; i < 100; ++i) ASSERT_EQ(settings.number(name + std::to_string(i)), i) << name;
  }
}

TEST(Settings, ValuesComeBackAsTheyWere) {
  const ScratchFolder folder;
  const Settings settings(folder / "deep/in/x.conf");
  // Neither the file nor its folders exist yet: reading finds nothing, and the first set() has to
  // create them.
  EXPECT_EQ(settings.text("AudioInputDevice"), std::nullopt);
  // Quotes, a backslash before an n, brackets, a comma, line ends and # could each be taken for
  // syntax when the file is read back.
  const std::string hard = "\"Line\" \\n = [1, 2]\nsecond # line\r\xc3\xa9";
  ASSERT_FALSE(settings.set({{"text", hard},
                             {"empty", ""},
                             {"whole", 44100},
                             {"fraction", 0.1},
                             {"on", true},
                             {"off", false},
                             {"lower", "yes"},
                             {"texts", std::vector<std::string>{hard, "", "x"}},
                             {"numbers", std::vector<double>{0, -1.5, 1e300}},
                             {"nothing", std::vector<std::string>{}}}));
  EXPECT_EQ(settings.text("text"), hard);
  EXPECT_EQ(settings.text("empty"), "");
  EXPECT_EQ(settings.number("whole"), 44100);
  EXPECT_EQ(settings.number("fraction"), 0.1);
  // A flag is kept as text, and the comparison minds the case: "yes" is a text that counts as
  // false, while a number is no flag at all.
  EXPECT_EQ(settings.text("on"), "YES");
  EXPECT_EQ(settings.flag("on"), true);
  EXPECT_EQ(settings.flag("off"), false);
  EXPECT_EQ(settings.flag("lower"), false);
  EXPECT_EQ(settings.flag("whole"), std::nullopt);
  EXPECT_EQ(settings.number("text"), std::nullopt);
  EXPECT_THAT(settings.texts("texts"), ElementsAre(hard, "", "x"));
  EXPECT_THAT(settings.numbers("numbers"), ElementsAre(0, -1.5, 1e300));
  EXPECT_THAT(settings.texts("nothing"), IsEmpty());

  ASSERT_FALSE(settings.remove("whole"));
  EXPECT_EQ(settings.number("whole"), std::nullopt);
  EXPECT_EQ(settings.number("fraction"), 0.1);
}

TEST(Settings, LinesOfOthersStayAndDamageIsOnlyLocal) {
  const ScratchFolder folder;
  const std::string file = folder / "x.conf";
  // A comment, an unclosed quote, a number with a letter behind it, an unknown form, and a last
  // line without a line end.
  platform::writeFile(file, "# by hand\nA = \"cut\nB = 12x\nC = {later: form}\nD = 4");
  const Settings settings(file);
  EXPECT_EQ(settings.text("A"), std::nullopt);
  EXPECT_EQ(settings.number("B"), std::nullopt);
  EXPECT_EQ(settings.number("D"), 4);
  ASSERT_FALSE(settings.set("B", 13));
  ASSERT_FALSE(settings.set("E", "new"));
  // B is replaced in its place and E goes to the end, after D has received its missing line end.
  // The other lines stay byte for byte, even the damaged A.
  EXPECT_EQ(platform::readFile(file, 1000), "# by hand\nA = \"cut\nB = 13\nC = {later: form}\nD = 4\nE = \"new\"\n");
  // A line break in the key would tear its line in two, so it is refused.
  EXPECT_TRUE(settings.set("no\nkey", 1));
}

TEST(Settings, TheCommonFileLiesInTheSettingsFolder) {
  // One object finds the file by itself and the other is given its path, so a match shows that
  // both mean the same file.
  ASSERT_FALSE(Settings().set("ControlRate", 8));
  EXPECT_EQ(Settings(platform::settingsFolder() + "/Kaleidorum.conf").number("ControlRate"), 8);
}

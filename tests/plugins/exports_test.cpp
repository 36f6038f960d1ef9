#include <gmock/gmock.h>

#include "support/other_programs.h"
#include "support/test_data.h"

namespace {

std::string saidOfLibrary(const std::string& tool, const std::string& name) {
  return outputOf(tool + " '" + builtFile("plugins/" + name + ".so") + "'");
}

std::string exportsOf(const std::string& name) { return saidOfLibrary("nm -D --defined-only --just-symbols", name); }

// Whatever else they exported, two of them in one host would share.
TEST(PluginLibraries, ExportTheirEntryPointsOnly) {
  EXPECT_EQ(exportsOf("KaleidorumVST"), "VSTPluginMain\n");
  EXPECT_EQ(exportsOf("KaleidorumAU"), "KaleidorumAUEntry\nKaleidorumAUFactory\n");
  EXPECT_EQ(exportsOf("KaleidorumAUMX"), "KaleidorumAUMXEntry\nKaleidorumAUMXFactory\n");
}

// They host no units and open no sound card, and a host may have these libraries in versions of its own.
TEST(PluginLibraries, BringNoLibrariesIntoTheirHostThatTheyDontUse) {
  using namespace testing;
  for (const char* name : {"KaleidorumVST", "KaleidorumAU", "KaleidorumAUMX"})
    EXPECT_THAT(saidOfLibrary("ldd", name),
                AllOf(HasSubstr("libjack"), Not(ContainsRegex("fluidsynth|SDL|lilv|rtaudio|pulse"))));
}

}  // namespace

#include <gmock/gmock.h>

#include "support/other_programs.h"
#include "support/test_data.h"

namespace {

std::string saidOfLibrary(const std::string& tool, const std::string& file) {
  return outputOf(tool + " '" + builtFile("plugins/" + file) + "'");
}

// Whatever else they exported, two of them in one host would share.
TEST(PluginLibraries, ExportTheirEntryPointsOnly) {
  const std::pair<std::string, const char*> exports[] = {
      {"KaleidorumVST", "VSTPluginMain\n"},
      {"KaleidorumAU", "KaleidorumAUEntry\nKaleidorumAUFactory\n"},
      {"KaleidorumAUMX", "KaleidorumAUMXEntry\nKaleidorumAUMXFactory\n"}};
  for (const auto& [name, symbols] : exports)
    for (const char* part : {".so", ".engine"})
      EXPECT_EQ(saidOfLibrary("nm -D --defined-only --just-symbols", name + part), symbols) << part;
}

// They host no units and open no sound card, and a host may have these libraries in versions of its own.
TEST(PluginLibraries, BringNoLibrariesIntoTheirHostThatTheyDontUse) {
  using namespace testing;
  for (const std::string name : {"KaleidorumVST", "KaleidorumAU", "KaleidorumAUMX"}) {
#ifndef SANITIZED  // a sanitizer brings libraries of its own
    EXPECT_THAT(saidOfLibrary("ldd", name + ".so"), Not(ContainsRegex("Qt|stdc|jack")));
#endif
    EXPECT_THAT(saidOfLibrary("ldd", name + ".engine"),
                AllOf(HasSubstr("libjack"), Not(ContainsRegex("fluidsynth|SDL|lilv|rtaudio|pulse"))));
  }
}

}  // namespace

#include <gtest/gtest.h>

#include "support/test_data.h"

namespace {

std::string exportsOf(const std::string& name) {
  const std::string command = "nm -D --defined-only --just-symbols '" + builtFile("plugins/" + name + ".so") + "'";
  const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
  char text[4096];
  return {text, std::fread(text, 1, sizeof text, pipe.get())};
}

// Whatever else they exported, two of them in one host would share.
TEST(PluginLibraries, ExportTheirEntryPointsOnly) {
  EXPECT_EQ(exportsOf("KaleidorumVST"), "VSTPluginMain\n");
  EXPECT_EQ(exportsOf("KaleidorumAU"), "KaleidorumAUEntry\nKaleidorumAUFactory\n");
  EXPECT_EQ(exportsOf("KaleidorumAUMX"), "KaleidorumAUMXEntry\nKaleidorumAUMXFactory\n");
}

}  // namespace

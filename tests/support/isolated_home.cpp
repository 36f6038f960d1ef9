#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace {

// Every test program has a home folder of its own: no test sees or changes the user's files and settings.
class IsolatedHome : public testing::Environment {
 public:
  IsolatedHome() {
    char name[] = "/tmp/kaleidorum-test-XXXXXX";
    if (!mkdtemp(name)) std::abort();
    home_ = name;
    setenv("HOME", name, 1);
    for (const char* folder : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"}) unsetenv(folder);
  }
  void TearDown() override {
    std::error_code ignored;
    std::filesystem::remove_all(home_, ignored);
  }

 private:
  std::filesystem::path home_;
};

[[maybe_unused]] const auto* const isolatedHome = testing::AddGlobalTestEnvironment(new IsolatedHome);

}  // namespace

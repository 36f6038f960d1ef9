#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace {

// Every test begins with an empty home.
class Sweeper : public testing::EmptyTestEventListener {
 public:
  explicit Sweeper(std::filesystem::path home) : home_(std::move(home)) {}

 private:
  void OnTestEnd(const testing::TestInfo&) override {
    std::error_code ignored;
    for (const auto& item : std::filesystem::directory_iterator(home_, ignored))
      std::filesystem::remove_all(item, ignored);
  }
  const std::filesystem::path home_;
};

// Every test program has a home folder of its own: no test sees or changes the user's files and settings.
class IsolatedHome : public testing::Environment {
 public:
  IsolatedHome() {
    std::string name = std::filesystem::temp_directory_path() / "kaleidorum-test-XXXXXX";
    if (!mkdtemp(name.data())) std::abort();
    home_ = name;
    setenv("HOME", name.c_str(), 1);
    setenv("LV2_PATH", (name + "/.lv2").c_str(), 1);  // nor the machine's plug-ins
    testing::UnitTest::GetInstance()->listeners().Append(new Sweeper(home_));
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

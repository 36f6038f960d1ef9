// Runs a fuzz target without clang: changes the inputs of folders at random for some seconds. It finds what lies near;
// `cmake --preset fuzz` builds the same target with libFuzzer, which digs deeper.
#include <sanitizer/common_interface_defs.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <string>
#include <vector>

#include "support/test_seed.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);
// An input that makes the target eat memory ends here as a failure, before the machine suffers.
extern "C" [[gnu::visibility("default")]] const char* __asan_default_options() { return "hard_rss_limit_mb=2048"; }

namespace {

constexpr size_t kMaxSize = 1 << 18;
constexpr unsigned kTimeout = 20;  // seconds that one input may take

// Global, because the signal handler and the sanitizer's callback have no other way to reach them.
std::string input, saveAs;

void saveInput() {
  std::ofstream(saveAs, std::ios::binary) << input;
  std::fprintf(stderr, "The input is in %s\n", saveAs.c_str());
}

// _exit() skips destructors and exit handlers, which cannot be relied on in the middle of a broken
// run.
void saveAndExit(int signal) {
  std::fprintf(stderr, signal == SIGALRM ? "Took longer than %u seconds.\n" : "Aborted.\n", kTimeout);
  saveInput();
  _exit(1);
}

// Makes one random change. `at` may be the end of the text; then `length` is 0, erasing does
// nothing and replacing only inserts. With 10 bytes, `at` 8 and 20 drawn, `length` is 2.
void change(std::string& text, const std::string& other, std::mt19937& random) {
  const auto below = [&](size_t limit) { return limit ? random() % limit : 0; };
  const size_t at = below(text.size() + 1), length = std::min(below(32) + 1, text.size() - at);
  static constexpr uint32_t kEdges[] = {0, 1, 0x7f, 0x80, 0xff, 0x7fff, 0xffff, 0x7fffffff, 0x80000000, 0xffffffff};
  switch (random() % 7) {
    case 0:
      text.erase(at, length);
      break;
    case 1:
      text.insert(at, text.substr(below(text.size()), below(64)));
      break;
    case 2:
      text.insert(at, 1, char(random()));
      break;
    case 3:
      text.replace(at, length, other.substr(below(other.size()), below(64)));
      break;
    case 4:
      text.resize(at);
      break;
    case 5: {
      const uint32_t edge = kEdges[below(std::size(kEdges))];
      // Lowest byte first: 0x7fff becomes ff 7f 00 00, cut off where the text ends.
      for (size_t i = 0; i < 4 && at + i < text.size(); ++i) text[at + i] = char(edge >> 8 * i);
      break;
    }
    default:
      // Flips a single bit; the shift binds more tightly than the ^.
      if (at < text.size()) text[at] = char(text[at] ^ 1 << random() % 8);
  }
  if (text.size() > kMaxSize) text.resize(kMaxSize);
}

}  // namespace

int main(int count, char** arguments) {  // SECONDS SAVE-AS FOLDER...
  if (count < 4) return 2;
  // The empty input is there even if the folders hold nothing, so that inputs.size() is never 0 as
  // a divisor.
  std::vector<std::string> inputs{""};
  for (int folder = 3; folder < count; ++folder) {
    for (const auto& entry : std::filesystem::directory_iterator(arguments[folder])) {
      std::ifstream file(entry.path(), std::ios::binary);
      inputs.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
    }
  }
  // Folders are listed in no fixed order. Sorting lets the same seed choose the same inputs again.
  std::ranges::sort(inputs);
  saveAs = arguments[2];
  // Sanitizer reports come through the callback, std::abort() and the alarm through the signals;
  // each way the input is saved.
  __sanitizer_set_death_callback(saveInput);
  signal(SIGABRT, saveAndExit);
  signal(SIGALRM, saveAndExit);

  std::mt19937 random(testSeed());
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(std::atoi(arguments[1]));
  size_t runs = 0;
  // Every input runs once unchanged, even when the time is already up. After that they take turns,
  // each with one to six changes.
  for (; runs < inputs.size() || std::chrono::steady_clock::now() < end; ++runs) {
    input = inputs[runs % inputs.size()];
    if (runs >= inputs.size())
      for (unsigned changes = 1 + random() % 6; changes; --changes)
        change(input, inputs[random() % inputs.size()], random);
    // Each call replaces the alarm before it, so the time counts for one input alone.
    alarm(kTimeout);
    LLVMFuzzerTestOneInput(reinterpret_cast<const uint8_t*>(input.data()), input.size());
  }
  std::printf("%zu inputs\n", runs);
}

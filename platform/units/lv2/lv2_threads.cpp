#include "platform/units/lv2/lv2_threads.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <iterator>
#include <mutex>
#include <thread>

#include "platform/files.h"

namespace platform {

namespace {
const std::string kTasksFolder = "/proc/self/task/";

std::set<std::string> tasksNow() {
  const std::vector<std::string> names = entriesOf(kTasksFolder);
  return {names.begin(), names.end()};
}

// One that is ready to run counts, also while others have the processor.
bool isTaskAtWork(const std::string& task) {
  std::ifstream file(kTasksFolder + task + "/stat");
  std::string text;
  std::getline(file, text);
  const size_t name = text.rfind(')');  // then a space and the state
  return name != std::string::npos && name + 2 < text.size() && (text[name + 2] == 'R' || text[name + 2] == 'D');
}

std::mutex tasksOfPluginsMutex;
std::set<std::string> tasksOfPlugins;
}  // namespace

Lv2Threads::Watch::Watch() : before_(tasksNow()) {}

Lv2Threads::Watch::~Watch() {
  const std::set<std::string> now = tasksNow();
  const std::lock_guard lock(tasksOfPluginsMutex);
  std::erase_if(tasksOfPlugins, [&](const std::string& task) { return !now.contains(task); });
  std::ranges::set_difference(now, before_, std::inserter(tasksOfPlugins, tasksOfPlugins.end()));
}

void Lv2Threads::awaitIdle() {
  constexpr int kMostLooks = 1000, kIdleLooks = 5;
  const std::lock_guard lock(tasksOfPluginsMutex);
  if (tasksOfPlugins.empty()) return;
  int idle = 0;
  for (int look = 0; look < kMostLooks && idle < kIdleLooks; ++look) {
    idle = std::ranges::any_of(tasksOfPlugins, isTaskAtWork) ? 0 : idle + 1;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  if (idle < kIdleLooks) tasksOfPlugins.clear();  // one never rests: the next units needn't wait for it too
}

}  // namespace platform

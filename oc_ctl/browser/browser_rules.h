#pragma once
#include <cstdint>
#include <functional>
#include <string>

// What the library's browser shows of a folder, and where the presets of hosted units lie.
namespace browser {

enum class Filter { Everything, ModulePresets, Stacks };
bool shows(Filter, const std::string& path, bool isDir);

std::string stringFromFileSize(uint64_t bytes);

enum class PresetDomain { User = 1, Computer = 2 };
std::string getAuPresetDirWithDomainMask(PresetDomain);  // empty: there is no library folder

// A unit's own folder in there. Only the user's is made. Empty: there is none, or the computer's has nothing in it.
struct PresetDir {
  std::string path = {};
  std::string failure = {};  // for the user: why it could not be made
  std::string inTheWay = {};  // for the log: a level of it that is no folder
};
PresetDir getAuPresetDirForPlugin(const std::string& plugin, const std::string& manuf, PresetDomain);

}  // namespace browser

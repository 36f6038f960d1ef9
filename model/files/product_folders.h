#pragma once
#include <string>

// Where the product keeps its files. Folders are made when they are asked for; "" when the user has no Music folder.
namespace quarlo_model {

enum class ProductFolder {
  userProjects,
  userModules,
  userStacks,
  userAudio,
  midi,
  favorites,
  controllerSetups,
  supportFiles,
  autoSaves,
  speechSamples,
  factoryModules,
  demoProjects,
  factoryStacks,
  factoryAudio,
};
std::string pathOf(ProductFolder folder);
std::string musicPath(const std::string& subPath);  // begins with a slash, or is empty

std::string autoSavePathForUntitled();
std::string exportPathForStack(const std::string& category, const std::string& stackName);

enum class Log { application, rewireDevice, plugin };
std::string pathOf(Log log);

}  // namespace quarlo_model

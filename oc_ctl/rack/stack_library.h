#pragma once
#include <map>
#include <string>
#include <vector>

#include "views/kv_stack_list_item.h"

namespace quarlo_base {
class MemoryManager;
}

// The stacks that can be taken into a project: the program's own and the user's, in folders by category. Only what the
// files say of themselves is read.
class StackLibrary {
 public:
  static constexpr const char* kNoCategory = "None";  // of the stacks that lie in the user's folder itself
  explicit StackLibrary(quarlo_base::MemoryManager* mm) : mm_(mm) {}

  static std::string exportPathForStack(const std::string& name, const std::string& category);

  void setNeedReload() { needReload_ = true; }
  void reloadIfNeeded();
  const std::vector<std::string>& categories() const { return categories_; }  // the program's first
  size_t numFactoryCategories() const { return numFactoryCategories_; }
  const std::vector<std::string>& userCategories() const { return userCategories_; }  // "None" first
  void addUserCategoryIfNeeded(const std::string& category);
  const std::vector<KMStackInfo>& stackInfoListForCategory(const std::string&) const;  // empty for an unknown one
  bool readFile(const std::string& path, KMStackInfo&);

 private:
  void readFolder(const std::string& path, std::vector<std::string>& categories);
  void readStacks(const std::string& folder, const std::string& category);

  quarlo_base::MemoryManager* const mm_;
  std::vector<std::string> categories_, userCategories_;
  size_t numFactoryCategories_ = 0;
  std::map<std::string, std::vector<KMStackInfo>> stacks_;
  bool needReload_ = true;
};

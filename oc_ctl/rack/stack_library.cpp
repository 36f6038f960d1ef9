/*
 * Reads the factory and user stack folders into a list of categories and a map from category to
 * stack infos. reloadIfNeeded() does this when the reload flag is set, and lookups then use the
 * result without touching the disk. Each subfolder is a category, and each .kstk file in it that
 * can be read is a stack.
 */
#include "oc_ctl/rack/stack_library.h"

#include <algorithm>
#include <filesystem>

#include "model/media/files/kalei_file_utils.h"
#include "model/media/files/stack_info.h"
#include "model/runtime/base/text_stream.h"

using quarlo_model::KaleiFileUtils;
namespace fs = std::filesystem;

// The display category for loose stacks has no folder of its own, so it is passed on as an empty
// name.
std::string StackLibrary::exportPathForStack(const std::string& name, const std::string& category) {
  return KaleiFileUtils::libraryExportPathForStack(category == kNoCategory ? "" : category, name);
}

void StackLibrary::reloadIfNeeded() {
  if (!std::exchange(needReload_, false)) return;
  categories_.clear();
  stacks_.clear();
  std::vector<std::string> factory;
  readFolder(KaleiFileUtils::getBrowserPathForFactoryStacks(), factory);
  // Taken before any user folder is read, so the factory categories are exactly the first ones in
  // the list.
  numFactoryCategories_ = categories_.size();
  userCategories_ = {kNoCategory};
  readStacks(KaleiFileUtils::getBrowserPathForUserStacks(), kNoCategory);
  // readStacks() has listed the category even if it found no files. It is removed from the shown
  // categories but stays among the user's.
  if (stacks_[kNoCategory].empty()) std::erase(categories_, kNoCategory);
  readFolder(KaleiFileUtils::getBrowserPathForUserStacks(), userCategories_);
}

void StackLibrary::readFolder(const std::string& path, std::vector<std::string>& categories) {
  std::error_code none;
  std::vector<fs::path> folders;
  // With the error code, a folder that can't be opened reads as empty instead of throwing.
  for (const auto& entry : fs::directory_iterator(path, none))
    if (entry.is_directory(none)) folders.push_back(entry.path());
  // Directory iteration has no defined order.
  std::ranges::sort(folders);
  for (const fs::path& folder : folders) {
    const std::string category = folder.filename();
    if (category == "_Templates__" || category.find(".media") != std::string::npos) continue;
    categories.push_back(category);
    readStacks(folder, category);
  }
}

void StackLibrary::readStacks(const std::string& folder, const std::string& category) {
  // A user folder named like a factory one isn't listed twice; its stacks join the same entry.
  if (std::ranges::find(categories_, category) == categories_.end()) categories_.push_back(category);
  std::error_code none;
  std::vector<fs::path> files;
  for (const auto& entry : fs::directory_iterator(folder, none))
    if (entry.path().extension() == ".kstk") files.push_back(entry.path());
  std::ranges::sort(files);
  // A file that fails to read is left out and the others still load.
  for (const fs::path& file : files)
    if (KMStackInfo info; readFile(file, info)) stacks_[category].push_back(std::move(info));
}

bool StackLibrary::readFile(const std::string& path, KMStackInfo& info) {
  quarlo_base::TextFileObjectInputStream stream(mm_, path);
  if (stream.readMagicNumber() != quarlo_base::kMagicCodeText) {
    quarlo_base::print("KCMainCtlr: illegal magic number for file!\n");
    return false;
  }
  // Skips objects of other types up to the first StackInfo; a null object ends the search.
  while (quarlo_base::Object* object = stream.readObject()) {
    const auto* found = dynamic_cast<const quarlo_model::StackInfo*>(object);
    if (!found) continue;
    info = {fs::path(path).stem(), textOf(found->authorName), textOf(found->description), path, found->origBpm};
    if (info.author.empty() || info.author == "None") info.author = "unknown";  // as an empty field is exported
    return true;
  }
  quarlo_base::print("KCMainCtlr error reading .kstk file!\n");
  return false;
}

// The addition lasts until the next reload, which rebuilds the list from the folders.
void StackLibrary::addUserCategoryIfNeeded(const std::string& category) {
  if (std::ranges::find(userCategories_, category) == userCategories_.end()) userCategories_.push_back(category);
}

const std::vector<KMStackInfo>& StackLibrary::stackInfoListForCategory(const std::string& category) const {
  // Static, so that the returned reference stays valid for an unknown category.
  static const std::vector<KMStackInfo> none;
  const auto found = stacks_.find(category);
  return found == stacks_.end() ? none : found->second;
}

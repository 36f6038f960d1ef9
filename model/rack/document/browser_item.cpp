/*
 * Builds a tree of files and folders that is read from the disk only as far as somebody asks.
 * numChildren() fills a folder at the first call, lets the delegate filter and rename the entries,
 * and orders them by sort.txt if there is one. Searching by path sees only children that are
 * loaded already, while searching by outline path loads folders on its way down. Children are
 * shared, but each has just a plain pointer to its parent, which removeAllChildren() clears.
 */
#include "model/rack/document/browser_item.h"

#include <algorithm>
#include <unordered_map>

#include "model/media/files/file_names.h"
#include "platform/files.h"

namespace quarlo_model {

// The walk starts at the item itself, so an item counts as its own parent. For null the result is
// false.
bool KMBrowserItem::hasParent(const KMBrowserItem* item) const {
  const KMBrowserItem* above = this;
  while (above && above != item) above = above->parent_;
  return above;
}

// Children can outlive this item if others hold them, so they must not keep pointing at it. One
// that has another parent by now keeps that.
void KMBrowserItem::removeAllChildren() {
  for (const Ptr& child : children_)
    if (child->parent_ == this) child->parent_ = nullptr;
  children_.clear();
}

void KMBrowserItem::flush() {
  for (const Ptr& child : children_) child->flush();
}

void KMBrowserItem::sortChildrenByModificationDate() {
  // Each date is fetched once before sorting, since a file item asks the disk for it and a date
  // that changed meanwhile would upset the order. The newest come first; equal dates keep their
  // order.
  std::vector<std::pair<int64_t, Ptr>> dated;
  for (const Ptr& child : children_) dated.emplace_back(child->modificationDate(), child);
  std::ranges::stable_sort(dated, std::greater(), [](const auto& item) { return item.first; });
  std::ranges::transform(dated, children_.begin(), [](const auto& item) { return item.second; });
}

// Goes depth first and includes this item. An item made from a link is found by the path of its
// target.
KMBrowserItem* KMBrowserItem::searchChildrenForPath(const std::string& wanted) {
  if (path() == wanted) return this;
  for (const Ptr& child : children_)
    if (KMBrowserItem* found = child->searchChildrenForPath(wanted)) return found;
  return nullptr;
}

std::string KMBrowserItem::outlinePath() const { return (parent_ ? parent_->outlinePath() : "") + "/" + name(); }

KMBrowserItem* KMBrowserItem::itemForOutlinePath(std::string_view wanted) {
  // The whole name is compared instead of splitting the path at slashes, so an item named A/B can
  // be found.
  const std::string start = "/" + name();  // names may hold a slash themselves
  if (!wanted.starts_with(start)) return nullptr;
  const std::string_view rest = wanted.substr(start.size());
  if (rest.empty()) return this;
  // The rest has to begin with a slash: for /Drums2, an item named Drums leaves 2 and is no match.
  // A child that leads nowhere doesn't end the search, as a sibling may fit too.
  for (size_t i = 0; rest[0] == '/' && i < numChildren(); ++i)
    if (KMBrowserItem* found = childAtIndex(i)->itemForOutlinePath(rest)) return found;
  return nullptr;
}

KMFileBrowserItem::KMFileBrowserItem(const std::string& path, std::string alternateName)
    : KMBrowserItem(std::move(alternateName)) {
  setPath(path);
  if (name_.empty()) name_ = fileNameOf(path_);  // of a link: that of its target
}

void KMFileBrowserItem::setPath(const std::string& path) {
  const auto target = platform::linkTarget(path);
  isAlias_ = target.has_value();
  // Set before the facts are asked for, so that a link to a folder counts as a folder.
  path_ = target.value_or(path);
  isDir_ = platform::factsOf(path_).folder;
}

int64_t KMFileBrowserItem::modificationDate() const { return platform::factsOf(path_).modified; }

void KMFileBrowserItem::setItemTypeFromPath() {
  static constexpr std::pair<const char*, BrowserItemType> kTypes[] = {
      {"KMOD", kModuleFileItem}, {"KSTK", kStackFileItem}, {"AIF", kAudioFileItem},    {"AIFF", kAudioFileItem},
      {"WAV", kAudioFileItem},   {"SD2", kAudioFileItem},  {"MP3", kAudioFileItem},    {"M4A", kAudioFileItem},
      {"FA", kAudioFileItem},    {"MID", kMidiFileItem},   {"AUPRESET", kAuPresetItem}};
  // Without a match the type stays as it was, so a general type has to be set before this. Folders
  // are tested as well, and a listed extension replaces their type.
  for (const auto& [extension, type] : kTypes)
    if (hasExtension(path_, extension)) itemType_ = type;
}

size_t KMFileBrowserItem::numChildren() {
  // Having no children is the sign that a folder was not read yet, so an empty one is read again
  // at each call.
  if (!isDir_ || !children_.empty()) return children_.size();
  std::string sortFile;
  for (const std::string& entry : platform::entriesOf(path_)) {
    const std::string entryPath = path_ + "/" + entry;
    const platform::FileFacts facts = platform::factsOf(entryPath);
    // Noted before the test for hidden entries, so a hidden sort.txt still counts, though it never
    // becomes a child.
    if (entry == "sort.txt") sortFile = entryPath;
    if (entry == "sort.txt" || facts.hidden) continue;
    if (delegate_ && !delegate_->browserItemShouldAddChildItemForPath(*this, entryPath, facts.folder)) continue;
    auto child = std::make_shared<KMFileBrowserItem>(
        entryPath, delegate_ ? delegate_->browserItemAlternateNameForPath(*this, entryPath, facts.folder) : "");
    child->setParent(this);
    // Passed on so that the delegate also decides about the folders further down.
    child->setDelegate(delegate_);
    child->setItemType(facts.folder ? kFolderItem : kOtherFileItem);
    child->setItemTypeFromPath();
    children_.push_back(std::move(child));
  }
  if (!sortFile.empty()) sortChildren(sortFile);
  return children_.size();
}

// Lines against lines, otherwise names against names: that is no consistent order, so the plainest way of sorting.
void KMFileBrowserItem::sortChildren(const std::string& sortFile) {
  constexpr uint64_t kLargestSortFile = 1 << 20;
  const auto text = platform::readFile(sortFile, kLargestSortFile);
  if (!text) return;
  // The keys are views into the text, which therefore has to live as long as the map.
  std::unordered_map<std::string_view, size_t> lines;
  std::string_view rest = *text;
  for (size_t number = 0; !rest.empty(); ++number) {
    const size_t end = std::min(rest.find('\n'), rest.size());
    std::string_view line = rest.substr(0, end);
    if (line.ends_with('\r')) line.remove_suffix(1);
    // For a name that occurs twice the first line counts, as emplace() doesn't replace an entry.
    lines.emplace(line, number);
    // The minimum covers a last line without a line break, where end + 1 would go past the end.
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  // Example: the file lists C, then A, but not B. C comes before A by lines, A before B and B
  // before C by names, which is a circle.
  const auto comesBefore = [&](const Ptr& a, const Ptr& b) {
    const auto lineA = lines.find(a->name()), lineB = lines.find(b->name());
    return lineA != lines.end() && lineB != lines.end() ? lineA->second < lineB->second : a->name() < b->name();
  };
  // Insertion sort ends even with such a circle, whereas std::sort requires a consistent order and
  // has undefined behaviour without one.
  for (size_t i = 1; i < children_.size(); ++i)
    for (size_t k = i; k > 0 && comesBefore(children_[k], children_[k - 1]); --k)
      std::swap(children_[k], children_[k - 1]);
}

}  // namespace quarlo_model

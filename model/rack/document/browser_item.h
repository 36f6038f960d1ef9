#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace quarlo_model {

class KMBrowserItem;

// Chooses and names what a browser shows of a folder.
class KMBrowserItemDelegate {
 public:
  virtual bool browserItemShouldAddChildItemForPath(KMBrowserItem& parent, const std::string& path, bool isDir) {
    return true;
  }
  virtual std::string browserItemAlternateNameForPath(KMBrowserItem& parent, const std::string& path, bool isDir) {
    return "";  // the file's own
  }

 protected:
  ~KMBrowserItemDelegate() = default;
};

enum BrowserItemType : uint32_t {
  kModuleFileItem = 1,
  kStackFileItem = 2,
  kAudioFileItem = 3,
  kMidiFileItem = 4,
  kOtherFileItem = 5,
  kFolderItem = 6,
  kAuPresetItem = 7,
};

// A node in the tree of a browser. An outline path names it by the names above it ("/Modules/Bass/Deep"), so that it is
// found again when the tree has been listed anew.
class KMBrowserItem : public std::enable_shared_from_this<KMBrowserItem> {
 public:
  using Ptr = std::shared_ptr<KMBrowserItem>;
  explicit KMBrowserItem(std::string name) : name_(std::move(name)) {}
  virtual ~KMBrowserItem() { removeAllChildren(); }
  KMBrowserItem& operator=(const KMBrowserItem&) = delete;
  virtual Ptr copy() const { return std::make_shared<KMBrowserItem>(name_); }  // the name alone

  virtual const std::string& name() const { return name_; }
  virtual std::string path() const { return ""; }
  virtual int64_t modificationDate() const { return 0; }  // seconds since 1970; 0: unknown
  uint32_t itemType() const { return itemType_; }
  void setItemType(uint32_t type) { itemType_ = type; }
  KMBrowserItemDelegate* delegate() const { return delegate_; }
  void setDelegate(KMBrowserItemDelegate* delegate) { delegate_ = delegate; }
  KMBrowserItem* parent() const { return parent_; }
  void setParent(KMBrowserItem* parent) { parent_ = parent; }
  bool hasParent(const KMBrowserItem*) const;  // the item itself, or one above it

  void addChild(Ptr child) { children_.push_back(std::move(child)); }
  void removeAllChildren();  // one that somebody still holds has no parent any more
  virtual size_t numChildren() { return children_.size(); }
  virtual bool hasChildren() const { return !children_.empty(); }
  virtual KMBrowserItem* childAtIndex(size_t index) { return index < numChildren() ? children_[index].get() : nullptr; }
  virtual void flush();                   // what comes from the disk is listed again when it is asked for
  void sortChildrenByModificationDate();  // the newest first

  // Among the items that have been listed already. Null: none.
  virtual KMBrowserItem* searchChildrenForPath(const std::string& path);
  std::string outlinePath() const;
  KMBrowserItem* itemForOutlinePath(std::string_view outlinePath);

 protected:
  KMBrowserItem(const KMBrowserItem& other)
      : enable_shared_from_this(), name_(other.name_), delegate_(other.delegate_) {}

  std::string name_;
  std::vector<Ptr> children_;
  KMBrowserItem* parent_ = nullptr;
  KMBrowserItemDelegate* delegate_ = nullptr;
  uint32_t itemType_ = 0;
};

// A file or folder. A folder lists its entries when they are first asked for: without the hidden ones, and in the order
// of its file "sort.txt", if it has one.
class KMFileBrowserItem : public KMBrowserItem {
 public:
  explicit KMFileBrowserItem(const std::string& path, std::string alternateName = "");
  Ptr copy() const override { return Ptr(new KMFileBrowserItem(*this)); }

  std::string path() const override { return path_; }
  void setPath(const std::string& path);  // a link stands for its target
  int64_t modificationDate() const override;
  void setItemTypeFromPath();  // other extensions leave the type
  bool isAlias() const { return isAlias_; }

  size_t numChildren() override;
  bool hasChildren() const override { return isDir_; }
  void flush() override { removeAllChildren(); }

 private:
  KMFileBrowserItem(const KMFileBrowserItem&) = default;
  void sortChildren(const std::string& sortFile);

  std::string path_;
  bool isDir_ = false, isAlias_ = false;
};

}  // namespace quarlo_model

#pragma once
#include "model/rack/document/browser_item.h"

// A type of module, such as a hosted unit. Its children are the folders of its presets.
class KMRefBrowserItem final : public quarlo_model::KMBrowserItem {
 public:
  static constexpr uint32_t kItemType = 8;
  KMRefBrowserItem(std::string refStr, std::string name);
  const std::string& refStr() const { return refStr_; }
  Ptr copy() const override;  // with its children
  KMBrowserItem* searchChildrenForPath(const std::string& path) override;

 private:
  std::string refStr_;
};

// The top of a tree, itself not shown. It has children of its own, or stands for another item.
class KMRootBrowserItem final : public quarlo_model::KMBrowserItem {
 public:
  using KMBrowserItem::KMBrowserItem;
  void setRootItem(Ptr);

  std::string path() const override { return rootItem_ ? rootItem_->path() : ""; }
  size_t numChildren() override { return rootItem_ ? rootItem_->numChildren() : KMBrowserItem::numChildren(); }
  bool hasChildren() const override { return rootItem_ ? rootItem_->hasChildren() : KMBrowserItem::hasChildren(); }
  KMBrowserItem* childAtIndex(size_t index) override {
    return rootItem_ ? rootItem_->childAtIndex(index) : KMBrowserItem::childAtIndex(index);
  }
  void flush() override { rootItem_ ? rootItem_->flush() : KMBrowserItem::flush(); }

 private:
  Ptr rootItem_;
};

// The child gets its parent's delegate.
quarlo_model::KMBrowserItem& adopt(quarlo_model::KMBrowserItem& parent, quarlo_model::KMBrowserItem::Ptr child);

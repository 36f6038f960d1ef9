/*
 * Links browser items into their trees, setting parent and delegate to suit the new place whenever
 * an item is adopted as a child or set as what a root stands for.
 */
#include "oc_ctl/browser/browser_items.h"

using quarlo_model::KMBrowserItem;

KMRefBrowserItem::KMRefBrowserItem(std::string refStr, std::string name)
    : KMBrowserItem(std::move(name)), refStr_(std::move(refStr)) {
  setItemType(kItemType);
}

KMBrowserItem::Ptr KMRefBrowserItem::copy() const {
  const auto made = std::make_shared<KMRefBrowserItem>(refStr_, name_);
  made->setDelegate(delegate_);
  for (const Ptr& child : children_) adopt(*made, child->copy());
  return made;
}

KMBrowserItem* KMRefBrowserItem::searchChildrenForPath(const std::string& path) {
  // A type answers to its reference string, so that one search serves for types and for paths
  // below them.
  return path == refStr_ ? this : KMBrowserItem::searchChildrenForPath(path);
}

void KMRootBrowserItem::setRootItem(Ptr item) {
  item->setParent(this);
  item->setDelegate(delegate_);
  rootItem_ = std::move(item);
}

KMBrowserItem& adopt(KMBrowserItem& parent, KMBrowserItem::Ptr child) {
  child->setParent(&parent);
  child->setDelegate(parent.delegate());
  parent.addChild(child);
  return *child;
}

#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/ui/geometry.h"
#include "platform/ui/image.h"
#include "views/object_value.h"

class KVBox;
class KVLabel;
class KVListItem;
class KVMenuButton;
class KVStyleTable;
class KVView;

namespace ui {
struct Event;
class View;
}  // namespace ui

// What a controller hears from its views and is asked by them. `tag` is the sender's, `index` the place inside it,
// `modFlags` the event's modifiers. A report expects nothing; every question has an answer for who doesn't care.
class ViewDelegate {
 public:
  ViewDelegate() = default;
  ViewDelegate(const ViewDelegate&) = delete;
  ViewDelegate& operator=(const ViewDelegate&) = delete;
  virtual ~ViewDelegate() = default;

  // The user changed a value
  virtual void viewChangedIntValue(int tag, int value) {}
  virtual void viewChangedFloatValue(int tag, float value) {}
  virtual void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {}
  virtual void viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned modFlags) {}
  virtual void viewIsChanging(int tag, int index, int value, unsigned modFlags) {}  // the mouse is still down
  virtual void viewChangedIndexObjectValueSelectionTypeModFlags(int tag, int index, const ObjectValue&,
                                                                int selectionType, unsigned modFlags) {}
  virtual void viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string& menuKey,
                                                            int itemTag) {}
  virtual void viewChangedIndexDraggedFilesFromBrowser(int tag, int index, const std::vector<std::string>& files,
                                                       bool fromBrowser) {}
  virtual void viewChangedIntValueListItem(int tag, int value, KVListItem&) {}
  virtual void viewChangedListItemIntValue(int tag, KVListItem&, int value) {}
  virtual void viewChangedListItemFloatValue(int tag, KVListItem&, float value) {}
  virtual void viewChangedListItemObjectValue(int tag, KVListItem&, const ObjectValue&) {}
  virtual void setDefaultValueForView(int tag) {}  // option-click
  virtual void setDefaultValueForViewIndex(int tag, int index) {}

  // The user did something else
  virtual void viewTouchedInEditMode(KVView&) {}
  virtual void viewMoved(KVView&) {}
  virtual void viewTouched(KVView&) {}
  virtual void viewWantsBrowserFocus(KVView&) {}
  virtual void menuViewWillDisplayMenu(KVMenuButton&) {}  // its items can still be changed
  virtual void editViewItem(KVView&) {}                   // double-click on a text
  virtual void labelHasNewName(KVLabel&) {}
  virtual void editStylesForKVBox(KVBox&) {}
  virtual void scrollWheelTag(const ui::Event&, int tag) {}

  // Questions
  virtual ui::Ref<KVStyleTable> styleTable() { return nullptr; }
  virtual std::string getPasteboardDataForViewWithTag(int tag) { return {}; }  // bytes of the view's own drag type
  virtual bool canLoadFile(const std::string& path) { return false; }          // dragged over the view
  virtual ui::Ref<ui::Image> dragImageForViewWithTag(int tag) { return nullptr; }
  virtual ui::Point dragPointForView(KVView&) { return {}; }  // where the image starts, in the view

 private:
  friend class DelegateRef;
  const std::shared_ptr<char> alive_ = std::make_shared<char>();
};

// A view's delegate: not owned, and a delegate that doesn't hear anything once the real one is gone.
class DelegateRef {
 public:
  DelegateRef& operator=(ViewDelegate* delegate) {
    delegate_ = delegate;
    alive_ = delegate ? std::weak_ptr<char>(delegate->alive_) : std::weak_ptr<char>();
    return *this;
  }
  ViewDelegate* get() const { return alive_.expired() ? nullptr : delegate_; }
  ViewDelegate* operator->() const {
    static ViewDelegate nobody;
    ViewDelegate* const delegate = get();
    return delegate ? delegate : &nobody;
  }

 private:
  ViewDelegate* delegate_ = nullptr;
  std::weak_ptr<char> alive_;
};

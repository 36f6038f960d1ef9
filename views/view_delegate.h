#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "model/runtime/primitive/entity_id.h"
#include "platform/ui/color.h"
#include "platform/ui/geometry.h"
#include "platform/ui/image.h"
#include "views/object_value.h"

class KVBox;
class KVLabel;
class KVListItem;
class KVListView;
class KVMenuButton;
class KVModuleBgView;
class KVStyleTable;
class KVView;

namespace ui {
struct Event;
class View;
}  // namespace ui

// A note of a piano roll, times in ticks from its step's start.
struct RollNote {
  int pitch = 0;
  float velocity = 0, startOffset = 0, length = 0;
  int flags = 0;  // not 0: selected
};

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
  virtual std::vector<std::string> getDraggingPropertyListForView(KVView&) { return {}; }  // files to drag out
  virtual bool canLoadFile(const std::string& path) { return false; }                      // dragged over the view
  virtual ui::Ref<ui::Image> dragImageForViewWithTag(int tag) { return nullptr; }
  virtual ui::Point dragPointForView(KVView&) { return {}; }  // where the image starts, in the view

  // Item pickers. `picker` is the picker's tag, `item` a row from the top.
  virtual int numItemsForPicker(int picker) { return 0; }
  virtual std::string labelForItem(int item, int column, int picker) { return {}; }
  virtual std::optional<ui::Color> colorForItem(int item, int picker) { return {}; }
  virtual int flagsForItem(int item, int picker) { return 0; }  // 1 loop start, 2 loop end
  virtual int playCountForItem(int item, int picker) { return 0; }
  virtual int loopCountForItem(int item, int picker) { return 0; }  // below 0: endless
  virtual std::string getPasteboardDataForItemForPicker(int item, int picker) { return {}; }
  virtual void pickerItemChanged(int item, int picker, unsigned modFlags) {}
  virtual void pickerItemDoubleClicked(int item, int picker, unsigned modFlags) {}
  virtual void editItem(int item, int picker) {}
  virtual void pickerFlagsChanged(int loopMode, int item, int picker) {}
  virtual void pickerPlayCountChanged(int count, int item, int picker) {}
  virtual void pickerLoopCountChanged(int count, int item, int picker) {}
  virtual void pickerItemMovedFrom(int from, int to, int picker) {}

  // Tabs
  virtual std::string getPasteboardDataForItemForTabsButton(int item, int tabs) { return {}; }
  virtual void groupTabMovedFrom(int from, int to, int tabs, int groupId) {}

  // Lists, by rows or by columns
  virtual int numRowsForListView(KVListView&) { return 0; }
  virtual double heightForRow(int row, KVListView&) { return 24; }
  virtual ui::Ref<KVListItem> listItemForRow(int row, KVListView&) { return nullptr; }
  virtual int numColumnsForListView(KVListView&) { return 0; }
  virtual double widthForColumnListView(int column, KVListView&) { return 100; }
  virtual ui::Ref<KVListItem> listItemForColumn(int column, KVListView&) { return nullptr; }
  virtual void itemSelectedInListView(int item, KVListView&) {}
  virtual std::string getPasteboardDataForItemIndexListView(int item, KVListView&) { return {}; }
  virtual void listViewItemMovedFrom(int from, int to, KVListView&) {}

  // The piano roll
  virtual float ppqn() { return 840; }  // ticks of a quarter
  virtual int numberOfStepsInSeq() { return 0; }
  virtual float lengthOfStepInTicks(int step) { return 0; }
  virtual int numNotesForStep(int step) { return 0; }
  virtual std::optional<RollNote> paramsForStep(int step, int note) { return {}; }
  virtual void toggleActionAtStep(int step, int noteNum) {}

  // The column of a stack's modules. Drag types: 1 new module, 2 existing module, 3 module file.
  virtual ui::Rect dragTargetRectForPoint(ui::Point fromTop, int dragType, const std::string& moduleRef) { return {}; }
  virtual void insertModuleWithRef(const std::string& moduleRef, int offset, unsigned modFlags) {}
  virtual void insertModuleWithPath(const std::string& path, const std::string& moduleRef, int offset,
                                    unsigned modFlags) {}
  virtual void moveModuleWithEid(quarlo_primitive::entityId module, int offset) {}
  virtual bool moduleCanLoadPresetFile(const std::string& path, KVModuleBgView&) { return false; }
  virtual bool moduleCanLoadMidiFile(const std::string& path, KVModuleBgView&) { return false; }
  virtual void loadPresetFile(const std::string& path, KVModuleBgView&) {}
  virtual void loadMidiFile(const std::string& path, KVModuleBgView&) {}
  virtual void moduleBackgroundDrawn(KVModuleBgView&) {}
  virtual void deselectAllPortViews() {}

 protected:
  // For destructors: views that leave their window then enter what was typed into them.
  void stopListening() { alive_ = nullptr; }

 private:
  friend class DelegateRef;
  std::shared_ptr<char> alive_ = std::make_shared<char>();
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

#pragma once
#include "platform/ui/scroll_view.h"
#include "views/drop_feedback.h"

// Shows a stack's modules and takes what is dropped between them. The delegate, the stack, knows the places.
class KVModuleScrollView : public ui::ScrollView {
 public:
  explicit KVModuleScrollView(ui::Rect frame = {});
  void init() override;

  void setDelegate(ViewDelegate* delegate) { _delegate = delegate; }
  int moduleInsertOffset() const { return _moduleInsertOffset; }  // where a drop goes; -1: nowhere
  void setModuleInsertOffset(int offset) { _moduleInsertOffset = offset; }
  void setDragParentView(const ui::Ref<ui::View>& view) { _dragParentView = view; }  // takes other files
  ui::Rect contentDragRect() const;

  void scrollWheel(const ui::Event&) override;
  ui::DragOp draggingEntered(const ui::DragInfo&) override;
  ui::DragOp draggingUpdated(const ui::DragInfo&) override;
  void draggingExited() override;
  bool performDragOperation(const ui::DragInfo&) override;

 private:
  enum DragType { NoDrag, NewModule, ExistingModule, ModuleFile, HandedOn };
  void showDragTarget(const ui::DragInfo&);

  DelegateRef _delegate;
  std::weak_ptr<ui::View> _dragParentView;
  std::string _modRefStr;
  int _moduleInsertOffset = -1;
  DragType _dragType = NoDrag;
  DropFeedback _dropFeedback;
};

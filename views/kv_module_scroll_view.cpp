/*
 * Turns drags over a stack into inserted or moved modules. draggingEntered sorts the drag into a
 * _dragType, and each later call acts on that type. While the drag moves, showDragTarget asks the
 * delegate for the place under the mouse, which also settles _moduleInsertOffset; the drop then
 * uses the offset left by the last such call. Files that are no modules go to the parent view, for
 * the rest of the drag too.
 */
#include "views/kv_module_scroll_view.h"

#include <strings.h>

using ui::DragInfo;
using ui::DragOp;
using ui::Rect;

namespace {

constexpr const char *kNewModule = "KaleiModuleProto", *kExistingModule = "KaleiModuleRef",
                     *kFileReference = "KaleiModulePresetRef", *kWellPreset = "DragWellModPreset";

// Compares what follows the last dot, in either case: "a.KMOD" passes, "my.dir/kmod" doesn't, as
// its ending is "dir/kmod". Without a dot the answer is false.
bool isModuleFile(const std::string& path) {
  const size_t dot = path.rfind('.');
  return dot != path.npos && strcasecmp(path.c_str() + dot + 1, "kmod") == 0;
}

std::string firstOf(const std::vector<std::string>* list) { return list && !list->empty() ? list->front() : ""; }

}  // namespace

KVModuleScrollView::KVModuleScrollView(Rect frame) : ScrollView(frame) {}

void KVModuleScrollView::init() {
  ScrollView::init();
  setBackgroundColor(ui::Color::white(0.1));
  setDrawsBackground(true);
  setScrollers(false, true);
  registerForDraggedTypes({kNewModule, kExistingModule, std::string(ui::Pasteboard::kFiles)});
}

Rect KVModuleScrollView::contentDragRect() const {
  return {1, 1, contentView().frame().w - 1, contentView().frame().h};
}

void KVModuleScrollView::scrollWheel(const ui::Event& event) { _delegate->scrollWheelTag(event, 0); }

// The stack counts places from the top; its answer also sets moduleInsertOffset.
void KVModuleScrollView::showDragTarget(const DragInfo& info) {
  constexpr double kHighestGap = 40;  // between two modules; a higher target is the room behind the last
  const ui::Point at = fromWindow(info.at);
  // The mouse's y is turned over, as the stack counts from the top: in a view 300 high, y 280
  // becomes 20.
  const Rect target = _delegate->dragTargetRectForPoint({at.x, bounds().h - at.y}, _dragType, _modRefStr);
  // For a module that is already here, the whole content as target means there is no gap to show.
  // This is an exact comparison, so the delegate has to answer with contentDragRect() itself.
  if (_dragType == NoDrag || (_dragType == ExistingModule && target == contentDragRect()))
    _dropFeedback.hide();
  else
    _dropFeedback.show(*this, target, target.h > kHighestGap ? "Add Module" : "Insert Module");
}

DragOp KVModuleScrollView::draggingEntered(const DragInfo& info) {
  _modRefStr.clear();
  // Both fields are reset first, so that a refused drag leaves NoDrag behind and draggingUpdated
  // refuses it as well.
  _dragType = NoDrag;
  if (info.data.has(kWellPreset)) return DragOp::None;
  if (const std::string* reference = info.data.dataFor(kNewModule)) {
    _dragType = NewModule;
    _modRefStr = *reference;
  } else if (info.data.has(kExistingModule)) {
    _dragType = ExistingModule;
  } else if (const std::string path = firstOf(info.data.listFor(ui::Pasteboard::kFiles)); isModuleFile(path)) {
    _dragType = ModuleFile;
    _modRefStr = firstOf(info.data.listFor(kFileReference));
  } else if (!path.empty()) {
    // The parent is held weakly and may go during a drag, so each call locks it again. HandedOn is
    // set only once there is a parent to take the drag.
    const auto parent = _dragParentView.lock();
    if (!parent) return DragOp::None;
    _dragType = HandedOn;
    return parent->draggingEntered(info);
  }
  showDragTarget(info);
  return DragOp::Copy;
}

DragOp KVModuleScrollView::draggingUpdated(const DragInfo& info) {
  if (_dragType == HandedOn) {
    const auto parent = _dragParentView.lock();
    return parent ? parent->draggingUpdated(info) : DragOp::None;
  }
  if (_dragType == NoDrag) return DragOp::None;
  showDragTarget(info);
  return DragOp::Copy;
}

void KVModuleScrollView::draggingExited() {
  const auto parent = _dragParentView.lock();
  if (_dragType == HandedOn && parent) return parent->draggingExited();
  _dropFeedback.hide();
}

bool KVModuleScrollView::performDragOperation(const DragInfo& info) {
  if (_dragType == HandedOn) {
    const auto parent = _dragParentView.lock();
    return parent && parent->performDragOperation(info);
  }
  _dropFeedback.hide();
  if (info.data.has(kWellPreset)) return false;
  // Of the modifier keys only Option reaches the delegate, and only for insertions; a move gets
  // none.
  const unsigned modFlags = info.mods & ui::Option;
  int32_t fields[4];
  if (const std::string* reference = info.data.dataFor(kNewModule)) {
    _delegate->insertModuleWithRef(*reference, _moduleInsertOffset, modFlags);
    // The place is used up. Without this a later drop could land at the old offset.
    _moduleInsertOffset = -1;
  } else if (info.data.has(kExistingModule)) {
    // A reference that can't be read as numbers refuses the drop before the delegate hears of it.
    if (!readNumbers(info.data.dataFor(kExistingModule), fields)) return false;
    _delegate->moveModuleWithEid({uint16_t(fields[0]), uint16_t(fields[1]), uint16_t(fields[2]), uint16_t(fields[3])},
                                 _moduleInsertOffset);
  } else if (const auto* files = info.data.listFor(ui::Pasteboard::kFiles)) {
    if (!isModuleFile(files->front())) return true;
    _delegate->insertModuleWithPath(files->front(), firstOf(info.data.listFor(kFileReference)), _moduleInsertOffset,
                                    modFlags);
    _moduleInsertOffset = -1;
  } else {
    return false;
  }
  return true;
}

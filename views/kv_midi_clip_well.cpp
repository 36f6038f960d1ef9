/*
 * Shows a file as a picture that can be dragged out, and takes files dropped on it once
 * setWritable has registered it for them. The delegate supplies the files for a drag out, judges
 * those dragged in and receives the drop. A press clears _dragged and a started drag sets it,
 * which is how mouseUp tells a click from a drag.
 */
#include "views/kv_midi_clip_well.h"

#include "views/kv_view_manager.h"

using ui::Rect;

KVMidiClipWell::KVMidiClipWell(Rect frame) : KVView(frame) {}

void KVMidiClipWell::setState(int state) {
  _state = state;
  setNeedsDisplay();
}

void KVMidiClipWell::setStringValue(std::string path) {
  _path = std::move(path);
  setNeedsDisplay();
}

void KVMidiClipWell::setWritable(bool writable) {
  // An empty list takes the registration back, so files are no longer offered to the view.
  registerForDraggedTypes(writable ? std::vector<std::string>{std::string(ui::Pasteboard::kFiles)}
                                   : std::vector<std::string>());
}

int KVMidiClipWell::picture() const {
  // A drag over the well outranks its state. Writable has no picture of its own and looks like
  // Empty.
  return _isDragTarget     ? imageNamed("MidiClipWellDropActive")
         : _state == Fresh ? imageNamed("MidiClipWellFresh")
         : _state == Stale ? imageNamed("MidiClipWellStale")
                           : imageNamed("MidiClipWellEmpty");
}
int KVMidiClipWell::dragPicture() const { return imageNamed("MidiClipDragOut"); }

int KVPresetWell::picture() const {
  return _isDragTarget       ? imageNamed("ModulePresetDragActive")
         : state() == Fresh ? imageNamed("ModulePresetDragFresh")
                            : imageNamed("ModulePresetDragOut");
}
int KVPresetWell::dragPicture() const { return imageNamed("ModulePresetDragFresh"); }

void KVMidiClipWell::drawRect(ui::Canvas& canvas, Rect) {
  if (const auto image = KVViewManager::instance().getImage(picture())) canvas.image(*image, ui::Point{0, 0});
}

void KVMidiClipWell::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  _dragged = false;
}

void KVMidiClipWell::mouseUp(const ui::Event&) {
  if (!_dragged) _delegate->viewChangedIntValue(_tag, 0);
}

void KVMidiClipWell::mouseDragged(const ui::Event&) {
  if (!_allowDragging || _state == Empty) return;
  ui::Pasteboard data;
  data.files = _delegate->getDraggingPropertyListForView(*this);
  // No drag starts without files, and _dragged stays false, so the release still counts as a
  // click.
  if (data.files.empty()) return;
  // The same files once more under the view's own type, for targets that look for that type.
  if (!_pboardDataType.empty()) data.lists.emplace_back(_pboardDataType, data.files);
  const auto image = KVViewManager::instance().getImage(dragPicture());
  // Set so that a release after this drag isn't reported as a click.
  _dragged = true;
  beginDrag(std::move(data), image, {}, ui::DragOp::Copy, ui::DragOp::Copy);
}

ui::DragOp KVMidiClipWell::draggingUpdated(const ui::DragInfo& info) {
  const auto* files = info.data.listFor(ui::Pasteboard::kFiles);
  // Refuses what was dragged out of this same well. The first file decides for all of them.
  _isDragTarget = info.source != this && files && _delegate->canLoadFile(files->front());
  setNeedsDisplay();
  return _isDragTarget ? ui::DragOp::Copy : ui::DragOp::None;
}

void KVMidiClipWell::draggingExited() {
  _isDragTarget = false;
  setNeedsDisplay();
}

bool KVMidiClipWell::performDragOperation(const ui::DragInfo& info) {
  // The drop ends the hover, so the target picture goes first, even if nothing can be taken.
  draggingExited();
  const auto* files = info.data.listFor(ui::Pasteboard::kFiles);
  if (!files) return false;
  _delegate->viewChangedIndexDraggedFilesFromBrowser(_tag, 0, *files, info.data.has("Browser"));
  return true;
}

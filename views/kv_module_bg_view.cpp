/*
 * Paints a module panel's backdrop and sorts out the drags that land on it. On entry takes() asks
 * the delegate whether the module can load the first path offered; if it can't, the drag is handed
 * on to the enclosing scroll view. _handedOn remembers that choice, so updates, exit and drop go
 * where the entry went. Drags that carry kFromWell are refused, neither taken nor passed on.
 */
#include "views/kv_module_bg_view.h"

#include "platform/ui/scroll_view.h"
#include "views/palette.h"

using ui::DragInfo;
using ui::DragOp;
using ui::Rect;

namespace {
constexpr const char *kPreset = "KaleiModulePreset", *kFromWell = "DragWellModPreset";
}

KVModuleBgView::KVModuleBgView(Rect frame) : KVBox(frame) {
  setBackgroundColor(paletteColor("k3ModStdBg"));
  setBorderColor(ui::Color::white(0));
  registerForDraggedTypes({kPreset, std::string(ui::Pasteboard::kFiles)});
}

void KVModuleBgView::drawRect(ui::Canvas& canvas, Rect dirty) {
  if (backgroundColor()) canvas.fill(dirty, *backgroundColor());
  if (borderColor()) canvas.fill(Rect{bounds().x, bounds().y, bounds().w, 1}, *borderColor());
  _delegate->moduleBackgroundDrawn(*this);
}

void KVModuleBgView::mouseDown(const ui::Event&) { _delegate->deselectAllPortViews(); }

ui::View* KVModuleBgView::stack() const { return enclosingScrollView(); }

// Only the first path counts, and presets come before files: with presets in the drag the MIDI
// check is skipped. The path is filled in even when the answer is Nothing, and draggingEntered
// relies on that to tell a refused path from a drag without one.
KVModuleBgView::Taken KVModuleBgView::takes(const DragInfo& info, std::string& path) {
  const auto* presets = info.data.listFor(kPreset);
  const auto* files = info.data.listFor(ui::Pasteboard::kFiles);
  if (!presets && !files) return Nothing;
  path = (presets ? presets : files)->front();
  if (_delegate->moduleCanLoadPresetFile(path, *this)) return Preset;
  return !presets && _delegate->moduleCanLoadMidiFile(path, *this) ? MidiFile : Nothing;
}

DragOp KVModuleBgView::draggingEntered(const DragInfo& info) {
  // Cleared before the first return, or a drag refused here would still follow the previous one to
  // the stack.
  _handedOn = false;
  if (info.data.has(kFromWell)) return DragOp::None;
  std::string path;
  const Taken taken = takes(info, path);
  if (taken != Nothing) {
    _dropFeedback.show(*this, bounds(), taken == Preset ? "Load Module Preset" : "Load MIDI File");
    return DragOp::Link;
  }
  _handedOn = !path.empty() && stack();
  return _handedOn ? stack()->draggingEntered(info) : DragOp::None;
}

DragOp KVModuleBgView::draggingUpdated(const DragInfo& info) {
  if (_handedOn) return stack() ? stack()->draggingUpdated(info) : DragOp::None;
  return info.data.has(kFromWell) ? DragOp::None : DragOp::Link;
}

void KVModuleBgView::draggingExited() {
  _dropFeedback.hide();
  if (_handedOn && stack()) stack()->draggingExited();
}

bool KVModuleBgView::performDragOperation(const DragInfo& info) {
  if (_handedOn) return stack() && stack()->performDragOperation(info);
  _dropFeedback.hide();
  if (info.data.has(kFromWell)) return false;
  // The entry keeps no path, so it is worked out anew and the delegate is asked again before it
  // loads.
  std::string path;
  switch (takes(info, path)) {
    case Preset:
      _delegate->loadPresetFile(path, *this);
      return true;
    case MidiFile:
      _delegate->loadMidiFile(path, *this);
      return true;
    default:
      return false;
  }
}

KVModuleStackView::KVModuleStackView(Rect frame) : KVBox(frame) { setBackgroundColor(paletteColor("k3StackBg")); }

void KVModuleStackView::drawRect(ui::Canvas& canvas, Rect dirty) {
  if (backgroundColor())
    canvas.fill(dirty, *backgroundColor());
  else
    canvas.frame(bounds(), {1, 1, 0});
}

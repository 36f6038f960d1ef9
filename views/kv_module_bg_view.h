#pragma once
#include "views/drop_feedback.h"
#include "views/kv_box.h"

// A module panel's background. Takes presets and MIDI files for its module; other drags go on to the stack.
class KVModuleBgView : public KVBox {
 public:
  explicit KVModuleBgView(ui::Rect frame = {});

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  ui::DragOp draggingEntered(const ui::DragInfo&) override;
  ui::DragOp draggingUpdated(const ui::DragInfo&) override;
  void draggingExited() override;
  bool performDragOperation(const ui::DragInfo&) override;

 private:
  enum Taken { Nothing, Preset, MidiFile };
  Taken takes(const ui::DragInfo&, std::string& path);
  ui::View* stack() const;

  bool _handedOn = false;
  DropFeedback _dropFeedback;
};

// Holds the module panels of a stack.
class KVModuleStackView : public KVBox {
 public:
  explicit KVModuleStackView(ui::Rect frame = {});
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
};

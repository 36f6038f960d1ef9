#pragma once
#include "views/kv_view.h"

// A place that a file can be dragged out of; where it is writable also into.
class KVMidiClipWell : public KVView {
 public:
  enum State { Empty = 0, Writable = 1, Fresh = 2, Stale = 3 };

  explicit KVMidiClipWell(ui::Rect frame = {});

  int state() const { return _state; }
  void setState(int state);
  void setIntValue(int value) override { setState(value); }
  const std::string& stringValue() const { return _path; }  // of the file
  void setStringValue(std::string path);
  void setWritable(bool writable);

  bool isOpaque() const override { return false; }
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;  // a click reports 0
  ui::DragOp draggingUpdated(const ui::DragInfo&) override;
  void draggingExited() override;
  bool performDragOperation(const ui::DragInfo&) override;

 protected:
  virtual int picture() const;
  virtual int dragPicture() const;

 private:
  std::string _path;
  int _state = Empty;
  bool _dragged = false;
};

// The same for the settings of a module.
class KVPresetWell : public KVMidiClipWell {
 public:
  using KVMidiClipWell::KVMidiClipWell;

 protected:
  int picture() const override;
  int dragPicture() const override;
};

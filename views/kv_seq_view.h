#pragma once
#include <array>

#include "views/kv_view.h"

// A phrase to look at: a column for each step, a bar for each note.
class KVSeqView : public KVView {
 public:
  struct Event {
    unsigned type = 0;  // of a MidiEvent; the first argument of a kNoteOn is the note
    std::array<float, 3> args{};
  };

  class DataSource {
   public:
    virtual int numSteps() const = 0;
    virtual float beatLengthForStep(int step) const = 0;
    virtual int numEventsAtStep(int step) const = 0;
    virtual Event atStep(int step, int eventIndex) const = 0;

   protected:
    ~DataSource() = default;
  };

  explicit KVSeqView(ui::Rect frame = {});
  void setDataSource(std::weak_ptr<const DataSource> source) { _dataSource = std::move(source); }
  void reloadData() { setNeedsDisplay(); }
  ui::Rect rectForEvent(const Event&) const;  // from the beginning of its step

  bool isOpaque() const override { return true; }
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;

 private:
  std::weak_ptr<const DataSource> _dataSource;
};

#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "model/runtime/base/fields.h"

namespace music {

// What becomes of the audio of a sampler's buffer. Each change makes a new state of it, with a number for life. Memory
// holds one; the files that the project names hold one, that of the last save; and every layer of a loop leaves one in
// a file of its own, to which undo and redo can go back.
//
// A state is in the list from the moment its layer ends, though its file is written later: so an undo right after the
// stop goes back by one layer, not by two. Memory leaves a state only once that has its file. What could not be written
// is not left, since nothing could bring it back.
template <class File, template <class> class Allocator = std::allocator>
class AudioHistory {
 public:
  using State = uint32_t;  // 0: none
  struct Entry {
    State state;
    std::optional<File> file = {};  // of a loop that wears, the last one stands until there is a new one
    bool isBeingWritten = true;
  };
  enum class Source { Nothing, Files, Elsewhere };  // the project names all that the first two need

  explicit AudioHistory(const Allocator<Entry>& allocator = {}) : entries_(allocator) {}

  // Memory ------------------------------------------------------------------------------------------------------------
  void replace(Source source) {  // by audio that is not in the list
    now_ = ++last_;
    saved_ = source == Source::Elsewhere ? 0 : now_;
    blank_ = source == Source::Nothing ? now_ : 0;
    isLost_ = false;
    held_ = wanted_ = 0;
  }
  void change(bool isRecorded) {  // else it only wears, and silence stays silence
    if (isRecorded || !blank_) now_ = ++last_;
  }
  void takeWasDropped() {  // too short, so all is as before it
    if (blank_) now_ = blank_;
  }
  const File* file() const {  // that has just this; null: none
    const auto entry = find(now_);
    return entry != entries_.end() ? fileOf(*entry) : nullptr;
  }

  // Saving, on any thread ---------------------------------------------------------------------------------------------
  State now() const { return quarlo_base::currentValue(now_); }
  bool isSaved() const { return now() == saved_; }
  void wasSaved(State written) { saved_ = now() == written ? written : 0; }  // else the file may have some of both

  // Undo --------------------------------------------------------------------------------------------------------------
  // Puts what memory holds in front of the states that can be redone. The number goes with the request to write it.
  State addEntry() {
    entries_.insert(entries_.begin() + position_++, Entry{now_});
    held_ = now_;
    wanted_ = 0;
    blank_ = 0;
    isLost_ = false;
    return held_;
  }
  // Before memory is left or recorded over. 0: there is nothing to write. A loop that wears is a new one in every lap,
  // and only as it is left it is worth a file.
  State keep() {
    if (!isAtEntry()) return blank_ ? 0 : addEntry();
    const auto entry = find(held_);
    if (wanted_ || held_ == now_ || entry == entries_.end() || entry->isBeingWritten) return 0;
    entry->isBeingWritten = true;
    return entry->state = held_ = now_;
  }
  // Answers a file that is of no more use, and that nobody else will delete.
  std::optional<File> written(State state, File file) {
    const auto entry = find(state);
    if (entry == entries_.end()) return file;
    entry->isBeingWritten = false;
    return std::exchange(entry->file, std::move(file));
  }
  void notWritten(State state) {
    const auto entry = find(state);
    if (entry == entries_.end()) return;
    entry->isBeingWritten = false;
    if (entry->file) {  // in which it is less worn, and so a state of its own
      entry->state = ++last_;
      for (State* use : {&held_, &wanted_})
        if (*use == state) *use = last_;
      return;
    }
    if (state == held_ || state == wanted_) stay();
    if (state == held_) held_ = 0, isLost_ = true;
    if (entry - entries_.begin() < position_) --position_;
    entries_.erase(entry);
  }

  bool canUndo() const { return !isLost_ && position_ > unsigned(isAtEntry()); }
  bool canRedo() const { return !isLost_ && position_ < size(); }
  bool canRevert() const { return isAtEntry(); }
  void undo() {
    if (canUndo()) goTo(position_ - unsigned(isAtEntry()));
  }
  void redo() {
    if (canRedo()) goTo(position_ + 1);
  }
  void revert() {  // in the middle of a layer: to what it is recorded over
    if (!canRevert()) return;
    change(true);  // also if it had only begun
    goTo(position_);
    held_ = 0;
  }
  void stay() {  // calls off an undo or redo that has not arrived yet
    wanted_ = 0;
    if (const auto entry = find(held_); entry != entries_.end()) position_ = unsigned(entry - entries_.begin()) + 1;
  }

  // The file that has to be read now, once; null: none. Ask after each of the calls above.
  const File* takeFileToRead() {
    const auto held = find(held_);
    if (wasAsked_ || !wantedFile() || (held != entries_.end() && held->isBeingWritten)) return nullptr;
    wasAsked_ = true;
    return wantedFile();
  }
  const File* wantedFile() const {  // null: memory stays as it is, or the file is still being written
    const auto wanted = find(wanted_);
    return wanted != entries_.end() ? fileOf(*wanted) : nullptr;
  }
  void askAgain() { wasAsked_ = false; }  // it came at the wrong moment
  void arrived() {                        // it is in memory
    now_ = held_ = std::exchange(wanted_, 0);
    blank_ = 0;
    isLost_ = false;
  }

  unsigned position() const { return position_; }  // of the current entry, from 1; 0: there is none
  unsigned size() const { return static_cast<unsigned>(entries_.size()); }
  const auto& entries() const { return entries_; }
  void clear() {
    entries_.clear();
    position_ = 0;
    held_ = wanted_ = 0;
  }

 private:
  auto find(State state) const { return std::ranges::find(entries_, state, &Entry::state); }
  auto find(State state) { return std::ranges::find(entries_, state, &Entry::state); }
  static const File* fileOf(const Entry& entry) { return entry.isBeingWritten ? nullptr : &*entry.file; }
  bool isAtEntry() const { return held_ || wanted_; }  // else a step back leads to the current one
  void goTo(unsigned position) {
    position_ = position;
    wanted_ = entries_[position - 1].state;
    wasAsked_ = false;
  }

  std::vector<Entry, Allocator<Entry>> entries_;
  unsigned position_ = 0;
  State now_ = 1, saved_ = 1, last_ = 1;
  State blank_ = 1;   // the number of silence that the project need not name; 0: this is none
  State held_ = 0;    // the entry that memory holds, or is recording over
  State wanted_ = 0;  // the entry that it waits for
  bool isLost_ = false, wasAsked_ = false;
};

}  // namespace music

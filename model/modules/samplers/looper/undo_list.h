#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace music {

// The states of a loop, each in a file. A state has its place from the moment its layer ends, though its file is
// written later: so an undo right after the stop goes back by one layer, not by two.
//
// A state whose file could not be written is not left by undo or redo, since nothing could bring it back.
template <class Path, template <class> class Allocator = std::allocator>
class LoopUndoList {
 public:
  struct Entry {
    uint32_t ticket;
    std::optional<Path> path;  // none: it is still being written
  };

  explicit LoopUndoList(const Allocator<Entry>& allocator = {}) : entries_(allocator) {}

  // A new current state, in front of those that can be redone. The ticket goes with the request to write it.
  uint32_t reserve() {
    entries_.insert(entries_.begin() + position_++, {++lastTicket_, {}});
    wanted_ = false;
    return lastTicket_;
  }
  // False: the list has been emptied since, and nobody else will delete the file.
  bool written(uint32_t ticket, Path path) {
    const auto entry = std::ranges::find(entries_, ticket, &Entry::ticket);
    if (entry == entries_.end()) return false;
    entry->path = std::move(path);
    if (isCurrent(*entry)) lacksFile_ = false;
    return true;
  }
  void notWritten(uint32_t ticket) {
    const auto entry = std::ranges::find(entries_, ticket, &Entry::ticket);
    if (entry == entries_.end()) return;
    if (isCurrent(*entry)) lacksFile_ = true, wanted_ = false;
    if (entry - entries_.begin() < position_) --position_;
    entries_.erase(entry);
  }

  bool canUndo() const { return !lacksFile_ && position_ > 1; }
  bool canRedo() const { return !lacksFile_ && position_ < size(); }
  bool canRevert() const { return !lacksFile_ && position_ > 0; }
  void undo() {
    if (!canUndo()) return;
    --position_;
    revert();
  }
  void redo() {
    if (!canRedo()) return;
    ++position_;
    revert();
  }
  void revert() { wanted_ = canRevert(); }  // an undo in the middle of a layer: back to the current state

  // The file that has to be read now, once. Ask after each of the calls above.
  std::optional<Path> takePathToLoad() {
    if (!wanted_ || !currentPath()) return {};
    wanted_ = false;
    return *currentPath();
  }
  const Path* currentPath() const {  // null: there is no state, or its file is still being written
    return position_ && entries_[position_ - 1].path ? &*entries_[position_ - 1].path : nullptr;
  }

  unsigned position() const { return position_; }  // of the current state, from 1; 0: there is none
  unsigned size() const { return static_cast<unsigned>(entries_.size()); }
  const auto& entries() const { return entries_; }
  void clear() {
    entries_.clear();
    position_ = 0;
  }

 private:
  bool isCurrent(const Entry& entry) const { return position_ && &entry == &entries_[position_ - 1]; }

  std::vector<Entry, Allocator<Entry>> entries_;
  unsigned position_ = 0;
  uint32_t lastTicket_ = 0;
  bool wanted_ = false, lacksFile_ = false;
};

}  // namespace music

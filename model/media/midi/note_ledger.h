#pragma once
#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <vector>

#include "model/runtime/base/memory_manager.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

// For each note that has come in, oldest first, what went out for it: nothing, one note or two. Its note-off ends just
// those, whatever has been changed since.
class NoteLedger {
 public:
  struct Note {
    unsigned channel;
    float number;
    bool operator==(const Note&) const = default;
  };
  class Entry {
   public:
    explicit Entry(Note in) : in(in) {}
    void add(Note note) {
      if (count_ < out_.size()) out_[count_++] = note;
    }
    std::span<const Note> out() const { return {out_.data(), count_}; }
    void forgetWhatWentOut() { count_ = 0; }
    Note in;

   private:
    std::array<Note, 2> out_{};
    size_t count_ = 0;
  };

  // A source that never ends its notes must not fill the memory: `end` is then given those of the oldest entry.
  template <class End>
  Entry& enter(Note in, End end) {
    if (entries_.size() >= kMostEntries) {
      for (const Note& note : entries_.front().out()) end(note);
      entries_.erase(entries_.begin());
    }
    return entries_.emplace_back(in);
  }
  std::optional<Entry> take(Note in) {  // none: it began before the ledger did
    const auto found = std::ranges::find(entries_, in, &Entry::in);
    if (found == entries_.end()) return {};
    const Entry entry = *found;
    entries_.erase(found);
    return entry;
  }

  // All that went out has ended. The entries stay, so that their note-offs end nothing else.
  void silence() {
    for (Entry& entry : entries_) entry.forgetWhatWentOut();
  }
  // No note-offs will come for these.
  template <class End>
  void close(std::optional<unsigned> channel, End end) {
    std::erase_if(entries_, [&](const Entry& entry) {
      if (channel && entry.in.channel != *channel) return false;
      for (const Note& note : entry.out()) end(note);
      return true;
    });
  }

 private:
  static constexpr size_t kMostEntries = 1024;
  std::vector<Entry, PoolAllocator<Entry>> entries_;
};

}  // namespace quarlo_model

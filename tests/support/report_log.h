/*
 * Turns the callbacks of views into lines of text, in the order in which they come. The overrides
 * format their arguments and hand them to add(), which appends to one list. A test works a view
 * and then compares the lines, mostly through take(), which empties the list for the next step.
 */
#pragma once
#include <cstdio>
#include <string>
#include <utility>
#include <vector>

#include "views/view_delegate.h"

// A controller that writes down what views report: "7 = 1", "7 = 0.50f", "7[3] = 1 mods 80000", "7 default".
class ReportLog : public ViewDelegate {
 public:
  std::vector<std::string> lines;
  std::vector<std::string> take() { return std::exchange(lines, {}); }

  void viewChangedIntValue(int tag, int value) override { add("%d = %d", tag, value); }
  // Four significant digits and the letter f, which tells floats from ints: 0.5 gives "0.5f",
  // 0.123456 gives "0.1235f".
  void viewChangedFloatValue(int tag, float value) override { add("%d = %.4gf", tag, value); }
  void viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned mods) override {
    // Without modifiers the shorter format is chosen, and printf ignores the argument left over.
    add(mods ? "%d[%d] = %d mods %x" : "%d[%d] = %d", tag, index, value, mods);
  }
  void viewChangedIndexFloatValueModFlags(int tag, int index, float value, unsigned mods) override {
    add(mods ? "%d[%d] = %.4gf mods %x" : "%d[%d] = %.4gf", tag, index, value, mods);
  }
  void viewIsChanging(int tag, int index, int value, unsigned) override { add("%d[%d] -> %d", tag, index, value); }
  void viewChangedIndexObjectValueSelectionTypeModFlags(int tag, int index, const ObjectValue& value, int type,
                                                        unsigned) override {
    // An object without text is written with nothing between "object" and "type".
    add("%d[%d] = object %s type %d", tag, index, value.text() ? value.text()->c_str() : "", type);
  }
  void viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string& key, int item) override {
    add("%d[%d] menu %s %d", tag, index, key.c_str(), item);
  }
  void viewChangedIndexDraggedFilesFromBrowser(int tag, int index, const std::vector<std::string>& files,
                                               bool fromBrowser) override {
    // Only the first path is written, however many files were dropped.
    add("%d[%d] files %s%s", tag, index, files.empty() ? "" : files[0].c_str(), fromBrowser ? " from browser" : "");
  }
  void setDefaultValueForView(int tag) override { add("%d default", tag); }
  void setDefaultValueForViewIndex(int tag, int index) override { add("%d[%d] default", tag, index); }
  void viewTouchedInEditMode(KVView&) override { add("touched in edit mode"); }
  void viewMoved(KVView&) override { add("moved"); }
  void viewTouched(KVView&) override { add("touched"); }
  void menuViewWillDisplayMenu(KVMenuButton&) override { add("opens menu"); }
  void editViewItem(KVView&) override { add("edit item"); }
  void labelHasNewName(KVLabel&) override { add("new name"); }
  void editStylesForKVBox(KVBox&) override { add("edit box styles"); }
  // Answers with text made from the tag, such as "data 7", and leaves no line.
  std::string getPasteboardDataForViewWithTag(int tag) override { return "data " + std::to_string(tag); }

 protected:
  template <class... Values>
  void add(const char* format, Values... values) {
    // Longer lines are cut to 255 characters.
    char line[256];
    std::snprintf(line, sizeof line, format, values...);
    lines.emplace_back(line);
  }
  // Chosen over the template when there are no values, so the text is not read as a format.
  void add(const char* line) { lines.emplace_back(line); }
};

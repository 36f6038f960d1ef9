/*
 * Shows a modal panel with a list of names and keeps the numbers of the rows that the user picked.
 * Each run gives the table new names, which also drops the old selection, then fits the table to
 * the scroll view and copies the selection out when the panel has closed. A double click ends the
 * panel just as OK does. The row numbers are indexes into the list that was passed in, so they
 * have meaning only together with that list and its order.
 */
#include "oc_ctl/rack/kc_group_import_ctlr.h"

#include <filesystem>
#include <set>

#include "platform/ui/scroll_view.h"
#include "platform/ui/text_field.h"
#include "platform/ui/widget.h"
#include "views/palette.h"

namespace {
constexpr double kRowHeight = 20;
}  // namespace

// Names of which several can be chosen: with Control one by one, with Shift a range.
class NameTable : public ui::Widget {
 public:
  using Widget::Widget;
  std::function<void()> doubleClicked;

  void setNames(std::vector<std::string> names) {
    names_ = std::move(names);
    // Row numbers from the old list would point at other names, or past the end of a shorter list.
    selected_.clear();
    anchor_ = 0;
    setNeedsDisplay();
  }
  // The set iterates in rising order, so the rows come out sorted however they were clicked.
  std::vector<int> selectedRows() const { return {selected_.begin(), selected_.end()}; }
  double height() const { return kRowHeight * double(names_.size()); }

  bool acceptsFirstResponder() const override { return true; }
  void drawRect(ui::Canvas& canvas, ui::Rect) override {
    canvas.fill(bounds(), paletteColor("Gray1Clr"));
    for (int row = 0; row < int(names_.size()); ++row) {
      // The y axis points up, so row 0 takes the highest strip: in a table 100 high it lies from
      // 80 to 100, and row 1 from 60 to 80.
      const ui::Rect place{0, bounds().h - kRowHeight * (row + 1), bounds().w, kRowHeight};
      const bool selected = selected_.contains(row);
      if (selected) canvas.fill(place, paletteColor("k3MainSel"));
      canvas.text(names_[size_t(row)], {8, place.y + 3},
                  {"Liberation Sans", 12, selected ? ui::Color::white(0) : ui::Color::white(0.85)});
    }
  }
  void mouseDown(const ui::Event& event) override {
    // The reverse of the placing in drawRect: at a height of 100, a click at y 75 gives 25 / 20,
    // which is row 1.
    const int row = int((bounds().h - convert(event).y) / kRowHeight);
    if (row < 0 || row >= int(names_.size())) return;
    if (event.has(ui::Shift)) {
      // Shift replaces the selection and leaves the anchor alone, so that the next Shift click is
      // measured from the same row. With the anchor at 4, a click on 2 selects 2, 3 and 4.
      selected_.clear();
      for (int i = std::min(row, anchor_); i <= std::max(row, anchor_); ++i) selected_.insert(i);
    } else {
      const bool wasOn = selected_.contains(row);
      if (!event.has(ui::Control)) selected_.clear();
      if (event.has(ui::Control) && wasOn)
        selected_.erase(row);
      else
        selected_.insert(row);
      anchor_ = row;
    }
    setNeedsDisplay();
    // Comes last, so that after a plain double click the row is already selected when the panel
    // ends.
    if (event.clicks > 1 && doubleClicked) doubleClicked();
  }

 private:
  std::vector<std::string> names_;
  std::set<int> selected_;
  int anchor_ = 0;
};

KCGroupImportCtlr::KCGroupImportCtlr() : KCDialog("GroupImportProto", "_groupImportPanel") {
  tableView_ = ui::make<NameTable>();
  tableView_->doubleClicked = [this] { endPanel(Ok); };
  out<ui::ScrollView>("_tableScrollView")->setDocumentView(tableView_);
}

bool KCGroupImportCtlr::runModalForGroupNames(std::vector<std::string> names, std::string sessionPath) {
  pathName_ = std::move(sessionPath);
  out<ui::TextField>("_promptField")->setText("Stacks of " + std::filesystem::path(pathName_).stem().string());
  tableView_->setNames(std::move(names));
  const auto view = out<ui::ScrollView>("_tableScrollView");
  const ui::Size room = view->contentView().frame().size();
  // Never lower than the visible room: three names need 60, but in a room of 200 the table is 200
  // high, and its first row stands at the top.
  tableView_->setFrameSize({room.w, std::max(room.h, tableView_->height())});
  // The largest y is the top of the table, so this brings row 0 into view.
  view->scrollTo({0, tableView_->frame().h});
  const bool ok = runPanel() == Ok;
  selectedRows_ = ok ? tableView_->selectedRows() : std::vector<int>();
  return ok;
}

#pragma once
#include <string>
#include <vector>

#include "platform/ui/view.h"
#include "views/kv_view.h"

// One picture of a family of views: titled rows of views, each in another state with its caption below.
class Sheet {
 public:
  explicit Sheet(std::string name, ui::Color background = paletteColorOfPanels());

  void row(std::string title);
  void add(ui::Ref<ui::View>, std::string caption = {});

  // A view of that size, set up by `prepare`.
  template <class T, class Prepare>
  ui::Ref<T> add(ui::Size size, std::string caption, const Prepare& prepare) {
    auto view = ui::make<T>(ui::Rect{0, 0, size.w, size.h});
    prepare(*view);
    add(view, std::move(caption));
    return view;
  }
  template <class T>
  ui::Ref<T> add(ui::Size size, std::string caption) {
    return add<T>(size, std::move(caption), [](T&) {});
  }

  bool save(const std::string& folder) const;

  static ui::Color paletteColorOfPanels();

 private:
  struct Item {
    ui::Ref<ui::View> view;
    std::string caption;
  };
  struct Row {
    std::string title;
    std::vector<Item> items;
  };
  std::string name_;
  ui::Color background_;
  std::vector<Row> rows_;
};

// The families, a function each; main() draws them all.
Sheet buttonSheet();
Sheet valueSheet();
Sheet textSheet();
Sheet skinSheet();
Sheet rowSheet();
Sheet thumbRowSheet();
Sheet rowBackgroundSheet();
Sheet displaySheet();
Sheet listSheet();

#pragma once
#include "views/kv_view.h"

// How some views of a panel differ from the usual. What is not named stays as it is.
struct Look {
  KVView::Color background = {}, main = {}, border = {}, text = {};
  bool borderless = false, flat = false;
  float radius = 0;  // of `corners`; 0: the shape stays
  Corners corners = Corners::all(Corner::Rounded);

  void applyTo(KVView& view) const {
    if (background) view.setBackgroundColor(background);
    if (main) view.setMainColor(main);
    if (border) view.setBorderColor(border);
    if (text) view.setTextColor(text);
    if (borderless) view.setDrawBorder(false);
    if (flat) view.setViewStyle(KVView::Flat);
    if (radius == 0) return;
    view.setCornerRadius(radius);
    view.setCorners(corners);
  }
  template <class Kind>
  void applyToEvery(const ui::View& within) const {
    for (const auto& inside : within.subviews()) {
      if (auto* view = dynamic_cast<Kind*>(inside.get())) applyTo(*view);
      applyToEvery<Kind>(*inside);
    }
  }
};

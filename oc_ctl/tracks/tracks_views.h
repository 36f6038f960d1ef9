#pragma once
#include <cmath>

#include "oc_ctl/tracks/timeline_rules.h"
#include "platform/ui/scroll_view.h"
#include "views/decorations.h"
#include "views/kv_box.h"

// What the headers lie on, or the timelines: over these runs the wiper.
class KVTracksBgView final : public KVBox {
 public:
  explicit KVTracksBgView(ui::Color background) {
    setBackgroundColor(background);
    setBorderColor({});
  }

  void addRow(const ui::Ref<ui::View>& row) { addSubviewBelow(row); }
  // `x` counts from beat 0. Only the two lines that change are drawn again. False: it stood there already.
  bool showWiperAt(double x) {
    if (!wiper_) addSubview(wiper_ = ui::make<KVWiper>());
    wiper_->setResizeMask(ui::FlexHeight);
    const ui::Rect line{timeline::kLeftMargin + std::trunc(x), 0, 1, bounds().h};
    const bool moves = line.x != wiper_->frame().x;
    wiper_->setFrame(line);
    return moves;
  }

 private:
  ui::Ref<KVWiper> wiper_;
};

// Of the headers, or of the ruler: it has no scroll bars, and leaves the wheel to the timelines that it follows.
class KVTracksScrollView final : public ui::ScrollView {
 public:
  explicit KVTracksScrollView(const ui::Ref<ui::ScrollView>& leader) : leader_(leader) {}
  void init() override {
    ScrollView::init();
    setScrollers(false, false);
  }
  void scrollWheel(const ui::Event& event) override {
    if (const auto leader = leader_.lock()) leader->scrollWheel(event);
  }

 private:
  std::weak_ptr<ui::ScrollView> leader_;
};

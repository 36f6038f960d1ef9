#pragma once
#include "platform/ui/scroll_view.h"
#include "views/kv_slider.h"

// A slider that scrolls a view and follows it. 0 is the left end and the bottom; reversed, the top.
class KVScroller : public KVSlider {
 public:
  using KVSlider::KVSlider;
  void setupForScrollView(const ui::Ref<ui::ScrollView>&);
  void updateForScrolledView();
  void setReverseScrolling(bool reverse);

 protected:
  void notifyValueChanged() override;

 private:
  std::weak_ptr<ui::ScrollView> _scrollView;
  bool _reverseScrolling = false, _scrolls = false;
};

// Offers wheel events to its delegate, if it has one.
class KVGeneralScrollView : public ui::ScrollView {
 public:
  using ScrollView::ScrollView;
  void setDelegate(ViewDelegate* delegate) { _delegate = delegate; }
  void setTag(int tag) { _tag = tag; }
  void scrollWheel(const ui::Event&) override;

 private:
  DelegateRef _delegate;
  int _tag = 0;
};

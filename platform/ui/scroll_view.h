#pragma once
#include <functional>
#include <vector>

#include "platform/ui/view.h"

namespace ui {

// Shows a part of its document view. A document smaller than the view lies at the lower left.
class ScrollView : public View {
 public:
  explicit ScrollView(Rect frame = {}) : View(frame) {}
  void init() override;

  void setDocumentView(Ref<View>);
  const Ref<View>& documentView() const { return document_; }
  View& contentView() const { return *clip_; }  // the clip view
  Rect documentVisibleRect() const;
  void scrollTo(Point lowerLeft);  // in the document; kept inside it
  void scrollRectToVisible(Rect inDocument);
  // Called after each scroll and change of size, as long as `who` lives; one call each.
  void whenScrolled(const Ref<Responder>& who, std::function<void()>);

  void setScrollers(bool horizontal,
                    bool vertical);  // both on at first; each shows only when there is something to scroll
  void setBackgroundColor(Color);
  void setDrawsBackground(bool);

  void setFrame(Rect) override;
  bool isOpaque() const override { return drawsBackground_; }
  void drawRect(Canvas&, Rect) override;
  void scrollWheel(const Event&) override;
  bool setFileValue(std::string_view key, std::string_view value) override;  // scrollers=none|vertical|horizontal|both

 private:
  class Clip;
  class Scroller;
  void layout();
  void moved();
  Ref<View> clip_, document_;
  Ref<Scroller> horizontal_, vertical_;
  std::vector<std::pair<std::weak_ptr<Responder>, std::function<void()>>> watchers_;
  Color background_;
  double above_ = 0;  // of the document, out of sight
  bool drawsBackground_ = false, allowHorizontal_ = true, allowVertical_ = true;
};

}  // namespace ui

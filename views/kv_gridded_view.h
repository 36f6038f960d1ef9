#pragma once
#include "views/kv_view.h"

// Base of graphs: a margin round the graph's own area.
class KVGriddedView : public KVView {
 public:
  explicit KVGriddedView(ui::Rect frame = {}) : KVView(frame) { _viewStyle = Flat; }

  double margin() const { return _margin; }
  void setMargin(double margin);
  ui::Rect graphRect() const { return _graphRect; }

  void setFrame(ui::Rect) override;
  void recalcLayout() override;

 protected:
  // Lays out when needed, draws background and border.
  void drawGround(ui::Canvas&);
  double xOfShare(double share) const { return _graphRect.x + share * _graphRect.w; }
  double yOfShare(double share) const { return _graphRect.y + share * _graphRect.h; }
  double shareOfX(double x) const;  // 0 to 1
  double shareOfY(double y) const;

 private:
  double _margin = 4;
  ui::Rect _graphRect;
};

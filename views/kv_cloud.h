#pragma once
#include "views/kv_gridded_view.h"

// The picture of a note cloud.
class KVCloud : public KVGriddedView {
 public:
  explicit KVCloud(ui::Rect frame = {});
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
};

// A frame of 24 rows of 32 steps, each with its value in words. 3 ms are the limit at 30 frames a second.
#include <benchmark/benchmark.h>

#include "platform/ui/app.h"
#include "platform/ui/window.h"
#include "support/offscreen.h"
#include "views/kv_slider_row2.h"

using ui::make;
using ui::Rect;

static void redrawRows(benchmark::State& state) {
  startWindowsOffscreen();
  const bool moving = state.range(0);  // all values, or only the step that plays
  constexpr int kRows = 24, kSteps = 32;
  auto root = make<KVView>(Rect{0, 0, 1088, 744});
  std::vector<ui::Ref<KVSliderRow2>> rows;
  for (int i = 0; i < kRows; ++i) {
    rows.push_back(make<KVSliderRow2>(Rect{0, 31.0 * i, 1088, 30}));
    rows.back()->setTag(1);
    rows.back()->setNumColsNumRows(kSteps, 1);
    rows.back()->setRangeMode(KVSliderRow2::Unipolar);
    rows.back()->setDrawVertStripes(true);
    root->addSubview(rows.back());
  }
  auto window = ui::Window::open(root->frame().size(), "Rows");
  window->setContentView(root);
  window->show();
  ui::App::pump();
  int frame = 0;
  for (auto _ : state) {
    ++frame;
    for (const auto& row : rows) {
      row->setCurrStep(frame % kSteps);
      for (int step = 0; moving && step < kSteps; ++step)
        row->setFloatValueIndexForTag(float((frame + step * 7) % 100) / 100, step, 1);
    }
    ui::App::pump();
  }
}
BENCHMARK(redrawRows)->ArgName("moving")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// A frame of a window full of moving steps. On a software surface; 3 ms are the limit at 30 frames a second.
#include <benchmark/benchmark.h>

#include <string>

#include "platform/ui/app.h"
#include "platform/ui/window.h"
#include "support/offscreen.h"

namespace ui {
namespace {

// 24 * 32 = 768 steps are marked and drawn in each frame.
constexpr int kRows = 24, kColumns = 32;

struct Step : View {
  Step(Rect frame, bool showsText) : View(frame), showsText(showsText) {}
  void drawRect(Canvas& canvas, Rect) override {
    const Rect r = bounds();
    canvas.fill(r, Color::white(0.2));
    // The bar's height follows the value from 0 to 29 and starts again, so it changes in every
    // frame; 31 gives a height of 1.
    canvas.fill(Rect{0, 0, r.w, double(value % 30)}, {0.9f, 0.6f, 0.1f});
    canvas.frame(r, Color::white(0.1));
    if (showsText) canvas.text(std::to_string(value % 128), {3, 3}, {"Liberation Sans Narrow", 10, Color::white(1)});
  }
  const bool showsText;
  int value = 0;
};

void redrawSteps(benchmark::State& state) {
  startWindowsOffscreen();
  auto root = make<View>(Rect{0, 0, 1120, 800});
  std::vector<Ref<Step>> steps;
  for (int row = 0; row < kRows; ++row) {
    // Everything fits the window: the last line ends at 10 + 23 * 32 + 30 = 776 of 800, and the
    // last step at 31 * 34 + 32 = 1086 of the line's 1100.
    auto line = make<View>(Rect{10, 10 + row * 32.0, 1100, 30});
    root->addSubview(line);
    for (int column = 0; column < kColumns; ++column) {
      steps.push_back(make<Step>(Rect{column * 34.0, 0, 32, 30}, state.range(0)));
      line->addSubview(steps.back());
    }
  }
  auto window = Window::open(root->frame().size(), "Steps");
  window->setContentView(root);
  window->show();
  // The first drawing happens here, ahead of the timing.
  App::pump();
  for (auto _ : state) {
    for (const auto& step : steps) {
      ++step->value;
      step->setNeedsDisplay();
    }
    // One pump after the whole round, so the marked steps are drawn as a single frame.
    App::pump();
  }
}
BENCHMARK(redrawSteps)->ArgName("text")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ui

// Filling and drawing 650 columns of a ten minute buffer may take twice as long as stroking 650 plain lines. A frame
// with 16 meters and two rows that record has 3 ms.
#include <benchmark/benchmark.h>

#include <deque>
#include <random>

#include "platform/ui/app.h"
#include "platform/ui/window.h"
#include "support/offscreen.h"
#include "views/kv_audio_meter.h"
#include "views/sampler/kv_audio_overview.h"
#include "views/sampler/kv_audio_wave_view.h"

namespace {

// The image is ten wider than the columns: the plain lines run from x = 5.5 to 654.5 and so stay
// inside its 660.
constexpr int kWaveColumns = 650;
constexpr uint32_t kTenMinutes = 10 * 60 * 48000;
constexpr ui::Rect kWaveFrame{0, 0, kWaveColumns + 10, 90};

// Noise, so that no two columns are alike.
struct NoisyWave {
  std::deque<WaveCache::Request> requests;
  // The callback holds `this`, so a wave must stay where it was built as long as its cache is
  // used. Requests only queue up here until answer() is called.
  std::shared_ptr<WaveCache> cache =
      std::make_shared<WaveCache>([this](const WaveCache::Request& request) { requests.push_back(request); }, [] {});
  std::minstd_rand lots;

  NoisyWave() {
    cache->updateForNewWaveform(kTenMinutes);
    answer();
  }
  // Works until the queue is empty, including what take() may add on the way. The front goes only
  // after take() has used it; a deque keeps that reference good while others are pushed behind it.
  void answer() {
    std::uniform_real_distribution<float> level(0, 1);
    for (; !requests.empty(); requests.pop_front()) {
      std::vector<float> pairs(2 * requests.front().numPairs());
      // Each pair is a value from -1 to 0 and then one from 0 to 1, hence two floats for each pair
      // asked for.
      for (size_t i = 0; i < pairs.size(); ++i) pairs[i] = i % 2 ? level(lots) : -level(lots);
      cache->take(requests.front(), pairs);
    }
  }
};

void strokePlainLines(benchmark::State& state) {
  startWindowsOffscreen();
  ui::Image::draw(kWaveFrame.size(), [&](ui::Canvas& canvas) {
    for (auto _ : state) {
      ui::Path lines;
      for (int x = 0; x < kWaveColumns; ++x) {
        lines.moveTo({x + 5.5, 10.0 + x % 20});
        lines.lineTo({x + 5.5, 80.0 - x % 17});
      }
      canvas.stroke(lines, ui::Color::white(1));
    }
  });
}
BENCHMARK(strokePlainLines)->Unit(benchmark::kMicrosecond);

void drawWaveView(benchmark::State& state) {
  startWindowsOffscreen();
  NoisyWave wave;
  const auto view = ui::make<KVAudioWaveView>(kWaveFrame);
  view->setDataSource(wave.cache);
  // The part shown lies around the middle: zoom 1 gives 0 to 100, zoom 100 gives 49.5 to 50.5.
  view->setValue(KVAudioView::ZoomStart, 50 - 50.f / float(state.range(0)));
  view->setValue(KVAudioView::ZoomEnd, 50 + 50.f / float(state.range(0)));
  ui::Image::draw(kWaveFrame.size(), [&](ui::Canvas& canvas) {
    // Whatever the first drawing asks of the cache is answered before the timing begins.
    view->draw(canvas, view->bounds());
    wave.answer();
    for (auto _ : state) view->draw(canvas, view->bounds());
  });
}
BENCHMARK(drawWaveView)->ArgName("zoom")->Arg(1)->Arg(7)->Arg(100)->Arg(10000)->Unit(benchmark::kMicrosecond);

void redrawWhileRecording(benchmark::State& state) {
  constexpr uint32_t kFramesInATick = 1600;
  startWindowsOffscreen();
  const auto root = ui::make<KVView>(ui::Rect{0, 0, 760, 630});
  NoisyWave waves[2];
  std::vector<ui::Ref<KVAudioView>> views;
  for (NoisyWave& wave : waves) {
    // Two views are added for each wave, so y is 360 and then 495.
    const double y = 360 + 67.5 * double(views.size());
    for (const auto& view : {ui::Ref<KVAudioView>(ui::make<KVAudioWaveView>(kWaveFrame.moved({0, y}))),
                             ui::Ref<KVAudioView>(ui::make<KVAudioOverview>(ui::Rect{0, y + 95, 500, 22}))}) {
      view->setDataSource(wave.cache);
      views.push_back(view);
      root->addSubview(view);
    }
  }
  std::vector<ui::Ref<KVMeter>> meters;
  for (int zone = 0; zone < 16; ++zone)
    root->addSubview(meters.emplace_back(ui::make<KVMeter>(ui::Rect{45.0 * zone, 20, 16, 120})));
  const auto window = ui::Window::open(root->frame().size(), "Sampler");
  window->setContentView(root);
  window->show();
  ui::App::pump();
  uint32_t tick = 0;
  for (auto _ : state) {
    ++tick;
    for (NoisyWave& wave : waves) {
      // The place moves on by 1600 frames, a thirtieth of a second, and is back at 0 at tick
      // 18000.
      wave.cache->updateWaveCacheFromStart(tick * kFramesInATick % kTenMinutes, kFramesInATick, kTenMinutes);
      wave.answer();
    }
    for (const auto& view : views) view->updateWaveform();
    // The levels go -7, -14, -21, -28, -5 and so on: steps of 7 in 30 give each tick another value
    // than the one before.
    for (const auto& meter : meters)
      for (const int channel : {0, 1}) meter->setFloatValueIndexForTag(-float(tick * 7 % 30), channel, 0);
    ui::App::pump();
  }
}
BENCHMARK(redrawWhileRecording)->Unit(benchmark::kMillisecond);

}  // namespace

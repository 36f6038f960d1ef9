/*
 * Finds sound cards through RtAudio and plays on one of them. Each listing and each opening
 * searches anew; the RtAudio object that numbered the cards moves into the stream, because an
 * index means something only to it. The library's callback reaches the stream through a shared
 * block with a mutex, so the stream can go while the library still holds that block. From there a
 * block gets its time from the clock, is rendered by the client through the cutter, and is
 * reported to the watch that lost() asks.
 */
#include <rtaudio/RtAudio.h>

#include <algorithm>
#include <chrono>
#include <future>
#include <mutex>
#include <thread>

#include "platform/alsa_quiet.h"
#include "platform/audio_backends.h"
#include "platform/audio_cycle.h"
#include "platform/host_time.h"
#include "platform/log_file.h"
#include "platform/machine/pulse_names.h"
#include "platform/stable_id.h"

namespace platform {
namespace {

struct Card {
  unsigned index;  // the library's
  AudioDeviceDesc desc;
};

struct Cards {
  std::unique_ptr<RtAudio> audio;
  std::vector<Card> list;  // the default output first
};

// The library's numbers move when a card comes or goes.
uint32_t cardId(RtAudio::Api api, const std::string& name, const std::vector<Card>& before) {
  constexpr uint32_t kAboveFixedIds = 1u << 20;
  // Equal names are told apart by their order: the first of two gets place 0, the second 1. The
  // API's name goes into the id too, so a card has different ids under ALSA and PulseAudio.
  const auto place = std::ranges::count_if(before, [&](const Card& card) { return card.desc.name == name; });
  return uint32_t(stableId(RtAudio::getApiName(api) + name, unsigned(place))) | kAboveFixedIds;
}

// PulseAudio is the last choice: its calls come up to 50 ms off.
Cards findCards() {
  quietAlsa();
  for (const RtAudio::Api api : {RtAudio::LINUX_ALSA, RtAudio::LINUX_PULSE}) {
    if (api == RtAudio::LINUX_PULSE && pulseHasNamelessDevice()) {
      static std::once_flag said;
      std::call_once(said, [] { writeLog("PulseAudio is not used: one of its devices has no description\n"); });
      continue;
    }
    try {
      Cards cards{std::make_unique<RtAudio>(api), {}};
      // RtAudio takes another API when it was built without the one asked for; its cards would
      // then get ids under the wrong name.
      if (cards.audio->getCurrentApi() != api) continue;
      cards.audio->showWarnings(false);
      for (unsigned index = 0; index < cards.audio->getDeviceCount(); ++index) {
        const RtAudio::DeviceInfo info = cards.audio->getDeviceInfo(index);
        if (!info.probed || info.outputChannels + info.inputChannels == 0) continue;
        AudioDeviceDesc desc{cardId(api, info.name, cards.list), info.name, info.inputChannels, info.outputChannels,
                             info.sampleRates};
        if (info.name == "default") {  // not a card but a way to one: it claims any number of channels
          desc.inputs = std::min(desc.inputs, 2u);
          desc.outputs = std::min(desc.outputs, 2u);
        }
        const auto preferred = std::find(desc.rates.begin(), desc.rates.end(), info.preferredSampleRate);
        // Only the preferred rate moves, to the front, where CardStream takes its fallback: 44100,
        // 48000, 96000 with 48000 preferred becomes 48000, 44100, 96000.
        if (preferred != desc.rates.end()) std::rotate(desc.rates.begin(), preferred, preferred + 1);
        cards.list.insert(info.isDefaultOutput ? cards.list.begin() : cards.list.end(), {index, desc});
      }
      // An API without usable cards, or one that throws, leaves the turn to the next.
      if (!cards.list.empty()) return cards;
    } catch (const RtAudioError&) {
    }
  }
  return {};
}

class CardStream final : public AudioStream {
 public:
  CardStream(Cards cards, const Card& card, const StreamWish& wish, AudioClient& client)
      : audio_(std::move(cards.audio)), client_(client) {
    RtAudio::StreamParameters in{card.index, card.desc.inputs, 0}, out{card.index, card.desc.outputs, 0};
    RtAudio::StreamOptions options;
    options.flags = RTAUDIO_NONINTERLEAVED | RTAUDIO_SCHEDULE_REALTIME;
    options.numberOfBuffers = 2;
    options.priority = 70;
    options.streamName = "Kaleidorum";
    const bool input = wish.input && in.nChannels > 0, output = wish.output && out.nChannels > 0;
    const auto& rates = card.desc.rates;
    // The wished rate if the card lists it, else the first listed, else 48000.
    const unsigned rate = std::ranges::count(rates, wish.rate) ? wish.rate : rates.empty() ? 48000 : rates[0];
    unsigned frames = std::clamp(wish.frames, card.desc.minFrames, card.desc.maxFrames);
    // The library may change `frames` to what the card can do, so facts_ and the latency are set
    // after this call. A null direction is not opened.
    audio_->openStream(output ? &out : nullptr, input ? &in : nullptr, RTAUDIO_FLOAT32, rate, &frames, called,
                       calls_.get(), &options, [](RtAudioError::Type, const std::string&) {});
    // A failure that raised no exception becomes one here, so that openCardStream() answers null
    // for both kinds.
    if (!audio_->isStreamOpen()) throw RtAudioError("not opened");
    facts_ = {card.desc.id, input ? in.nChannels : 0, output ? out.nChannels : 0, frames, double(rate)};
    // At least one block, also where the library reports no latency: 256 frames at 48000 Hz put
    // the block's time 5333333 ns after its begin.
    latencyFrames_ = std::max(frames, unsigned(std::max(0L, audio_->getStreamLatency())));
    cutter_.in.resize(facts_.inputs);
    cutter_.out.resize(facts_.outputs);
    calls_->outputs = facts_.outputs;
  }
  ~CardStream() override {
    {
      // Waits for a render() that is under way. From here on the callback writes silence and
      // touches neither this object nor the client.
      std::lock_guard lock(calls_->mutex);
      calls_->stream = nullptr;
    }
    // When its sound server has died, the library may wait for it for ever: the owner must not.
    std::promise<void> closed;
    const auto done = closed.get_future();
    // The thread owns the library's object and shares the callback's context, which must last
    // until reset() has returned. The future comes from a promise, so unlike that of std::async it
    // doesn't block when it is destroyed.
    std::thread([audio = std::move(audio_), calls = calls_, closed = std::move(closed)]() mutable {
      audio.reset();
      closed.set_value();
    }).detach();
    done.wait_for(std::chrono::milliseconds(300));
  }

  StreamFacts facts() const override { return facts_; }
  void start() override {
    watch_.restart();
    // Set before the library starts, so that the first callback renders already. After a stop()
    // the library's stream is still running, and this flag alone resumes it.
    playing_ = started_ = true;
    try {
      if (!audio_->isStreamRunning()) audio_->startStream();
    } catch (const RtAudioError&) {  // the device is gone: lost() tells
    }
  }
  void stop() override {
    // With the lock held no render() is under way, so none runs once this has returned. The
    // library's stream goes on with silence.
    std::lock_guard lock(calls_->mutex);
    playing_ = false;
  }
  bool lost() override {
    // Time spent stopped doesn't count against the stream. stopped_ is never cleared: a stream
    // that ended by itself stays lost.
    if (!playing_) watch_.restart();
    stopped_ |= started_ && !audio_->isStreamRunning();
    return stopped_ || watch_.lost(hostTime(), facts_.rate);
  }

 private:
  struct Calls {  // outlives the stream for as long as the library needs it
    std::mutex mutex;
    CardStream* stream;
    unsigned outputs = 0;
  };
  static int called(void* out, void* in, unsigned frames, double, RtAudioStreamStatus, void* context) {
    auto& calls = *static_cast<Calls*>(context);
    // The audio thread never waits: while stop() or the destructor has the lock, this block is
    // silent. `out` is null when only inputs are open.
    const std::unique_lock lock(calls.mutex, std::try_to_lock);
    if (lock && calls.stream && calls.stream->playing_) {
      calls.stream->render(static_cast<float*>(out), static_cast<const float*>(in), frames);
    } else if (out) {
      std::fill_n(static_cast<float*>(out), size_t{frames} * calls.outputs, 0.f);
    }
    return 0;
  }
  void render(float* out, const float* in, unsigned frames) noexcept {
    // Channels lie one after another, as RTAUDIO_NONINTERLEAVED asks: with 256 frames, channel 1
    // begins at float 256.
    for (size_t i = 0; i < cutter_.in.size(); ++i) cutter_.in[i] = in + i * frames;
    for (size_t i = 0; i < cutter_.out.size(); ++i) cutter_.out[i] = out + i * frames;
    const uint64_t begin = clock_.begin(hostTime(), frames, facts_.rate);
    cutter_.render(client_, frames, begin + uint64_t(latencyFrames_ * 1e9 / facts_.rate), facts_.rate);
    watch_.rendered(frames);
  }
  std::unique_ptr<RtAudio> audio_;
  std::shared_ptr<Calls> calls_{new Calls{{}, this}};
  AudioClient& client_;
  StreamFacts facts_{};
  unsigned latencyFrames_ = 0;
  std::atomic<bool> playing_{false};
  bool started_ = false, stopped_ = false;  // stopped: by itself
  BlockCutter cutter_{0, 0};
  CycleClock clock_;
  StreamWatch watch_;
};

}  // namespace

std::vector<AudioDeviceDesc> listCardDevices() {
  std::vector<AudioDeviceDesc> devices;
  for (const Card& card : findCards().list) devices.push_back(card.desc);
  return devices;
}

std::unique_ptr<AudioStream> openCardStream(const StreamWish& wish, AudioClient& client) {
  Cards cards = findCards();
  const auto card =
      std::find_if(cards.list.begin(), cards.list.end(), [&](auto& c) { return c.desc.id == wish.device; });
  if (card == cards.list.end()) return nullptr;
  // Copied, because the list moves into the stream together with the library's object.
  const Card chosen = *card;
  try {
    return std::make_unique<CardStream>(std::move(cards), chosen, wish, client);
  } catch (const RtAudioError&) {
    return nullptr;
  }
}

}  // namespace platform

// In a folder of its own, so that only programs that speak are linked with the voices.
#include <flite/flite.h>

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "platform/speech.h"

extern "C" {
// The voice libraries are C; without C linkage the linker would look for C++ names.
cst_voice* register_cmu_us_slt(const char*);
cst_voice* register_cmu_us_rms(const char*);
cst_voice* register_cmu_us_awb(const char*);
cst_voice* register_cmu_us_kal16(const char*);
cst_voice* register_cmu_us_kal(const char*);
}

namespace platform {
namespace {

struct SpeechVoice {
  const char* name;
  cst_voice* (*load)(const char* folder);  // answers the same voice each time
};
constexpr SpeechVoice kSpeechVoices[] = {{"slt", register_cmu_us_slt},
                                         {"rms", register_cmu_us_rms},
                                         {"awb", register_cmu_us_awb},
                                         {"kal16", register_cmu_us_kal16},
                                         {"kal", register_cmu_us_kal}};

// Runs on the Speaker's thread. An unknown voice or a failed synthesis gives a Speech without
// samples and with rate 0.
Speech synthesize(const std::string& name, const std::string& text) {
  // `name` is a std::string, so this compares characters; two plain pointers would compare as
  // addresses.
  const auto* voice = std::ranges::find(kSpeechVoices, name, &SpeechVoice::name);
  if (voice == std::end(kSpeechVoices)) return {};
  const std::unique_ptr<cst_wave, void (*)(cst_wave*)> wave(flite_text_to_wave(text.c_str(), voice->load(nullptr)),
                                                            delete_wave);
  if (!wave) return {};
  Speech speech{std::vector<float>(size_t(wave->num_samples)), double(wave->sample_rate)};
  // Keeps the first channel and skips the others. The 16-bit range becomes -1 to just below 1:
  // -32768 gives -1 and 16384 gives 0.5.
  for (size_t i = 0; i < speech.samples.size(); ++i)
    speech.samples[i] = float(wave->samples[i * size_t(wave->num_channels)]) / 32768;
  return speech;
}

// The library keeps its voices in globals: one thread does all the speaking.
class Speaker {
 public:
  std::future<Speech> add(std::packaged_task<Speech()> task) {
    const std::lock_guard lock(mutex_);
    tasks_.push_back(std::move(task));
    wake_.notify_one();
    // Still under the lock: the thread is awake but can't take the task out of the queue before
    // its future is fetched.
    return tasks_.back().get_future();
  }

 private:
  void run(const std::stop_token& stop) {
    flite_init();
    std::unique_lock lock(mutex_);
    // The queue is checked before the first wait, so a text added during flite_init isn't missed.
    // A stop ends the loop even with tasks left; their futures then report a broken promise.
    while (wake_.wait(lock, stop, [this] { return !tasks_.empty(); }) && !stop.stop_requested()) {
      std::packaged_task<Speech()> task = std::move(tasks_.front());
      tasks_.pop_front();
      // Speaking takes long, and add() must not wait for it.
      lock.unlock();
      task();
      lock.lock();
    }
  }

  std::mutex mutex_;
  std::condition_variable_any wake_;
  std::deque<std::packaged_task<Speech()>> tasks_;
  // Has to stay the last member: it starts when the mutex and the queue exist, and is stopped and
  // joined before they are destroyed.
  std::jthread thread_{[this](const std::stop_token& stop) { run(stop); }};
};

}  // namespace

std::vector<std::string> speechVoices() {
  std::vector<std::string> names;
  for (const SpeechVoice& voice : kSpeechVoices) names.emplace_back(voice.name);
  return names;
}

std::future<Speech> speak(std::string voice, std::string text) {
  // Made by the first call, so a program that never speaks starts no thread.
  static Speaker speaker;
  return speaker.add(std::packaged_task<Speech()>(
      [voice = std::move(voice), text = std::move(text)] { return synthesize(voice, text); }));
}

}  // namespace platform

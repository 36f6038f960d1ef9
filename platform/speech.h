#pragma once
#include <future>
#include <string>
#include <vector>

// English text as sound.
namespace platform {

struct Speech {
  std::vector<float> samples;  // one channel; none: it failed, or there was nothing to say
  double sampleRate = 0;       // the voice's own
};

std::vector<std::string> speechVoices();
// Spoken on a thread of its own, one text after the other. Whoever loses interest just drops the answer.
std::future<Speech> speak(std::string voice, std::string text);

}  // namespace platform

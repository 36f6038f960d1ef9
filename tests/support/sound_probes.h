/*
 * Gives a test a module that produces known signals, one that records what reaches it, and
 * functions that measure the recording. SoundSource computes its output from a function, a control
 * value and a list of timed notes, with counters that run on from pass to pass. SoundTap appends
 * its input to two vectors that grow until clear(). The measuring functions take a span, so a test
 * may look at just a part of the recording.
 */
#pragma once
#include <cmath>
#include <complex>
#include <functional>
#include <numbers>
#include <span>
#include <vector>

#include "model/rack/module/module_type.h"
#include "model/runtime/events/midi_event.h"

// Plays what the test says: audio as a function of side and frame, a steady control value, and notes.
class SoundSource final : public quarlo_model::ModuleType<SoundSource> {
 public:
  static constexpr quarlo_model::ModuleDecl kClass{
      {quarlo_base::typeCode("ssrc"), "SoundSource", "SoundSource"}, "Source", "Test_SoundSource"};
  enum : unsigned { kAudioOut = 193, kMonoOut = 194, kCvOut = 254, kMidiOut = 188 };
  static constexpr auto kParams = quarlo_model::extend(
      StandardModule::kParams,
      {quarlo_model::portParam(kAudioOut, "Audio", 0), quarlo_model::portParam(kMonoOut, "Mono", 1),
       quarlo_model::portParam(kCvOut, "CV", 0), quarlo_model::portParam(kMidiOut, "MIDI", 0)});
  static constexpr quarlo_model::PortDecl kPorts[] = {
      {"Audio Out", quarlo_model::kAudioPort, quarlo_model::kOutputPort, 0, kAudioOut, 2},
      {"Mono Out", quarlo_model::kAudioPort, quarlo_model::kOutputPort, 1, kMonoOut, 1},
      {"CV Out", quarlo_model::kCvPort, quarlo_model::kOutputPort, 0, kCvOut},
      {"MIDI Out", quarlo_model::kMidiPort, quarlo_model::kOutputPort, 0, kMidiOut}};

  void render(quarlo_model::RenderContext* context) override {
    // The member frame counts on across passes and parts of passes, so the function hears one
    // unbroken time line.
    for (unsigned i = 0; i < context->audioFrames; ++i, ++frame) {
      for (unsigned side = 0; side < 2; ++side) audioOf(context, kAudioOut)->channel(side)[i] = audio(side, frame);
      audioOf(context, kMonoOut)->channel(0)[i] = audio(0, frame);
    }
    std::fill_n(cvOf(context, kCvOut), context->controlFrames, cv);
    // Entries stay in due_ after they have played. As slot_ moves past them they match once, and
    // an entry whose slot is already behind never plays. Those due at the same slot go out in the
    // order they were queued.
    for (unsigned i = 0; i < context->controlFrames; ++i, ++slot_)
      for (const Due& due : due_)
        if (due.slot == slot_)
          addMidiOutputEvent(midiOf(context, kMidiOut), i,
                             quarlo_event::MidiEvent::newMidiEvent(mm(), due.type, 0, due.note, due.value));
  }
  // So many control frames from now. A velocity of 0 ends the note.
  void note(float number, float velocity, long in = 0) {
    // slot_ is the next control frame to render. With slot_ at 16 and in = 3 the note is due at
    // slot 19, which is index 3 of a next pass of 8 control frames.
    due_.push_back({slot_ + in, quarlo_event::kNoteOn, number, velocity});
  }
  void bend(float amount) { due_.push_back({slot_, quarlo_event::kPitchWheel, 0, amount}); }
  void play(std::function<float(unsigned side, long frame)> sound) {
    audio = std::move(sound);
    // Only the sound starts over; slot_ runs on, so notes already queued keep their time.
    frame = 0;
  }

  float cv = 0;

 private:
  struct Due {
    long slot;
    unsigned type;
    float note, value;
  };
  std::function<float(unsigned, long)> audio = [](unsigned, long) { return 0.f; };
  std::vector<Due> due_;
  long frame = 0, slot_ = 0;
};

// Keeps what comes in.
class SoundTap final : public quarlo_model::ModuleType<SoundTap> {
 public:
  static constexpr quarlo_model::ModuleDecl kClass{
      {quarlo_base::typeCode("stap"), "SoundTap", "SoundTap"}, "Tap", "Test_SoundTap"};
  enum : unsigned { kAudioIn = 192, kCvIn = 253 };
  static constexpr auto kParams =
      quarlo_model::extend(StandardModule::kParams,
                           {quarlo_model::portParam(kAudioIn, "Audio", 0), quarlo_model::portParam(kCvIn, "CV", 0)});
  static constexpr quarlo_model::PortDecl kPorts[] = {
      {"Audio In", quarlo_model::kAudioPort, quarlo_model::kInputPort, 0, kAudioIn, 2},
      {"CV In", quarlo_model::kCvPort, quarlo_model::kInputPort, 0, kCvIn}};

  void render(quarlo_model::RenderContext* context) override {
    const quarlo_model::MediaBufferAudio* in = audioOf(context, kAudioIn);
    // With a mono input the last channel is also the first, and left and right receive the same
    // samples.
    const float *first = in->channel(0), *last = in->channel(in->getNumChannels() - 1);
    left.insert(left.end(), first, first + context->audioFrames);
    right.insert(right.end(), last, last + context->audioFrames);
    // Just the last value of a pass is kept. A part without control frames leaves the former one
    // standing.
    if (context->controlFrames) cv = cvOf(context, kCvIn)[context->controlFrames - 1];
  }
  void clear() { left.clear(), right.clear(); }

  std::vector<float> left, right;
  float cv = 0;
};

inline float sineAt(double hertz, long frame, double rate = 44100) {
  return float(std::sin(2 * std::numbers::pi * hertz * double(frame) / rate));
}

inline float peakOf(std::span<const float> sound) {  // NaN, if there is one
  float peak = 0;
  // A NaN fails the <= and so becomes the peak, and isnan then holds it there: 0.5, NaN, 2 gives
  // NaN. An empty span gives 0.
  for (float sample : sound) peak = std::isnan(peak) || std::fabs(sample) <= peak ? peak : std::fabs(sample);
  return peak;
}

inline float largestStep(std::span<const float> sound) {  // from a sample to the next: a click
  float step = 0;
  for (size_t i = 1; i < sound.size(); ++i) step = std::max(step, std::abs(sound[i] - sound[i - 1]));
  return step;
}

// Of a plain wave, from where it rises through 0.
inline double pitchOf(std::span<const float> sound, double rate = 44100) {
  std::vector<double> rises;
  // The crossing is placed between the samples by a straight line: from -0.25 at 9 to 0.75 at 10
  // it lies at 10 - 0.75 / 1 = 9.25.
  for (size_t i = 1; i < sound.size(); ++i)
    if (sound[i - 1] < 0 && sound[i] >= 0) rises.push_back(double(i) - sound[i] / (sound[i] - sound[i - 1]));
  // n rises enclose n - 1 periods: rises at 100, 200 and 300 give 44100 * 2 / 200 = 220.5 * 2 =
  // 441 Hz. Fewer than two rises give 0.
  return rises.size() < 2 ? 0 : rate * double(rises.size() - 1) / (rises.back() - rises.front());
}

// The amplitude of one frequency in it.
inline double levelAt(std::span<const float> sound, double hertz, double rate = 44100) {
  std::complex<double> sum;
  for (size_t i = 0; i < sound.size(); ++i) {
    // A Hann window, which keeps other frequencies from leaking into the result. It is left at a
    // mean of 1, so the level needs no correction for it.
    const double window = 1 - std::cos(2 * std::numbers::pi * double(i) / double(sound.size()));
    sum += std::polar(window, 2 * std::numbers::pi * hertz * double(i) / rate) * double(sound[i]);
  }
  // A real sine has half its amplitude at the negative frequency, hence the 2. The span must not
  // be empty, as its length divides.
  return 2 * std::abs(sum) / double(sound.size());
}

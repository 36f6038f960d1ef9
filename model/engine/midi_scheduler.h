#pragma once
#include <atomic>
#include <deque>
#include <memory>
#include <mutex>

#include "model/engine/midi_schedule_command.h"
#include "model/engine/schedule_cursor.h"
#include "model/music/units.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/kalei_domain.h"
#include "platform/audio.h"

namespace quarlo_model {

using quarlo_event::Event;
using quarlo_event::MidiScheduleCommand;

// Sends the MIDI of engines whose passes come unevenly, as a host asks for them: evenly, one buffer late. It lives
// beside the dispatcher that serves it, and as long.
class MidiScheduler final : public KaleiDomain, platform::AudioClient {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("mids"), "MidiScheduler", "MidiScheduler"};
  const quarlo_base::ClassInfo& classInfo() const override { return kClass; }
  static constexpr unsigned kTimerFrames = 512;
  explicit MidiScheduler(MemoryManager& memory) : KaleiDomain(memory, quarlo_base::kMidiSchedulerDomain) {}
  ~MidiScheduler() override;

  void setAuHostAudioSettings(double sampleRate, unsigned bufferSize, unsigned controlRate);
  double getAuHostSampleRate() const { return sampleRate_; }
  unsigned getAuHostBufferSize() const { return bufferSize_; }

  // A timer of its own; without one, commands wait. It starts and stops when the dispatcher comes by.
  void setTimerRuns(bool runs) { timerRuns_ = runs; }
  // The audio device whose clock the timer follows; it plays silence there. 0: the computer's. Negative: no change.
  void setSchedulingDevice(int id) {
    if (id >= 0) device_ = uint32_t(id);
  }
  uint32_t getSchedulingDevice() const { return device_; }
  void runScheduler(uint64_t hostNs, double frames);  // of the engines' rate; the timer calls it

  void handleEvent(Event*) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;
  void idle() override;

 private:
  struct Source {  // an engine
    unsigned domainId;
    uint64_t lastDueNs = 0;  // nothing that was sent is due later
    unsigned start = 0;      // control frames of the first buffer that are played
    std::deque<Ref<MidiScheduleCommand>, quarlo_base::PoolAllocator<Ref<MidiScheduleCommand>>> queue;
  };
  void render(const platform::AudioBlock&) noexcept override;
  void domainHasBeenConnected(Domain*) override;
  void domainWillBeDisconnected(Domain*) override;
  void superviseTimer();
  void schedule(Source&, ScheduleCursor::Run, uint64_t hostNs);
  void send(MidiScheduleCommand&, unsigned first, unsigned count, double dueNs) const;
  void giveBackFirst(Source&);
  void abandon(Source&);

  std::mutex mutex_;  // one run at a time, of the timer or of idle(); only ever tried
  double sampleRate_ = music::kDefaultSampleRate;
  unsigned bufferSize_ = music::kDefaultBlockFrames, controlRate_ = music::kDefaultControlRate;
  ScheduleCursor cursor_;
  std::vector<Source, quarlo_base::PoolAllocator<Source>> sources_;
  std::atomic<uint64_t> lastRunNs_{0};
  std::atomic<bool> timerRuns_{false};
  std::atomic<uint32_t> device_{0};
  uint32_t timerDevice_ = 0;  // that the timer was asked to run on
  std::unique_ptr<platform::AudioStream> timer_;
};

}  // namespace quarlo_model

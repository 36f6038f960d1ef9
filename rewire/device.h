#pragma once
#include <atomic>
#include <memory>
#include <optional>

#include "model/dispatcher/engine_core.h"
#include "model/engine/midi_scheduler.h"
#include "model/music/sent_notes.h"
#include "model/rack/device/audio_device_info_for_rewire.h"
#include "platform/log_file.h"
#include "rewire/host_midi_out.h"
#include "rewire/panel_link.h"

namespace rewire {

inline constexpr unsigned kDeviceChannels = quarlo_model::AudioDeviceInfoForReWire::kNumChannels, kDeviceBuses = 4;

// The whole engine inside another program, without windows: the host's idle calls drive the dispatcher, its audio calls
// the engine. It begins to live when the program connects as its panel.
class Device {
 public:
  explicit Device(const RwAudioInfo&);
  ~Device();  // no thread of ours runs after it

  bool hasChannel() const { return channel_ != nullptr; }
  bool isPanelConnected() const { return panel_ == kConnected; }
  bool quitPanel();
  void setAudioInfo(const RwAudioInfo&);  // any thread but the audio thread

  void idle();
  void driveAudio(const RwAudioInput&, RwAudioOutput&);  // the audio thread: never waits

 private:
  enum PanelState { kNeverConnected, kConnected, kGone };
  static constexpr unsigned kLongestBlock = 8192;  // longer ones are rendered in parts

  struct Domains {  // what runs once there was a panel
    Domains(platform::PanelChannel&, const RwAudioInfo&);
    ~Domains();

    std::array<HostMidiOut, kDeviceBuses> buses;
    quarlo_base::MemoryManager schedulerMemory;
    quarlo_model::EngineCore core;
    quarlo_model::MidiScheduler scheduler;
    std::optional<PanelLink> panel;
  };

  void renderPart(Domains&, const RwAudioInput&, RwAudioOutput&, unsigned first, unsigned frames);
  bool sendMidi(RwAudioOutput&, unsigned bus, unsigned sample, std::span<const uint8_t> bytes);  // false: no room
  void endNotes(RwAudioOutput&);

  platform::LogFile log_;
  RwAudioInfo audio_;
  std::unique_ptr<platform::PanelChannel> channel_;
  std::unique_ptr<Domains> domains_;
  std::atomic<Domains*> published_{nullptr};  // to the audio thread
  std::atomic<PanelState> panel_{kNeverConnected};
  std::vector<float> unserved_;  // where channels play that the host doesn't take
  std::array<music::SentNotes, kDeviceBuses> notes_;
  std::atomic<bool> notesEnd_{false};  // the panel has gone, and nothing renders that would end them
};

}  // namespace rewire

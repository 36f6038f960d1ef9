#pragma once
#include <atomic>
#include <deque>
#include <memory>

#include "model/dispatcher/midi_environment.h"
#include "model/music/sent_notes.h"

namespace quarlo_plugin {

// The MIDI ports that one instance plays to beside its host: its own source, and one device of the musician's choice.
// A device is linked when it is first chosen, and each way remembers the notes that sound there.
class PluginMidiOutputs {
 public:
  // The dispatcher's thread, as the destructor and openChosen().
  PluginMidiOutputs(quarlo_model::MidiEnvironment&, quarlo_base::MemoryManager*, bool withOwnSource);
  ~PluginMidiOutputs();
  void openChosen();

  // Any thread. Its own source first, then the devices by name, as they were when the instance was made.
  quarlo_base::ArrayList* newEndpointList(quarlo_base::MemoryManager*) const;
  const std::string* getOwnSourceName() const { return own_ ? &own_->desc.name : nullptr; }

  // The engine's thread.
  void choose(int offset);  // into that list; what sounds on the device before ends
  void send(uint64_t dueNs, std::span<const uint8_t> message);
  void endAllNotes();

 private:
  struct Way {
    void send(uint64_t dueNs, std::span<const uint8_t> message);
    void endAllNotes();

    platform::MidiPortDesc desc;
    std::unique_ptr<platform::MidiOut> out;
    std::atomic<bool> wanted{false}, isOpen{false};
    music::SentNotes notes;
    uint64_t lastDueNs = 0;
  };
  void publishOwnSource(size_t numDevices);

  platform::MidiSystem& system_;
  std::deque<Way> ways_;
  Way *own_ = nullptr, *chosen_ = nullptr;
  std::atomic<bool> anyWanted_{false};
};

}  // namespace quarlo_plugin

#pragma once
#include <lv2/atom/forge.h>
#include <lv2/urid/urid.h>

#include <deque>
#include <mutex>
#include <string>
#include <unordered_map>

#include "platform/units/lv2/lv2_ring.h"
#include "platform/units/lv2/lv2_world.h"

namespace platform {

// The numbers by which one plug-in and its host name things. Any thread.
class Lv2Urids {
 public:
  LV2_URID operator()(const char* uri);
  LV2_URID_Map map{this, [](void* self, const char* uri) { return (*static_cast<Lv2Urids*>(self))(uri); }};
  LV2_URID_Unmap unmap{this, [](void* self, LV2_URID id) { return static_cast<Lv2Urids*>(self)->uriOf(id); }};

 private:
  const char* uriOf(LV2_URID);
  std::mutex mutex_;
  std::deque<std::string> uris_;
  std::unordered_map<std::string_view, LV2_URID> numbers_;
};

// The buffers of a plug-in's event ports, and what goes into them: MIDI, and the transport whenever it does anything
// else than go on. The plug-in and its own editor talk through them too.
class Lv2Events {
 public:
  static constexpr int32_t kSequenceBytes = 1 << 17;  // the least of a buffer; a full queue of MIDI fits

  Lv2Events(Lv2Urids&, std::span<const Lv2Port>, double rate);
  void connect(LilvInstance*);
  void prepare(std::span<const UnitMidi>, const UnitTransport&, unsigned frames);  // before each run()
  bool endRun();  // after it. True: the plug-in says that its state has changed, while its editor is open
  bool isWatched() const { return watched_; }

  // The editor's thread
  void setWatched(bool);
  bool sendFromEditor(uint32_t port, const LV2_Atom&);  // false: it takes no events, or has no room
  void readForEditor(const std::function<void(uint32_t port, uint32_t size, const void* atom)>&);

 private:
  struct Buffer {
    Lv2Port port;
    std::vector<uint64_t> words;
    std::unique_ptr<Lv2Ring> editor = std::make_unique<Lv2Ring>();  // from it to an input, from an output to it
  };
  void writeFromEditor(Lv2Ring&, size_t bytesKeptFree);
  bool isNews(const UnitTransport&) const;
  void writePosition(const UnitTransport&);

  const double rate_;
  std::vector<Buffer> buffers_;
  const Buffer* midiInput_ = nullptr;
  std::atomic<bool> watched_ = false;
  LV2_Atom_Forge forge_;
  const LV2_URID midiEvent_, position_, frame_, speed_, bar_, barBeat_, beat_, beatUnit_, beatsPerBar_, tempo_;
  const LV2_URID stateChanged_;
  std::optional<UnitTransport> believed_;  // by the plug-in, of the next block
};

}  // namespace platform

#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <span>

#include "platform/hosted_units.h"
#include "platform/midi_bytes.h"
#include "platform/property_list.h"

namespace platform {

// One that can be read and set.
struct UnitParam {
  enum Kind { kContinuous, kLogarithmic, kWhole, kToggle, kChoice };
  struct Label {
    float value;
    std::string text;
  };
  uint32_t id = 0;
  std::string name;
  float min = 0, max = 1, initial = 0;
  Kind kind = kContinuous;
  std::string group = {}, symbolOfUnit = {};  // "dB"; either may be ""
  std::vector<Label> labels = {};             // by value; a choice takes no other values
};

// What stays as it is while a unit is open.
struct UnitFacts {
  UnitId id{};
  UnitTerms terms = {};
  std::vector<unsigned> inputs = {}, outputs = {};  // the channels of each bus
  std::vector<UnitParam> params = {};               // by id
  std::vector<std::string> factoryPresets = {};     // their names; a preset's number is its place
  bool countsOnLongestBlock = false;                // and goes wrong with others, if not at once
};

// At the first frame of a block.
struct UnitTransport {
  bool playing = false;
  double tempo = 120;
  double beat = 0;  // from the beginning of the first bar
  unsigned beatsPerBar = 4;
};

struct UnitMidi {
  uint32_t frame;
  uint8_t status, data1, data2;
  unsigned size() const { return midi::hasOneDataByte(status) ? 2 : 3; }
};

// The editor that a unit brings along. It lives on the main thread, and ends before its unit.
class UnitView {
 public:
  struct Place {
    uintptr_t window;                                   // of X11: the editor makes its own inside it
    std::function<void(int width, int height)> resize;  // the editor asks for that many pixels
  };
  virtual ~UnitView() = default;
  virtual bool idle() = 0;  // 30 times a second. False: it has closed itself
};

// An instrument or effect that is open, on the same terms for life. This class is what a host sees, and does what all
// formats share; a format fills in run() and the state. Its last reference must not drop on the render thread.
class Unit {
 public:
  // The queue's room: for all messages, and behind it for one of each message that ends a note.
  static constexpr unsigned kMidiRoom = 1024, kMostMidi = kMidiRoom + 16 * (128 + 3);

  virtual ~Unit() = default;
  const UnitFacts& facts() const { return facts_; }
  unsigned numInputChannels() const { return unsigned(inputs_.size()); }  // of all buses

  // Any thread --------------------------------------------------------------------------------------------------------
  float param(uint32_t id) const;           // 0 for one that it lacks
  bool setParam(uint32_t id, float value);  // kept within the range; false: no such parameter, no number, or no change
  void editParam(uint32_t id, float value) { edits_ += setParam(id, value); }  // by the musician, in the unit's window
  void countEdit() { ++edits_; }                                               // there, of what is no parameter
  uint32_t edits() const { return edits_; }                                    // grows with each of those
  double latency() const { return latencyFrames_ / facts_.terms.rate; }        // seconds; may change while it runs
  // True once after it has changed its state by itself, as when a preset is chosen in its own editor.
  bool takeOwnPresetChange() { return ownPresetChanged_.exchange(false); }

  // Never the render thread. A unit that renders meanwhile goes on when asked, and is silent while it is given one
  // ----- With "type", "subtype", "manufacturer" and "name", which tell whose it is. None: the unit gives none.
  std::optional<PropertyList> state(const std::string& name);
  std::optional<std::string> stateText(const std::string& name);  // the same as its file holds it
  bool restore(const PropertyList&);                              // false: another unit's, or refused
  bool selectFactoryPreset(int number);

  // The main thread ---------------------------------------------------------------------------------------------------
  virtual bool hasOwnView() const { return false; }
  virtual std::unique_ptr<UnitView> openOwnView(UnitView::Place) { return nullptr; }  // one at a time. Null: it won't

  // The render thread -------------------------------------------------------------------------------------------------
  // For the next process() that has frames. A full queue drops all but what ends notes.
  void sendMidi(UnitMidi);
  // The channels of all buses, one after the other. Those that are null or lacking are silent inputs, and outputs that
  // nobody hears. No buffer is both input and output. Every sample that comes out is finite.
  void process(std::span<const float* const> inputs, std::span<float* const> outputs, unsigned frames,
               const UnitTransport&);

 protected:
  explicit Unit(UnitFacts);

  struct Block {
    std::span<const float* const> inputs;  // one for each channel, none null
    std::span<float* const> outputs;
    unsigned frames;                 // 1 to the longest block of its terms; process() takes any
    std::span<const UnitMidi> midi;  // by frame, all inside the block
    UnitTransport transport;
  };
  virtual void run(const Block&) = 0;  // writes every output
  // One at a time. The first may meet run() on another thread; the other two never do.
  virtual bool saveState(PropertyList&) = 0;  // one that knows its preset's name puts it in the place of "name"
  virtual bool loadState(const PropertyList&) = 0;
  virtual bool loadFactoryPreset(unsigned number) { return false; }

  // For its life run() is not called. It waits for the block that is being rendered, if there is one.
  class Pause {
   public:
    explicit Pause(Unit&);
    ~Pause() { inUse_.clear(std::memory_order_release); }

   private:
    const std::lock_guard<std::mutex> lock_;
    std::atomic_flag& inUse_;
  };

  float valueAt(size_t place) const { return values_[place].load(std::memory_order_relaxed); }  // in facts().params
  void setLatencyFrames(float frames) { latencyFrames_.store(frames, std::memory_order_relaxed); }
  void announceOwnPreset() {
    ownPresetChanged_ = true;
    countEdit();
  }

 private:
  std::optional<size_t> placeOf(uint32_t id) const;
  void runSlice(std::span<const float* const> inputs, std::span<float* const> outputs, unsigned first, unsigned frames,
                std::span<UnitMidi>, const UnitTransport&);

  const UnitFacts facts_;
  std::vector<std::atomic<float>> values_;
  std::atomic<uint32_t> edits_ = 0;
  std::atomic<bool> ownPresetChanged_ = false;
  std::atomic<float> latencyFrames_ = 0;

  std::mutex stateMutex_;
  std::atomic_flag inUse_;  // by process(), which never waits for it, or by a Pause

  std::vector<UnitMidi> midi_;
  std::vector<const float*> inputs_;
  std::vector<float*> outputs_;
  std::vector<float> silence_, unheard_;
};

bool applySetting(Unit&, const UnitSetting&);  // false: refused
bool isStateOf(const UnitId&, const PropertyList&);
PropertyList emptyStateOf(const UnitId&, const std::string& name);  // only the four entries that every state has

}  // namespace platform

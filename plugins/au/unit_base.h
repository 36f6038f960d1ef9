#pragma once
#include <array>
#include <atomic>
#include <cstring>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "plugins/au/abi.h"

namespace au {

// What every unit with one input bus and one output bus does: formats, the input's source, the common properties, and
// the dictionary of its state.
class UnitBase {
 public:
  explicit UnitBase(const Description& description) : description_(description) {}
  virtual ~UnitBase() = default;

  // The host's calls; see Selector.
  virtual Status initialize();
  virtual Status cleanup();
  Status reset(Scope, uint32_t element) { return kOk; }
  Status getPropertyInfo(uint32_t id, Scope, uint32_t element, uint32_t* size, bool* writable);
  Status getProperty(uint32_t id, Scope, uint32_t element, void* data, uint32_t* size);
  Status setProperty(uint32_t id, Scope, uint32_t element, const void* data, uint32_t size);
  virtual Status getParameter(uint32_t id, Scope, uint32_t element, float* value) = 0;
  virtual Status setParameter(uint32_t id, Scope, uint32_t element, float value, uint32_t frame) = 0;
  Status scheduleParameters(const void* events, uint32_t count) { return kOk; }  // it has no ramps
  Status render(uint32_t* flags, const TimeStamp*, uint32_t bus, uint32_t frames, BufferList*);
  virtual Status midiEvent(uint32_t status, uint32_t data1, uint32_t data2, uint32_t frame) = 0;
  Status sysEx(const uint8_t* bytes, uint32_t count) { return kOk; }
  virtual Status startNote(uint32_t instrument, uint32_t group, uint32_t* note, uint32_t frame, const NoteParams*) = 0;
  virtual Status stopNote(uint32_t group, uint32_t note, uint32_t frame) = 0;

 protected:
  struct Address {
    uint32_t id;
    Scope scope;
    uint32_t element;
  };
  struct PropertyInfo {
    uint32_t size;
    bool writable = false;
  };
  using Value = std::span<const std::byte>;
  // A unit adds its own properties to these three. Only what is described is read, into room enough.
  virtual std::optional<PropertyInfo> describe(Address) const;
  virtual Status read(Address, void* data);
  virtual Status write(Address, Value);

  template <class T>
  static Status answer(void* data, const T& value) {
    std::memcpy(data, &value, sizeof value);
    return kOk;
  }
  template <class T>
  static Status take(Value from, T& value) {
    if (from.size() != sizeof value) return kInvalidPropertyValue;
    std::memcpy(&value, from.data(), sizeof value);
    return kOk;
  }

  // What a state holds beside the common keys.
  using Blobs = std::map<std::string, std::vector<uint8_t>>;
  virtual Blobs saveState() = 0;
  virtual void restoreState(const Blobs&) = 0;

  // An input may be null, or an output too.
  virtual void renderBuffers(const TimeStamp&, uint32_t frames, std::span<const float* const> in,
                             std::span<float* const> out) = 0;

  static constexpr const char* kNoPresetName = "Untitled";
  StreamFormat inputFormat, outputFormat;
  uint32_t maxFrames = 1156;
  HostCallbacks hostCallbacks{};
  std::string presetName = kNoPresetName;

 private:
  using Channels = std::array<float*, BufferList::kRoom>;
  StreamFormat& formatOf(Scope scope) { return scope == kInput ? inputFormat : outputFormat; }
  Status setFormat(Scope, const StreamFormat&);
  Status connect(const Connection&);
  const Dictionary* writeDictionary();
  Status readDictionary(const Dictionary*);
  Status findOutputs(uint32_t frames, BufferList&, Channels&);
  std::span<float* const> pullInput(const TimeStamp&, uint32_t frames, uint32_t count, Channels&);

  const Description description_;
  std::atomic<bool> initialized_{false};
  RenderCallback input_{};
  uint32_t sourceBus_ = 0;
  std::vector<float> ownOutput_;  // for hosts that bring no buffers

  Blobs savedBlobs_;
  std::vector<Dictionary::Entry> savedEntries_;
  Dictionary saved_{};
};

}  // namespace au

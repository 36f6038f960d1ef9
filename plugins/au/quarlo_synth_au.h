#pragma once
#include "platform/midi_bytes.h"
#include "plugins/au/au_midi_output.h"
#include "plugins/au/unit_base.h"
#include "plugins/core/plugin_editor.h"
#include "plugins/core/plugin_instance.h"

namespace quarlo_plugin {

// What differs between the instrument and the MIDI effect, beside their builds.
struct AuProduct {
  const PluginBuild& build;
  au::Description description;
  au::ViewInfo view;
};

// An instance as an audio unit. It has its engine from the first initialize() on.
//
// For an editor the host sets kPluginTopView to its window and asks for kPluginController. The editor closes when the
// view is set again, to 0 for none.
class QuarloSynthAU final : public au::UnitBase {
 public:
  explicit QuarloSynthAU(const AuProduct&);
  ~QuarloSynthAU() override;

  au::Status initialize() override;
  au::Status cleanup() override;
  au::Status getParameter(uint32_t id, au::Scope, uint32_t element, float* value) override;
  au::Status setParameter(uint32_t id, au::Scope, uint32_t element, float value, uint32_t frame) override;
  au::Status midiEvent(uint32_t status, uint32_t data1, uint32_t data2, uint32_t frame) override;
  au::Status startNote(uint32_t instrument, uint32_t group, uint32_t* note, uint32_t frame,
                       const au::NoteParams*) override;
  au::Status stopNote(uint32_t group, uint32_t note, uint32_t frame) override;

 private:
  std::optional<PropertyInfo> describe(Address) const override;
  au::Status read(Address, void* data) override;
  au::Status write(Address, Value) override;
  Blobs saveState() override;
  void restoreState(const Blobs&) override;
  void renderBuffers(const au::TimeStamp&, uint32_t frames, std::span<const float* const> in,
                     std::span<float* const> out) override;

  PluginInstance* instance() const { return published_.load(std::memory_order_acquire); }  // null: not yet
  bool bootstrap(AudioFormat);
  bool reinitialize(AudioFormat);
  void loadGroupFromData(std::span<const uint8_t>);
  HostPosition askHost() const;
  au::Status queue(const HostMidi&);
  au::Status getParameterList(void* data);
  au::Status getParameterInfo(Address, void* data);
  void* createPluginCtlrWithTopView();
  [[gnu::format(printf, 2, 3)]] void info(const char* format, ...) const;

  PluginLog log_;
  const AuProduct& product_;
  const bool logs_;
  std::shared_ptr<PluginInstance> instance_;
  std::atomic<PluginInstance*> published_{nullptr};
  bool runs_ = false;
  float detunes_[midi::kChannels][midi::kNotes] = {};  // of the notes that were started: each ends at its own pitch
  AuMidiOutput midiOut_;
  std::array<const char*, 2> midiOutputNames_{};
  mutable unsigned numParamsDescribed_ = 0;  // a stack may arrive between the size of their list and the list

  std::vector<uint8_t> earlyState_;  // these two until there is an instance
  unsigned earlyFlags_ = 0;

  void* audioUnitHandle_ = nullptr;
  uintptr_t topView_ = 0;
  std::unique_ptr<PluginEditor> editor_;
};

}  // namespace quarlo_plugin

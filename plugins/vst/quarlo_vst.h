#pragma once
#include <chrono>

#include "plugins/core/plugin_editor.h"
#include "plugins/core/plugin_instance.h"
#include "plugins/vst/vst_midi_output.h"

namespace quarlo_plugin {

// An instance as a VST 2 instrument. It runs from the moment that it is made; the host's kClose deletes it.
class QuarloVST {
 public:
  static vst::Plug* createEffectInstance(vst::Call host);  // null: there can't be another

 private:
  QuarloVST(vst::Call host, std::shared_ptr<PluginInstance>);
  ~QuarloVST();
  static QuarloVST& of(vst::Plug* plug) { return *static_cast<QuarloVST*>(plug->object); }
  static intptr_t call(vst::Plug*, int32_t op, int32_t index, intptr_t value, void* ptr, float opt) noexcept;
  intptr_t dispatch(int32_t op, int32_t index, intptr_t value, void* ptr, float opt);
  intptr_t dispatchWithPointer(int32_t op, int32_t index, intptr_t value, void* ptr);

  void proposeFormat(AudioFormat);
  void resume();
  void processEvents(const vst::Events&);
  void processReplacing(float** in, float** out, int32_t frames) noexcept;
  void readHostTime(HostBlock&);

  intptr_t getChunk(void** data);
  void tellHostOfEdits();
  void setProgramName(std::string_view);
  std::string getProgramName() const { return instance_->getStack().getName().value_or(programName_); }
  bool setSpeakerArrangement(const vst::Arrangement& input, const vst::Arrangement& output);

  bool openEditorIn(uintptr_t window);
  void closeEditor();
  bool resizeEditor(EditorSize);

  PluginLog log_;
  vst::Plug plug_{};
  const vst::Call host_;
  std::shared_ptr<PluginInstance> instance_;
  AudioFormat nextFormat_;  // from the next resume() on
  std::atomic<double> sampleRate_{nextFormat_.sampleRate};
  VstMidiOutput midiOut_{plug_, host_};
  std::vector<uint8_t> chunk_;  // the host reads it after the call
  std::chrono::steady_clock::time_point toldOfEdits_;
  std::string programName_ = "Untitled";
  vst::Arrangement inputArrangement_, outputArrangement_;

  std::atomic<EditorSize> editorSize_;
  vst::Rect editorRect_{};
  std::unique_ptr<PluginEditor> editor_;
};

}  // namespace quarlo_plugin

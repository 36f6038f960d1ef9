#pragma once
#include "model/media/midi/clip.h"
#include "model/runtime/base/string.h"
#include "model/runtime/base/values.h"

namespace quarlo_model {

enum PresetMidiAssign : int32_t {
  kNoPresetAssign = 0,
  kPresetOnNote = 1,
  kPresetOnProgramChange = 2,
  kPresetOnController = 3
};
enum LoopFlag : uint32_t { kLoopStart = 1, kLoopEnd = 2 };

// The numbers of a preset detail.
struct PresetSettings {
  int32_t rating = 0;
  int32_t keyAssn = 0;  // the computer key that chooses the preset; 0: none
  int32_t ctlrAutoAssign = 0;
  int32_t midiAssnType = kNoPresetAssign, midiAssnNum = 1, midiAssnChannel = 0;
  bool presetEdited = false;  // not in files
  int32_t presetNum = -1;     // its place in the stack
  int32_t presetId = -1;      // stays the same when presets are moved; never used twice
  int32_t playCount = 1;
  uint32_t loopFlags = 0;
  int32_t loopCount = 4;  // -1: until the musician leaves the loop
  int32_t lengthInBeats = 4;
};

// One preset of a stack as the musician sees and plays it. The values of its parameters are in the modules' presets.
class PresetDetail : public Class<PresetDetail, Object>, public PresetSettings {
 public:
  static constexpr ClassInfo kClass{typeCode("pstd"), "PresetDetail", "PstDet"};
  static PresetDetail* newDetail(MemoryManager* mm, String* name, int presetId) {
    PresetDetail* detail = make(mm);
    detail->name = name;
    detail->presetId = presetId;
    return detail;
  }
  void fields(Fields&) override;
  void subObjects(Fields&) override;
  Object* clone() override;  // without the clips: they belong to one preset

  bool isLoopStart() const { return loopFlags & kLoopStart; }
  bool isLoopEnd() const { return loopFlags & kLoopEnd; }
  double playLength() const { return double(playCount) * lengthInBeats; }

  unsigned getMidiEventType() const;  // of what chooses the preset; 0: nothing
  uint32_t getMidiEventHash() const;  // as the hash() of such an event; 0: nothing
  void takeClipsFrom(PresetDetail*);  // unless it has some

  Ref<String> name, notes;
  Ref<Color> color;
  Ref<MidiClip> midiClip;
  Ref<AudioClip> audioClip;
  int32_t clipState = kClipIdle;
};

}  // namespace quarlo_model

#pragma once
#include "model/modules/samplers/live/looper.h"
#include "model/modules/samplers/live/sampler_ids.h"
#include "model/modules/samplers/live/zone_voices.h"
#include "model/modules/samplers/looper/audio_history.h"
#include "model/music/units.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/values.h"
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_model {

// What a live sampler's editor shows of a buffer or a zone.
class ItemInfo : public Class<ItemInfo, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("iinf"), "ItemInfo", "PrmMeta"};
  void fields(Fields&) override;
  Object* clone() override { return copy(); }

  Ref<String> name;
  Ref<Color> color;
};

// A zone or a buffer: it holds the values of its own parameters, which are in no preset.
class SamplerRecord : public ItemInfo, protected quarlo_module::SamplerIds {
 public:
  ParamValue get(unsigned id) const { return values_->get(id - firstId_); }
  ParamValue currentValueOf(unsigned id) const;  // for another thread, while the module plays
  int intValue(unsigned id) const { return get(id).asInt(); }
  float limitedValue(unsigned id) const;  // within the declared range, whatever a file or a modulator has stored
  int limitedInt(unsigned id) const { return int(limitedValue(id)); }
  void store(unsigned id, ParamValue value) { values_->set(id - firstId_, value); }  // without a word to anybody
  void setDefaultValuesForAllParams();

  unsigned enableFlags = 0;  // of EnableFlag

 protected:
  void initValues(unsigned firstId, unsigned lastId);
  void valueFields(Fields&);
  void takeOver(const SamplerRecord&);

 private:
  Ref<ParamValueArray> values_;
  unsigned firstId_ = 0, numValues_ = 0;
};

// A copy has what files have: no voices.
class ZoneInfo : public Class<ZoneInfo, SamplerRecord> {
 public:
  static constexpr ClassInfo kClass{typeCode("zinf"), "ZoneInfo", "PrmMeta"};
  void fields(Fields&) override;
  Object* clone() override;

  unsigned buffer() const { return unsigned(intValue(kZoneBuffer)); }  // the index; there may be none such
  bool isLocked() const { return intValue(kLockToRecTap); }
  unsigned effNumVoices() const { return intValue(kSpeedPitchMode) ? 1 : unsigned(limitedInt(kZoneNumVoices)); }
  music::ClipBounds bounds() const;

  Ref<quarlo_module::ZoneVoices> voices;  // null: they are being made
  int orderedVoices = 0;                  // the ticket of those that it waits for; 0: none
  bool halfSpeedState = false;
  bool isStopped = false;  // on purpose: only a new take starts it, or the song that it is linked to
  bool isOutdone = false;  // since the song's start a later one of its mute group has begun

 protected:
  void initSelf() override;
};

// A copy has what files have, and sees the audio that no file has yet. It records nothing.
class BufferInfo : public Class<BufferInfo, SamplerRecord> {
 public:
  static constexpr ClassInfo kClass{typeCode("binf"), "BufferInfo", "PrmMeta"};
  enum BufferType : uint32_t { kFromFiles = 1, kBlank = 2 };
  void fields(Fields&) override;
  void subObjects(Fields&) override;
  Object* clone() override;

  bool isLoop() const { return intValue(kLooperMode); }
  bool isRecordable() const { return isLoop() || intValue(kRecEnable); }
  bool mayMultiply() const { return isLoop() && intValue(kAllocMultBuffer) && intValue(kMultBufferFraction); }
  unsigned frames() const { return audio ? audio->getNumActiveElements() : 0; }
  void setFiles(ArrayList* paths);  // null: none. The type goes with them
  void releaseButtons();

  struct StateFile {
    quarlo_base::PoolText path;
    bool isTemporary;  // else the user keeps it
  };
  using History = music::AudioHistory<StateFile, PoolAllocator>;
  History history;
  bool canUndo() const { return isCleared || (isLoop() && history.canUndo()); }
  bool canRedo() const { return isLoop() && history.canRedo(); }
  bool isUnsaved() const { return audio && !history.isSaved(); }
  uint32_t framesToSave = 0;  // of a take that still runs, those that it has

  Ref<String> fileName;         // of older files; only reported
  Ref<ArrayList> fileNameList;  // that the project names: changed when audio is loaded or saved, never by undo
  Ref<ArrayList> sliceInfoList;
  double lengthInSeconds = 5;  // that a recordable buffer has room for
  uint32_t numChannels = 0, bufferType = 0;
  float origSampleRate = music::kDefaultSampleRate;  // of the audio; 0: the engine's
  double topBeat = 0;                                // of the song, on which the loop's top lay at its last layer

  int serial = 0;                     // by which the dispatcher's answers find it, wherever it has been moved
  Ref<MediaBufferAudioNg> audio;      // null: it has none, or it is on its way
  Ref<quarlo_module::Looper> looper;  // null until it is needed
  Ref<String> midiClipPath;
  Ref<ArrayList> filesBeforeSave;
  bool isBeingSaved = false, voicesArePlaying = false, isCleared = false;
  bool isFresh = false;      // a loop that was opened or copied rests until it has joined its song
  bool awaitsSong = false;   // it joins as soon as the song plays
  bool awaitsFiles = false;  // that it was saved with: they are being read
  bool lacksFiles = false;   // some could not be read, so the list is worth more than the audio

 protected:
  void initSelf() override { initValues(kFirstBufferParam, kLastBufferParam); }
};

}  // namespace quarlo_model

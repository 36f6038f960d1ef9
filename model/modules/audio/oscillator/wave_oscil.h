#pragma once
#include <bitset>
#include <optional>

#include "model/modules/samplers/players/sample_module.h"
#include "model/nodes/voices/wave_oscil_node.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/primitive/param_value_groups.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

// A wavetable oscillator that control signals play. Its table comes from a file, or is built from recordings: one for
// each octave, its waves, each cut at its own loop points. It has a MIDI input, which moves nothing.
class WaveOscil final : public ModuleType<WaveOscil, SampleModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("wavo"), "WaveOscil", "AudioSample"}, "Audio Sample", "Qz05_WaveOscil"};
  static constexpr unsigned kWaves = WaveSeries::kOctaves;
  enum Param : unsigned {
    kTuningMode = 526,
    kAbsoluteTuning = 527,
    kFineTune = 524,
    kIntervalOffset = 525,
    kOctaveOffset = 486,
    kPitchOffsetAmount = 520,
    kFmAmount = 530,
    kTimbre = 522,
    kTimbreOffsetAmount = 523,
    kLoopStart = 429,  // of the current wave, as the next
    kLoopEnd = 430,
    kPitchOffsetAmount2 = 521,  // these four are only stored
    kBaseNote = 469,
    kNumVoices = 454,
    kWavetable = 529,
    kMidiIn = 191,
    kFmIn = 192,
    kAudioOut = 193,
    kPitchIn = 51,
    kPitchOffsetIn = 43,
    kTimbreOffsetIn = 340,
  };
  enum TuningMode : int { kTrack, kFree };
  enum Property : unsigned {
    kPropExportWavetable = 1040,  // set to a path, as the next
    kPropImportWavetable = 1041,
    kPropWavetableNames = 1042,  // of those that come with the program: there are none
    kAudioWaveNumber = 1504,
  };
  enum : unsigned { kBuildWavetable = 1719 };
  static constexpr int kNoInterval = 7, kNoOctave = 4;
  static constexpr auto kParams = extend(
      StandardModule::kParams, {intParam(kTuningMode, "Tuning Mode", kPfControl, 0, 1, kTrack),
                                floatParam(kAbsoluteTuning, "Absolute Tuning", kPfControl, 0, 127, 60),
                                floatParam(kFineTune, "Fine Tune", kPfControl, -1, 1, 0),
                                intParam(kIntervalOffset, "Interval Offset", kPfControl, 0, 15, kNoInterval),
                                intParam(kOctaveOffset, "Octave Offset", kPfControl, 0, 8, kNoOctave),
                                floatParam(kPitchOffsetAmount, "Pitch Offset Amt 1", kPfControl, 0, 1, 0),
                                floatParam(kPitchOffsetAmount2, "Pitch Offset Amt 2", kPfControl, 0, 1, 0),
                                floatParam(kFmAmount, "FM Amount", kPfControl, 0, 100, 0),
                                floatParam(kTimbre, "Timbre", kPfControl, 0, 1, 0),
                                floatParam(kTimbreOffsetAmount, "Timbre Offset Amt", kPfControl, -1, 1, 0),
                                intParam(kBaseNote, "Base Note Number", kPfControl, 0, 127, 60).internal("Base Note"),
                                intParam(kNumVoices, "Num Voices", kPfControl, 1, 16, 8),
                                intParam(kWavetable, "Wavetable", kPfControl, 0, 10, 0),
                                floatParam(kLoopStart, "Loop Start (%)", kPfControl, 0, 100, 0),
                                floatParam(kLoopEnd, "Loop End (%)", kPfControl, 0, 100, 100),
                                portParam(kMidiIn, "MIDI Src Port", 0),
                                portParam(kFmIn, "FM Input", 0),
                                portParam(kAudioOut, "Audio Out", 0),
                                portParam(kPitchIn, "Pitch In", 0),
                                portParam(kPitchOffsetIn, "Pitch Offset 1", 1),
                                portParam(kTimbreOffsetIn, "Timbre Offset", 3)});
  static constexpr PortDecl kPorts[] = {{"FM Input", kAudioPort, kInputPort, 0, kFmIn, 2},
                                        {"Pitch In", kCvPort, kInputPort, 0, kPitchIn},
                                        {"Pitch Offset", kCvPort, kInputPort, 1, kPitchOffsetIn},
                                        {"Timbre Offset", kCvPort, kInputPort, 3, kTimbreOffsetIn},
                                        {"MIDI In", kMidiPort, kInputPort, 0, kMidiIn},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void wasRead() override;
  void copyFrom(Object*) override;
  void loadPropertiesFromModule(StandardModule*) override;
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void setProperty(unsigned id, int index, Object* value, Object* arg) override;
  void handleEvent(Event*) override;
  bool handleOfflineEvent(Event*, Domain*) override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void render(RenderContext*) override;

  WaveTable* getWaveTable() const { return table_; }  // null: it has none yet
  // The current wave is a recording of a note for each octave: a cycle of each becomes that octave's wave, and the
  // table.
  void parseAudio() { sendToDispatcher(kOlParseAudio); }
  void loadWaveform(unsigned octave);  // shows the table's, in place of the current wave

 protected:
  void initSelf() override;
  void addNodes(EngineContext*) override;
  unsigned numSamples() const override { return kWaves; }
  unsigned currentSample() const override { return currentWave_; }
  void sampleWasChanged(unsigned wave) override;
  void tellOfUnreadableSample(Domain&, const char* path, int failure) override;

 private:
  enum OfflineWork : unsigned { kOlBuildWavetable = 1531, kOlImportWavetable, kOlExportWavetable, kOlParseAudio };
  void sendToDispatcher(OfflineWork, Object* path = nullptr);
  WaveTable* buildWavetableFromWaves(Domain&) const;
  WaveTable* cutWavetableFromCurrentWave(Domain&) const;
  WaveTable* importWavetable(Domain&, const std::string& path) const;
  void exportCurrWavetable(Domain&, const std::string& path) const;
  void loadWavetable(WaveTable*);
  void takeWavesFromTable();

  ParamValuePair& loopOf(unsigned wave) const { return *loops_->get<ParamValuePair>(wave); }
  void completeLoops();
  void selectWave(unsigned wave);
  ParamValueArray* getAudioWaveform(unsigned columns) const;
  float noteFor(RenderContext*);

  Ref<WaveTable> table_;
  Ref<ArrayList> loops_;  // start and end for each wave
  uint32_t currentWave_ = 0;
  std::bitset<kWaves> bringsItsLoop_;  // waves on their way whose loop points came with stored settings
  std::optional<int> shownOctave_;     // of the table, in place of the current wave
  float smoothedTuning_ = midi::kMiddleC;
  quarlo_node::InputNode* fm_ = nullptr;
  quarlo_node::WaveOscilNode* oscillator_ = nullptr;
};

}  // namespace quarlo_module

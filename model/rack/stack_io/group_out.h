/*
 * Declares the stack output and the tables that describe it. Parameter ids tie the tables
 * together: each entry of kPorts names the port parameter it belongs to, and paramWasSet()
 * switches on the same ids. Rendering finds pan and sends by their position in kParams instead,
 * through the offsets at the end, so the order of that table matters. Members named curr hold what
 * the last block reached, and the next block ramps on from there. The preset boundary is set from
 * outside and used up by renderClips().
 */
#pragma once
#include "model/media/midi/clip.h"
#include "model/media/midi/midi_tracker.h"
#include "model/music/smoothed_gain.h"
#include "model/nodes/gliding_delay.h"
#include "model/rack/module/module_type.h"
#include "model/rack/port/engine_buses.h"

namespace quarlo_module {

using namespace quarlo_model;

// The last module of every stack: its fader, pan, mute, solo and sends, and the way out to the session. It also keeps
// the MIDI of each preset's pass as a clip.
class GroupOut : public ModuleType<GroupOut> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("gout"), "GroupOut", "GroupOut"}, "Stack Output", "Qz05_GroupOut", "GroupOut", "GroupOutRouting"};
  // The numbers follow no order and say nothing about the position in kParams.
  enum Param : unsigned {
    kMidiIn = 191,
    kMidiOut = 188,
    kAudioIn = 192,
    kAudioOut = 193,
    kClockIn = 211,
    kClockOut = 336,
    kCvIn1 = 337,
    kCvIn2 = 338,
    kCvIn3 = 339,
    // autoConnect() counts up from here, so the three ids must stay consecutive: kCvOut1 + 2 is
    // 353, kCvOut3.
    kCvOut1 = 351,
    kCvOut2 = 352,
    kCvOut3 = 353,
    kMidiMute = 334,
    kAudioMute = 335,
    // Consecutive for the same reason: with k at 7, kAuxOut1 + k gives 8507, which is kAuxOut8.
    kAuxOut1 = 8500,
    kAuxOut2 = 8501,
    kAuxOut3 = 8502,
    kAuxOut4 = 8503,
    kAuxOut5 = 8504,
    kAuxOut6 = 8505,
    kAuxOut7 = 8506,
    kAuxOut8 = 8507,
    kMute = 58,
    kEffMute = 215,
    kSolo = 113,
    // Read only on loading, when fileWasLoaded() turns it into kVolume and sets it back to 0.
    kDbVolume = 214,
    kVolume = 437,
    kAudioInVolume = 213,
    kMidiVolume = 208,
    kPan = 209,
    kMidiPan = 210,
    kAuxPrePost = 229,
    kAuxLevel = 228,
    kOnOff = 248,
    kPresetSyncMode = 249,
    kArrangeMode = 250,
    kNextPreset = 251,
    kCurrPreset = 252,
    kAudioLevels = 333,
    kTrackDelayType = 762,
    kTrackDelay = 708,
  };
  // Number of CV pairs: render() copies input k to output k, and only when both are connected.
  static constexpr unsigned kNumCv = 3;
  // An export event arrives as the first and carries the second once the file is written.
  enum OfflineEvent : unsigned { kExportMidi = 1514, kMidiExported = 1515 };
  static constexpr unsigned kOne = kPfAllPresets | kPfSingleConnection;
  static constexpr unsigned kMix = kPfAllPresets | kPfNotify | kPfAssignable;
  // Also the number of values in kAuxPrePost and kAuxLevel, one for each send.
  static constexpr unsigned kNumAux = kNumAuxBuses;
  // New entries shift the offsets of those behind them, so a change before kTrackDelayType trips
  // the assertion at the end.
  static constexpr auto kParams = extend(
      kNoParams, {portParam(kMidiIn, "MIDI Src Port", 0, kPfNotify),
                  portParam(kMidiOut, "MIDI Dest Port", 0, kOne | kPfNotify),
                  portParam(kAudioIn, "Audio Src Port", 0),
                  portParam(kClockIn, "Clock Src Port", 0, kPfSingleConnection),
                  portParam(kCvIn1, "CV 1", 0),
                  portParam(kCvIn2, "CV 2", 1),
                  portParam(kCvIn3, "CV 3", 2),
                  portParam(kAudioOut, "Audio Dest Port", 0, kOne),
                  portParam(kAuxOut1, "Audio Aux 1", 1, kOne),
                  portParam(kAuxOut2, "Audio Aux 2", 2, kOne),
                  portParam(kAuxOut3, "Audio Aux 3", 3, kOne),
                  portParam(kAuxOut4, "Audio Aux 4", 4, kOne),
                  portParam(kAuxOut5, "Audio Aux 5", 5, kOne),
                  portParam(kAuxOut6, "Audio Aux 6", 6, kOne),
                  portParam(kAuxOut7, "Audio Aux 7", 7, kOne),
                  portParam(kAuxOut8, "Audio Aux 8", 8, kOne),
                  portParam(kClockOut, "Clock Dest Port", 0, kOne),
                  portParam(kCvOut1, "CV1 Dest Port", 0, kOne),
                  portParam(kCvOut2, "CV2 Dest Port", 1, kOne),
                  portParam(kCvOut3, "CV3 Dest Port", 2, kOne),
                  intParam(kMute, "Mute", kMix, 0, 1, 0),
                  intParam(kEffMute, "Eff Mute", kPfAllPresets, 0, 1, 0),
                  intParam(kSolo, "Solo", kMix, 0, 1, 0),
                  floatParam(kDbVolume, "Audio Out Volume", 0, -50, 0, 0),  // decibels, of older projects
                  floatParam(kVolume, "Audio Out Volume", kMix, 0, 110, 100),
                  floatParam(kAudioInVolume, "Audio In Volume", kMix, 0, 1, 0.75f),
                  floatParam(kMidiVolume, "Midi Volume", kMix, 0, 1, 0.75f),
                  floatParam(kPan, "Audio Pan", kMix, -1, 1, 0),
                  floatParam(kMidiPan, "Midi Pan", kMix, -1, 1, 0),
                  intParam(kAuxPrePost, "Aux Pre/Post", kMix, 0, 1, 1, kNumAux),
                  floatParam(kAuxLevel, "Aux Send Level", kMix, 0, 1, 0, kNumAux).internal("Aux Level"),
                  intParam(kOnOff, "Group On/Off", kMix, 0, 1, 0),
                  intParam(kPresetSyncMode, "Preset Sync Mode", kMix, 0, 2, 2),
                  intParam(kArrangeMode, "Arrange Mode", kMix, 0, 2, 0),
                  intParam(kNextPreset, "Next Preset Num", kPfOneBased | kPfNotify | kPfAssignable, 0, 1000, 0),
                  intParam(kCurrPreset, "Curr Preset Num", kPfStatus, 0, 1, 0),
                  floatParam(kAudioLevels, "Audio Levels", kPfList | kPfStatus, 0, 2, 0, 2),
                  intParam(kTrackDelayType, "Track Delay Type", kPfAllPresets | kPfNotify, 0, 1, 0),
                  floatParam(kTrackDelay, "Track Delay", kPfAllPresets | kPfNotify, -500, 500, 0),  // milliseconds
                  intParam(kMidiMute, "MIDI Out Mute", kPfAllPresets | kPfAssignable, 0, 1, 0),
                  intParam(kAudioMute, "Audio Out Mute", kPfAllPresets | kPfNotify | kPfAssignable, 0, 1, 0)});
  // The number after the direction counts within one type and direction. Main audio out is 0 and
  // the sends are 1 to 8, which renderAux() and silenceAux() rely on when they ask for port k + 1.
  static constexpr PortDecl kPorts[] = {
      {"Clock", kClockPort, kInputPort, 0, kClockIn},
      {"MIDI", kMidiPort, kInputPort, 0, kMidiIn},
      {"Audio", kAudioPort, kInputPort, 0, kAudioIn, 2},
      busPort("CV 1", kCvPort, kInputPort, 0, kCvIn1),
      busPort("CV 2", kCvPort, kInputPort, 1, kCvIn2),
      busPort("CV 3", kCvPort, kInputPort, 2, kCvIn3),
      PortDecl{"Clock Out", kClockPort, kOutputPort, 0, kClockOut}.hidden(),
      PortDecl{"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}.hidden(),
      PortDecl{"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}.hidden(),
      busPort("CV 1", kCvPort, kOutputPort, 0, kCvOut1).hidden(),
      busPort("CV 2", kCvPort, kOutputPort, 1, kCvOut2).hidden(),
      busPort("CV 3", kCvPort, kOutputPort, 2, kCvOut3).hidden(),
      PortDecl{"Audio Aux 1", kAudioPort, kOutputPort, 1, kAuxOut1, 2}.hidden(),
      PortDecl{"Audio Aux 2", kAudioPort, kOutputPort, 2, kAuxOut2, 2}.hidden(),
      PortDecl{"Audio Aux 3", kAudioPort, kOutputPort, 3, kAuxOut3, 2}.hidden(),
      PortDecl{"Audio Aux 4", kAudioPort, kOutputPort, 4, kAuxOut4, 2}.hidden(),
      PortDecl{"Audio Aux 5", kAudioPort, kOutputPort, 5, kAuxOut5, 2}.hidden(),
      PortDecl{"Audio Aux 6", kAudioPort, kOutputPort, 6, kAuxOut6, 2}.hidden(),
      PortDecl{"Audio Aux 7", kAudioPort, kOutputPort, 7, kAuxOut7, 2}.hidden(),
      PortDecl{"Audio Aux 8", kAudioPort, kOutputPort, 8, kAuxOut8, 2}.hidden(),
  };

  void fields(Fields&) override;
  void copyFrom(Object* source) override;
  void fileWasLoaded() override;
  void preProdSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  void initProductionData() override;
  void autoConnect() override;
  bool forceAutoconnect() override;
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void setTimelineMute(bool mute) override;
  void render(RenderContext*) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;
  bool prepForOfflineEvent(Event*) override;
  bool handleOfflineEvent(Event*, Domain* offlineDomain) override;

  // Call it after a change to anything isAudible() or the fader depends on. Without a stack the
  // target stays as it is.
  virtual void recalcVolume();
  void zeroOutputBuffers(RenderContext*);  // in place of render() while the stack is bypassed, after preRender()
  // Lengths of 0 and 1 play undelayed. Repeating the last length changes nothing, while a new one
  // resets the line.
  void setTrackDelayInSamp(unsigned samples);
  void adjustForPbayPortsRemoval();
  void addAudioLevelChangesToList(ParamValueArray* list, int paramId);
  void addMidiMeteringInfoToList(ParamValueArray* list, int tag) { midiTracker_.addMidiMeteringInfoToList(list, tag); }
  bool midiMeteringChanged() const { return midiTracker_.getChanged(); }

  // Where the stack ended a preset's pass in the coming block: a control frame, or one of these.
  enum Boundary : int { kNoBoundary = -1, kStartAtBar = -2, kChangedAtOnce = -3 };
  // Holds for one render() only, which sets it back to kNoBoundary. kStartAtBar is the exception:
  // it is carried over to the next part of the block until a bar begins or the last part is done.
  void setPresetBoundaryOffset(int offset) { presetBoundaryOffset_ = offset; }
  int getPresetBoundaryOffset() const { return presetBoundaryOffset_; }
  // May be null: renderClips() then records nothing.
  void setMidiClip(MidiClip* clip) { midiClip_ = clip; }
  MidiClip* getMidiClip() const { return midiClip_; }
  void setAudioClip(AudioClip* clip) { audioClip_ = clip; }
  AudioClip* getAudioClip() const { return audioClip_; }
  // Drops what the current pass has recorded but keeps the clip object for the next one.
  void cancelClipRecording() {
    if (midiClip_) midiClip_->clear();
  }

 protected:
  void renderClips(RenderContext*);
  void sendMidi(RenderContext*, bool pass, const double* beats);  // `beats` null: the events keep their own times
  // `channels`: how many of `in` have a signal; the first serves for those that are missing.
  void applyFader(const MediaBufferAudio& in, unsigned channels, MediaBufferAudio& out, float pan, music::GainRamp);

  // recalcVolume() writes the target, applyFader() the current value. Both are ratios, not fader
  // positions.
  float targetVolume_ = 0, currVolume_ = 0;
  // Pan gain for each output channel, held apart from the volume; channels beyond the first share
  // the second entry.
  float currPan_[2] = {};
  int32_t auMidiOutputId_ = -1;
  // Nonzero until forceAutoconnect() is first asked. It is among the fields, so a stack saved
  // before that still wants its wires.
  uint32_t exportedFromPlugin_ = 0;
  // Set through the kGroupSoloState property. While it is true, stacks that are neither soloed nor
  // exempt fall silent.
  bool sessionSoloActive_ = false;

 private:
  void makeDelayLine(const EngineContext&);
  bool isAudible() const;
  void renderAudio(RenderContext*);
  void delay(const MediaBufferAudio& in, const RenderContext&);
  // `dryChannels` is passed apart from `dry` because the delayed buffer has two channels even when
  // only one was filled. `wet` is the main output after the fader.
  void renderAux(RenderContext*, const MediaBufferAudio& dry, unsigned dryChannels, const MediaBufferAudio& wet);
  // `k` counts sends from 0, not ports.
  void silenceAux(RenderContext*, unsigned k);
  // Static, so it cannot touch the module's state, and what it allocates comes from the memory
  // manager of the domain it is given.
  static bool olh_exportMidi(Domain*, String* path, const MidiClip*);

  // Fed by sendMidi() with the events that pass, so a muted stack shows no MIDI activity.
  MidiTracker midiTracker_;
  int presetBoundaryOffset_ = kNoBoundary;
  // The clip of the pass under way, exchanged with the stack when a boundary ends a recording.
  Ref<MidiClip> midiClip_;
  // Held for its owner only; rendering does not use it.
  Ref<AudioClip> audioClip_;
  // Send levels at the end of the last block, where the next ramp starts.
  float currAuxLevels_[kNumAux] = {};
  // True while a send's buffer may still hold sound, so that silenceAux() clears it only as long
  // as needed.
  bool auxActive_[kNumAux] = {};

  music::GlidingDelay trackDelay_;
  unsigned trackDelaySamples_ = ~0u;  // as it was set last
  // The line holds the past signal and lasts across blocks; delayed_ takes the output of one
  // block.
  Ref<MediaBufferAudio> delayLine_, delayed_;
};
inline constexpr unsigned kGoAudioPanOF = offsetOf(GroupOut::kParams, GroupOut::kPan);
inline constexpr unsigned kGoAuxPrePostOF = offsetOf(GroupOut::kParams, GroupOut::kAuxPrePost);
inline constexpr unsigned kGoAuxLevelOF = offsetOf(GroupOut::kParams, GroupOut::kAuxLevel);
// Pins three positions. Counting from 0, twenty port parameters put kMute at 20. A parameter with
// several values still takes one place: kAuxPrePost is at 29 and kAuxLevel follows at 30, not 37.
static_assert(offsetOf(GroupOut::kParams, GroupOut::kMute) == 20 && kGoAuxLevelOF == 30 &&
              offsetOf(GroupOut::kParams, GroupOut::kTrackDelayType) == 37);

}  // namespace quarlo_module

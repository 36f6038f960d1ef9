#pragma once
#include "model/media/midi/clip.h"
#include "model/media/midi/midi_tracker.h"
#include "model/media/midi/note_tracker.h"
#include "model/music/smoothed_gain.h"
#include "model/nodes/gliding_delay.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// The last module of every stack: its fader, pan, mute, solo and sends, and the way out to the session. It also keeps
// the MIDI of each preset's pass as a clip.
class GroupOut : public ModuleType<GroupOut> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("gout"), "GroupOut", "GroupOut"}, "Stack Output", "Qz05_GroupOut", "GroupOut", "GroupOutRouting"};
  static constexpr unsigned kOne = kPfAllPresets | kPfSingleConnection;
  static constexpr unsigned kMix = kPfAllPresets | kPfNotify | kPfAssignable;
  static constexpr unsigned kNumAux = 8;
  static constexpr auto kParams =
      extend(kNoParams, {portParam(191, "MIDI Src Port", 0, kPfNotify),
                         portParam(188, "MIDI Dest Port", 0, kOne | kPfNotify),
                         portParam(192, "Audio Src Port", 0),
                         portParam(211, "Clock Src Port", 0, kPfSingleConnection),
                         portParam(337, "CV 1", 0),
                         portParam(338, "CV 2", 1),
                         portParam(339, "CV 3", 2),
                         portParam(193, "Audio Dest Port", 0, kOne),
                         portParam(8500, "Audio Aux 1", 1, kOne),
                         portParam(8501, "Audio Aux 2", 2, kOne),
                         portParam(8502, "Audio Aux 3", 3, kOne),
                         portParam(8503, "Audio Aux 4", 4, kOne),
                         portParam(8504, "Audio Aux 5", 5, kOne),
                         portParam(8505, "Audio Aux 6", 6, kOne),
                         portParam(8506, "Audio Aux 7", 7, kOne),
                         portParam(8507, "Audio Aux 8", 8, kOne),
                         portParam(336, "Clock Dest Port", 0, kOne),
                         portParam(351, "CV1 Dest Port", 0, kOne),
                         portParam(352, "CV2 Dest Port", 1, kOne),
                         portParam(353, "CV3 Dest Port", 2, kOne),
                         intParam(58, "Mute", kMix, 0, 1, 0),
                         intParam(215, "Eff Mute", kPfAllPresets, 0, 1, 0),
                         intParam(113, "Solo", kMix, 0, 1, 0),
                         floatParam(214, "Audio Out Volume", 0, -50, 0, 0),  // decibels, of older projects
                         floatParam(437, "Audio Out Volume", kMix, 0, 110, 100),
                         floatParam(213, "Audio In Volume", kMix, 0, 1, 0.75f),
                         floatParam(208, "Midi Volume", kMix, 0, 1, 0.75f),
                         floatParam(209, "Audio Pan", kMix, -1, 1, 0),
                         floatParam(210, "Midi Pan", kMix, -1, 1, 0),
                         intParam(229, "Aux Pre/Post", kMix, 0, 1, 1, kNumAux),
                         floatParam(228, "Aux Send Level", kMix, 0, 1, 0, kNumAux).internal("Aux Level"),
                         intParam(248, "Group On/Off", kMix, 0, 1, 0),
                         intParam(249, "Preset Sync Mode", kMix, 0, 2, 2),
                         intParam(250, "Arrange Mode", kMix, 0, 2, 0),
                         intParam(251, "Next Preset Num", kPfOneBased | kPfNotify | kPfAssignable, 0, 1000, 0),
                         intParam(252, "Curr Preset Num", kPfStatus, 0, 1, 0),
                         floatParam(333, "Audio Levels", kPfList | kPfStatus, 0, 2, 0, 2),
                         intParam(762, "Track Delay Type", kPfAllPresets | kPfNotify, 0, 1, 0),
                         floatParam(708, "Track Delay", kPfAllPresets | kPfNotify, -500, 500, 0),  // milliseconds
                         intParam(334, "MIDI Out Mute", kPfAllPresets | kPfAssignable, 0, 1, 0),
                         intParam(335, "Audio Out Mute", kPfAllPresets | kPfNotify | kPfAssignable, 0, 1, 0)});
  static constexpr PortDecl kPorts[] = {
      {"Clock", kClockPort, kInputPort, 0, 211},
      {"MIDI", kMidiPort, kInputPort, 0, 191},
      {"Audio", kAudioPort, kInputPort, 0, 192, 2},
      busPort("CV 1", kCvPort, kInputPort, 0, 337),
      busPort("CV 2", kCvPort, kInputPort, 1, 338),
      busPort("CV 3", kCvPort, kInputPort, 2, 339),
      {"Clock Out", kClockPort, kOutputPort, 0, 336, 1, 0, kPortHidden},
      {"MIDI Out", kMidiPort, kOutputPort, 0, 188, 1, 0, kPortHidden},
      {"Audio Out", kAudioPort, kOutputPort, 0, 193, 2, 0, kPortHidden},
      busPort("CV 1", kCvPort, kOutputPort, 0, 351, kPortHidden),
      busPort("CV 2", kCvPort, kOutputPort, 1, 352, kPortHidden),
      busPort("CV 3", kCvPort, kOutputPort, 2, 353, kPortHidden),
      {"Audio Aux 1", kAudioPort, kOutputPort, 1, 8500, 2, 0, kPortHidden},
      {"Audio Aux 2", kAudioPort, kOutputPort, 2, 8501, 2, 0, kPortHidden},
      {"Audio Aux 3", kAudioPort, kOutputPort, 3, 8502, 2, 0, kPortHidden},
      {"Audio Aux 4", kAudioPort, kOutputPort, 4, 8503, 2, 0, kPortHidden},
      {"Audio Aux 5", kAudioPort, kOutputPort, 5, 8504, 2, 0, kPortHidden},
      {"Audio Aux 6", kAudioPort, kOutputPort, 6, 8505, 2, 0, kPortHidden},
      {"Audio Aux 7", kAudioPort, kOutputPort, 7, 8506, 2, 0, kPortHidden},
      {"Audio Aux 8", kAudioPort, kOutputPort, 8, 8507, 2, 0, kPortHidden},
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
  Object* getProperty(unsigned propertyId, Object* arg) override;
  void setProperty(unsigned propertyId, Object* value, Object* arg) override;
  bool prepForOfflineEvent(Event*) override;
  bool handleOfflineEvent(Event*, Domain* offlineDomain) override;

  virtual void recalcVolume();
  void zeroOutputBuffers(RenderContext*);  // in place of render() while the stack is bypassed, after preRender()
  void leaveNotes();                       // ends what sounds at the other end of the cable, which is about to go
  void setTrackDelayInSamp(unsigned samples);
  void adjustForPbayPortsRemoval();
  void addAudioLevelChangesToList(ParamValueArray* list, int paramId);
  void addMidiMeteringInfoToList(ParamValueArray* list, int tag) { midiTracker_.addMidiMeteringInfoToList(list, tag); }
  bool midiMeteringChanged() const { return midiTracker_.getChanged(); }

  // Where the stack ended a preset's pass in the coming block: a control frame, or one of these.
  enum Boundary : int { kNoBoundary = -1, kStartAtBar = -2, kChangedAtOnce = -3 };
  void setPresetBoundaryOffset(int offset) { presetBoundaryOffset_ = offset; }
  int getPresetBoundaryOffset() const { return presetBoundaryOffset_; }
  void setMidiClip(MidiClip* clip) { midiClip_ = clip; }
  MidiClip* getMidiClip() const { return midiClip_; }
  void setAudioClip(AudioClip* clip) { audioClip_ = clip; }
  AudioClip* getAudioClip() const { return audioClip_; }
  void cancelClipRecording() {
    if (midiClip_) midiClip_->clear();
  }

 protected:
  void renderClips(RenderContext*);
  void sendMidi(RenderContext*, bool pass, const double* beats);  // `beats` null: the events keep their own times
  // `channels`: how many of `in` have a signal; the first serves for those that are missing.
  void applyFader(const MediaBufferAudio& in, unsigned channels, MediaBufferAudio& out, float pan, music::GainRamp);

  float targetVolume_ = 0, currVolume_ = 0;
  float currPan_[2] = {};
  int32_t auMidiOutputId_ = -1;
  uint32_t exportedFromPlugin_ = 0;
  bool sessionSoloActive_ = false;

 private:
  void makeDelayLine(const EngineContext&);
  bool isAudible() const;
  void renderAudio(RenderContext*);
  void renderAux(RenderContext*, const MediaBufferAudio& dry, unsigned dryChannels, const MediaBufferAudio& wet);
  void silenceAux(RenderContext*, unsigned k);
  static bool olh_exportMidi(Domain*, String* path, const MidiClip*);

  NoteTracker noteTracker_;
  MidiTracker midiTracker_;
  int presetBoundaryOffset_ = kNoBoundary;
  Ref<MidiClip> midiClip_;
  Ref<AudioClip> audioClip_;
  float currAuxLevels_[kNumAux] = {};
  bool auxActive_[kNumAux] = {};

  music::GlidingDelay trackDelay_;
  Ref<MediaBufferAudio> delayLine_, delayed_;
};
inline constexpr unsigned kGoAudioPanOF = offsetOf(GroupOut::kParams, 209);
inline constexpr unsigned kGoAuxPrePostOF = offsetOf(GroupOut::kParams, 229);
inline constexpr unsigned kGoAuxLevelOF = offsetOf(GroupOut::kParams, 228);
static_assert(offsetOf(GroupOut::kParams, 58) == 20 && kGoAuxLevelOF == 30 && offsetOf(GroupOut::kParams, 762) == 37);

}  // namespace quarlo_module

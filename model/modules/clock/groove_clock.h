#pragma once
#include "model/media/groove_map.h"
#include "model/modules/clock/beat_clock.h"
#include "model/modules/clock/clock_position.h"
#include "model/modules/clock/sync_follower.h"
#include "model/modules/clock/sync_sender.h"
#include "model/rack/document/master_clock.h"
#include "model/rack/module/module_type.h"

namespace quarlo_model {
class MidiEndpoint;
}

namespace quarlo_module {

using namespace quarlo_model;

// Makes musical time: the beat at each control frame, straight and bent by a groove. The clock of the project's first
// stack leads all others; it starts and stops everything, and follows or leads other programs.
class GrooveClock final : public ModuleType<GrooveClock>, public MasterClock {
 public:
  static constexpr ModuleDecl kClass{{typeCode("gclk"), "GrooveClock", "GrvClock"}, "Groove Clock", "Qz05_GrvClk"};
  static constexpr unsigned kSet = kPfAssignable | kPfNotify, kSync = kPfAllPresets | kPfNotify,
                            kSyncPort = kPfAllPresets | kPfSingleConnection;
  static constexpr auto kParams =
      extend(StandardModule::kParams, {floatParam(245, "Tempo", kSet, 5, 500, 120),
                                       intParam(1, "CurrBeat", kPfStatus, 1, 10000, 1),
                                       intParam(2, "CurrBar", kPfStatus, 1, 10000, 1),
                                       floatParam(3, "RawBeat", kPfStatus, 0, 10000, 0),
                                       floatParam(6, "MsPerMidiTick", kPfStatus, 0, 1000, 120),
                                       intParam(8, "BeatsPerBar", 0, 1, 64, 4),
                                       portParam(191, "MidiSyncIn", 0, kSyncPort | kPfNotify),
                                       portParam(188, "MidiSyncOut1", 0, kSyncPort),
                                       portParam(345, "MidiSyncOut2", 1, kSyncPort),
                                       portParam(346, "MidiSyncOut3", 2, kSyncPort),
                                       portParam(760, "MidiSyncOut4", 3, kSyncPort),
                                       intParam(423, "SyncEnable", kSync, 0, 1, 0),
                                       intParam(10, "SyncModeIn", kSync, 0, 3, 0),
                                       intParam(373, "SyncModeOut1", kSync, 0, 1, 0),
                                       intParam(374, "SyncModeOut2", kSync, 0, 1, 0),
                                       intParam(372, "SmpteFormat", kSync, 0, 5, 0),
                                       intParam(421, "SetAsDefault", kSync, 0, 1, 1),
                                       intParam(422, "ExtSyncStatus", kPfAllPresets, 0, 2, 0),
                                       intParam(571, "GrooveRange", 0, 0, 1, 0),
                                       floatParam(572, "GrooveAmount", kPfAssignable, 0, 100, 0),
                                       floatParam(144, "TimingOffsets", kSet, -50, 50, 0, 16),
                                       intParam(145, "TimingMode", 0, 0, 1, 0),
                                       floatParam(146, "GrooveScale", kPfNotify, -1, 1, 0),
                                       intParam(147, "GrooveLength", kPfNotify, 1, 4, 1),
                                       intParam(149, "LockToMaster", kSet, 0, 1, 1),
                                       intParam(148, "ZeroAllSteps", kSet, 0, 1, 1),
                                       intParam(150, "ClockRunState", kPfAllPresets | kSet, 0, 1, 0),
                                       intParam(701, "RtaRecord", kSync, 0, 1, 0),
                                       intParam(707, "Record", kSync, 0, 1, 0),
                                       floatParam(151, "BpmAdjust", kSet, -5, 5, 0),
                                       intParam(152, "AdjustRange", kSet, 5, 50, 5),
                                       intParam(153, "AdjustLatch", kSet, 0, 1, 1),
                                       intParam(154, "RawGrooveBeat", kPfStatus, 0, 10000, 0),
                                       portParam(211, "Groove Time", 0),
                                       portParam(375, "Standard Time", 1),
                                       portParam(185, "Gate Out Port", 0)});
  static constexpr PortDecl kPorts[] = {{"Groove Clock", kClockPort, kOutputPort, 0, 211},
                                        {"Standard Clock", kClockPort, kOutputPort, 1, 375},
                                        {"MIDI In", kMidiPort, kInputPort, 0, 191, 1, 0, kPortHidden},
                                        {"Gate Out", kCvPort, kOutputPort, 0, 185},
                                        {"MIDI Sync Out 1", kMidiPort, kOutputPort, 0, 188, 1, 0, kPortHidden},
                                        {"MIDI Sync Out 2", kMidiPort, kOutputPort, 1, 345, 1, 0, kPortHidden},
                                        {"MIDI Sync Out 3", kMidiPort, kOutputPort, 2, 346, 1, 0, kPortHidden},
                                        {"MIDI Sync Out 4", kMidiPort, kOutputPort, 3, 760, 1, 0, kPortHidden}};
  static constexpr unsigned kClockStackId = 1;

  enum Property : unsigned {
    kIsMasterClock = 1028,
    kTransLoopMode = 3109,
    kTransLoopStart = 3110,  // bars, counted from 1
    kTransLoopEnd = 3111,
  };

  void fields(Fields&) override;
  void fileWasLoaded() override;
  void preProdSetup(EngineContext*) override;
  void initProductionData() override;
  void deInitProductionData() override;
  void autoConnect() override;
  bool forceAutoconnect() override { return getIsMasterClock(); }
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta*, float* min, float* max) const override;
  void connectionsWereChanged(unsigned paramId) override;
  void handleEvent(Event*) override;
  using ModuleType::getProperty, ModuleType::setProperty;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;

  void render(RenderContext*) override;
  void reset() override;
  void locate(double beat) override { locate(beat, 0); }
  void locate(double beat, unsigned controlFrame);
  void start();
  void stop();

  bool isRunning() const override { return running_; }
  double getCurrBeat() const override { return currBeat_; }
  void setResetOnStop(bool reset) override { resetOnStop_ = reset; }
  void setTempoAndBeat(float tempo, double beat, RenderContext*, unsigned clockEvent) override;
  bool getIsMasterClock() const;
  float getCurrentTempo() const;  // with the fine adjustment

 private:
  struct Buffers {
    double *groove, *standard;
    float* gate;
  };
  void renderRunning(RenderContext&, const Buffers&);
  music::BlockBeats blockBeats(const RenderContext&);
  double beginBeat(RenderContext&, unsigned frame, double beat);
  void renderRta(RenderContext&);
  void endBlock(double beat);

  int beatsPerBar() const;
  void tempoChanged();
  void recalcGrooveSteps();
  void showPosition(double beat);
  void store(unsigned id, ParamValue value);  // with a notice, without a reaction
  void sendEventToEngine(unsigned eventType, unsigned controlFrame = 0);
  platform::BlockTime blockTime() const;  // of the part that renders, or that comes next

  // Other programs: groove_clock_sync.cpp
  void pollExternalSync(RenderContext&);
  void updateSyncReception();
  void setupMidiSyncReception();
  void disableMidiSyncReception();
  void setExternalSync(music::SyncKind, const MidiEndpoint* source);
  void startSyncTransmission();
  void readSyncSettings();
  void restoreSyncSettings();
  void rememberSetting(unsigned paramId, int value);
  void rememberPort(unsigned paramId);

  bool running_ = false, isMaster_ = false, hostLeads_ = false, resetOnStop_ = false;
  bool stopRequested_ = false, surpriseLocate_ = false;
  bool moved_ = false;            // the next block begins at currBeat_
  double currBeat_ = 0;           // at the end of the last block
  double previousFrameBeat_ = 0;  // a beat begins where the next frame's is of another whole number
  double beatsPerFrame_ = 0.1;
  int currBar_ = 0;
  unsigned rtaQueuedState_ = 0;
  int32_t transLoopMode_ = 0;
  double transLoopStart_ = 0, transLoopEnd_ = 16;  // bars, counted from 0

  music::GrooveMap groove_;
  music::BeatClock beatClock_;
  music::SyncFollower* follower_ = nullptr;  // the engine's, while another program leads
  music::SyncSender sender_;
  static constexpr unsigned kNumRemembered = 8;
  int rememberedSettings_[kNumRemembered] = {};
  bool restoring_ = false;
};

inline constexpr unsigned kGcBpmOF = offsetOf(GrooveClock::kParams, 245);
inline constexpr unsigned kGcBeatsPerBarOF = offsetOf(GrooveClock::kParams, 8);
inline constexpr unsigned kGcClockSyncEnableOF = offsetOf(GrooveClock::kParams, 423);
inline constexpr unsigned kGcClockSyncInModeOF = offsetOf(GrooveClock::kParams, 10);
inline constexpr unsigned kGcClockSyncOut1ModeOF = offsetOf(GrooveClock::kParams, 373);
inline constexpr unsigned kGcSmpteFormatOF = offsetOf(GrooveClock::kParams, 372);
inline constexpr unsigned kGcGrooveAmountOF = offsetOf(GrooveClock::kParams, 572);
inline constexpr unsigned kGcTimingOffsetsOF = offsetOf(GrooveClock::kParams, 144);
inline constexpr unsigned kGcGrooveLengthOF = offsetOf(GrooveClock::kParams, 147);
inline constexpr unsigned kGcLockToMasterOF = offsetOf(GrooveClock::kParams, 149);
inline constexpr unsigned kGcTrackRecordOF = offsetOf(GrooveClock::kParams, 707);
inline constexpr unsigned kGcBpmAdjustOF = offsetOf(GrooveClock::kParams, 151);
inline constexpr unsigned kGcBypassOF = offsetOf(GrooveClock::kParams, 109);
static_assert(kGcClockSyncEnableOF == kGcBpmOF + 11);

}  // namespace quarlo_module

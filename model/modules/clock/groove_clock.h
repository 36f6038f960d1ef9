/*
 * Holds the state of a clock module together with the tables that describe its parameters, ports
 * and properties. Rendering and transport meet in a few fields: currBeat_ is the position between
 * blocks, moved_ says that it was changed by hand, and previousFrameBeat_ finds where the next
 * beat begins. Values worked out from parameters, beatsPerFrame_ and groove_, have to be renewed
 * when those change, as rendering does not look at the parameters behind them. The constants at
 * the end give the places of some parameters in the table, so its order matters beyond this class.
 */
#pragma once
#include "model/media/groove_map.h"
#include "model/modules/clock/beat_clock.h"
#include "model/modules/clock/clock_position.h"
#include "model/modules/clock/sync_follower.h"
#include "model/modules/clock/sync_sender.h"
#include "model/rack/document/master_clock.h"
#include "model/rack/module/module_type.h"
#include "model/runtime/events/document_ids.h"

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
  // The numbers are names and not places: where a parameter stands is decided by its row in
  // kParams.
  enum Param : unsigned {  // and kTempo and kBeatsPerBar, which the project reads
    kCurrBeat = 1,
    kCurrBar = 2,
    kRawBeat = 3,
    kMsPerMidiTick = 6,
    kSyncIn = 191,
    kSyncOut1 = 188,
    kSyncOut2 = 345,
    kSyncOut3 = 346,
    kSyncOut4 = 760,
    kSyncEnable = 423,
    kSyncModeIn = 10,
    kSyncModeOut1 = 373,
    kSyncModeOut2 = 374,
    kSmpteFormat = 372,
    kSetAsDefault = 421,
    kExtSyncStatus = 422,
    kGrooveRange = 571,
    kGrooveAmount = 572,
    kTimingOffsets = 144,
    kTimingMode = 145,
    // Only read to carry old projects over: fileWasLoaded() turns it into kGrooveAmount and sets
    // it to 0.
    kGrooveScale = 146,
    kGrooveLength = 147,
    kLockToMaster = 149,
    kZeroAllSteps = 148,
    // Both a display and a switch: setting it starts or stops the clock through paramWasSet(),
    // while start() and stop() write it without that reaction.
    kRunState = 150,
    kRtaRecord = 701,
    kRecord = 707,
    kBpmAdjust = 151,
    kAdjustRange = 152,
    kAdjustLatch = 153,
    kRawGrooveBeat = 154,
    kGrooveOut = 211,
    kStandardOut = 375,
    kGateOut = 185,
  };
  enum SyncMode : int { kMidiClockMode = 0, kTimeCodeMode = 1 };  // of the input and of each pair of outputs
  // These fit the range 0 to 2 of kExtSyncStatus, which goes back to its initial 0 when a file is
  // loaded.
  enum SyncStatus : int { kLeads = 0, kFollowsMidiClock = 1, kFollowsTimeCode = 2 };
  // The number of values in kTimingOffsets. recalcGrooveSteps() hands all of them to the groove
  // map, whatever kGrooveLength says.
  static constexpr unsigned kNumGrooveSteps = 16;
  static constexpr unsigned kSet = kPfAssignable | kPfNotify, kSync = kPfAllPresets | kPfNotify,
                            kSyncPort = kPfAllPresets | kPfSingleConnection;
  // The order of the rows counts, since the offsets at the end of this header are taken from it. A
  // row added between kTempo and kSyncEnable breaks the static_assert there. The limits of
  // kBpmAdjust given here are replaced in getMinMaxValuesForParam().
  static constexpr auto kParams = extend(
      StandardModule::kParams, {floatParam(kTempo, "Tempo", kSet, 5, 500, 120),
                                intParam(kCurrBeat, "CurrBeat", kPfStatus, 1, 10000, 1),
                                intParam(kCurrBar, "CurrBar", kPfStatus, 1, 10000, 1),
                                floatParam(kRawBeat, "RawBeat", kPfStatus, 0, 10000, 0),
                                floatParam(kMsPerMidiTick, "MsPerMidiTick", kPfStatus, 0, 1000, 120),
                                intParam(kBeatsPerBar, "BeatsPerBar", 0, 1, 64, 4),
                                portParam(kSyncIn, "MidiSyncIn", 0, kSyncPort | kPfNotify),
                                portParam(kSyncOut1, "MidiSyncOut1", 0, kSyncPort),
                                portParam(kSyncOut2, "MidiSyncOut2", 1, kSyncPort),
                                portParam(kSyncOut3, "MidiSyncOut3", 2, kSyncPort),
                                portParam(kSyncOut4, "MidiSyncOut4", 3, kSyncPort),
                                intParam(kSyncEnable, "SyncEnable", kSync, 0, 1, 0),
                                intParam(kSyncModeIn, "SyncModeIn", kSync, 0, 3, 0),
                                intParam(kSyncModeOut1, "SyncModeOut1", kSync, 0, 1, 0),
                                intParam(kSyncModeOut2, "SyncModeOut2", kSync, 0, 1, 0),
                                intParam(kSmpteFormat, "SmpteFormat", kSync, 0, 5, 0),
                                intParam(kSetAsDefault, "SetAsDefault", kSync, 0, 1, 1),
                                intParam(kExtSyncStatus, "ExtSyncStatus", kPfAllPresets, 0, 2, 0),
                                intParam(kGrooveRange, "GrooveRange", 0, 0, 1, 0),
                                floatParam(kGrooveAmount, "GrooveAmount", kPfAssignable, 0, 100, 0),
                                floatParam(kTimingOffsets, "TimingOffsets", kSet, -50, 50, 0, kNumGrooveSteps),
                                intParam(kTimingMode, "TimingMode", 0, 0, 1, 0),
                                floatParam(kGrooveScale, "GrooveScale", kPfNotify, -1, 1, 0),
                                intParam(kGrooveLength, "GrooveLength", kPfNotify, 1, 4, 1),
                                intParam(kLockToMaster, "LockToMaster", kSet, 0, 1, 1),
                                intParam(kZeroAllSteps, "ZeroAllSteps", kSet, 0, 1, 1),
                                intParam(kRunState, "ClockRunState", kPfAllPresets | kPfRunState | kSet, 0, 1, 0),
                                intParam(kRtaRecord, "RtaRecord", kPfRunState | kSync, 0, 1, 0),
                                intParam(kRecord, "Record", kPfRunState | kSync, 0, 1, 0),
                                floatParam(kBpmAdjust, "BpmAdjust", kSet, -5, 5, 0),
                                intParam(kAdjustRange, "AdjustRange", kSet, 5, 50, 5),
                                intParam(kAdjustLatch, "AdjustLatch", kSet, 0, 1, 1),
                                intParam(kRawGrooveBeat, "RawGrooveBeat", kPfStatus, 0, 10000, 0),
                                portParam(kGrooveOut, "Groove Time", 0),
                                portParam(kStandardOut, "Standard Time", 1),
                                portParam(kGateOut, "Gate Out Port", 0)});
  // Each port names the port parameter that belongs to it. autoConnect() uses the one of the
  // groove output, kGrooveOut, to hook up the leading clock.
  static constexpr PortDecl kPorts[] = {{"Groove Clock", kClockPort, kOutputPort, kGroovePort, kGrooveOut},
                                        {"Standard Clock", kClockPort, kOutputPort, kStandardPort, kStandardOut},
                                        {"MIDI In", kMidiPort, kInputPort, 0, kSyncIn, 1, 0, kPortHidden},
                                        {"Gate Out", kCvPort, kOutputPort, 0, kGateOut},
                                        {"MIDI Sync Out 1", kMidiPort, kOutputPort, 0, kSyncOut1, 1, 0, kPortHidden},
                                        {"MIDI Sync Out 2", kMidiPort, kOutputPort, 1, kSyncOut2, 1, 0, kPortHidden},
                                        {"MIDI Sync Out 3", kMidiPort, kOutputPort, 2, kSyncOut3, 1, 0, kPortHidden},
                                        {"MIDI Sync Out 4", kMidiPort, kOutputPort, 3, kSyncOut4, 1, 0, kPortHidden}};
  // A clock in the stack with this id leads if the stack names no master clock.
  static constexpr unsigned kClockStackId = 1;

  enum Property : unsigned {
    kIsMasterClock = 1028,
    // Only the value 1 makes the transport loop; see loops().
    kTransLoopMode = quarlo_event::kSessionTransLoopState,
    kTransLoopStart = quarlo_event::kSessionTransLoopStart,  // bars, counted from 1
    kTransLoopEnd = quarlo_event::kSessionTransLoopEnd,
  };

  void fields(Fields&) override;
  void fileWasLoaded() override;
  void preProdSetup(EngineContext*) override;
  void reinitializeBuffers(EngineContext*) override;
  // Settles isMaster_, hostLeads_ and byComputerTime_, which rendering and transport rely on
  // afterwards, and starts a locked clock if the transport is running already.
  void initProductionData() override;
  void deInitProductionData() override;
  void autoConnect() override;
  // The same answer that autoConnect() asks for, so no connection is forced on a clock that does
  // not lead.
  bool forceAutoconnect() override { return getIsMasterClock(); }
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void getMinMaxValuesForParam(unsigned id, unsigned index, const ParamMeta*, float* min, float* max) const override;
  void connectionsWereChanged(unsigned paramId) override;
  void handleEvent(Event*) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;
  void setProperty(unsigned propertyId, int index, Object* value, Object* arg) override;

  void render(RenderContext*) override;
  void reset() override;
  // Frame 0 is passed on here and not given as a default below, because with a default a call with
  // one argument would fit both functions and not compile.
  void locate(double beat) override { locate(beat, 0); }
  // The frame only goes into the events that are sent; the position changes at once.
  void locate(double beat, unsigned controlFrame);
  void start();
  void stop();

  bool isRunning() const override { return running_; }
  // This stands still while a block renders, unless the transport loops in it, and moves on when
  // the block ends. It is the straight beat, without the groove.
  double getCurrBeat() const override { return currBeat_; }
  // The grooved beat that a frame of the next block will have if tempo and position stay as they
  // are. It can be asked before that block is rendered.
  double expectedBeat(unsigned controlFrame) const override;
  // Takes effect at the next stop: the clock then goes back to beat 0, or asks the host to do so
  // if that leads.
  void setResetOnStop(bool reset) override { resetOnStop_ = reset; }
  // For a host that leads: blockBeats() then begins each block at the beat that was left here.
  void setTempoAndBeat(float tempo, double beat, RenderContext*, unsigned clockEvent) override;
  // The step is only looked up for a caller that passes a place for it.
  double grooveBeatForStdBeat(double beat, int* step = nullptr) const;
  // Can be asked before initProductionData() has filled isMaster_, which takes its value from
  // here.
  bool getIsMasterClock() const;
  float getCurrentTempo() const;  // with the fine adjustment

 private:
  // Pointers into the buffers of the context, good for one call of render().
  struct Buffers {
    double *groove, *standard;
    float* gate;
  };
  void joinMaster(RenderContext&);
  void renderRunning(RenderContext&, const Buffers&);
  music::BlockBeats blockBeats(const RenderContext&);
  double beginBeat(RenderContext&, unsigned frame, double beat);
  void endBlock(double beat);

  // Without the second condition a loop whose end is at its start would jump back to the same bar
  // again and again. Mode 1 with start 4 and end 4 therefore plays straight on.
  bool loops() const { return transLoopMode_ == 1 && transLoopEnd_ > transLoopStart_; }
  // At least 1, as bars are turned into beats and back with it.
  int beatsPerBar() const;
  void tempoChanged();
  void recalcGrooveSteps();
  void showPosition(double beat);
  void store(unsigned id, ParamValue value);  // with a notice, without a reaction
  // Does nothing unless this clock leads or the host does. The frame counts from the start of the
  // pass.
  void sendEventToEngine(unsigned eventType, unsigned controlFrame = 0);
  platform::BlockTime blockTime() const;                        // of the part that renders, or that comes next
  platform::BlockTime timebase(unsigned audioFrame = 0) const;  // the same and later, as the beat clock counts

  // Other programs: groove_clock_sync.cpp
  void pollExternalSync(RenderContext&);
  void updateSyncReception();
  void setupMidiSyncReception();
  void disableMidiSyncReception();
  void setExternalSync(music::SyncKind, const MidiEndpoint* source);
  void startSyncTransmission();
  void stopSyncTransmission();
  void readSyncSettings();
  void restoreSyncSettings();
  void rememberSetting(unsigned paramId, int value);
  void rememberPort(unsigned paramId);

  // Rendering goes by running_ and not by kRunState. hostLeads_ and isMaster_ can both be set; the
  // host then decides on start, stop and position, and this clock still speaks for the transport.
  bool running_ = false, isMaster_ = false, hostLeads_ = false, resetOnStop_ = false;
  bool byComputerTime_ = false;  // in place of the audio device's
  // Set by beginBeat() after a loop, used up by the next beat of the leading clock and cleared by
  // any other locate().
  bool justLooped_ = false;
  // A requested stop waits for the next render() that is not bypassed. A surprise jump is told by
  // endBlock() only after a block without another one.
  bool stopRequested_ = false, surpriseLocate_ = false;
  // Set by start(), locate(), joinMaster() and a jump of the host, and used up by blockBeats().
  bool moved_ = false;            // the next block begins at currBeat_
  // The exact position; kRawBeat only gets a copy rounded to float.
  double currBeat_ = 0;           // at the end of the last block
  double previousFrameBeat_ = 0;  // a beat begins where the next frame's is of another whole number
  // A placeholder until tempoChanged() knows the length of a control frame.
  double beatsPerFrame_ = 0.1;
  // Counted from 0, while kCurrBar shows the same bar counted from 1. A new bar is told when the
  // two beats compared lie in different ones.
  int currBar_ = 0;
  // kAtItsBeat takes over the master's beat as it is, kWithinItsBeat only the place within it:
  // with the master at 8.3 the first begins at 8.3, the second at 0.3.
  enum Join { kNot, kAtItsBeat, kWithinItsBeat } joinsMaster_ = kNot;  // with the next block
  int32_t transLoopMode_ = 0;
  double transLoopStart_ = 0, transLoopEnd_ = 16;  // bars, counted from 0

  music::GrooveMap groove_;
  // Every time given to it has to come from timebase(), or samples and nanoseconds would be mixed.
  // It is not asked while a host or another program leads.
  music::BeatClock beatClock_;
  // Null while this clock goes by its own time, which is how the other methods tell the two cases
  // apart.
  music::SyncFollower* follower_ = nullptr;   // the engine's, while another program leads
  std::array<music::SyncSender, 2> senders_;  // for outputs 1 and 2, and for 3 and 4
  static constexpr unsigned kNumRemembered = 9;
  int rememberedSettings_[kNumRemembered] = {};
  bool restoring_ = false;
};

// Worked out from kParams when compiling, so these follow by themselves when rows are moved.
inline constexpr unsigned kGcBpmOF = offsetOf(GrooveClock::kParams, GrooveClock::kTempo);
inline constexpr unsigned kGcBeatsPerBarOF = offsetOf(GrooveClock::kParams, GrooveClock::kBeatsPerBar);
inline constexpr unsigned kGcClockSyncEnableOF = offsetOf(GrooveClock::kParams, GrooveClock::kSyncEnable);
inline constexpr unsigned kGcClockSyncInModeOF = offsetOf(GrooveClock::kParams, GrooveClock::kSyncModeIn);
inline constexpr unsigned kGcClockSyncOut1ModeOF = offsetOf(GrooveClock::kParams, GrooveClock::kSyncModeOut1);
inline constexpr unsigned kGcSmpteFormatOF = offsetOf(GrooveClock::kParams, GrooveClock::kSmpteFormat);
inline constexpr unsigned kGcGrooveAmountOF = offsetOf(GrooveClock::kParams, GrooveClock::kGrooveAmount);
inline constexpr unsigned kGcTimingOffsetsOF = offsetOf(GrooveClock::kParams, GrooveClock::kTimingOffsets);
inline constexpr unsigned kGcGrooveLengthOF = offsetOf(GrooveClock::kParams, GrooveClock::kGrooveLength);
inline constexpr unsigned kGcLockToMasterOF = offsetOf(GrooveClock::kParams, GrooveClock::kLockToMaster);
inline constexpr unsigned kGcTrackRecordOF = offsetOf(GrooveClock::kParams, GrooveClock::kRecord);
inline constexpr unsigned kGcBpmAdjustOF = offsetOf(GrooveClock::kParams, GrooveClock::kBpmAdjust);
inline constexpr unsigned kGcBypassOF = offsetOf(GrooveClock::kParams, GrooveClock::kBypass);
// Eleven rows lie from kTempo to kSyncEnable, from CurrBeat up to SyncEnable itself. A change in
// between stops the build here and does not go unnoticed.
static_assert(kGcClockSyncEnableOF == kGcBpmOF + 11);

}  // namespace quarlo_module

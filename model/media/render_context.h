#pragma once
#include "model/media/engine_context.h"
#include "model/media/media_buffer.h"
#include "model/music/units.h"

namespace quarlo_model {

class MidiOutputEndpoint;

enum RtaRecordState : unsigned { kRtaIdle = 0, kRtaRecording = 2, kRtaEnded = 3 };
enum RtaQueuedState : unsigned { kRtaNothingQueued = 0, kRtaStartQueued = 1, kRtaStopQueued = 2 };
enum RtaQuantizeMode : unsigned { kRtaImmediate = 0, kRtaOnBar = 1, kRtaOnBeat = 2 };
inline constexpr int kDefaultRtaBeats = 4;  // of a take that ends by itself

// The state of the current pass. A stack that changes its preset inside a pass renders it in two parts (PassPart):
// frame counts, time stamps and the places of beat and bar are then those of the part, and the buffers begin at its
// first frame. No module adds or subtracts an offset.
class RenderContext : public Class<RenderContext, EngineContext> {
 public:
  static constexpr ClassInfo kClass{typeCode("rctx"), "RenderContext", "RenderContext"};
  static RenderContext* newRenderContext(MemoryManager* mm, EngineDomain* engine) {
    RenderContext* context = make(mm);
    context->engine = engine;
    return context;
  }
  void fields(Fields& f) override {
    EngineContext::fields(f);
    f.own(clockBuffer);
  }
  Object* clone() override;  // for sizes; tempo, beats and automation start afresh

  uint64_t renderCount = 0;
  uint64_t sampleTime = 0;     // of this part's first frame
  uint64_t passHostTime = 0;   // when that frame sounds
  unsigned audioFrames = 0;    // of this part
  unsigned controlFrames = 0;  // of this part: every loop over control values or MIDI slots runs this many times
  unsigned audioFrameOffset = 0, controlFrameOffset = 0;  // of the part within the pass
  bool isLastPart = true;

  bool rewireMode = false;
  // Inside another program the engine's scheduler may send what goes to MIDI devices, in place of the ports.
  bool getForwardMidi() const;
  void forwardMidi(const MediaBuffer& midi, MidiOutputEndpoint*);

  bool transportRunning = false, transportChanged = false;
  void setTransportRunning(bool running) {
    transportChanged = running != transportRunning;
    transportRunning = running;
  }
  float tempo = music::kDefaultTempo;
  unsigned beatsPerBar = music::kDefaultBeatsPerBar;
  double currentBeat = 1;  // at the first frame of the pass
  double passBeat = 1;     // what automation recording goes by
  bool newBar = false;
  bool songJumps = false;                     // in this pass, to where the clock was sent
  int newBarOffset = -1, newBeatOffset = -1;  // control frame where one begins; -1: none in this part
  Ref<MediaBuffer> clockBuffer;               // the beat at each control frame
  bool trackRecord = false;

  // Recording of parameter changes in takes.
  unsigned rtaRecState = kRtaIdle, rtaQueuedState = kRtaNothingQueued;
  int rtaBeatCounter = -1;
  double rtaStartTime = 0, rtaEndTime = 0;
  unsigned rtaRecNumber = 0;
  unsigned rtaQuantizeMode = kRtaImmediate;
  unsigned rtaAutoRecordLength = kDefaultRtaBeats;
  unsigned rtaPlayCounter = 0;  // tracks that play in this pass
  bool rtaOverload = false;
  unsigned maxRtaTracksAllowed = 12;
  void setRtaQueuedState(unsigned state) {
    rtaQueuedState = state;
    rtaBeatCounter = -1;
  }
  static double calcRtaTimeFor(double time, bool quantize);
  bool rtaRecordsOrWill() const;
  void setRtaRecording(bool on);  // from the next beat or bar, as the musician has chosen
  void renderRta();               // once a pass, while the song runs
  void endRta();                  // a take that runs ends here; one that waits for its beat doesn't begin

 private:
  bool rtaStopOnBeat_ = false;
};

// What a hosted unit may ask of the transport, for the first frame of the part that renders.
struct BeatAndTempo {
  double beat, tempo;
};
BeatAndTempo KEGetBeatAndTempo(const RenderContext&);

struct TransportState {
  bool playing, changed;
  double sampleInTimeline;
  bool cycling = false;  // a unit is not told of the transport's loop
  double cycleStart = 0, cycleEnd = 0;
};
TransportState KEGetTransportState(const RenderContext&);

struct MusicalTimeLocation {
  uint32_t framesToNextBeat;
  float beatsPerBar;
  uint32_t beatUnit;
  double barDownbeat;
};
MusicalTimeLocation KEGetMusicalTimeLocation(const RenderContext&);

}  // namespace quarlo_model

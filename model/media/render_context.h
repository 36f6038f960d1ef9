#pragma once
#include "model/media/engine_context.h"
#include "model/media/media_buffer.h"

namespace quarlo_model {

enum RtaRecordState : unsigned { kRtaIdle = 0, kRtaRecording = 2, kRtaEnded = 3 };
enum RtaQueuedState : unsigned { kRtaNothingQueued = 0, kRtaStartQueued = 1, kRtaStopQueued = 2 };
enum RtaQuantizeMode : unsigned { kRtaImmediate = 0, kRtaOnBar = 1, kRtaOnBeat = 2 };

// The state of the current pass. A stack that changes its preset inside a pass renders it in two parts: the frame
// counts are then those of the part, and the buffers begin at its first frame.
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
  uint64_t sampleTime = 0;     // of the pass's first frame
  uint64_t passHostTime = 0;   // when that frame sounds
  unsigned audioFrames = 0;    // of this part
  unsigned controlFrames = 0;  // of this part: every loop over control values or MIDI slots runs this many times
  unsigned audioFrameOffset = 0, controlFrameOffset = 0;  // of the part within the pass

  bool rewireMode = false;
  bool transportRunning = false, transportChanged = false;
  void setTransportRunning(bool running) {
    transportChanged = running != transportRunning;
    transportRunning = running;
  }
  float tempo = 120;
  unsigned beatsPerBar = 4;
  double currentBeat = 1;  // at the first frame of the pass
  double passBeat = 1;     // what automation recording goes by
  bool newBar = false;
  int newBarOffset = -1, newBeatOffset = -1;  // control frame where one begins; -1: none in this pass
  Ref<MediaBuffer> clockBuffer;               // the beat at each control frame
  bool trackRecord = false;

  // Recording of parameter changes in takes.
  unsigned rtaRecState = kRtaIdle, rtaQueuedState = kRtaNothingQueued;
  int rtaBeatCounter = -1;
  double rtaStartTime = 0, rtaEndTime = 0;
  unsigned rtaRecNumber = 0;
  unsigned rtaQuantizeMode = kRtaImmediate;
  unsigned rtaAutoRecordLength = 4;  // beats
  unsigned rtaPlayCounter = 0;       // tracks that play in this pass
  bool rtaOverload = false;
  unsigned maxRtaTracksAllowed = 12;
  void setRtaQueuedState(unsigned state) {
    rtaQueuedState = state;
    rtaBeatCounter = -1;
  }
  static double calcRtaTimeFor(double time, bool quantize);
  bool renderRta();  // once a pass; true when there is something to report

 private:
  bool rtaStopOnBeat_ = false;
};

// For its life the context stands for the frames from the given ones to the end of the current part.
class RestOfPart {
 public:
  RestOfPart(RenderContext& context, unsigned firstControlFrame, unsigned firstAudioFrame)
      : context_(context),
        controlFrames_(context.controlFrames),
        audioFrames_(context.audioFrames),
        controlFrameOffset_(context.controlFrameOffset),
        audioFrameOffset_(context.audioFrameOffset) {
    const auto move = [](unsigned& frames, unsigned& offset, unsigned first) {
      const unsigned end = offset + frames;
      offset = first < end ? first : end;
      frames = end - offset;
    };
    move(context.controlFrames, context.controlFrameOffset, firstControlFrame);
    move(context.audioFrames, context.audioFrameOffset, firstAudioFrame);
  }
  ~RestOfPart() {
    context_.controlFrames = controlFrames_;
    context_.audioFrames = audioFrames_;
    context_.controlFrameOffset = controlFrameOffset_;
    context_.audioFrameOffset = audioFrameOffset_;
  }
  RestOfPart(const RestOfPart&) = delete;
  bool isEmpty() const { return !context_.controlFrames && !context_.audioFrames; }

 private:
  RenderContext& context_;
  const unsigned controlFrames_, audioFrames_, controlFrameOffset_, audioFrameOffset_;
};

// What a hosted unit may ask of the transport.
struct MusicalTimeLocation {
  uint32_t framesToNextBeat;
  float beatsPerBar;
  uint32_t beatUnit;
  double barDownbeat;
};
MusicalTimeLocation getMusicalTimeLocation(const RenderContext&);

}  // namespace quarlo_model

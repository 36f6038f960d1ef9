#pragma once

namespace quarlo_model {

// What modules with samples have the dispatcher do, as StandardMessages; what may take time never runs where they
// render. [ ] is a ParamValueArray. A request without an answer has failed, and the user was told why.
// Audio that the module plays on goes out as a clone (see MediaBufferAudioNg).
enum SampleEvent : unsigned {
  // A window asks the module for a waveform: arg (ArrayList): [buffer, segment, zoom, pairs], the value takes the
  // picture. The module adds the audio to the list and sends the message on. The answer goes to the window.
  kGetAudioWaveSegment = 1721,
  kAudioWaveSegment = 1722,
  kGetAudioWaveUpdate = 1723,  // the same with [buffer, first frame, frames, zoom, segment, floats]
  kAudioWaveUpdate = 1724,

  kAutoSaveRecordingToFile = 1725,  // [buffer, first frame, end frame, to a temporary file], audio
  kRecordingWasSaved = 1745,        // the same list, and the path

  // Arg (ArrayList): [sample rate, for a multi-sampler, buffer, load action, least number of frames, undo, fraction of
  // the multiply buffer], paths, and the project that "./" stands for. Value: what a load action 2 or 3 appends to.
  // The answer is the same message with the new buffer and its sample rate.
  kReadAudioFile = 1726,
  kAddSampleZone = 1727,  // [start %, end %, buffer] of each file read, for the load actions 1 and 3

  kCopyBufferSegment = 1729,  // [start %, end %], audio
  kBufferSegmentCopied = 1730,

  kAllocNGSampleBuffer =
      1731,                    // [buffer, frames, channels, seconds, fraction of the multiply buffer]; so is the answer
  kFreeNGSampleBuffer = 1732,  // audio
  kAllocLoopMultiplyBuffer = 1740,  // as 1731; the answer has no buffer where the fraction is not from 2 to 32
  kNewLoopMultiplyBuffer = 1741,

  kRunSliceAnalysis = 1742,  // [buffer, grid, slices, sensitivity, least length in ms], audio
  kSliceAnalysis = 1743,     // [buffer, 0], Floats in percent

  kUsedSampleRamMB = 1747,  // Float; the engine hears what is left (kAvailableSampleRam)
  kSampleRamGone = 1749,    // the module has no samples any more
  kDeleteTmpFiles = 1750,   // paths; others than our own temporary files stay
};

// Places in the argument of kReadAudioFile. The answer for a module that is no multi-sampler brings a table of peaks.
enum ReadArgument : unsigned { kReadNumbers, kReadPaths, kReadProject, kReadPeaks };
enum ReadNumber : unsigned { kReadSampleRate = 0, kReadBuffer = 2 };

enum LoadAction { kNewBuffer = 0, kNewBufferAndZones = 1, kAppendToBuffer = 2, kAppendToBufferWithZones = 3 };

}  // namespace quarlo_model

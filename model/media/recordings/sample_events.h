#pragma once

namespace quarlo_model {

// What modules with samples have the dispatcher do, as StandardMessages; what may take time never runs where they
// render. [ ] is a ParamValueArray. A request without an answer has failed, and the user was told why.
// Audio that the module plays on goes out as a clone (see MediaBufferAudioNg).
enum SampleEvent : unsigned {
  // A window asks the module for a waveform: arg (ArrayList): [SegmentNumber], the value takes the picture.
  // The module adds the audio to the list and sends the message on. The answer goes to the window.
  kGetAudioWaveSegment = 1721,
  kAudioWaveSegment = 1722,
  kGetAudioWaveUpdate = 1723,  // the same with [UpdateNumber]
  kAudioWaveUpdate = 1724,

  kAutoSaveRecordingToFile = 1725,  // [SaveNumber], audio or a snapshot of it
  // The same list, and the path. Who has sent a ticket also hears of a failure: no path. A loop that could not be kept
  // is temporary now.
  kRecordingWasSaved = 1745,

  // Arg (ArrayList): [ReadNumber], paths, and the project that "./" stands for. Value: what a LoadAction appends to.
  // The answer is the same message with the new buffer and its sample rate. A multi-sampler also hears of a failure: no
  // buffer.
  kReadAudioFile = 1726,
  kAddSampleZone = 1727,  // [StretchNumber] of each file read, where the LoadAction wants zones

  kCopyBufferSegment = 1729,  // [StretchNumber] without the buffer, audio
  kBufferSegmentCopied = 1730,

  kAllocNGSampleBuffer = 1731,      // [BlankNumber]; so is the answer
  kFreeNGSampleBuffer = 1732,       // audio
  kAllocLoopMultiplyBuffer = 1740,  // [BlankNumber]; the answer has no buffer unless the fraction is 2 to 32
  kNewLoopMultiplyBuffer = 1741,

  kRunSliceAnalysis = 1742,  // [SliceNumber], audio
  kSliceAnalysis = 1743,     // [AnalysisNumber], Floats in percent

  kUsedSampleRamMB = 1747,  // Float; the engine hears what is left (kAvailableSampleRam)
  kSampleRamGone = 1749,    // the module has no samples any more
  kDeleteTmpFiles = 1750,   // paths; others than our own temporary files stay

  kPrepareForModule = 1752,  // a Preparable; so is the answer
  // Arg (ArrayList): see ClipArgument. Value: [ClipNote] of one note after the other.
  // The answer has the path in its place.
  kWriteSliceClip = 1753,
};

// Where the dispatcher only hands the number of a buffer back, a module may send any by which it finds the buffer
// again.
enum SaveNumber : unsigned {
  kSaveBuffer,
  kSaveFirstFrame,
  kSaveEndFrame,
  kSaveIsTemporary,
  kSaveFadeFrames,  // at the end, where a take ran on into the next layer
  kSaveSerial,
  kSaveTicket,
  kSaveIsLoop,      // then undo needs the file, even if the user keeps it
  kSaveSampleRate,  // 0: the engine's
};
enum BlankNumber : unsigned {
  kBlankBuffer,
  kBlankFrames,
  kBlankChannels,
  kBlankSeconds,
  kBlankMultiplyFraction,
  kBlankKeepsFiles,  // the sampler's own: it stands in for files that can't be read now
};
enum WaveArgument : unsigned { kWaveNumbers, kWaveAudio };
enum SegmentNumber : unsigned { kSegmentBuffer, kSegmentIndex, kSegmentZoom, kSegmentPairs, kSegmentSerial };
enum UpdateNumber : unsigned {
  kUpdateBuffer,
  kUpdateFirstFrame,
  kUpdateFrames,
  kUpdateZoom,
  kUpdateSegment,
  kUpdateFloats,
  kUpdateSerial
};
enum StretchNumber : unsigned { kStretchStart, kStretchEnd, kStretchBuffer };  // the first two in percent
enum SliceNumber : unsigned { kSlicingBuffer, kSlicingByGrid, kSlicingCount, kSlicingThreshold, kSlicingLeastMs };
enum AnalysisNumber : unsigned { kAnalysisBuffer, kAnalysisWasSaved };
enum ClipNote : unsigned { kClipNoteChannel, kClipNoteKey, kClipNoteStart, kClipNoteEnd, kNumbersInClipNote };  // beats
enum ClipArgument : unsigned { kClipNumbers, kClipStackName, kClipModuleName, kClipPath };  // no path: a new file
enum ClipNumber : unsigned { kClipBuffer, kClipBeats, kClipSerial };

// Places in the argument of kReadAudioFile. The answer for a module that is no multi-sampler brings a table of peaks.
enum ReadArgument : unsigned { kReadNumbers, kReadPaths, kReadProject, kReadPeaks };
enum ReadNumber : unsigned {
  kReadSampleRate,
  kReadForSampler,
  kReadBuffer,
  kReadAction,
  kReadLeastFrames,
  kReadIsUndo,
  kReadMultiplyFraction,
  kReadMissingFiles,  // in the answer: how many could not be read
};

enum LoadAction {
  kNewBuffer = 0,
  kNewBufferAndZones = 1,
  kAppendToBuffer = 2,
  kAppendToBufferWithZones = 3,
  kStoredBuffer = 4,  // as the first, for the files that a module has been saved with
};

}  // namespace quarlo_model

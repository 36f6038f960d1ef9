#pragma once

// The properties of modules that play samples. The index is the sample's place in a module that has several.
namespace quarlo_event {

enum SampleProperty : unsigned {
  kPropModSources = 1064,  // a ParamValueArray of the ids that the module offers, as the next
  kPropModDestinations = 1065,
  kPropAudioFile = 1501,        // its path; empty: it was taken out. A new one is announced when the sample has arrived
  kPropAudioWaveform = 1502,    // a minimum and a maximum for each point; the argument is their number
  kPropWaveformSegment = 1506,  // argument and answer are a WaveformSegment
  kPropAudioFileFacts = 1509,   // a HashMap with the next three as keys
  kAudioFileSampleRate = 1510,
  kAudioFileSeconds = 1511,
  kAudioFileChannels = 1514,
};

}  // namespace quarlo_event

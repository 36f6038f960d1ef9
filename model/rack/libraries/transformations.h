#pragma once

namespace quarlo_model {

// What evolution and the pattern generators can do to a module. Files keep these numbers. A type answers those that
// mean something to it in performTransformation() and passes on the rest.
enum Transformation : int {
  kEvoNone = 0,

  kEvoSwapPitches = 1001,
  kEvoMovePitchBy1,
  kEvoMovePitchBy2,
  kEvoMovePitchBy3,
  kEvoMovePitchBy4,
  kEvoMovePitchBy5,
  kEvoMovePitchBy6,
  kEvoMovePitchBy7,
  kEvoMovePitchByOctave,
  kEvoMovePitchBy,  // semitones

  kEvoToggleMiddleNote = 1100,
  kEvoToggleAnyNote,
  kEvoRemoveNote,

  kEvoChordChangeDegree = 1200,
  kEvoChordChangeType,
  kEvoChordChangeInversion,
  kEvoChordChangeSpacing,
  kEvoChordChangeOctave,

  kEvoSwapGates = 2001,
  kEvoMoveGateABit,
  kEvoMoveGateSome,
  kEvoTieStep = 2201,

  kEvoSwapVelocities = 3001,
  kEvoMoveVelocityABit,
  kEvoMoveVelocitySome,
  kEvoAccentStep,

  kEvoDrumSeqSwapAllTracks = 3100,
  kEvoDrumSeqSwapOneTrack,
  kEvoDrumSeqAddHit,
  kEvoDrumSeqRemoveHit,
  kEvoDrumSeqChangeAllTracksSome,
  kEvoDrumSeqChangeAllTracksABit,

  kEvoSetParam = 12001,  // parameter, value: as the next two and the one after those
  kEvoSetAllItems,
  kEvoSetParam2,
  kEvoNothing,
  kEvoSetAllItems2,
  kEvoRandomizeLittle,
  kEvoRandomizeSome,
  kEvoRandomizeMuch,
  kEvoRandomizeAll,

  // A cell is the first few steps, which the others then repeat.
  kEvoFillCell = 12017,  // lane, density
  kEvoAnyCellLength,     // shortest, longest: as the next two
  kEvoOddCellLength,
  kEvoEvenCellLength,
  kEvoRepeatCell,        // lane
  kEvoRepeatCellPieces,  // lanes
};

// Of kEvoMovePitchBy1 to kEvoMovePitchByOctave; 0 for any other.
constexpr int semitonesMovedBy(int transformation) {
  if (transformation == kEvoMovePitchByOctave) return 12;
  return transformation > kEvoSwapPitches && transformation < kEvoMovePitchByOctave ? transformation - kEvoSwapPitches
                                                                                    : 0;
}

}  // namespace quarlo_model

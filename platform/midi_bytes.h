#pragma once
#include <cstdint>

// The numbers that the MIDI standard fixes.
namespace midi {

// Status bytes. Those below kSystem carry a channel in their low bits.
inline constexpr uint8_t kNoteOff = 0x80, kNoteOn = 0x90, kKeyPressure = 0xA0, kController = 0xB0, kProgram = 0xC0,
                         kChannelPressure = 0xD0, kPitchWheel = 0xE0, kSystem = 0xF0;
inline constexpr uint8_t kSysEx = kSystem, kQuarterFrame = 0xF1, kSongPosition = 0xF2, kSongSelect = 0xF3,
                         kSysExEnd = 0xF7, kTick = 0xF8, kStart = 0xFA, kContinue = 0xFB, kStop = 0xFC,
                         kActiveSensing = 0xFE;
inline constexpr uint8_t kKindBits = 0xF0, kChannelBits = 0x0F, kDataBits = 0x7F;

inline constexpr int kChannels = 16;
inline constexpr int kDataValues = 128, kHighestDataByte = kDataValues - 1;
inline constexpr int kHighestWideValue = kDataValues * kDataValues - 1;  // of two data bytes
inline constexpr int kBendCentre = 8192;
inline constexpr int kNotes = kDataValues, kHighestNote = kNotes - 1, kMiddleC = 60;
inline constexpr int kPlainVelocity = 64;  // of keys that sense none

// Controllers
inline constexpr int kBankSelectMsb = 0, kModWheel = 1, kDataEntryMsb = 6, kVolume = 7, kPan = 10, kBankSelectLsb = 32,
                     kDataEntryLsb = 38, kSustainPedal = 64, kDataUp = 96, kNrpnLsb = 98, kNrpnMsb = 99, kRpnMsb = 101,
                     kAllSoundOff = 120, kResetControllers = 121, kAllNotesOff = 123;
inline constexpr int kPedalDown = 64;  // from this value on

// Clock and time code
inline constexpr int kTicksPerBeat = 24, kTicksPerSixteenth = kTicksPerBeat / 4;
inline constexpr int kTimeCodePieces = 8;  // quarter frames that tell one time
inline constexpr uint8_t kRealTimeSysEx = 0x7F, kAllDevices = 0x7F, kTimeCode = 1, kFullTimeCode = 1;

constexpr int kindOf(int status) { return status & kKindBits; }
constexpr int channelOf(int status) { return status & kChannelBits; }
// Each of these two asks for a pair of kinds that differ in one bit.
constexpr bool isNoteOnOrOff(int status) { return (status & 0xE0) == kNoteOff; }
constexpr bool hasOneDataByte(int status) { return (status & 0xE0) == kProgram; }  // or channel pressure

}  // namespace midi

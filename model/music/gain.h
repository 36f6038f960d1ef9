#pragma once

// Decibels, gain ratios and the travel of a fader in millimetres: 0 mm is -200 dB, 100 mm is 0 dB, the top is +10 dB.
namespace music {

inline constexpr float kUnityFader = 100, kFaderTop = 110;  // millimetres

float dBToFaderMM(float dB);
float faderMMtoDB(float mm);

float logParamToRatio(float dB);  // amplitude: 10 ^ (dB / 20)
float ratioToLog(float ratio);
float logPowerParamToRatio(float dB);  // power: 10 ^ (dB / 10)
float ratioToPowerLog(float ratio);

inline float faderMMToRatio(float mm) { return logParamToRatio(faderMMtoDB(mm)); }

}  // namespace music

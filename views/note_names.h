#pragma once
#include <string>

// "C3" for 60, black keys as flats, octaves from -2.
std::string noteName(int noteNum);

// Of a distance in semitones: "I", "ii", "II" ... and "U", "m2", "M2" ... "P8".
const char* intervalNumeral(int semitones);
const char* intervalName(int semitones);

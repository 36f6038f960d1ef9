#pragma once
#include <string>

// "C3" for 60, black keys as flats, octaves from -2.
std::string noteName(int noteNum);

#pragma once
#include <string>

#include "model/rack/document/preset_detail.h"

// What a preset picker shows of a preset, by column: name, rating, notes, key, MIDI assignment, play count, length.
std::string presetLabel(const quarlo_model::PresetDetail&, int column);

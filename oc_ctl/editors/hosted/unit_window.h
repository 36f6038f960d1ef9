#pragma once
#include "model/dispatcher/audio_unit_helper.h"

// With the unit's own editor if that opens, else with a row for each parameter.
std::unique_ptr<quarlo_model::UnitWindow> makeUnitWindow(platform::Unit&, const std::string& title);

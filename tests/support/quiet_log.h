#pragma once
#include "model/runtime/base/usual_log_level.h"

// Whoever includes it begins at the warnings. A test that reads other lines sets the level of its domain.
[[maybe_unused]] inline const bool logIsQuiet = (quarlo_base::usualLogLevel = quarlo_base::kLogWarn, true);

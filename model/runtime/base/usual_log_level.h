#pragma once
#include <atomic>

#include "model/runtime/base/log.h"

namespace quarlo_base {

// Where a new domain begins, and what the user's setting "Low" stands for. Tests and benchmarks begin at the warnings.
inline std::atomic<LogLevel> usualLogLevel{kLogInfo};

}  // namespace quarlo_base

#pragma once
#include "model/rack/module/param_meta.h"
#include "platform/image_filters.h"

namespace quarlo_model {
class ModuleMeta;
}

// What a filter takes and gives, as the parameters and ports of a module. A value of several numbers is a group of
// parameters: each names the group's first as its lead, and the filter's key as its internal name.
namespace quarlo_module::filter_params {

inline constexpr unsigned kFirstId = 10000;
inline constexpr unsigned kPfFilterValue = 0x200;  // among the parameter's flags: it goes into the filter

enum SubType : unsigned {
  kScalar = 1001,
  kTime = 1002,
  kDistance = 1003,
  kAngle = 1004,
  kBoolean = 1005,
  kPosition = 1006,
  kOffset = 1007,
  kThreeNumbers = 1008,  // a place in space, or a colour
  kRectangle = 1009,
  kPictureIn = 1011,
  kPictureOut = 1012,
  kTransform = 1013,  // degrees, two scales, two shifts
};
inline constexpr unsigned kLargestGroup = 5;
unsigned groupSize(unsigned subType);

void declare(quarlo_model::ModuleMeta*, const platform::FilterDescription&);
platform::AffineTransform transformOf(const std::array<float, kLargestGroup>&);

}  // namespace quarlo_module::filter_params

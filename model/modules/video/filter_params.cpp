/*
 * Turns a filter's described attributes into module parameters and video ports, and the five
 * numbers of a transform back into a matrix. declare sends the inputs, then the outputs, through
 * one Declarer, whose running id numbers the parameters of both without gaps. A picture becomes a
 * port and a parameter that refers to it; a transform or typed value becomes as many consecutive
 * parameters as its Group in the tables says. An attribute that fits none of these is logged and
 * skipped, and uses up no id.
 */
#include "model/modules/video/filter_params.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "model/media/media_buffer_video.h"
#include "model/rack/module/declare.h"
#include "model/runtime/base/log.h"

namespace quarlo_module::filter_params {

using namespace quarlo_model;
using platform::FilterAttribute;
using quarlo_base::logLine;

namespace {

struct Number {
  // kHere takes all three values from the table, kRangeHere takes only the range and reads the
  // initial value from the attribute, kAttribute reads all three there.
  enum From { kHere, kRangeHere, kAttribute };  // where its range and initial value come from
  From from = kAttribute;
  float min = 0, max = 0, initial = 0;
  const char* name = nullptr;  // null: the attribute's
};
struct Group {
  const char* type;
  // Not unique among the groups: two of them share kThreeNumbers, so a subtype alone doesn't tell
  // the type.
  SubType subType;
  unsigned size;
  std::array<Number, kLargestGroup> numbers = {};
};

constexpr Number kPlace{Number::kHere, -1000, 1000, 0}, kCorner{Number::kHere, 0, 2000, 0},
    kExtent{Number::kHere, 0, 2000, 100}, kColorPart{Number::kHere, 0, 10, 1};
// Entries without numbers, such as "offset", keep the default kAttribute and so take the
// attribute's own slider range.
constexpr Group kTypedGroups[] = {
    {"scalar", kScalar, 1},
    {"time", kTime, 1},
    {"distance", kDistance, 1},
    {"angle", kAngle, 1},
    {"boolean", kBoolean, 1, {{{Number::kRangeHere, 0, 1}}}},
    {"position", kPosition, 2, {kPlace, kPlace}},
    {"offset", kOffset, 2},
    {"position3", kThreeNumbers, 3, {kPlace, kPlace, kPlace}},
    {"rectangle", kRectangle, 4, {kCorner, kCorner, kExtent, kExtent}},
    {"opaque color", kThreeNumbers, 3, {kColorPart, kColorPart, kColorPart}},
};
// Kept out of the typed table because it is chosen by class, for attributes whose type is empty.
// The order of its numbers is the order in which transformOf unpacks them.
constexpr Group kTransformGroup{"",
                                kTransform,
                                5,
                                {{{Number::kHere, -360, 360, 0, "Rotate"},
                                  {Number::kHere, 0.001f, 100, 1, "ScaleX"},
                                  {Number::kHere, 0.001f, 100, 1, "ScaleY"},
                                  {Number::kHere, -500, 500, 0, "TranslateX"},
                                  {Number::kHere, -500, 500, 0, "TranslateY"}}}};

class Declarer {
 public:
  explicit Declarer(ModuleMeta* meta) : meta_(meta) {}

  void add(const FilterAttribute& attribute, PortMode mode) {
    const char *key = attribute.key.c_str(), *className = attribute.className.c_str(), *type = attribute.type.c_str();
    if (!attribute.isDescribed) {
      logLine(quarlo_base::kLogWarn, "CiFilter, unknown attr class, key: %s, class: %s\n", key, className);
    } else if (attribute.type.empty()) {
      if (attribute.className == FilterAttribute::kPictureClass) return addPort(attribute, mode);
      if (attribute.className == FilterAttribute::kTransformClass) return addGroup(attribute, kTransformGroup);
      logLine(quarlo_base::kLogWarn, ".. unknown attr Class: %s\n", className);
    } else if (mode != kInputPort) {
      logLine(quarlo_base::kLogWarn, "CiFilterMod, unexpected mode: %d for param: %s type: %s\n", mode, key, type);
    } else {
      // The type has to match an entry's text exactly.
      const auto group = std::ranges::find(kTypedGroups, attribute.type, &Group::type);
      if (group != std::end(kTypedGroups)) return addGroup(attribute, *group);
      logLine(quarlo_base::kLogWarn, ".. unknown CiFilter attr type: %s\n", type);
    }
  }

 private:
  static const char* displayNameOf(const FilterAttribute& attribute) {
    constexpr size_t kPrefix = std::string_view("input").size();
    // "inputRadius" shows as "Radius"; a key of five characters or fewer stays whole. The pointer
    // leads into the key's own storage, so it lasts no longer than that string.
    return attribute.key.c_str() + (attribute.key.size() > kPrefix ? kPrefix : 0);
  }

  void addParam(const ParamDecl& decl, SubType subType, unsigned lead) {
    declareParam(meta_, decl);
    // Relies on declareParam having put the new parameter at the end of the list.
    auto* param = meta_->paramMetaList->get<ParamMeta>(meta_->paramMetaList->size() - 1);
    param->subType = subType;
    param->leadParamId = lead;
    ++nextId_;
  }

  void addGroup(const FilterAttribute& attribute, const Group& group) {
    // Fixed before the loop, since addParam moves nextId_ on. A position declared first gets ids
    // 10000 and 10001, both with lead 10000.
    const unsigned lead = nextId_;
    for (unsigned i = 0; i < group.size; ++i) {
      // A copy, so that the attribute's values can be filled in without touching the constant
      // table.
      Number n = group.numbers[i];
      if (n.from == Number::kAttribute) n.min = attribute.sliderMin[i], n.max = attribute.sliderMax[i];
      if (n.from != Number::kHere) n.initial = attribute.initial[i];
      addParam(floatParam(nextId_, n.name ? n.name : displayNameOf(attribute),
                          kPfAssignable | kPfNotify | kPfFilterValue, n.min, n.max, n.initial)
                   .internal(attribute.key.c_str()),
               group.subType, lead);
    }
  }

  void addPort(const FilterAttribute& attribute, PortMode mode) {
    // Counted before the port is declared, so ids run from 0 separately for inputs and outputs.
    const unsigned portId = meta_->numPortsOfTypeAndMode(kVideoPort, mode);
    // The port is given nextId_ as it stands, which is the id that addParam uses for the matching
    // parameter just below.
    declarePort(meta_, {attribute.key.c_str(), kVideoPort, mode, portId, nextId_});
    addParam(portParam(nextId_, displayNameOf(attribute), portId).internal(attribute.key.c_str()),
             mode == kInputPort ? kPictureIn : kPictureOut, 0);
  }

  ModuleMeta* const meta_;
  unsigned nextId_ = kFirstId;
};

}  // namespace

unsigned groupSize(unsigned subType) {
  if (subType == kTransform) return kTransformGroup.size;
  // The first match will do for kThreeNumbers, as both of its groups have size 3. Picture subtypes
  // are in no table and give 0.
  const auto group = std::ranges::find(kTypedGroups, subType, &Group::subType);
  return group == std::end(kTypedGroups) ? 0 : group->size;
}

void declare(ModuleMeta* meta, const platform::FilterDescription& filter) {
  Declarer declarer(meta);
  for (const FilterAttribute& attribute : filter.inputs) declarer.add(attribute, kInputPort);
  for (const FilterAttribute& attribute : filter.outputs) declarer.add(attribute, kOutputPort);
  // Comes last, when the parameter list is complete.
  meta->setupParamMetaMap();
}

// The axes are turned, then scaled, then shifted along themselves.
platform::AffineTransform transformOf(const std::array<float, kLargestGroup>& numbers) {
  // The binding needs exactly as many names as the array has elements, so a change of
  // kLargestGroup has to be followed here.
  const auto [degrees, scaleX, scaleY, x, y] = numbers;
  const float angle = degrees * std::numbers::pi_v<float> / 180, sine = std::sin(angle), cosine = std::cos(angle);
  platform::AffineTransform t{cosine * scaleX, sine * scaleX, -sine * scaleY, cosine * scaleY};
  // The shift passes through the turn and the scale: 90 degrees, ScaleX 2 and a shift of (10, 0)
  // move the picture by about (0, 20).
  t.tx = t.m11 * x + t.m21 * y;
  t.ty = t.m12 * x + t.m22 * y;
  return t;
}

}  // namespace quarlo_module::filter_params

#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Filters that make a picture from other pictures and some numbers, found by name.
namespace platform {

struct Pixels {
  unsigned width = 0, height = 0;
  std::vector<uint32_t> argb;  // row by row
};
using Picture = std::shared_ptr<const Pixels>;  // null: none

// x' = m11 x + m21 y + tx,  y' = m12 x + m22 y + ty
struct AffineTransform {
  float m11 = 1, m12 = 0, m21 = 0, m22 = 1, tx = 0, ty = 0;
};

// One input or output of a filter.
struct FilterAttribute {
  static constexpr const char *kPictureClass = "CIImage", *kTransformClass = "NSAffineTransform";

  std::string key;        // "inputRadius"
  std::string type;       // of numbers: "scalar", "angle", "position", ...; else empty
  std::string className;  // of its value
  std::array<float, 2> sliderMin = {}, sliderMax = {}, initial = {};  // the second is for the y of an offset
  bool isDescribed = true;                                            // false: key and class are all that is known
};

struct FilterDescription {
  std::string displayName;
  std::vector<FilterAttribute> inputs, outputs;
};

// It begins with its initial values. The setters neither allocate nor wait.
class ImageFilter {
 public:
  virtual ~ImageFilter() = default;
  virtual void setNumbers(std::string_view key, std::span<const float>) = 0;  // one number, or a vector
  virtual void setTransform(std::string_view key, const AffineTransform&) = 0;
  virtual void setPicture(std::string_view key, const Picture&) = 0;
  virtual Picture outputImage() = 0;
};

// The filters of this machine. As it stands it knows none: whoever has some derives from it, and calls use().
class ImageFilters {
 public:
  static const ImageFilters& current();
  static void use(const ImageFilters*);  // null: none again

  virtual ~ImageFilters() = default;
  virtual std::optional<FilterDescription> describe(std::string_view name) const { return {}; }
  virtual std::unique_ptr<ImageFilter> make(std::string_view name) const { return nullptr; }
  // One of the program's own pictures; the same one at each call.
  virtual Picture resource(std::string_view name, std::string_view type) const { return nullptr; }
};

}  // namespace platform

/*
 * Checks how a module built from an image filter's description gets its parameters, passes their
 * values on and pulls pictures through a chain. The fixture stands in for the system's filters: it
 * describes one made-up set of attributes and makes a Widener for it, which records what it is
 * given. The tests change parameters or ask a module for its picture, then read the record or the
 * picture's width, where each filter passed adds one pixel.
 */
#include "model/modules/video/ci_filter_module.h"

#include <gmock/gmock.h>

#include "support/sound_fixture.h"

namespace {

using namespace quarlo_module;
using namespace platform;
using testing::ElementsAre;
using testing::FloatNear;

// Its picture is one pixel wider than its input.
struct Widener : ImageFilter {
  void setNumbers(std::string_view key, std::span<const float> v) override {
    numbers[std::string(key)].assign(v.begin(), v.end());
  }
  void setTransform(std::string_view key, const AffineTransform& t) override {
    // Kept in the order m11, m12, m21, m22, tx, ty, which the expected numbers below follow.
    numbers[std::string(key)] = {t.m11, t.m12, t.m21, t.m22, t.tx, t.ty};
  }
  void setPicture(std::string_view key, const Picture& picture) override { pictures[std::string(key)] = picture; }
  // Needs inputImage to have been set, since its width is read without a check.
  Picture outputImage() override { return std::make_shared<Pixels>(Pixels{pictures["inputImage"]->width + 1}); }

  std::map<std::string, std::vector<float>> numbers;
  std::map<std::string, Picture> pictures;
};

class VideoChain : public SoundFixture, public ImageFilters {
 protected:
  // The fixture is itself the source of filters, so it signs on before a test adds modules and
  // signs off when it goes.
  VideoChain() { use(this); }
  ~VideoChain() override { use(nullptr); }

  // Covers the kinds of attribute a module must tell apart: single values, pairs, a rectangle, a
  // transform and pictures, besides some that get no parameter. Any name but Missing gets the same
  // description.
  std::optional<FilterDescription> describe(std::string_view name) const override {
    if (name == "Missing") return {};
    return FilterDescription{"Widen",
                             {{"inputImage", "", FilterAttribute::kPictureClass},
                              {"inputRadius", "distance", "", {1}, {50}, {10}},
                              {"inputOdd", "gradient"},
                              {"flip", "boolean", "", {}, {}, {1}},
                              {"inputShift", "offset", "", {-1, -2}, {3, 4}, {0.5f, 1}},
                              {.key = "inputHidden", .type = "scalar", .isDescribed = false},
                              {"inputCrop", "rectangle"},
                              {"inputMove", "", FilterAttribute::kTransformClass}},
                             {{"outputLevel", "scalar"}, {"outputImage", "", FilterAttribute::kPictureClass}}};
  }
  std::unique_ptr<ImageFilter> make(std::string_view name) const override {
    // The caller owns the filter; last only points to the newest one, so it moves on with each
    // filter made and must not be used after its owner is gone.
    return name == "Missing" ? nullptr : std::unique_ptr<ImageFilter>(last = new Widener);
  }
  Picture resource(std::string_view, std::string_view) const override { return texture; }

  // Makes the module from the description by that name and puts it into the chain, by default with
  // the highest index there is.
  CiFilterModule* addFilter(const std::string& name, size_t index = ~0u) {
    auto* filter = CiFilterModule::newModule(mm(), ImageUnitMeta::newImageUnitMeta(mm(), name, "Image_" + name));
    put(filter, index);
    return filter;
  }
  // The ids follow the order of the attributes. The gap between 10004 and 10009 is the four values
  // of inputCrop.
  enum : unsigned { kPictureIn = 10000, kRadius, kFlip, kShiftX, kShiftY, kRotate = 10009, kPictureOut = 10014 };

  const Picture texture = std::make_shared<Pixels>(Pixels{100});
  mutable Widener* last = nullptr;
};

TEST_F(VideoChain, AFiltersAttributesAreItsParameters) {
  std::vector<std::string> rows;
  for (const Ref<Object>& item : *addFilter("Widener")->getModuleMeta()->getParamMetaList()) {
    const auto& p = as<const ParamMeta>(*item);
    char row[100];
    std::snprintf(row, sizeof row, "%u %s %u %u lead %u: %g %g %g", p.paramId, p.displayName->getCString(), p.flags,
                  p.subType, p.leadParamId, p.getMinValueAsFloat(), p.getMaxValueAsFloat(), p.getDefaultValueAsFloat());
    // Bypass belongs to the standard module, not to the filter's attributes.
    if (p.paramId != StandardModule::kBypass) rows.push_back(row);
  }
  // An offset makes two rows, a rectangle four and a transform five, and the rows of a group name
  // its first id as their lead. inputOdd, inputHidden and outputLevel have no row.
  const std::vector<std::string> expected = {"10000 Image 192 1011 lead 0: 0 0 0",
                                             "10001 Radius 524 1003 lead 10001: 1 50 10",
                                             "10002 flip 524 1005 lead 10002: 0 1 1",
                                             "10003 Shift 524 1007 lead 10003: -1 3 0.5",
                                             "10004 Shift 524 1007 lead 10003: -2 4 1",
                                             "10005 Crop 524 1009 lead 10005: 0 2000 0",
                                             "10006 Crop 524 1009 lead 10005: 0 2000 0",
                                             "10007 Crop 524 1009 lead 10005: 0 2000 100",
                                             "10008 Crop 524 1009 lead 10005: 0 2000 100",
                                             "10009 Rotate 524 1013 lead 10009: -360 360 0",
                                             "10010 ScaleX 524 1013 lead 10009: 0.001 100 1",
                                             "10011 ScaleY 524 1013 lead 10009: 0.001 100 1",
                                             "10012 TranslateX 524 1013 lead 10009: -500 500 0",
                                             "10013 TranslateY 524 1013 lead 10009: -500 500 0",
                                             "10014 tImage 192 1012 lead 0: 0 0 0"};
  EXPECT_EQ(rows, expected);
}

TEST_F(VideoChain, ValuesReachTheFilterAsGroups) {
  // Set before the module is added, as the test switches between two presets.
  numPresets = 2;
  CiFilterModule* filter = addFilter("Widener");
  filter->setFloatParamById(kShiftY, 3);
  // Only one half of the pair was set, yet the filter gets both, with the other at its default.
  EXPECT_THAT(last->numbers["inputShift"], ElementsAre(0.5f, 3));
  unsigned id = kRotate;
  for (const float value : {90, 2, 3, 10, 0}) filter->setFloatParamById(id++, value);
  // Turned by 90 degrees and scaled by 2 and 3. The shift of 10 is scaled by 2 and turned as well,
  // so it ends up as 20 in y.
  EXPECT_THAT(last->numbers["inputMove"], testing::Pointwise(FloatNear(1e-4f), {0, 2, -3, 0, 0, 20}));

  const unsigned edited = filter->currPresetNum();
  // With two presets the negation gives the other one, which still has the defaults.
  filter->setCurrPreset(!edited);
  EXPECT_THAT(last->numbers["inputShift"], ElementsAre(0.5f, 1));
  filter->setCurrPreset(edited);

  const Ref<CiFilterModule> copy = cloneOf(fromFile(filter));
  // The copy was not put into the chain, so it is set up here and taken out again by hand.
  copy->preProdSetup(context);
  copy->initProductionData();
  EXPECT_THAT(last->numbers["inputShift"], ElementsAre(0.5f, 3));
  copy->removeFromDomain();
}

TEST_F(VideoChain, APictureIsPulledThroughAllFilters) {
  CiFilterModule* first = addFilter("LumaKeyFilter");
  EXPECT_EQ(last->pictures["inputKeyImage"], texture);
  // Third is made first, as declarations run from left to right; index 2 then puts second before
  // it.
  CiFilterModule *third = addFilter("Widener"), *second = addFilter("Widener", 2);  // it puts itself in between
  run(2);
  // Three filters add three pixels to a width of 100. With the second bypassed it is one less.
  EXPECT_EQ(third->renderImage(0)->width, 103u);
  second->setIntParamById(StandardModule::kBypass, 1);
  second->reinitializeBuffers(context);
  EXPECT_EQ(third->renderImage(0)->width, 102u);
  first->setIntParamById(StandardModule::kBypass, 1);
  EXPECT_FALSE(second->renderImage(0));
  // The chain now feeds its own beginning, so the pull has to end by itself and still bring a
  // picture.
  cable(third, kPictureOut, first, kPictureIn);
  EXPECT_TRUE(third->renderImage(0)) << "a circle";
}

TEST_F(VideoChain, AFilterThatIsMissingShowsNothing) {
  CiFilterModule* filter = addFilter("Missing");
  // A filter that has no description leaves the module with just its standard parameters.
  EXPECT_EQ(filter->getModuleMeta()->getParamMetaList()->size(), StandardModule::kParams.size());
  EXPECT_FALSE(filter->renderImage(0));
}

}  // namespace

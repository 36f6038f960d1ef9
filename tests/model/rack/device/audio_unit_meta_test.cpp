/*
 * Checks the text made from the three codes of a component. These strings identify units, so their
 * odd forms are pinned as they are: forward letters, hex digits, or reversed letters with an
 * unprintable byte written as an escape.
 */
#include "model/rack/device/audio_unit_meta.h"

#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

TEST(AudioUnitMeta, ReferenceStringsNeverChange) {
  const struct {
    ComponentId id;
    const char* refString;
  } cases[] = {
      {{typeCode("aumu"), typeCode("dls "), typeCode("appl")}, "aumu_dls _appl"},
      {{typeCode("aumu"), 0x61626364, 0x4E565461}, "aumu_61626364_4e565461"},
      {{typeCode("aumf"), typeCode("abcd"), typeCode("PiMa")}, "aufx_61626364_50694d61"},
      {{typeCode("aufx"), 0x64650166, typeCode("appl")}, "xfua_f\\x01ed_lppa"},
  };
  for (const auto& c : cases) EXPECT_EQ(AudioUnitMeta::getRefStringForCompDesc(c.id), c.refString);
  EXPECT_EQ(AudioUnitMeta::CompDescToString(cases[0].id), "umua: sld:lppa");
}

}  // namespace
}  // namespace quarlo_model

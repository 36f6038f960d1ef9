/*
 * Checks how a unit's full name is split into maker and unit, and that the I/O configurations
 * chosen for a unit are found again at a later start. The fixture offers three fake units, of
 * which the version of Echo can vary, and deletes the cache file when a test ends. One
 * AudioUnitInfo fills the cache, and a second one, which is told of a newer Echo, has to find the
 * choice in the file.
 */
#include "model/library/audio_unit_info.h"

#include "model/library/class_register.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/rack/device/module_io_config.h"
#include "platform/files.h"
#include "support/domain_fixture.h"
#include "support/fake_units.h"

namespace quarlo_model {
namespace {

TEST(AudioUnitNames, HaveAMakerAndAUnit) {
  using Parts = std::pair<std::string_view, std::string_view>;
  // The first colon with text on both sides splits the name, and a space after it is dropped: "A:
  // B: C" gives "A" and "B: C". With no colon, or with one side empty, both parts are the whole
  // name.
  const std::pair<const char*, Parts> kCases[] = {{"A: B", {"A", "B"}},      {"A:B", {"A", "B"}},  {":B", {":B", ":B"}},
                                                  {"A:", {"A:", "A:"}},      {"AB", {"AB", "AB"}}, {"", {"", ""}},
                                                  {"A: B: C", {"A", "B: C"}}};
  for (const auto& [name, parts] : kCases) EXPECT_EQ(AudioUnitInfo::splitName(name), parts) << name;
}

class AudioUnits : public DomainFixture {
 protected:
  AudioUnits() {
    registerClasses();
    domain->setLogLevel(quarlo_base::kLogPanic);
  }
  ~AudioUnits() override { platform::removeFile(path); }
  static std::unique_ptr<FakeUnits> echo(uint64_t version) {
    return std::make_unique<FakeUnits>(std::vector{
        FakeUnits::unit(platform::kEffectUnit, "echo", "Able", "Able: Echo", {1, 1, false, false, {}}, version),
        FakeUnits::unit(platform::kMusicEffectUnit, "arpe", "Able", "Able: Arp"),
        FakeUnits::unit(platform::kEffectUnit, "eqeq", "Aaaa", "")});
  }
  const std::string path = KaleiFileUtils::getPathnameForAuInfoCache();
};

// What the user chose for a unit is known at later starts, until there is a new version of the unit.
TEST_F(AudioUnits, AreRememberedWithTheirBuses) {
  const auto cachedVersion = [&](AudioUnitInfo& info) {
    const auto* unit = info.getEffects()->get<AudioUnitMeta>(1);
    const AudioUnitMeta* cached = info.getCachedMeta(*unit);
    // 0 stands for no entry as well as for an entry without configurations.
    return cached && cached->ioConfigList ? int(cached->version) : 0;
  };
  {
    AudioUnitInfo info(echo(3));
    info.readAudioUnitInfo(mm(), true);
    ASSERT_EQ(info.getEffects()->size(), 3u);
    EXPECT_EQ(info.getInstruments()->size(), 0u);
    const auto* unit = info.getEffects()->get<AudioUnitMeta>(1);
    EXPECT_STREQ(unit->pluginName->getCString(), "Echo");  // Arp, Echo, Unknown Plugin
    EXPECT_EQ(cachedVersion(info), 0);
    ArrayList* offered = info.buildIoConfigList(mm(), *unit);
    ASSERT_EQ(offered->size(), 2u);
    offered->removeItemAt(0);
    info.cacheIoConfigList(*unit, offered);
  }
  const std::string file = platform::readFile(path, 1 << 20).value();
  // The added newline marks the file: a second start that wrote its own text would lose it.
  platform::writeFile(path, file + "\n");  // a second start leaves it alone
  AudioUnitInfo info(echo(4));
  info.readAudioUnitInfo(mm(), true);
  EXPECT_EQ(platform::readFile(path, 1 << 20).value(), file + "\n");
  // The unit is now at version 4, yet its entry is still found, with the version 3 it was made
  // for.
  EXPECT_EQ(cachedVersion(info), 3);
  const auto* configs = info.getCachedMeta(*info.getEffects()->get<AudioUnitMeta>(1))->ioConfigList.get();
  ASSERT_EQ(configs->size(), 1u);
  EXPECT_STREQ(configs->get<ModuleIoConfig>(0)->desc->getCString(), "1 Mono Input, 1 Mono Output");

  // With no entries in the file, reading again must also drop what this object had cached before.
  platform::writeFile(path, "wvt1\n");
  info.readAudioUnitInfo(mm(), true);
  EXPECT_EQ(cachedVersion(info), 0);
}

}  // namespace
}  // namespace quarlo_model

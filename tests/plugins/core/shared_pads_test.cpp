// Several instances on one pad controller, whose set-up they read from the disk.
#include <gmock/gmock.h>

#include <filesystem>

#include "hosts/edited_instance.h"
#include "model/media/files/kalei_file_utils.h"
#include "model/remote/grid/grid_controller_spec.h"
#include "model/remote/setup_types.h"
#include "support/pad_device.h"

namespace quarlo_plugin {
namespace {

using quarlo_model::GridControllerSpec;
using quarlo_model::KaleiFileUtils;

struct OverwideGridSpec : GridControllerSpec {
  // A pointer to member formed through the derived name has the base's type, so the protected
  // count can be set on a plain GridControllerSpec.
  static void widen(GridControllerSpec& spec) { spec.*& OverwideGridSpec::numCols_ = 1000; }
};

class SharedPads : public testing::Test {
 protected:
  // Runs before the members are destroyed, so the folder goes while hub still exists.
  ~SharedPads() override { std::filesystem::remove_all(KaleiFileUtils::getPathnameForControllerSpecs()); }

  // One claims a thousand columns, and one that is cut off comes before it.
  void writeSetUps() {
    const std::string folder = KaleiFileUtils::getPathnameForControllerSpecs(), cut = folder + "/Cut.qcs";
    std::filesystem::create_directories(folder);
    // Both files get the same spec. resize_file below needs them written, so it relies on this
    // call returning only after its job has run.
    hub->getDispatcher().callBetweenPasses([&] {
      quarlo_base::MemoryManager* mm = hub->getDispatcher().mm();
      auto* spec = as<GridControllerSpec>(newControllerSpec(mm, quarlo_model::kClassicGridSetup));
      spec->name = spec->uuid = quarlo_base::String::newFromCString(mm, "Pads");
      spec->setMidiInputName(0, spec->name);
      spec->setMidiOutputName(0, spec->name);
      OverwideGridSpec::widen(*spec);
      for (const std::string& path : {cut, folder + "/Pads.qcs"}) KaleiFileUtils::writeControllerSpecFile(spec, path);
    });
    std::filesystem::resize_file(cut, std::filesystem::file_size(cut) / 2);
  }
  std::string topRowOnceItIs(const std::string& expected) {
    // The result is not looked at: after a timeout the row is returned as it stands, and the
    // caller's comparison prints it.
    within(20, [&] { return pads.wait(), pads.row(0) == expected; });
    return pads.row(0);
  }

  PluginLog log;
  // The factory below wraps this pointer in a unique_ptr and so gives it an owner; it must not do
  // so twice.
  platform::LocalMidi* midi = new platform::LocalMidi;
  std::vector<std::unique_ptr<EditedInstance>> plugins;
  PadDevice pads{*midi, PadDevice::Classic, "Pads", [this] {
                   for (const auto& plugin : plugins) plugin->render(64);
                 }};
  // Comes last because its factory uses pads and midi. Holding it keeps the dispatcher while
  // instances come and go.
  const std::shared_ptr<quarlo_model::PluginDispatcher> hub =
      quarlo_model::PluginDispatcher::get(quarlo_model::kVstProduct, [this] {
        pads.plugIn();
        return quarlo_model::Surroundings{{}, std::unique_ptr<platform::MidiSystem>(midi), {}};
      });
};

TEST_F(SharedPads, EachColumnFollowsTheStatesThatItsInstanceIsGiven) {
  writeSetUps();
  const std::vector<uint8_t> sequence = stateOfStackWith(kSequence), nothing = stateOfStackWith(0);
  const auto settle = [&] {
    for (int round = 0; round < 8; ++round) pads.wait(), hub->getDispatcher().callBetweenPasses([] {});
  };
  // Settling after each instance lets its arrival be handled before the next one, as the columns
  // are expected in the order of plugins.
  for (int i = 0; i < 3; ++i) plugins.push_back(std::make_unique<EditedInstance>()), settle();
  for (const auto& plugin : plugins) ASSERT_TRUE(plugin->instance->setState(sequence));
  ASSERT_EQ(topRowOnceItIs("RRR....."), "RRR.....");

  pads.tap(0, 1);
  ASSERT_EQ(topRowOnceItIs("AAAAGAAA"), "AAAAGAAA");
  // Column 1 belongs to plugins[1], so only the middle R goes out.
  ASSERT_TRUE(plugins[1]->instance->setState(nothing));
  EXPECT_EQ(topRowOnceItIs("R.R....."), "R.R.....") << "the page has gone with its module";
  plugins.erase(plugins.begin());
  EXPECT_EQ(topRowOnceItIs(".R......"), ".R......") << "the others move up";
  // Members are destroyed in reverse order, hub and pads before plugins, so the instances are
  // released here while both still exist.
  plugins.clear();
}

}  // namespace
}  // namespace quarlo_plugin

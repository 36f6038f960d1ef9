/*
 * Turns the buses of a unit into the list of input and output layouts offered for it and compares
 * that list with a table. Each offered layout becomes one line of text, so a failure shows the
 * names, channel counts and order at once. The order is part of the result.
 */
#include "model/rack/device/module_io_config.h"

#include "support/domain_fixture.h"

namespace quarlo_model {
namespace {

class IoConfigs : public DomainFixture {
 protected:
  // "description = channels of the inputs > channels of the outputs"
  std::vector<std::string> offered(const platform::UnitBuses& buses) {
    std::vector<std::string> all;
    const ArrayList* list = buildIoConfigList(mm(), buses);
    for (size_t i = 0; i < list->size(); ++i) {
      const auto* config = list->get<ModuleIoConfig>(i);
      std::string text = config->desc->str() + " = ";
      // One digit for each bus: "22>222" is two stereo inputs and three stereo outputs. Nothing
      // before the sign means no input bus at all, while "0>2" has one input bus with no channels.
      for (size_t k = 0; k < config->numAudioInputBusses(); ++k)
        text += std::to_string(config->numChannelsForAudioInputBus(k));
      text += ">";
      for (size_t k = 0; k < config->numAudioOutputBusses(); ++k)
        text += std::to_string(config->numChannelsForAudioOutputBus(k));
      all.push_back(text);
    }
    return all;
  }
};

TEST_F(IoConfigs, FollowFromTheBusesOfAUnit) {
  using Channels = std::vector<platform::UnitBuses::Channels>;
  using Texts = std::vector<std::string>;
  const struct {
    unsigned inputs, outputs;
    bool canSetInputs, canSetOutputs;
    // Pairs of input and output channels as the unit reports them. Without a value it reports
    // none, and with one bus on each side both stereo and mono are offered. A pair such as {0, -8}
    // stands for a total: eight channels make four stereo outputs, although the unit has one
    // output bus.
    std::optional<Channels> channels;
    // Buses are mono or stereo, so {3, 3} offers nothing, while {4, 6} with buses that can be set
    // is split into two stereo inputs and three stereo outputs. Mono comes before stereo for {1,
    // 2} and {1, 1}, whatever their order in the report.
    Texts offered;
  } kCases[] = {
      {1, 1, false, false, Channels{{2, 2}}, {"1 Stereo Input, 1 Stereo Output = 2>2"}},
      {1,
       1,
       false,
       false,
       Channels{{1, 2}, {1, 1}},
       {"1 Mono Input, 1 Mono Output = 1>1", "1 Mono Input, 1 Stereo Output = 1>2"}},
      {1, 1, false, false, Channels{{3, 3}}, {}},
      {1, 1, false, false, {}, {"1 Stereo Input, 1 Stereo Output = 2>2", "1 Mono Input, 1 Mono Output = 1>1"}},
      {0, 3, false, false, {}, {"No Input, 3 Stereo Outputs = >222"}},
      {0, 1, false, false, Channels{{0, 2}}, {"No Input, 1 Stereo Output = 0>2"}},
      {0, 1, false, false, Channels{{0, -8}}, {"No Input, 4 Stereo Outputs = >2222"}},
      {0, 2, false, false, Channels{{0, 1}}, {"No Input, 2 Mono Outputs = >11"}},
      {0, 4, false, true, Channels{{0, -2}}, {"No Input, 1 Stereo Outputs = >2", "No Input, 4 Stereo Outputs = >2222"}},
      {1,
       1,
       true,
       true,
       Channels{{-2, -2}},
       {"2 Mono Inputs & Outputs = 11>11", "1 Stereo Inputs & Outputs = 2>2", "1 Stereo Input, 1 Stereo Output = 2>2"}},
      {2, 2, false, false, Channels{{-1, 2}}, {"2 Stereo Inputs, 2 Stereo Outputs = 22>22"}},
      {1, 3, false, false, Channels{{-1, 2}}, {"1 Mono Inputs, 3 Stereo Outputs = 1>222"}},
      {1, 1, true, true, Channels{{4, 6}}, {"2 Stereo Inputs, 3 Stereo Outputs = 22>222"}},
      {0, 0, false, false, Channels{{0, 0}}, {}},
  };
  domain->setLogLevel(quarlo_base::kLogPanic);
  for (const auto& c : kCases)
    EXPECT_EQ(offered({c.inputs, c.outputs, c.canSetInputs, c.canSetOutputs, c.channels}), c.offered);
}

}  // namespace
}  // namespace quarlo_model

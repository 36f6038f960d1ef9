/*
 * Turns what a hosted unit says of its buses into a list of layouts to choose from.
 * buildIoConfigList() hands each channel declaration to createFromAuChannelInfo(), which appends
 * none, one or several layouts, or goes by the bus counts alone if there are no declarations; at
 * the end it reverses the list. Each layout holds a list of channel counts per direction, and
 * these are read through countOf() and channelsOf(), which bound whatever the lists contain.
 */
#include "model/rack/device/module_io_config.h"

#include <algorithm>

#include "model/runtime/base/values.h"

namespace quarlo_model {

using quarlo_base::Integer;

namespace {

// No buses give null instead of an empty list; countOf() and channelsOf() both take null as
// nothing there.
ArrayList* busses(MemoryManager* mm, unsigned count, unsigned channels) {
  if (!count) return nullptr;
  ArrayList* list = ArrayList::newArray(mm, count);
  for (unsigned i = 0; i < count; ++i) list->add(Integer::newInteger(mm, int(channels)));
  return list;
}

// A format with one placeholder leaves the second number unused. Longer results are cut to 63
// characters.
std::string text(const char* format, unsigned first, unsigned second = 0) {
  char characters[64];
  std::snprintf(characters, sizeof characters, format, first, second);
  return characters;
}

// What one declaration of a unit comes to. Declarations that fit no known kind of unit add nothing.
void createFromAuChannelInfo(ArrayList* list, const platform::UnitBuses& buses,
                             const platform::UnitBuses::Channels& channels) {
  MemoryManager* mm = list->mm();
  const int in = channels.in, out = channels.out;
  const unsigned inputs = buses.inputs, outputs = buses.outputs;
  const auto isEven = [](int n) { return n % 2 == 0; };
  // With 0 input channels this still makes one input bus, of no channels, whereas multi() with 0
  // inputs makes no input bus at all.
  const auto single = [&](unsigned inputChannels, unsigned outputChannels, const char* desc) {
    list->add(ModuleIoConfig::createForSingleBus(mm, desc, inputChannels, outputChannels));
  };
  const auto multi = [&](unsigned ins, unsigned inputChannels, unsigned outs, unsigned outputChannels,
                         const std::string& desc) {
    list->add(ModuleIoConfig::createForMultiBus(mm, desc, ins, inputChannels, outs, outputChannels));
  };
  const auto onlyStereoOutputs = [&](unsigned count) {
    multi(0, 0, count, 2, text("No Input, %u Stereo Outputs", count));
  };
  const auto fail = [&] { list->error("ModuleIoConfig, unexpected channel config: numIn: %d numOut: %d\n", in, out); };

  if (inputs == 0 && outputs == 0) return fail();
  // The unit can't change its number of outputs. With several buses, out is the width of each;
  // with one bus, an even number other than 2 is split into stereo pairs, so 8 or -8 becomes 4
  // stereo outputs.
  if (inputs == 0 && !buses.canSetOutputs) {
    if (outputs > 1) {
      if (out == 2) return onlyStereoOutputs(outputs);
      return out == 1 ? multi(0, 0, outputs, 1, text("No Input, %u Mono Outputs", outputs)) : fail();
    }
    if (out == 2) return single(0, 2, "No Input, 1 Stereo Output");
    if (out == 1) return single(0, 1, "No Input, 1 Mono Output");
    return out && isEven(out) ? onlyStereoOutputs(unsigned(std::abs(out) / 2)) : fail();
  }
  if (inputs == 0) {
    if (out == 2) {
      single(0, 2, "No Input, 1 Stereo Output");
      // Without inputs their width goes unused, as busses() returns null for a count of 0.
      return multi(0, 2, outputs, 2, text("No Input, %u Stereo Outputs", outputs));
    }
    // From here a negative even number is a total of channels to be split: one bus and out = -16
    // give the single stereo output first, then 8 stereo outputs.
    if (out >= 0 || !isEven(out)) return fail();
    outputs == 1 ? single(0, 2, "No Input, 1 Stereo Output") : onlyStereoOutputs(outputs);
    return onlyStereoOutputs(unsigned(-out / 2));
  }
  if (outputs == 0) return fail();
  if (!buses.canSetInputs && !buses.canSetOutputs) {
    if (inputs == 1 && outputs == 1) {
      if (in == 1 && out == 1) return single(1, 1, "1 Mono Input, 1 Mono Output");
      if (in == 2 && out == 2) return single(2, 2, "1 Stereo Input, 1 Stereo Output");
      return in == 1 && out == 2 ? single(1, 2, "1 Mono Input, 1 Stereo Output") : fail();
    }
    // An input of -1 goes with either width of output. The inputs then take the width of the
    // outputs: with two buses each way, -1 and 2 become 2 stereo inputs and 2 stereo outputs.
    const bool anyInput = in == -1, mono = out == 1, stereo = out == 2;
    if ((in == 1 && mono) || (in == 2 && stereo) || (anyInput && (mono || stereo))) {
      // One input with three outputs passes only if both widths are equal; otherwise it falls
      // through to the mono input with stereo outputs below.
      if (in == out || inputs != 1 || outputs != 3) {
        const unsigned width = unsigned(out);
        return multi(
            inputs, width, outputs, width,
            text(mono ? "%u Mono Inputs, %u Mono Outputs" : "%u Stereo Inputs, %u Stereo Outputs", inputs, outputs));
      }
    }
    if (inputs == 1 && outputs == 3) return multi(1, 1, 3, 2, text("%u Mono Inputs, %u Stereo Outputs", 1, 3));
    return list->error("ModuleIoConfig, (kkk) unexpected channel config: numIn: %d numOut: %d\n", in, out);
  }
  // After this both numbers are even and not 0, so the halving below leaves no remainder, and -1
  // can't get through.
  if (inputs != 1 || outputs != 1 || !buses.canSetInputs || !buses.canSetOutputs || !in || !out || !isEven(in) ||
      !isEven(out))
    return fail();
  // Positive numbers are exact totals: 2 in and 8 out give 1 stereo input and 4 stereo outputs.
  if (in > 0 && out > 0) {
    return multi(unsigned(in / 2), 2, unsigned(out / 2), 2,
                 text("%u Stereo Inputs, %u Stereo Outputs", unsigned(in / 2), unsigned(out / 2)));
  }
  if (in > 0 || out > 0) return fail();
  // Negative numbers are split both into pairs and into single channels: -16 and -16 give one
  // stereo bus each way, then 8 stereo buses each way, then 16 mono ones.
  const auto ins = unsigned(-in), outs = unsigned(-out), pairs = ins / 2;
  if (in == out) {
    single(2, 2, "1 Stereo Input, 1 Stereo Output");
    multi(pairs, 2, pairs, 2, text("%u Stereo Inputs & Outputs", pairs));
    return multi(ins, 1, outs, 1, text("%u Mono Inputs & Outputs", ins));
  }
  multi(pairs, 2, pairs, 2, text("%u Stereo Inputs & %u Stereo Outputs", pairs, pairs));
  multi(ins, 1, outs, 1, text("%u Mono Inputs & %u Mono Outputs", ins, outs));
}

}  // namespace

ModuleIoConfig* ModuleIoConfig::createForMultiBus(MemoryManager* mm, std::string_view desc, unsigned inputs,
                                                  unsigned inputChannels, unsigned outputs, unsigned outputChannels) {
  ModuleIoConfig* config = make(mm);
  config->desc = String::newFromCString(mm, desc);
  config->audioInputBusses = busses(mm, inputs, inputChannels);
  config->audioOutputBusses = busses(mm, outputs, outputChannels);
  return config;
}

// A port and a parameter go with each bus, and their numbers leave room for so many.
size_t ModuleIoConfig::countOf(const ArrayList* busses) {
  constexpr size_t kMostBusses = 64;
  return busses ? std::min(busses->size(), kMostBusses) : 0;
}

// A missing list or entry counts as 0 channels. The clamp keeps stored values within 0 to 2, so -1
// becomes 0 and 6 becomes 2.
unsigned ModuleIoConfig::channelsOf(const ArrayList* busses, size_t index) {
  const auto* channels = busses ? busses->get<Integer>(index) : nullptr;
  return channels ? unsigned(std::clamp(channels->getIntValue(), 0, 2)) : 0;
}

ArrayList* buildIoConfigList(MemoryManager* mm, const platform::UnitBuses& buses) {
  ArrayList* list = ArrayList::newArray(mm, 8);
  // Declarations go before bus counts: if they are present but empty, the list stays empty and the
  // defaults below are not used.
  if (buses.channels) {
    for (const auto& channels : *buses.channels) createFromAuChannelInfo(list, buses, channels);
  } else if (buses.inputs == 1 && buses.outputs == 1) {
    list->add(ModuleIoConfig::createForSingleBus(mm, "1 Mono Input, 1 Mono Output", 1, 1));
    list->add(ModuleIoConfig::createForSingleBus(mm, "1 Stereo Input, 1 Stereo Output", 2, 2));
  } else if (buses.inputs == 0 && buses.outputs) {
    list->add(ModuleIoConfig::createForMultiBus(mm, text("No Input, %u Stereo Outputs", buses.outputs), 0, 0,
                                                buses.outputs, 2));
  } else {
    list->error("GenericAuMod, unexpected bus config: numIn: %u numOut: %u\n", buses.inputs, buses.outputs);
  }
  ArrayList* reversed = ArrayList::newArray(mm, list->size());
  // The test comes before the decrement, so the unsigned index ends at 0 without wrapping. For -16
  // and -16 the 16 mono buses thus come first and the single stereo bus last.
  for (size_t i = list->size(); i-- > 0;) reversed->add(list->get(i));
  return reversed;
}

}  // namespace quarlo_model

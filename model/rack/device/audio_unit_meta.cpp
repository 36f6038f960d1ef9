/*
 * Stores, sorts and names the plug-ins that can be hosted. The naming rests on one helper that
 * joins the three codes of a ComponentId, given a function that spells a single code. Reference
 * strings pick the spelling by maker and by characters, and because files hold them, a changed
 * result would no longer match what was saved.
 */
#include "model/rack/device/audio_unit_meta.h"

#include <cstdio>

namespace quarlo_model {

void AudioUnitMeta::fields(Fields& f) {
  f.segment();
  f.u32(component.type);
  f.u32(component.subtype);
  f.u32(component.manufacturer);
  f.ref(name);
  f.requiredSoFar();
  f.ref(pluginName);
  f.ref(manufName);
  f.u32(flags);
  f.u64(version);
  f.ref(ioConfigList);
}

Object* AudioUnitMeta::clone() {
  AudioUnitMeta* clone = copy();
  clone->ioConfigList = nullptr;
  return clone;
}

int AudioUnitMeta::compareTo(const Object* object) const {
  const auto* other = dynamic_cast<const AudioUnitMeta*>(object);
  // 0 can also mean that there was nothing to compare, so do not take it for equality.
  if (!other || !manufName || !other->manufName) return 0;
  if (const int order = manufName->compareTo(other->manufName)) return order;
  return pluginName && other->pluginName ? pluginName->compareTo(other->pluginName) : 0;
}

// Reference strings ---------------------------------------------------------------------------------------------------

namespace {
// The highest byte comes first, so 0x61756D75 reads "aumu".
std::string charactersOf(uint32_t code) { return {char(code >> 24), char(code >> 16), char(code >> 8), char(code)}; }
std::string joined(const ComponentId& id, const char* separator, std::string (*textOf)(uint32_t)) {
  return textOf(id.type) + separator + textOf(id.subtype) + separator + textOf(id.manufacturer);
}
std::string backwards(uint32_t code) { return charactersOf(__builtin_bswap32(code)); }
std::string escapedBackwards(uint32_t code) { return quarlo_base::String::OSTypeToStr(__builtin_bswap32(code)); }
}  // namespace

bool AudioUnitMeta::compDescHasOddChars(const ComponentId& id) {
  for (const char c : joined(id, "", charactersOf))
    if (c < 0x20 || c > 0x7E) return true;
  return false;
}

std::string AudioUnitMeta::getRefStringForCompDesc(const ComponentId& id) {
  // Makers whose codes have always been written as numbers.
  constexpr uint32_t kNumberedMakers[] = {typeCode("HpNo"), typeCode("PiMa"), 0x4E565461};
  for (const uint32_t maker : kNumberedMakers) {
    if (id.manufacturer != maker) continue;
    char text[32];
    // Numbers are in hex without leading zeros: an "aumu" of subtype 0x41 by "HpNo" gives
    // "aumu_41_48704e6f". Each type other than "aumu" is written as "aufx". The longest result has
    // 22 characters, so the buffer is large enough.
    std::snprintf(text, sizeof text, "%s_%x_%x", id.type == typeCode("aumu") ? "aumu" : "aufx", id.subtype,
                  id.manufacturer);
    return text;
  }
  if (!compDescHasOddChars(id)) return joined(id, "_", charactersOf);
  quarlo_base::print("WARN: odd chars found in AU comp descr!\n");
  // One odd character in any code puts all three into the escaped form.
  return joined(id, "_", escapedBackwards);
}

std::string AudioUnitMeta::CompDescToString(const ComponentId& id) { return joined(id, ":", backwards); }

}  // namespace quarlo_model

/*
 * Keeps a synth's choice of sound bank in its state. Loading hands a changed path to loadBank() of
 * the derived class, and bankPath_ follows only once that has succeeded, so it goes on naming the
 * bank in use after a failure.
 */
#include "platform/units/bank_synth.h"

namespace platform {

namespace {
constexpr const char *kBankKey = "bank", *kBankRequiredKey = "bank required";
}  // namespace

// The path goes as bytes: not every one is text that XML can hold.
std::string BankSynth::stateWithBank(const std::string& path, IfUnreadable ifUnreadable) {
  PropertyList state = emptyStateOf(kId, "");
  state[kBankKey] = PropertyData(path.begin(), path.end());
  if (ifUnreadable == kRefuse) state[kBankRequiredKey] = true;
  return propertyListText(state).value_or("");
}

bool BankSynth::saveState(PropertyList& state) {
  state[kBankKey] = PropertyData(bankPath_.begin(), bankPath_.end());
  return true;
}

bool BankSynth::loadState(const PropertyList& state) {
  const auto entry = state.find(kBankKey);
  const auto* bytes = entry == state.end() ? nullptr : std::get_if<PropertyData>(&entry->second);
  std::string path = bytes ? std::string(bytes->begin(), bytes->end()) : "";
  if (path == bankPath_) return true;
  // An empty path loads the built-in bank yet stays empty in bankPath_. After a failure the mere
  // presence of the required key decides, not its value.
  if (!loadBank(path.empty() ? kBuiltInBank : path)) return !state.contains(kBankRequiredKey);
  bankPath_ = std::move(path);
  return true;
}

}  // namespace platform

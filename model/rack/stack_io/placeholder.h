#pragma once
#include <algorithm>
#include <string_view>

#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

enum PlaceholderType : uint32_t { kNoteSequencerSlot = 1, kSoundSourceSlot = 2, kEffectSlot = 3 };

// In place of the index of a new module: its stack finds one where it is of use. If the musician has chosen a neighbour
// that it shall precede, the second index is the id of that module: places change while a plug-in opens.
inline constexpr int kWhereItBelongs = -2;

// What takes the place of a hint: types by name, and hosted units by a part of theirs.
struct HintSlot {
  std::span<const std::string_view> types, parts;
  bool takes(std::string_view refString) const {
    return std::ranges::find(types, refString) != types.end() ||
           std::ranges::any_of(parts, [&](auto part) { return refString.find(part) != refString.npos; });
  }
};
const HintSlot& hintSlot(uint32_t placeholderType);

// A free slot of a stack, for the kind of module that the musician is asked to drag there.
class Placeholder final : public ModuleType<Placeholder> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("phld"), "Placeholder", "Placeholder"},
                                     "Placeholder",
                                     "Qz05_Placeholder",
                                     nullptr,
                                     "PlaceholderRouting"};
  static constexpr auto kParams = kNoParams;
  static constexpr std::span<const PortDecl> kPorts{};
  static constexpr unsigned kPropPlaceholderType = 1020;

  void fields(Fields& f) override {
    StandardModule::fields(f);
    f.segment();
    f.u32(placeholderType);
    f.requiredSoFar();
  }
  void copyFrom(Object* source) override {
    StandardModule::copyFrom(source);
    if (const auto* other = dynamic_cast<Placeholder*>(source)) placeholderType = other->placeholderType;
  }
  void initSelf() override {
    StandardModule::initSelf();
    setIsRemoteable(false);
  }
  Object* getProperty(unsigned id, int index, Object* arg) override {
    return id == kPropPlaceholderType ? Integer::newInteger(mm(), int(placeholderType))
                                      : StandardModule::getProperty(id, index, arg);
  }
  void setProperty(unsigned id, int index, Object* value, Object* arg) override {
    if (id != kPropPlaceholderType) return StandardModule::setProperty(id, index, value, arg);
    if (const auto* number = dynamic_cast<Integer*>(value)) placeholderType = uint32_t(number->getIntValue());
  }

  uint32_t placeholderType = 0;
};

}  // namespace quarlo_module

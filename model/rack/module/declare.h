#pragma once
#include <array>
#include <cstddef>
#include <span>

#include "model/rack/module/module_meta.h"

namespace quarlo_model {

// A module type as tables: what differs between types is a row, not code. See ModuleType for a whole one.
struct ModuleDecl : ClassInfo {
  const char* title;      // shown to the musician
  const char* refString;  // the type in files; never changes
  const char* uiName =
      nullptr;  // "PitchBender": its panel is PitchBenderProto, its editor KCPitchBenderCtlr; null: the class's name
  const char* routingUiName = nullptr;  // the same for a second panel
  const char* editorName = nullptr;     // "GroupIn": KCGroupInCtlr edits it, whatever its panel is called

  constexpr ModuleDecl editedBy(const char* editor) const {
    ModuleDecl changed = *this;
    changed.editorName = editor;
    return changed;
  }
};

struct ParamDecl {
  unsigned id;
  const char* name;
  ParamType type;
  unsigned flags;
  unsigned numIndexedItems;
  float minValue, maxValue, initialValue;  // exact for the integers that declarations hold
  const char* group = nullptr;
  int probabilityOfRnd = 100;
  const char* internalName = nullptr;
  bool perStep = false;

 private:
  template <class T>
  constexpr ParamDecl with(T ParamDecl::*member, T value) const {
    ParamDecl changed = *this;
    changed.*member = value;
    return changed;
  }

 public:
  // What only some rows have: intParam(...).internal("Sub Mute").randomized(30)
  constexpr ParamDecl internal(const char* text) const { return with(&ParamDecl::internalName, text); }
  constexpr ParamDecl inGroup(const char* text) const { return with(&ParamDecl::group, text); }
  constexpr ParamDecl lane() const { return with(&ParamDecl::perStep, true); }
  constexpr ParamDecl randomized(int percent) const { return with(&ParamDecl::probabilityOfRnd, percent); }
};

constexpr ParamDecl intParam(unsigned id, const char* name, unsigned flags, int min, int max, int initial,
                             unsigned items = 0) {
  return {id, name, kIntParam, flags, items, float(min), float(max), float(initial)};
}
constexpr ParamDecl floatParam(unsigned id, const char* name, unsigned flags, float min, float max, float initial,
                               unsigned items = 0) {
  return {id, name, kFloatParam, flags, items, min, max, initial};
}
// The connections of a port.
constexpr ParamDecl portParam(unsigned id, const char* name, unsigned portId, unsigned extraFlags = 0) {
  return {id, name, kPortRefListParam, kPfList | kPfStartsEmpty | extraFlags, 1, float(portId), 0, 0};
}

struct PortDecl {
  const char* name;
  PortType type;
  PortMode mode;
  unsigned portId;
  unsigned paramId;
  unsigned numChannels = 1;
  unsigned subType = kPlainSignal;
  unsigned flags = 0;
  bool bus = false;  // made as a BusPort

  constexpr PortDecl hidden() const {  // among the cables: it is chosen from a menu
    PortDecl changed = *this;
    changed.flags |= kPortHidden;
    return changed;
  }
};
constexpr PortDecl busPort(const char* name, PortType type, PortMode mode, unsigned portId, unsigned paramId,
                           unsigned flags = 0) {
  return {name, type, mode, portId, paramId, 1, 0, flags, true};
}

// A base type's parameters, then a type's own. That order is what makes the offsets of a family the same everywhere.
template <size_t N, size_t M>
constexpr std::array<ParamDecl, N + M> extend(const std::array<ParamDecl, N>& base, const ParamDecl (&own)[M]) {
  std::array<ParamDecl, N + M> all{};
  for (size_t i = 0; i < N; ++i) all[i] = base[i];
  for (size_t i = 0; i < M; ++i) all[N + i] = own[i];
  return all;
}
inline constexpr std::array<ParamDecl, 0> kNoParams{};

// Inherited rows that a type needs otherwise. They keep their places, so the base's code finds them; an id that the
// table lacks does not compile.
//   amend(Base::kParams, kKey, [](ParamDecl& key) { key.numIndexedItems = 16; })
//   amend(Base::kParams, {intParam(kKey, "Key", kPfNotify, 0, 11, 0, 16), ...})
template <size_t N, class Change>
constexpr std::array<ParamDecl, N> amend(std::array<ParamDecl, N> params, unsigned id, Change change) {
  for (size_t i = N; i-- > 0;) {
    if (params[i].id != id) continue;
    const unsigned flags = params[i].flags;
    change(params[i]);
    if ((flags ^ params[i].flags) & kPfNoPreset) throw "the offsets of the rows after it would move";
    return params;
  }
  throw "no such parameter";
}
template <size_t N, size_t M>
constexpr std::array<ParamDecl, N> amend(std::array<ParamDecl, N> params, const ParamDecl (&rows)[M]) {
  for (const ParamDecl& row : rows) params = amend(params, row.id, [&](ParamDecl& old) { old = row; });
  return params;
}

// The place of a parameter among the values of a preset. An unknown id does not compile.
template <size_t N>
consteval unsigned offsetOf(const std::array<ParamDecl, N>& params, unsigned id) {
  unsigned offset = 0, found = ~0u;
  for (const ParamDecl& param : params) {
    if (param.flags & kPfNoPreset) continue;
    if (param.id == id) found = offset;
    ++offset;
  }
  if (found == ~0u) throw "no such parameter in presets";
  return found;
}

// Builds a description from its tables, for registerModuleMeta(). More rows can follow; end with setupParamMetaMap().
ModuleMeta* declareModule(const ModuleDecl&, std::span<const ParamDecl>, std::span<const PortDecl>);
void declareParam(ModuleMeta*, const ParamDecl&);
void declarePort(ModuleMeta*, const PortDecl&);

}  // namespace quarlo_model

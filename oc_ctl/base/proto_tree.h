#pragma once
#include <cstddef>

// The dispatcher's list of module types: two trees, each node a map.
namespace proto_tree {

enum NodeKey { Name = 0, TypeRef = 2, Children = 3 };
inline constexpr size_t kStandard = 0, kAdvanced = 1;
inline constexpr const char *kSynthGroup = "AudioUnit Synth", *kEffectGroup = "AudioUnit FX";  // of the hosted units

}  // namespace proto_tree

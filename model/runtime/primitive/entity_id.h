#pragma once
#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>

namespace quarlo_primitive {

// The address of an entity. All zero means none.
struct entityId {
  uint16_t domain = 0;  // of the domain that registered it
  uint16_t scope = 0;   // within that domain; 0 is the domain's own
  uint16_t type = 0;    // EntityType
  uint16_t id = 0;      // among those of its scope and type, counted from 1

  auto operator<=>(const entityId&) const = default;
  explicit operator bool() const { return domain || scope || type || id; }
  uint64_t word() const { return uint64_t(id) << 48 | uint64_t(type) << 32 | uint64_t(scope) << 16 | domain; }
};

// Kinds of entity; always below 10.
enum EntityType : uint16_t {
  kDomainEntity = 1,
  kModuleEntity = 2,
  kStackEntity = 3,
  kProjectEntity = 4,
  kPointerEntity = 5,
  kRemoteEntity = 6
};

// The entity of a domain itself.
constexpr entityId domainEntity(unsigned domain) { return {uint16_t(domain), 0, kDomainEntity, 1}; }

}  // namespace quarlo_primitive

template <>
struct std::hash<quarlo_primitive::entityId> {
  size_t operator()(const quarlo_primitive::entityId& e) const {
    const uint64_t h = e.word() * 0x9E3779B97F4A7C15u;
    return h ^ (h >> 32);
  }
};

#pragma once
#include "model/remote/controller_spec.h"

namespace quarlo_model {

// The kinds of set-ups. Files have the number.
struct SetupType {
  unsigned type;
  const char* name;
  const char* fileWord;                               // the names of its files begin with it
  ControllerSpec* (*make)(MemoryManager*) = nullptr;  // a new set-up with its default controls; null: only from files
  bool needsOscPort = false;                          // it is given the next free port
  bool isOffered = true;                              // among the new ones that a user chooses from
  const char* preference = nullptr;                   // a setting that must be on, or not 0, for that
};
std::span<const SetupType> setupTypes();  // in the order in which they are offered

ControllerSpec* newControllerSpec(MemoryManager*, unsigned type);  // null: there is no such kind

}  // namespace quarlo_model

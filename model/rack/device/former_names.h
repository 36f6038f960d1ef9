#pragma once
#include <string>

#include "model/rack/device/midi_endpoint.h"
#include "model/runtime/base/hash_map.h"

namespace quarlo_model {

// Under PipeWire, devices were once stored with their socket: "Midi-Bridge MAKER at usb-0000:00:14-0-2 ... NAME".
inline bool isFormerName(std::string_view stored, std::string_view now) {
  return stored.starts_with("Midi-Bridge ") && stored.ends_with(" " + std::string(now));
}

// The device that was stored by that name; null: it is away.
template <class Endpoint>
Endpoint* findStored(const quarlo_base::HashMap& endpoints, std::string_view name) {
  auto* found = endpoints.get<Endpoint>(name);
  if (!found)
    endpoints.forEach([&](Object*, Object* value) {
      auto* endpoint = dynamic_cast<Endpoint*>(value);
      if (endpoint && endpoint->portName && isFormerName(name, endpoint->portName->view())) found = endpoint;
    });
  return found;
}

}  // namespace quarlo_model

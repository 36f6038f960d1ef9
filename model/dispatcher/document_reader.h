#pragma once
#include "model/dispatcher/dispatcher.h"

namespace quarlo_model {

// Documents come with a scope of their own, ready to be moved to that of a parent, and know where their files lie.
// Null, with a line in the log: there is no such file, or it holds something else.
Session* readSession(Dispatcher&, const std::string& path);  // null: the user has been told why
// A kept state, in the place of the project of that path ("": never saved): it has not been saved there yet.
Session* readRecoveredSession(Dispatcher&, const std::string& file, const std::string& path);
Group* readGroup(Dispatcher&, const std::string& path);
Group* readPluginState(Dispatcher&, std::span<const uint8_t>);  // what a host kept for a plug-in
StandardModule* readModule(Dispatcher&, const std::string& path);

}  // namespace quarlo_model

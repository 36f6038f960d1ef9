#pragma once
#include <map>
#include <string>
#include <vector>

class KCRackCtlr;
namespace quarlo_model {
class ParamMeta;
class Session;
}  // namespace quarlo_model

// Whether it stays as it was set: no order, no measurement, nothing that moves while the module plays.
bool isSetting(const quarlo_model::ParamMeta&);

// Where a control or the list of presets shows something else than the engine has: a text by place.
std::map<std::string, std::string> disagreements(KCRackCtlr&, quarlo_model::Session&);

// The reference strings of all module types that the library offers.
std::vector<std::string> offeredModuleTypes();

/*
 * Turns the constant tables of a module type into a ModuleMeta made in currentMemory. The texts
 * come first, then the parameter and port rows in table order, and the parameter map is set up
 * last, once the rows are in.
 */
#include "model/rack/module/declare.h"

#include "model/rack/module/bus_port_meta.h"

namespace quarlo_model {

namespace {
// Null stays null, so a column left out gives no String rather than an empty one.
String* text(const char* characters) {
  return characters ? String::newFromCString(currentMemory, characters) : nullptr;
}
}  // namespace

ModuleMeta* declareModule(const ModuleDecl& decl, std::span<const ParamDecl> params, std::span<const PortDecl> ports) {
  ModuleMeta* meta = ModuleMeta::newModuleMeta(currentMemory);
  const std::string uiName = decl.uiName ? decl.uiName : decl.name;
  meta->moduleTitle = text(decl.title);
  meta->shortName = text(decl.shortName);
  meta->refString = text(decl.refString);
  meta->interfaceBuilderFilename = text((uiName + "Proto").c_str());
  // editorName replaces only the controller's part: uiName "Fader" with editorName "GroupIn" gives
  // FaderProto and KCGroupInCtlr.
  meta->controllerClassName = text(("KC" + (decl.editorName ? decl.editorName : uiName) + "Ctlr").c_str());
  if (decl.routingUiName) {
    meta->routingIBFilename = text((std::string(decl.routingUiName) + "Proto").c_str());
    meta->routingCtlrClassName = text(("KC" + std::string(decl.routingUiName) + "Ctlr").c_str());
  }
  // offsetOf() counts in table order, so the rows must be added in that order too.
  for (const ParamDecl& param : params) declareParam(meta, param);
  for (const PortDecl& port : ports) declarePort(meta, port);
  meta->setupParamMetaMap();
  return meta;
}

void declareParam(ModuleMeta* meta, const ParamDecl& decl) {
  ParamMeta* param = ParamMeta::newParamMeta(currentMemory, decl.name, decl.id);
  param->type = decl.type;
  param->flags = decl.flags;
  param->numIndexedItems = decl.numIndexedItems;
  // Rows hold floats, but only kFloatParam keeps them: the port id 3 that portParam() stores as
  // 3.0 becomes the integer 3.
  const auto value = [&](float v) { return decl.type == kFloatParam ? ParamValue(v) : ParamValue(int(v)); };
  param->minValue = value(decl.minValue);
  param->maxValue = value(decl.maxValue);
  param->initialValue = value(decl.initialValue);
  param->internalName = text(decl.internalName);
  param->paramGroupName = text(decl.group);
  param->probabilityOfRnd = decl.probabilityOfRnd;
  param->perStep = decl.perStep;
  meta->addParamMeta(param);
}

void declarePort(ModuleMeta* meta, const PortDecl& decl) {
  // Both kinds take the columns below; a bus port's link fields stay 0 here.
  PortMeta* port = decl.bus ? BusPortMeta::newBusPortMeta(currentMemory) : PortMeta::newPortMeta(currentMemory);
  port->name = text(decl.name);
  port->portType = decl.type;
  port->portMode = decl.mode;
  port->portId = decl.portId;
  port->paramId = decl.paramId;
  port->numChannels = decl.numChannels;
  port->portSubType = decl.subType;
  port->flags = decl.flags;
  meta->addPortMeta(port);
}

}  // namespace quarlo_model

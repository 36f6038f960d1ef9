/*
 * Runs one of the platform's image filters as a module. The filter's own description supplies the
 * parameters of a module type, which is registered under the unit's reference string. Parameter
 * values travel to the filter in groups, and each rendered frame hands over the input pictures
 * before it asks for the result. The filter exists only from preProdSetup on; until then values
 * stay in the parameters, and initProductionData sends them all.
 */
#include "model/modules/video/ci_filter_module.h"

#include "model/modules/video/filter_params.h"
#include "model/rack/module/class_descriptions.h"
#include "model/rack/port/engine_buses.h"
#include "model/runtime/base/log.h"

namespace quarlo_module {

using platform::ImageFilters;

namespace {
// Filters that want a second picture from the start.
constexpr std::pair<std::string_view, const char*> kFallbackKeys[] = {{"TestFilter", "inputAltImage"},
                                                                      {"LumaKeyFilter", "inputKeyImage"}};
}  // namespace

// Looks in the registry first, so a second module with the same reference string shares the type.
// A filter that this machine lacks still gets a registered type, with the common parameters but
// none of the filter's, and the lookup finds that one from then on.
const ModuleMeta* CiFilterModule::describe(const ImageUnitMeta& unit) {
  if (const ModuleMeta* known = lookupModuleMetaByRef(unit.refString->view())) return known;
  const auto filter = ImageFilters::current().describe(unit.filterName->view());
  const quarlo_base::HeapScope heap;
  ModuleDecl decl = kClass;
  decl.refString = unit.refString->getCString();
  decl.shortName = filter ? filter->displayName.c_str() : unit.filterName->getCString();
  ModuleMeta* meta = declareModule(decl, kParams, {});
  if (filter) {
    filter_params::declare(meta, *filter);
  } else {
    quarlo_base::logLine(quarlo_base::kLogError, "CiFilterMod: illegal filter name: %s\n", decl.shortName);
  }
  registerModuleMeta(meta);
  registerClassDescription(kClass.typeCode, meta);
  return meta;
}

CiFilterModule* CiFilterModule::newModule(MemoryManager* mm, ImageUnitMeta* unit) {
  CiFilterModule* module = make(mm);
  module->init();
  module->unit_ = unit;
  module->initWithMeta(describe(*unit));
  return module;
}

void CiFilterModule::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.ref(unit_);
}

void CiFilterModule::wasRead() {
  // describe reads both strings without a check, so a unit that came from a file without one of
  // them is dropped.
  if (unit_ && !(unit_->filterName && unit_->refString)) unit_ = nullptr;
  // The type of a module read from a file may not be registered yet; this is done before the base
  // class goes on.
  if (unit_) describe(*unit_);
  ModuleType::wasRead();
}

void CiFilterModule::copyFrom(Object* source) {
  ModuleType::copyFrom(source);
  unit_ = cloneOf(as<CiFilterModule>(source)->unit_);
}

void CiFilterModule::preProdSetup(EngineContext* context) {
  ModuleType::preProdSetup(context);
  const char* filterName = unit_ ? unit_->filterName->getCString() : "";
  filter_ = ImageFilters::current().make(filterName);
  // With filter_ left null, pushGroup does nothing and renderImage answers null unless the module
  // is bypassed.
  if (!filter_) return error("CiFilterMod: can't find filter: %s\n", filterName);
  fallback_ = ImageFilters::current().resource("Texture", "jpg");
  // These two get the fallback now; other picture inputs get theirs in renderImage.
  for (const auto& [wantedBy, key] : kFallbackKeys)
    if (wantedBy == filterName) filter_->setPicture(key, fallback_);
}

void CiFilterModule::initProductionData() {
  ModuleType::initProductionData();
  pushAllGroups();  // those of a file are not the filter's initial values
}

std::optional<StandardModule::InsertPorts> CiFilterModule::insertPorts() const {
  // A filter that lacks a video input or output can't be inserted into a chain, and its missing
  // port must not be asked for below.
  if (!getNumPorts(kVideoPort, kInputPort) || !getNumPorts(kVideoPort, kOutputPort)) return {};
  return InsertPorts{getPort(kVideoPort, kInputPort, kMainPort)->getPortMeta()->paramId,
                     getPort(kVideoPort, kOutputPort, kMainPort)->getPortMeta()->paramId, kVideoPort};
}

// Values --------------------------------------------------------------------------------------------------------------

void CiFilterModule::paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) {
  ModuleType::paramWasSet(id, index, oldValue, newValue);
  const ParamMeta* param = getModuleMeta()->getParamMetaForParamId(id);
  // The change is sent only for parameters flagged as filter values, and as the whole group: after
  // a change to one number of a colour, say, the filter gets all of them.
  if (param && param->flags & filter_params::kPfFilterValue) pushGroup(*param);
}

void CiFilterModule::presetWasSet(unsigned n) {
  ModuleType::presetWasSet(n);
  pushAllGroups();
}

void CiFilterModule::pushAllGroups() {
  for (const ParamMeta* param : getModuleMeta()->paramMetas())
    if (param->leadParamId == param->paramId) pushGroup(*param);
}

// Works from any member of a group: the values are read from the lead onwards, so the ids of a
// group must follow one another. The key comes from the member at hand, so all of them need the
// same internal name.
void CiFilterModule::pushGroup(const ParamMeta& member) {
  if (!filter_) return;
  std::array<float, filter_params::kLargestGroup> numbers{};
  const unsigned size = filter_params::groupSize(member.subType);
  for (unsigned i = 0; i < size; ++i) numbers[i] = getFloatParamById(member.leadParamId + i);
  const std::string_view key = member.getInternalName()->view();
  if (member.subType == filter_params::kTransform) {
    filter_->setTransform(key, filter_params::transformOf(numbers));
  } else {
    // Cut to the group's size, so that the unused zeros at the end of the array don't reach the
    // filter.
    filter_->setNumbers(key, std::span(numbers).first(size));
  }
}

// Pictures ------------------------------------------------------------------------------------------------------------

platform::Picture CiFilterModule::renderImage(unsigned) {
  // Comes before the test for a filter, so a bypassed module passes its picture on even when this
  // machine lacks the filter.
  if (bypassed()) return pictureAtInput(kMainPort);
  if (!filter_) return nullptr;
  for (unsigned id = 0; id < getNumPorts(kVideoPort, kInputPort); ++id) {
    const platform::Picture picture = pictureAtInput(id);
    // The name of the port is the filter's key for that picture. An input without a picture is set
    // to the fallback in every frame, or the filter would keep the last one it was given.
    filter_->setPicture(getPort(kVideoPort, kInputPort, id)->nameText(), picture ? picture : fallback_);
  }
  return filter_->outputImage();
}

}  // namespace quarlo_module

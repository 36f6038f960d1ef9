/*
 * Keeps the cables between modules as port references in list parameters, held by each preset and
 * at both ends. Adding and removing for one preset change the own list first, then the partner's
 * with withReverse off, so that the call does not come back. Partners in the same group follow
 * preset by preset; for others the cable is entered in all of their presets and taken out once no
 * preset here has it. Clearing and copying are built from these steps. A removed reference leaves
 * an empty slot, which a later one can fill.
 */
#include "model/rack/module/module_stack.h"

namespace quarlo_model {

namespace {
// Type and mode stay, so the slot still tells what kind of port it is for, while namesPort no
// longer takes it for a cable.
constexpr ParamValue emptied(PortRef ref) { return PortRef{ref.portType, ref.portMode, 0, 0}; }

// Else the other has a cable between them in all of its presets or in none: theirs have nothing to do with each other.
bool changesPresetsWith(const StandardModule& module, const StandardModule& other) {
  // The test is not symmetric: only the first module is asked whether it is static.
  return !module.moduleIsStatic() && module.getGroup() == other.getGroup();
}
}  // namespace

// The port at the other end, where a module has it: the engine's ports keep no lists.
Port* StandardModule::partnerOf(PortRef ref, unsigned paramId, const char* who) const {
  // An emptied slot or a reference without a positive module id has no partner, and that is no
  // error. A module or port that should exist but cannot be found is reported.
  if (ref.moduleId <= 0 || !getPatchbay()) return nullptr;
  if (!getPatchbay()->findModule(unsigned(ref.moduleId))) {
    error("StdMod.%s, can't find target mod, id: %d\n", who, ref.moduleId);
    return nullptr;
  }
  Port* port = getPatchbay()->findPort(ref);
  if (!port) error("StdMod.%s, Missing target port, paramId: %u\n", who, paramId);
  // A port without a parameter id has no list to mirror the cable in, so callers treat it as no
  // partner.
  return port && port->getPortMeta()->paramId ? port : nullptr;
}

// Returns true only if the reference was added; one already in the list gives false and changes
// nothing.
bool StandardModule::addPortRefParamForPreset(unsigned paramId, PortRef ref, unsigned presetNum, bool withReverse) {
  Preset* preset = getPreset(presetNum);
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(paramId);
  if (!preset || !meta || !namesPort(ref)) return false;
  const ParamValueArray* refs = preset->getParamValueArrayById(paramId);
  if (!refs) {
    error("StdMod.addPortRefParamForPreset, modId: %u paramId: %u no PVA for that paramId\n", getModuleId(), paramId);
    return false;
  }
  if (refs->contains(ref)) return false;
  // Comes after the test for duplicates, so connecting the same cable again does not cut it, and
  // before the search, so the slot just freed can be used. The old cable is removed at its other
  // end too.
  if (meta->has(kPfSingleConnection)) clearPortRefListForPreset(paramId, presetNum);
  size_t place = refs->size();
  // Looks from the end for an empty slot and stops at the first one met. With slots 1 and 3 of
  // four empty, place becomes 3; in a full list of three it stays 3, just past the end.
  for (size_t i = refs->size(); i-- > 0 && place == refs->size();)
    if (!namesPort(refs->get(i).asPortRef())) place = i;
  preset->setParamById(paramId, unsigned(place), ref);
  portRefsChanged(paramId, presetNum);
  const Port* own = getPortByParamId(paramId);
  const Port* partner = withReverse ? partnerOf(ref, paramId, "addPortRefParamForPreset") : nullptr;
  if (own && partner)
    partner->getModule()->addPortRefParamForPreset(partner->getPortMeta()->paramId, own->getPortRef(), presetNum,
                                                   false);
  return true;
}

void StandardModule::removePortRefParamForPreset(unsigned paramId, PortRef ref, unsigned presetNum, bool withReverse) {
  Preset* preset = getPreset(presetNum);
  const ParamValueArray* refs = preset ? preset->getParamValueArrayById(paramId) : nullptr;
  if (!preset) return;
  if (!refs) return error("StdMod.removePortRefParamForPreset, paramId: %u invalid param!\n", paramId);
  const int place = refs->indexOf(ref);
  if (place < 0) return error("StdMod.removePortRefParam, cannot find port ref!\n");
  // The slot is emptied, not taken out, so the other references keep their index.
  // clearPortRefListForPreset relies on this while it walks the list.
  preset->setParamById(paramId, unsigned(place), emptied(ref));
  portRefsChanged(paramId, presetNum);
  const Port* own = getPortByParamId(paramId);
  const Port* partner = withReverse ? partnerOf(ref, paramId, "removePortRefParamForPreset") : nullptr;
  if (!own || !partner) return;
  StandardModule* other = partner->getModule();
  const unsigned otherParam = partner->getPortMeta()->paramId;
  if (changesPresetsWith(*this, *other))
    return other->removePortRefParamForPreset(otherParam, own->getPortRef(), presetNum, false);
  // The partner has the cable in all of its presets, so it must stay while any preset here still
  // uses it. If presets 0 and 2 have it, removal from 0 ends here, and removal from 2 goes on to
  // clear the partner.
  for (unsigned n = numPresets(); n-- > 0;)
    if (const Preset* left = getPreset(n); left && left->getParamValueArrayById(paramId)->contains(ref)) return;
  for (unsigned n = 0; n < other->numPresets(); ++n)
    other->removePortRefParamForPreset(otherParam, own->getPortRef(), n, false);
}

void StandardModule::portRefsChanged(unsigned paramId, unsigned presetNum) {
  // Changes to a preset that is not current are stored without notice. For the current one the
  // index -1 stands for the whole list, with no old or new value.
  if (presetNum != currPresetNum()) return;
  setIndexedParamChanged(paramId);
  paramWasSet(paramId, -1, 0, 0);
}

void StandardModule::addPortRefParam(unsigned paramId, PortRef ref) {
  if (!namesPort(ref)) return;
  for (unsigned n = 0; n < numPresets(); ++n) addPortRefParamForPreset(paramId, ref, n, true);
  if (!getPatchbay() || !getPatchbay()->findModule(unsigned(ref.moduleId))) return;  // it may come with its stack
  const Port* own = getPortByParamId(paramId);
  const Port* partner = partnerOf(ref, paramId, "addPortRefParamForAllPresets");
  if (!own || !partner || changesPresetsWith(*this, *partner->getModule())) return;
  // The loop above reached only the partner's presets with the same numbers as here. With two
  // presets here and four there, this adds 2 and 3; 0 and 1 refuse the duplicate.
  for (unsigned n = 0; n < partner->getModule()->numPresets(); ++n)
    partner->getModule()->addPortRefParamForPreset(partner->getPortMeta()->paramId, own->getPortRef(), n, false);
}

void StandardModule::removePortRefParam(unsigned paramId, PortRef ref) {
  for (unsigned n = 0; n < numPresets(); ++n) removePortRefParamForPreset(paramId, ref, n, true);
}

// Removes the cables one by one, so that the partners are updated as well. The reference is copied
// out first, because its slot is emptied during the call.
void StandardModule::clearPortRefListForPreset(unsigned paramId, unsigned presetNum) {
  const Preset* preset = getPreset(presetNum);
  const ParamValueArray* refs = preset ? preset->getParamValueArrayById(paramId) : nullptr;
  for (size_t i = 0; refs && i < refs->size(); ++i)
    if (const PortRef ref = refs->get(i).asPortRef(); namesPort(ref))
      removePortRefParamForPreset(paramId, ref, presetNum, true);
}

void StandardModule::clearPortRefList(unsigned paramId) {
  for (unsigned n = 0; n < numPresets(); ++n) clearPortRefListForPreset(paramId, n);
}

void StandardModule::clearPortRefsForAllPresets() {
  forEachPortRefParam([this](unsigned paramId) { clearPortRefList(paramId); });
}

void StandardModule::copyPortParamToAllPresets(unsigned paramId) {
  // The other presets are emptied first, so that they end with exactly the cables of the current
  // one, which is spared as the source. Below, it refuses its own references as duplicates, and
  // empty slots are ignored.
  for (unsigned n = 0; n < numPresets(); ++n)
    if (n != currPresetNum()) clearPortRefListForPreset(paramId, n);
  const ParamValueArray* refs = getPortRefList(paramId);
  for (size_t i = 0; refs && i < refs->size(); ++i) addPortRefParam(paramId, refs->get(i).asPortRef());
}

void StandardModule::copyAllRoutingsToAllPresets() {
  forEachPortRefParam([this](unsigned paramId) { copyPortParamToAllPresets(paramId); });
}

void StandardModule::adjustForPbayPortsRemoval(unsigned paramId) {
  for (unsigned n = 0; n < numPresets(); ++n) {
    Preset* preset = getPreset(n);
    const ParamValueArray* refs = preset ? preset->getParamValueArrayById(paramId) : nullptr;
    if (!refs || !refs->size()) continue;
    // The first slot is copied before the loop empties it, and its type and mode are given to
    // every slot.
    PortRef first = refs->get(0).asPortRef();
    for (size_t i = 0; i < refs->size(); ++i) preset->setParamById(paramId, unsigned(i), emptied(first));
    if (!namesPort(first)) continue;
    // If the first slot named a port, it alone is restored, now pointing to the engine's patchbay;
    // references in the other slots are dropped. The writes go straight to the preset, without
    // touching partners or calling portRefsChanged.
    first.moduleId = kEnginePatchbay;
    preset->setParamById(paramId, 0, first);
  }
}

}  // namespace quarlo_model

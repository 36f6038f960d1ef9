/*
 * Connects a module to remote control surfaces. For each surface the module keeps a
 * ModuleRemoteInfo with its page, section and last step, made on first use and found again by
 * entity id. Input from a surface goes through the current page to a parameter and on to
 * handleOscAssign. Changes in the module go the other way, to surfaces that have been given focus:
 * grid controllers are told at once, the others from the collected changedParams_.
 */
#include <cmath>

#include "model/rack/module/module_remote_info.h"
#include "model/rack/module/remote_surface.h"
#include "model/rack/module/standard_module.h"

namespace quarlo_model {

namespace {
// A selector's position: the ends of its way are the first and the last of a page's places.
unsigned placeFor(const ModuleRemoteInfo& info, float value, bool scaled) {
  // With a page size of 8, a scaled 0.5 gives round(7 * 0.5) = 4, and 1 gives 7. An unscaled value
  // is the place itself, and negative values become 0.
  const float place = scaled ? std::round((float(info.pageSize) - 1) * value) : value;
  return unsigned(std::max(0, quarlo_primitive::clampToInt(place)));
}
}  // namespace

// The place of a controller -------------------------------------------------------------------------------------------

ModuleRemoteInfo* StandardModule::getModuleRemoteInfo(RemoteSurface* manager) {
  auto* info = remoteInfos_ ? remoteInfos_->get<ModuleRemoteInfo>(manager->getEntityId().id) : nullptr;
  // Stored before it is returned, so later calls get the same object with its page and section.
  // The other methods use the result without a check for null.
  if (!info) setModuleRemoteInfo(manager, info = createModuleRemoteInfo(manager));
  return info;
}

ModuleRemoteInfo* StandardModule::createModuleRemoteInfo(RemoteSurface* manager) {
  ModuleRemoteInfo* info = ModuleRemoteInfo::make(mm());
  info->remoteManagerEid = manager->getEntityId();
  info->pageSize = manager->getPageSize();
  info->pageType = manager->getPageType();
  // Pages are laid out here once, with the page size of this moment, and only for this kind of
  // controller. Others keep no knob pages.
  if (manager->isKfbCtlr()) setupPageRemotes(*manager, info->knobPages, info->buttonPages);
  debug("StandardModule.createModuleRemoteInfo: %p pageSize: %u\n", static_cast<void*>(info), info->pageSize);
  return info;
}

void StandardModule::setModuleRemoteInfo(RemoteSurface* manager, ModuleRemoteInfo* info) {
  if (!remoteInfos_) remoteInfos_ = ArrayList::newArray(mm());
  // The entity id serves as the index, so the list can have gaps; forActiveRemotes skips them.
  remoteInfos_->set(manager->getEntityId().id, info);
}

void StandardModule::setRemoteManagerFocused(RemoteSurface* manager, bool focused) {
  ModuleRemoteInfo* info = getModuleRemoteInfo(manager);
  // active and manager change together: an active info has its manager set, and forActiveRemotes
  // relies on that.
  info->active = focused;
  info->manager = focused ? manager : nullptr;
}

// The last page is never full: it may be empty.
void StandardModule::setupPageRemotes(const RemoteSurface& manager, Ref<ArrayList>& knobPages, Ref<ArrayList>&) {
  const unsigned pageSize = manager.getPageSize();
  knobPages = ArrayList::newArray(mm(), 48);
  StandardPageRemote* page = StandardPageRemote::newPageRemote(mm(), pageSize);
  for (const ParamMeta* meta : getModuleMeta()->paramMetas()) {
    if (!meta->has(kPfAssignable)) continue;
    // An indexed parameter takes a place for each item, a plain one takes a single place with
    // index 0. With a page size of 8, 10 places give pages of 8 and 2, while exactly 8 give a full
    // page and an empty one. Button pages are left untouched.
    for (unsigned i = 0; i < std::max(1u, meta->numIndexedItems); ++i) {
      page->addParam(int(meta->paramId), i);
      if (page->getNumParams() < pageSize) continue;
      knobPages->add(page);
      page = StandardPageRemote::newPageRemote(mm(), pageSize);
    }
  }
  knobPages->add(page);
}

PageRemote* StandardModule::currKnobPageForRemote(RemoteSurface* manager) {
  const ModuleRemoteInfo* info = getModuleRemoteInfo(manager);
  // The result can be null, and the callers here test for it.
  return info->getKnobPageRemote(info->currPage);
}

StandardModule::PageAndSection StandardModule::getPageAndSectionForRemoteManager(RemoteSurface* manager) {
  const ModuleRemoteInfo* info = getModuleRemoteInfo(manager);
  return {info->currPage, info->currSection};
}

StandardModule::RemotePageInfo StandardModule::pageInfoForRemoteManager(RemoteSurface* manager) {
  const PageRemote* page = currKnobPageForRemote(manager);
  return page ? RemotePageInfo{page->name, page->isSectioned(), page->getCurrSection()} : RemotePageInfo();
}

void StandardModule::setRemotePage(RemoteSurface* manager, unsigned page) {
  ModuleRemoteInfo* info = getModuleRemoteInfo(manager);
  // Stores the page and compares the former one in a single step, so displays are redrawn only on
  // a real change.
  if (std::exchange(info->currPage, page) == page) return;
  debug("StdMod.selectPage: %u\n", page);
  manager->updateAllDisplays();
}

void StandardModule::selectPageForRemote(RemoteSurface* manager, float value, bool scaled) {
  setRemotePage(manager, placeFor(*getModuleRemoteInfo(manager), value, scaled));
}
void StandardModule::selectPrevPageForRemote(RemoteSurface* manager) {
  // On page 0 nothing happens; the unsigned number would wrap round otherwise.
  if (const unsigned page = getModuleRemoteInfo(manager)->currPage) setRemotePage(manager, page - 1);
}
void StandardModule::selectNextPageForRemote(RemoteSurface* manager) {
  const ModuleRemoteInfo* info = getModuleRemoteInfo(manager);
  // Adding to the left side keeps the test right with no pages at all, where a count minus 1 would
  // wrap round.
  if (info->currPage + 1 < info->getNumPageRemotes()) setRemotePage(manager, info->currPage + 1);
}

void StandardModule::setRemoteSection(RemoteSurface* manager, unsigned section) {
  PageRemote* page = currKnobPageForRemote(manager);
  ModuleRemoteInfo* info = getModuleRemoteInfo(manager);
  // The test for the page comes first, so without one the stored section stays as it was.
  if (!page || std::exchange(info->currSection, section) == section) return;
  // The section is held twice, in the info for the steps to the next and previous one and in the
  // page for finding the parameters; both must change together.
  page->setCurrSection(section);
  debug("StdMod.selectSection: %u\n", section);
  manager->updateAllDisplays();
}

void StandardModule::selectSectionForRemote(RemoteSurface* manager, float value, bool scaled) {
  setRemoteSection(manager, placeFor(*getModuleRemoteInfo(manager), value, scaled));
}
void StandardModule::selectPrevSectionForRemote(RemoteSurface* manager) {
  if (const unsigned section = getModuleRemoteInfo(manager)->currSection) setRemoteSection(manager, section - 1);
}
void StandardModule::selectNextSectionForRemote(RemoteSurface* manager) {
  const ModuleRemoteInfo* info = getModuleRemoteInfo(manager);
  const PageRemote* page = currKnobPageForRemote(manager);
  // The number of sections depends on the page size of the controller as well as on the page.
  if (page && info->currSection + 1 < getNumSectionsForPageRemote(info->pageSize, *page))
    setRemoteSection(manager, info->currSection + 1);
}

// Parameters ----------------------------------------------------------------------------------------------------------

void StandardModule::setKnobOrButton(PageRemote* page, unsigned control, float value) {
  const PageRemote::Item item = page ? page->getParamInfoForKnobOrButton(control) : PageRemote::Item();
  // An id of 0 or less marks a control with nothing assigned, and its movement is ignored.
  if (item.paramId > 0) handleOscAssign(unsigned(item.paramId), item.element, value);
}

void StandardModule::setKnobParamForRemote(RemoteSurface* manager, unsigned knob, float value) {
  setKnobOrButton(currKnobPageForRemote(manager), knob, value);
}

void StandardModule::setButtonParamForRemote(RemoteSurface* manager, unsigned button, int value) {
  const ModuleRemoteInfo* info = getModuleRemoteInfo(manager);
  // Knobs and buttons share currPage, so turning the page switches both.
  setKnobOrButton(info->getButtonPageRemote(info->currPage), button, float(value));
}

StandardModule::RemoteParamInfo StandardModule::infoFor(const PageRemote* page, unsigned control) const {
  const PageRemote::Item item = page ? page->getParamInfoForKnobOrButton(control) : PageRemote::Item();
  const ParamMeta* meta = item.paramId > 0 ? getModuleMeta()->getParamMetaForParamId(unsigned(item.paramId)) : nullptr;
  // A control without a parameter, or with an id that the meta doesn't know, gets an empty info.
  return meta ? RemoteParamInfo{meta->getDisplayName(), meta->paramId, item.element, meta->type} : RemoteParamInfo();
}

StandardModule::RemoteParamInfo StandardModule::getParamInfoForRemoteKnob(RemoteSurface* manager, unsigned knob) {
  return infoFor(currKnobPageForRemote(manager), knob);
}

StandardModule::RemoteParamInfo StandardModule::getParamInfoForRemoteButton(RemoteSurface* manager, unsigned button) {
  const ModuleRemoteInfo* info = getModuleRemoteInfo(manager);
  return infoFor(info->getButtonPageRemote(info->currPage), button);
}

// Updates -------------------------------------------------------------------------------------------------------------

template <class Update>
void StandardModule::forActiveRemotes(Update update) const {
  for (size_t i = 0; remoteInfos_ && i < remoteInfos_->size(); ++i)
    if (auto* info = remoteInfos_->get<ModuleRemoteInfo>(i); info && info->active) update(info->manager, *info);
}

void StandardModule::updateRemotesForChangedParams() {
  forActiveRemotes([this](RemoteSurface* manager, ModuleRemoteInfo&) {
    // Grids have had these changes from updateGridsForChange. A surface with an edit in progress
    // is passed over, so its knobs aren't set in the middle of it.
    if (manager->isGridCtlr() || manager->editIsInProgress()) return;
    for (const auto& change : changedParams_) kr_UpdateRemoteForParamChange(manager, change);
  });
}

// At once: the notice for the windows comes only to a module that they show.
void StandardModule::updateGridsForChange(const ParamChange& change) {
  forActiveRemotes([&](RemoteSurface* manager, ModuleRemoteInfo&) {
    if (manager->isGridCtlr()) gr_UpdateRemoteForParamChange(manager, change);
  });
}

void StandardModule::kr_UpdateRemoteForParamChange(RemoteSurface* manager, const ParamChange& change) {
  const auto [id, index, value, refNum] = change;
  const PageRemote* page = currKnobPageForRemote(manager);
  // An index below 0 speaks of a whole list, as after a switch to a shorter port list, and belongs
  // to no knob. The result is optional because knob 0 is a valid answer.
  const auto knob = page && index >= 0 ? page->paramIsVisible({int(id), unsigned(index)}) : std::nullopt;
  if (!knob) return;
  const ParamMeta* meta = getModuleMeta()->getParamMetaForParamId(id);
  // The surface gets both the position from 0 to 1 and the value itself, to show whichever it
  // needs.
  manager->updateKnob(*knob, getCCValueForParamValue(id, unsigned(index), value), value,
                      meta ? ParamType(meta->type) : kFloatParam);
}

void StandardModule::updateRemotesForPropertyChange(unsigned propertyId, Object* value) {
  forActiveRemotes([&](RemoteSurface* manager, ModuleRemoteInfo&) {
    if (manager->isGridCtlr()) {
      gr_UpdateRemoteForPropertyChange(manager, propertyId, value);
    } else {
      kr_UpdateRemoteForPropertyChange(manager, propertyId, value);
    }
  });
}

void StandardModule::updateRemotesForNewStep(unsigned step) {
  forActiveRemotes([&](RemoteSurface* manager, ModuleRemoteInfo& info) {
    if (!manager->isGridCtlr()) {
      kr_UpdateFkbForNewStep(manager, info.prevStep, step);
    } else if (manager->getActive()) {
      gr_UpdateGridForNewStep(manager, info.prevStep, step);
    }
    info.prevStep = int(step);
  });
}

// Grids that go along with another ------------------------------------------------------------------------------------

void StandardModule::gr_addSlaveLinkage(const RemoteSurface& manager, const String* slave) {
  const String* master = manager.getName();
  // Several names can be filed under one master, which is why the lookup below returns a list.
  // Both names are copied, so the entries don't depend on the surfaces' own strings. A missing
  // name adds nothing.
  if (master && slave)
    linkedRemotes_->putMulti(String::newFromCString(mm(), master->view()), String::newFromCString(mm(), slave->view()));
}

ArrayList* StandardModule::gr_getLinkedCtlrs(const RemoteSurface& manager) const {
  const String* master = manager.getName();
  return master ? linkedRemotes_->get<ArrayList>(master->view()) : nullptr;
}

}  // namespace quarlo_model

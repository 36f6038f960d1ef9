#include "rewire/panel_link.h"

#include <algorithm>

#include "model/media/files/file_header.h"
#include "model/rack/module/module.h"
#include "model/rack/module/module_meta.h"
#include "model/runtime/events/dispatcher_ids.h"
#include "model/runtime/events/engine_ids.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/module_details.h"
#include "model/runtime/events/property.h"
#include "model/runtime/events/remote_events.h"

namespace rewire {

using namespace quarlo_model;
using namespace quarlo_event;
using quarlo_base::DomainScope;
using quarlo_base::print;
using quarlo_primitive::domainEntity;

namespace {
// What a panel may say.
constexpr uint32_t kAccepted[] = {
    typeCode("cmd "), typeCode("pcm "), typeCode("medc"), typeCode("MEdM"), typeCode("pccm"), typeCode("prcm"),
    typeCode("prsb"), typeCode("pstc"), typeCode("prsm"), typeCode("proc"), typeCode("stdm"), typeCode("stdc"),
    typeCode("oflc"), typeCode("esbc"), typeCode("psbc"), typeCode("tedc"), typeCode("TEdM"),
};
const entityId kPanelEid = domainEntity(quarlo_base::kUiDomain), kEngineEid = domainEntity(quarlo_base::kEngineDomain);
}  // namespace

PanelLink::PanelLink(platform::PanelChannel& channel, Dispatcher& dispatcher)
    : channel_(channel), dispatcher_(dispatcher) {
  dispatcher.connectOneWayToDomain(quarlo_base::kUiDomain, queues_);
}

PanelLink::~PanelLink() {
  unitWindows_.reset();
  queues_->fromPrimary.dropAll();
}

// The greeting takes the way through the engine, so it comes after all that was still meant for the last panel. That
// can include the last one's greeting, if it went before it was greeted: so each has a number.
void PanelLink::welcome() {
  const DomainScope scope(dispatcher_);
  pipe_.reset();
  described_.clear();
  unitWindows_.emplace(dispatcher_);
  clearAfterLastPanel();
  auto* build = quarlo_base::Float::newFloat(dispatcher_.mm(), FileHeader::kBuildVersion);
  auto* greeting =
      StandardMessage::newStandardMsg(dispatcher_.mm(), kPanelVersion, kEngineEid, kPanelEid, nullptr, build);
  greeting->setRefNum(++numPanels_);
  dispatcher_.sendEvent(greeting, quarlo_base::kEngineDomain);
  dispatcher_.finishPass();
}

// In its name: what a panel says that ends in good order.
void PanelLink::clearAfterLastPanel() {
  const entityId dispatcher = dispatcher_.getEntityId();
  const std::pair<unsigned, entityId> farewells[] = {
      {kCtlrSetupDialogDidClose, dispatcher},
      {kPreviewStop, kEngineEid},
      {kRemoveNotificationsForEntity, dispatcher},
      {kRemoveNotificationsForEntity, kEngineEid},
      {kPanelWasLost, kEngineEid},  // one that ends in good order leaves no project
      {kPanelShutdown, kEngineEid},
  };
  for (const auto& [type, target] : farewells)
    forward(StandardMessage::newStandardMsg(dispatcher_.mm(), type, kPanelEid, target));
}

void PanelLink::receive() {
  if (!pipe_) return;
  const DomainScope scope(dispatcher_);
  pipe_->receive(dispatcher_.mm(), [this](Object* record) {
    const uint32_t type = record ? record->getTypeCode() : 0;
    if (std::ranges::count(kAccepted, type)) return forward(as<Event>(record));
    print("*** K4RWD ERR: invalid event typeCode: %u, %s\n", type, quarlo_base::String::OSTypeToStr(type).c_str());
  });
}

void PanelLink::forward(Event* event) {
  if (const auto* edits = dynamic_cast<StandardMessage*>(event); edits && edits->getEventType() == kUnitWindowValues)
    return unitWindows_->receiveChanges(*edits);
  const unsigned target = event->getTargetEid().domain;
  if (target == dispatcher_.getDomainId()) return dispatcher_.deliverLocalEvent(event);
  if (event->isCommand()) return dispatcher_.sendCommand(as<quarlo_base::Command>(event));
  dispatcher_.sendEvent(event, target);
}

bool PanelLink::isLatestGreeting(const Event* event) const {
  const auto* message = dynamic_cast<const StandardMessage*>(event);
  return message && message->getEventType() == kPanelVersion && message->getRefNum() == numPanels_;
}

void PanelLink::send() {
  const DomainScope scope(dispatcher_);
  if (pipe_) unitWindows_->sendChanges();
  while (!pipe_ || pipe_->flush()) {
    Event* event = queues_->fromPrimary.remove(&dispatcher_);
    if (!event) return;
    if (!pipe_ && isLatestGreeting(event)) pipe_.emplace(channel_);
    if (!pipe_) continue;
    describeTypeAhead(event);
    pipe_->send(event);
  }
}

// Only we know the types of hosted units. Were the panel to ask for one, the module's values and cables would be there
// before the answer, and mean nothing to it.
void PanelLink::describeTypeAhead(const Event* event) {
  const auto* added = event->getEventType() == kModuleAdded ? dynamic_cast<const ModelEditedMessage*>(event) : nullptr;
  const auto* type = added && added->getArgs() ? added->getArgs()->get<String>(module_details::kRefString) : nullptr;
  if (!type) return;
  const ModuleMeta* meta = lookupModuleMetaByRef(type->view());
  if (const String* base = meta ? nullptr : Module::GetBaseForCustomRefString(type))
    meta = lookupModuleMetaByRef(base->view());
  if (!meta || !described_.insert(meta).second) return;
  pipe_->send(PropertyChangedMessage::newMsg(dispatcher_.mm(), dispatcher_.getEntityId(), kPanelEid, kModuleMeta,
                                             nullptr, const_cast<ModuleMeta*>(meta)->clone()));
}

}  // namespace rewire

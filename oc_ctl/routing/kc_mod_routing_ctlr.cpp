/*
 * Shows a module as a panel with its outputs listed on the left, its inputs on the right and a
 * lane for cables between them. createPortViews makes a view and a binding for each visible port,
 * files them in ports_ and reports them to the routing controller that is the parent. User actions
 * arrive with a view's tag, are matched to a port by portWithTag, and end in connect or disconnect
 * there. Changes in the model come back through connectionsChanged, which has the cables brought
 * up to date.
 */
#include "oc_ctl/routing/kc_mod_routing_ctlr.h"

#include <algorithm>

#include "model/rack/module/port_meta.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/base/array_list.h"
#include "oc_ctl/base/port_menus.h"
#include "oc_ctl/routing/kc_routing_ctlr.h"
#include "views/kv_box.h"
#include "views/kv_port_view.h"
#include "views/palette.h"

using quarlo_model::PortMeta;
using quarlo_model::PortRefBinding;

namespace {
constexpr double kRowHeight = 18, kRowWidth = 246, kMarginBelow = 8, kMostAbove = 20;
constexpr int kMinimizeTag = -1, kDisconnectAll = 1;
}  // namespace

// Needs a parent that is a KCRoutingCtlr; these panels can't live in another kind of stack
// controller.
KCRoutingCtlr& KCModRoutingCtlr::routing() const { return as<KCRoutingCtlr>(*parentStackCtlr()); }

// The base class goes first, since the title and the body have to exist. The body is shown last,
// when it has its final height and its ports.
void KCModRoutingCtlr::createBindings() {
  KCModuleCtlr::createBindings();
  if (headerView()) out<KVView>("_moduleTitleLbl").setHidden(true);  // cables pass there
  createPortViews();
  setBodyVisible(true, false);  // even where the editor is closed
}

void KCModRoutingCtlr::createPortViews() {
  const auto& body = bodyView();
  // A port without a parameter id is left out as well, because its binding below is made for that
  // parameter.
  const auto isShown = [](const PortMeta& meta) { return !(meta.flags & quarlo_model::kPortHidden) && meta.paramId; };
  // Index 0 counts inputs, index 1 outputs. The longer column decides the height.
  int rows[2] = {0, 0};
  for (const auto& item : *portMetas_)
    if (const auto& meta = as<const PortMeta>(*item); isShown(meta)) ++rows[meta.portMode != 0];
  const double top = topMarginForPortViews();
  // The body grows if it must but never shrinks. With a top margin of 20 and five inputs against
  // three outputs it needs 20 + 5 * 18 + 8 = 118.
  const double height = std::max(body->frame().h, top + std::max(rows[0], rows[1]) * kRowHeight + kMarginBelow);
  body->setFrameSize({body->frame().w, height});

  // Beside the ports: panels may have controls above and below them.
  const double laneHeight = std::max(rows[0], rows[1]) * kRowHeight + kMarginBelow + std::min(top, kMostAbove);
  // The lane runs from at most 20 above the first row to 8 below the last. For a body of 300 with
  // a margin of 114 and six rows, the lane is 108 + 8 + 20 = 136 high and its bottom is at 300 -
  // 94 - 136 = 70.
  const double laneBottom = height - std::max(top - kMostAbove, 0.) - laneHeight;
  const auto lane =
      ui::make<KVBox>(ui::Rect{kRowWidth, std::max(laneBottom, 0.), body->frame().w - 2 * kRowWidth, laneHeight});
  lane->setBackgroundColor(paletteColor("k3StackBg"));
  lane->setBorderColor(std::nullopt);
  lane->setResizeMask(ui::FlexWidth | ui::FlexHeight);
  // Goes behind the views that the body already has, so it can't cover a panel's own controls.
  body->addSubviewBelow(lane);

  int next[2] = {0, 0};
  // This pass has to skip the same ports as the count above, or the rows wouldn't fit the height.
  for (const auto& item : *portMetas_) {
    const auto& meta = as<const PortMeta>(*item);
    if (!isShown(meta)) continue;
    const bool isOutput = meta.portMode != 0;
    // y is measured from the bottom, and the count goes up before it is used: in a body of 118
    // with a margin of 20, the first row is at 80 and the next at 62.
    const double y = height - top - ++next[isOutput] * kRowHeight;
    const auto view =
        ui::make<KVPortView>(ui::Rect{isOutput ? 0 : body->frame().w - kRowWidth, y, kRowWidth, kRowHeight});
    view->setPort(int(meta.portType), isOutput, textOf(meta.name));
    // The margins that may stretch are those below and towards the middle, so the rows keep to the
    // top and to their own edge when the body is resized.
    view->setResizeMask(ui::FlexBottom | (isOutput ? ui::FlexRight : ui::FlexLeft));
    body->addSubview(view);

    // View and binding share one tag, by which portWithTag later finds the port that an action
    // belongs to.
    const int tag = takeTag();
    view->setTag(tag);
    auto* binding =
        PortRefBinding::newBinding(mm(), eid(), tag, modelEid(), meta.getPortType(), meta.getPortMode(), meta.paramId);
    auto* spec = quarlo_model::PortViewSpec::newSpec(mm());
    binding->setViewSpec(spec);
    addBinding(binding);
    ports_.push_back({{uint16_t(meta.portType), uint16_t(meta.portMode), int16_t(meta.portId), int16_t(moduleId())},
                      textOf(meta.name),
                      view,
                      binding});
    // Comes last, when the port's entry is complete with its view and binding.
    routing().takeIn(*this, ports_.back());
  }
}

// The three lookups return a pointer into ports_, not a copy, or null if this module shows no such
// port.
const KCModRoutingCtlr::Port* KCModRoutingCtlr::portFor(PortRef ref) const {
  const auto found = std::ranges::find(ports_, ref, &Port::ref);
  return found == ports_.end() ? nullptr : &*found;
}

const KCModRoutingCtlr::Port* KCModRoutingCtlr::portFor(const KVPortView& view) const {
  const auto found = std::ranges::find_if(ports_, [&](const Port& port) { return port.view.get() == &view; });
  return found == ports_.end() ? nullptr : &*found;
}

const KCModRoutingCtlr::Port* KCModRoutingCtlr::portWithTag(int tag) const {
  const auto found = std::ranges::find_if(ports_, [&](const Port& port) { return port.view->tag() == tag; });
  return found == ports_.end() ? nullptr : &*found;
}

// Hands out a reference to the list itself, so a caller that changes connections while looping
// needs a copy.
const std::vector<quarlo_primitive::PortRef>& KCModRoutingCtlr::connectionsOfPort(const Port& port) const {
  return connectionsOf(port.connections->getParamId());
}

// From the model ------------------------------------------------------------------------------------------------------

void KCModRoutingCtlr::connectionsChanged(unsigned paramId) {
  KCModuleCtlr::connectionsChanged(paramId);
  routing().cablesChanged();
}

// Panels open and close here for themselves: who works with a closed editor may still want to see its cables.
void KCModRoutingCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId != quarlo_model::kPropMinimized) KCModuleCtlr::propertyChanged(change);
}

void KCModRoutingCtlr::groupModListMenuUpdated(const ui::Ref<KVMenu>&) { routing().cablesChanged(); }

// From the user -------------------------------------------------------------------------------------------------------

void KCModRoutingCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  // Folding is handled here and not passed on to the base class, the counterpart of ignoring
  // kPropMinimized above.
  if (tag == kMinimizeTag) return setBodyVisible(value, true);
  KCModuleCtlr::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
}

void KCModRoutingCtlr::viewChangedIndexObjectValueSelectionTypeModFlags(int tag, int index, const ObjectValue& value,
                                                                        int selectionType, unsigned modFlags) {
  // Only a port's tag together with a port reference as value means a cable; anything else is left
  // to the base class.
  const Port* port = portWithTag(tag);
  const auto other = value.as<KMPortRef>();
  if (!port || !other)
    return KCModuleCtlr::viewChangedIndexObjectValueSelectionTypeModFlags(tag, index, value, selectionType, modFlags);
  if (selectionType == PortRefBinding::kAdd)
    routing().connect(*this, *port, other->ref);
  else
    routing().disconnect(*this, *port, other->ref);
}

void KCModRoutingCtlr::viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string& menuKey,
                                                                    int itemTag) {
  const Port* port = portWithTag(tag);
  if (!port) return KCModuleCtlr::viewChangedIndexContextualMenuKeyMenuItemTag(tag, index, menuKey, itemTag);
  if (itemTag != kDisconnectAll) return;
  // Loops over a copy, since disconnect may change the list that connectionsOfPort refers to.
  // Entries that name no port are passed over.
  for (const PortRef other : std::vector(connectionsOfPort(*port)))
    if (namesPort(other)) routing().disconnect(*this, *port, other);
}

void KCModRoutingCtlr::deselectAllPortViews() { routing().deselectAllPortViews(); }

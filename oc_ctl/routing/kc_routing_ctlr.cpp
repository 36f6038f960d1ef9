/*
 * Shows a stack's modules as panels with ports, and draws cables from the connections that the
 * panels hold. Panels hand in their ports through takeIn(); later changes only set a flag, and
 * animate() then rebuilds the whole cable list. Cables pulled or cut in the cable view come back
 * as pairs of port views, are resolved to panel and port, and are redrawn at once. Port menus are
 * built when a port asks for one, from this stack, the other stacks of the rack, and the devices.
 * init() has to run first, since it makes the cable view that the other methods use.
 */
#include "oc_ctl/routing/kc_routing_ctlr.h"

#include <algorithm>

#include "model/runtime/base/array_list.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/module_details.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "oc_ctl/routing/routing_classes.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/kv_cable_view.h"
#include "views/kv_module_scroll_view.h"
#include "views/kv_view_manager.h"

using quarlo_primitive::PortRef;

namespace {

constexpr int kAllCablesTag = 1;

const char* kindOf(int portType) {
  switch (portType) {
    case quarlo_primitive::kCvPort:
      return "CV";
    case quarlo_primitive::kMidiPort:
      return "MIDI";
    case quarlo_primitive::kAudioPort:
      return "Audio";
    case quarlo_primitive::kClockPort:
      return "Clock";
    default:
      return "Level";
  }
}

bool contains(const std::vector<PortRef>& refs, PortRef ref) { return std::ranges::find(refs, ref) != refs.end(); }

}  // namespace

void KCRoutingCtlr::init() {
  KCStackCtlr::init();
  const ui::Color background = paletteColor("k3StackBg");
  file().out<KVBox>("_cablesBox")->setBackgroundColor(background);
  const auto all = file().out<KVButton>("_allCablesBtn");
  all->setTag(kAllCablesTag);
  all->setDelegate(this);
  all->setLabel("All Cables");
  all->setIntValue(1);
  all->setMainColor(paletteColor("KaleiBrightBlueClr"));
  all->setBackgroundColor(background);
  all->setToolTip("Show all cables, or only those of the port that you click");
  for (const auto& [outlet, type] : {std::pair{"_audioKind", quarlo_primitive::kAudioPort},
                                     {"_midiKind", quarlo_primitive::kMidiPort},
                                     {"_cvKind", quarlo_primitive::kCvPort},
                                     {"_clockKind", quarlo_primitive::kClockPort}})
    file().out<KVPortView>(outlet)->setPort(type, false, kindOf(type));

  cableView_ = ui::make<KVCableView>();
  // The cable view knows only port views, so both ends are looked up anew at each call. If either
  // has no port in this stack, nothing is changed. The edit is made on the output's panel with the
  // input's ref as the other end, whichever way the user pulled.
  const auto change = [this](auto what) {
    return [this, what](KVPortView& output, KVPortView& input) {
      const Place from = placeOf(output), to = placeOf(input);
      if (!from || !to) return;
      (this->*what)(*from.panel, *from.port, to.port->ref);
      updateCables();
    };
  };
  cableView_->connect = change(&KCRoutingCtlr::connect);
  cableView_->disconnect = change(&KCRoutingCtlr::disconnect);
  column()->addSubview(cableView_);
  subscribeToPropertyChange(kPortMenusChanged, mainCtlr()->uiDomainEid());
}

ui::Ref<KCModuleCtlr> KCRoutingCtlr::makePanel(const quarlo_event::ModelEditedMessage& added) {
  const auto& details = *added.getArgs();
  // The cast gives null for a missing list as well as for an object of another kind, and the
  // module then gets no panel from here.
  auto* ports = dynamic_cast<quarlo_base::ArrayList*>(details.get(quarlo_event::module_details::kPorts));
  if (!ports) return nullptr;
  const auto panel = makeRoutingPanel(textOf(details.get(quarlo_event::module_details::kRoutingCtlrClass)),
                                      textOf(added.getItemName()), textOf(added.getItemTitle()),
                                      textOf(details.get(quarlo_event::module_details::kRefString)), added.getItemEid(),
                                      textOf(details.get(quarlo_event::module_details::kRoutingNibFile)), this);
  panel->setPorts(ports);
  return panel;
}

std::vector<KCModRoutingCtlr*> KCRoutingCtlr::panels() const {
  std::vector<KCModRoutingCtlr*> found;
  // Entries can be without an editor, and those are left out. The pointers are borrowed from
  // modules(), so the result is for use at once and not for keeping.
  for (const Entry& entry : modules())
    if (entry.editor) found.push_back(as<KCModRoutingCtlr>(entry.editor.get()));
  return found;
}

// Ports ---------------------------------------------------------------------------------------------------------------

KCRoutingCtlr::Place KCRoutingCtlr::findHere(PortRef ref) const {
  // The panel can be set while the port is null: the module is in this stack but does not show
  // that port. Such a Place tests false, yet its panel still tells where the module is.
  const auto panel = as<KCModRoutingCtlr>(getModuleCtlrForModId(ref.moduleId));
  return {panel.get(), panel ? panel->portFor(ref) : nullptr};
}

KCRoutingCtlr::Place KCRoutingCtlr::find(PortRef ref) const {
  // The search tests the panel, not the Place itself. It thus ends at the stack that has the
  // module, even if the port is not shown there, and nameOf() can still name the module.
  if (const Place here = findHere(ref); here.panel || !parentRackCtlr()) return here;
  for (const auto& group : parentRackCtlr()->groups())
    if (const Place there = group->routingCtlr().findHere(ref); there.panel) return there;
  return {};
}

KCRoutingCtlr::Place KCRoutingCtlr::placeOf(const KVPortView& view) const {
  // Only this stack's panels are asked, so a port view of another stack gives an empty Place.
  for (KCModRoutingCtlr* panel : panels())
    if (const Port* port = panel->portFor(view)) return {panel, port};
  return {};
}

std::string KCRoutingCtlr::nameOf(PortRef ref) const {
  // A negative module id stands for something outside the stacks, which only the port menus can
  // name.
  if (ref.moduleId < 0) return mainCtlr()->portMenus().nameOf(ref);
  const Place place = find(ref);
  if (!place.panel) return {};
  const std::string name = place.panel->moduleName() + (place.port ? " : " + place.port->name : "");
  // For a port "Clock In" of "MonoNote", this stack gets "MonoNote : Clock In", while another
  // stack sees "Bass : MonoNote : Clock In" if the group is called "Bass". Without a shown port
  // the last part is dropped.
  return place.panel->parentStackCtlr() == this ? name : place.panel->groupName() + " : " + name;
}

void KCRoutingCtlr::connect(KCModRoutingCtlr& panel, const Port& port, PortRef other) {
  // The far end makes room before the new connection is made. Where no stack shows the other port,
  // this step is skipped and the connection is still made from this side.
  if (const Place there = find(other)) there.panel->makeRoomFor(*there.port->connections, port.ref);
  panel.connectPort(*port.connections, other);
}

void KCRoutingCtlr::disconnect(KCModRoutingCtlr& panel, const Port& port, PortRef other) {
  panel.disconnectPort(*port.connections, other);
}

void KCRoutingCtlr::takeIn(KCModRoutingCtlr& panel, const Port& port) {
  port.view->setCables(cableView_);
  // The menu is built when it is asked for, so it shows the connections of that moment. The lambda
  // holds references to the panel and the port, so both must stay in place as long as the view can
  // call it; a deque keeps its elements where they are when others are added at the end.
  port.view->makeMenu = [this, &panel, &port] { return menuFor(panel, port); };
  cablesChanged();
}

// Cables --------------------------------------------------------------------------------------------------------------

void KCRoutingCtlr::setDrawAllCables(bool all) {
  // The button is set too, because this can be called by others than the button itself, and the
  // two must agree.
  file().out<KVButton>("_allCablesBtn")->setIntValue(all);
  cableView_->setDrawAllCables(all);
}

void KCRoutingCtlr::viewChangedIntValue(int tag, int value) {
  if (tag == kAllCablesTag) setDrawAllCables(value);
}

// Devices may have come, whose names ports show.
void KCRoutingCtlr::propertyChanged(quarlo_event::PropertyChangedMessage& change) {
  if (change.propertyId == kPortMenusChanged) cablesChanged();
}

void KCRoutingCtlr::deselectAllPortViews() { cableView_->deselectAll(); }

void KCRoutingCtlr::updateCables() {
  // The list is made from scratch and replaces the old one, so cables of removed panels or ports
  // need no clearing up.
  cablesChanged_ = false;
  std::vector<KVCableView::Cable> cables;
  for (const KCModRoutingCtlr* panel : panels()) {
    for (const Port& port : panel->ports()) {
      // This comes before the outputs are picked out, since inputs need their tooltip and state as
      // well.
      describe(*panel, port);
      if (!port.view->isOutput()) continue;  // each end knows of the other
      // An output that feeds two inputs of this stack gives two cables. A ref whose port is not
      // shown here gives none; describe() puts its name at the port instead.
      for (const PortRef ref : panel->connectionsOfPort(port))
        if (const Place other = findHere(ref)) cables.push_back({port.view, other.port->view});
    }
  }
  cableView_->setCables(std::move(cables));
}

// What a port shows besides its cables
void KCRoutingCtlr::describe(const KCModRoutingCtlr& panel, const Port& port) const {
  std::string tip = port.name + " (" + kindOf(port.ref.portType) + (port.view->isOutput() ? " output)" : " input)");
  std::string outside;
  bool connected = false;
  for (const PortRef ref : panel.connectionsOfPort(port)) {
    // Refs that name no port, or one that cannot be found, are passed over. They do not count as
    // connections below either.
    const std::string name = namesPort(ref) ? nameOf(ref) : "";
    if (name.empty()) continue;
    tip += (connected ? ", " : "\nConnected to ") + name;
    connected = true;
    // Only partners without a cable in this view are listed here. An output joined to "Mixer : In"
    // of this stack and "Lead : Delay : In" of another has both in its tooltip, but only the
    // second as its partner text.
    if (!findHere(ref)) outside += (outside.empty() ? "" : ", ") + name;
  }
  port.view->setConnected(connected);
  port.view->setPartner(outside);
  port.view->setToolTip(connected ? tip : tip + "\nNot connected: drag to a port of the same colour");
}

void KCRoutingCtlr::updateLayout(bool force) {
  KCStackCtlr::updateLayout(force);
  // Subviews that come later lie on top, and adding the cable view again makes it the last. back()
  // needs at least one subview, which init() has provided.
  if (column()->subviews().back() != cableView_) column()->addSubview(cableView_);  // over new panels
  const ui::Rect all{0, 0, column()->frame().w, column()->frame().h};
  // The column is measured after the base class has laid out the panels. If the size is the same
  // and nothing is forced, the cables are left alone.
  if (force || cableView_->frame() != all) {
    cableView_->setFrame(all);
    cableView_->setNeedsDisplay();
    cablesChanged();
  }
}

void KCRoutingCtlr::animate(int blinkPhase) {
  KCStackCtlr::animate(blinkPhase);
  // However many changes came in since the last call, they cost one rebuild. It is done before the
  // scrolling, which then works with the current cables.
  if (cablesChanged_) updateCables();
  cableView_->scrollWhilePulling();
}

// The stack's ends stand in the column here: what is dropped goes between them.
ui::Rect KCRoutingCtlr::dragTargetRectForPoint(ui::Point fromTop, int dragType, const std::string& moduleRef) {
  // Panel frames count upwards and fromTop counts down from the visible top, hence the
  // subtractions. With the top at 500, an input panel starting at 440 and an output panel ending
  // at 100, y is held between 59 and 401, one unit inside either end panel. A missing end sets no
  // limit on its side.
  const double top = scrollView().documentVisibleRect().maxY();
  if (const auto input = getModuleCtlrForRefString("Qz05_GroupIn"))
    fromTop.y = std::max(fromTop.y, top - input->panel()->frame().y - 1);
  if (const auto output = getModuleCtlrForRefString("Qz05_GroupOut"))
    fromTop.y = std::min(fromTop.y, top - output->panel()->frame().maxY() + 1);
  return KCStackCtlr::dragTargetRectForPoint(fromTop, dragType, moduleRef);
}

// Menus ---------------------------------------------------------------------------------------------------------------

namespace {

std::shared_ptr<KVMenu> addSubMenu(KVMenu& menu, const std::string& title) {
  const auto sub = std::make_shared<KVMenu>(0, ui::Size{200, 16});
  menu.addItemWithTitle(title, 0)->setSubMenu(sub);
  return sub;
}

// An item carries both halves of an edit: its tag says whether to add or remove, and its object
// value is the port at the other end.
void addPort(KVMenu& menu, const std::string& title, PortRef ref, unsigned selection) {
  menu.addItemWithTitle(title, int(selection))->setObjectValue(std::make_shared<KMPortRef>(ref));
}

}  // namespace

// The modules of the stack that have something for the port: a line each, or a sub-menu where there is a choice.
void KCRoutingCtlr::addModules(KVMenu& menu, const Port& forPort, const std::vector<PortRef>& connected) const {
  // A port fits if it has the same type, the opposite direction and no connection to forPort yet.
  // One fitting port gives the line "MonoNote : Clock In"; two or more give a sub-menu "MonoNote"
  // that lists the port names alone. forPort may belong to another stack, as menuFor() also calls
  // this on the other groups.
  for (const KCModRoutingCtlr* panel : panels()) {
    std::vector<const Port*> fitting;
    for (const Port& port : panel->ports())
      if (port.ref.portType == forPort.ref.portType && port.ref.portMode != forPort.ref.portMode &&
          !contains(connected, port.ref))
        fitting.push_back(&port);
    if (fitting.empty()) continue;
    if (fitting.size() == 1) {
      addPort(menu, panel->moduleName() + " : " + fitting[0]->name, fitting[0]->ref,
              quarlo_model::PortRefBinding::kAdd);
      continue;
    }
    const auto sub = addSubMenu(menu, panel->moduleName());
    for (const Port* port : fitting) addPort(*sub, port->name, port->ref, quarlo_model::PortRefBinding::kAdd);
  }
}

// The order is: lines to disconnect, the standard items, a separator, this stack's modules, a
// sub-menu for each other stack, and last the devices. Parts that would be empty are left out.
ui::Ref<KVMenu> KCRoutingCtlr::menuFor(const KCModRoutingCtlr& panel, const Port& port) const {
  const auto menu = std::make_shared<KVMenu>(0, ui::Size{200, 16});
  const auto standard = KVViewManager::instance().getMenu("PortViewMenu");
  menu->setMenuKey(standard->menuKey());
  const std::vector<PortRef>& connected = panel.connectionsOfPort(port);
  for (const PortRef ref : connected)
    if (const std::string name = namesPort(ref) ? nameOf(ref) : ""; !name.empty())
      addPort(*menu, "Disconnect " + name, ref, quarlo_model::PortRefBinding::kRemove);
  // So far the menu holds only the disconnect lines, so the standard items appear from two named
  // connections upwards.
  if (menu->numItems() > 1)
    for (int i = 0; i < standard->numItems(); ++i) menu->addItem(standard->itemAtIndex(i));
  if (menu->numItems()) menu->addItemWithTitle("--");

  addModules(*menu, port, connected);
  if (const KCRackCtlr* rack = parentRackCtlr())
    for (const auto& group : rack->groups()) {
      // This stack's modules stand directly in the menu already and would otherwise appear twice.
      if (&group->routingCtlr() == this) continue;
      const auto modules = std::make_shared<KVMenu>(0, ui::Size{200, 16});
      group->routingCtlr().addModules(*modules, port, connected);
      if (modules->numItems()) menu->addItemWithTitle(group->groupName(), 0)->setSubMenu(modules);
    }
  // An output can only be joined to inputs and the other way round, so the opposite direction is
  // asked for.
  const auto mode = port.view->isOutput() ? quarlo_primitive::kInputPort : quarlo_primitive::kOutputPort;
  const auto outside = mainCtlr()->portMenus().menuFor(quarlo_primitive::PortType(port.ref.portType), mode);
  const auto devices = std::make_shared<KVMenu>(0, ui::Size{200, 16});
  // The lines are copied into a menu of their own, so that those already connected can be left out
  // and each line gets the tag for adding. Items without a port ref, or whose ref names no port,
  // are dropped.
  for (int i = 0; i < outside->numItems(); ++i) {
    const auto item = outside->itemAtIndex(i);
    const auto ref = item->objectValue().as<KMPortRef>();
    if (!ref || !namesPort(ref->ref) || contains(connected, ref->ref)) continue;
    addPort(*devices, item->title(), ref->ref, quarlo_model::PortRefBinding::kAdd);
    // The copy starts as a plain item, so the enabled state has to be carried over from the
    // original.
    devices->itemAtIndex(devices->numItems() - 1)->setEnabled(item->enabled());
  }
  if (devices->numItems()) menu->addItemWithTitle("Devices and Buses", 0)->setSubMenu(devices);
  return menu;
}

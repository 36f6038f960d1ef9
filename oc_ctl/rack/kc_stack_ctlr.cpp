/*
 * Keeps an ordered list of a stack's modules in step with the engine's events and stacks their
 * editors' panels in a scrolling column, with the input and output panels in fixed slots outside
 * it. Model events change the list and raise flags; animate() later hands out new menus and runs
 * updateLayout(), so several changes cost one pass. A module without an editor still holds its
 * place, so positions agree with those in events and drops. init() has to run first, because it
 * makes the column and subscribes. Y runs upward in these views, so the layout subtracts from
 * heights.
 */
#include "oc_ctl/rack/kc_stack_ctlr.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "model/runtime/base/array_list.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/module_details.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/editors/editor_classes.h"
#include "oc_ctl/editors/stack_colored.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "oc_ctl/rack/kc_rack_ctlr.h"
#include "oc_ctl/rack/stack_slots.h"
#include "oc_ctl/stack_io/kc_stack_io_ctlr.h"
#include "platform/ui/box.h"
#include "views/kv_module_bg_view.h"
#include "views/kv_module_scroll_view.h"
#include "views/kv_scroller.h"
#include "views/palette.h"
#include "views/resources.h"

using namespace quarlo_event;
using ui::Rect;

// A parent that is no group controller leaves group_ null. The stack then answers with its own
// groupName_ and preset number -1, and requests to insert or move modules do nothing.
KCStackCtlr::KCStackCtlr(std::string groupName, entityId group, KCController* parent, const std::string& nibFile)
    : KCController(parent),
      groupName_(std::move(groupName)),
      group_(dynamic_cast<KCGroupCtlr*>(parent)),
      file_(ui::InterfaceFile::load(resourcePath("views/" + nibFile + ".view"))) {
  setModelEid(group);
}

KCStackCtlr::~KCStackCtlr() {
  // Editors are shared pointers that others may still hold, so they are closed explicitly instead
  // of relying on their destruction.
  for (const Entry& entry : modules_)
    if (entry.editor) entry.editor->close();
}

void KCStackCtlr::init() {
  mainCtlr()->setupController(*this, modelEid().scope);
  auto& view = scrollView();
  view.setDelegate(this);
  view.setScrollers(false, false);  // its own stands beside it
  view.setBackgroundColor(paletteColor("k3StackBg"));
  const auto column = ui::make<KVModuleStackView>();
  column->setDrawBackground(false);
  column_ = column;
  view.setDocumentView(column_);
  const auto scroller = file_.out<KVScroller>("_vertScroller");
  scroller->setOrientation(KVView::Vertical);
  scroller->setupForScrollView(view.ref<ui::ScrollView>());
  scroller->setMainColor(paletteColor("KaleiLightBlueClr"));
  scroller->setBackgroundColor(paletteColor("k3StackBg"));
  scroller->setDrawBorder(false);
  // Plain scrolling must not cost a layout, so only a frame height other than the last one laid
  // out for raises the flag. The work itself waits for the next updateLayout().
  view.whenScrolled(ref<KCStackCtlr>(), [this] {
    if (scrollView().frame().h != heightLaidOutFor_) needsLayout_ = true;
  });
  for (const unsigned type : {kModuleAdded, kLoadModule, kDeleteModule, kMoveModule})
    subscribeToEvent(type, modelEid());
}

KVModuleScrollView& KCStackCtlr::scrollView() { return *file_.out<KVModuleScrollView>("_moduleScrollView"); }

KCRackCtlr* KCStackCtlr::parentRackCtlr() const { return group_ ? group_->parentRackCtlr() : nullptr; }
const std::string& KCStackCtlr::groupName() const { return group_ ? group_->groupName() : groupName_; }
int KCStackCtlr::currPresetNum() const { return group_ ? group_->currPresetNum() : -1; }

// Modules -------------------------------------------------------------------------------------------------------------

void KCStackCtlr::handleEvent(quarlo_base::Event* event) {
  auto* edited = dynamic_cast<ModelEditedMessage*>(event);
  if (!edited) return KCController::handleEvent(event);
  switch (edited->getEventType()) {
    case kModuleAdded:
    case kLoadModule:
      return moduleAdded(event);
    case kDeleteModule:
      // Closes the panel unless an earlier call has emptied the entry already. Only the engine's
      // event removes the entry itself, which moves all later positions down by one.
      moduleWillBeDeleted(edited->getItemEid());
      std::erase_if(modules_, [&](const Entry& entry) { return entry.module == edited->getItemEid(); });
      return;
    case kMoveModule: {
      const int from = positionOf(edited->getItemEid());
      const auto* places = edited->getArgs();
      if (from < 0 || !places) return;
      int to = intOf(places->get(1), from);
      // With A B C D, moving A from 0 to 3 gives to = 2; erasing A leaves B C D, and inserting at
      // 2 yields B C A D. A move towards the front needs no correction.
      if (to > from) --to;  // counted before the module left its old place
      const Entry moved = modules_[size_t(from)];
      modules_.erase(modules_.begin() + from);
      modules_.insert(modules_.begin() + std::clamp(to, 0, numModules()), moved);
      needsLayout_ = menusChanged_ = true;
    }
  }
}

ui::Ref<KCModuleCtlr> KCStackCtlr::makePanel(const ModelEditedMessage& added) {
  const auto& details = *added.getArgs();
  const std::string className = textOf(details.get(module_details::kCtlrClass)),
                    refString = textOf(details.get(module_details::kRefString));
  const auto editor = makeEditor(className, textOf(added.getItemName()), textOf(added.getItemTitle()), refString,
                                 added.getItemEid(), textOf(details.get(module_details::kNibFile)), this);
  if (!editor) warn("KCStackCtlr: no class for name: %s\n", className.c_str());
  return editor;
}

void KCStackCtlr::moduleAdded(quarlo_base::Event* event) {
  const auto& added = as<const ModelEditedMessage>(*event);
  const auto* details = added.getArgs();
  // A module that is already listed is ignored, so a repeated event makes no second panel.
  // makePanel() relies on this check too, as it dereferences the arguments.
  if (!details || positionOf(added.getItemEid()) >= 0) return;
  const Entry entry{added.getItemEid(), textOf(details->get(module_details::kRefString)), makePanel(added)};
  const int index = intOf(details->get(module_details::kIndex), -1);
  // An index below 0 or beyond the end appends; an index equal to the count does the same through
  // begin().
  const auto place = index < 0 || index > numModules() ? modules_.end() : modules_.begin() + index;
  const auto editor = modules_.insert(place, entry)->editor;
  // The entry stays in the list even without an editor, since later indices from the engine count
  // it.
  if (!editor) return;
  // Has to come before layoutEnd(), which measures the visible height at once.
  if (intOf(details->get(module_details::kMinimized))) editor->setBodyVisible(false, false);
  // Input and output panels go to their slots immediately. Others join the column, get their frame
  // in the next updateLayout(), and are remembered so that it can scroll the newest one into view.
  if (const auto end = std::dynamic_pointer_cast<KCStackIoCtlr>(editor)) {
    layoutEnd(end);
  } else {
    column_->addSubview(editor->panel());
    scrollTo_ = editor;
  }
  needsLayout_ = menusChanged_ = true;
  editor->setupBindings();
  // setGroupColor() reaches just the editors present when it is called, so a later one has to
  // fetch the colour here.
  if (auto* colored = dynamic_cast<StackColored*>(editor.get()); colored && group_)
    colored->setGroupColor(group_->groupColor());
}

void KCStackCtlr::moduleWillBeDeleted(entityId module) {
  const int position = positionOf(module);
  if (position < 0) return;
  if (const auto editor = modules_[size_t(position)].editor) editor->close();
  // The entry keeps its id and its place but loses its reference and editor. The empty reference
  // is the mark that moveModuleWithEid() counts, and searches by reference no longer find the
  // module.
  modules_[size_t(position)] = {.module = module};
  needsLayout_ = menusChanged_ = true;
}

// Used for both measuring and placing, so that the two passes of updateLayout() agree on which
// panels take up room.
bool KCStackCtlr::inColumn(const Entry& entry) {
  return entry.editor && !dynamic_cast<const KCStackIoCtlr*>(entry.editor.get());
}

int KCStackCtlr::positionOf(entityId module) const {
  const auto found = std::ranges::find(modules_, module, &Entry::module);
  return found == modules_.end() ? -1 : int(found - modules_.begin());
}

int KCStackCtlr::moduleIdAt(int position) const {
  return position < 0 || position >= numModules() ? 0 : int(modules_[size_t(position)].module.id);
}

ui::Ref<KCModuleCtlr> KCStackCtlr::getModuleCtlrForModId(int moduleId) const {
  // Compares the bare id and leaves the scope out, unlike positionOf(), which needs the whole
  // entityId.
  const auto found = std::ranges::find_if(modules_, [&](const Entry& e) { return e.module.id == moduleId; });
  return found == modules_.end() ? nullptr : found->editor;
}

ui::Ref<KCModuleCtlr> KCStackCtlr::getModuleCtlrForRefString(const std::string& refString) const {
  const auto found = std::ranges::find(modules_, refString, &Entry::refString);
  return found == modules_.end() ? nullptr : found->editor;
}

int KCStackCtlr::getNumModsWithSimilarRefString(const std::string& refString) const {
  return int(std::ranges::count(modules_, refString, &Entry::refString));
}

void KCStackCtlr::willBeSavedToPath(const std::string& path) {
  for (const Entry& entry : modules_)
    if (entry.editor) entry.editor->willBeSavedToPath(path);
}

bool KCStackCtlr::usesAudioSamples() const {
  return std::ranges::any_of(modules_, [](const Entry& e) { return e.editor && e.editor->usesAudioSamples(); });
}

void KCStackCtlr::settingsListUpdatedForModule(const std::string& folder) {
  for (const Entry& entry : modules_)
    if (entry.editor) entry.editor->settingsListUpdatedForModule(folder);
}

// Layout --------------------------------------------------------------------------------------------------------------

// The stack's input stands above the column, its output below: both are always in sight.
void KCStackCtlr::layoutEnd(const ui::Ref<KCStackIoCtlr>& end) {
  // Any reference other than this one is treated as the output.
  const bool isTop = end->refString() == "Qz05_GroupIn";
  (isTop ? top_ : mix_) = end;
  const auto slot = file_.out<ui::Box>(isTop ? "_topSlot" : "_mixSlot");
  const ui::Rect area = stackBox()->bounds();
  end->layoutPanel(area.w);
  const double height = end->totalVisibleHeight();
  slot->setFrame({0, isTop ? area.h - height : 0, area.w, height});
  slot->setContentView(end->panel());
  // Both heights are read back from the slots, so either end can arrive first or be laid out
  // again. With an area 600 high, an output of 60 and an input of 40, the scroll view and scroller
  // start at y 60 and are 500 high.
  const double below = file_.out<ui::Box>("_mixSlot")->frame().h, above = file_.out<ui::Box>("_topSlot")->frame().h;
  for (ui::View* view : std::initializer_list<ui::View*>{&scrollView(), file_.out<KVScroller>("_vertScroller").get()})
    view->setFrame({view->frame().x, below, view->frame().w, std::max(area.h - below - above, 0.0)});
}

void KCStackCtlr::setGroupColor(ui::Color color) {
  for (const Entry& entry : modules_)
    if (auto* colored = dynamic_cast<StackColored*>(entry.editor.get())) colored->setGroupColor(color);
}

void KCStackCtlr::meterAudioForMode(int mode, float decibels, int channel) {
  // Any mode but 0 means the output. Readings that come before that panel exists are dropped.
  if (const auto& end = mode ? mix_ : top_) end->meterAudioLevel(decibels, channel);
}

void KCStackCtlr::meterMidiForMode(int mode, const MidiReading& midi) {
  if (const auto& end = mode ? mix_ : top_) end->meterMidi(midi);
}

void KCStackCtlr::layoutModules(KCModuleCtlr* changed) {
  updateLayout(true);
  if (changed && changed->panel()) column_->scrollToVisible(changed->panel()->frame());
}

void KCStackCtlr::updateLayout(bool force) {
  if (!needsLayout_ && !force) return;
  // Cleared before the work, so that a request raised during the layout survives until the next
  // call.
  needsLayout_ = false;
  auto& view = scrollView();
  const double width = view.contentView().frame().w, visible = view.contentView().frame().h;
  heightLaidOutFor_ = view.frame().h;
  // The distance from the column's top to the visible top is what stays constant, so panels keep
  // their place on screen when the column grows. For a column of 1000 with the visible top at 900
  // it is 100; if the column becomes 1200 and 400 are visible, the view scrolls to y 700, whose
  // top is at 1100.
  const double above = column_->frame().h - view.documentVisibleRect().maxY();
  double height = 0;
  for (const Entry& entry : modules_)
    if (inColumn(entry)) height += entry.editor->totalVisibleHeight();
  // A short column is stretched to the visible height so that its panels hang from the top. Panels
  // of 100 and 200 in a view of 400 get y 300 and y 100.
  double top = std::max(height, visible);
  column_->setFrameSize({width, top});
  for (const Entry& entry : modules_) {
    if (!inColumn(entry)) continue;
    entry.editor->layoutPanel(width);
    top -= entry.editor->totalVisibleHeight();
    entry.editor->panel()->setFrameOrigin({0, top});
  }
  view.scrollTo({0, column_->frame().h - visible - above});
  column_->setNeedsDisplay();
  // A position waiting to be restored wins over showing a new panel, but it keeps waiting while
  // everything fits. The exchange resets it to -1, so it is applied once.
  if (scrollFraction_ >= 0 && height > visible) {
    scrollToYFraction(std::exchange(scrollFraction_, -1.f));
  } else if (const auto added = std::exchange(scrollTo_, {}).lock()) {
    column_->scrollToVisible(added->panel()->frame());
  }
}

void KCStackCtlr::setAllVisible(bool visible) {
  for (const Entry& entry : modules_) {
    if (!entry.editor || !entry.editor->isCollapseable()) continue;
    entry.editor->setBodyVisible(visible, false);
    // The property records the state in the model controller's terms, where it is inverted:
    // expanding writes false.
    entry.editor->setIntProperty(kPropMinimized, !visible);
  }
  updateLayout(true);
}

void KCStackCtlr::scrollToTop() {
  scrollTo_.reset();
  scrollView().scrollTo({0, column_->frame().h});
}

float KCStackCtlr::currScrollY() const {
  const auto& view = const_cast<KCStackCtlr*>(this)->scrollView();
  const double travel = column_->frame().h - view.contentView().frame().h;
  // 1 is the top and 0 the bottom. A column that fits counts as being at the top, which also
  // avoids dividing by zero.
  return travel > 0 ? float(view.documentVisibleRect().y / travel) : 1.f;
}

void KCStackCtlr::scrollToYFraction(float fraction) {
  scrollTo_.reset();
  const double travel = column_->frame().h - scrollView().contentView().frame().h;
  // NaN is turned into the top first, because clamp would pass it through.
  fraction = std::clamp(std::isnan(fraction) ? 1.f : fraction, 0.f, 1.f);
  // With a travel of 600, a fraction of 0.5 scrolls to y 300. Without travel, as before the
  // modules have been laid out, the fraction is kept for updateLayout().
  if (travel > 0)
    scrollView().scrollTo({0, double(fraction) * travel});
  else
    scrollFraction_ = fraction;
}

// The qualified call runs the base class's scrolling even if the module scroll view overrides it.
void KCStackCtlr::scrollWheelTag(const ui::Event& event, int) { scrollView().ui::ScrollView::scrollWheel(event); }

void KCStackCtlr::animate(int blinkPhase) {
  // Menus are refreshed before layout and before the editors animate, so that these work with the
  // current module list.
  if (menusChanged_) notifyGroupModListMenuUpdated();
  updateLayout();
  for (const Entry& entry : modules_)
    if (entry.editor) entry.editor->animate(blinkPhase);
}

// Menus ---------------------------------------------------------------------------------------------------------------

ui::Ref<KVMenu> KCStackCtlr::moduleMenu(bool withNone) const {
  auto menu = std::make_shared<KVMenu>(0, ui::Size{120, 16});
  if (withNone) menu->addItemWithTitle("None", 0);
  for (const Entry& entry : modules_)
    if (entry.editor && !entry.editor->isPlaceholder())
      menu->addItemWithTitle(entry.editor->moduleName(), entry.module.id);
  return menu;
}

void KCStackCtlr::notifyGroupModListMenuUpdated() {
  // Cleared first, so that an editor that reports another change while taking the menu causes a
  // new round.
  menusChanged_ = false;
  const auto menu = localModNameMenu();
  for (const Entry& entry : modules_)
    if (entry.editor) entry.editor->groupModListMenuUpdated(menu);
}

// Drops ---------------------------------------------------------------------------------------------------------------

Rect KCStackCtlr::dragTargetRectForPoint(ui::Point fromTop, int dragType, const std::string& moduleRef) {
  enum { NewModule = 1, ExistingModule = 2 };
  // Panel frames are compared with the pointer below, so pending changes have to be laid out
  // first.
  updateLayout();
  auto& view = scrollView();
  const Rect visible = view.documentVisibleRect();
  const double width = view.frame().w, height = view.frame().h;
  // Negative for a panel whose top is scrolled out of sight above.
  const auto fromTopOf = [&](const KCModuleCtlr& editor) { return visible.maxY() - editor.panel()->frame().maxY(); };
  std::vector<PanelPlace> panels;
  for (size_t i = 0; i < modules_.size(); ++i) {
    const auto& editor = modules_[i].editor;
    if (!inColumn(modules_[i])) continue;
    const PanelPlace place{int(i), fromTopOf(*editor), editor->totalVisibleHeight()};
    // A matching placeholder takes the drop wherever the pointer is, except when an existing
    // module is dragged. The offset is the place right behind it.
    if (dragType != ExistingModule && editor->isPlaceholderFor(moduleRef)) {
      view.setModuleInsertOffset(place.position + 1);
      // Turns a distance from the top into an upward y: in a view of 400, a panel 50 from the top
      // and 80 high starts at y 270. The intersection cuts off what is scrolled out of sight.
      return Rect{0, height - place.top - place.height, width, place.height}.intersection({0, 0, width, height});
    }
    panels.push_back(place);
  }
  const DropSlot slot = dropSlotAt(fromTop.y, panels, height);
  view.setModuleInsertOffset(slot.offset);
  return {0, height - slot.top - slot.height, width, slot.height};
}

void KCStackCtlr::insertModuleWithRef(const std::string& moduleRef, int offset, unsigned modFlags) {
  if (KCRackCtlr* rack = parentRackCtlr()) rack->insertModuleWithRef(moduleRef, offset, modFlags);
}

void KCStackCtlr::insertModuleWithPath(const std::string& path, const std::string& moduleRef, int offset,
                                       unsigned modFlags) {
  if (KCRackCtlr* rack = parentRackCtlr()) rack->insertModuleWithPath(path, moduleRef, offset, modFlags);
}

void KCStackCtlr::moveModuleWithEid(entityId module, int offset) {
  const int from = positionOf(module);
  // An offset names the gap before that position, so the gaps on both sides of the module leave it
  // where it is: for position 2 these are 2 and 3.
  if (!group_ || from < 0 || offset < 0 || offset == from || offset == from + 1) return;
  // Counts the emptied entries before the target. Dropping at offset 3 behind one deleted module
  // sends 2.
  const auto deleted = std::ranges::count(modules_ | std::views::take(offset), std::string(), &Entry::refString);
  group_->moveModuleWithEid(module, from, offset - int(deleted));  // the engine deletes those first
}

/*
 * Turns the multi sampler into a kit of parts, where buffer and zone of the same number form one
 * part and share one row. The zone's controls are placed inside the buffer's panel, and both
 * halves fold together. Folding changes the height of the rows, so prepForLayout fits the body and
 * the faders to the new sum and tells the stack, before the lists are reloaded. Creating, deleting
 * and selecting stay with the base class.
 */
#include "oc_ctl/editors/samplers/live/kc_sample_kit_ctlr.h"

#include "oc_ctl/rack/kc_stack_ctlr.h"
#include "platform/ui/app.h"
#include "views/kv_button.h"
#include "views/kv_list_view.h"
#include "views/kv_menu_button.h"

void KCSampleKitCtlr::createBindings() {
  constexpr int kExpand = imageNamed("ExpandAll"), kCollapse = imageNamed("CollapseAll");
  KCMultiSamplerCtlr::createBindings();
  setupAction(push("expandAllBuffersBtn", {}).pictures(kExpand, kExpand).tip("Unfold all parts"), ExpandBuffersTag);
  setupAction(push("collapseAllBuffersBtn", {}).pictures(kCollapse, kCollapse).tip("Fold all parts"),
              CollapseBuffersTag);
  prepForLayout();
}

ui::Ref<KCBufferCtlr> KCSampleKitCtlr::createCtlrForBuffer(int part) { return ui::make<KCSkBufferCtlr>(*this, part); }

// The buffer asked for is ignored: a part's zone always starts on the buffer of its own number.
ui::Ref<KCZoneCtlr> KCSampleKitCtlr::createCtlrForZone(int part, int, ZoneType type) {
  return ui::make<KCSkZoneCtlr>(*this, part, part, type);
}

void KCSampleKitCtlr::listsChanged() {
  // The two halves come and go one after the other, so only parts that have both are joined. A
  // place that is filled already is left alone, which lets this run after each change of the
  // lists.
  for (int part = 0; part < std::min(numBuffers(), numZones()); ++part)
    for (const char* outlet : {"zoneCtlsBox", "zoneTabsBox"})
      if (auto& place = ctlrForBufferNum(part)->out<ui::Box>(outlet); !place.contentView())
        place.setContentView(ctlrForZoneNum(part)->find(outlet));
  prepForLayout();
  KCMultiSamplerCtlr::listsChanged();
}

void KCSampleKitCtlr::buttonPressed(int tag) {
  if (tag != ExpandBuffersTag && tag != CollapseBuffersTag) return KCMultiSamplerCtlr::buttonPressed(tag);
  // Folds them all first and lays out once, where setBufferAtIndex would lay out again for each
  // part.
  for (int part = 0; part < numBuffers(); ++part) setMinimized(part, tag == CollapseBuffersTag);
  listsChanged();
}

// Heights -------------------------------------------------------------------------------------------------------------

void KCSampleKitCtlr::setMinimized(int part, bool minimized) {
  // Either half may be absent for a moment, so each is checked on its own.
  if (KCBufferCtlr* buffer = ctlrForBufferNum(part)) buffer->setMinimized(minimized);
  if (KCZoneCtlr* zone = ctlrForZoneNum(part)) as<KCSkZoneCtlr>(zone)->skSetMinimized(minimized);
}

void KCSampleKitCtlr::setBufferAtIndex(int part, bool minimized) {
  setMinimized(part, minimized);
  listsChanged();
}

double KCSampleKitCtlr::heightForRow(int row, KVListView&) {
  return ctlrForBufferNum(row)->isMinimized() ? kMinimizedRow : kExpandedRow;
}

double KCSampleKitCtlr::totalBodyHeight() {
  constexpr double kMargins = 5, kLeast = 152;
  // The margins count once, not for each part. The result never falls below 152, even with no
  // parts.
  double height = kMargins;
  for (int part = 0; part < numBuffers(); ++part) height += heightForRow(part, bufferListView());
  return std::max(height, kLeast);
}

// A low body has room for a short fader only.
void KCSampleKitCtlr::prepForLayout() {
  constexpr double kLeastForAll = 200;
  const double height = totalBodyHeight();
  // At the least height of 152 the labels and the number box hide and the fader is 50 high; from
  // 200 on they show and it is 130.
  const bool compact = height < kLeastForAll;
  bodyView()->setFrameSize({bodyView()->frame().w, height});
  for (const char* outlet : {"mainOutLbl1", "mainOutLbl2", "volumeNumBox"}) find(outlet)->setHidden(compact);
  for (const char* outlet : {"levelMeter", "volumeSlider"}) {
    const ui::Rect frame = find(outlet)->frame();
    find(outlet)->setFrame({frame.x, compact ? 25.0 : 45.0, frame.w, compact ? 50.0 : 130.0});
  }
  // The stack has to make room for the new height, if this controller stands in one.
  if (KCStackCtlr* stack = parentStackCtlr()) stack->updateLayout(true);
}

// A part's buffer -----------------------------------------------------------------------------------------------------

void KCSkBufferCtlr::setupUiComponents() {
  KCBufferCtlr::setupUiComponents();
  listItem().setEnableNeon(false);
  audioWaveView().setAllowNewZonesOnDrop(false);
  audioWaveView().setAllowContextualMenu(false);
  audioWaveView().setSampleLoopMarkersVisible(true);
}

void KCSkBufferCtlr::updateListItemLayout() {
  const bool folded = isMinimized();
  const double height = folded ? KCSampleKitCtlr::kMinimizedRow : KCSampleKitCtlr::kExpandedRow;
  listItem().setFrameSize({listItem().frame().w, height});
  for (const char* outlet : {"audioOverview", "loadSampleBtn", "zoneTabsBox"}) show(outlet, !folded);
  const ui::Rect wave = audioWaveView().frame();
  // Folded, the wave starts at 3 and leaves 3 at the other end. Unfolded it starts at 8 and leaves
  // 39 there.
  audioWaveView().setFrame({wave.x, folded ? 3.0 : 8.0, wave.w, height - (folded ? 6 : 47)});
}

// A part's zone -------------------------------------------------------------------------------------------------------

std::span<const KCZoneSynthCtlr::Tab> KCSkZoneCtlr::tabs() const {
  // The place in this table is the tab's number; showSynthTab relies on "Main" being 0.
  static constexpr Tab kTabs[] = {{"Main", "synthMainBox"}, {"Tune", "synthTuneBox"}, {"Env", "synthEnvBox"},
                                  {"Mod", "synthModBox"},   {"MIDI", "synthMidiBox"}, {"Misc", "synthPrefBox"}};
  return kTabs;
}

void KCSkZoneCtlr::setupUiComponents() {
  KCZoneSynthCtlr::setupUiComponents();
  setupAction(toggle("minimizeBtn", {}).icons(Icon::DownArrow, Icon::RightArrow), MinimizeTag);
  showPicturesOnly("minimizeBtn");
  skSetMinimized(false);
  setupAction(block("skActionMenu"), ActionMenuTag);
  const auto actions = std::make_shared<KVMenu>(0, ui::Size{20, 20});
  actions->addItemWithTitle("Delete Part");
  out<KVMenuButton>("skActionMenu").setKVMenu(actions);
}

// The button is on while the part is unfolded, hence the negation here and again in act.
void KCSkZoneCtlr::skSetMinimized(bool minimized) { out<KVButton>("minimizeBtn").setIntValue(!minimized); }

void KCSkZoneCtlr::showSynthTab(int tab) {
  // A loop zone has the first tab only, so a call for another one is ignored.
  if (tab == 0 || zoneType() != kLoopZone) KCZoneSynthCtlr::showSynthTab(tab);
}

void KCSkZoneCtlr::act(int tag, int value) {
  if (tag == MinimizeTag) kit().setBufferAtIndex(zoneIndex(), !value);
  if (tag != ActionMenuTag) return;
  // The menu that reports is one of those that will go.
  ui::App::later([who = std::weak_ptr(ref<KCSkZoneCtlr>())] {
    // The part may have gone before this runs, so it is held weakly and checked. Its number is
    // read only now, as it may have changed since the click.
    const auto self = who.lock();
    // The reference to the kit lasts until the call is over, so the kit stays alive while the
    // question is open.
    if (self && !self->closed()) self->kit().ref<KCSampleKitCtlr>()->deletePartAtIndex(self->zoneIndex());
  });
}

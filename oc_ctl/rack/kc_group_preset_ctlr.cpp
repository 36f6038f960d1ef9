/*
 * Drives the panel of a stack's presets: it dresses the widgets from an interface file, turns
 * clicks on them into calls on the stack's controller, and shows the values that are set from
 * outside. The picker gets its rows straight from the stack's controller, while the buttons and
 * menus report here and are told apart by their tags. init has to run before anything that touches
 * the picker, the destructor included, because it creates the picker. The mix strip comes later,
 * on the first layoutMixStrip that finds the stack fit for one.
 */
#include "oc_ctl/rack/kc_group_preset_ctlr.h"

#include "model/rack/document/group.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/mixer/small_mix_strips.h"
#include "oc_ctl/rack/kc_group_ctlr.h"
#include "platform/ui/scroll_view.h"
#include "views/decorations.h"
#include "views/fonts.h"
#include "views/kv_box.h"
#include "views/kv_button.h"
#include "views/kv_item_picker.h"
#include "views/kv_label.h"
#include "views/kv_menu_button.h"
#include "views/kv_scroller.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"
#include "views/resources.h"

using namespace quarlo_model;

namespace {
// init gives these numbers to the widgets and viewChangedIntValue switches on them, so two
// controls that act must not share one.
enum PresetPanelTag {
  Snap = 1,
  Delete = 4,
  Save = 5,
  Dup = 7,
  Scroller = 8,
  SyncMode = 9,
  PlaylistOn = 10,
  ExitLoop = 11
};
constexpr double kItemHeight = 30;
constexpr Corners kRounded = Corners::all(Corner::Rounded);
}  // namespace

KCGroupPresetCtlr::KCGroupPresetCtlr(KCGroupCtlr* parent)
    : KCController(parent),
      group_(*parent),
      file_(ui::InterfaceFile::load(resourcePath("views/GroupPresetProto.view"))) {
  // From here on the properties that this controller asks for and subscribes to are those of the
  // stack itself.
  setModelEid(parent->groupEid());
}

KCGroupPresetCtlr::~KCGroupPresetCtlr() {
  // Others may still hold the picker after this object is gone, so it is first cut off from the
  // stack's controller that it asks for its rows.
  picker_->setDelegate(nullptr);
  boxView()->removeFromSuperview();
}

void KCGroupPresetCtlr::init() {
  const ui::Color panel = paletteColor("k3StackBg"), accent = ui::Color::hsb(0.625, 0.09, 0.25);
  const auto box = file_.out<KVBox>("_boxView");
  box->setBackgroundColor(panel);
  box->setDrawTopBorder(false);
  box->setDrawLeftBorder(false);
  box->setDrawBottomBorder(false);
  box->setDrawRightBorder(false);
  // shared_from_this needs an existing shared owner, so this cannot move to the constructor.
  box->setNextResponder(shared_from_this());

  const auto scrollView = file_.out<KVGeneralScrollView>("_presetScrollView");
  scrollView->setDelegate(this);
  picker_ = ui::make<KVItemPicker>();
  // The rows and their edits are the business of the stack's controller, not of this panel.
  picker_->setDelegate(&group_);
  picker_->setItemHeight(kItemHeight);
  picker_->setAllowsMove(true);
  picker_->setAllowsDragging(true);
  picker_->setAllowEdit(true);
  picker_->setPasteboardDataType("KaleiPresetRef");
  picker_->setIsBigPresetPicker(true);
  auto& manager = KVViewManager::instance();
  picker_->setPlayTimeMenu(manager.getMenu("PlayCount"));
  picker_->setLoopCountMenu(manager.getMenu("PlayLoop"));
  picker_->setBackgroundColor(panel);
  picker_->setBorderColor(panel);
  picker_->setDetail1Color(accent);
  picker_->setDetail2Color(ui::Color::white(0.8));
  scrollView->setDocumentView(picker_);
  const auto scroller = file_.out<KVScroller>("_presetScroller");
  scroller->setOrientation(KVView::Vertical);
  scroller->setupForScrollView(scrollView);
  scroller->setTag(Scroller);
  scroller->setDrawBorder(false);
  scroller->setBackgroundColor(accent);
  // The strip goes first because it can change the frame of the scroll view; the picker is then
  // fitted to the room that is left. Until a strip exists, scrolling does not create one.
  scrollView->whenScrolled(ref<KCGroupPresetCtlr>(), [this] {
    if (mixStrip_) layoutMixStrip();
    fitPicker();
  });

  // Takes the view as auto and returns it with its own type, so that the caller can go on with
  // setters of that type.
  const auto control = [this](auto view, int tag) {
    view->setTag(tag);
    view->setDelegate(this);
    return view;
  };
  const auto button = [&](const char* outlet, int tag, const char* text, const char* toolTip) {
    const auto made = control(file_.out<KVButton>(outlet), tag);
    made->setMode(KVButton::Momentary);
    made->setLabel(text);
    made->setToolTip(toolTip);
    made->setBackgroundColor(panel);
    made->setCorners(kRounded);
    made->setCornerRadius(7);
  };
  button("_snapPresetBtn", Snap, "snap",
         "Snapshot Preset: Make a copy of this preset, but do not make the new one current");
  button("_dupPresetBtn", Dup, "dup",
         "Duplicate Preset: Make a copy of this preset, make the new one the current preset");
  button("_savePresetBtn", Save, "save", "Presets are saved with the project");
  button("_deletePresetBtn", Delete, "delete", "Delete Preset");
  const auto label = [&](const char* outlet, const char* text, const char* font, int justification) {
    const auto made = file_.out<KVLabel>(outlet);
    made->setStringValue(text);
    made->setFontAttrKey(font);
    made->setJustification(justification);
  };
  label("_presetSyncModeLbl", "Quantization:", "KVMedFont", KVLabel::Right);
  label("_playlistLbl", "Playlist", "CopperLabel", KVLabel::Left);
  label("_playCountLbl", "(0 bars)", "CopperLabel", KVLabel::Left);
  const auto sync = control(file_.out<KVMenuButton>("_presetSyncModeMenu"), SyncMode);
  sync->setKVMenu(manager.getMenu("SyncMode"));
  sync->setBackgroundColor(panel);
  sync->setToolTip("Preset change quantization (in time)");

  const auto playlist = control(file_.out<KVButton>("_playlistOnOffBtn"), PlaylistOn);
  playlist->setViewStyle(KVView::Flat);
  playlist->setOnIconType(Icon::PowerOn);
  playlist->setOffIconType(Icon::PowerOff);
  playlist->setDrawBorder(false);
  playlist->setBackgroundColor(accent);
  playlist->setMainColor(accent);
  const auto exitLoop = control(file_.out<KVButton>("_playlistLoopExitBtn"), ExitLoop);
  exitLoop->setBackgroundColor(panel);
  exitLoop->setOnImageId(imageNamed("Playlist-ExitLoopLt"));
  exitLoop->setOffImageId(imageNamed("Playlist-ExitLoopDk"));
  const auto block = file_.out<KVBlock>("_horizPlaylistBlock");
  block->setBackgroundColor(accent);
  block->setCorners(kRounded);
  block->setCornerRadius(10);

  mainCtlr()->setupController(*this, modelEid().scope);
  // Starts with the playlist off, which also hides the count label.
  setArrangeMode(quarlo_model::kLive);
  // Without a model entity the panel is dressed but has nothing to subscribe to.
  if (!modelEid().domain) return;
  // The subscription brings later changes and the request brings the present value; both are shown
  // by propertyChanged.
  subscribeToPropertyChange(kGroupPresetSyncMode);
  getProperty(kGroupPresetSyncMode);
}

void KCGroupPresetCtlr::propertyChanged(PropertyChangedMessage& change) {
  if (change.propertyId == kGroupPresetSyncMode)
    file_.out<KVMenuButton>("_presetSyncModeMenu")->setIntValueForTag(intOf(change.value), SyncMode);
}

// The snap, dup, save and delete buttons are momentary and act on the value 1 alone, so one click
// does not run its action twice. The other controls pass their value on as it is.
void KCGroupPresetCtlr::viewChangedIntValue(int tag, int value) {
  switch (tag) {
    case Snap:
      return value == 1 ? group_.snapshotPreset() : void();
    case Dup:
      return value == 1 ? group_.dupPreset() : void();
    case Save:
      return value == 1 ? group_.savePreset() : void();
    case Delete:
      return value == 1 ? group_.confirmDeletePreset() : void();
    case SyncMode:
      return group_.setPresetSyncMode(value);
    case PlaylistOn:
      // Off is sent as 0, not as a mode of its own. The switch shows what setArrangeMode sets,
      // which treats each value but kPlaylistMode as off.
      group_.setIntProperty(kGroupArrangeMode, value ? kPlaylistMode : 0);
      return setDocEdited(true);
    case ExitLoop:
      return group_.setIntProperty(kGroupPlaylistExitLoop, value);
  }
}

// The picker ----------------------------------------------------------------------------------------------------------

int KCGroupPresetCtlr::currPresetNum() const { return picker_->selectedItem(); }

// A preset that was only held by its handle is not the one that plays.
void KCGroupPresetCtlr::animate(int) {
  // While an item is being moved the selection is left alone, else the preset under the mouse
  // would lose it in mid-drag.
  if (!picker_->isMovingItem() && currPresetNum() != group_.shownPresetNum())
    picker_->setSelectedItem(group_.shownPresetNum());
}

void KCGroupPresetCtlr::reloadData() { picker_->setNeedsDisplay(); }

// Makes the picker as wide as the visible room and high enough for all presets, but never lower
// than the room: 8 presets need 240 and fill a room of 400, while 20 presets make it 600 high.
void KCGroupPresetCtlr::fitPicker() {
  const auto view = file_.out<KVGeneralScrollView>("_presetScrollView");
  const ui::Rect visible = view->contentView().frame();
  const ui::Size size{visible.w, std::max(visible.h, kItemHeight * group_.numPresets())};
  // The scroll callback comes through here too, so an unchanged size is not set again; a resize
  // that caused another scroll could otherwise go on without end.
  if (picker_->frame().w != size.w || picker_->frame().h != size.h) picker_->setFrameSize(size);
}

// Fits the picker before it scrolls, since the row of a new preset may lie outside the old frame.
// It scrolls to the selected item, which is the given preset only when select is true.
void KCGroupPresetCtlr::presetDetailUpdatedForGroup(int preset, bool select) {
  fitPicker();
  if (select) picker_->setSelectedItem(preset);
  picker_->setNeedsDisplay();
  picker_->scrollToVisible(picker_->itemRect(currPresetNum()));
}

void KCGroupPresetCtlr::scrollWheelTag(const ui::Event& event, int) {
  // Names the base class on purpose: the scroll view has this object as its delegate, and the
  // plain scrolling is wanted here without the override in KVGeneralScrollView. Events without
  // vertical movement are dropped.
  if (event.dy) file_.out<KVGeneralScrollView>("_presetScrollView")->ui::ScrollView::scrollWheel(event);
}

// The stack's mix -----------------------------------------------------------------------------------------------------

// Under the presets: the detailed strip where there is room for it, else the compact one.
void KCGroupPresetCtlr::layoutMixStrip() {
  // With these numbers a panel 700 high gets the detailed strip and one of 600 the compact one.
  constexpr double kLeastHeightForDetail = 640, kGap = 6;
  // The clock's stack and a stack without an output module have no mix to show, so mixStrip_ stays
  // null for them and callers have to check it.
  if (group_.groupType() == kClockStack || !group_.groupOutEid()) return;
  if (mainCtlr()->isPlugin()) return;  // the host has the mixer
  const ui::Rect panel = boxView()->bounds();
  const bool detailed = panel.h >= kLeastHeightForDetail;
  // The type of the present strip tells which form is shown, so it is built anew only when the
  // height crosses the limit and not at each layout.
  if (!mixStrip_ || detailed != bool(dynamic_cast<KCGroupDetailMixCtlr*>(mixStrip_.get()))) {
    if (detailed)
      mixStrip_ = ui::make<KCGroupDetailMixCtlr>(group_, this);
    else
      mixStrip_ = ui::make<KCGroupMiniMixCtlr>(group_, this);
    // setGroupColor reaches only a strip that exists, so a new one has to be given the present
    // colour here.
    mixStrip_->setGroupColor(group_.groupColor());
    mixStrip_->bodyView()->setResizeMask(ui::FlexWidth | ui::FlexTop);
    // Fills the width of the panel at its foot and keeps the height that the strip brought along.
    mixStrip_->bodyView()->setFrame({0, 0, panel.w, mixStrip_->bodyView()->frame().h});
    boxView()->addSubview(mixStrip_->bodyView());
  }
  // The views above start here. A strip 120 high gives 126; a view that reached from 0 to 500 then
  // goes from 126 to 500, so its top edge stays and only its height shrinks to 374.
  const double low = mixStrip_->bodyView()->frame().h + kGap;
  for (const char* outlet : {"_presetScroller", "_presetScrollView"}) {
    const auto view = file_.find(outlet);
    const ui::Rect was = view->frame();
    // Left alone when already in place, because this also runs from the scroll callback.
    if (was.y != low) view->setFrame({was.x, low, was.w, was.maxY() - low});
  }
}

void KCGroupPresetCtlr::setGroupColor(ui::Color color) {
  // Before the first layout there is no strip; it takes the colour from the stack when it is made.
  if (mixStrip_) mixStrip_->setGroupColor(color);
}

// The playlist --------------------------------------------------------------------------------------------------------

void KCGroupPresetCtlr::setArrangeMode(int mode) {
  const bool on = mode == kPlaylistMode;
  file_.out<KVButton>("_playlistOnOffBtn")->setIntValue(on);
  picker_->setEnablePlaylist(on);
  file_.out<KVLabel>("_playCountLbl")->setHidden(!on);
}

void KCGroupPresetCtlr::setExitLoop(int exits) { file_.out<KVButton>("_playlistLoopExitBtn")->setIntValue(exits); }

void KCGroupPresetCtlr::setPlaylistTotal(int beats) {
  // Bars are counted as four beats: a total of 18 beats is shown as "(4:2)", four bars and two
  // beats.
  constexpr int kBeatsPerBar = 4;
  file_.out<KVLabel>("_playCountLbl")
      ->setStringValue("(" + std::to_string(beats / kBeatsPerBar) + ":" + std::to_string(beats % kBeatsPerBar) + ")");
}

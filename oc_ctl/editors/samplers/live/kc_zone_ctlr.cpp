/*
 * Runs the strip of one zone: its mixer controls, its menus and the choice of the buffer it plays.
 * A choice of buffer or type by the user is first tested against the rules for loop zones, and the
 * panel adopts it when the value comes back through valueArrived. A new buffer goes through
 * playsBuffer, which brings index, colour and menus into line. A type that the panel does not suit
 * is passed to the editor, which holds the menus, colours and lists that the panels share.
 */
#include "oc_ctl/editors/samplers/live/kc_zone_ctlr.h"

#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"
#include "views/kv_button.h"
#include "views/kv_menu_button.h"
#include "views/view_images.h"

using namespace quarlo_model;

// The type is what the caller knows now; valueArrived replaces it when the module reports another.
KCZoneCtlr::KCZoneCtlr(KCMultiSamplerCtlr& editor, int zone, int buffer, ZoneType type)
    : KCSamplerPanelCtlr(editor, zone, buffer), listItem_(ui::make<KVZoneListItem>()), zoneType_(type) {}

void KCZoneCtlr::setupUiComponents() {
  static constexpr Control kControls[] = {
      menu("buffNumMenu", kZoneBuffer, nullptr).noUndo(),  // a step back would silence a loop, as with the next
      menu("zoneTypeMenu", kZoneType, "ZoneTypeMenu").noUndo(),
      push("playBtn", kPlay).pictures(imageNamed("ZonePlayOn"), imageNamed("ZonePlayOff")).noUndo().tip("Play"),
      toggle("loopModeBtn", kLoopMode).pictures(imageNamed("LoopPlay"), imageNamed("OneShotPlay")).tip("Loop or once"),
      toggle("directionBtn", kDirection).pictures(imageNamed("LoopBwd"), imageNamed("LoopFwd")).tip("Direction"),
      knob("panKnob", kZonePan).centred(),
      slider("volumeSlider", kZoneVolume, 0, 110).withBox("volumeNumBox", 0),
      meter("levelMeter", kZoneLevels, -80, 6).channels(2),
      toggle("muteBtn", kZoneMute, "M"),
      toggle("soloBtn", kZoneSolo, "S"),
      menu("zoneAudioOutMenu", kZoneOutput, "MSampOut"),
  };
  setupName(kPasteboardType);
  setupControls(kControls);
  setupAction(toggle("showSampleChBtn", {}).pictures(imageNamed("ZoneClose"), imageNamed("ZoneOpen")), ShowSampleChTag);
  // Every view that topViews names must be there and be a KVBox, so a derived panel with another
  // layout has to override topViews.
  for (const auto& top : topViews()) as<KVBox>(*top).setDrawBackground(false);
  // A layout without mixView leaves the list item's size and sections alone.
  if (const auto mix = find("mixView")) {
    listItem_->setFrameSize(mix->frame().size());
    listItem_->setMixView(mix, {find("sampleView")});
  }
}

// A menu button drops a value that its menu does not hold yet.
void KCZoneCtlr::showMenus() {
  const auto showIn = [this](const char* outlet, const ui::Ref<KVMenu>& menu, int value) {
    auto* button = optional<KVMenuButton>(outlet);
    if (!button) return;
    // The menu goes in before the value is selected, or the button would drop the value.
    button->setKVMenu(menu);
    button->selectItemWithTag(value);
  };
  showIn("buffNumMenu", editor().bufferNameMenu(), bufferIndex());
  showIn("modSource1Menu", editor().modSourceMenu(), known(kModSource1).asInt());
  showIn("modSource2Menu", editor().modSourceMenu(), known(kModSource2).asInt());
  showIn("modTarget1Menu", editor().modDestMenu(), known(kModDestination1).asInt());
  showIn("modTarget2Menu", editor().modDestMenu(), known(kModDestination2).asInt());
  // This menu is fixed, so it only needs its choice put back, which also undoes a type that
  // mayChange refused.
  if (auto* types = optional<KVMenuButton>("zoneTypeMenu")) types->selectItemWithTag(zoneType_);
}

// Besides announcing the zone, it asks singly for two parameters and the name, then takes colour
// and menus from the editor without waiting for the answers.
void KCZoneCtlr::askForValues() {
  sendEvent(kAnnounceZone, nullptr, number(zoneIndex()), moduleEid());
  for (const unsigned unannounced : {kZoneSolo, kShowZoneEditor}) ask(unannounced);
  getProperty(kPropZoneName, number(zoneIndex()));
  playsBuffer(bufferIndex());
}

// The editor has the first say; only what it does not take goes on to the base class.
void KCZoneCtlr::propertyChanged(PropertyChangedMessage& change) {
  if (!editor().samplerPropertyChanged(change)) KCSamplerPanelCtlr::propertyChanged(change);
}

// Zones count from 0 in the code and from 1 for the user: index 0 reads "Zone 1".
std::string KCZoneCtlr::getParamDescriptionPrefix() const {
  return editor().getParamDescriptionPrefix() + " : Zone " + std::to_string(zoneIndex() + 1);
}

void KCZoneCtlr::setSelfAsCurrent() { editor().setCurrentZone(zoneIndex(), true); }
KVListView& KCZoneCtlr::listView() const { return editor().zoneListView(); }

// A zone has the colour of its buffer.
void KCZoneCtlr::storeNameAndColor(const std::string& name, ui::Color color) {
  setProperty(kPropZoneName, number(zoneIndex()), String::newFromCString(mm(), name));
  editor().setNameForZone(name, zoneIndex());
  editor().storeColorForBuffer(color, bufferIndex());
}

void KCZoneCtlr::drawDragImage(ui::Canvas& canvas, const ui::Image& column) const {
  // The clip begins at 16, so the edge of the column before it stays out of the drag image.
  canvas.clip(ui::Rect{0, 16, column.size().w, column.size().h});
  canvas.image(column, ui::Point{}, 0.75);
}

// The index comes first, because showMenus and the indexes of the buffer's bindings depend on it.
// bufferChanged comes last, when a derived panel can rely on all the rest.
void KCZoneCtlr::playsBuffer(int buffer) {
  setBufferIndex(buffer);
  setColor(editor().colorForBuffer(buffer));
  showMenus();
  bufferChanged();
}

void KCZoneCtlr::setButtonEnableFlags(unsigned flags) {
  auto& button = out<KVButton>("directionBtn");
  button.setEnabled(flags & kDirectionEnabled);
  // On enabling, the button takes up the direction last known from the module.
  if (button.enabled()) button.setIntValue(known(kDirection).asInt());
}

// The module counts in percent of the part that the zone plays.
void KCZoneCtlr::scrubPlayToLoc(wave::Full at) {
  const auto place = [this](unsigned id) { return known(id).asFloat(); };
  // With free bounds the part runs from the earlier of the two starts to the loop's end; otherwise
  // it runs from the sample's start for the loop's length.
  const bool free = known(kBoundsMode).asInt() == kFreeBounds;
  const float start = free ? std::min(place(kSampleStart), place(kLoopStart)) : place(kSampleStart);
  const float length = free ? place(kLoopEnd) - start : place(kLoopLength);
  // With sample start 30, loop start 20 and loop end 70 in free bounds, the part starts at 20 and
  // is 50 long, so a click at 45 sends 25 * 100 / 50 = 50. Clicks before it send 0, those at or
  // past its end 99, and an empty part sends 0 without dividing.
  send(kScrub, length > 0 ? std::clamp((at.percent - start) * 100 / length, 0.f, 99.f) : 0.f);
}

// The module is told only of a real change, and the test has to come before showSampleCh alters
// the state it reads.
void KCZoneCtlr::setSampleChVisible(bool visible) {
  if (visible != listItem_->sectionVisible(KVZoneListItem::Sample)) send(kShowZoneEditor, int(visible));
  showSampleCh(visible);
}

// Shows without sending, so a value from the module can use it and not be echoed. A repeated value
// returns at once and spares the list a new layout.
void KCZoneCtlr::showSampleCh(bool visible) {
  if (visible == listItem_->sectionVisible(KVZoneListItem::Sample) || !has("showSampleChBtn")) return;
  listItem_->setSectionVisible(KVZoneListItem::Sample, visible);
  out<KVButton>("showSampleChBtn").setIntValue(visible);
  editor().layoutZoneListView();
}

// The user ------------------------------------------------------------------------------------------------------------

void KCZoneCtlr::act(int tag, int value) {
  if (tag != ShowSampleChTag) return;
  setSelfAsCurrent();
  setSampleChVisible(value);
  // Scrolling waits until the list has been laid out with the section opened or closed.
  listView().scrollToItem(zoneIndex());
}

bool KCZoneCtlr::mayChange(unsigned paramId, int value) {
  // Choosing the present type again counts as refused, so nothing is sent. Parameters other than
  // these two always pass.
  const bool may = paramId == kZoneBuffer ? mayPlayBuffer(value)
                   : paramId == kZoneType ? value != zoneType_ && (value != kLoopZone || mayBecomeLoopZone())
                                          : true;
  // The menu already shows the user's choice, so the values in force are selected again.
  if (!may && !closed()) showMenus();
  return may;
}

// Only a loop zone is restricted; a zone of another type may play whatever buffer it likes.
bool KCZoneCtlr::mayPlayBuffer(int buffer) {
  if (zoneType_ != kLoopZone || editor().bufferIsInLoopMode(buffer)) return true;
  mainCtlr()->showInfoMessage("Oops, you can only switch a Loop Zone to a buffer that is in Loop Record mode!",
                              "Zone Assignment Error");
  return false;
}

// Both conditions are looked up before a message appears, and if both fail the user gets both
// messages in turn.
bool KCZoneCtlr::mayBecomeLoopZone() {
  const bool loops = editor().bufferIsInLoopMode(bufferIndex());
  const bool taken = editor().bufferHasALoopZone(bufferIndex(), zoneIndex());
  if (!loops)
    mainCtlr()->showInfoMessage(
        "You can only switch a Zone into Loop Mode if its target Buffer is in Loop Record mode!", "Zone Type Error");
  if (taken)
    mainCtlr()->showInfoMessage(
        "The target Buffer for this Zone already has a Loop Zone.  Each Buffer can only have one Loop Zone...",
        "Zone Type Error");
  return loops && !taken;
}

// A change by the user makes its zone the current one. The last argument is true only when the
// buffer was changed.
void KCZoneCtlr::wasChanged(unsigned paramId, ParamValue) {
  editor().setCurrentZone(zoneIndex(), true, paramId == kZoneBuffer);
}

// The module ----------------------------------------------------------------------------------------------------------

void KCZoneCtlr::valueArrived(unsigned paramId, ParamValue value) {
  switch (paramId) {
    case kZoneType:
      // Stored before the editor is called, so that zoneType() already gives the new type there.
      zoneType_ = ZoneType(value.asInt());
      if (!suits(zoneType_)) editor().zoneTypeChanged();
      return;
    case kZoneBuffer:
      // In a kit, playsBuffer would move the zone index along with the buffer's, and the panel
      // would leave its part.
      if (value.asInt() == bufferIndex() || editor().isSampleKit()) return;
      playsBuffer(value.asInt());
      return editor().zoneChangedBuffer(zoneIndex());
    case kMidiInputMode:
      midiInputMode_ = value.asInt();
      return editor().keymapChanged();
    case kLatch:
      // With latch on, a press of Play stays down until the next; with it off, the button acts
      // only while held.
      if (auto* play = optional<KVButton>("playBtn"))
        play->setMode(value.asInt() ? KVButton::Toggle : KVButton::Momentary);
      return;
    case kShowZoneEditor:
      return showSampleCh(value.asInt());
    case kZoneZoomStart:
    case kZoneZoomEnd:
      return focusOnZoneZoom();
  }
}

// Only when it is another: the module tells the same again whenever it is asked for the zone.
void KCZoneCtlr::focusOnZoneZoom() {
  const wave::ZoomRange now{known(kZoneZoomStart).asFloat(), known(kZoneZoomEnd).asFloat()};
  // The two ends arrive one by one, so a pair may be half new. Going from 10-50 to 60-80, the
  // start gives 60-50, which is remembered but not shown; the end then gives 60-80, which is.
  if (std::exchange(zoom_, now) != now && now.start >= 0 && now.start < now.end)
    editor().focusBufferZoom(now, bufferIndex());
}

// The panels of the buffers and the zones, kept in step with the module's lists.
#include "model/runtime/primitive/param_value_groups.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/dialogs/modal_dialogs.h"
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"
#include "views/kv_list_view.h"
#include "views/palette.h"

using namespace quarlo_model;

// The lists -----------------------------------------------------------------------------------------------------------

void KCMultiSamplerCtlr::setupLists() {
  // Both lists get the same look and dragging. Their pasteboard types differ, which keeps a
  // dragged buffer apart from a dragged zone.
  for (const auto& [outlet, type] :
       {std::pair("bufferListView", KCBufferCtlr::kPasteboardType), {"zoneListView", KCZoneCtlr::kPasteboardType}}) {
    // A layout may do without one of the lists. That is why later methods ask has("zoneListView")
    // before they touch it.
    if (!has(outlet)) continue;
    setup(block(outlet));
    auto& list = out<KVListView>(outlet);
    list.setSelectionDrawStyle(KVListItem::Unmarked);  // the items light up by themselves
    list.setPasteboardDataType(type);
    list.setAllowsDragging(true);
    list.setBackgroundColor(paletteColor("SamplerBg2"));
  }
}

KVListView& KCMultiSamplerCtlr::bufferListView() { return out<KVListView>("bufferListView"); }
KVListView& KCMultiSamplerCtlr::zoneListView() { return out<KVListView>("zoneListView"); }

void KCMultiSamplerCtlr::layoutZoneListView() {
  if (has("zoneListView")) zoneListView().reload();
}

// Null for a number out of range, negative ones included; much of this class uses that as its test
// of whether a zone exists.
KCZoneCtlr* KCMultiSamplerCtlr::ctlrForZoneNum(int zone) const {
  return zone >= 0 && zone < numZones() ? zones_[size_t(zone)].get() : nullptr;
}

KCBufferCtlr* KCMultiSamplerCtlr::ctlrForBufferNum(int buffer) const {
  return buffer >= 0 && buffer < numBuffers() ? buffers_[size_t(buffer)].get() : nullptr;
}

ui::Ref<KVListItem> KCMultiSamplerCtlr::listItemForRow(int row, KVListView&) {
  // The item gets its layout before the list receives it, so a kit's folded part arrives at its
  // folded size. The row must be the number of an existing buffer, since it is not checked here.
  ctlrForBufferNum(row)->updateListItemLayout();
  return ctlrForBufferNum(row)->listItem().ref<KVListItem>();
}

ui::Ref<KVListItem> KCMultiSamplerCtlr::listItemForColumn(int column, KVListView&) {
  return ctlrForZoneNum(column)->listItem().ref<KVListItem>();
}

double KCMultiSamplerCtlr::widthForColumnListView(int column, KVListView&) {
  return ctlrForZoneNum(column)->listItem().preferredWidth();
}

// The list is told by its address. A click on a buffer may move the current zone too, and a click
// on a zone moves the current buffer.
void KCMultiSamplerCtlr::itemSelectedInListView(int item, KVListView& list) {
  &list == &bufferListView() ? setCurrentBuffer(item, true) : setCurrentZone(item, true);
}

std::string KCMultiSamplerCtlr::getPasteboardDataForItemIndexListView(int, KVListView& list) {
  // Eight raw bytes: the module's id, then the number of the selected item, in the byte order of
  // the machine. The length is passed along because zero bytes would end a plain C string.
  const int32_t numbers[] = {moduleId(), list.indexOfSelectedItem()};
  return {reinterpret_cast<const char*>(numbers), sizeof numbers};
}

// Runs after panels were added or removed and renumbered. The selection is set again after each
// reload, from the current numbers, so these must be right before the call.
void KCMultiSamplerCtlr::listsChanged() {
  bufferListView().reload();
  bufferListView().selectItemAtIndex(currBufferIndex_);
  layoutZoneListView();
  if (has("zoneListView")) zoneListView().selectItemAtIndex(currZoneIndex_);
  updateBufferNameMenus();
  updateGlobalsRow();
  keymapChanged();
  forceReloadMappingData();
}

// The current zone and buffer -----------------------------------------------------------------------------------------

// An echo that comes late would move what a pedal acts on.
void KCMultiSamplerCtlr::follow(const std::function<void()>& change) {
  // While the flag is up, setCurrentZone and setCurrentBuffer do not send their property back to
  // the module. It covers only what change does at once; work it puts off with later runs with the
  // flag down.
  followingModule_ = true;
  change();
  followingModule_ = false;
}

// Tells whether the current zone plays this buffer, and gives null if it plays another or there is
// none.
KCZoneCtlr* KCMultiSamplerCtlr::currentZoneOn(int buffer) const {
  KCZoneCtlr* zone = ctlrForZoneNum(currZoneIndex_);
  return zone && zone->bufferIndex() == buffer ? zone : nullptr;
}

// The current zone and buffer move together. Each method calls the other with false for the "also"
// argument, which keeps them from calling each other in a circle. Use force after a removal, when
// the same number can mean another zone.
void KCMultiSamplerCtlr::setCurrentZone(int index, bool alsoSetBuffer, bool force) {
  const KCZoneCtlr* zone = ctlrForZoneNum(index);
  if (!zone || (index == currZoneIndex_ && !force)) return;
  // Set before the calls below, which read the current zone from here.
  currZoneIndex_ = index;
  if (has("zoneListView")) zoneListView().selectItemAtIndex(index);
  showCurrentZoneInKeymap();
  updateBufferBindingsForCurrZone();
  if (!followingModule_) setIntProperty(kPropCurrZone, index);
  if (alsoSetBuffer) setCurrentBuffer(zone->bufferIndex(), false);
  for (const auto& buffer : buffers_) buffer->currentZoneChanged();
}

void KCMultiSamplerCtlr::setCurrentBuffer(int index, bool alsoSetZone, bool force) {
  if (index == currBufferIndex_ && !force) return;
  if (!ctlrForBufferNum(index)) return error("KCMultiSamplerCtlr.setCurrentBuffer, invalid index: %d\n", index);
  currBufferIndex_ = index;
  // After a click the list has the item selected already, so it is neither selected again nor
  // scrolled under the mouse.
  if (bufferListView().indexOfSelectedItem() != index) {
    bufferListView().selectItemAtIndex(index);
    bufferListView().scrollToItem(index);
  }
  if (!followingModule_) setIntProperty(kPropCurrBuffer, index);
  // A current zone that plays this buffer stays. Otherwise the first zone that does becomes
  // current, and if there is none, the zone stays on its other buffer.
  if (!alsoSetZone || currentZoneOn(index)) return;
  const auto first = std::ranges::find(zones_, index, &KCZoneCtlr::bufferIndex);
  if (first != zones_.end()) setCurrentZone((*first)->zoneIndex(), false);
}

// Only the current zone takes the current buffer with it. The zone itself has not changed, so
// setCurrentZone would do nothing and the markers are moved here.
void KCMultiSamplerCtlr::zoneChangedBuffer(int zone) {
  if (zone != currZoneIndex_) return;
  setCurrentBuffer(ctlrForZoneNum(zone)->bufferIndex(), false);
  updateBufferBindingsForCurrZone();
}

// The markers of the current zone stand in its buffer's waveform, and in no other.
void KCMultiSamplerCtlr::updateBufferBindingsForCurrZone() {
  for (const auto& buffer : buffers_) {
    if (const KCZoneCtlr* zone = currentZoneOn(buffer->bufferIndex())) {
      buffer->setCurrZoneName(zone->name());
      buffer->directSampleLoopMarkersToZone(currZoneIndex_);
    } else {
      buffer->hideSampleLoopMarkers();
    }
  }
}

// Panels come ---------------------------------------------------------------------------------------------------------

ui::Ref<KCBufferCtlr> KCMultiSamplerCtlr::createCtlrForBuffer(int buffer) {
  return ui::make<KCBufferCtlr>(*this, buffer);
}

ui::Ref<KCZoneCtlr> KCMultiSamplerCtlr::createCtlrForZone(int zone, int buffer, ZoneType type) {
  // Loop zones have a controller of their own, and the other types share one. A change of type may
  // therefore call for a new controller, see replaceUnsuitedZoneCtlrs.
  if (type == kLoopZone) return ui::make<KCZoneLoopCtlr>(*this, zone, buffer, type);
  return ui::make<KCZoneSynthCtlr>(*this, zone, buffer, type);
}

void KCMultiSamplerCtlr::addBufferCtlrsUpTo(int count) {
  // The count is a total, not a number to add: with three panels and a count of 5, numbers 3 and 4
  // are made. A count already reached does nothing, so a repeated report is harmless.
  if (count <= numBuffers()) return;
  while (numBuffers() < count) buffers_.emplace_back(createCtlrForBuffer(numBuffers()))->askForValues();
  listsChanged();
  if (ctlrForZoneNum(currZoneIndex_)) updateBufferBindingsForCurrZone();
}

void KCMultiSamplerCtlr::addZoneCtlrsUpTo(int count, const std::function<ZoneType(int)>& typeOf) {
  if (count <= numZones()) return;
  const bool first = zones_.empty();
  // A new zone stands on buffer 0 until the answers to askForValues say otherwise.
  for (int zone = numZones(); zone < count; ++zone)
    zones_.emplace_back(createCtlrForZone(zone, 0, typeOf(zone)))->askForValues();
  listsChanged();
  // Forced, because the current number may be 0 already, and the first zone would then never be
  // shown as current.
  if (first) setCurrentZone(0, true, true);
}

// Put off, so that a controller reporting its new type is not closed in the middle of its own
// call.
void KCMultiSamplerCtlr::zoneTypeChanged() { later(&KCMultiSamplerCtlr::replaceUnsuitedZoneCtlrs); }

void KCMultiSamplerCtlr::replaceUnsuitedZoneCtlrs() {
  for (auto& zone : zones_) {
    if (zone->suits(zone->zoneType())) continue;
    // The new controller takes the old one's place, number and buffer. The old one is held here
    // until it is closed and its name has been handed on; the other values are asked for again.
    const auto old = std::exchange(zone, createCtlrForZone(zone->zoneIndex(), zone->bufferIndex(), zone->zoneType()));
    old->close();
    zone->setName(old->name());
    zone->askForValues();
    layoutZoneListView();
  }
}

void KCMultiSamplerCtlr::addNewBuffer() {
  // The message has the number written out, so it must be changed along with the limit. The same
  // goes for the zones.
  if (numBuffers() >= kMaxBuffers)
    return mainCtlr()->showInfoMessage("You cannot create more than 32 Buffers!", "Add Buffer : Error");
  setDocEdited(true);
  // No panel is made here; addBufferCtlrsUpTo makes it once the count has grown.
  sendEvent(kAddBuffer, nullptr, nullptr, moduleEid());
}

void KCMultiSamplerCtlr::addNewZone() {
  if (numZones() >= int(kMaxZones))
    return mainCtlr()->showInfoMessage("You cannot create more than 16 Zones!", "Add Zone : Error");
  // A new zone spans the first buffer from 0 to 100 percent.
  makeNewZone(kAddZone, 0, 0, 100);
}

void KCMultiSamplerCtlr::makeNewZone(Command command, int buffer, float start, float end) {
  setDocEdited(true);
  sendEvent(command, ParamValueTriple::newPair(mm(), start, end, int(kFreeZone)), Integer::newInteger(mm(), buffer),
            moduleEid());
}

// Panels go -----------------------------------------------------------------------------------------------------------

bool KCMultiSamplerCtlr::confirmDeletion(const char* what, const std::string& name, const char* title) {
  return confirmController()->runModalWithMessage(std::string("Delete ") + what + " \"" + name + "\"?", title) ==
         Confirmation::Ok;
}

// The module tells nothing of what it deletes at our word. The lists may change while the question is open.
bool KCMultiSamplerCtlr::deleteBufferAtIndex(int index) {
  // The last buffer is refused with a message, while an empty list or a wrong number is refused
  // without one.
  if (numBuffers() == 1) mainCtlr()->showInfoMessage("You cannot delete the last Buffer!", "Delete Buffer : Error");
  if (numBuffers() <= 1 || !ctlrForBufferNum(index)) return false;
  // Holds the panel, not its number, while the question is open, so that it can be found again
  // afterwards.
  const auto buffer = buffers_[size_t(index)];
  const KCZoneCtlr* part = isSampleKit() ? ctlrForZoneNum(index) : nullptr;
  const bool confirmed = part ? confirmDeletion("Part", part->name(), "Delete Part")
                              : confirmDeletion("Buffer", buffer->name(), "Delete Buffer");
  // Checked again after the answer: meanwhile the buffer may have gone, or become the last.
  if (!confirmed || numBuffers() == 1 || !std::ranges::count(buffers_, buffer)) return false;
  // The number may have moved: a buffer asked about as 4 is 3 once one before it has gone.
  index = buffer->bufferIndex();
  // Sent before the panels are renumbered, with the number the buffer still has. In a kit the zone
  // with the same number goes too.
  sendEvent(kDeleteBuffer, Integer::newInteger(mm(), index), nullptr, moduleEid());
  if (isSampleKit()) removeZoneCtlr(index);
  removeBufferCtlr(index);
  // The next buffer has moved up to this number and becomes current; after the last in the list it
  // is buffer 0. Of three, deleting 1 selects 1, deleting 2 selects 0. Forced, since the number
  // may be unchanged.
  setCurrentBuffer(index < numBuffers() ? index : 0, true, true);
  return true;
}

void KCMultiSamplerCtlr::deleteZoneAtIndex(int index) {
  if (numZones() == 1) mainCtlr()->showInfoMessage("You cannot delete the last Zone!", "Delete Zone : Error");
  if (numZones() <= 1 || !ctlrForZoneNum(index)) return;
  const auto zone = zones_[size_t(index)];
  if (!confirmDeletion("Zone", zone->name(), "Delete Zone") || numZones() == 1 || !std::ranges::count(zones_, zone))
    return;
  // Read again for the same reason as in deleteBufferAtIndex.
  index = zone->zoneIndex();
  sendEvent(kDeleteZone, Integer::newInteger(mm(), index), nullptr, moduleEid());
  removeZoneCtlr(index);
  setCurrentZone(index < numZones() ? index : 0, true, true);
}

// For a deletion that the module reports: no question, and no event back.
void KCMultiSamplerCtlr::updateUIForDeletedBuffer(int index) {
  if (!ctlrForBufferNum(index)) return;
  removeBufferCtlr(index);
  if (!buffers_.empty()) setCurrentBuffer(currBufferIndex_, true, true);
}

void KCMultiSamplerCtlr::updateUIForDeletedZone(int index) {
  if (!ctlrForZoneNum(index)) return;
  // Read before removeZoneCtlr moves the current number. A current zone in front of the removed
  // one keeps its number and needs nothing more.
  const bool current = currZoneIndex_ >= index;
  removeZoneCtlr(index);
  if (current) setCurrentZone(currZoneIndex_, true, true);
}

// The zones of a deleted buffer play the first one.
void KCMultiSamplerCtlr::removeBufferCtlr(int index) {
  buffers_[size_t(index)]->close();
  buffers_.erase(buffers_.begin() + index);
  // A panel's number must equal its place in the vector, as lookups go by place and reports by
  // number.
  for (int later = index; later < numBuffers(); ++later) buffers_[size_t(later)]->setBufferIndex(later);
  // With buffer 2 deleted, a zone on 2 goes to 0 and one on 5 goes to 4. In a kit the zones are
  // left out, since each belongs to the part of its own number.
  for (const auto& zone : zones_)
    if (const int played = zone->bufferIndex(); played >= index && !isSampleKit())
      zone->setBufferIndex(played == index ? 0 : played - 1);
  // From 3 the current number goes to 2 when buffer 1 is removed; from 0 it stays at 0.
  if (currBufferIndex_ >= index) currBufferIndex_ = std::max(currBufferIndex_ - 1, 0);
  panelWasRemoved();
}

void KCMultiSamplerCtlr::removeZoneCtlr(int index) {
  if (!ctlrForZoneNum(index)) return;
  zones_[size_t(index)]->close();
  zones_.erase(zones_.begin() + index);
  for (int later = index; later < numZones(); ++later) zones_[size_t(later)]->setZoneIndex(later);
  if (currZoneIndex_ >= index) currZoneIndex_ = std::max(currZoneIndex_ - 1, 0);
  panelWasRemoved();
}

void KCMultiSamplerCtlr::panelWasRemoved() {
  setDocEdited(true);
  // Steps recorded before the removal can no longer be undone, now that the numbers have changed.
  flushUndoStack();
  listsChanged();
  // Only the removal that finds the flag down queues the call, so several in a row lead to one
  // round of questions.
  if (!std::exchange(valuesAreStale_, true)) later(&KCMultiSamplerCtlr::askForValuesAgain);
}

// What is known, and what was on its way, goes by the old numbers. Once for all that the module has removed together.
void KCMultiSamplerCtlr::askForValuesAgain() {
  // Lowered first, so that a removal from here on queues a new round.
  valuesAreStale_ = false;
  replaceUnsuitedZoneCtlrs();  // first, or they would be gone when their answers come
  for (const auto& buffer : buffers_) buffer->askForValues();
  for (const auto& zone : zones_) zone->askForValues();
  showCurrentZoneInKeymap();
  updateBufferBindingsForCurrZone();
}

// For the panels ------------------------------------------------------------------------------------------------------

void KCMultiSamplerCtlr::setRangeForCurrZoneOnBuffer(int buffer, float start, float end) {
  if (!currentZoneOn(buffer)) return;
  // Start 25 and end 75 give a sample start and loop start of 25, a loop end of 75 and a loop
  // length of 50.
  for (const auto& [id, percent] :
       {std::pair(kSampleStart, start), {kLoopStart, start}, {kLoopEnd, end}, {kLoopLength, end - start}})
    setParam(percent, id, unsigned(currZoneIndex_));
  setDocEdited(true);
}

void KCMultiSamplerCtlr::focusBufferZoom(wave::ZoomRange range, int buffer) {
  // The zoom belongs to the buffer, so here the index is a buffer's and not a zone's.
  setParam(range.start, kZoomStart, unsigned(buffer));
  setParam(range.end, kZoomEnd, unsigned(buffer));
}

// In ascending order of zone number, which is what gives a slice its position in the two methods
// below.
std::vector<int> KCMultiSamplerCtlr::sliceZonesOfBuffer(int buffer) const {
  std::vector<int> found;
  for (const auto& zone : zones_)
    if (zone->bufferIndex() == buffer && zone->zoneType() == kSliceZone) found.push_back(zone->zoneIndex());
  return found;
}

// With slices in zones 1, 3 and 4 and zone 3 current, the answer is 1. zoneIndexForSlice goes the
// other way, from 1 to 3, and both give -1 when there is no match.
int KCMultiSamplerCtlr::sliceIndexOfCurrentZoneForBuffer(int buffer) const {
  const std::vector<int> slices = sliceZonesOfBuffer(buffer);
  const auto found = std::ranges::find(slices, currZoneIndex_);
  return found == slices.end() ? -1 : int(found - slices.begin());
}

int KCMultiSamplerCtlr::zoneIndexForSlice(int slice, int buffer) const {
  const std::vector<int> slices = sliceZonesOfBuffer(buffer);
  return slice >= 0 && size_t(slice) < slices.size() ? slices[size_t(slice)] : -1;
}

bool KCMultiSamplerCtlr::bufferIsInLoopMode(int buffer) const {
  return ctlrForBufferNum(buffer) && ctlrForBufferNum(buffer)->isInLoopMode();
}

bool KCMultiSamplerCtlr::bufferHasALoopZone(int buffer, int excludingZone) const {
  return std::ranges::any_of(zones_, [=](const auto& zone) {
    // A zone can leave itself out by passing its own number; a negative number leaves out none.
    return zone->zoneIndex() != excludingZone && zone->bufferIndex() == buffer && zone->zoneType() == kLoopZone;
  });
}

void KCMultiSamplerCtlr::setLooperButtonEnabled(int buffer, unsigned paramId, bool enabled) {
  // The buffer must exist, as its controller is used unchecked.
  ctlrForBufferNum(buffer)->setLooperButtonEnabled(paramId, enabled);
  for (const auto& zone : zones_)
    if (zone->bufferIndex() == buffer) zone->setLooperButtonEnabled(paramId, enabled);
}

// Names and colours ---------------------------------------------------------------------------------------------------

void KCMultiSamplerCtlr::setNameForZone(const std::string& name, int index) {
  KCZoneCtlr* zone = ctlrForZoneNum(index);
  if (!zone) return;
  zone->setName(name);
  keymapChanged();
  // The rest concerns the current zone only: its name also stands under the key map and in its
  // buffer's waveform.
  if (index != currZoneIndex_ || isSampleKit()) return;
  showCurrentZoneInKeymap();
  if (KCBufferCtlr* buffer = ctlrForBufferNum(zone->bufferIndex())) buffer->setCurrZoneName(name);
}

void KCMultiSamplerCtlr::setNameForBuffer(const std::string& name, int index) {
  KCBufferCtlr* buffer = ctlrForBufferNum(index);
  // The same name again does nothing, which saves rebuilding the menus.
  if (!buffer || buffer->name() == name) return;
  buffer->setName(name);
  updateBufferNameMenus();
}

void KCMultiSamplerCtlr::updateBufferNameMenus() {
  bufferNameMenu_->removeAllItems();
  // Each title carries the number of its buffer, so the menu has to be refilled after renumbering
  // as well as after a new name. The zones show it anew afterwards.
  for (const auto& buffer : buffers_) bufferNameMenu_->addItemWithTitle(buffer->name(), buffer->bufferIndex());
  for (const auto& zone : zones_) zone->showMenus();
}

ui::Color KCMultiSamplerCtlr::colorForBuffer(int buffer) const {
  return ctlrForBufferNum(buffer) ? ctlrForBufferNum(buffer)->color() : ui::Color::white(0.5);
}

void KCMultiSamplerCtlr::bufferColorReported(int buffer, const Object* value) {
  // Null for a value that is not a colour, which is then ignored.
  const auto* stored = dynamic_cast<const quarlo_base::Color*>(value);
  if (!stored || !ctlrForBufferNum(buffer)) return;
  if (colorOf(*stored) == ui::Color{0, 0, 0, 0}) return storeColorForBuffer(genNextBufferColor(), buffer);  // none yet
  setColorForBuffer(colorOf(*stored), buffer);
}

void KCMultiSamplerCtlr::storeColorForBuffer(ui::Color color, int buffer) {
  // Tells the module as well; setColorForBuffer alone only paints the buffer and the zones that
  // play it.
  setProperty(kPropBufferColor, Integer::newInteger(mm(), buffer), newColor(mm(), color));
  setColorForBuffer(color, buffer);
}

void KCMultiSamplerCtlr::setColorForBuffer(ui::Color color, int index) {
  if (KCBufferCtlr* buffer = ctlrForBufferNum(index)) buffer->setColor(color);
  for (const auto& zone : zones_)
    if (zone->bufferIndex() == index) zone->setColor(color);
}

// Round the hues by about the golden angle, so that neighbours differ. Blue looks darkest, and is made palest.
ui::Color KCMultiSamplerCtlr::genNextBufferColor() {
  constexpr float kStep = 138.7f, kBlue = 248;
  // Hue 248 gives 0.1 and so a saturation of 0.55; hue 148 gives -0.15 and 0.8. Further away the
  // sum passes 1 and is capped: hue 48 would give 1.05.
  const float hue = nextBufferColorHue_, paler = 0.1f - 0.0025f * std::abs(kBlue - hue);
  // From hue 300 the next is 438.7 - 360 = 78.7. It is stored as a property too, so the module
  // knows where the round stands.
  nextBufferColorHue_ = hue + kStep > 360 ? hue + kStep - 360 : hue + kStep;
  setFloatProperty(kPropNextBufferHue, nextBufferColorHue_);
  return ui::Color::hsb(hue / 360, std::min(0.65f - paler, 1.f), 1);
}

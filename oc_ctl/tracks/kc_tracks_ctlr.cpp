/*
 * Holds the tracks of the session's stacks, lays them out beside a ruler, and passes the clock's
 * position to them. Three scroll views show headers, timelines and ruler; the timelines' one leads
 * and synchronizeScrollViews makes the others follow. Clock events and the master clock's raw beat
 * all end in setCurrBeat, which stores the beat and lets each track record, while animate draws
 * the wiper from the stored value. Edits of a selection go out to all tracks, since it may span
 * several.
 */
#include "oc_ctl/tracks/kc_tracks_ctlr.h"

#include "model/modules/clock/groove_clock.h"
#include "model/rack/document/list_edits.h"
#include "model/runtime/events/clock_message.h"
#include "model/runtime/events/document_ids.h"
#include "model/runtime/primitive/param_value_array.h"
#include "oc_ctl/app/kc_session_ctlr.h"
#include "oc_ctl/base/kc_main_ctlr.h"
#include "oc_ctl/tracks/kc_group_track_ctlr.h"
#include "oc_ctl/tracks/kv_timeline_ruler.h"
#include "oc_ctl/tracks/tracks_views.h"
#include "views/palette.h"

using namespace quarlo_event;
using quarlo_model::ParamValueArray;

namespace {

// Marks the ruler's changes, which arrive as float values and mean a wish to locate.
constexpr int kWiperTag = -103;

constexpr Control kTracksControls[] = {
    label("_zoomLbl", "Zoom"),
    push("_zoomInBtn", {}, "+"),
    push("_zoomOutBtn", {}, "-"),
    label("_timelineEnableLbl", "Arrangement:"),
    toggle("_timelineEnableBtn", property(kSessionArrangementEnabled))
        .icons(Icon::PowerOn, Icon::PowerOff)
        .noBorder()
        .tip("Enables/Disables playback of the arrangement"),
};

}  // namespace

KCTracksCtlr::KCTracksCtlr(KCSessionCtlr& session)
    : KCBindingCtlr("Tracks", session.modelEid(), &session, ""), session_(session) {}

KCTracksCtlr::~KCTracksCtlr() = default;

void KCTracksCtlr::init() {
  KCBindingCtlr::init();
  load("TracksProto");
  for (const Control& control : kTracksControls) setup(control);
  updateViewsFromBindings();
  out<KVView>("_timelineEnableBtn").setMainColor(paletteColor("k4NavBg3"));
  createScrollViews();
  for (const unsigned type : {kClockStart, kClockStop, kClockLocate}) subscribeToEvent(type, mainCtlr()->engineEid());
  // Subscribing comes before asking, so that no change is missed in between. The answer reaches
  // propertyChanged, which then listens to that clock's parameters; until it does, locateToBeat
  // can only warn.
  subscribeToPropertyChange(kSessionMasterClockEid);
  getProperty(kSessionMasterClockEid);
}

void KCTracksCtlr::makeFirstResponder() {
  auto& button = out<KVView>("_zoomInBtn");
  if (ui::Window* window = button.window()) window->makeFirstResponder(&button);
}

// Layout --------------------------------------------------------------------------------------------------------------

void KCTracksCtlr::createScrollViews() {
  bodyBgView_ = ui::make<KVTracksBgView>(paletteColor("k4NavBg2"));
  headerBgView_ = ui::make<KVTracksBgView>(paletteColor("k4NavBg3"));
  timelineRuler_ = ui::make<KVTimelineRuler>();
  timelineRuler_->setTag(kWiperTag);
  timelineRuler_->setDelegate(this);
  timelineRuler_->setEnabled(!mainCtlr()->isReWirePanel());  // the mixing host has the transport

  bodyScrollView_ = out<ui::ScrollView>("_tracksBodyScrollView").ref<ui::ScrollView>();
  // The timelines' scroll view comes with the loaded panel. The other two are built around it,
  // have no superview yet, and are therefore added to the body in the loop below.
  headerScrollView_ = ui::make<KVTracksScrollView>(bodyScrollView_);
  rulerScrollView_ = ui::make<KVTracksScrollView>(bodyScrollView_);
  bodyScrollView_->setDocumentView(bodyBgView_);
  headerScrollView_->setDocumentView(headerBgView_);
  rulerScrollView_->setDocumentView(timelineRuler_);
  for (const auto& view : {bodyScrollView_, headerScrollView_, rulerScrollView_}) {
    view->setBackgroundColor(paletteColor("k4NavBg2"));
    if (!view->superview()) bodyView()->addSubview(view);
  }
  // From here on scrolling the timelines moves headers and ruler along.
  bodyScrollView_->whenScrolled(shared_from_this(), [this] { synchronizeScrollViews(); });
  layoutTracks();
}

// Headers and timelines lie on grounds of one height, the first stack on top.
void KCTracksCtlr::layoutTracks() {
  const double needed = KVTimeline::kHeight * double(tracks_.size());
  // The width goes first: it can bring or remove the horizontal scroll bar, and with it change the
  // content height that is read next.
  bodyBgView_->setFrameSize({timeline::Scale{pixelsPerBeat()}.width(), bodyBgView_->frame().h});
  const double height = std::max(needed, bodyScrollView_->contentView().frame().h);
  headerBgView_->setFrameSize({bodyScrollView_->frame().x, height});
  bodyBgView_->setFrameSize({bodyBgView_->frame().w, height});
  for (size_t i = 0; i < tracks_.size(); ++i) {
    // y grows upwards, so the first track gets the highest place. With rows of 50 on a ground of
    // 200, tracks 0 and 1 stand at 150 and 100. Header and timeline share the place, each on its
    // own ground, and so stay in line.
    const ui::Point place{0, height - KVTimeline::kHeight * double(i + 1)};
    tracks_[i]->bodyView()->setFrameOrigin(place);
    tracks_[i]->timelineView()->setFrameOrigin(place);
  }
}

// The headers are as high, and the ruler is as wide, as what the scroll bars leave of the timelines.
void KCTracksCtlr::synchronizeScrollViews() {
  // The content view's frame is relative to its scroll view, so it is moved by that view's origin
  // to get body coordinates for the two others.
  const ui::Rect body = bodyScrollView_->frame(), shown = bodyScrollView_->contentView().frame().moved(body.origin());
  // Lays out anew only if the ground no longer has the height that layoutTracks would give it, and
  // not on each scroll.
  if (bodyBgView_->frame().h != std::max(KVTimeline::kHeight * double(tracks_.size()), shown.h)) layoutTracks();
  headerScrollView_->setFrame({0, shown.y, body.x, shown.h});
  rulerScrollView_->setFrame({body.x, body.maxY(), shown.w, KVTimelineRuler::kHeight});
  const ui::Rect visible = bodyScrollView_->documentVisibleRect();
  // Headers follow only up and down, the ruler only sideways.
  headerScrollView_->scrollTo({0, visible.y});
  rulerScrollView_->scrollTo({visible.x, 0});
}

void KCTracksCtlr::setTimelineZoomLevel(int level) {
  // Steps beyond either end of the zoom range stay at that end. Ruler and timelines must all get
  // the new scale, or clips and beat marks would no longer match; the layout then adapts the
  // ground's width.
  zoomLevel_ = std::clamp(level, 0, timeline::kMaxZoomLevel);
  timelineRuler_->setPixelsPerBeat(pixelsPerBeat());
  for (const auto& track : tracks_) track->timelineView()->setPixelsPerBeat(pixelsPerBeat());
  layoutTracks();
}

// Tracks --------------------------------------------------------------------------------------------------------------

void KCTracksCtlr::createTrackForGroup(KCGroupCtlr& group, int index) {
  const auto track = ui::make<KCGroupTrackCtlr>(group, *this);
  // An index out of range is pulled in: -1 puts the track first, one past the end puts it last.
  tracks_.insert(tracks_.begin() + std::clamp(index, 0, int(tracks_.size())), track);
  for (const auto& [ground, row] : {std::pair(headerBgView_, track->bodyView()),
                                    std::pair(bodyBgView_, ui::Ref<ui::View>(track->timelineView()))}) {
    // Rows are placed by layoutTracks alone, so they must not stretch or shift by themselves when
    // their ground is resized.
    row->setResizeMask(0);
    ground->addRow(row);
  }
  layoutTracks();
}

void KCTracksCtlr::deleteGroupCtlr(entityId group) {
  // For an unknown stack this is null, which matches no track, so nothing is erased.
  const KCGroupTrackCtlr* leaving = groupTrackCtlrForGroup(group.id);
  std::erase_if(tracks_, [leaving](const auto& track) { return track.get() == leaving; });
  layoutTracks();
}

void KCTracksCtlr::moveGroupAt(int from, int to) {
  if (quarlo_model::moveWithin(tracks_, from, to)) layoutTracks();
}

// Callers have to check for null, which is the answer to an id without a track, along with an
// error in the log.
KCGroupTrackCtlr* KCTracksCtlr::groupTrackCtlrForGroup(int groupId) const {
  const auto found = std::ranges::find(tracks_, groupId, &KCGroupTrackCtlr::groupId);
  if (found != tracks_.end()) return found->get();
  error("KCTracksCtlr, attempt to fetch invalid group, groupId: %d\n", groupId);
  return nullptr;
}

void KCTracksCtlr::enableTracks(bool enable) {
  // Starts at 1: the first track is left as it is.
  for (size_t i = 1; i < tracks_.size(); ++i) tracks_[i]->enableTrack(enable);
}

void KCTracksCtlr::setEnableArrangement(bool enable) {
  enableArrangement_ = enable;
  bodyBgView_->setNeedsDisplay();  // the clips' colours
}

void KCTracksCtlr::handleAudioLevelChanges(const ParamValueArray& levels) {
  // The levels come as one flat array of records of kSize values. The condition asks for a
  // record's last value, so an incomplete one at the end is skipped: were kSize 3, 7 values would
  // give two records. Adding to i, and not subtracting from the unsigned size, also keeps an empty
  // array from wrapping round.
  for (unsigned i = 0; i + LevelRecord::kSize - 1 < levels.size(); i += LevelRecord::kSize)
    if (KCGroupTrackCtlr* track = groupTrackCtlrForGroup(levels.get(i + LevelRecord::kSource).asInt()))
      track->meterAudioLevel(levels.get(i + LevelRecord::kDecibels).asFloat(),
                             levels.get(i + LevelRecord::kChannel).asInt());
}

// The clock -----------------------------------------------------------------------------------------------------------

bool KCTracksCtlr::transportIsRecording() const { return clockRuns_ && session_.mainRecEnabled(); }

void KCTracksCtlr::handleEvent(quarlo_base::Event* event) {
  const auto* clock = dynamic_cast<const ClockMessage*>(event);
  if (!clock) return KCBindingCtlr::handleEvent(event);
  if (clock->getEventType() == kClockLocate) {
    // The awaited jump has happened, so the clock's raw beats count again.
    locateScheduled_ = false;
    return setCurrBeat(clock->getBeatTime(), true);
  }
  // Must be set before setCurrBeat, because the tracks then ask transportIsRecording whether to
  // begin or end recording.
  clockRuns_ = clock->getEventType() == kClockStart;
  setCurrBeat(clock->getBeatTime(), false);
}

void KCTracksCtlr::propertyChanged(PropertyChangedMessage& change) {
  // Parameter changes are the clock's and end here; they do not reach the base class.
  if (change.propertyId == kPropChangedParams) {
    if (const auto* changes = dynamic_cast<const ParamValueArray*>(change.value.get())) clockParamsChanged(*changes);
    return;
  }
  // An answer that names the known clock again does not subscribe a second time.
  if (const auto* clock = dynamic_cast<const quarlo_base::EntityRef*>(change.value.get());
      clock && change.propertyId == kSessionMasterClockEid && clock->getEntityId() != clockEid_) {
    clockEid_ = clock->getEntityId();
    subscribeToPropertyChange(kPropChangedParams, clockEid_);
  }
  if (change.propertyId == kSessionArrangementEnabled) setEnableArrangement(intOf(change.value));
  KCBindingCtlr::propertyChanged(change);
}

void KCTracksCtlr::clockParamsChanged(const ParamValueArray& changes) {
  constexpr double kLongestStep = 4;  // beats. A clock that follows another one tells of a jump only when it is over.
  // Changes come as flat records too, and only the raw beat matters here. While a locate is under
  // way it is skipped, since it may still tell the old position.
  for (unsigned i = 0; i + ChangedParam::kSize - 1 < changes.size(); i += ChangedParam::kSize) {
    if (changes.get(i + ChangedParam::kId).asInt() != quarlo_module::GrooveClock::kRawBeat || locateScheduled_)
      continue;
    const double beat = changes.get(i + ChangedParam::kValue).asFloat();
    // A step of more than 4 beats either way counts as a jump: 10 to 15 or 10 to 2 is located, 10
    // to 13 is ordinary progress. The recorder treats the two differently.
    setCurrBeat(beat, std::abs(beat - currBeat_) > kLongestStep);
  }
}

void KCTracksCtlr::setCurrBeat(double beat, bool located) {
  // Stored first, because the tracks read it back through currBeat().
  currBeat_ = beat;
  for (const auto& track : tracks_) track->updateTrackWhileRecording(located);
}

// Without a clock nothing is sent and the flag stays down, as no locate event would come to clear
// it. Otherwise it is raised before the event is sent, so that beats from the old position are
// ignored until kClockLocate arrives.
void KCTracksCtlr::locateToBeat(float beat) {
  if (!clockEid_) return warn("KCTracksCtlr locateToBeat, no clock eid!\n");
  locateScheduled_ = true;
  sendEvent(kClockLocateToBeat, nullptr, quarlo_base::Float::newFloat(mm(), beat), clockEid_);
}

void KCTracksCtlr::animate(int) {
  if (!bodyView()->window()) return;
  // While a locate is under way the ruler is not set back to the old beat.
  if (!locateScheduled_) timelineRuler_->showBeat(currBeat_);
  // Cut to whole pixels, so that beats falling on the same pixel give the same place.
  const double x = std::trunc(currBeat_ * pixelsPerBeat());
  if (!bodyBgView_->showWiperAt(x)) return;
  const ui::Rect visible = bodyScrollView_->documentVisibleRect();
  // No target means the view stays where it is; otherwise only the horizontal position changes.
  if (const auto left = timeline::autoscrollTarget(x, visible.x, visible.w, pixelsPerBeat()))
    bodyScrollView_->scrollTo({*left, visible.y});
}

// The user ------------------------------------------------------------------------------------------------------------

// Zooming and locating change nothing that is saved.
void KCTracksCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  // Zooming in lowers the level and zooming out raises it. Both return before the base class is
  // reached.
  if (tag == tagOf("_zoomInBtn")) return setTimelineZoomLevel(zoomLevel_ - value);
  if (tag == tagOf("_zoomOutBtn")) return setTimelineZoomLevel(zoomLevel_ + value);
  KCBindingCtlr::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
  // The base class handles the button's binding first; then the local state follows at once,
  // without waiting for the property to come back.
  if (tag == tagOf("_timelineEnableBtn")) setEnableArrangement(value);
}

void KCTracksCtlr::viewChangedIndexFloatValueModFlags(int tag, int, float value, unsigned) {
  if (tag == kWiperTag) locateToBeat(value);
}

// With null every track loses its selection, as no timeline equals it.
void KCTracksCtlr::clearSelectionsExcept(const KVTimeline* except) {
  for (const auto& track : tracks_)
    if (track->timelineView().get() != except) track->timelineView()->clearSelection();
}

void KCTracksCtlr::ctlrContinueSelectionByDrag(timeline::Span beats, ui::Rect inWindow, const KVTimeline* exclude) {
  // The timeline that is left out is the one the caller names; the others each select what the
  // dragged area covers of them.
  for (const auto& track : tracks_)
    if (track->timelineView().get() != exclude) track->timelineView()->continueSelectionByDrag(beats, inWindow);
}

void KCTracksCtlr::ctlrEndSelectionByDrag() {
  for (const auto& track : tracks_) track->timelineView()->endSelectionByDrag();
}

void KCTracksCtlr::ctlrDeleteSelectedClips() {
  ui::Window::releaseMouse();  // a clip that is held can't say any more that it was let go
  for (const auto& track : tracks_) track->timelineView()->deleteSelectedClips();
}

void KCTracksCtlr::ctlrCloneSelectedClips() {
  for (const auto& track : tracks_) track->timelineView()->cloneSelectedClips();
}

// Cloning only makes views. They become edits for the engine here, when each track sends its own
// clones.
void KCTracksCtlr::ctlrInsertClonedClips() {
  for (const auto& track : tracks_) track->insertClonedClips();
}

void KCTracksCtlr::ctlrMoveSelectedClipsBy(int beats, timeline::DragMode mode) {
  // All tracks are asked before any is moved. A single refusal stops the whole move, so a
  // selection across several tracks keeps its shape and is never moved in part.
  for (const auto& track : tracks_)
    if (!track->timelineView()->verifyMoveSelectedClipsBy(beats, mode)) return;
  for (const auto& track : tracks_) track->timelineView()->moveSelectedClipsBy(beats, mode);
}

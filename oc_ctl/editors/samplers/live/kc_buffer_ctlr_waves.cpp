// A buffer's waveform: where its picture comes from, and what the mouse does in it.
#include "model/media/files/file_utils.h"
#include "model/media/media_buffer.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/events/standard.h"
#include "model/runtime/primitive/param_value_array.h"
#include "oc_ctl/editors/samplers/live/kc_buffer_ctlr.h"
#include "oc_ctl/editors/samplers/live/kc_multi_sampler_ctlr.h"
#include "oc_ctl/editors/samplers/players/sample_panel.h"
#include "oc_ctl/editors/samplers/wave_facets.h"
#include "views/kv_view_manager.h"

using namespace quarlo_model;
using quarlo_module::SamplerIds;

namespace {

// The overview shows the first four.
constexpr size_t kNumOverviewFacets = 4;
// Each row ties one property of the view to one parameter. The order counts: the overview takes
// the front of the table, so a row put among the first four changes what it shows.
// directSampleLoopMarkersToZone walks the same table to find the parameters that belong to a zone.
constexpr Facet kWaveFacets[] = {
    waveFacet<KVAudioView::ZoomStart>(SamplerIds::kZoomStart),
    waveFacet<KVAudioView::ZoomEnd>(SamplerIds::kZoomEnd),
    waveFacet<KVAudioView::LooperMode>(SamplerIds::kLooperMode),
    waveFacet<KVAudioView::RecOn>(SamplerIds::kRecOn),
    waveFacet<KVAudioView::RecLoc>(SamplerIds::kRecLocation),
    waveFacet<KVAudioView::EnableRec>(SamplerIds::kRecEnable),
    waveFacet<KVAudioView::SampleStart>(SamplerIds::kSampleStart),
    waveFacet<KVAudioView::LoopStart>(SamplerIds::kLoopStart),
    waveFacet<KVAudioView::LoopEnd>(SamplerIds::kLoopEnd),
    waveFacet<KVAudioView::LoopLength>(SamplerIds::kLoopLength),
    waveFacet<KVAudioView::SampleBoundsMode>(SamplerIds::kBoundsMode),
    waveFacet<KVAudioView::BoundsQuant>(SamplerIds::kBoundsQuantFraction),
    waveFacet<KVAudioView::ZoneLockedToRec>(SamplerIds::kLockToRecTap),
};

// The order of the numbers is their meaning, as the receiver reads them by place. A number added
// in the middle shifts all that follow.
ParamValueArray* newWaveNumbers(MemoryManager* mm, std::initializer_list<int> numbers) {
  ParamValueArray* list = ParamValueArray::newArray(mm, numbers.size());
  for (const int number : numbers) list->add(number);
  return list;
}

}  // namespace

// Both views are fetched before the cache is made, because its second callback redraws them. They
// share the one cache as their data source, so a piece of waveform that has arrived serves both.
void KCBufferCtlr::setupWaveform() {
  waveView_ = out<KVAudioWaveView>("audioWaveView").ref<KVAudioWaveView>();
  overview_ = out<KVAudioOverview>("audioOverview").ref<KVAudioOverview>();
  cache_ = std::make_shared<WaveCache>([this](const WaveCache::Request& request) { requestWave(request); },
                                       [this] {
                                         waveView_->updateWaveform();
                                         overview_->updateWaveform();
                                       });
  setup(shows<AudioWaveformSpec>("audioWaveView", kWaveFacets));
  // Of the 13 rows this takes zoom start, zoom end, looper mode and record on.
  setup(shows<AudioWaveformSpec>("audioOverview", std::span(kWaveFacets).first(kNumOverviewFacets)));
  setBufferIndex(bufferIndex());
  for (KVAudioView* view : std::initializer_list<KVAudioView*>{waveView_.get(), overview_.get()}) {
    view->setDataSource(cache_);
    view->setBackgroundColor(paletteColor("Gray00Clr"));
    view->setBorderColor(bodyColor());
  }
  waveView_->setContextualMenu(KVViewManager::instance().getMenu("MSampWaveView"));
}

// The picture ---------------------------------------------------------------------------------------------------------

// Every answer has the whole buffer read, and one that is still to come is as good as a new one.
void KCBufferCtlr::getAudioWaveform() {
  // exchange() returns the old flag while it sets the new one, so only the first call sends. Later
  // calls do nothing until waveformChanged has seen the whole buffer.
  if (!std::exchange(waveformIsAskedFor_, true)) getPropertyAt(quarlo_event::kPropAudioWaveform, bufferIndex());
}

// Takes three numbers: first frame, count of frames and length of the buffer. A value of another
// class is ignored and leaves the flag of getAudioWaveform as it was.
void KCBufferCtlr::waveformChanged(const Object* value) {
  const auto* numbers = dynamic_cast<const ParamValueArray*>(value);
  if (!numbers) return;
  enum { First, Count, Length };
  // Negative numbers become 0 before the cast, since -1 would turn into 4294967295 frames.
  const auto frames = [numbers](size_t i) { return uint32_t(std::max(numbers->get(i).asInt(), 0)); };
  cache_->updateWaveCacheFromStart(frames(First), frames(Count), frames(Length));
  // A report of 4800 frames out of 48000 refreshes the cache and stops here, with the question
  // still open. Only when count and length agree is it closed; for an empty buffer both are 0 and
  // agree too.
  if (frames(Count) != frames(Length)) return;
  waveformIsAskedFor_ = false;
  // Slices that are already there are kept, and a hidden panel doesn't ask.
  if (slicePrefsVisible_ && !slices_) askForSlices(kReloadSliceAnalysis);
}

// The numbers come back with the answer, and the last tells for which picture it is.
void KCBufferCtlr::requestWave(const WaveCache::Request& request) {
  // The cache can outlive the panel, as the views share it, so a request may still come after
  // closing.
  if (closed()) return;
  const int pairs = int(request.numPairs());
  ArrayList* list = ArrayList::newArray(mm(), 2);
  // Both lists begin with the buffer and end with the serial, but they count differently: an
  // update gives the number of floats, 2 * pairs, and a segment the number of pairs.
  list->add(request.isUpdate()
                ? newWaveNumbers(mm(), {bufferIndex(), int(request.firstFrame), int(request.frames), request.zoom,
                                        request.segment, 2 * pairs, request.serial})
                : newWaveNumbers(mm(), {bufferIndex(), request.segment, request.zoom, pairs, request.serial}));
  // The buffer that goes along has room for two floats a pair, so 512 pairs take 1024 elements.
  sendEvent(request.isUpdate() ? kGetAudioWaveUpdate : kGetAudioWaveSegment, list,
            MediaBuffer::newBuffer(mm(), kCvPort, sizeof(float), 2 * unsigned(pairs)), moduleEid());
}

// An answer without its numbers or its picture is dropped. The length given to the cache is the
// active elements plus 2, held to what the buffer has: 1022 active of 1024 give 1024, and so do
// 1024 active.
void KCBufferCtlr::waveArrived(const quarlo_event::StandardMessage& answer) {
  const auto* list = dynamic_cast<const ArrayList*>(answer.getArg());
  const auto* numbers = list ? list->get<ParamValueArray>(kWaveNumbers) : nullptr;
  const auto* picture = dynamic_cast<const MediaBuffer*>(answer.getValue());
  if (!numbers || !picture) return;
  const auto at = [numbers](size_t i) { return numbers->get(i).asInt(); };
  // The type of the event decides by which places the numbers are read. A segment leaves the two
  // frame fields at their defaults.
  const WaveCache::Request request =
      answer.getEventType() == kAudioWaveUpdate
          ? WaveCache::Request{at(kUpdateSerial), at(kUpdateZoom), at(kUpdateSegment), uint32_t(at(kUpdateFirstFrame)),
                               uint32_t(at(kUpdateFrames))}
          : WaveCache::Request{at(kSegmentSerial), at(kSegmentZoom), at(kSegmentIndex)};
  // The active elements end one pair early.
  cache_->take(request, {picture->cv(), std::min(picture->getNumActiveElements() + 2, picture->getRawNumElements())});
}

// Clearing is set as a value of the view, but ending it is a call of its own. Both views are kept
// alike.
void KCBufferCtlr::setCleared(bool cleared) {
  for (KVAudioView* view : std::initializer_list<KVAudioView*>{waveView_.get(), overview_.get()})
    cleared ? view->setValue(KVAudioView::Cleared, 1) : view->endCleared();
}

// What is drawn over it -----------------------------------------------------------------------------------------------

void KCBufferCtlr::setSampleName(const std::string& name) {
  // An empty name leaves the old one in place and asks for nothing.
  if (name.empty()) return;
  const std::string before = std::exchange(sampleName_, name);
  // Only a change from one real name to another starts a new analysis. The first name a panel
  // gets, or the same name reported again, does not.
  if (slicePrefsVisible_ && before != name && !before.empty()) askForSlices(kRunSliceAnalysis);
  showSampleName();
  getAudioWaveform();
}

void KCBufferCtlr::showSampleName() {
  constexpr double kMargin = 100;
  // A slash marks a path, which is shortened to the width of the label less the margin: 300 of
  // 400. A plain name is shown as it is.
  const bool isPath = sampleName_.find('/') != std::string::npos;
  waveView_->setLabelAt(KVAudioWaveView::UpperLeft,
                        isPath
                            ? SamplePanel::fitPath(sampleName_, waveView_->labelFontAttrs(KVAudioWaveView::UpperLeft),
                                                   waveView_->upperLeftLabelWidth() - kMargin)
                            : sampleName_);
}

// Taps beyond the end of the list get -1: with 3 places, tap 3 and up. A value of another class
// leaves the taps where they were.
void KCBufferCtlr::updateDisplayForPlaybackTaps(const Object* value) {
  const auto* places = dynamic_cast<const ParamValueArray*>(value);
  for (int tap = 0; places && tap < KVAudioWaveView::kNumPlaybackTaps; ++tap)
    waveView_->setPlaybackTap(tap, size_t(tap) < places->size() ? places->get(size_t(tap)).asFloat() : -1);
}

// The zone number is set first, because ask() is given only the parameter and not the zone.
void KCBufferCtlr::directSampleLoopMarkersToZone(int zone) {
  setZoneIndex(zone);
  for (const Facet& shown : kWaveFacets)
    if (isZoneParam(shown.paramId)) ask(shown.paramId);
  waveView_->setSampleLoopMarkersVisible(true);
}

void KCBufferCtlr::hideSampleLoopMarkers() {
  waveView_->setSampleLoopMarkersVisible(false);
  waveView_->setLabelAt(KVAudioWaveView::LowerCenter, "");
}

void KCBufferCtlr::setCurrZoneName(const std::string& name) {
  waveView_->setLabelAt(KVAudioWaveView::LowerCenter, "Curr Zone: " + name);
}

// The mouse -----------------------------------------------------------------------------------------------------------

void KCBufferCtlr::scrubPlayToLoc(wave::Full at) {
  // The buffer is made current before the zone is looked up. If the current zone plays another
  // buffer there is no zone here, and nothing is scrubbed.
  setSelfAsCurrent();
  if (KCZoneCtlr* zone = editor().currentZoneOn(bufferIndex())) zone->scrubPlayToLoc(at);
}

void KCBufferCtlr::zoomTo(wave::ZoomRange range) { editor().focusBufferZoom(range, bufferIndex()); }

void KCBufferCtlr::viewChangedIndexContextualMenuKeyMenuItemTag(int tag, int index, const std::string& menuKey,
                                                                int item) {
  // The values are the item numbers of the menu, so their order must match it.
  enum { SetBounds, NewZone, NewBufferAndZone };
  if (menuKey != "MSampWaveView")
    return KCSamplerPanelCtlr::viewChangedIndexContextualMenuKeyMenuItemTag(tag, index, menuKey, item);
  // The selection is read before endSelection() and then ended whatever was chosen, even if it was
  // not valid.
  const bool valid = waveView_->selectionValid();
  const float start = waveView_->selectionStart(), end = waveView_->selectionEnd();
  waveView_->endSelection();
  if (valid && item == SetBounds) editor().setRangeForCurrZoneOnBuffer(bufferIndex(), start, end);
  if (valid && item == NewZone) editor().makeNewZone(kAddZone, bufferIndex(), start, end);
  if (valid && item == NewBufferAndZone) editor().makeNewZone(kAddZoneAndBuffer, bufferIndex(), start, end);
}

bool KCBufferCtlr::canLoadFile(const std::string& path) { return FileUtils::isAudioFile(path); }

void KCBufferCtlr::viewChangedIndexDraggedFilesFromBrowser(int tag, int action, const std::vector<std::string>& files,
                                                           bool) {
  // Only a drop on the waveform counts. Files that aren't audio are left out, and if none remain
  // loadAudioFiles returns at once.
  if (tag != waveView_->tag()) return;
  std::vector<std::string> sounds;
  std::ranges::copy_if(files, std::back_inserter(sounds), FileUtils::isAudioFile);
  loadAudioFiles(sounds, action);
}

void KCBufferCtlr::loadAudioFiles(const std::vector<std::string>& paths, int action) {
  // Without paths nothing is sent, and the document is not marked as edited.
  if (paths.empty()) return;
  ArrayList* list = ArrayList::newArray(mm(), paths.size());
  for (const std::string& path : paths) list->add(String::newFromCString(mm(), path));
  // The buffer number and the action of the drop go beside the list of paths. The action is passed
  // on as it came.
  setProperty(kPropLoadAudioFiles, newWaveNumbers(mm(), {bufferIndex(), action}), list);
  setDocEdited(true);
}

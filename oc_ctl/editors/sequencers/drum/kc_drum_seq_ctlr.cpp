/*
 * Builds the drum sequencer's panel, where each track has a row of velocity sliders along with its
 * name, mute, pitch, channel and clear button. All kTracks tracks are set up once in
 * createBindings. Choosing a number of tracks afterwards changes only the height of the body, so
 * no track is bound again or loses its values. A change in the number of columns widens the track
 * box and scrolls the first tracks back into sight.
 */
#include "oc_ctl/editors/sequencers/drum/kc_drum_seq_ctlr.h"

#include "model/modules/sequencers/drum/drum_seq.h"
#include "views/kv_scroller.h"
#include "views/palette.h"

using namespace sequencer;

namespace {

constexpr int kTracks = DrumSeq::kMaxTracks;

// In the rows repeated by times(), # stands for the track's number, counted from 1. setupDrumRow
// puts together the same names by hand, such as _track1Label.
constexpr Control kDrumControls[] = {
    push("_zeroAllGateBtn", event(kSeqZeroGates), "Zero All").step(),
    label("_selLbl", "Sel.", Just::Left),
    toggle("_muteBtn", kNsMainMuteID, "mute"),
    label("_quantizeLbl", "Key      Oct", Just::Left),
    label("_defaultVelocityLbl", "Default Velocity"),
    real("_defaultVelocityNumBox", DrumSeq::kDefaultVelocity),
    label("_midiChannelLbl", "MIDI Ch"),
    label("_midiCh#Lbl", "Track #", Just::Centre).times(kTracks),
    menu("_midiCh#Menu", DrumSeq::kTrackChannel, "1to16").times(kTracks),
    value("_track#Label", property(DrumSeq::kTrackName), "Track #", Just::Left).editable().times(kTracks),
    toggle("_track#MuteBtn", DrumSeq::kTrackMute, "Mute").times(kTracks),
    menu("_baseNote#Menu", kNsBasePitchNoteID, "pitchBase").times(kTracks),
    menu("_baseOctave#Menu", kNsBasePitchOctaveID, "pitchOct").times(kTracks),
    push("_clear#Btn", DrumSeq::kTrackClear)
        .step("Clear Track")
        .icons(Icon::SmallX, Icon::SmallX)
        .tip("Clear the track")
        .times(kTracks),
};

// The tracks and their headers lie in separate scroll views, which have to stand at the same
// height.
constexpr const char* kTrackScrollViews[] = {"_drumTracksScrollView", "_drumLeftHeader"};

}  // namespace

void KCDrumSeqCtlr::createBindings() {
  const auto lanes = std::span(kStepLanes).first(std::size(kStepLanes) - 1);  // the velocities are the tracks'
  setupNoteSequencer(lanes, lanes.size());
  setupControls({kCommandControls, kDrumControls});
  for (int track = 0; track < kTracks; ++track) setupDrumRow(track);
  for (const char* outlet : kTrackScrollViews) out<KVGeneralScrollView>(outlet).setDelegate(this);

  // A copy, so the changes stay with this panel. detail2 is derived from detail1 and has to be set
  // after it.
  Look look = slateLook();
  look.detail1 = ui::Color::hsb(0.65f, 0.2f, 0.32f);
  look.detail2 = darker(look.detail1, 0.3f);
  setupLook(look);
  auto& tracks = out<ui::ScrollView>("_drumTracksScrollView");  // seen between the rows
  tracks.setBackgroundColor(look.border);
  tracks.setDrawsBackground(true);

  setupModuleSizeMenu("# Trcks", "1to16");
  setModuleSize(4);
}

// Tracks count from 0 and outlets from 1, so track 0 has _track1Row. Each row is bound to a
// velocity parameter of its own.
void KCDrumSeqCtlr::setupDrumRow(int track) {
  const std::string number = std::to_string(track + 1);
  auto& row = out<KVSliderRow2>("_track" + number + "Row");
  row.setRangeMode(KVSliderRow2::Unipolar);
  row.showValueLabels(false);
  setupRow(row, int(DrumSeq::velocityParamIdForTrack(track)), SliderRowSpec::newSpec(mm()),
           {skips(), start(), end(), now(), stripes()});

  KVView& name = setupFlat(("_track" + number + "Label").c_str(), slateLook().ground);
  name.setDrawBackground(true);
  name.setTextColor(ui::Color::hsb(0.6166667f, 0.1f, 0.75f));
  setupFlat(("_clear" + number + "Btn").c_str(), bodyColor());
}

void KCDrumSeqCtlr::setModuleSize(int numTracks) {
  constexpr double kTrackHeight = 62, kHeightWithoutTracks = 218;
  // Four tracks give 218 + 4 * 62 = 466. A number below 1 gives the height for one track, 280, and
  // one above kTracks the height for all.
  setBodyHeight(kHeightWithoutTracks + kTrackHeight * std::clamp(numTracks, 1, kTracks));
}

// All tracks are there, and the first ones are in sight.
void KCDrumSeqCtlr::resizeSeqScrollViewNumCols(int columns) {
  ModuleEditor::resizeSeqScrollViewNumCols(columns);
  auto& tracks = out<ui::View>("_trackBox");
  // Takes the width of _steps after the base class has dealt with the new columns; the height
  // stays.
  tracks.setFrameSize({out<ui::View>("_steps").frame().w, tracks.frame().h});
  for (const char* outlet : kTrackScrollViews) out<ui::ScrollView>(outlet).scrollTo({0, tracks.frame().h});
}

// Sideways it moves the steps; those pass the rest on to the stack.
void KCDrumSeqCtlr::scrollWheelTag(const ui::Event& event, int) {
  out<ui::ScrollView>("_seqScrollView").scrollWheel(event);
}

bool KCDrumSeqCtlr::isMappedByStep(unsigned id) const {
  // An id that is no track's velocity lane gives a negative track and is left to the base class.
  return DrumSeq::trackOfLane(id) >= 0 || ModuleEditor::isMappedByStep(id);
}

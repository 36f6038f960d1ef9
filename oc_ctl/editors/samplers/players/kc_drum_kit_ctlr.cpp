/*
 * Runs the drum kit's editor: a strip of controls for each part, and one detail panel that the
 * tabs point at one part at a time. The strips are bound to their parts once, while the detail
 * keeps a continuous range of tags whose part index is rewritten when a tab is chosen. Samples
 * come from a strip's Load button, from dropped files or from the browser, and a loaded file's
 * name appears on both the strip and the tab. focusIndex_ carries the part that a later choice in
 * the browser is meant for.
 */
#include "oc_ctl/editors/samplers/players/kc_drum_kit_ctlr.h"

#include "model/media/files/file_utils.h"
#include "model/rack/document/browser_item.h"
#include "platform/utf8.h"
#include "views/kv_label.h"
#include "views/kv_number_box.h"
#include "views/kv_tabs_button.h"
#include "views/kv_view_manager.h"

using namespace quarlo_event;
using quarlo_model::FileUtils;

namespace {
namespace drum_kit {

using M = quarlo_module::DrumKit;

// createBindings repeats each entry for all parts, the # standing for the part. setupStrip reaches
// the same views through ofPart, so names here and there must agree. The envelope knobs have no
// label entries, since setupStrip writes a letter on each.
constexpr Control kStripControls[] = {
    waveform<M::kSampleStart, M::kLoopStart, M::kLoopEnd>("drumWaveform#"),
    label("sampleLbl#", "", Just::Left),
    push("playBtn#", M::kRunState).icons(Icon::Play, Icon::Play).accent(),
    toggle("muteBtn#", M::kPartOn).icons(Icon::PowerOn, Icon::PowerOff).accent(),
    toggle("mainOutMuteBtn#", M::kPartMute, "m").accent(),
    toggle("loopModeBtn#", M::kLoopMode, "Lp").accent(),
    label("tuneLbl#", "Tune", Just::Centre),
    knob("tuneKnob#", M::kTune).centred().accent().withBox("tuneNumBox#", 2),
    slider("startSlider#", M::kSampleStart).accent().tip("Sample Start"),
    slider("loopStartSlider#", M::kLoopStart).accent().tip("Loop Start"),
    slider("loopEndSlider#", M::kLoopEnd, 0.01f, 100).accent().tip("Loop End"),
    label("minNnLbl#", "Min"),
    whole("minNnNumBox#", M::kMinNote).noteNames().allowNoteNames().accent(),
    label("maxNnLbl#", "Max"),
    whole("maxNnNumBox#", M::kMaxNote).noteNames().allowNoteNames().accent(),
    knob("attackKnob#", M::kAttack).accent(),
    knob("holdKnob#", M::kHoldTime).accent(),
    knob("decayKnob#", M::kDecay).accent(),
    knob("sustainKnob#", M::kSustain).accent(),
    knob("releaseKnob#", M::kRelease).accent(),
    label("panLbl#", "Pan", Just::Centre),
    knob("panKnob#", M::kPan).centred().accent(),
    label("xFadeLbl#", "XFde", Just::Centre),
    knob("xFadeKnob#", M::kCrossFade).accent(),
    label("volumeLbl#", "Vol", Just::Centre),
    knob("volumeKnob#", M::kPartVolume).accent(),
    label("velocityLbl#", "Vel", Just::Centre),
    knob("velocityKnob#", M::kVelocitySense).accent(),
    toggle("chokeBtn#", M::kChoke, "<-choke").accent(),
};

// These exist once and have no #. Many share a parameter with a strip control, as tuneNumBox does
// with tuneKnob#, so the same value can be edited in both places. Each entry is set up inside the
// tag range that showZone walks, so a control added to this table follows the tabs without further
// code.
constexpr Control kDetailControls[] = {
    label("ampEnvLabel", "Amp Env", Just::Centre),
    label("ampAttackLabel", "Attack", Just::Centre),
    knob("ampAttackKnob", M::kAttack).accent(),
    label("ampHoldLabel", "Hold", Just::Centre),
    knob("ampHoldKnob", M::kHoldTime).accent(),
    label("ampDecayLabel", "Decay", Just::Centre),
    knob("ampDecayKnob", M::kDecay).accent(),
    label("ampSustainLabel", "Sust.", Just::Centre),
    knob("ampSustainKnob", M::kSustain).accent(),
    label("ampReleaseLabel", "Release", Just::Centre),
    knob("ampReleaseKnob", M::kRelease).accent(),
    label("filterEnvLabel", "Filter Env", Just::Centre),
    label("filterAttackLabel", "Attack", Just::Centre),
    knob("filterAttackKnob", M::kEnv2Attack).accent(),
    label("filterHoldLabel", "Hold", Just::Centre),
    knob("filterHoldKnob", M::kEnv2HoldTime).accent(),
    label("filterDecayLabel", "Decay", Just::Centre),
    knob("filterDecayKnob", M::kEnv2Decay).accent(),
    label("filterSustainLabel", "Sust.", Just::Centre),
    knob("filterSustainKnob", M::kEnv2Sustain).accent(),
    label("filterReleaseLabel", "Release", Just::Centre),
    knob("filterReleaseKnob", M::kEnv2Release).accent(),
    label("filterModeLabel", "Filter", Just::Centre),
    menu("filterModeMenu", M::kFilterMode, "FilterAllModeMenu").accent(),
    label("cutoffLabel", "Cutoff", Just::Centre),
    knob("cutoffKnob", M::kCutoff).accent(),
    label("cutoffAdjustLabel", "Env.Amt.", Just::Centre),
    knob("cutoffAdjustKnob", M::kCutoffAdjust).centred().accent(),
    label("resonanceLabel", "Res.", Just::Centre),
    knob("resonanceKnob", M::kResonance).accent(),
    label("lfo1Label", "LFO", Just::Centre),
    label("lfo1WaveLabel", "Wave", Just::Centre),
    menu("lfo1WaveMenu", M::kLfoWaveform, "LfoWaveformMenu").accent(),
    label("lfo1UnitLabel", "Unit", Just::Centre),
    menu("lfo1UnitMenu", M::kLfoUnit, "LfoBaseUnitMenu").accent(),
    knob("lfo1RateKnob", M::kLfoFrequency, 1, 50).accent().withBox("lfo1RateNumBox", 2),
    label("modSrcLabel", "Modulation Src", Just::Centre),
    label("modDestLabel", "Modulation Dest", Just::Centre),
    label("modAmtLabel", "Amt", Just::Centre),
    menu("mod1SrcMenu", M::kModSource, nullptr).accent(),
    menu("mod1DestMenu", M::kModDestination, nullptr).accent(),
    knob("mod1AmountKnob", M::kModAmount).centred().accent().withBox("mod1AmountNumBox", 2),
    menu("mod2SrcMenu", M::kModSource2, nullptr).accent(),
    menu("mod2DestMenu", M::kModDestination2, nullptr).accent(),
    knob("mod2AmountKnob", M::kModAmount2).centred().accent().withBox("mod2AmountNumBox", 2),
    label("crossFadeLabel", "XFade", Just::Centre),
    knob("crossFadeKnob", M::kCrossFade).accent(),
    toggle("loopModeBtn", M::kLoopMode, "Lp").accent(),
    toggle("constLoopPitchBtn", M::kConstLoopPitch, "CP").accent(),
    label("panLabel", "Pan", Just::Centre),
    knob("panKnob", M::kPan).centred().accent(),
    toggle("mainOutMuteBtn", M::kPartMute, "Main Out Mute").accent(),
    label("velocitySenseLabel", "Vel.Sense", Just::Centre),
    knob("velocitySenseKnob", M::kVelocitySense).accent(),
    label("minNnLabel", "Min"),
    whole("minNnNumBox", M::kMinNote).noteNames().allowNoteNames().accent(),
    label("maxNnLabel", "Max"),
    whole("maxNnNumBox", M::kMaxNote).noteNames().allowNoteNames().accent(),
    label("tuneLabel", "Tune"),
    real("tuneNumBox", M::kTune).precision(3).accent(),
};

constexpr Frame kFrames[] = {{"drumBlock1"}, {"drumBlock2"}, {"drumBlock3"}, {"drumBlock4"}, {"drumBlock5"},
                             {"drumBlock6"}, {"drumBlock7"}, {"drumBlock8"}, {"detailBlock"}};

// Counted in characters, so that none is cut in two.
std::string shortNameOf(const std::string& path) {
  // A name of exactly 15 characters stays whole. "KickDrumLongTail" has 16, so the count passes
  // the limit at its last letter and the result is "KickDrumLongTai...".
  constexpr int kMostCharacters = 15;
  const std::string name = FileUtils::getFileNameNoExt(path);
  int characters = 0;
  for (size_t i = 0; i < name.size(); ++i) {
    // Only the first byte of a character raises the count, so the cut always falls just before a
    // whole character, and a name with accents may hold more than 15 bytes.
    const bool continues = platform::continuesCharacter(name[i]);
    if (!continues && ++characters > kMostCharacters) return name.substr(0, i) + "...";
  }
  return name;
}

}  // namespace drum_kit
}  // namespace

// The table is a constant at namespace scope, so the span stays valid for as long as the program
// runs.
std::span<const Frame> KCDrumKitCtlr::frames() const { return drum_kit::kFrames; }

void KCDrumKitCtlr::createBindings() {
  for (const Control& control : drum_kit::kStripControls) setup(control.times(numPlaces()));
  for (int part = 0; part < numPlaces(); ++part) setupStrip(part);

  // The tabs' tag is taken just before those of the detail controls and marks the start of their
  // range. Nothing but detail controls may be set up between here and the takeTag below, or
  // showZone would move foreign bindings to another part.
  tabsTag_ = setup(block("zoneTabsBtn").body());
  auto& tabs = out<KVTabsButton>("zoneTabsBtn");
  // The editor's accent in a darker shade. The detail block gets the same colour below, so the
  // tabs and the panel look like one piece.
  const ui::Color tabColor = ui::Color::hsb(kDecl.accent.hue, kDecl.accent.saturation, 0.32);
  tabs.setTabHeight(18);
  tabs.setFontAttrs(KVViewManager::instance().getFontAttrs("GroupName"));
  tabs.setEditable(true);
  // Parts count from 0 but are shown from 1. These numbers stay until showAudioFile puts a
  // sample's name in their place.
  for (int part = 0; part < numPlaces(); ++part) tabs.addItem(std::to_string(part + 1), tabColor);
  for (const Control& control : drum_kit::kDetailControls) setup(control);
  // Takes one more tag that no control uses, as the exclusive end of the detail's range.
  detailEnd_ = takeTag();

  ModuleEditor::createBindings();
  dress({"detailBlock"}, {.background = tabColor});
  dress({"crossFadeKnob"}, {.background = darkGround(), .main = paletteColor("k3MainSel")});
  // Reaches the number boxes by type through the detail view, so a box added to the table needs no
  // entry here. The strips' boxes lie outside that view.
  Look{.text = lightText(), .borderless = true}.applyToEvery<KVNumberBox>(*detailView());
  getProperty(kPropModSources);
  getProperty(kPropModDestinations);
}

void KCDrumKitCtlr::setupStrip(int part) {
  constexpr int kPartsInARow = 4;
  // The part is captured by value because the action runs long after this method has returned.
  setupAction(ofPart("loadSampleBtn", part), "Load", [this, part] { doLoadSampleDialog(part); });
  // The choke button shows only on the last part of each row of four, that is on parts 3 and 7
  // counted from 0. The others have one too, but hidden.
  out<KVView>(ofPart("chokeBtn", part)).setHidden(part % kPartsInARow != kPartsInARow - 1);
  const auto own = [part](const char* outlet) { return ofPart(outlet, part); };
  // Hue is a fraction of the colour circle, so two thirds is blue. The point in 2. matters: 2 / 3
  // in whole numbers would be 0, which is red.
  const ui::Color switchGround = ui::Color::hsb(2. / 3, 0.1, 0.32);
  dress({own("drumWaveform")}, {.border = accentColor()});
  dress({own("playBtn")}, {.radius = 5});
  dress({own("muteBtn")}, {.main = accentColor()});
  dress({own("mainOutMuteBtn"), own("chokeBtn")}, {.background = switchGround, .main = yellow(), .radius = 5});
  dress({own("loopModeBtn")}, {.background = switchGround, .main = paletteColor("k3MainSel"), .radius = 5});
  dress({own("startSlider"), own("loopStartSlider"), own("loopEndSlider")},
        {.background = darkGround(), .main = yellow(), .border = accentColor()});
  dress({own("volumeKnob")}, {.main = yellow()});
  const std::pair<const char*, const char*> stages[] = {
      {"attackKnob", "A"}, {"holdKnob", "H"}, {"decayKnob", "D"}, {"sustainKnob", "S"}, {"releaseKnob", "R"}};
  for (const auto& [outlet, letter] : stages) {
    auto& stage = out<KVView>(ofPart(outlet, part));
    stage.setFontAttrs(KVViewManager::instance().getFontAttrs("KTinyWhiteLabelFont"));
    stage.setLabel(letter);
  }
}

// The detail ----------------------------------------------------------------------------------------------------------

void KCDrumKitCtlr::viewChangedIndexIntValueModFlags(int tag, int index, int value, unsigned modFlags) {
  if (tag != tabsTag_) return ModuleEditor::viewChangedIndexIntValueModFlags(tag, index, value, modFlags);
  // A click with a modifier key held is dropped here: it neither changes the part nor reaches the
  // base class. The value is the tab's index, which equals the part.
  if (!modFlags) showZone(value);
}

void KCDrumKitCtlr::showZone(int part) {
  // Both ends are left out: with tabsTag_ at 100 and detailEnd_ at 160, tags 101 to 159 are moved.
  // The tabs keep their own binding.
  for (int tag = tabsTag_ + 1; tag < detailEnd_; ++tag) setBindingIndex(tag, part);
  // Requested only after the bindings point at the new part, so that what comes back for it finds
  // the detail's controls.
  getPropertyAt(drum_kit::M::kPropRefreshPart, part);
}

void KCDrumKitCtlr::propertyChanged(PropertyChangedMessage& change) {
  // Both slots choose from the same list, so one answer fills two menus.
  if (change.propertyId == kPropModSources) return buildModMenus(change, {"mod1SrcMenu", "mod2SrcMenu"});
  if (change.propertyId == kPropModDestinations) return buildModMenus(change, {"mod1DestMenu", "mod2DestMenu"});
  ModuleEditor::propertyChanged(change);
}

// Samples -------------------------------------------------------------------------------------------------------------

void KCDrumKitCtlr::showAudioFile(int part, const std::string& path) {
  const std::string name = drum_kit::shortNameOf(path);
  out<KVLabel>(ofPart("sampleLbl", part)).setStringValue(name);
  // The tab falls back to its number when there is no name: part 2 then reads "3".
  out<KVTabsButton>("zoneTabsBtn").setTitleForItemWithTag(name.empty() ? std::to_string(part + 1) : name, part);
}

void KCDrumKitCtlr::getAudioWaveform(int part) {
  constexpr int kStripColumns = 126;
  // Asks for the strip's outline in one request, with the number of columns sent along as its
  // argument.
  getPropertyAt(kPropAudioWaveform, part, quarlo_base::Integer::newInteger(mm(), kStripColumns));
}

int KCDrumKitCtlr::partOfWaveform(int tag) {
  for (int part = 0; part < numPlaces(); ++part)
    if (tagOf(waveformOutlet(part)) == tag) return part;
  // A tag that belongs to no waveform counts as part 0, so callers always get an index they can
  // use.
  return 0;
}

// Sounds fill one part after the other.
void KCDrumKitCtlr::viewChangedIndexDraggedFilesFromBrowser(int tag, int, const std::vector<std::string>& files,
                                                            bool fromBrowser) {
  // Only the first file is tested. If it is one the module can load, it is taken as settings for
  // the whole kit and the remaining files are ignored.
  if (!files.empty() && KCModuleCtlr::canLoadFile(files.front())) return loadModuleSettings(files.front());
  int part = partOfWaveform(tag);
  for (const std::string& file : files) {
    // A file that is not audio is skipped without using up a part, so the sounds still land side
    // by side.
    if (FileUtils::isAudioFile(file)) loadSample(part++, file);
    // Stops behind the last part. With eight parts, four sounds dropped on part 6 fill 6 and 7,
    // and the other two are left out. In that case the browser's focus is not touched either.
    if (part == numPlaces()) return;
  }
  if (!fromBrowser) return;
  // part has already moved on, so part - 1 is the one filled last. The lower limit covers a drop
  // on part 0 in which nothing was audio, where it would be -1.
  focusIndex_ = std::max(part - 1, 0);
  focusBrowser(BrowseMode::Audio, false);
}

void KCDrumKitCtlr::viewWantsBrowserFocus(KVView& view) {
  // The part has to be noted now, because loadItem is told only the item and the mode, not the
  // view that asked for the browser.
  focusIndex_ = partOfWaveform(view.tag());
  focusBrowser(BrowseMode::Audio, true);
}

bool KCDrumKitCtlr::canLoadItem(const quarlo_model::KMBrowserItem& item, BrowseMode mode) {
  return mode == BrowseMode::Audio ? FileUtils::isAudioFile(item.path()) : ModuleEditor::canLoadItem(item, mode);
}

void KCDrumKitCtlr::loadItem(const quarlo_model::KMBrowserItem& item, BrowseMode mode) {
  // An audio item goes to the part noted by the last browser request or drop from the browser;
  // items of other modes are left to the base class.
  mode == BrowseMode::Audio ? loadSample(focusIndex_, item.path()) : ModuleEditor::loadItem(item, mode);
}

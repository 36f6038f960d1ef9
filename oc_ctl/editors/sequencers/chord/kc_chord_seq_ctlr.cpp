/*
 * Builds the chord sequencer's panel, in which each step has a small panel of its own with six
 * menus for the chord and a label for each voice. Step panels are added as the sequence grows and
 * are hidden, not destroyed, when it shrinks. Reported values come in through updateParamId, which
 * refreshes whatever depends on them (the chord types of a family, the note labels, the fifth
 * timing tab) and then passes them to the base class. The chord menus are shared by all steps and
 * have to exist before the first step is added.
 */
#include "oc_ctl/editors/sequencers/chord/kc_chord_seq_ctlr.h"

#include <cstdio>
#include "model/modules/sequencers/chord/chord_seq.h"
#include "model/rack/libraries/chord_library.h"
#include "model/runtime/notes.h"
#include "views/kv_multi_button.h"
#include "views/kv_view_manager.h"
#include "views/palette.h"
#include "views/resources.h"

using namespace sequencer;

namespace {

// Both the cell width of the rows and the distance between step panels, so that each panel stands
// in line with its column: step 3 begins at 144.
constexpr double kChordStepWidth = 48;

constexpr Control kChordControls[] = {
    label("_notesLabel", "Notes"),
    label("_degreeLabel", "Degree"),
    label("_familyLabel", "Family"),
    label("_chordLabel", "Type"),
    label("_inversionLabel", "Inversion"),
    label("_spacingLabel", "Spacing"),
    label("_octaveLabel", "Octave"),
    label("_bestFitLabel", "Auto-Set Best Chord"),
    menu("_bestFitMenu", ChordSeq::kAutoFit, "yesNo"),
    label("_arpModeLbl", "Arp Mode", Just::Centre),
    menu("_arpModeMenu", ChordSeq::kArpMode, "arpMode"),
};

// The two entries without a menu name get theirs from the chord library. addStep gives both the
// family menu, and updateChordFamily then replaces it for the type.
constexpr Control kChordStepMenus[] = {
    menu("_chordBaseMenu", ChordSeq::kDegree, "chdBase"), menu("_chordFamilyMenu", ChordSeq::kFamily, nullptr),
    menu("_chordNameMenu", ChordSeq::kType, nullptr),     menu("_inversionMenu", ChordSeq::kInversion, "chdInv"),
    menu("_spacingMenu", ChordSeq::kSpacing, "chdSpc"),   menu("_octaveMenu", ChordSeq::kOctaveOffset, "chdOct"),
};

// The fifth tab shows the last lane while chords are broken up.
constexpr Lane kChordTimingLanes[] = {
    kStepLanes[kEditGates],   kStepLanes[kEditGroove],  kStepLanes[kEditStepLengths],
    kStepLanes[kEditRepeats], kStepLanes[kEditDivides], {"", ChordSeq::kArpStepValue, KVSliderRow2::Bipolar}};
// Here 5, the last of the six lanes.
constexpr unsigned kArpLane = std::size(kChordTimingLanes) - 1;

}  // namespace

// Each step loads its own copy of the view file, so the same outlet names can be used for every
// step.
KCChordStepCtlr::KCChordStepCtlr() : file_(ui::InterfaceFile::load(resourcePath("views/ChordStepProto.view"))) {}

// Set-up --------------------------------------------------------------------------------------------------------------

void KCChordSeqCtlr::createBindings() {
  setupMonoNote(kChordTimingLanes);
  setupControls({kChordControls});
  setupModuleSizeMenu("Grid Height", "ModSizeFull");
  setupRowValues(out<KVRow>("_chordRow"), nullptr, {});
  for (KVRow* row : rows()) row->setFixedCellWidth(kChordStepWidth);
  setupLook(slateLook());
  // Has to precede layoutChordRow. Without the menus, updateChordFamily would find no family, warn
  // and leave the type menu unfilled.
  setupChordMenus();
  layoutChordRow();
}

void KCChordSeqCtlr::setupChordMenus() {
  const auto newMenu = [] { return std::make_shared<KVMenu>(0, ui::Size{60, 16}); };
  chordFamilyMenu_ = newMenu();
  for (const ChordFamilyRow& family : chordFamilies()) {
    // The tag is the number of items so far, so tags run 0, 1, 2 in the library's order. A
    // family's tag is thus also its index in chordMenus_, which updateChordFamily relies on.
    chordFamilyMenu_->addItemWithTitle(family.name, chordFamilyMenu_->numItems());
    const auto& chords = chordMenus_.emplace_back(newMenu());
    for (const ChordRow& chord : family.chords) chords->addItemWithTitle(chord.name, chords->numItems());
  }
}

void KCChordSeqCtlr::setSeqSize(int columns) {
  // The base class goes first because layoutChordRow goes by numSteps().
  ModuleEditor::setSeqSize(columns);
  layoutChordRow();
  setupParamDetailMenus();
}

void KCChordSeqCtlr::layoutChordRow() {
  while (int(chordStepCtlrs_.size()) < numSteps()) addStep();
  // Going from 16 steps to 8 hides panels 8 to 15; going back shows the same panels again with
  // their bindings.
  for (int step = 0; step < int(chordStepCtlrs_.size()); ++step)
    stepCtlr(step).chordBox()->setHidden(step >= numSteps());
}

// The values of new steps may have been reported before the size.
void KCChordSeqCtlr::addStep() {
  const int step = int(chordStepCtlrs_.size());
  // The reference is good only until another step is added, as the vector may then move its
  // elements.
  KCChordStepCtlr& panel = chordStepCtlrs_.emplace_back();
  panel.chordBox()->setFrameOrigin({kChordStepWidth * step, 0});
  out<KVRow>("_chordRow").addSubview(panel.chordBox());

  for (const Control& control : kChordStepMenus) {
    KVMenuButton& button = panel.menu(control.outlet);
    // The tag must be taken before bindParam uses it. All steps bind the same six parameters, and
    // the tag index tells the steps apart.
    button.setTag(takeTag());
    button.setTagIndex(step);
    bindParam(button.tag(), control.target.id, step, MenuSpec::newSpec(mm()));
    updateViewFromBinding(button.ref<KVView>());
    button.setKVMenu(control.text ? KVViewManager::instance().getMenu(control.text) : chordFamilyMenu_);
    button.setIntValue(knownValue(control.target.id, step).asInt());
    button.setViewStyle(KVView::Flat);
    button.setDrawBorder(false);
    button.setBackgroundColor(slateLook().border);
    button.setTextColor(paletteColor("VeryLightTextColor"));
  }
  panel.menu("_chordBaseMenu").setFontAttrs(KVViewManager::instance().getFontAttrs("ChordName"));
  // Swaps the family menu that the loop put on the type button for the chords of this step's
  // family.
  updateChordFamily(knownValue(ChordSeq::kFamily, step).asInt(), step);

  for (int voice = 0; voice < KCChordStepCtlr::kVoices; ++voice) {
    KVLabel& label = panel.voiceLabel(voice);
    label.setJustification(KVLabel::Left);
    label.setDrawBorder(false);
    label.setFontAttrKey("NarrowFont2");
    label.setTextColor(paletteColor("LightTextColor"));
    updateChordLabelForVoice(voice, step);
  }
}

bool KCChordSeqCtlr::isMappedByStep(unsigned id) const {
  // The search skips the rows that come from MonoNote and looks only at those the chord sequencer
  // adds. Any other id is left to the base class.
  const auto row = std::ranges::find(ChordSeq::kParams.begin() + MonoNote::kParams.size(), ChordSeq::kParams.end(), id,
                                     &ParamDecl::id);
  return row == ChordSeq::kParams.end() ? ModuleEditor::isMappedByStep(id) : row->perStep;
}

// What the panel shows ------------------------------------------------------------------------------------------------

void KCChordSeqCtlr::updateChordFamily(int family, int step) {
  // A family outside the library leaves the type menu as it was.
  if (family < 0 || size_t(family) >= chordMenus_.size())
    return warn("updateChordFamily, no family at index: %d\n", family);
  KVMenuButton& chords = stepCtlr(step).menu("_chordNameMenu");
  chords.setKVMenu(chordMenus_[size_t(family)]);
  chords.setIntValue(knownValue(ChordSeq::kType, step).asInt());  // the family before may have lacked it
}

void KCChordSeqCtlr::updateChordLabelForVoice(int voice, int step) {
  // The offset counts semitones from the step's own note. At kNoChordNote or below the voice is
  // silent and its label stays empty.
  const float offset = knownValue(ChordSeq::kAdjustedNote1 + voice, step).asFloat();
  char text[32] = "";
  if (offset > music::kNoChordNote) {
    // With octave 5, base note 0, no semitone offset, step value 2 and offset 7, the note is 60 +
    // 2 + 7 = 69. The label then reads 7 and the name of note 69, or "--" if the note can't be
    // played.
    const float note = 12 * knownValue(kNsBasePitchOctaveID).asFloat() + knownValue(kNsBasePitchNoteID).asFloat() +
                       knownValue(kNsSemitoneOffsetID).asFloat() + knownValue(kSeqStepValueID, step).asFloat() + offset;
    const std::string name = music::isPlayable(note) ? K2NoteNameFromNum(int(note)) : "--";
    // Offsets below 10 get a leading space, so that single digits line up with double ones.
    std::snprintf(text, sizeof text, offset >= 10 ? "%d : %s" : " %d : %s", music::toWhole(offset), name.c_str());
  }
  stepCtlr(step).voiceLabel(voice).setStringValue(text);
}

// The fifth tab is named after the arp mode, and a mode outside the table leaves it blank. The
// timing mode is then set again, since the lane behind that tab depends on the arp mode as well.
void KCChordSeqCtlr::updateArpMode(int mode) {
  constexpr const char* kTabs[] = {"Divide", "Strum", "Arpeggiate", "Brk Chrd"};
  out<KVMultiButton>("_gateTabsMBtn")
      .putItemAtIndex(mode >= 0 && mode < int(std::size(kTabs)) ? kTabs[mode] : "", kEditDivides);
  out<KVMultiButton>("_gateTabsMBtn").setNeedsDisplay();
  setTimingEditMode(unsigned(knownValue(kNsTimingEditModeID).asInt()));
}

void KCChordSeqCtlr::setTimingEditMode(unsigned mode) {
  const bool isBroken = knownValue(ChordSeq::kArpMode).asInt() != ChordSeq::kGateDivide;
  // Modes before kEditDivides pass unchanged. kEditDivides itself becomes 5, the arp lane, when
  // chords are broken up. Anything beyond it becomes 6, one past the table, so that it can't be
  // mistaken for the arp lane.
  ModuleEditor::setTimingEditMode(mode > kEditDivides                ? kArpLane + 1
                                  : mode == kEditDivides && isBroken ? kArpLane
                                                                     : mode);
}

void KCChordSeqCtlr::updateParamId(int id, int step, ParamValue value, int ignoreTag) {
  // Values may arrive for steps that have no panel yet. They are skipped here, and addStep picks
  // them up through knownValue.
  const bool hasPanel = step >= 0 && size_t(step) < chordStepCtlrs_.size();
  if (id == ChordSeq::kFamily) {
    if (hasPanel) updateChordFamily(value.asInt(), step);
    if (step < 0 || step >= music::StepZone::kMaxSize) warn("updateChordFamily, no chordStepCtlr at index: %d\n", step);
  } else if (id == ChordSeq::kArpMode) {
    updateArpMode(value.asInt());
  } else if (id == kNsBasePitchNoteID || id == kNsBasePitchOctaveID || id == kNsSemitoneOffsetID) {
    // The base pitch moves every chord, so all labels are written anew, those of hidden steps
    // included.
    for (int each = 0; each < int(chordStepCtlrs_.size()); ++each)
      for (int voice = 0; voice < KCChordStepCtlr::kVoices; ++voice) updateChordLabelForVoice(voice, each);
  } else if (id == kSeqStepValueID && hasPanel) {  // a recorded key has moved the chord
    for (int voice = 0; voice < KCChordStepCtlr::kVoices; ++voice) updateChordLabelForVoice(voice, step);
  } else if (const int voice = id - int(ChordSeq::kAdjustedNote1);
             hasPanel && voice >= 0 && voice < KCChordStepCtlr::kVoices) {
    updateChordLabelForVoice(voice, step);
  }
  // The branches above only add to what the base class does, so every value is passed on.
  ModuleEditor::updateParamId(id, step, value, ignoreTag);
}

/*
 * Builds and repaints the row of semitone columns that the two note quantizer editors share. An
 * editor's createBindings picks a look and hands it to layoutNoteRow, which keeps it, makes the
 * controls and paints the columns a first time. After that, parameter changes come in through
 * updateParamId, which passes them to the base class and then has showColumn repaint the columns
 * concerned from the known values. The second editor also switches between one map and separate
 * ascending and descending maps.
 */
#include "oc_ctl/editors/midi/quantizer_editors.h"

#include "model/runtime/notes.h"
#include "platform/midi_bytes.h"
#include "views/kv_label.h"

using quarlo_model::K2NoteNameFromNumNoOctave;
using quarlo_model::K2NoteNumIsBlackKey;
using quarlo_module::Quantizer;

namespace {
constexpr int kSemitones = Quantizer::kSemitones;
constexpr float kColumnHue = 0.6166667f;
}  // namespace

// Has to run before a column is touched: it stores the look that showColumn paints with and makes
// the controls that column() finds by name.
void NoteColumnsPanel::layoutNoteRow(Look look) {
  look_ = look;
  const auto each = [](Control control) { return control.times(kSemitones, 0); };
  for (const Control& control : {
           label("_noteLbl", "Key:"),
           multi("_noteMBtn", Quantizer::kKey, "C|Db|D|Eb|E|F|Gb|G|Ab|A|Bb|B").body(),
           label("_semitoneLbl", "Semitone"),
           label("_noteInLbl", "Note In"),
           label("_ascNoteOutLbl", "Ascending Note Out"),
           label("_ascNoteOffsetLbl", "Asc Note Offset"),
           label("_descNoteOutLbl", "Descending Note Out"),
           label("_descNoteOffsetLbl", "Desc Note Offset"),
           label("_muteLbl", "Note Mute"),
           each(block("_bgBlock#")),
           each(label("_semitoneLbl#", "#", Just::Centre)),
           each(label("_noteInLbl#", "", Just::Centre)),
           each(label("_noteAscOutLbl#", "", Just::Centre)),
           each(menu("_noteAscMapMenu#", Quantizer::kAscendingMap, look.offsetsMenu).noBorder()),
           each(label("_noteDescOutLbl#", "", Just::Centre)),
           each(menu("_noteDescMapMenu#", Quantizer::kDescendingMap, look.offsetsMenu).noBorder()),
           each(toggle("_noteMuteBtn#", Quantizer::kNoteMute, "Mute").body().noBorder()),
       })
    setup(control);
  for (int semitone = 0; semitone < kSemitones; ++semitone) showColumn(semitone);
}

void NoteColumnsPanel::showColumn(int semitone) {
  // The key is held to 0 to 11 to match the twelve entries of the key menu. With key 2 (D) and
  // semitone 3 the note is middle C plus 5, an F; when the look ignores the key, the same column
  // shows the Eb at plus 3.
  const int note =
      midi::kMiddleC + semitone + (look_.followsKey ? std::clamp(knownValue(Quantizer::kKey).asInt(), 0, 11) : 0);
  const auto name = [&](const char* outlet, int offset) {
    // The name carries no octave, so whole octaves can be dropped from the offset. The remainder
    // keeps its sign: 14 is read as 2 and -14 as -2.
    as<KVLabel>(column(outlet, semitone)).setStringValue(K2NoteNameFromNumNoOctave(note + offset % kSemitones));
  };
  name("_noteInLbl", 0);
  name("_noteAscOutLbl", knownValue(Quantizer::kAscendingMap, semitone).asInt());
  name("_noteDescOutLbl", knownValue(Quantizer::kDescendingMap, semitone).asInt());

  const bool black = K2NoteNumIsBlackKey(note);
  KVView& ground = column("_bgBlock", semitone);
  ground.setCorners(Corners::all(Corner::Rounded));
  ground.setCornerRadius(7);
  ground.setDrawBorder(false);
  // The menus take the colour of the ground behind them, so a column reads as one key, unless the
  // look has fields, which are painted further down.
  for (const char* outlet : {"_bgBlock", "_noteAscMapMenu", "_noteDescMapMenu"})
    column(outlet, semitone).setBackgroundColor(black ? look_.blackKey : look_.whiteKey);
  const ui::Color light = ui::Color::white(0.95), dark = ui::Color::white(0.15);
  for (const char* outlet :
       {"_semitoneLbl", "_noteInLbl", "_noteAscOutLbl", "_noteDescOutLbl", "_noteAscMapMenu", "_noteDescMapMenu"})
    column(outlet, semitone).setTextColor(black ? light : dark);
  // This must follow the colouring above, because it replaces the background and the text colour
  // of these three controls. The text is dark even in a black key's column, since it now stands on
  // the field.
  if (!look_.fields) return;
  for (const char* outlet : {"_noteInLbl", "_noteAscMapMenu", "_noteDescMapMenu"}) {
    KVView& field = column(outlet, semitone);
    field.setDrawBackground(true);
    field.setBackgroundColor(*look_.fields);
    field.setTextColor(dark);
  }
}

void NoteColumnsPanel::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  // showColumn gets no value and reads the known ones, so the base class has to handle the change
  // first.
  KCModuleCtlr::updateParamId(id, index, value, ignoreTag);
  const bool isOffset = id == Quantizer::kAscendingMap || id == Quantizer::kDescendingMap;
  // A new key repaints the whole row; a new offset repaints just the column whose semitone it
  // belongs to.
  for (int semitone = 0; semitone < kSemitones; ++semitone)
    if (id == Quantizer::kKey || (isOffset && semitone == index)) showColumn(semitone);
}

void KCNoteQuantizerCtlr::createBindings() {
  const auto shade = [](float brightness) { return ui::Color::hsb(kColumnHue, 0.05f, brightness); };
  layoutNoteRow({"M24to24", shade(0.95f), shade(0.4f), false, shade(0.8f)});
  ModuleEditor::createBindings();
}

void KCProgQuantizerCtlr::createBindings() {
  // No field colour is given, so the key's own colour shows behind the menus and the incoming
  // note.
  layoutNoteRow({"M12to12", ui::Color::white(0.8), ui::Color::white(0.3), true});
  ModuleEditor::createBindings();
  // Starts with the single map until a map mode arrives. It needs the controls made by
  // layoutNoteRow, so it can't move ahead of that call.
  updateLayoutForNoteMapMode(false);
}

void KCProgQuantizerCtlr::updateParamId(int id, int index, ParamValue value, int ignoreTag) {
  // The layout follows the incoming value itself, so it doesn't matter that the base class hears
  // of it afterwards.
  if (id == M::kMapMode) updateLayoutForNoteMapMode(value.asInt() != M::kSingleMap);
  ModuleEditor::updateParamId(id, index, value, ignoreTag);
}

// With a single map the ascending controls serve for both directions and lose the word from their
// titles. showColumn goes on writing to the hidden descending labels, so they are up to date when
// they come back.
void KCProgQuantizerCtlr::updateLayoutForNoteMapMode(bool dual) {
  for (int semitone = 0; semitone < kSemitones; ++semitone)
    for (const char* outlet : {"_noteDescOutLbl", "_noteDescMapMenu"}) column(outlet, semitone).setHidden(!dual);
  for (const char* outlet : {"_descNoteOutLbl", "_descNoteOffsetLbl"}) out<KVView>(outlet).setHidden(!dual);
  out<KVLabel>("_ascNoteOutLbl").setStringValue(dual ? "Ascending Note Out" : "Note Out");
  out<KVLabel>("_ascNoteOffsetLbl").setStringValue(dual ? "Asc Note Offset" : "Note Offset");
}

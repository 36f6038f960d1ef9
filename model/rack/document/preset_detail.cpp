/*
 * Moves a preset's details to and from files, copies them, and turns the stored MIDI assignment
 * into the hash that presetForMidiEvent compares. The hash is built from the assignment at each
 * call, so a changed field needs no update elsewhere.
 */
#include "model/rack/document/preset_detail.h"

#include "model/runtime/events/midi_event.h"

namespace quarlo_model {

namespace {
void asUnsigned(Fields& f, int32_t& v) {  // files hold -1 as 4294967295
  uint32_t bits = uint32_t(v);
  f.u32(bits);
  v = int32_t(bits);
}
}  // namespace

void PresetDetail::fields(Fields& f) {
  f.segment();
  f.ref(name);
  f.requiredSoFar();
  f.ref(notes);
  f.ref(color);
  for (int32_t* v : {&rating, &keyAssn, &midiAssnType, &midiAssnNum, &midiAssnChannel, &presetNum}) asUnsigned(f, *v);
  f.s32(presetId);
  f.s32(playCount);
  f.u32(loopFlags);
  f.s32(loopCount, 1);
  asUnsigned(f, ctlrAutoAssign);
  f.s32(lengthInBeats);
  f.ref(midiClip);
  f.ref(audioClip);
  f.s32(clipState);
  // Such files hold a line break, or a backslash and an n, for empty notes.
  const bool emptyInOldFiles = f.reading() && notes && (notes->equals("\\n") || notes->equals("\n"));
  if (emptyInOldFiles) notes = String::newFromCString(mm(), "");
}

void PresetDetail::subObjects(Fields& f) {
  f.ref(name);
  f.ref(notes);
  f.ref(color);
  f.ref(midiClip);
  f.ref(audioClip);
}

Object* PresetDetail::clone() {
  PresetDetail* copy = make(mm());
  // Copies the numbers alone, presetId among them; clipState lies outside PresetSettings and stays
  // kClipIdle, as a copy has no clips.
  static_cast<PresetSettings&>(*copy) = *this;
  if (name) copy->name = cloneOf(name);
  if (notes) copy->notes = cloneOf(notes);
  if (color) copy->color = cloneOf(color);
  return copy;
}

unsigned PresetDetail::getMidiEventType() const {
  // Indexed by PresetMidiAssign, so the order must match; the range test keeps stray numbers from
  // reading past the table.
  constexpr unsigned kTypes[] = {0, kNoteOn, kProgramChange, kControlChange};
  return midiAssnType >= kNoPresetAssign && midiAssnType <= kPresetOnController ? kTypes[midiAssnType] : 0;
}

uint32_t PresetDetail::getMidiEventHash() const {
  const unsigned type = getMidiEventType();
  return type ? Event::eventHashFor(int(type), midiAssnChannel, midiAssnNum) : 0;
}

void PresetDetail::takeClipsFrom(PresetDetail* other) {
  if (midiClip || audioClip) return;
  midiClip = other->midiClip;
  audioClip = other->audioClip;
  clipState = other->clipState;
}

}  // namespace quarlo_model

// The keyboard on a controller's pads: four octaves round the middle C.
#include "model/modules/midi/keyboard.h"
#include "model/rack/module/grid_surface.h"
#include "platform/midi_bytes.h"

namespace quarlo_module {

void Keyboard::gr_RackNavTo(GridSurface* grid) {
  grid->setWantsMidi(quarlo_event::kPitchWheel, true);
  grid->setWantsMidi(quarlo_event::kAftertouch, true);
}

void Keyboard::gr_UpdateFullGrid(GridSurface*, music::GridColors& colors) { colors = music::keyboardColors(); }

void Keyboard::gr_GetSceneColors(GridSurface*, music::GridColumn& colors) { colors[0] = music::kGreenFull; }

// A pad that has no key on the map is ignored. The others turn red while held and take their
// colour from the keyboard map again on release.
void Keyboard::gr_HandleGridButton(GridSurface* grid, music::GridPad pad, bool pressed, float velocity) {
  const auto key = music::keyAtPad(pad);
  if (!key) return;
  grid->updateGridBtn(pad.row, pad.column, pressed ? unsigned(music::kRedFull) : music::keyboardColors()[pad.index()]);
  // The key kMiddleGridKey plays middle C and the next key up one semitone more, whatever kOctave
  // says. A negative velocity stands for none given, so kVelocity fills in.
  gr_HandleWrappedMidiEvent(MidiEvent::newMidiEvent(mm(), pressed ? quarlo_event::kNoteOn : quarlo_event::kNoteOff, 0,
                                                    float(midi::kMiddleC + *key - music::kMiddleGridKey),
                                                    velocity < 0 ? floatValue(kVelocity) : velocity));
}

}  // namespace quarlo_module

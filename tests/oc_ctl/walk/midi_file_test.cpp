/*
 * Writes a small MIDI file by hand, drops it on a sequencer's panel and reads the pitches back
 * from the panel's row, then checks that one undo takes the whole import away.
 */
#include <fstream>

#include "views/kv_module_bg_view.h"
#include "views/kv_slider_row2.h"
#include "oc_ctl/support/studio.h"

namespace {

class MidiFiles : public Studio {};

TEST_F(MidiFiles, AMelodyDroppedOnAPanelIsPlayed) {
  startProgram();
  KCModuleCtlr& sequencer = addModule("Qz05_MonoNote");

  // Four sixteenths: 60, 64, 67, 72
  const std::string path = folder.path() + "/Melody.MID";
  std::string track;
  // Each note is on at once and off after 0x18 = 24 ticks, a sixteenth at the header's 0x60 = 96
  // ticks per quarter.
  for (const char note : {60, 64, 67, 72}) track += {'\0', '\x90', note, '\x60', '\x18', '\x80', note, '\0'};
  track += std::string("\0\xff\x2f\0", 4);
  // The track length ends in a single byte, here 4 * 8 + 4 = 36, so the track must stay below 256
  // bytes.
  std::ofstream(path, std::ios::binary) << std::string("MThd\0\0\0\6\0\0\0\1\0\x60MTrk\0\0\0", 21) << char(track.size())
                                        << track;
  ui::Pasteboard files;
  files.files = {path};
  const ui::DragInfo drag{files, {}, nullptr};
  auto& body = sequencer.out<KVModuleBgView>("_bodyView");
  EXPECT_EQ(body.draggingEntered(drag), ui::DragOp::Link);
  EXPECT_TRUE(body.performDragOperation(drag));
  settle();
  const auto& pitches = sequencer.out<KVSliderRow2>("_pitchRow");
  for (const auto& [step, interval] : {std::pair{0, 0}, {1, 4}, {2, 7}, {3, 12}})
    EXPECT_EQ(pitches.stepValueAt(step), interval) << step;
  EXPECT_TRUE(session().edited());

  rack().undo();
  program->finishPass();
  settle();
  for (int step = 0; step < 4; ++step) EXPECT_EQ(pitches.stepValueAt(step), 0) << step;
}

}  // namespace

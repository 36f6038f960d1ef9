// What other programs wrote, read by us and by midicsv: every note must be the same.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <map>
#include <memory>

#include "model/media/files/midi_file_bytes.h"
#include "platform/files.h"

using namespace quarlo_model;

namespace {

using Note = std::array<int, 5>;  // track, tick, status, number, velocity
using Notes = std::multimap<Note, int>;

Notes notesByMidicsv(const std::string& path) {
  Notes notes;
  std::unique_ptr<FILE, int (*)(FILE*)> lines(popen(("midicsv '" + path + "' 2>/dev/null").c_str(), "r"), pclose);
  for (char line[4096]; lines && fgets(line, sizeof line, lines.get());) {
    int track, tick, channel, number, velocity;
    char kind[16];
    if (std::sscanf(line, "%d, %d, Note_%15[a-z_], %d, %d, %d", &track, &tick, kind, &channel, &number, &velocity) !=
        6) {
      continue;
    }
    notes.insert({{track, tick, (std::strcmp(kind, "on_c") == 0 ? 0x90 : 0x80) + channel, number, velocity}, 0});
  }
  return notes;
}

Notes notesByUs(const std::string& file) {
  Notes notes;
  MidiFileParser parser({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
  if (!parser.readHeader()) return notes;
  for (int track = 1; parser.openTrack(); ++track) {
    for (MidiFileParser::Found found; (found = parser.next()) != MidiFileParser::Found::end;) {
      const MidiFileEvent& e = parser.event;
      if (found != MidiFileParser::Found::event || e.status >= 0xa0) continue;
      notes.insert({{track, int(std::lround(e.beat / parser.quartersPerTick)), e.status, e.data1, e.data2}, 0});
    }
  }
  return notes;
}

TEST(OtherMidiFiles, EveryNoteIsInItsPlace) {
  if (std::system("command -v midicsv >/dev/null") != 0) GTEST_SKIP() << "needs the package midicsv";
  int files = 0;
  for (const char* folder : {"/usr/share/games/openttd/baseset", "/usr/share/doc/pianobooster"}) {
    for (const std::string& path : platform::filesBelow(folder)) {
      if (!path.ends_with(".mid")) continue;
      const Notes expected = notesByMidicsv(path);
      EXPECT_FALSE(expected.empty()) << path;
      EXPECT_TRUE(notesByUs(*platform::readFile(path, 1 << 24)) == expected) << path;
      ++files;
    }
  }
  if (files == 0) GTEST_SKIP() << "needs MIDI files, those of the package openttd-openmsx for instance";
}

}  // namespace

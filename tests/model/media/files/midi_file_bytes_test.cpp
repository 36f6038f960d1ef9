/*
 * Checks MidiTrackBytes, which builds the bytes of a MIDI track, and MidiFileParser, which reads
 * them, mostly against bytes spelled out in hex. Small helpers put chunks together, and readAll
 * walks a whole file: readHeader first, then openTrack for each track and next until it answers
 * end. One test feeds the writer's output to the parser; the other parser tests use handmade
 * files, among them cut and malformed ones.
 */
#include "model/media/files/midi_file_bytes.h"

#include <gtest/gtest.h>

#include <string>

using namespace quarlo_model;
using Bytes = std::vector<uint8_t>;

namespace {

// Spaces may stand only between whole bytes, as the digits are taken in pairs.
Bytes hex(const std::string& text) {
  Bytes out;
  for (size_t i = 0; i < text.size();) {
    if (text[i] == ' ') {
      ++i;
      continue;
    }
    out.push_back(uint8_t(std::stoi(text.substr(i, 2), nullptr, 16)));
    i += 2;
  }
  return out;
}

Bytes operator+(Bytes a, const Bytes& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

Bytes number(uint32_t n) { return {uint8_t(n >> 24), uint8_t(n >> 16), uint8_t(n >> 8), uint8_t(n)}; }
Bytes track(const Bytes& events) { return hex("4D 54 72 6B") + number(uint32_t(events.size())) + events; }
// The track count fills only the low byte of its field, so it must stay below 256.
Bytes header(int tracks, int division) {
  return hex("4D 54 68 64 00 00 00 06 00 01 00") + Bytes{uint8_t(tracks), uint8_t(division >> 8), uint8_t(division)};
}

struct Note {
  double beat;
  int status, data1, data2;
  bool operator==(const Note&) const = default;
};
void PrintTo(const Note& n, std::ostream* out) {
  *out << n.beat << ": " << std::hex << n.status << " " << n.data1 << " " << n.data2 << std::dec;
}

struct Read {
  bool good = false, damaged = false;
  int unexpected = 0;
  std::vector<Note> notes;
};

Read readAll(const Bytes& file) {
  Read result;
  MidiFileParser parser(file);
  result.good = parser.readHeader();
  while (result.good && parser.openTrack()) {
    for (MidiFileParser::Found f; (f = parser.next()) != MidiFileParser::Found::end;) {
      if (f == MidiFileParser::Found::event) {
        result.notes.push_back({parser.event.beat, parser.event.status, parser.event.data1, parser.event.data2});
      }
      result.unexpected += f == MidiFileParser::Found::unexpectedMeta || f == MidiFileParser::Found::unexpectedStatus;
    }
    // One damaged track marks the whole result.
    result.damaged |= parser.damaged;
  }
  return result;
}

// At 96 ticks a quarter, the delta 30 (hex) is 48 ticks, half a beat.
const std::vector<Note> kTwoNotes = {{0, 0x90, 60, 100}, {0.5, 0x80, 60, 64}, {1, 0x90, 62, 100}, {1.5, 0x80, 62, 64}};

TEST(MidiTrackBytes, EmptyFileIsSixtyFourBytesWithItsLengthAtEighteen) {
  MidiTrackBytes t(960);
  t.addHeader();
  t.addEnd();
  EXPECT_EQ(t.bytes, hex("4D546864 00000006 0000 0001 03C0  4D54726B 00000000"
                         "00FF0305 747261636B  00FF0404 6E6F6E65  00FF5804 04021808  00FF5902 0000  00FF5103 07A120"
                         "00FF2F00"));
  EXPECT_EQ(t.bytes.size(), 64u);
  // The length covers what follows the 14 bytes of file header and 8 of track head: 64 - 22 = 42.
  // Its own four bytes, from offset 18, are still zero and left for the caller to fill in.
  EXPECT_EQ(t.length(), 42u);
}

TEST(MidiTrackBytes, VariableLengthQuantities) {
  // Seven bits go in each byte, highest first, with the top bit set on all but the last: 128 is 1
  // * 128 + 0, so 81 00.
  const struct {
    uint32_t value;
    const char* bytes;
  } cases[] = {
      {0, "00"}, {127, "7F"}, {128, "8100"}, {16384, "818000"}, {0x0fffffff, "FFFFFF7F"}, {0xffffffff, "8FFFFFFF7F"}};
  for (auto& c : cases) {
    Bytes out;
    EXPECT_EQ(appendVariableInt(out, c.value), hex(c.bytes).size());
    EXPECT_EQ(out, hex(c.bytes)) << c.value;
  }
}

TEST(MidiTrackBytes, TimesCountFromTheOriginAndNeverRunBackwards) {
  MidiTrackBytes t(960, 2.0);
  const uint8_t note[] = {0x90, 60, 64};
  t.addMessage(2.5, note);
  t.addMessage(1.0, note);
  t.addMessage(std::numeric_limits<double>::quiet_NaN(), note);
  t.addMessage(2.625, {});  // an event without bytes leaves no trace
  t.addMessage(2.75, note);
  // From the origin 2 to 2.5 are 480 ticks = 3 * 128 + 96, so 83 60. The earlier time and the NaN
  // get a delta of 0. The last delta is 240 ticks (81 70), counted from 2.5 and not from the empty
  // event at 2.625.
  EXPECT_EQ(t.bytes, hex("8360 903C40  00 903C40  00 903C40  8170 903C40"));
}

TEST(MidiTrackBytes, NotesStillOnEndWithTheTrack) {
  MidiTrackBytes t(960);
  for (const char* message : {"913E40", "903C40", "903C40", "904040", "904000", "803C40"})
    t.addMessage(0, hex(message));
  // Clearing the bytes does not clear the record of sounding notes. 3C was started twice and ended
  // once, and 40 was ended by velocity 0, so 3C and 3E are left; the second addNoteOffs finds
  // nothing more.
  t.bytes.clear();
  t.addNoteOffs(1);
  t.addNoteOffs(2);
  EXPECT_EQ(t.bytes, hex("8740 803C40  00 813E40"));
}

TEST(MidiTrackBytes, RawBytesBetweenNotesLeaveTheNotesReadable) {
  MidiTrackBytes t(960);
  t.addHeader();
  t.addMessage(0, hex("903C64"));
  t.addRaw(0.25, hex("F0 7E 7F 09 01 F7"));
  t.addRaw(0.25, hex("F8 FA"));
  t.addMessage(0.5, hex("803C40"));
  t.addEnd();
  Bytes file = t.bytes;
  // The length in the track head is still zero, so it is filled in, highest byte first, before
  // parsing.
  for (int i = 0; i < 4; ++i) file[MidiTrackBytes::kLengthOffset + i] = number(t.length())[i];
  Read r = readAll(file);
  EXPECT_EQ(r.notes, (std::vector<Note>{{0, 0x90, 60, 100}, {0.5, 0x80, 60, 64}}));
  EXPECT_EQ(r.unexpected, 0);
  EXPECT_FALSE(r.damaged);
}

TEST(MidiFileParser, WhatOtherProgramsWriteKeepsEveryNoteInPlace) {
  const Bytes longText = hex("00 FF 01 81 02") + Bytes(130, 'x');
  const struct {
    const char* what;
    Bytes events;
    int unexpected;
  } cases[] = {
      {"plain", hex("00 903C64 30 803C40 30 903E64 30 803E40 00 FF2F00"), 0},
      {"poly pressure", hex("00 903C64 18 A03C40 18 803C40 30 903E64 30 803E40"), 1},
      {"pressure in running status", hex("00 903C64 06 D010 06 20 06 30 1E 803C40 30 903E64 30 803E40"), 2},
      {"long text", longText + hex("00 903C64 30 803C40 30 903E64 30 803E40"), 0},
      {"running status", hex("00 903C64 30 803C40 30 903E64 30 803E40"), 0},
      {"exclusive message", hex("00 F0 04 7E7F09F7 00 903C64 30 803C40 30 903E64 30 803E40"), 0},
      {"tempo, key, marker, port",
       hex("00 FF5103 07A120 00 FF5902 0000 00 903C64 30 803C40 00 FF060141 00 FF210100"
           "30 903E64 30 803E40"),
       1},
      {"rubbish behind the end", hex("00 903C64 30 803C40 30 903E64 30 803E40 00FF2F00 00 904040"), 0},
  };
  for (auto& c : cases) {
    std::vector<Note> notes;
    Read r = readAll(header(1, 96) + track(c.events));
    // The mask leaves 0x80 for note-off and note-on in every channel, so other events are dropped
    // here. Their delta times must still count, or the notes behind them would come too early.
    for (Note& n : r.notes)
      if ((n.status & 0xe0) == 0x80) notes.push_back(n);
    EXPECT_EQ(notes, kTwoNotes) << c.what;
    EXPECT_EQ(r.unexpected, c.unexpected) << c.what;
    EXPECT_FALSE(r.damaged) << c.what;
  }
}

TEST(MidiFileParser, Headers) {
  const Bytes events = track(hex("60 903C64"));
  // The event lies 96 ticks in. 0xe728 means -25 and 40: 1000 ticks a second, so 0.096 seconds,
  // which at two beats a second is 0.192 beats. In 0xe302 the -29 stands for 30000 / 1001 frames a
  // second. A time base of 0 ticks is refused; extra header bytes and foreign chunks are skipped.
  const struct {
    const char* what;
    Bytes file;
    bool good;
    double beat;
  } cases[] = {
      {"96 ticks a quarter", header(1, 96) + events, true, 1},
      {"25 frames a second, 40 ticks a frame", header(1, 0xe728) + events, true, 0.192},
      {"drop frames", header(1, 0xe302) + events, true, 96 * 2 / (30000.0 / 1001 * 2)},
      {"no time base", header(1, 0) + events, false, 0},
      {"no frames", header(1, 0xe700) + events, false, 0},
      {"a longer header", hex("4D546864 00000008 0001 0001 0060 FFFF") + events, true, 1},
      {"a chunk of another kind", header(1, 96) + hex("58464948 00000003 903C64") + events, true, 1},
      {"no MIDI file", hex("52494646 00000006 0001 0001 0060") + events, false, 0},
      {"nothing", {}, false, 0},
  };
  for (auto& c : cases) {
    Read r = readAll(c.file);
    EXPECT_EQ(r.good, c.good) << c.what;
    ASSERT_EQ(r.notes.size(), c.good ? 1u : 0u) << c.what;
    for (const Note& n : r.notes) EXPECT_DOUBLE_EQ(n.beat, c.beat) << c.what;
  }
}

TEST(MidiFileParser, CutFilesGiveWhatIsThere) {
  const Bytes file = header(1, 96) + track(hex("00 903C64 30 803C40 30 903E64 30 803E40"));
  for (size_t size = 0; size < file.size(); ++size) {
    Read r = readAll(Bytes(file.begin(), file.begin() + ptrdiff_t(size)));
    // 22 bytes are the file header and the track head; from there each event takes 4 bytes. At
    // size 29 one note is whole and the second is cut, so 7 / 4 = 1.
    if (size >= 22) {
      EXPECT_TRUE(r.damaged) << size;
      EXPECT_EQ(r.notes.size(), (size - 22) / 4) << size;
    } else {
      EXPECT_TRUE(r.notes.empty()) << size;
    }
  }
}

TEST(MidiFileParser, DataBytesAreNeverAbove127) {
  Read r = readAll(header(1, 96) + track(hex("00 90C864 00 903CC8 00 F4 00 903C64 00 F3 01 00 3E64")));
  // C8 is 200, so the two notes holding it are dropped. The last event has no status byte and
  // still takes 0x90 from the note before F3.
  EXPECT_EQ(r.notes, (std::vector<Note>{{0, 0x90, 60, 100}, {0, 0x90, 62, 100}}));
  EXPECT_EQ(r.unexpected, 4);
}

}  // namespace

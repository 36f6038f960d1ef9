/*
 * Makes the bytes of a one-track MIDI file, and reads such files back event by event. When
 * writing, each event gets a delta time counted from `lastTick_`, and what belongs to the track is
 * added to `length_`, which outlives the clearing of `bytes`. When reading, `readHeader` sets the
 * time base, `openTrack` narrows the readable range to one chunk, and `next` walks through it,
 * adding up the deltas. Reading beyond the range yields zeros and sets a flag instead of failing,
 * so the callers check `over_` after a group of reads.
 */
#include "model/media/files/midi_file_bytes.h"

#include <algorithm>
#include <cmath>

#include "model/runtime/base/type_code.h"
#include "platform/midi_bytes.h"

namespace quarlo_model {
namespace {

constexpr uint8_t kMeta = 0xff;  // in a status byte's place; one of these follows
constexpr uint8_t kMetaTrackName = 0x03, kMetaInstrument = 0x04, kMetaLastText = 0x07, kMetaEndOfTrack = 0x2f,
                  kMetaTempo = 0x51, kMetaSmpteOffset = 0x54, kMetaMetre = 0x58, kMetaKey = 0x59, kMetaPrivate = 0x7f;
constexpr uint32_t kHeaderChunk = quarlo_base::typeCode("MThd"), kTrackChunk = quarlo_base::typeCode("MTrk");
// The most that four bytes of 7 bits can hold.
constexpr int64_t kLongestDelta = 0x0fffffff;  // ticks

// clang-format off
constexpr uint8_t kPrologue[] = {
    0, kMeta, kMetaTrackName,  5, 't', 'r', 'a', 'c', 'k',
    0, kMeta, kMetaInstrument, 4, 'n', 'o', 'n', 'e',
    0, kMeta, kMetaMetre,      4, 4, 2, 24, 8,    // 4/4, 24 clocks a click, 8 thirty-seconds a quarter
    0, kMeta, kMetaKey,        2, 0, 0,           // C major
    0, kMeta, kMetaTempo,      3, 7, 0xa1, 0x20,  // 500000 microseconds a quarter
};
// clang-format on

constexpr double kMaxTick = 1e15;  // exact in a double, and far beyond any recording

// Rounds down: beat 1.5 at 960 ticks is tick 1440. Beats below 0, and NaN, fail the comparison and
// give 0. The cap comes before the cast, since converting a double that doesn't fit an int64_t is
// undefined.
int64_t tickFor(double beat, double ticksPerQuarter) {
  double tick = std::floor(beat * ticksPerQuarter);
  return tick > 0 ? int64_t(std::min(tick, kMaxTick)) : 0;
}

int dataBytes(uint8_t status) {
  if (status < midi::kSystem) return midi::hasOneDataByte(status) ? 1 : 2;
  return status == midi::kSongPosition ? 2 : status == midi::kQuarterFrame || status == midi::kSongSelect ? 1 : 0;
}

}  // namespace

// All bytes but the last have the top bit set: 300 is 2 * 128 + 44 and becomes 0x82 0x2c. Five
// bytes are enough for 32 bits, and the limit keeps the shift at 28 or less.
size_t appendVariableInt(std::vector<uint8_t>& out, uint32_t value) {
  size_t size = 1;
  while (size < 5 && value >> (7 * size)) ++size;
  for (size_t i = size; i-- > 0;) out.push_back(uint8_t((value >> (7 * i) & 0x7f) | (i ? 0x80 : 0)));
  return size;
}

// The first delta counts from the origin: with origin beat 4 at 960 ticks, an event at beat 5 gets
// 4800 - 3840 = 960.
MidiTrackBytes::MidiTrackBytes(uint32_t ticksPerQuarter, double originBeat)
    : ticksPerQuarter_(ticksPerQuarter), lastTick_(tickFor(originBeat, ticksPerQuarter)) {}

void MidiTrackBytes::append(std::span<const uint8_t> part) {
  bytes.insert(bytes.end(), part.begin(), part.end());
  length_ += uint32_t(part.size());
}

void MidiTrackBytes::addHeader() {
  uint32_t division = uint32_t(ticksPerQuarter_);
  const uint8_t header[] = {'M', 'T', 'h', 'd', 0, 0, 0, 6, 0, 0, 0, 1, uint8_t(division >> 8), uint8_t(division),
                            'M', 'T', 'r', 'k', 0, 0, 0, 0};
  // These 22 bytes bypass `append`, because a track's length covers only what follows the length
  // field. The prologue is the first thing that counts.
  bytes.insert(bytes.end(), std::begin(header), std::end(header));
  append(kPrologue);
}

void MidiTrackBytes::addDelta(double beat) {
  // Deltas can't be negative, so an event that comes late is put at the tick of the one before it,
  // and `lastTick_` never goes back.
  int64_t tick = std::max(tickFor(beat, ticksPerQuarter_), lastTick_);
  length_ += uint32_t(appendVariableInt(bytes, uint32_t(std::min<int64_t>(tick - lastTick_, kLongestDelta))));
  lastTick_ = tick;
}

void MidiTrackBytes::addMessage(double beat, std::span<const uint8_t> message) {
  if (message.empty()) return;
  addDelta(beat);
  append(message);
  // Only complete note messages go on to the count, and the check of the note number keeps the
  // index inside `notesOn_`.
  if (message.size() < 3 || message[0] >= midi::kKeyPressure || message[1] > midi::kHighestNote) return;
  uint8_t& count = notesOn_[size_t(midi::channelOf(message[0])) * midi::kNotes + message[1]];
  // A note-on with velocity 0 is a note-off by the MIDI standard. A note that was started twice
  // needs two ends; the count stops at 255 and at 0 instead of wrapping round.
  const bool on = message[0] >= midi::kNoteOn && message[2] > 0;
  if (on && count < UINT8_MAX) ++count;
  if (!on && count > 0) --count;
}

void MidiTrackBytes::addNoteOffs(double beat) {
  for (size_t i = 0; i < notesOn_.size(); ++i) {
    const uint8_t noteOff[] = {uint8_t(midi::kNoteOff | i / midi::kNotes), uint8_t(i % midi::kNotes),
                               midi::kPlainVelocity};
    while (notesOn_[i] > 0) addMessage(beat, noteOff);
  }
}

// A file puts a length after the first byte and doesn't count that byte: F0 01 02 F7 is stored as
// F0 03 01 02 F7. Bytes that don't begin with F0 keep their first byte and get F7 in front, the
// standard's escape for arbitrary bytes.
void MidiTrackBytes::addRaw(double beat, std::span<const uint8_t> stream) {
  if (stream.empty()) return;
  bool exclusive = stream.front() == midi::kSysEx;
  if (exclusive) stream = stream.subspan(1);
  addDelta(beat);
  const uint8_t start = exclusive ? midi::kSysEx : midi::kSysExEnd;
  append({&start, 1});
  length_ += uint32_t(appendVariableInt(bytes, uint32_t(stream.size())));
  append(stream);
}

// `append` counts these bytes too, so a track that is to go on needs this done to a copy.
void MidiTrackBytes::addEnd() {
  const uint8_t end[kEndSize] = {0, kMeta, kMetaEndOfTrack, 0};
  append(end);
}

// The 0 given beyond the end has no continuation bit, so `variableInt` stops there too.
uint8_t MidiFileParser::byte() {
  if (at_ < end_) return in_[at_++];
  over_ = damaged = true;
  return 0;
}

uint32_t MidiFileParser::number(int bytes) {
  uint32_t value = 0;
  while (bytes-- > 0) value = value << 8 | byte();
  return value;
}

// 0x82 0x2c gives 2 << 7 | 44 = 300. Longer quantities are read to their last byte, though the
// upper bits fall out of `value`; `longestVariableInt` lets the caller notice.
uint32_t MidiFileParser::variableInt() {
  uint32_t value = 0, count = 0;
  uint8_t next;
  do {
    next = byte();
    value = value << 7 | (next & 0x7f);
    ++count;
  } while (next & 0x80);
  longestVariableInt = std::max(longestVariableInt, count);
  return value;
}

void MidiFileParser::skip(uint32_t count) {
  if (count > end_ - at_) {
    over_ = damaged = true;
    at_ = end_;
  } else {
    at_ += count;
  }
}

bool MidiFileParser::readHeader() {
  if (number(4) != kHeaderChunk) return false;
  uint32_t length = number(4);
  format = number(2);
  numTracks = number(2);
  division = number(2);
  if (length > 6) skip(length - 6);
  if (division & 0x8000) {  // real time: minus frames a second, ticks a frame; taken at 120 beats a minute
    // The high byte is a negative number in two's complement: for 0xe728 it is 256 - 231 = 25
    // frames of 40 ticks, so 1000 ticks a second and 2 / 1000 quarters a tick. 29 stands for the
    // 29.97 frames of drop-frame time code.
    int frames = 256 - int(division >> 8);
    double ticksPerSecond = (frames == 29 ? 30000.0 / 1001 : frames) * (division & 0xff);
    quartersPerTick = ticksPerSecond > 0 ? 2 / ticksPerSecond : 0;
  } else {
    quartersPerTick = division ? 1.0 / division : 0;
  }
  // `openTrack` begins its search here, behind any extra header bytes.
  trackEnd_ = at_;
  return !over_ && quartersPerTick > 0;
}

bool MidiFileParser::openTrack() {
  // The range was narrowed to the previous track, so it is widened again first. Going on from
  // `trackEnd_` passes over whatever was left unread in that track.
  end_ = in_.size();
  at_ = std::min(std::max(at_, trackEnd_), end_);
  while (end_ - at_ >= 8) {
    uint32_t id = number(4), length = number(4);
    // A chunk that claims more than the data holds is read as far as the data goes, and counts as
    // damaged from the start.
    bool cut = length > end_ - at_;
    trackEnd_ = cut ? end_ : at_ + length;
    if (id == kTrackChunk) {
      end_ = trackEnd_;
      tick_ = 0;
      running_ = 0;
      over_ = false;
      damaged = cut;
      return true;
    }
    at_ = trackEnd_;
  }
  return false;
}

MidiFileParser::Found MidiFileParser::next() {
  if (at_ >= end_) return Found::end;
  longestVariableInt = 0;
  // Added for every kind of event, also those that are passed over, or the beats of later ones
  // would be too early.
  tick_ += variableInt();
  uint8_t status = byte();
  if (status == kMeta) {
    running_ = 0;
    kind = byte();
    size = variableInt();
    skip(size);
    if (over_) return Found::end;
    if (kind == kMetaEndOfTrack) {
      // Anything behind the end mark is ignored, and further calls find the end again.
      at_ = end_;
      return Found::end;
    }
    bool known = kind <= kMetaLastText || kind == kMetaPrivate || kind == kMetaTempo || kind == kMetaSmpteOffset ||
                 kind == kMetaMetre || kind == kMetaKey;
    return known ? Found::nothing : Found::unexpectedMeta;
  }
  if (status == midi::kSysEx || status == midi::kSysExEnd) {
    skip(variableInt());
    return over_ ? Found::end : Found::nothing;
  }

  // Running status: a byte without the top bit is already the first data byte, and the previous
  // status holds again. After 90 3c 40, the bytes 3e 40 are another note-on, for note 0x3e.
  const bool repeated = status < midi::kNoteOff;
  kind = status;
  uint8_t first = status;
  if (repeated) {
    status = running_;
    if (!status) return Found::unexpectedStatus;
  }
  const int count = dataBytes(status);
  if (!repeated) first = count > 0 ? byte() : 0;
  const uint8_t second = count > 1 ? byte() : 0;
  if (over_) return Found::end;
  // Refused after its data bytes were consumed, so reading goes on behind it, and before
  // `running_` is changed.
  if (status >= midi::kSystem) return Found::unexpectedStatus;
  running_ = status;

  const bool note = status < midi::kKeyPressure;
  if (midi::kindOf(status) == midi::kKeyPressure || (repeated && !note) || first > midi::kHighestDataByte ||
      second > midi::kHighestDataByte)
    return Found::unexpectedStatus;
  event = {double(tick_) * quartersPerTick, status, first, second};
  return Found::event;
}

}  // namespace quarlo_model

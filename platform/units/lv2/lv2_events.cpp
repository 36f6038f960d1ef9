/*
 * Fills a plug-in's event buffers before each run and reads its answers after it. Every input gets
 * one sequence: the position if it is news, then what the editor sent, then MIDI if it is the
 * chosen port. endRun() passes the outputs' events to the editor while it is watched. A ring per
 * port lies between the editor's thread and the one that runs the plug-in. connect() must precede
 * the first run, as the plug-in works directly in these buffers.
 */
#include "platform/units/lv2/lv2_events.h"

#include <lv2/atom/util.h>
#include <lv2/midi/midi.h>
#include <lv2/state/state.h>
#include <lv2/time/time.h>

#include <cmath>

namespace platform {

namespace {
// An event's header takes 16 bytes, and up to 3 bytes of MIDI are padded to 8: 24 in all.
constexpr size_t kBytesOfMidi = sizeof(LV2_Atom_Event) + 8;
}

LV2_URID Lv2Urids::operator()(const char* uri) {
  if (!uri) return 0;
  const std::lock_guard lock(mutex_);
  if (const auto known = numbers_.find(uri); known != numbers_.end()) return known->second;
  // The map's keys are views of these strings, so they must never move: a deque that grows at its
  // end leaves them in place, where a vector would not. Numbers count from 1, which keeps 0 free
  // for no URI.
  uris_.emplace_back(uri);
  return numbers_[uris_.back()] = LV2_URID(uris_.size());
}

const char* Lv2Urids::uriOf(LV2_URID id) {
  const std::lock_guard lock(mutex_);
  // The text stays valid after the lock is released, since no string is ever changed or removed.
  return id >= 1 && id <= uris_.size() ? uris_[id - 1].c_str() : nullptr;
}

Lv2Events::Lv2Events(Lv2Urids& urids, std::span<const Lv2Port> ports, double rate)
    : rate_(rate),
      midiEvent_(urids(LV2_MIDI__MidiEvent)),
      position_(urids(LV2_TIME__Position)),
      frame_(urids(LV2_TIME__frame)),
      speed_(urids(LV2_TIME__speed)),
      bar_(urids(LV2_TIME__bar)),
      barBeat_(urids(LV2_TIME__barBeat)),
      beat_(urids(LV2_TIME__beat)),
      beatUnit_(urids(LV2_TIME__beatUnit)),
      beatsPerBar_(urids(LV2_TIME__beatsPerBar)),
      tempo_(urids(LV2_TIME__beatsPerMinute)),
      stateChanged_(urids(LV2_STATE__StateChanged)) {
  constexpr size_t kBytesOfTheRest = 512;
  static_assert(Unit::kMostMidi * kBytesOfMidi + kBytesOfTheRest <= kSequenceBytes);
  lv2_atom_forge_init(&forge_, &urids.map);
  // Words of 64 bits give atoms the alignment that they need. The least buffer has 131072 / 8 + 2
  // = 16386 of them.
  for (const Lv2Port& port : ports)
    if (port.type == Lv2Port::kAtom)
      buffers_.push_back({port, std::vector<uint64_t>(std::max<size_t>(port.minimumSize, kSequenceBytes) / 8 + 2)});
  // The first port that takes MIDI serves unless a main one does too. The pointer is taken only
  // now, as a growing vector would have moved its elements.
  for (const Buffer& buffer : buffers_)
    if (buffer.port.takesMidi && (!midiInput_ || buffer.port.isMain)) midiInput_ = &buffer;
}

void Lv2Events::connect(LilvInstance* instance) {
  for (Buffer& buffer : buffers_) lilv_instance_connect_port(instance, buffer.port.index, buffer.words.data());
}

void Lv2Events::prepare(std::span<const UnitMidi> midi, const UnitTransport& transport, unsigned frames) {
  const bool tellsPosition = isNews(transport);
  for (Buffer& buffer : buffers_) {
    const size_t bytes = buffer.words.size() * sizeof(uint64_t);
    // The plug-in overwrites this header, so it is set anew before each run. If the type is still
    // Chunk afterwards, endRun() knows that no sequence was written.
    if (!buffer.port.isInput) {  // how much room there is
      *reinterpret_cast<LV2_Atom*>(buffer.words.data()) = {uint32_t(bytes - sizeof(LV2_Atom)), forge_.Chunk};
      continue;
    }
    LV2_Atom_Forge_Frame sequence;
    lv2_atom_forge_set_buffer(&forge_, reinterpret_cast<uint8_t*>(buffer.words.data()), bytes);
    lv2_atom_forge_sequence_head(&forge_, &sequence, 0);
    if (tellsPosition && buffer.port.takesPosition) writePosition(transport);
    // Editor atoms are stamped with frame 0 and so precede the MIDI, as a sequence runs in order
    // of time. The messages aren't sorted here: they must come in order of frame.
    writeFromEditor(*buffer.editor, midi.size() * kBytesOfMidi);
    for (const UnitMidi& message : &buffer == midiInput_ ? midi : std::span<const UnitMidi>()) {
      const uint8_t data[] = {message.status, message.data1, message.data2};
      lv2_atom_forge_frame_time(&forge_, message.frame);
      lv2_atom_forge_atom(&forge_, message.size(), midiEvent_);
      lv2_atom_forge_write(&forge_, data, message.size());
    }
    lv2_atom_forge_pop(&forge_, &sequence);
  }
  // The first call is always news, so believed_ is set before it is read below. While playing, it
  // moves on by the block: 480 frames at 48000 Hz and tempo 120 are 0.02 beats.
  if (tellsPosition) believed_ = transport;
  if (believed_->playing) believed_->beat += frames / rate_ * believed_->tempo / 60;
}

// A difference below the limit isn't adopted by believed_, so slow drift adds up until it is told.
bool Lv2Events::isNews(const UnitTransport& now) const {
  constexpr double kLeastJump = 0.005;  // beats; the clock's own steps are smaller
  return !believed_ || now.playing != believed_->playing || now.tempo != believed_->tempo ||
         now.beatsPerBar != believed_->beatsPerBar || std::abs(now.beat - believed_->beat) > kLeastJump;
}

void Lv2Events::writePosition(const UnitTransport& now) {
  constexpr int kQuarter = 4;
  // Beat 9.5 with 4 beats per bar is bar 2, beat 1.5; at tempo 120 and 48000 Hz its frame is
  // 228000. At least one beat per bar is assumed, to avoid dividing by zero.
  const double perBar = std::max(now.beatsPerBar, 1u), bar = std::floor(now.beat / perBar);
  const auto key = [this](LV2_URID id) {
    lv2_atom_forge_key(&forge_, id);
    return &forge_;
  };
  LV2_Atom_Forge_Frame object;
  lv2_atom_forge_frame_time(&forge_, 0);
  lv2_atom_forge_object(&forge_, &object, 0, position_);
  lv2_atom_forge_long(key(frame_), now.tempo > 0 ? std::llround(now.beat * 60 / now.tempo * rate_) : 0);
  lv2_atom_forge_float(key(speed_), now.playing);
  lv2_atom_forge_long(key(bar_), std::llround(bar));
  lv2_atom_forge_float(key(barBeat_), float(now.beat - bar * perBar));
  lv2_atom_forge_double(key(beat_), now.beat);
  lv2_atom_forge_int(key(beatUnit_), kQuarter);
  lv2_atom_forge_float(key(beatsPerBar_), float(perBar));
  lv2_atom_forge_float(key(tempo_), float(now.tempo));
  lv2_atom_forge_pop(&forge_, &object);
}

// The plug-in's own editor --------------------------------------------------------------------------------------------

void Lv2Events::writeFromEditor(Lv2Ring& ring, size_t bytesKeptFree) {
  ring.readAll([&](uint32_t size, const void* atom) {
    // An atom that would take the room kept for MIDI is dropped. Its size includes its own header
    // already, so the check asks for slightly more than is needed.
    if (forge_.offset + sizeof(LV2_Atom_Event) + lv2_atom_pad_size(size) + bytesKeptFree > forge_.size) return;
    lv2_atom_forge_frame_time(&forge_, 0);
    lv2_atom_forge_write(&forge_, atom, size);
  });
}

bool Lv2Events::endRun() {
  if (!watched_) return false;
  bool changed = false;
  for (Buffer& buffer : buffers_) {
    const auto* said = reinterpret_cast<const LV2_Atom_Sequence*>(buffer.words.data());
    if (buffer.port.isInput || said->atom.type != forge_.Sequence) continue;
    LV2_ATOM_SEQUENCE_FOREACH(said, event) {
      const LV2_Atom& atom = event->body;
      buffer.editor->write(lv2_atom_total_size(&atom), &atom);
      changed |=
          atom.type == forge_.Object && reinterpret_cast<const LV2_Atom_Object&>(atom).body.otype == stateChanged_;
    }
  }
  return changed;
}

// The rings are emptied on closing and again on opening, since endRun() may still add an event
// just after the first time.
void Lv2Events::setWatched(bool watched) {
  readForEditor([](uint32_t, uint32_t, const void*) {});  // it was for the one before
  watched_ = watched;
}

bool Lv2Events::sendFromEditor(uint32_t port, const LV2_Atom& atom) {
  for (Buffer& buffer : buffers_)
    if (buffer.port.index == port) return buffer.editor->write(lv2_atom_total_size(&atom), &atom);
  return false;
}

// The rings of inputs are left alone, as prepare() is their reader.
void Lv2Events::readForEditor(const std::function<void(uint32_t, uint32_t, const void*)>& take) {
  for (Buffer& buffer : buffers_)
    if (!buffer.port.isInput)
      buffer.editor->readAll([&](uint32_t size, const void* atom) { take(buffer.port.index, size, atom); });
}

}  // namespace platform

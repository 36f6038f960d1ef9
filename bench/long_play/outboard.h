/*
 * Joins the running JACK server as a second client that stands for the gear around the program.
 * The server's thread calls cycle(), which counts the notes and lights that arrive and sends out
 * the pad messages that touch() has queued. Another thread calls touch() and reads the counts, so
 * the ring buffer and the atomics carry what passes between the two. The counts grow until a
 * reader resets them.
 */
#pragma once
#include <jack/jack.h>
#include <jack/midiport.h>
#include <jack/ringbuffer.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <numeric>

namespace long_play {

// Another client of the server: a synthesizer that counts its notes, and a pad controller.
class Outboard {
 public:
  static constexpr const char *kPads = "outboard pads", *kLights = "outboard lights";  // as the program lists them
  static constexpr uint8_t kNoteOff = 0x80, kNoteOn = 0x90, kControl = 0xB0;
  using Message = std::array<uint8_t, 3>;

  Outboard() : jack_(jack_client_open("outboard", JackNoStartServer, nullptr)) {
    synth_ = addPort("a synth", JackPortIsInput);  // the first of all, so that stacks play it
    lights_ = addPort("lights", JackPortIsInput);
    pads_ = addPort("pads", JackPortIsOutput);
    jack_set_process_callback(
        jack_, [](jack_nframes_t frames, void* self) { return static_cast<Outboard*>(self)->cycle(frames); }, this);
    jack_set_xrun_callback(
        jack_, [](void* self) { return ++static_cast<Outboard*>(self)->xruns, 0; }, this);
    jack_activate(jack_);
  }
  ~Outboard() {
    // The client closes first: after that cycle() no longer runs, and the ring that it reads can
    // go.
    jack_client_close(jack_);
    jack_ringbuffer_free(touches_);
  }

  void touch(Message message) { jack_ringbuffer_write(touches_, reinterpret_cast<char*>(&message), sizeof message); }
  bool isRealTime() const { return jack_is_realtime(jack_); }
  unsigned numHeldNotes() const { return std::accumulate(held_.begin(), held_.end(), 0u); }
  void forgetHeldNotes() { std::fill(held_.begin(), held_.end(), 0u); }

  std::atomic<unsigned> notes{0}, lightChanges{0}, xruns{0};

 private:
  static constexpr unsigned kChannels = 16, kKeys = 128;

  jack_port_t* addPort(const char* name, unsigned long flags) {
    return jack_port_register(jack_, name, JACK_DEFAULT_MIDI_TYPE, flags, 0);
  }
  int cycle(jack_nframes_t frames) {
    jack_midi_event_t event;
    for (unsigned i = 0; jack_midi_event_get(&event, jack_port_get_buffer(synth_, frames), i) == 0; ++i)
      if (event.size == sizeof(Message)) hear({event.buffer[0], event.buffer[1], event.buffer[2]});
    lightChanges += jack_midi_get_event_count(jack_port_get_buffer(lights_, frames));
    void* out = jack_port_get_buffer(pads_, frames);
    // JACK wants an output MIDI buffer cleared in each cycle before events are written to it.
    jack_midi_clear_buffer(out);
    for (Message message; jack_ringbuffer_read(touches_, reinterpret_cast<char*>(&message), sizeof message);)
      jack_midi_event_write(out, 0, message.data(), message.size());
    return 0;
  }
  void hear(Message message) {
    const auto [status, note, velocity] = message;
    const int kind = status & 0xF0;
    // One counter for each key of each channel: status 0x91 with note 60 is 1 * 128 + 60 = 188.
    auto& count = held_[(status & 0x0F) * kKeys + note % kKeys];
    if (kind == kNoteOn && velocity) {
      ++count, ++notes;
    } else if ((kind == kNoteOn || kind == kNoteOff) && count) {
      // A note-on of velocity 0 ends a note too. The test of the count drops an end without a
      // start, which would wrap the unsigned number.
      --count;
    }
  }

  jack_client_t* jack_;
  jack_port_t *synth_, *lights_, *pads_;
  // Made before the constructor's body activates the client, so cycle() finds it from its first
  // call.
  jack_ringbuffer_t* touches_ = jack_ringbuffer_create(4096);
  std::array<std::atomic<unsigned>, kChannels * kKeys> held_{};
};

}  // namespace long_play

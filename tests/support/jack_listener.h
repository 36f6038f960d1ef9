/*
 * Joins a running JACK server as a client of its own and keeps what arrives: note messages, and
 * the loudest audio sample. JACK calls hear() on its own thread for each block, while the test
 * reads notes() and peak() from another; an atomic count and an atomic peak join the two without a
 * lock.
 */
#pragma once
#include <jack/jack.h>
#include <jack/midiport.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <span>
#include <vector>

// Another program: a synthesizer's MIDI input, and a recorder's audio input.
class JackListener {
 public:
  using Message = std::array<uint8_t, 3>;
  JackListener() {
    // The callback has to be set before the client is activated, and listenTo() can connect ports
    // only after that.
    jack_set_process_callback(
        jack_, [](jack_nframes_t n, void* self) { return static_cast<JackListener*>(self)->hear(n); }, this);
    jack_activate(jack_);
  }
  ~JackListener() { jack_client_close(jack_); }

  bool listenTo(const char* portPattern) {
    const char** ports = jack_get_ports(jack_, portPattern, JACK_DEFAULT_AUDIO_TYPE, JackPortIsOutput);
    // The port list is null when nothing matches. Otherwise only the first match is connected.
    const bool connected = ports && jack_connect(jack_, ports[0], jack_port_name(audio_)) == 0;
    jack_free(ports);
    return connected;
  }
  std::vector<Message> notes() const { return {notes_.begin(), notes_.begin() + numNotes_}; }
  float peak() const { return peak_; }

 private:
  int hear(jack_nframes_t frames) {
    void* midi = jack_port_get_buffer(midi_, frames);
    jack_midi_event_t event;
    for (unsigned i = 0; jack_midi_event_get(&event, midi, i) == 0; ++i) {
      // Messages that are not three bytes long, statuses from 0xA0 up, and everything after the
      // 256th note are dropped.
      if (event.size != 3 || event.buffer[0] >= 0xA0 || numNotes_ == notes_.size()) continue;
      const bool begins = event.buffer[0] >= 0x90;
      int& sounding = sounding_[event.buffer[1]];
      if (!begins && !sounding) continue;  // after an xrun ends come again
      sounding += begins ? 1 : -1;
      std::copy_n(event.buffer, 3, notes_[numNotes_].begin());
      // The count rises only after the message is written, so a reader on the other thread never
      // copies a half-filled entry.
      ++numNotes_;
    }
    // The peak only rises; silence does not reset it.
    for (const float sample : std::span(static_cast<float*>(jack_port_get_buffer(audio_, frames)), frames))
      peak_ = std::max(peak_.load(), std::abs(sample));
    return 0;
  }

  jack_client_t* jack_ = jack_client_open("listener", JackNoStartServer, nullptr);
  jack_port_t* midi_ = jack_port_register(jack_, "synth", JACK_DEFAULT_MIDI_TYPE, JackPortIsInput, 0);
  jack_port_t* audio_ = jack_port_register(jack_, "in", JACK_DEFAULT_AUDIO_TYPE, JackPortIsInput, 0);
  std::array<Message, 256> notes_{};
  std::array<int, 256> sounding_{};  // how often each key
  std::atomic<size_t> numNotes_{0};
  std::atomic<float> peak_{0};
};

#pragma once
#include <jack/jack.h>

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "platform/live_list.h"

namespace platform {

struct JackCycle {
  unsigned frames;
  double rate;
  uint64_t beginNs, soundsNs;  // host time of the first frame: as input, and when it is heard
  unsigned xruns;              // so far: cycles that the server, or any of its clients, did not finish in time
  uint64_t at(uint64_t base, unsigned frame) const { return base + uint64_t(frame * 1e9 / rate); }
};

// Takes part in the server's cycles, on its thread. All parts receive, then all render, then all send, so that MIDI
// and audio of one block leave together.
class JackPart {
 public:
  virtual void receive(const JackCycle&) noexcept {}
  virtual void render(const JackCycle&) noexcept {}
  virtual void send(const JackCycle&) noexcept {}
  std::atomic<JackPart*> next{nullptr};

 protected:
  ~JackPart() = default;
};

// This process's one client of the JACK server, shared by audio and MIDI.
class JackClient {
 public:
  // Null when no server runs. After a server's end it closes the dead client and tries for a new one.
  static std::shared_ptr<JackClient> get(const std::string& nameForNewClient = "Kaleidorum");
  static std::shared_ptr<JackClient> current();  // without trying; null: there is none, or it is dead
  ~JackClient();

  bool alive() const { return alive_; }
  bool freewheeling() const { return freewheeling_; }    // rendering a file as fast as it can
  unsigned portChanges() const { return portChanges_; }  // counts ports that came or went, our own too

  // A taken name gets a number. Null: the server refuses, or is gone.
  jack_port_t* addPort(const std::string& name, const char* type, unsigned long flags);
  void removePort(jack_port_t* port);
  bool connect(const std::string& source, const std::string& destination);
  std::vector<std::string> ports(const char* type, unsigned long flags);  // of others
  std::string alias(const std::string& port);                             // "" = none
  std::vector<std::string> portsThatCameSince(unsigned portChanges);      // anew, too: without their connections
  unsigned blockFrames();
  double rate() const { return rate_; }

  LiveList<JackPart> parts;

 private:
  JackClient() = default;
  void close();
  int cycle(unsigned frames) noexcept;
  void portChanged(jack_port_id_t, bool came);

  std::mutex arrivalsMutex_;                     // apart from mutex_, whose holder may wait for the server's notices
  std::map<jack_port_id_t, unsigned> arrivals_;  // what portChanges_ was when each last came

  std::mutex mutex_;               // never taken on the server's thread
  jack_client_t* jack_ = nullptr;  // null once closed
  jack_port_t* playback_ = nullptr;
  double rate_ = 48000;
  int64_t clockOffsetNs_ = 0;
  std::atomic<bool> alive_{false}, freewheeling_{false};
  std::atomic<unsigned> portChanges_{0}, xruns_{0};
};

}  // namespace platform

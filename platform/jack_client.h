#pragma once
#include <jack/jack.h>

#include <future>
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
  // For a server that hangs: whoever asks it waits for ever. The client is dead at once, and closed by a thread that
  // may wait. Until then get() answers null.
  static void abandon(std::shared_ptr<JackClient>);
  bool close();  // false: another thread is about it

  bool alive() const { return alive_; }
  bool freewheeling() const { return freewheeling_; }    // rendering a file as fast as it can
  unsigned portChanges() const { return portChanges_; }  // counts ports that came or went, our own too

  // A taken name gets a number. Null: the server refuses, or is gone.
  jack_port_t* addPort(const std::string& name, const char* type, unsigned long flags);
  void removePort(jack_port_t* port);
  bool connect(const std::string& source, const std::string& destination);
  std::vector<std::string> ports(const char* type, unsigned long flags);  // of others
  std::string alias(const std::string& port, int number);                 // of two; "" = none
  std::vector<std::string> portsThatCameSince(unsigned portChanges);      // anew, too: without their connections
  unsigned blockFrames();
  double rate() const { return rate_; }

  LiveList<JackPart> parts;

 private:
  JackClient() = default;
  void finishClosing();
  void serverEnded();
  int cycle(unsigned frames) noexcept;
  void portChanged(jack_port_id_t, bool came);

  std::mutex arrivalsMutex_;                     // apart from mutex_, whose holder may wait for the server's notices
  std::map<jack_port_id_t, unsigned> arrivals_;  // what portChanges_ was when each last came

  std::mutex mutex_;  // never taken on the server's thread
  std::atomic<bool> closing_{false}, closed_{false};
  std::promise<void> lastNotice_;
  jack_client_t* jack_ = nullptr;  // asked only while it is alive
  jack_port_t* playback_ = nullptr;
  double rate_ = 48000;
  int64_t clockOffsetNs_ = 0;
  std::atomic<bool> alive_{false}, freewheeling_{false};
  std::atomic<unsigned> portChanges_{0}, xruns_{0};
};

// A connection to another program's port. The port is there a moment before its program can be connected.
class JackLink {
 public:
  JackLink(std::string from, std::string to) : from_(std::move(from)), to_(std::move(to)) {}
  void connect(JackClient& jack) {
    if (triesLeft_ > 0) triesLeft_ = jack.connect(from_, to_) ? 0 : triesLeft_ - 1;
  }
  // A port that went and came back between two of our looks is on the list as before, but connected to nothing.
  void portCame(const std::string& name) {
    if (name == from_ || name == to_) triesLeft_ = kTries;
  }

 private:
  static constexpr int kTries = 20;
  std::string from_, to_;
  int triesLeft_ = kTries;
};

}  // namespace platform

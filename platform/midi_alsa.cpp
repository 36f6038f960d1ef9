/*
 * Makes the program one client of the ALSA sequencer, with a port for all input and one for the
 * outputs to other ports. A receiver thread polls for events, turns them into bytes with one
 * decoder for each source, and hands them to the fan, which serves the open inputs. Outgoing
 * messages go through MidiSender, which calls a function made by open() to encode and send each
 * one. The system's announcements arrive on the same input port and only set a flag, which the
 * owner takes before it reads the lists again. Both threads use the sequencer's handle, so they
 * must end before it is closed.
 */
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <utility>

#include "platform/alsa_quiet.h"
#include "platform/host_time.h"
#include "platform/midi_backends.h"
#include "platform/midi_bytes.h"
#include "platform/midi_fan.h"
#include "platform/midi_names.h"
#include "platform/midi_sender.h"

namespace platform {
namespace {

constexpr size_t kLongestMessage = 64 * 1024;
// Both bits are needed: one to read from a port at all, the other to subscribe to it.
constexpr unsigned kReadable = SND_SEQ_PORT_CAP_READ | SND_SEQ_PORT_CAP_SUBS_READ;
constexpr unsigned kWritable = SND_SEQ_PORT_CAP_WRITE | SND_SEQ_PORT_CAP_SUBS_WRITE;

// Client 128, port 1 becomes 32769; clientOf() and portOf() take it apart again. It is never 0 for
// a listed port, since client 0 is the system's and list() skips it.
uint32_t addressOf(const snd_seq_addr_t& port) { return uint32_t(port.client) << 8 | port.port; }
int clientOf(uint32_t address) { return int(address >> 8); }
int portOf(uint32_t address) { return int(address & 255); }

// Turns the sequencer's events back into bytes. It cuts long system exclusive messages; they are put together again.
class Decoder {
 public:
  Decoder() {
    snd_midi_event_new(kLongestMessage, &coder_);
    // Without running status, so that each decoded message begins with its status byte.
    snd_midi_event_no_status(coder_, 1);
    bytes_.resize(kLongestMessage);
  }
  ~Decoder() { snd_midi_event_free(coder_); }
  Decoder(const Decoder&) = delete;

  // The bytes lie in the decoder's own buffers and are good until its next call.
  std::span<const uint8_t> decode(const snd_seq_event_t& event) {  // empty: not a message, or not yet a whole one
    if (event.type != SND_SEQ_EVENT_SYSEX) {
      const long size = snd_midi_event_decode(coder_, short_, sizeof short_, &event);
      return {short_, size_t(std::max(0L, size))};
    }
    const auto* part = static_cast<const uint8_t*>(event.data.ext.ptr);
    const size_t size = event.data.ext.len;
    // A new beginning discards a message that never ended.
    if (size > 0 && part[0] == midi::kSysEx) used_ = 0;
    if (size == 0 || used_ + size > bytes_.size()) return {};
    std::copy_n(part, size, bytes_.begin() + long(used_));
    used_ += size;
    // Whole only with both ends: F0 01 02 answers empty and is kept, then 03 F7 completes it to
    // five bytes, and the count goes back to 0.
    if (part[size - 1] != midi::kSysExEnd || bytes_[0] != midi::kSysEx) return {};
    return {bytes_.data(), std::exchange(used_, 0)};
  }

 private:
  snd_midi_event_t* coder_ = nullptr;
  uint8_t short_[16];
  std::vector<uint8_t> bytes_;
  size_t used_ = 0;
};

// The kernel opens a card's output only for a subscriber, and drops what others send there. Several of our outputs may
// lead to one port; the last of them ends on the sender's thread, when all that it had is sent.
class Subscriptions {
 public:
  Subscriptions(snd_seq_t* sequencer, int port) : sequencer_(sequencer), port_(port) {}

  std::shared_ptr<void> hold(uint32_t address) {  // null: the port refuses; another program has the device
    const std::lock_guard lock(mutex_);
    // The sequencer also refuses a subscription that exists already, so a refusal counts only when
    // none of our outputs holds the port.
    if (!subscribe(address) && !holders_.contains(address)) return nullptr;
    ++holders_[address];
    // Owns no memory: the pointer is this object, and its deleter gives the hold back when the
    // last copy goes.
    return {this, [address](Subscriptions* self) { self->letGo(address); }};
  }
  void renew() {  // a card that was away for a moment has its address again, but no subscriber
    const std::lock_guard lock(mutex_);
    for (const auto& [address, count] : holders_) subscribe(address);
  }

 private:
  bool subscribe(uint32_t address) {
    return snd_seq_connect_to(sequencer_, port_, clientOf(address), portOf(address)) == 0;
  }
  void letGo(uint32_t address) {
    const std::lock_guard lock(mutex_);
    // Of two outputs to one port, the first to end leaves the subscription in place; the second
    // removes it.
    if (--holders_[address]) return;
    holders_.erase(address);
    snd_seq_disconnect_to(sequencer_, port_, clientOf(address), portOf(address));
  }

  snd_seq_t* const sequencer_;
  const int port_;
  std::mutex mutex_;
  std::map<uint32_t, unsigned> holders_;  // by address
};

class AlsaMidi final : public MidiSystem {
 public:
  AlsaMidi(snd_seq_t* sequencer, const std::string& clientName) : sequencer_(sequencer) {
    snd_seq_set_client_name(sequencer_, clientName.c_str());
    self_ = snd_seq_client_id(sequencer_);
    in_ = snd_seq_create_simple_port(sequencer_, "MIDI in", kWritable, SND_SEQ_PORT_TYPE_APPLICATION);
    // Marked as not for export, so other programs' port lists can leave it out, as list() does
    // with theirs.
    out_ = snd_seq_create_simple_port(sequencer_, "MIDI out", SND_SEQ_PORT_CAP_READ | SND_SEQ_PORT_CAP_NO_EXPORT,
                                      SND_SEQ_PORT_TYPE_APPLICATION);
    // Brings the news of clients and ports that come, go or change to receive().
    snd_seq_connect_from(sequencer_, in_, SND_SEQ_CLIENT_SYSTEM, SND_SEQ_PORT_SYSTEM_ANNOUNCE);
    subscriptions_.emplace(sequencer_, out_);
    sender_ = std::make_unique<MidiSender>();
    // Started last, when all that receive() uses is there.
    receiver_ = std::jthread([this](std::stop_token stopping) { receive(stopping); });
  }

  ~AlsaMidi() override {
    sender_.reset();
    receiver_.request_stop();
    // The receiver waits in poll() without a time limit, so the stop request alone would not wake
    // it. It is made first, so that the woken loop sees it; the assignment below joins the thread.
    eventfd_write(wake_, 1);
    receiver_ = {};
    ::close(wake_);
    snd_seq_close(sequencer_);
  }

  // Also links the ports it finds, so a new device is heard only once this has been called after
  // its arrival.
  std::vector<MidiPortDesc> sources() override {
    const auto ports = list(kReadable);
    for (const RawMidiPort& port : ports)  // those that are subscribed already stay so
      if (!only_ || std::ranges::count(*only_, port.address))
        snd_seq_connect_from(sequencer_, in_, clientOf(port.address), portOf(port.address));
    return describeMidiPorts(ports);
  }
  // An empty list means no source at all, unlike an only_ that was never set. Unwanted links are
  // cut first, then sources() makes those that are missing.
  void hearOnly(const std::vector<uint32_t>& addresses) override {
    only_ = addresses;
    for (const RawMidiPort& port : list(kReadable))
      if (!std::ranges::count(addresses, port.address))
        snd_seq_disconnect_from(sequencer_, in_, clientOf(port.address), portOf(port.address));
    sources();
  }
  std::vector<MidiPortDesc> destinations() override {
    subscriptions_->renew();
    return describeMidiPorts(list(kWritable));
  }
  // Read and cleared in one step, so a change announced meanwhile is kept for the next call.
  bool takeSetupChanged() noexcept override { return changed_.exchange(false); }

  std::unique_ptr<MidiInput> openInput(MidiInput::Receive receive, void* context) override {
    return fan_->openInput(receive, context);
  }

  std::unique_ptr<MidiOut> openOutput(uint32_t destination) override {
    const auto ports = list(kWritable);
    const bool found = std::any_of(ports.begin(), ports.end(), [&](auto& port) { return port.address == destination; });
    const auto subscription = found ? subscriptions_->hold(destination) : nullptr;
    if (!subscription) return nullptr;
    // The captured subscription is never used inside; holding it keeps the port subscribed for as
    // long as this function exists.
    return open(out_, [destination, subscription](snd_seq_event_t& event) {
      snd_seq_ev_set_dest(&event, clientOf(destination), portOf(destination));
    });
  }

  std::unique_ptr<MidiOut> publishSource(const std::string& name) override {
    const int port = snd_seq_create_simple_port(sequencer_, name.c_str(), kReadable,
                                                SND_SEQ_PORT_TYPE_MIDI_GENERIC | SND_SEQ_PORT_TYPE_APPLICATION);
    if (port < 0) return nullptr;
    // Goes to whoever has subscribed to the port, so it needs no address and no hold.
    return open(port, [](snd_seq_event_t& event) { snd_seq_ev_set_subs(&event); });
  }

 private:
  std::vector<RawMidiPort> list(unsigned capabilities) {
    std::vector<RawMidiPort> ports;
    snd_seq_client_info_t* client;
    snd_seq_port_info_t* port;
    snd_seq_client_info_alloca(&client);
    snd_seq_port_info_alloca(&port);
    // -1 starts the search before the first client; the ports of each client are begun in the same
    // way.
    snd_seq_client_info_set_client(client, -1);
    while (snd_seq_query_next_client(sequencer_, client) >= 0) {
      const int id = snd_seq_client_info_get_client(client);
      if (id == self_ || id == SND_SEQ_CLIENT_SYSTEM) continue;
      snd_seq_port_info_set_client(port, id);
      snd_seq_port_info_set_port(port, -1);
      while (snd_seq_query_next_port(sequencer_, port) >= 0) {
        const unsigned offered = snd_seq_port_info_get_capability(port);
        // All the capabilities asked for must be there, not just one of them.
        if ((offered & capabilities) != capabilities || offered & SND_SEQ_PORT_CAP_NO_EXPORT) continue;
        ports.push_back({snd_seq_client_info_get_name(client), snd_seq_port_info_get_name(port),
                         addressOf(*snd_seq_port_info_get_addr(port))});
      }
    }
    return ports;
  }

  // Builds the function that sends one message; `aim` fills in where the event goes. The encoder
  // is shared by the function's copies and freed with the last.
  template <class Aim>
  std::unique_ptr<MidiOut> open(int port, Aim aim) {
    snd_midi_event_t* made = nullptr;
    snd_midi_event_new(kLongestMessage, &made);
    const std::shared_ptr<snd_midi_event_t> coder(made, snd_midi_event_free);
    return sender_->open([this, port, aim, coder](std::span<const uint8_t> message) {
      snd_seq_event_t event;
      snd_seq_ev_clear(&event);
      // Forgets what an incomplete message before may have left in the encoder.
      snd_midi_event_reset_encode(coder.get());
      snd_midi_event_encode(coder.get(), message.data(), long(message.size()), &event);
      // The bytes made no whole event. They are dropped and count as done, so they are not
      // reported as refused.
      if (event.type == SND_SEQ_EVENT_NONE) return true;
      snd_seq_ev_set_source(&event, port);
      // Leaves at once, past the sequencer's queues: keeping the due time is the sender's part.
      snd_seq_ev_set_direct(&event);
      aim(event);
      // False only when the sequencer has no room at the moment.
      return snd_seq_event_output_direct(sequencer_, &event) != -EAGAIN;  // other errors: the port is gone
    });
  }

  void receive(std::stop_token stopping) {
    std::vector<pollfd> waiting(size_t(snd_seq_poll_descriptors_count(sequencer_, POLLIN)));
    snd_seq_poll_descriptors(sequencer_, waiting.data(), unsigned(waiting.size()), POLLIN);
    waiting.push_back({wake_, POLLIN, 0});
    std::map<uint32_t, Decoder> decoders;
    while (!stopping.stop_requested()) {
      poll(waiting.data(), waiting.size(), -1);
      // One time for all that this wake-up brings.
      const uint64_t now = hostTime();
      // The handle doesn't block, so an empty queue ends this loop with an error code, and the
      // thread goes back to poll().
      for (snd_seq_event_t* event = nullptr; snd_seq_event_input(sequencer_, &event) >= 0;) {
        if (event->source.client == SND_SEQ_CLIENT_SYSTEM) {
          // The start, exit and change events of clients and ports have consecutive numbers. Those
          // about our own client are left out, or publishSource() would look like a change of the
          // setup.
          const bool ports = event->type >= SND_SEQ_EVENT_CLIENT_START && event->type <= SND_SEQ_EVENT_PORT_CHANGE;
          if (ports && event->data.addr.client != self_) changed_ = true;
        } else {
          const uint32_t address = addressOf(event->source);
          // Long messages from two devices may arrive in alternating parts; with a decoder each
          // they don't mix.
          if (const auto message = decoders[address].decode(*event); !message.empty())
            fan_->deliver(address, now, message);
        }
      }
    }
  }

  snd_seq_t* sequencer_;
  int self_ = 0, in_ = 0, out_ = 0;
  int wake_ = eventfd(0, EFD_CLOEXEC);
  std::atomic<bool> changed_{false};
  std::shared_ptr<MidiFan> fan_ = std::make_shared<MidiFan>();
  std::optional<std::vector<uint32_t>> only_;  // none: all sources
  std::optional<Subscriptions> subscriptions_;
  std::unique_ptr<MidiSender> sender_;
  std::jthread receiver_;
};

}  // namespace

std::unique_ptr<MidiSystem> openAlsaMidi(const std::string& clientName) {
  quietAlsa();
  snd_seq_t* sequencer = nullptr;
  // Inside a host only this thread is kept quiet, and only for this.
  const auto before = setAlsaHandlerOfThread([](const char*, int, const char*, int, const char*, va_list) {});
  // Non-blocking is what receive() relies on to empty the queue, and what lets a send answer
  // EAGAIN instead of waiting.
  const int result = snd_seq_open(&sequencer, "default", SND_SEQ_OPEN_DUPLEX, SND_SEQ_NONBLOCK);
  // Put back before the result is looked at, so the thread has its old handler after a failure
  // too.
  setAlsaHandlerOfThread(before);
  if (result < 0) return nullptr;
  return std::make_unique<AlsaMidi>(sequencer, clientName);
}

}  // namespace platform

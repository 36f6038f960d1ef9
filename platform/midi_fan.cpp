/*
 * Hands a received message to the open inputs that have its source connected. An input joins the
 * fan's list on construction and leaves it on destruction; its shared pointer keeps the fan alive
 * in between. Connections sit in atomic words, so deliver() can read them while another thread
 * connects or disconnects.
 */
#include "platform/midi_fan.h"

#include <array>

namespace platform {

class MidiFan::Input final : public MidiInput {
 public:
  Input(std::shared_ptr<MidiFan> fan, Receive receive, void* context)
      : fan_(std::move(fan)), receive_(receive), context_(context) {
    fan_->inputs_.add(*this);
  }
  ~Input() override { fan_->inputs_.remove(*this); }

  // Connecting an address again just replaces its tag; false means that all 128 places are taken.
  // Address 0 must not be used, since it marks a free place.
  bool connect(uint32_t address, uint32_t tag) noexcept override {
    std::atomic<uint64_t>* place = find(address);
    if (!place) place = find(0);
    if (place) *place = uint64_t{address} << 32 | tag;
    return place;
  }
  void disconnect(uint32_t address) noexcept override {
    if (auto* place = find(address)) *place = 0;
  }
  void deliver(uint32_t address, uint64_t hostNs, std::span<const uint8_t> message) noexcept {
    // Each place is read once, so address and tag belong together.
    for (const uint64_t source : sources_)
      if (source >> 32 == address) return receive_(context_, uint32_t(source), hostNs, message);
  }

  std::atomic<Input*> next{nullptr};

 private:
  std::atomic<uint64_t>* find(uint32_t address) noexcept {
    for (auto& source : sources_)
      if (source >> 32 == address) return &source;
    return nullptr;
  }

  std::shared_ptr<MidiFan> fan_;
  Receive receive_;
  void* context_;
  std::array<std::atomic<uint64_t>, 128> sources_{};  // address in the upper half, tag in the lower; 0 = free
};

std::unique_ptr<MidiInput> MidiFan::openInput(MidiInput::Receive receive, void* context) {
  return std::make_unique<Input>(shared_from_this(), receive, context);
}

void MidiFan::deliver(uint32_t address, uint64_t hostNs, std::span<const uint8_t> message) noexcept {
  inputs_.walk([&](Input& input) { input.deliver(address, hostNs, message); });
}

}  // namespace platform

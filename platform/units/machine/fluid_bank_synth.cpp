/*
 * Plays a bank of instruments, a SoundFont or a DLS file, by feeding MIDI to FluidSynth block by
 * block. An Engine is one FluidSynth synth with one loaded file and the list of its instruments;
 * another file means a new Engine, so an Engine never changes its bank. For each block, run first
 * hands over the quality, tuning and instruments that were asked for, then renders from one MIDI
 * message to the next, and last applies the gain. Nothing in an Engine locks, so calls to it must
 * not overlap.
 */
#include "platform/units/machine/fluid_bank_synth.h"

#include <fluidsynth.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <utility>

#include "platform/midi_bytes.h"

namespace platform {

namespace {

// Offers the one unit to the list of all formats. For a foreign id busesOf must give nothing,
// since that answer decides whose unit it is.
class BankSynthFormat final : public HostedUnits {
 public:
  std::vector<UnitDesc> installedUnits(UnitKind kind) override {
    if (kind != BankSynth::kId.kind) return {};
    return {{BankSynth::kId, "FluidSynth: DLS Synth"}};
  }
  std::optional<UnitBuses> busesOf(const UnitId& id) override {
    if (id != BankSynth::kId) return {};
    return UnitBuses{.outputs = 1, .channels = {{{0, 2}}}};
  }
  std::shared_ptr<Unit> open(const UnitId& id, const UnitTerms& terms) override {
    return id == BankSynth::kId ? std::make_shared<FluidBankSynth>(terms) : nullptr;
  }
};

enum class BankFile { kNone, kSoundFont, kDls };

// FluidSynth would wait for ever at a pipe, and its last loader prints complaints about whatever the others refuse.
BankFile kindOfBankFile(const std::string& path) {
  std::error_code failure;
  if (!std::filesystem::is_regular_file(path, failure)) return BankFile::kNone;
  unsigned char head[12] = {};  // "RIFF", the length of what follows, the kind
  std::ifstream(path, std::ios::binary).read(reinterpret_cast<char*>(head), sizeof head);
  const std::string_view text(reinterpret_cast<const char*>(head), sizeof head);
  // The length is little-endian: the bytes 10 27 00 00 (hex) make 10000, and the file must then
  // have at least 10008 bytes, or it counts as cut off. The last byte is widened before its shift,
  // as a value from 128 up would overflow an int. A file too short for the head leaves zeros
  // there, and fails one of the tests.
  const uint64_t length = head[4] | head[5] << 8 | head[6] << 16 | uint64_t(head[7]) << 24;
  if (!text.starts_with("RIFF") || length + 8 > std::filesystem::file_size(path, failure)) return BankFile::kNone;
  return text.ends_with("sfbk") ? BankFile::kSoundFont : text.ends_with("DLS ") ? BankFile::kDls : BankFile::kNone;
}

// A SoundFont's bank is an MSB; that of a DLS file has the MSB in its second byte, and the LSB in its first.
uint32_t numberOfPreset(BankFile file, unsigned bank, unsigned program) {
  // FluidSynth's bank for drum kits. It is tested before the kind of file, so that kits get the
  // same number from either.
  constexpr unsigned kKits = 128;
  if (bank == kKits) return instrumentNumber(kKitBankMsb, 0, program);
  // A SoundFont's bank 8 becomes MSB 8, LSB 0. A DLS file's bank 0x7902 becomes MSB 0x79, LSB 2.
  return file == BankFile::kDls ? instrumentNumber(bank >> 8, bank, program)
                                : instrumentNumber(bank, bank >> 7, program);
}

}  // namespace

// A synth with one bank. Without effects and without its locks FluidSynth allocates nothing while it plays.
class FluidBankSynth::Engine {
 public:
  // Null if the file is of neither kind, the synth can't be made or FluidSynth refuses the file.
  // No half-loaded engine gets out.
  static std::unique_ptr<Engine> withBank(const std::string& path, double rate) {
    const BankFile kind = kindOfBankFile(path);
    if (kind == BankFile::kNone) return nullptr;
    auto engine = std::make_unique<Engine>(rate);
    return engine->load(path, kind) ? std::move(engine) : nullptr;
  }

  // The synth's rate is ours divided by a whole number: 48000 gives a stretch of 1, 192000 one of
  // 2 with the synth at 96000, and 176400 one of 2 with the synth at 88200.
  explicit Engine(double rate) : stretch_(unsigned(std::ceil(rate / kHighestRate))) {
    // The log functions are shared by the whole process, so the first engine sets them for all
    // that follow.
    [[maybe_unused]] static const bool quiet = [] {  // it would print from the render thread
      for (int level = 0; level < LAST_LOG_LEVEL; ++level) fluid_set_log_function(level, nullptr, nullptr);
      return true;
    }();
    settings_.reset(new_fluid_settings());
    // These have to be set before the synth is made from the settings.
    for (const char* off : {"synth.reverb.active", "synth.chorus.active", "synth.threadsafe-api"})
      fluid_settings_setint(settings_.get(), off, 0);
    // If the rate is refused there is no synth, and load then fails.
    if (fluid_settings_setnum(settings_.get(), "synth.sample-rate", rate / stretch_) == FLUID_OK)
      synth_.reset(new_fluid_synth(settings_.get()));
  }

  // Keeps the bank that was asked for, even if another instrument is played in its place, because
  // the next program change is combined with it: 0x010205 leaves MSB 1 and LSB 2. If nothing is
  // found, the part keeps its sound. FluidSynth gets the bank by its own count, not by MSB and
  // LSB.
  void selectInstrument(unsigned part, uint32_t number) {
    banks_[part] = {uint8_t(number >> 16), uint8_t(number >> 8)};
    if (const BankInstrument* found = instrumentPlayed(instruments, number, part))
      fluid_synth_program_select(synth_.get(), int(part), font_, found->bank, int(found->number & midi::kDataBits));
  }

  void setQuality(int quality) {
    constexpr fluid_interp kMethods[kBestQuality + 1] = {FLUID_INTERP_NONE, FLUID_INTERP_LINEAR, FLUID_INTERP_4THORDER,
                                                         FLUID_INTERP_4THORDER, FLUID_INTERP_7THORDER};
    constexpr int kAllParts = -1;
    // The quality starts at -1, so the first one wanted reaches a new synth. After that only
    // changes do.
    if (std::exchange(quality_, quality) != quality)
      fluid_synth_set_interp_method(synth_.get(), kAllParts, kMethods[std::clamp(quality, 0, kBestQuality)]);
  }

  void setTuning(float cents) {
    if (std::exchange(cents_, cents) == cents) return;
    for (unsigned part = 0; part < kParts; ++part) tune(part);
  }

  // Kinds of message not listed are dropped. A program change goes through selectInstrument, with
  // the bank that the part's last bank select left.
  void hear(const UnitMidi& message) {
    fluid_synth_t* synth = synth_.get();
    const int part = midi::channelOf(message.status), first = message.data1, second = message.data2;
    switch (midi::kindOf(message.status)) {
      case midi::kNoteOff:
        return void(fluid_synth_noteoff(synth, part, first));
      case midi::kNoteOn:
        return void(fluid_synth_noteon(synth, part, first, second));
      case midi::kKeyPressure:
        return void(fluid_synth_key_pressure(synth, part, first, second));
      case midi::kController:
        return hearController(unsigned(part), message.data1, message.data2);
      case midi::kProgram:
        return selectInstrument(unsigned(part), instrumentNumber(banks_[part].msb, banks_[part].lsb, message.data1));
      case midi::kChannelPressure:
        return void(fluid_synth_channel_pressure(synth, part, first));
      case midi::kPitchWheel:
        // The second byte holds the upper seven bits: 64 and 0 make 8192, the wheel's centre.
        return void(fluid_synth_pitch_bend(synth, part, second << 7 | first));
    }
  }

  // With a stretch above 1, draws lines between the synth's frames. At 2, the synth's frames a and
  // b come out as a, the middle of a and b, then b, late by one frame of the synth. The phase and
  // both frames outlast the call, so it doesn't matter where a block is split at MIDI messages.
  void render(float* left, float* right, unsigned frames) {
    if (stretch_ == 1) return write(left, right, frames);
    for (unsigned i = 0; i < frames; ++i, phase_ = (phase_ + 1) % stretch_) {
      if (phase_ == 0) {
        before_ = after_;
        write(&after_[0], &after_[1], 1);
      }
      const float share = float(phase_) / float(stretch_);
      left[i] = std::lerp(before_[0], after_[0], share);
      right[i] = std::lerp(before_[1], after_[1], share);
    }
  }

  std::vector<BankInstrument> instruments;

 private:
  static constexpr double kHighestRate = 96000;  // FluidSynth's; above it, it runs at a fraction of ours

  bool load(const std::string& path, BankFile kind) {
    // FluidSynth is told not to assign presets itself; the parts get theirs at the end of load,
    // once the list is ready.
    if (!synth_ || (font_ = fluid_synth_sfload(synth_.get(), path.c_str(), false)) == FLUID_FAILED) return false;
    fluid_sfont_t* font = fluid_synth_get_sfont_by_id(synth_.get(), font_);
    fluid_sfont_iteration_start(font);
    while (fluid_preset_t* preset = fluid_sfont_iteration_next(font)) {
      const int bank = fluid_preset_get_banknum(preset);
      const char* name = fluid_preset_get_name(preset);
      instruments.push_back(
          {numberOfPreset(kind, unsigned(bank), unsigned(fluid_preset_get_num(preset))), name ? name : "", bank});
    }
    // A file may have a bank 120 beside its kits, which then come first and stay.
    std::ranges::sort(instruments, {}, [](const BankInstrument& each) { return std::pair(each.number, -each.bank); });
    // Of equal numbers the first stays, which the sort has made the one with the highest bank: 128
    // before 120.
    instruments.erase(std::ranges::unique(instruments, {}, &BankInstrument::number).begin(), instruments.end());
    for (unsigned part = 0; part < kParts; ++part) selectInstrument(part, 0);
    return true;
  }

  // Banks are ours to choose: FluidSynth's own rules differ from file to file.
  void hearController(unsigned part, uint8_t number, uint8_t value) {
    // A bank select makes no sound and isn't passed on. It waits for the next program change.
    if (number == midi::kBankSelectMsb) return void(banks_[part].msb = value);
    if (number == midi::kBankSelectLsb) return void(banks_[part].lsb = value);
    fluid_synth_cc(synth_.get(), int(part), number, value);
    // The reset may take the tuning with it, and setTuning wouldn't send it again while the cents
    // stay the same.
    if (number == midi::kResetControllers) tune(part);
  }

  // Not the generators for fine and coarse tuning: those belong to the registered parameters of MIDI.
  void tune(unsigned part) { fluid_synth_set_gen(synth_.get(), int(part), GEN_PITCH, cents_); }

  void write(float* left, float* right, unsigned frames) {
    // Two messages at the same frame ask for zero frames between them.
    if (frames) fluid_synth_write_float(synth_.get(), int(frames), left, 0, 1, right, 0, 1);
  }

  // Declared before the synth so that it is destroyed after it: a synth must not outlive its
  // settings.
  std::unique_ptr<fluid_settings_t, void (*)(fluid_settings_t*)> settings_{nullptr, delete_fluid_settings};
  std::unique_ptr<fluid_synth_t, void (*)(fluid_synth_t*)> synth_{nullptr, delete_fluid_synth};
  int font_ = FLUID_FAILED, quality_ = -1;
  float cents_ = 0;
  struct {
    uint8_t msb, lsb;
  } banks_[kParts] = {};

  const unsigned stretch_;  // our frames for one of the synth's
  unsigned phase_ = 0;
  std::array<float, 2> before_{}, after_{};
};

std::unique_ptr<HostedUnits> FluidBankSynth::newFormat() { return std::make_unique<BankSynthFormat>(); }

FluidBankSynth::FluidBankSynth(const UnitTerms& terms)
    : BankSynth(terms), engine_(Engine::withBank(kBuiltInBank, terms.rate)) {}

// Defined here because the header knows Engine only by name, and destroying it needs the whole
// class.
FluidBankSynth::~FluidBankSynth() = default;

// The span points into the engine, so a successful loadBank ends its use.
std::span<const BankInstrument> FluidBankSynth::instruments() const {
  return engine_ ? engine_->instruments : std::span<const BankInstrument>();
}

// The new engine is complete before the old one goes, so a bad file leaves the old bank playing.
// The next run gives the new engine the wanted quality and tuning.
bool FluidBankSynth::loadBank(const std::string& path) {
  std::unique_ptr<Engine> loaded = Engine::withBank(path, facts().terms.rate);
  if (!loaded) return false;
  engine_ = std::move(loaded);
  return true;
}

void FluidBankSynth::run(const Block& block) {
  float *left = block.outputs[0], *right = block.outputs[1];
  if (!engine_) {
    for (float* side : block.outputs) std::fill_n(side, block.frames, 0.f);
    return;
  }
  engine_->setQuality(wanted_.quality);
  engine_->setTuning(wanted_.cents);
  // Each request is taken out as it is carried out. This precedes the block's MIDI, so a program
  // change in the block has the last word.
  for (unsigned part = 0; part < kParts; ++part)
    if (const auto number = std::exchange(wantedInstruments_[part], {})) engine_->selectInstrument(part, *number);

  unsigned done = 0;
  // With 256 frames and a message at 100, this renders 100 frames, hears the message, and the call
  // behind the loop renders the other 156. Messages must be in order of their frames and within
  // the block, or the unsigned differences would wrap.
  for (const UnitMidi& message : block.midi) {
    engine_->render(left + done, right + done, message.frame - done);
    done = message.frame;
    engine_->hear(message);
  }
  engine_->render(left + done, right + done, block.frames - done);

  // FluidSynth's own gain ends too low, and jumps.
  const float goal = std::pow(10.f, wanted_.decibels / 20), start = gain_.value_or(goal);
  // The gain moves in a straight line and arrives at the last frame. From 1 to -20 dB, which is
  // 0.1, over 100 frames the step is -0.009: the first frame gets 0.991, the last 0.1. The first
  // block starts at its goal, without a fade.
  const float step = (goal - start) / float(block.frames);
  for (float* side : block.outputs)
    for (unsigned i = 0; i < block.frames; ++i) side[i] *= start + step * float(i + 1);
  gain_ = goal;
}

}  // namespace platform

// The state of a real hosted unit, which comes to it as in the program: an LV2 plug-in's by way of the probe. The first
// byte says what the others are.
#include <sanitizer/lsan_interface.h>

#include <cstdlib>
#include <thread>

#include "model/modules/hosted/unit_opening.h"
#include "platform/as.h"
#include "platform/files.h"
#include "platform/units/lv2/lv2_catalogue.h"
#include "platform/units/machine/fluid_bank_synth.h"
#include "platform/units/probe_process.h"
#include "support/scratch_folder.h"

using namespace platform;

namespace {

// The first byte modulo five picks the form, so a new order would give saved inputs another
// meaning.
enum Form { kPresetFile, kSynthTurtle, kSamplerTurtle, kBankPath, kBankFile, kNumForms };

// Lives as long as the process, so each state is restored over what earlier inputs left in the
// units. The units are declared last and thus destroyed first, before their formats and the
// folder.
class Machine {
 public:
  Machine() {
    constexpr std::chrono::seconds kLongestListing(60), kLongestTrial(4);
    // The catalogue is pointed at this folder, which holds these two bundles and not all that are
    // installed.
    for (const std::string bundle : {"mda.lv2", "eg-sampler.lv2"})
      std::filesystem::create_directory_symlink("/usr/lib/lv2/" + bundle, folder_ / bundle);
    lv2_.emplace(
        Lv2Catalogue::Setup{{folder_.path()}, "", ProbeProcess::installedProgram(), kLongestListing, kLongestTrial});
    synth_ = open(*lv2_, lv2UnitId(kInstrumentUnit, "http://drobilla.net/plugins/mda/JX10"));
    sampler_ = open(*lv2_, lv2UnitId(kInstrumentUnit, "http://lv2plug.in/plugins/eg-sampler"));
    bankSynth_ = open(*banks_, BankSynth::kId);
  }

  // Text that is no property list is dropped; otherwise each unit whose id the state names
  // restores it, which for kPresetFile may be none.
  void give(Form form, const std::string& bytes) {
    const std::string file = presetFileOf(form, bytes);
    const std::optional<PropertyList> state = parsePropertyList(file);
    if (!state) return;
    if (!propertyListText(*state)) std::abort();  // what was read can be written
    for (Unit* unit : {synth_.get(), sampler_.get(), bankSynth_.get()})
      if (isStateOf(unit->facts().id, *state)) restoreAndPlay(*unit, file);
  }

 private:
  static constexpr UnitTerms kTerms{48000};

  static std::shared_ptr<Unit> open(HostedUnits& format, const UnitId& id) {
    std::shared_ptr<Unit> unit = format.open(id, kTerms);
    if (!unit) std::abort();
    return unit;
  }

  std::string presetFileOf(Form form, const std::string& bytes) {
    if (form == kPresetFile) return bytes;
    if (form == kBankPath) return BankSynth::stateWithBank(bytes, BankSynth::kKeepBank);
    if (form == kBankFile) {  // under another name than the bank that plays, which would not be read again
      const bool playsFirst = as<BankSynth>(*bankSynth_).bankPath() == folder_ / "first";
      // If "first" plays, the bytes go to "second", and the next bank goes to "first" again,
      // provided this one was taken.
      const std::string path = folder_ / (playsFirst ? "second" : "first");
      if (writeFile(path, bytes)) std::abort();
      return BankSynth::stateWithBank(path, BankSynth::kRefuse);
    }
    // Only the lv2State entry holds the input's bytes, so the property list around them is well
    // formed, whatever they are.
    PropertyList state = emptyStateOf((form == kSynthTurtle ? synth_ : sampler_)->facts().id, "");
    state["lv2State"] = PropertyData(bytes.begin(), bytes.end());
    return propertyListText(state).value();
  }

  void restoreAndPlay(Unit& unit, const std::string& file) {
    quarlo_module::UnitOpening opening(&unit == bankSynth_.get() ? *banks_ : *lv2_, unit.facts().id, kTerms, {file});
    while (!opening.isReady()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    {
      // Covers this thread until the brace closes, so leaks while playing are still reported.
      const __lsan::ScopedDisabler theirs;  // FluidSynth loses a few bytes of a damaged bank
      opening.applyTo(unit);
    }
    // Written as a negated test because NaN fails both comparisons; asking for less than min or
    // more than max would let it through.
    for (const UnitParam& param : unit.facts().params)
      if (!(unit.param(param.id) >= param.min && unit.param(param.id) <= param.max)) std::abort();

    constexpr unsigned kFrames = 256;
    float sound[2][kFrames];
    float* const outputs[] = {sound[0], sound[1]};
    // Velocity 0 in a note-on message means note off, so the second round releases what the first
    // one struck, on channels 1 and 10.
    for (const uint8_t velocity : {100, 0}) {
      for (const uint8_t status : {0x90, 0x99})
        for (const uint8_t note : {0, 60, 127}) unit.sendMidi({0, status, note, velocity});
      unit.process({}, outputs, kFrames, {});
    }
    if (!unit.stateText("")) std::abort();  // the project can still be saved
  }

  const ScratchFolder folder_;
  std::optional<Lv2Catalogue> lv2_;
  const std::unique_ptr<HostedUnits> banks_ = FluidBankSynth::newFormat();
  std::shared_ptr<Unit> synth_, sampler_, bankSynth_;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static Machine machine;
  if (size) machine.give(Form(data[0] % kNumForms), {data + 1, data + size});
  return 0;
}

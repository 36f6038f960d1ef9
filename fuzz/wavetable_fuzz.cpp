// A wavetable's file: an oscillator imports it, plays it over its whole range, and exports it.
#include "model/modules/audio/oscillator/wave_oscil.h"
#include "program.h"
#include "text_damage.h"

using namespace quarlo_model;
using quarlo_module::WaveOscil;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  Program& program = Program::forNextInput();
  // A session that is still open is used again, with the oscillator already in it as module 1.
  if (!program.session()) {
    program.createProject();
    program.addModule(WaveOscil::kClass.refString);
  }
  auto& oscillator = dynamic_cast<WaveOscil&>(*program.stack()->getModule(1));
  const std::string path = Program::fileWith("table", data, size);
  const auto give = [&](WaveOscil::Property property) {
    program.inEngine(
        [&] { oscillator.setProperty(property, 0, String::newFromCString(oscillator.mm(), path), nullptr); });
    program.run(4);
  };

  // The reference keeps the old table alive, so a new one can't get the same address and pass for
  // a failed import.
  const Ref<WaveTable> former = oscillator.getWaveTable();
  give(WaveOscil::kPropImportWavetable);
  if (oscillator.getWaveTable() == former.get()) return 0;
  // Notes are cut to whole numbers: the four parts play 0, 38, 88 and 127, each at the matching
  // timbre.
  for (const float part : {0.f, 0.3f, 0.7f, 1.f}) {
    program.inEngine([&] { oscillator.setParamById(WaveOscil::kTimbre, 0, part); });
    program.receive({0x90, uint8_t(part * 127), 100});
    program.run(1, 64);
    program.receive({0x80, uint8_t(part * 127), 0});
  }
  give(WaveOscil::kPropExportWavetable);
  return 0;
}

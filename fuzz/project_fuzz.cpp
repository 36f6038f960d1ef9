// A project file: it is opened, played, edited, saved and closed. What was saved must open.
#include "program.h"
#include "text_damage.h"

using namespace quarlo_model;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  Program& program = Program::forNextInput();
  const std::string path = Program::fileWith("Song.kmp", data, size);
  program.app.openSession(path);
  program.run(12);
  if (!program.session()) return 0;
  Dice dice(data, size);
  program.play(dice);
  program.edit(dice);
  platform::removeFile(path);  // or the time goes into packing its backup
  program.saveProject(path);
  program.closeProject();
  if (!dice.oneIn(8) || !platform::factsOf(path).exists) return 0;
  program.app.openSession(path);
  program.run(12);
  if (!program.session()) std::abort();
  program.closeProject();
  return 0;
}

// A project file: it is opened, played, saved and closed.
#include "program.h"
#include "text_damage.h"

using namespace quarlo_model;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  Program& program = Program::forNextInput();
  const std::string path = Program::fileWith("Song.kmp", data, size);
  program.app.openSession(path);
  program.run(12);
  if (!program.session()) return 0;
  program.play();
  program.saveProject(path);
  program.closeProject();
  return 0;
}

/*
 * Runs command line tools through the shell and turns their output into values that a test can
 * compare. The readers build on outputOf() and give an empty result if the tool fails without
 * output, so check isInstalled() first.
 */
#pragma once
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

// Programs of other makers, as judges of what we write.

inline bool isInstalled(const std::string& program) {
  return std::system(("command -v " + program + " >/dev/null").c_str()) == 0;
}

inline std::string outputOf(const std::string& command) {
  // If popen fails, the pipe is null: the loop doesn't run, and pclose isn't called.
  const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
  std::string output;
  char block[4096];
  for (size_t size; pipe && (size = std::fread(block, 1, sizeof block, pipe.get()));) output.append(block, size);
  return output;
}

// Interleaved, as float or as int32_t.
template <class Sample>
std::vector<Sample> samplesBySox(const std::string& path) {
  const std::string type = std::is_floating_point_v<Sample> ? "f32" : "s32";
  // -D turns dithering off, which would alter the samples.
  const std::string bytes = outputOf("sox -D '" + path + "' -t " + type + " - 2>/dev/null");
  std::vector<Sample> samples(bytes.size() / sizeof(Sample));
  // An empty vector may have a null pointer, which memcpy mustn't get.
  if (!samples.empty()) std::memcpy(samples.data(), bytes.data(), samples.size() * sizeof(Sample));
  return samples;
}

struct NoteInFile {
  int track, tick, channel, number, velocity;
  bool on;
};
inline std::vector<NoteInFile> notesByMidicsv(const std::string& path) {
  std::vector<NoteInFile> notes;
  std::istringstream lines(outputOf("midicsv '" + path + "' 2>/dev/null"));
  for (std::string line; std::getline(lines, line);) {
    NoteInFile note;
    char kind[8];
    // Lines of other events don't fill all six fields and are skipped. "2, 96, Note_on_c, 0, 60,
    // 64" gives track 2, tick 96, channel 0, number 60, velocity 64. At most 7 letters are read,
    // to leave room for the final zero in kind.
    if (std::sscanf(line.c_str(), "%d, %d, Note_%7[a-z_], %d, %d, %d", &note.track, &note.tick, kind, &note.channel,
                    &note.number, &note.velocity) != 6)
      continue;
    // A note on with velocity 0 counts as on here, though MIDI uses it as a release.
    note.on = std::strcmp(kind, "on_c") == 0;
    notes.push_back(note);
  }
  return notes;
}

// long_play [--untimed] MINUTES [PROJECT]
//
// Plays a project, or one of its own making, on the JACK server that runs, while a script changes presets, turns knobs,
// plays a grid, adds and deletes modules and saves. It fails if a note hangs, or if a pass is longer than its block by
// our own doing (see StallWatch). It prints every pass that is too long, whoever caused it, and the memory of each
// round. The project's file and the user's settings are left alone. Needs mda-lv2.
// --untimed is for a busy machine: no pass is too long, and the notes get more time to end.
//
// tools/long_play runs it on a server of its own.
#include <malloc.h>
#include <unistd.h>

#include <fstream>

#include "piece.h"
#include "platform/memory.h"
#include "player.h"
#include "support/scratch_folder.h"

namespace long_play {
namespace {

constexpr double kRoundSeconds = 120, kMegabyte = 1 << 20;
constexpr int kPatientSeconds = 30;

double residentMegabytes() {
  size_t all = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> all >> resident;
  return double(resident) * getpagesize() / kMegabyte;
}

double heapMegabytes() {
  const auto heap = mallinfo2();
  return double(heap.uordblks + heap.hblkhd) / kMegabyte;
}

// Shows that all stacks go on sounding: the peak of each, in the blocks that were looked at.
class Levels {
 public:
  void listen(Session& session) {
    numStacks_ = std::min<size_t>(session.getNumGroups(), peaks_.size());
    for (size_t i = 1; i < numStacks_; ++i) {
      const Port* port = session.getGroup(i)->getGroupOutModule()->getPortByParamId(GroupOut::kAudioOut);
      for (const float sample : as<MediaBufferAudio>(port->getOwnBuffer())->frames(0))
        peaks_[i] = std::max(peaks_[i], std::abs(sample));
    }
  }
  void print() const {
    for (size_t i = 1; i < numStacks_; ++i) std::printf(" %.2f", double(peaks_[i]));
  }

 private:
  std::array<float, 32> peaks_{};
  size_t numStacks_ = 0;
};

unsigned notesHeldByUnits(Session& session) {
  unsigned sum = 0;
  for (unsigned i = 0; i < session.getNumGroups(); ++i)
    for (const Ref<Object>& module : *session.getGroup(i)->getModuleList())
      if (const auto* hosted = dynamic_cast<GenericAuModule*>(module.get())) sum += hosted->numHeldNotes();
  return sum;
}

// From the start of the piece to a stop. Answers how many notes hang then.
unsigned playRound(Stage& stage, Outboard& outboard, Player& player, double duration, bool timed) {
  Levels levels;
  for (const double end = seconds() + duration; seconds() < end;) {
    if (!stage.look([&](Session& session) { return levels.listen(session), session.getMasterClockRunning(); }))
      stage.setRunning(true);  // a pad may have stopped it
    player.act();
  }
  player.deleteAddedModules();
  stage.beginDeed("stopping");
  stage.setRunning(false);
  stage.wait(1);
  for (int more = timed ? 0 : kPatientSeconds; more > 0 && outboard.numHeldNotes(); --more) stage.wait(1);
  const unsigned outside = outboard.numHeldNotes(), inside = stage.look(notesHeldByUnits);
  outboard.forgetHeldNotes();
  std::printf("resident %.1f MB, heap %.1f MB; %u notes, hanging %u outside and %u in units; %u lights; peaks",
              residentMegabytes(), heapMegabytes(), outboard.notes.exchange(0), outside, inside,
              outboard.lightChanges.exchange(0));
  levels.print();
  std::printf("; %lu page faults and %u xruns so far\n", stage.timer.pageFaults.load(), outboard.xruns.load());
  return outside + inside;
}

void print(const char* name, const Durations& times, double blockUs) {
  std::printf("%s: median %lu us, 99.9%% within %lu us, longest %lu us, %lu longer than the block\n", name,
              times.quantile(0.5), times.quantile(0.999), times.longest(), times.longerThan(size_t(blockUs)));
}

// A deed costs the median of its longest passes.
void printCostliestDeeds(const Stage& stage) {
  constexpr size_t kFewestTimes = 3, kShown = 12;
  std::multimap<uint64_t, std::string, std::greater<>> costs;
  for (auto [deed, passes] : stage.longestPasses) {
    std::ranges::sort(passes);
    if (passes.size() >= kFewestTimes)
      costs.emplace(passes[(passes.size() - 1) / 2], deed + ", " + std::to_string(passes.size()) + " times");
  }
  std::puts("the longest pass of a deed, as a rule:");
  size_t shown = 0;
  for (const auto& [us, deed] : costs)
    if (++shown <= kShown) std::printf("%6lu us %s\n", us, deed.c_str());
}

bool play(double minutes, const char* project, bool timed) {
  const ScratchFolder home;
  setenv("HOME", home.path().c_str(), 1);
  for (const char* folder : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"}) unsetenv(folder);
  const auto jack = platform::JackClient::get();
  if (!jack) return std::puts("No JACK server runs."), false;
  std::puts(platform::lockAllMemory() ? "All memory is locked." : "Only the pools are locked, as far as they may be.");
  Outboard outboard;
  Stage stage(jack);
  project ? stage.app().openSession(project) : stage.app().createSession("Song");
  stage.waitFor("the project", [&] { return stage.look([](Session& session) { return session.isInRenderLoop(); }); });
  Piece piece(stage, home.path());
  if (!project) piece.makeAll();
  piece.addLead();
  Player player(stage, outboard, home / "Song.kmp");

  unsigned hanging = 0;
  outboard.xruns = 0;
  stage.timer.counts = true;
  for (double left = 60 * minutes; left > 0; left -= kRoundSeconds)
    hanging += playRound(stage, outboard, player, std::min(left, kRoundSeconds), timed);
  stage.timer.counts = false;
  stage.beginDeed("ending");

  const PassTimer& timer = stage.timer;
  for (const auto& [what, count] : player.done) std::printf("%u %s; ", count, what.c_str());
  std::printf("%u hanging notes\n%lu passes of %.0f us%s; %u xruns\n", hanging, timer.wall.count(), stage.blockUs(),
              outboard.isRealTime() ? "" : ", not in real time", outboard.xruns.load());
  std::printf("in them %lu page faults, %lu waits, %d calls for the system's memory or a lock\n",
              timer.pageFaults.load(), timer.waits.load(), timer.calls.total());
  print("wall time", timer.wall, stage.blockUs());
  print("our own at most", timer.own, stage.blockUs());
  print("control", timer.control, stage.blockUs());
  printCostliestDeeds(stage);
  return hanging == 0 && (!timed || double(timer.own.longest()) <= stage.blockUs());
}

}  // namespace
}  // namespace long_play

int main(int argc, char** argv) {
  const bool timed = argc < 2 || std::string_view(argv[1]) != "--untimed";
  if (!timed) --argc, ++argv;
  const double minutes = argc > 1 ? std::atof(argv[1]) : 0;
  if (!(minutes > 0) || argc > 3) return std::puts("usage: long_play [--untimed] MINUTES [PROJECT]"), 2;
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  return long_play::play(minutes, argv[2], timed) ? 0 : 1;
}

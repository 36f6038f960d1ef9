/*
 * Lets a render loop and a dispatcher thread work on one stack at once and checks that neither
 * stops the other. The test's own thread plays the engine: it renders, changes a parameter and
 * swaps clips until told to finish, while the second thread saves, exports and asks for a report
 * in turn. They talk through atomics: the dispatcher raises wanted, the engine answers with hold,
 * and the count of passes shows that rendering goes on.
 */
#include <atomic>
#include <thread>

#include "model/rack/document/project_file.h"
#include "platform/files.h"
#include "support/project_fixture.h"
#include "support/scratch_folder.h"

using namespace quarlo_model;
using quarlo_event::OfflineCommand;

namespace {

// The engine's thread renders on and on while the dispatcher's saves, exports and reports. As in the engine, the model
// is held still from the moment that work is asked for until it is done.
class SaveWhilePlaying : public ProjectFixture {
 protected:
  void play(Group* stack) {
    clock->perFrame = 0.003;
    context->rtaRecState = kRtaRecording;
    for (int n = 0; !finished; ++n) {
      // The hold is taken and given back only between two passes, so its state never changes in
      // the middle of an edit or a render.
      if (wanted && !hold) {
        memory.hold();
        hold = true;
      } else if (!wanted && hold) {
        memory.endHold();
        hold = false;
      }
      witness(stack)->setParamById(Witness::kVolume, 0, float(n % 100) / 100, {.origin = Origin::kController});
      if (n % 7 == 0) stack->swapMidiClip(MidiClip::newMidiClip(mm(), 16));
      render();
      ++passes;
    }
    if (hold) memory.endHold();
  }
  template <class Work>
  void whileHeld(Work work) {
    wanted = true;
    while (!hold) std::this_thread::yield();
    // If 10 passes are counted before the work, the hold lasts until at least 13 are. So the
    // engine has to go on rendering and swapping clips while the memory is held, even when the
    // work itself is quick.
    const unsigned before = passes;
    work();
    while (passes < before + 3) std::this_thread::yield();
    wanted = false;
    while (hold) std::this_thread::yield();
  }
  std::atomic<bool> wanted{false}, hold{false}, finished{false};
  std::atomic<unsigned> passes{0};
};

TEST_F(SaveWhilePlaying, NeitherDisturbsTheOther) {
  const ScratchFolder folder;
  Group* stack = addStack("Lead");
  start();
  for (int i = 0; i < 3; ++i) stack->snapshotPreset();
  for (unsigned n = 0; n < 4; ++n) stack->getPresetDetail(n)->lengthInBeats = 1;
  stack->setProperty(kGroupArrangeMode, 0, Integer::newInteger(mm(), kPlaylistMode), nullptr);

  scope.reset();
  std::thread dispatcherThread([&] {
    auto ownMemory = std::make_unique<quarlo_base::MemoryManager>();
    {
      Domain dispatcher(*ownMemory, quarlo_base::kDispatcherDomain);
      const quarlo_base::DomainScope bound(dispatcher);
      for (int i = 0; i < 20; ++i) {
        whileHeld([&] { EXPECT_TRUE(session->olh_saveSession(&dispatcher, folder / "Song.kmp", false)); });
        whileHeld([&] { EXPECT_TRUE(stack->olh_exportGroup(&dispatcher, folder / "Lead.kstk", nullptr)); });
        whileHeld([&] { EXPECT_TRUE(witness(stack)->olh_exportModule(&dispatcher, folder / "Lead.kmod", false)); });
        whileHeld([&] {
          ArrayList* rows = ArrayList::newArray(dispatcher.mm());
          stack->olh_getRtaReport(&dispatcher, rows);
        });
        dispatcher.finishPass();
      }
    }
    quarlo_base::MemoryManager::retire(std::move(ownMemory));  // the project still has its name from there
    finished = true;
  });
  {
    const quarlo_base::DomainScope bound(*domain);
    play(stack);
  }
  dispatcherThread.join();
  scope = std::make_unique<quarlo_base::DomainScope>(*domain);
  // Twenty rounds of four jobs wait for three passes each, which makes at least 240.
  EXPECT_GT(passes, 100u);
}

}  // namespace

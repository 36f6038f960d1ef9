/*
 * Runs the whole application without windows and lets one thread steer it. That thread sends
 * commands with send() and has to keep calling wait() or waitFor(), since their tick() does the
 * windows' share of the work. look() hands a function to the render thread, which runs it in
 * afterPass() and clears `looking_` to say that it is done. Two parts on the JACK client enclose
 * the program's work in each cycle and time it, and beginDeed() puts the times down to what was
 * going on.
 */
#pragma once
#include <cstdio>
#include <cstdlib>
#include <map>

#include "model/dispatcher/application.h"
#include "model/runtime/events/model_edit.h"
#include "model/runtime/events/param_change.h"
#include "pass_timer.h"
#include "platform/host_time.h"
#include "platform/jack_client.h"
#include "support/quiet_log.h"

namespace long_play {

using namespace quarlo_event;
using namespace quarlo_model;
using namespace quarlo_module;

inline double seconds() { return double(platform::hostTime()) / 1e9; }

[[noreturn]] inline void giveUp(const std::string& why) {
  std::printf("FAILED: %s\n", why.c_str());
  // _Exit() flushes no streams, so the message is flushed by hand. It also runs no destructors,
  // which would have to deal with threads that are still at work.
  std::fflush(stdout);
  std::_Exit(1);
}

// The program with all its threads, on the JACK server that runs. The caller's thread takes the place of the windows:
// it changes the project by their commands alone, and reads it only through look().
class Stage {
 public:
  // `timer` is declared before `jack_`, so the block's length is read before the pointer is moved
  // away.
  explicit Stage(std::shared_ptr<platform::JackClient> jack) : timer(blockUsOf(*jack)), jack_(std::move(jack)) {
    // One part is added before the application exists and the other once it is built, so that what
    // the application adds in between is timed.
    jack_->parts.add(before_);
    app_.emplace(Surroundings::ofThisMachine("Kaleidorum"));
    if (app_->getAudioFacts().device != platform::kJackDevice) giveUp("the program does not play on the server");
    app_->getUi().registerEventHandlerProc([this](Event* event) { ++told[event->getEventType()]; });
    jack_->parts.add(after_);
    app_->start();
  }
  ~Stage() {
    // Both parts refer to this Stage, so they leave before its members are destroyed.
    jack_->parts.remove(after_);
    jack_->parts.remove(before_);
  }

  Application& app() { return *app_; }
  entityId ui() { return app_->getUi().getEntityId(); }
  entityId dispatcher() { return app_->getDispatcher().getEntityId(); }
  double blockUs() { return blockUsOf(*jack_); }

  void wait(double duration) {
    for (const double end = seconds() + duration; seconds() < end;) tick();
  }
  void waitFor(const std::string& what, const std::function<bool()>& done) {
    constexpr double kPatience = 60;
    // The condition is tested before the clock, so one that holds already costs no tick. Running
    // out of patience ends the process; callers need not handle a failure.
    for (const double end = seconds() + kPatience; !done(); tick())
      if (seconds() > end) giveUp("waited in vain for " + what);
  }
  // Answers what `read` finds in the project. It runs on the render thread, between two passes.
  template <class Read>
  auto look(Read read) {
    // The result needs a default value, which is also the answer if there is no session.
    // Conditions that wait for something thus read false and are tried again.
    decltype(read(std::declval<Session&>())) found{};
    const std::function<void()> work = [&] {
      if (Session* session = app_->getEngine().getSession(0)) found = read(*session);
    };
    // `work` and `found` live in this frame, so it must not be left before the render thread is
    // done. `read` must not call look() itself: the render thread would wait for its own next
    // pass.
    looking_ = &work;
    waitFor("a pass", [&] { return !looking_; });
    return found;
  }

  template <class Make>
  void send(Make make) {
    Domain& window = app_->getUi();
    const quarlo_base::DomainScope scope(window);
    // The type that `make` answers decides the way at compile time: commands go through
    // sendCommand(), other events through sendMessage(). The event is made in the window's memory,
    // with the window's domain in force.
    if constexpr (auto* event = make(window.mm()); std::is_convertible_v<decltype(event), Command*>) {
      window.sendCommand(event);
    } else {
      window.sendMessage(event);
    }
    window.finishPass();
  }
  void set(entityId module, unsigned id, unsigned index, ParamValue value) {
    send([&](MemoryManager* mm) { return ParamChangeCommand::newSetParamCmd(mm, ui(), module, id, index, value, 0); });
  }

  entityId addStack(const char* name, StackType type = kStandardStack) {
    const auto [project, count] = look([](Session& s) { return std::pair(s.getEntityId(), s.getNumGroups()); });
    // In front of the auxiliary stacks, which are taken to stand last: with 4 groups, one of them
    // auxiliary, the new stack gets place 3.
    const unsigned place = look([&](Session& s) { return count - s.numGroupsOfType(kAuxStack); });
    send([&](MemoryManager* mm) {
      auto* command = ModelEditCommand::newCreateGroupCmd(mm, String::newFromCString(mm, name), ui(), dispatcher(),
                                                          project, int(place), int(type), 0);
      command->setArg(String::newFromCString(mm, "Empty Stack"));
      return command;
    });
    waitFor(name, [&, count = count] {
      // Until the count has grown, another stack or none may stand at that place, so the count is
      // tested first.
      return look([&](Session& s) { return s.getNumGroups() > count && s.getGroup(place)->isInRenderLoop(); });
    });
    return look([&](Session& s) { return s.getGroup(place)->getEntityId(); });
  }
  // At the place -1: before the stack's output.
  entityId addModule(entityId stack, const std::string& refString, int place = -1) {
    const auto [count, presets, preset] = look([&](Session& s) {
      const Group& group = stackOf(s, stack);
      return std::array{group.getNumModules(), group.getNumPresets(), group.getCurrPresetNum()};
    });
    // The last module is the output: with 3 modules the new one gets place 2 and the output moves
    // to 3.
    if (place < 0) place = int(count) - 1;
    send([&, numbers = std::array{presets, preset}](MemoryManager* mm) {
      auto* command =
          ModelEditCommand::newCreateModuleCmd(mm, String::newFromCString(mm, refString), ui(), dispatcher(), stack, 0);
      ArrayList* list = ArrayList::newArray(mm);
      // The command wants the number of presets and then the current one, in this order.
      for (const unsigned n : numbers) list->add(Integer::newInteger(mm, int(n)));
      command->setIndex(place);
      command->setArg2(list);
      return command;
    });
    entityId added;
    waitFor(refString, [&, count = count] {
      // Answers an empty id until the new module is there and rendering. `module` is not touched
      // before the count has grown, as the place may hold an older module until then.
      added = look([&](Session& s) {
        const Group& group = stackOf(s, stack);
        const StandardModule* module = group.getModule(size_t(place));
        return group.getNumModules() > count && module->isInRenderLoop() ? module->getEntityId() : entityId();
      });
      return added != entityId();
    });
    return added;
  }
  void deleteModule(entityId stack, entityId module) {
    send([&](MemoryManager* mm) { return ModelEditCommand::newDeleteModuleCmd(mm, ui(), stack, module, 0); });
    // Returns once the id is no longer found, so the caller may go on as if the module had never
    // been there.
    waitFor("a module to go",
            [&] { return look([&](Session& s) { return !stackOf(s, stack).getModuleByModId(module.id); }); });
  }
  void setRunning(bool runs) {
    const entityId clock = look([](Session& s) { return s.getMasterClock()->getEntityId(); });
    send([&](MemoryManager* mm) { return Command::newCmd(mm, ui(), clock, runs ? kClockStart : kClockStop, 0); });
  }

  // The reference string of an installed plug-in.
  static std::string unitNamed(platform::UnitKind kind, const std::string& name) {
    for (const platform::UnitDesc& unit : platform::HostedUnits::ofThisMachine()->installedUnits(kind))
      if (unit.name.ends_with(name))
        return AudioUnitMeta::getRefStringForCompDesc({unit.id.kind, unit.id.subtype, unit.id.maker});
    giveUp(name + " is not installed");
  }
  // The stack must exist, as the result is not tested.
  static Group& stackOf(Session& session, entityId stack) { return *session.getGroupByGroupId(stack.id); }

  // The passes from here to the next call are that deed's.
  void beginDeed(std::string name) {
    // Reads and clears in one step, so that no pass is counted for two deeds. What is found
    // belongs to the deed that ends here, which is why `deed_` changes last. A 0 means that
    // nothing was timed, and leaves no entry.
    const uint64_t longest = timer.longestOfLate.exchange(0);
    if (longest) longestPasses[deed_].push_back(longest);
    for (const Pass& pass : timer.takeLongPasses())
      std::printf(
          "a pass of %lu us, at most %lu our own, while %s: %lu page faults, %lu waits, %lu preemptions; control %lu "
          "us\n",
          pass.wallUs, pass.ownUs(), deed_.c_str(), pass.pageFaults, pass.waits, pass.preemptions, pass.controlUs);
    deed_ = std::move(name);
  }

  PassTimer timer;
  std::map<std::string, std::vector<uint64_t>> longestPasses;  // of each time that a deed was done
  std::map<unsigned, unsigned> told;                           // how many events of each type came for the windows

 private:
  // For example, 256 frames at 48000 Hz are about 5333 us.
  static double blockUsOf(platform::JackClient& jack) { return jack.blockFrames() * 1e6 / jack.rate(); }
  void tick() {
    app_->pass();
    std::this_thread::sleep_for(std::chrono::milliseconds(3));
  }
  void afterPass() {
    // The timer stops first, so that the work done for look() is not counted as the program's own.
    timer.end();
    if (const auto* work = looking_.load()) {
      const quarlo_base::DomainScope scope(app_->getEngine());
      (*work)();
      // From here on the waiting thread may return and destroy the function, so nothing may use
      // `work` after this. The result was written before, and the atomic store makes it visible
      // there.
      looking_ = nullptr;
    }
  }

  // The first and the last to take part in a cycle.
  struct Before final : platform::JackPart {
    explicit Before(Stage& stage) : stage(stage) {}
    void receive(const platform::JackCycle&) noexcept override { stage.timer.begin(); }
    Stage& stage;
  } before_{*this};
  struct After final : platform::JackPart {
    explicit After(Stage& stage) : stage(stage) {}
    void send(const platform::JackCycle&) noexcept override { stage.afterPass(); }
    Stage& stage;
  } after_{*this};

  std::shared_ptr<platform::JackClient> jack_;
  std::optional<Application> app_;
  std::atomic<const std::function<void()>*> looking_{nullptr};
  std::string deed_;
};

}  // namespace long_play

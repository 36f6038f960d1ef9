/*
 * Picks weighted random actions and carries them out on a playing project. Each call of act() does
 * one: it names the deed to the Stage, so that long passes are put down to it, reads what it needs
 * through look(), and then sends commands or taps pads on the Outboard. Modules that it adds wait
 * in a queue, oldest first, and leave as new ones come or when deleteAddedModules() is called.
 * `done` counts the deeds for the final report.
 */
#pragma once
#include <deque>
#include <random>

#include "model/library/module_library.h"
#include "model/modules/samplers/live/sampler_ids.h"
#include "model/remote/setup_types.h"
#include "model/runtime/events/offline_command.h"
#include "model/runtime/events/preset.h"
#include "model/runtime/events/remote_events.h"
#include "outboard.h"
#include "stage.h"

namespace long_play {

// A restless musician: does one thing after the other to a project while it plays, by chance.
class Player {
 public:
  Player(Stage& stage, Outboard& outboard, std::string path) : stage_(stage), pads_(outboard), path_(std::move(path)) {
    // What may be added later: the library's entries that are neither hidden nor settings, and two
    // plug-ins. unitNamed() ends the run if one of these is not installed.
    for (const LibraryCategory& category : libraryCategories())
      for (const LibraryEntry& entry : category.entries)
        if (!(entry.flags & kHiddenEntry) && !entry.setting) types_.push_back(entry.refString);
    types_.push_back(Stage::unitNamed(platform::kInstrumentUnit, "MDA DX10"));
    types_.push_back(Stage::unitNamed(platform::kEffectUnit, "MDA Leslie"));
    stage_.send([&](MemoryManager* mm) {
      ControllerSpec* spec = newControllerSpec(mm, kLpad2Setup);
      spec->name = spec->uuid = String::newFromCString(mm, "Pads");
      // The directions cross over: the program's MIDI input is the port on which the Outboard
      // sends its pads, and its output goes to the port that counts lights.
      spec->setMidiInputName(0, String::newFromCString(mm, Outboard::kPads));
      spec->setMidiOutputName(0, String::newFromCString(mm, Outboard::kLights));
      return StandardMessage::newStandardMsg(mm, kRmUpdateRunningCtlrSpec, stage_.ui(), stage_.dispatcher(), nullptr,
                                             spec);
    });
  }

  void act() {
    struct Deed {
      const char* name;
      unsigned weight;
      void (Player::*run)();
    };
    static constexpr Deed kDeeds[] = {{"preset changes", 12, &Player::changePreset},
                                      {"knobs turned", 12, &Player::turnKnob},
                                      {"grid pages played", 8, &Player::playGrid},
                                      {"modules added", 4, &Player::addModule},
                                      {"saves", 1, &Player::save}};
    unsigned total = 0;
    for (const Deed& deed : kDeeds) total += deed.weight;
    const Deed* deed = kDeeds;
    // Walks along the weights, which add up to 37. A lot of 26 loses 12 and 12, and the 2 that is
    // left is below 8, so the grid is played. The lot is below the total, so the walk ends within
    // the table.
    for (unsigned lot = below(total); lot >= deed->weight; ++deed) lot -= deed->weight;
    (this->*deed->run)();
    ++done[deed->name];
    stage_.wait(0.1);
  }

  void save() {
    stage_.beginDeed("saving");
    // Taken before the command is sent, so that the end of an earlier save is not mistaken for
    // this one.
    const unsigned before = stage_.told[kOlSaveSessionDone];
    stage_.send([&](MemoryManager* mm) {
      return OfflineCommand::newOfflineCmd(mm, stage_.ui(), stage_.app().getEngine().getEntityId(), {}, kOlSaveSession,
                                           String::newFromCString(mm, path_), nullptr);
    });
    stage_.waitFor("the project to be saved", [&] { return stage_.told[kOlSaveSessionDone] > before; });
  }
  void deleteAddedModules(size_t keep = 0) {
    // Deletes from the front, the oldest first, until `keep` are left; with the default 0 none
    // stays.
    for (; added_.size() > keep; added_.pop_front(), ++done["modules deleted"]) {
      stage_.beginDeed("deleting " + added_.front().type);
      stage_.deleteModule(added_.front().stack, added_.front().module);
    }
  }

  std::map<std::string, unsigned> done;

 private:
  // `count` must not be 0, as it is the divisor.
  unsigned below(size_t count) { return unsigned(random_() % count); }
  // Leaves out group 0, so the session needs at least two groups. Call it within look().
  Group& anyStack(Session& session) { return *session.getGroup(1 + below(session.getNumGroups() - 1)); }

  void changePreset() {
    stage_.beginDeed("changing a preset");
    const auto [stack, preset] = stage_.look([&](Session& session) {
      const Group& group = anyStack(session);
      return std::pair(group.getEntityId(), below(group.getNumPresets()));
    });
    stage_.send([&, stack = stack, preset = preset](MemoryManager* mm) {
      return PresetCommand::newSetPresetCmd(mm, stage_.ui(), stack, preset);
    });
  }

  struct Knob {
    entityId module;
    unsigned id = 0, index = 0;  // 0: none
    float value = 0, min = 0, max = 0;
  };
  // Draws a stack, a module and a parameter, and answers an empty Knob if the parameter is not a
  // number that can be turned. The caller then draws again, so a parameter with the id 0 is never
  // turned either.
  Knob anyKnob(Session& session) {
    const Group& stack = anyStack(session);
    const StandardModule& module = *stack.getModule(below(stack.getNumModules()));
    const ArrayList& params = *module.getModuleMeta()->getParamMetaList();
    if (params.size() == 0) return {};
    const ParamMeta& param = *params.get<ParamMeta>(below(params.size()));
    const unsigned items = module.numParamItems(param.paramId);
    if (param.type != kFloatParam || !param.has(kPfAssignable) || param.has(kPfAction) || !items) return {};
    Knob knob{module.getEntityId(), param.paramId, below(items)};
    knob.value = module.getFloatParamById(knob.id, knob.index);
    module.getMinMaxValuesForParam(knob.id, knob.index, &param, &knob.min, &knob.max);
    return knob;
  }
  void turnKnob() {  // there and back, so that the piece stays what it is
    Knob knob;
    while (!knob.id) knob = stage_.look([&](Session& session) { return anyKnob(session); });
    stage_.beginDeed("turning a knob");
    const float farthest = std::uniform_real_distribution<float>(knob.min, knob.max)(random_);
    constexpr int kSteps = 15;
    // The weight of the old value is |step| / 15, from 14/15 down to 0 and up to 1. With a value
    // of 0.2 and a farthest of 0.8 the knob goes from 0.24 to 0.8 and ends on exactly 0.2.
    for (int step = 1 - kSteps; step <= kSteps; ++step, stage_.wait(0.01))
      stage_.set(knob.module, knob.id, knob.index, std::lerp(farthest, knob.value, float(std::abs(step)) / kSteps));
  }

  static constexpr unsigned kSide = 8, kSceneColumn = 8;
  enum Button : uint8_t { kPresetsButton = 108, kNavButton = 109, kEditButton = 110 };
  // A press with the value 127, then the release with 0 after 30 ms. Waiting also keeps the
  // program's own work going between the two.
  void tap(uint8_t status, uint8_t number) {
    pads_.touch({status, number, 127});
    stage_.wait(0.03);
    pads_.touch({status, number, 0});
    stage_.wait(0.01);
  }
  // Rows count from the top and the numbers from the bottom: row 0, column 0 is 81, and row 7,
  // column 7 is 18. Column 8 is the one beside the grid, 89 in the top row.
  void tapPad(unsigned row, unsigned column) { tap(Outboard::kNoteOn, uint8_t(11 + 10 * (kSide - 1 - row) + column)); }
  // Goes to a module, opens one of its pages and taps some pads, each twice: most are switches.
  void playGrid() {
    stage_.beginDeed("playing the grid");
    // Three times out of four this is the navigation button.
    tap(Outboard::kControl, below(4) ? kNavButton : kPresetsButton);
    tapPad(below(3), below(kSide));
    tap(Outboard::kControl, kEditButton);
    tapPad(below(kSide), kSceneColumn);
    for (int taps = 0; taps < 3; ++taps) {
      const unsigned row = below(kSide), column = below(kSide);
      for (int twice = 0; twice < 2; ++twice) tapPad(row, column);
    }
  }

  void addModule() {
    constexpr size_t kMostAtOnce = 3;
    // Makes room first, so that with the new one no more than three added modules exist at once.
    deleteAddedModules(kMostAtOnce - 1);
    const auto [stack, place] = stage_.look([&](Session& session) {
      const Group& group = anyStack(session);
      // With 5 modules the place is 1 to 4: never before the first, and never behind the last.
      return std::pair(group.getEntityId(), 1 + below(group.getNumModules() - 1));
    });
    const std::string& type = types_[below(types_.size())];
    stage_.beginDeed("adding " + type);
    added_.push_back({stack, stage_.addModule(stack, type, int(place)), type});
  }

  struct Added {
    entityId stack, module;
    std::string type;
  };
  Stage& stage_;
  Outboard& pads_;
  const std::string path_;
  std::vector<std::string> types_;
  std::deque<Added> added_;
  // anyStack() and anyKnob() draw from it on the render thread, but the caller waits in look()
  // meanwhile, so the two threads do not use it at once.
  std::mt19937 random_;
};

}  // namespace long_play

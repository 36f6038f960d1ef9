/*
 * Builds stacks of sequencers, instruments and effects by sending commands through a Stage, and
 * waits there until each stack or module is in place, since later commands need its id. makeAll()
 * makes the reverb, then a recorded loop, drums, bass and chords; addLead() does not depend on it
 * and also suits a project that was opened. Sequencers get their variations from makePresets(),
 * and arrange() then lays these on the timeline, so it has to come second.
 */
#pragma once
#include <cmath>
#include <numbers>
#include <random>

#include "model/modules/audio/effects/filters.h"
#include "model/modules/cv/dual_lfo.h"
#include "model/modules/hosted/dls_synth.h"
#include "model/modules/hosted/wrapped_effects.h"
#include "model/modules/samplers/live/sample_kit.h"
#include "model/modules/samplers/players/drum_kit.h"
#include "model/modules/sequencers/chord/chord_seq.h"
#include "model/modules/sequencers/drum/drum_seq.h"
#include "model/rack/document/track_edit_events.h"
#include "model/rack/stack_io/group_out.h"
#include "model/runtime/events/preset.h"
#include "model/runtime/events/property.h"
#include "model/runtime/primitive/param_value_groups.h"
#include "platform/sound_file.h"
#include "stage.h"

namespace long_play {

// Makes a project of two minutes, as a musician would.
class Piece {
 public:
  Piece(Stage& stage, std::string folder) : stage_(stage), folder_(std::move(folder)) {}

  void makeAll() {
    const entityId aux = stage_.addStack("Reverb", kAuxStack);
    stage_.set(add<ReverbAu>(aux), ReverbAu::kDryWet, 0, 100.f);
    // The loop is recorded with the clock running, and at this point no other stack with a
    // sequencer has been made.
    addLoop();
    addDrums();
    addBass();
    addChords();
  }
  // Its notes leave the program, and its presets are not on the timeline.
  void addLead() {
    const entityId stack = stage_.addStack("Lead"), notes = add<MonoNote>(stack);
    makePresets(stack, [&] { writeLine(notes, 1); });
  }

 private:
  // 240 / 16 gives 15 clips on the timeline, which go through the 4 presets in turn.
  static constexpr unsigned kSteps = 16, kPresets = 4, kBeats = 240, kBeatsOfClip = 16;

  template <class Type>
  entityId add(entityId stack) {
    return stage_.addModule(stack, Type::kClass.refString);
  }
  float chance() { return std::uniform_real_distribution<float>()(random_); }
  // Steps that are no multiple of `stepsApart` get the gate length 0: with 2, the even steps have
  // a gate of 0.3 to 1 and the odd ones none. Pitches are whole numbers from 0 to 11.
  void writeLine(entityId sequencer, unsigned stepsApart) {
    for (unsigned step = 0; step < kSteps; ++step) {
      stage_.set(sequencer, kNsGateLenID, step, step % stepsApart ? 0.f : 0.3f + 0.7f * chance());
      stage_.set(sequencer, kSeqStepValueID, step, std::floor(12 * chance()));
    }
  }
  void makePresets(entityId stack, const std::function<void()>& write) {
    for (unsigned n = 0; n < kPresets; ++n) {
      // The first round writes to what the stack already has, so three copies make four presets.
      // `write` draws new random numbers in each round, which is what makes the presets differ.
      if (n) stage_.send([&](MemoryManager* mm) { return PresetCommand::newDupPresetCmd(mm, stage_.ui(), stack); });
      write();
      stage_.wait(0.1);
    }
  }
  // Puts its presets on the timeline, and sends it to the reverb.
  void arrange(entityId stack) {
    for (unsigned clip = 0; clip < kBeats / kBeatsOfClip; ++clip) {
      // A clip names its preset by id, not by its number in the stack, so the id is looked up
      // first. Clip 5 takes preset number 5 % 4 = 1 and lasts from beat 80 to beat 96.
      const int preset =
          stage_.look([&](Session& s) { return Stage::stackOf(s, stack).getPresetDetail(clip % kPresets)->presetId; });
      stage_.send([&](MemoryManager* mm) {
        return TrackEditCommand::newInsertPresetClipCmd(mm, stage_.ui(), stack, 0, preset, clip * kBeatsOfClip,
                                                        (clip + 1) * kBeatsOfClip);
      });
    }
    const entityId output =
        stage_.look([&](Session& s) { return Stage::stackOf(s, stack).getGroupOutModule()->getEntityId(); });
    stage_.set(output, GroupOut::kArrangeMode, 0, int(kArrangement));
    stage_.set(output, GroupOut::kAuxLevel, 0, 0.5f);
  }
  void cable(entityId stack, entityId from, unsigned out, entityId to, unsigned in) {
    // The source travels in the command as a reference to the port, which is read in the project
    // first; the destination is named by module id and parameter. `from` must be a module of
    // `stack`.
    const PortRef source = stage_.look([&](Session& s) {
      return Stage::stackOf(s, stack).getModuleByModId(from.id)->getPortByParamId(out)->getPortRef();
    });
    stage_.send(
        [&](MemoryManager* mm) { return ParamChangeCommand::newAddPortRefCmd(mm, stage_.ui(), to, in, source); });
  }

  std::string drumSound(unsigned part) {  // from a deep tone to noise
    constexpr unsigned kRate = 44100;
    // Part 0 is a pure tone of 55 Hz and part 1 is at 110 Hz. The share of noise grows with the
    // part but stays below 1, so a little tone is left even in the last.
    const float noise = float(part) / DrumKit::kParts, hertz = 55.f * float(part + 1);
    std::vector<float> sound(kRate / 2);
    for (size_t i = 0; i < sound.size(); ++i) {
      const float time = float(i) / kRate, tone = std::sin(2 * std::numbers::pi_v<float> * hertz * time);
      // The decay reaches exp(-6), about 0.0025, at the end of the half second, so the sound does
      // not break off with a click. The factor 0.3 leaves headroom for parts that sound together.
      sound[i] = 0.3f * std::exp(-12 * time) * std::lerp(tone, 2 * chance() - 1, noise);
    }
    const std::string path = folder_ + "/Drum " + std::to_string(part + 1) + ".aif";
    const float* channels[] = {sound.data()};
    int status = 0;
    platform::SoundFile::create(path, platform::SoundContainer::aiff, 1, 16, kRate, status)
        ->write(channels, unsigned(sound.size()));
    return path;
  }
  void addDrums() {
    const entityId stack = stage_.addStack("Drums"), hits = add<DrumSeq>(stack), kit = add<DrumKit>(stack);
    for (unsigned part = 0; part < DrumKit::kParts; ++part) {
      stage_.send([&](MemoryManager* mm) {
        auto* command = PropertyCommand::newSetPropertyCmd(mm, stage_.ui(), kit, kPropAudioFile, nullptr,
                                                           String::newFromCString(mm, drumSound(part)));
        // The index tells which part of the kit gets the file; without it the commands would not
        // differ in their target.
        command->setIndex(int(part));
        return command;
      });
    }
    // The gates are the same throughout, so they are set once before the presets are copied.
    // Velocity alone decides which steps sound: about three in ten get 0.8, the others 0.
    for (unsigned step = 0; step < kSteps; ++step) stage_.set(hits, kNsGateLenID, step, 0.5f);
    makePresets(stack, [&] {
      for (int track = 0; track < DrumSeq::kFirstTracks; ++track)
        for (unsigned step = 0; step < kSteps; ++step)
          stage_.set(hits, DrumSeq::velocityParamIdForTrack(track), step, chance() < 0.3f ? 0.8f : 0.f);
    });
    arrange(stack);
  }
  void addBass() {
    const entityId stack = stage_.addStack("Bass"), notes = add<MonoNote>(stack);
    // Modules go in before the stack's output, so the order of these calls is their order in the
    // stack: notes, synthesizer, LFO, filter.
    stage_.addModule(stack, Stage::unitNamed(platform::kInstrumentUnit, "MDA JX10"));
    const entityId lfo = add<DualLfo>(stack), filter = add<MultiFilter>(stack);
    cable(stack, lfo, DualLfo::kOutA, filter, MultiFilter::kAdjustIn);
    stage_.set(filter, MultiFilter::kCutoff, 0, 80.f);
    stage_.set(filter, MultiFilter::kCutoffAdjust, 0, 36.f);
    stage_.set(notes, kNsBasePitchOctaveID, 0, 3);
    makePresets(stack, [&] { writeLine(notes, 2); });
    arrange(stack);
  }
  void addChords() {
    constexpr int kStrings = 48;
    const entityId stack = stage_.addStack("Chords"), chords = add<ChordSeq>(stack);
    stage_.set(add<DlsSynth>(stack), DlsSynth::kInstrument, 0, kStrings);
    makePresets(stack, [&] {
      // Every other step gets a chord, on a degree from 0 to 5.
      for (unsigned step = 0; step < kSteps; step += 2) {
        stage_.set(chords, kNsGateLenID, step, 0.9f);
        stage_.set(chords, ChordSeq::kDegree, step, int(6 * chance()));
      }
    });
    arrange(stack);
  }
  // Two bars of a piano, which leaves once they are recorded.
  void addLoop() {
    constexpr float kLoopSeconds = 4;
    // The initializers run from left to right, so the sequencer stands before the piano and the
    // piano before the looper.
    const entityId stack = stage_.addStack("Loop"), notes = add<MonoNote>(stack),
                   piano = stage_.addModule(stack, Stage::unitNamed(platform::kInstrumentUnit, "MDA ePiano")),
                   looper = add<MultiSampler>(stack);
    writeLine(notes, 2);
    cable(stack, piano, GenericAuModule::kAudioOut, looper, SamplerIds::kFirstInput);
    for (const unsigned id : {SamplerIds::kRecEnable, SamplerIds::kLooperMode}) stage_.set(looper, id, 0, 1);
    const auto order = [&](unsigned type, auto makeArgument) {
      stage_.send([&](MemoryManager* mm) {
        return StandardCommand::newStandardCmd(mm, stage_.ui(), looper, type, makeArgument(mm),
                                               Integer::newInteger(mm, 0));
      });
      // Gives the order time to be carried out before the next one, which may build on it.
      stage_.wait(0.5);
    };
    // The buffer comes before the zone. It is as long as the recording below, 4 seconds.
    order(SamplerIds::kMakeBlankBuffer, [](MemoryManager* mm) { return Float::newFloat(mm, kLoopSeconds); });
    order(SamplerIds::kAddZone,
          [](MemoryManager* mm) { return ParamValueTriple::newPair(mm, 0.f, 100.f, int(SamplerIds::kLoopZone)); });
    // The clock runs before recording starts and stops after it has ended, so the sequencer plays
    // the piano for the whole take.
    stage_.setRunning(true);
    stage_.set(looper, SamplerIds::kRecOn, 0, 1);
    stage_.wait(kLoopSeconds);
    stage_.set(looper, SamplerIds::kRecOn, 0, 0);
    stage_.setRunning(false);
    for (const entityId module : {notes, piano}) stage_.deleteModule(stack, module);
  }

  Stage& stage_;
  const std::string folder_;
  // Keeps its default seed, so each run draws the same numbers and makes the same piece.
  std::mt19937 random_;
};

}  // namespace long_play

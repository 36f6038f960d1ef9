// What every module type must do: each row of the library is tried here.
#include <set>

#include "model/library/class_register.h"
#include "model/library/module_library.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/text_stream.h"
#include "platform/files.h"
#include "support/realtime_guard.h"
#include "support/scratch_folder.h"
#include "support/sound_fixture.h"
#include "support/sound_probes.h"
#include "support/stack_fixture.h"

namespace quarlo_model {
namespace {

struct TypeRow {
  const LibraryEntry* entry;
};
// GoogleTest finds this function through the type of its argument, and so shows a failing row by
// its reference string and not by its bytes.
void PrintTo(const TypeRow& row, std::ostream* out) { *out << row.entry->refString; }

// Leaves out the entries that are reserved for the other side: those for the program if `plugin`
// is set, else those for the plugin. The rows point into the table of categories, which has to
// outlive them.
std::vector<TypeRow> allTypes(bool plugin) {
  std::vector<TypeRow> types;
  for (const LibraryCategory& category : libraryCategories())
    for (const LibraryEntry& entry : category.entries)
      if (!(entry.flags & (plugin ? kOnlyProgram : kOnlyPlugin))) types.push_back({&entry});
  return types;
}

class EveryModuleType : public StackFixture, public testing::WithParamInterface<TypeRow> {
 protected:
  EveryModuleType() {
    domain->setLogLevel(quarlo_base::kLogPanic);
    registerClasses();
    registerModuleClasses(false);
  }
  // Makes a fresh module of the row's type. A description that is already registered is preferred,
  // and the kind is asked for one only if the lookup finds none.
  StandardModule* newModule() {
    const ModuleKind& kind = *GetParam().entry->kind;
    const ModuleMeta* meta = lookupModuleMetaByRef(GetParam().entry->refString);
    return kind.make(mm(), meta ? meta : kind.describe());
  }
};

TEST_P(EveryModuleType, RendersUnconnectedAndSplitWithoutAskingTheSystem) {
  put(newModule(), ~0u, false);
  // These ten passes let the module make what it needs once. They include the odd pass 4, so the
  // same sequence has been gone through before faults are counted.
  for (int pass = 0; pass < 10; ++pass) render(pass == 4 ? 3 : 0);
  domain->finishPass();
  RealtimeFaults faults;
  {
    const RealtimeScope realtime(faults);
    for (int pass = 0; pass < 10; ++pass) {
      render(pass == 4 ? 3 : 0);
      domain->finishPass();
    }
  }
  // Read after the scope has closed, so that the check itself is not counted.
  EXPECT_EQ(faults.total(), 0);
}

TEST_P(EveryModuleType, HasTheSameLevelsInEveryFormatButForTwo) {
  const Ref<StandardModule> module = newModule();
  // The magic number goes first because the levels that are written depend on it. Its argument is
  // all that differs between the two streams compared.
  const auto sizeUnder = [&](uint32_t magicCode) {
    quarlo_base::BinaryObjectOutputStream out;
    out.writeMagicNumber(magicCode);
    out.writeObject(module);
    return out.bytes().size();
  };
  const std::string_view name = module->classInfo().name;
  // These two types write one more segment marker under kMagicCodeBinary2 than under
  // kMagicCodeBinary4. For the other types both sizes have to be equal.
  const size_t extra = name == "NoteGen" || name == "Keyboard" ? quarlo_base::kSegmentMarkerSize : 0;
  EXPECT_EQ(sizeUnder(quarlo_base::kMagicCodeBinary2), sizeUnder(quarlo_base::kMagicCodeBinary4) + extra);
  module->removeFromDomain();
}

TEST_P(EveryModuleType, IsTheSameAfterGoingThroughFiles) {
  const ScratchFolder folder;
  const std::string path = folder / "Module.kmod";
  for (const bool asText : {false, true}) {
    // Returns what was written, for comparison. Text goes through the file at `path`, which the
    // reader opens again, while binary data stays in memory.
    const auto write = [&](StandardModule* module) {
      std::string written;
      // The complaint about an object without a number is looked for on standard output, so this
      // is captured while the module is written.
      testing::internal::CaptureStdout();
      if (asText) {
        quarlo_base::TextFileObjectOutputStream out(path);
        out.writeMagicNumber(typeCode("kpt1"));
        out.writeObject(module);
        EXPECT_EQ(out.close(), 0);
        written = platform::readFile(path, 1 << 24).value_or("");
      } else {
        quarlo_base::BinaryObjectOutputStream out;
        out.writeMagicNumber(typeCode("kpb2"));
        out.writeObject(module);
        written.assign(out.bytes().begin(), out.bytes().end());
      }
      // What fields() refers to, subObjects() has to name too, or it is lost.
      EXPECT_EQ(testing::internal::GetCapturedStdout().find("no ref num"), std::string::npos);
      return written;
    };
    // Each object replaces the one before, and one that is no module leaves null. The result
    // therefore holds the module only if it comes last, after the objects that it refers to.
    // fileWasLoaded() is called when all of them have been read.
    const auto readAll = [](auto& in) {
      in.readMagicNumber();
      in.setBuildNumber(207);
      Ref<StandardModule> module;
      while (Object* object = in.readObject()) module = dynamic_cast<StandardModule*>(object);
      if (module) module->fileWasLoaded();
      return module;
    };
    const auto read = [&](const std::string& written) {
      // The argument is not used for text: the file still holds what write() put there last.
      if (asText) {
        quarlo_base::TextFileObjectInputStream in(mm(), path);
        return readAll(in);
      }
      quarlo_base::BinaryObjectInputStream in(mm(), {reinterpret_cast<const uint8_t*>(written.data()), written.size()});
      const Ref<StandardModule> module = readAll(in);
      EXPECT_EQ(in.getError(), 0u);
      return module;
    };
    Ref<StandardModule> module = newModule();
    std::string before, now = write(module);
    // Round 0 reads the first output and writes a second, and round 1 reads the second and writes
    // a third. The last two are compared, so a first reading may still put something in order, but
    // the next must change nothing.
    for (int round = 0; round < 2; ++round) {
      before = now;
      // The old module leaves the domain before its copy is read, so that the two are not in it
      // together.
      module->removeFromDomain();
      module = read(before);
      ASSERT_TRUE(module);
      now = write(module);
    }
    EXPECT_EQ(now, before);
    module->removeFromDomain();
  }
}

// With its ports and all that it has made to render: what traversal misses stays behind in the old domain.
TEST_P(EveryModuleType, GoesToAnotherDomainWhole) {
  Ref<StandardModule> module = newModule();
  // Makes the module set up what it renders with, so that the move has these objects to carry
  // along too.
  module->preProdSetup(context);
  domain->finishPass();
  module->unsetDomainForAll(domain.get());
  // Declared outside the block, since the memory has to outlive the domain that is built on it.
  quarlo_base::MemoryManager elsewhere;
  {
    quarlo_base::Domain other(elsewhere, quarlo_base::kFirstPluginRenderDomain);
    const quarlo_base::DomainScope scope(other);
    module->setDomainForAll(&other);
    EXPECT_TRUE(module->checkDomainForAll(other.getDomainId()));
    // The module is taken out and its reference dropped while `other` still exists, or it would be
    // left with a domain that is gone.
    module->removeFromDomain();
    module = nullptr;
  }
  domain->finishPass();
}

// The first five characters, as in "Qz05_", are cut off, and the rest becomes the name of the
// test.
INSTANTIATE_TEST_SUITE_P(Library, EveryModuleType, testing::ValuesIn(allTypes(false)),
                         [](const auto& info) { return std::string(info.param.entry->refString).substr(5); });

// One set of values for all presets. It counts the beats that it is told of, and the passes that were split at one.
class StaticBeatCounter final : public ModuleType<StaticBeatCounter> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("tsbc"), "BeatCounter", "BeatCounter"}, "Counter", "Test_BeatCounter"};
  enum Param : unsigned { kLevel = 3 };
  static constexpr auto kParams = extend(StandardModule::kParams, {floatParam(kLevel, "Level", 0, 0, 1, 0.5f)});
  static constexpr std::array<PortDecl, 0> kPorts{};
  bool moduleIsStatic() const override { return true; }
  void render(RenderContext* context) override {
    // A negative offset means that no beat falls in this part of the pass. The comparison adds 1
    // or 0.
    beats += context->newBeatOffset >= 0;
    // Counts a part that does not start at the beginning of its pass and has the beat on its very
    // first frame, which is what a split at the beat leaves.
    splitsOnBeats += context->controlFrameOffset && context->newBeatOffset == 0;
  }
  int beats = 0, splitsOnBeats = 0;
};

// The real engine and clock; the type plays in a stack of a project, beside a static module.
class EveryModuleTypeInAProject : public SoundFixture, public testing::WithParamInterface<TypeRow> {
 protected:
  EveryModuleTypeInAProject() : SoundFixture(48000) {
    const ModuleKind& kind = *GetParam().entry->kind;
    const ModuleMeta* meta = lookupModuleMetaByRef(GetParam().entry->refString);
    put(tried = kind.make(mm(), meta ? meta : kind.describe()));
  }
  // Both initializers run before the constructor's body. So the counter is in the stack before the
  // tried module, and the null below does not undo what the body assigns.
  StaticBeatCounter* counter = add<StaticBeatCounter>();
  StandardModule* tried = nullptr;
};

TEST_P(EveryModuleTypeInAProject, FollowsThePresetsOfItsStack) {
  stack->dupPreset();
  stack->snapshotPreset();
  stack->dupPreset();
  counter->setFloatParamById(StaticBeatCounter::kLevel, 0.9f);
  // One preset is deleted and another moved to the front, so that modules which merely add to
  // their presets are found out.
  stack->deletePreset(0);
  stack->movePreset(2, 0);
  for (StandardModule* module : {tried, as<StandardModule>(counter)}) {
    // A static module has one set of values, numbered 0, whatever the stack does. Any other must
    // agree with the stack in count and current number.
    EXPECT_EQ(module->numPresets(), module->moduleIsStatic() ? 1 : stack->getNumPresets());
    EXPECT_EQ(module->currPresetNum(), module->moduleIsStatic() ? 0 : stack->getCurrPresetNum());
    auto* copy = cloneOf(module);
    ASSERT_TRUE(copy->currPreset());
    // Asks for the level of the counter alone: its copy has to hold the 0.9 set above and not the
    // default of 0.5.
    EXPECT_TRUE(module != counter || copy->getFloatParamById(StaticBeatCounter::kLevel) == 0.9f);
    copy->removeFromDomain();
  }

  stack->setIntProperty(kGroupPresetSyncMode, kSyncBeat);
  run(true);
  passUntil(0.5);
  // Counting starts at beat 0.5, so exactly the beats 1, 2 and 3 are seen by the end of the loop.
  counter->beats = 0;
  for (const unsigned beat : {1, 2, 3}) {
    // The number wraps around at the count of presets: with three of them, beats 1, 2 and 3 ask
    // for presets 1, 2 and 0. Half a beat later the change must have happened.
    const unsigned next = beat % stack->getNumPresets();
    stack->setNextPresetNum(next);
    passUntil(beat + 0.5);
    EXPECT_EQ(tried->currPresetNum(), tried->moduleIsStatic() ? 0 : next);
  }
  EXPECT_EQ(counter->beats, 3);
  // A preset changes on the beat, so each of the three passes has to be split right there.
  EXPECT_EQ(counter->splitsOnBeats, 3);
}

TEST_P(EveryModuleTypeInAProject, GetsOverControlSignalsThatAreNoNumbers) {
  auto* source = add<SoundSource>(1, false);
  source->play([](unsigned, long frame) { return 0.1f * sineAt(440, frame); });
  // Calls `visit` for each port of one type and direction, as the description of the tried module
  // lists them.
  const auto eachPort = [&](PortType type, PortMode mode, auto visit) {
    for (const Ref<Object>& item : *tried->getModuleMeta()->getPortMetaList())
      if (const auto* port = as<const PortMeta>(item.get()); port->portType == type && port->portMode == mode)
        visit(*port);
  };
  for (const auto& [type, out] : {std::pair{kCvPort, SoundSource::kCvOut}, {kAudioPort, SoundSource::kAudioOut}})
    eachPort(type, kInputPort, [&, out = out](const PortMeta& port) {
      // A port without a parameter has nowhere to keep a cable, and stays unconnected.
      if (port.paramId) cable(source, out, tried, port.paramId);
    });
  run(true);
  source->note(60, 1);
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  // The values that are no numbers come between ordinary ones, which show whether a module keeps
  // the damage in its state. Sound has to be finite in each pass, even while the input is not.
  for (const float value : {0.5f, std::nanf(""), kInfinity, -kInfinity, 0.5f, 0.f, 0.5f, 0.25f}) {
    source->cv = value;
    pass();
    eachPort(kAudioPort, kOutputPort, [&](const PortMeta& port) {
      const MediaBufferAudio* sound = tried->getAudioBuffer(context, kOutputPort, port.portId);
      EXPECT_TRUE(std::isfinite(peakOf({sound->channel(0), context->audioFrames}))) << port.portId << " at " << value;
    });
  }
  // Control outputs are looked at after the loop only, when the input has been ordinary again for
  // four passes. Until then they may pass on what they get.
  eachPort(kCvPort, kOutputPort, [&](const PortMeta& port) {
    const float* signal = tried->getMediaBuffer(context, kCvPort, kOutputPort, port.portId)->cv();
    EXPECT_TRUE(std::isfinite(signal[context->controlFrames - 1])) << port.portId;
  });
}

std::vector<TypeRow> typesInsideStacks() {
  std::vector<TypeRow> types = allTypes(false);
  std::erase_if(types, [](const TypeRow& row) { return row.entry->flags & kOnlyProgram; });  // a stack's two ends
  return types;
}
INSTANTIATE_TEST_SUITE_P(Library, EveryModuleTypeInAProject, testing::ValuesIn(typesInsideStacks()),
                         [](const auto& info) { return std::string(info.param.entry->refString).substr(5); });

// Has three inputs, of which a row may ask for fewer: the number in kindOf<SizedSwitch, 2> reaches
// createModuleMeta, which takes away the rest.
class SizedSwitch final : public ModuleType<SizedSwitch> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("tssw"), "SizedSwitch", "SizedSwitch"}, "Switch", "Test_SizedSwitch"};
  enum Param : unsigned { kIn1 = 83, kIn2, kIn3 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {portParam(kIn1, "1", 0), portParam(kIn2, "2", 1), portParam(kIn3, "3", 2)});
  static constexpr PortDecl kPorts[] = {
      {"1", kCvPort, kInputPort, 0, kIn1}, {"2", kCvPort, kInputPort, 1, kIn2}, {"3", kCvPort, kInputPort, 2, kIn3}};
  static ModuleMeta* createModuleMeta(unsigned inputs) {
    ModuleMeta* meta = ModuleType::createModuleMeta();
    // Ports go from the end of the list: with 2 inputs, i is 2 alone, and the port of kIn3 is
    // removed.
    for (unsigned i = inputs; i < std::size(kPorts); ++i) meta->removePort(kPorts[i].paramId);
    return meta;
  }
};

TEST(ModuleTypes, ComeInTheSizeThatTheirRowAsksFor) {
  const ModuleMeta* meta = kindOf<SizedSwitch, 2>.describe();
  EXPECT_EQ(meta->numPortsOfTypeAndMode(kCvPort, kInputPort), 2u);
  // The parameter goes together with its port, or a cable could be set for a port that does not
  // exist.
  EXPECT_EQ(meta->getParamMetaForParamId(SizedSwitch::kIn3), nullptr);
  EXPECT_EQ(meta->getNumPresetParams(), 3u);
}

TEST(ModuleTypes, CodesAndNamesInFilesMeanOneThingOnly) {
  registerClasses();
  registerModuleClasses(false);
  std::set<std::string_view> refStrings;
  for (const TypeRow& row : allTypes(false)) {
    EXPECT_TRUE(refStrings.insert(row.entry->refString).second) << row.entry->refString;
    const quarlo_base::ClassInfo* info = row.entry->kind->streamed().info;
    // The lookup by code has to lead back to the very same ClassInfo. If two types shared a code,
    // one of them would be read from files as the other.
    const quarlo_base::ObjectMeta* found = quarlo_base::getObjectMeta(info->typeCode);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->info, info) << info->name << " has the code of " << found->info->name;
  }
}

TEST(ModuleTypes, PortsBelongToParametersThatNameThem) {
  for (const TypeRow& row : allTypes(false)) {
    const ModuleMeta* meta = lookupModuleMetaByRef(row.entry->refString);
    if (!meta) meta = row.entry->kind->describe();
    for (const Ref<Object>& item : *meta->getPortMetaList()) {
      const auto* port = as<const PortMeta>(item.get());
      // Ports that name no parameter are passed over. One that does must find it in the same
      // description, as a list of port references.
      const ParamMeta* connections = port->paramId ? meta->getParamMetaForParamId(port->paramId) : nullptr;
      if (!port->paramId) continue;
      ASSERT_TRUE(connections) << row.entry->refString << " port " << port->getName()->getCString();
      EXPECT_EQ(connections->type, kPortRefListParam) << row.entry->refString;
      // The parameter's minimum holds the number of its port, so the pair must agree in both
      // directions: the port names the parameter, and the parameter gives the port.
      EXPECT_EQ(connections->minValue.asInt(), int(port->portId)) << row.entry->refString << " " << port->paramId;
    }
  }
}

}  // namespace
}  // namespace quarlo_model

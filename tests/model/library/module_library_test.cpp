/*
 * Checks the module library from its table of entries to what is made of it: modules by reference
 * string, the tree for the browser, and new stacks from named templates. The fixture gives each
 * test a library of its own, with settings in a scratch folder. Its tests call readLibrary before
 * they ask for anything, and take the modules and stacks they make out of the domain again.
 */
#include "model/library/module_library.h"

#include <set>

#include "model/library/class_register.h"
#include "model/library/stack_templates.h"
#include "support/domain_fixture.h"
#include "support/scratch_folder.h"

namespace quarlo_model {
namespace {

class ModuleLibraryTest : public DomainFixture {
 protected:
  ModuleLibraryTest() : DomainFixture(quarlo_base::kDispatcherDomain) { domain->setLogLevel(quarlo_base::kLogPanic); }
  // The library is emptied while the settings and the domain still exist.
  ~ModuleLibraryTest() override { library.clear(); }

  ScratchFolder folder;
  // Built from the folder's path, so `folder` has to be declared before it.
  platform::Settings settings{folder.path() + "/settings"};
  ModuleLibrary library;
};

TEST(LibraryEntries, AreEachInOneCategory) {
  std::vector<std::string> names;
  // The plugin flag is part of the key: one reference string may stand in the table twice, once
  // for the plugin only and once without that flag.
  std::set<std::pair<std::string, unsigned>> types;
  for (const LibraryCategory& category : libraryCategories()) {
    names.emplace_back(category.name);
    for (const LibraryEntry& entry : category.entries)
      EXPECT_TRUE(types.emplace(entry.refString, entry.flags & kOnlyPlugin).second) << entry.refString;
  }
  EXPECT_EQ(names, (std::vector<std::string>{"Note Sequencer", "CV Sequencer", "CV Gen", "CV Processing", "MIDI Gen",
                                             "MIDI Processing", "Audio Synths", "Audio Processing", "AudioUnit Synth",
                                             "AudioUnit FX", "Input/Output", "Miscellaneous"}))
      << "the browser's order";
}

TEST_F(ModuleLibraryTest, MakesModulesAndTheirBrowserTree) {
  library.readLibrary(mm(), settings, false);
  StandardModule* module = library.newModule("Qz05_EnvFollower");
  ASSERT_TRUE(module);
  EXPECT_STREQ(module->nameText(), "Envelope Follower");
  // An unknown reference gives null and not a placeholder, although the placeholder has a
  // prototype of its own.
  EXPECT_EQ(library.newModule("Qz05_Unknown"), nullptr);
  EXPECT_TRUE(library.getProtoModByRef("Qz05_Placeholder"));
  module->removeFromDomain();

  const auto* top = library.buildTopLevelProtoList(mm());
  // The loop over the effects ends at the null that this gives past the last child.
  const auto child = [](const HashMap* folder, size_t i) {
    return folder->get<ArrayList>(ModuleLibrary::kNodeChildren)->get<HashMap>(i);
  };
  const auto nameOf = [](const HashMap* node) { return node->get<String>(ModuleLibrary::kNodeName)->str(); };
  ASSERT_EQ(top->size(), 2u);
  const auto *standard = top->get<HashMap>(0), *advanced = top->get<HashMap>(1);
  EXPECT_EQ(nameOf(standard), "Standard");
  EXPECT_EQ(nameOf(advanced), "Advanced");
  EXPECT_EQ(nameOf(child(standard, 1)), "Audio Synths");
  EXPECT_EQ(nameOf(child(advanced, 3)), "CV Processing");
  std::set<std::string> effects;
  for (size_t i = 0; const HashMap* entry = child(child(standard, 2), i); ++i) {
    effects.insert(nameOf(entry));
    EXPECT_EQ(entry->get<Integer>(ModuleLibrary::kNodeIsFolder)->getIntValue(), 0);
    EXPECT_TRUE(library.getProtoModByRef(entry->get<String>(ModuleLibrary::kNodeRefString)->view()));
  }
  EXPECT_TRUE(effects.contains("Envelope Follower"));
  EXPECT_FALSE(effects.contains("AudioEnvelope"));  // only in files
}

TEST_F(ModuleLibraryTest, FilesMayHoldWhatIsSwitchedOff) {
  library.readLibrary(mm(), settings, false);
  // The two ways to a type differ: newModule refuses this one, while the lookup that needs no
  // library still finds its description.
  EXPECT_FALSE(library.newModule("Qz05_SineOsc"));
  EXPECT_TRUE(lookupModuleMetaByRef("Qz05_SineOsc"));
}

TEST_F(ModuleLibraryTest, NewStacksFollowTheirTemplate) {
  library.readLibrary(mm(), settings, false);
  // The counts include the stack's input and output modules, so an empty stack has 2. An empty
  // name gives 5, like "Standard Seq", and an aux stack may also be made from "Standard Seq".
  const struct {
    const char* name;
    unsigned type;
    unsigned modules;
  } kCases[] = {{"Standard Seq", kStandardStack, 5},   {"Empty Stack", kStandardStack, 2},
                {"Standard Aux", kAuxStack, 3},        {"Empty Stack", kAuxStack, 2},
                {"Standard Seq", kAuxStack, 5},        {"", kStandardStack, 5},
                {"Discrete Seq 1", kStandardStack, 7}, {"Discrete Seq 2", kStandardStack, 9}};
  for (const auto& c : kCases) {
    Group* stack = createGroupFromTemplate(mm(), library, "Mine", c.type, c.name);
    EXPECT_STREQ(stack->nameText(), "Mine");
    EXPECT_EQ(stack->getType(), c.type);
    EXPECT_EQ(stack->getNumModules(), c.modules) << c.name;
    EXPECT_TRUE(stack->getGroupInModule() && stack->getGroupOutModule());
    stack->removeFromDomain();
  }
  // The list offers fewer names than createGroupFromTemplate takes: "Standard Seq" is not in it
  // for an aux stack.
  EXPECT_EQ(createTemplateGroupNameList(kAuxStack), (std::vector<std::string_view>{"Empty Stack", "Standard Aux"}));
}

}  // namespace
}  // namespace quarlo_model

/*
 * Checks the dispatcher that plug-in instances share in one process. Instances asking at the same
 * moment must get one object, built once, which then lends out pairs of domain ids. The last test
 * plays the host: it connects an engine domain and a window domain, sends saved states from the
 * window and handles events on both until a stack arrives in the engine. Unusable states must come
 * back to the window as complaints.
 */
#include "model/dispatcher/plugin_dispatcher.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

#include "model/dispatcher/document_reader.h"
#include "model/library/class_register.h"
#include "model/library/stack_templates.h"
#include "model/rack/stack_io/group_in.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/events/model_edit.h"
#include "support/scratch_folder.h"

namespace quarlo_model {
namespace {

using namespace quarlo_event;
using quarlo_base::DomainScope;

class PluginDispatcherTest : public testing::Test {
 protected:
  // A plug-in has a stack input and output of its own under the program's names, which only here share a process.
  static void TearDownTestSuite() {
    // Runs after the last test of this suite, so that later suites in the process find the
    // program's own classes again.
    registerClasses();
    describeModuleTypes();
  }
  std::shared_ptr<PluginDispatcher> get() {
    return PluginDispatcher::get(kVstProduct, [this] {
      ++made;
      return Surroundings{platform::Settings(folder.path() + "/settings"), std::make_unique<platform::LocalMidi>(), {}};
    });
  }
  ScratchFolder folder;
  // Atomic because the factory in get() may run on any of the host threads.
  std::atomic<int> made{0};
};

TEST_F(PluginDispatcherTest, AllInstancesShareOne) {
  std::vector<std::shared_ptr<PluginDispatcher>> instances(8);
  std::vector<std::thread> hosts;
  for (auto& instance : instances) hosts.emplace_back([&] { instance = get(); });
  for (std::thread& host : hosts) host.join();
  EXPECT_EQ(std::set(instances.begin(), instances.end()).size(), 1u);
  EXPECT_EQ(made, 1);

  PluginDispatcher& dispatcher = *instances[0];
  // Engine ids run from 20 to 59 and window ids from 60 to 99, so the two ranges meet without
  // overlapping; the 41st request gets nothing.
  for (unsigned i = 0; i < 40; ++i) {
    const auto ids = dispatcher.reserveDomainIds();
    ASSERT_TRUE(ids);
    EXPECT_EQ(ids->engine, 20 + i);
    EXPECT_EQ(ids->ui, 60 + i);
  }
  EXPECT_FALSE(dispatcher.reserveDomainIds());
  // With all other pairs taken, the one given back is the only one that can come next.
  dispatcher.releaseDomainIds({33, 73});
  EXPECT_EQ(dispatcher.reserveDomainIds()->engine, 33u);
}

// Bytes of the magic code that plug-ins write, then of the objects.
std::vector<uint8_t> stateOf(Dispatcher& dispatcher, const char (&magic)[5],
                             std::initializer_list<const char*> stacks) {
  const DomainScope scope(dispatcher);
  quarlo_base::BinaryObjectOutputStream out;
  out.writeMagicNumber(typeCode(magic));
  for (const char* name : stacks) {
    Group* group = createKalAuGroup(dispatcher.mm(), dispatcher.getLibrary());
    group->name = String::newFromCString(dispatcher.mm(), name);
    out.writeObject(group);
    // The group was needed only to be written, and must not stay behind in the dispatcher's
    // domain.
    group->removeFromDomain();
  }
  return {out.bytes().begin(), out.bytes().end()};
}

TEST_F(PluginDispatcherTest, APluginGetsItsStackBack) {
  const auto hub = get();
  Dispatcher& dispatcher = hub->getDispatcher();
  // The memory managers are declared before the domains that use them, so they are destroyed after
  // them.
  quarlo_base::MemoryManager engineMemory, uiMemory;
  quarlo_base::Domain engine(engineMemory, 20), ui(uiMemory, 60);
  std::vector<std::string> arrived, complaints;
  engine.registerEventHandlerProc([&](Event* event) {
    auto* command = dynamic_cast<ModelEditCommand*>(event);
    auto* group = command ? dynamic_cast<Group*>(command->getEntity()) : nullptr;
    if (!group) return;
    arrived.push_back(group->name->str() + std::to_string(group->getNumModules()));
    EXPECT_EQ(group->getPatchbay()->getPatchbayLevel(), quarlo_primitive::kPluginPatchbay);
    EXPECT_TRUE(group->getGroupInModule()->getPort(kMidiPort, kInputPort, 0)->getIsInputEndpoint());  // the host plays
    group->removeFromDomain();
  });
  ui.registerEventHandlerProc([&](Event* event) {
    if (auto* message = dynamic_cast<StandardMessage*>(event))
      complaints.push_back(as<String>(message->getValue())->str());
  });
  hub->connect(engine, ui);
  std::vector<std::vector<uint8_t>> states;
  hub->getDispatcher().callBetweenPasses([&] {
    dispatcher.setEngineContext(RenderContext::newRenderContext(dispatcher.mm(), nullptr), 20);
    // In order: nothing, too few bytes for a four-letter code, a code that is refused, a good code
    // with no stack behind it, and a state with two stacks, of which one is to arrive.
    states = {{},
              {'k', 'p', 'b'},
              stateOf(dispatcher, "kpb1", {"Old"}),
              stateOf(dispatcher, "kpb4", {}),
              stateOf(dispatcher, "kpb2", {"First", "Second"})};
  });
  for (const auto& state : states) {
    const DomainScope scope(ui);
    auto* command =
        ModelEditCommand::newEditCmd(ui.mm(), kLoadKalStackFromByteArray, ui.getEntityId(), dispatcher.getEntityId());
    command->setItemName(String::newFromCString(ui.mm(), "Lead"));
    command->setParentEid(engine.getEntityId());
    // The length is passed along, since the bytes may contain zeros that would end a plain C
    // string.
    command->setArg(String::newFromCString(ui.mm(), {reinterpret_cast<const char*>(state.data()), state.size()}));
    ui.sendCommand(command);
    ui.finishPass();
  }
  // Waits about a second at most. The good state was sent last, so its arrival also means the
  // earlier ones have had their turn.
  for (int i = 0; i < 200 && arrived.empty(); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    for (quarlo_base::Domain* domain : {&engine, &ui}) {
      const DomainScope scope(*domain);
      domain->handleAllEvents();
      domain->finishPass();
    }
  }
  // The handlers write to local variables, so the engine is disconnected before these go.
  hub->disconnect(engine);
  // The name is the one given in the command, not the stored one, and 2 is the number of modules.
  EXPECT_EQ(arrived, std::vector<std::string>{"Lead2"});
  ASSERT_EQ(complaints.size(), 3u);  // nothing at all is no fault
  EXPECT_NE(complaints[0].find("code: 2003"), std::string::npos);
  EXPECT_NE(complaints[1].find("code: 2003"), std::string::npos);
}

}  // namespace
}  // namespace quarlo_model

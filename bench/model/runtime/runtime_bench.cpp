/*
 * Measures the object runtime in three ways: making and dropping small objects, sending events
 * between two domains, and writing and reading a large graph as bytes and as text. The pool is
 * compared with new and delete and with shared pointers, for the same number of objects of like
 * size. Runtime objects are made while a DomainScope is open for their domain. Where an iteration
 * would leave such objects behind, it ends by clearing the pool or finishing the pass, so that
 * they don't pile up.
 */
#include <benchmark/benchmark.h>

#include <filesystem>
#include <memory>

#include "model/library/class_register.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/binary_stream.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/string.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/standard.h"

using namespace quarlo_base;
using quarlo_event::StandardMessage;

namespace {

// A pass makes some objects, and lets them all go at its end.

struct PlainInteger {  // what an Integer would be without its runtime
  virtual ~PlainInteger() = default;
  explicit PlainInteger(int v) : value(v) {}
  int value;
  // Brings the struct to the size of an Integer. With 8-byte pointers the virtual table pointer
  // and value end at byte 12; for an Integer of 40 bytes, rest takes 24 more, up to 36, and
  // alignment pads that to 40. Integer has to be larger than 16 bytes, since standard C++ has no
  // arrays of length zero.
  char rest[sizeof(Integer) - 16];
};

void objectsFromThePool(benchmark::State& state) {
  const int perPass = int(state.range(0));
  MemoryManager memory;
  Domain domain(memory, kEngineDomain);
  const DomainScope scope(domain);
  for (auto _ : state) {
    for (int i = 0; i < perPass; ++i) benchmark::DoNotOptimize(Integer::newInteger(&memory, i));
    // The loop keeps no pointers to the integers, so letting them go is left to the pool, and it
    // counts in the time just as delete does below.
    domain.clearAutoreleasePool();
  }
  state.SetItemsProcessed(state.iterations() * perPass);
}
BENCHMARK(objectsFromThePool)->Arg(100)->Arg(1000);

void objectsByNewAndDelete(benchmark::State& state) {
  const int perPass = int(state.range(0));
  std::vector<PlainInteger*> objects;
  // Room is made before the timing starts, and clear() keeps it, so the vector never grows inside
  // the loop.
  objects.reserve(size_t(perPass));
  for (auto _ : state) {
    for (int i = 0; i < perPass; ++i) objects.push_back(new PlainInteger(i));
    for (PlainInteger* object : objects) delete object;
    // Without this the next iteration would delete the same pointers again.
    objects.clear();
  }
  state.SetItemsProcessed(state.iterations() * perPass);
}
BENCHMARK(objectsByNewAndDelete)->Arg(100)->Arg(1000);

void objectsByMakeShared(benchmark::State& state) {
  const int perPass = int(state.range(0));
  std::vector<std::shared_ptr<PlainInteger>> objects;
  objects.reserve(size_t(perPass));
  for (auto _ : state) {
    // make_shared puts the object and its reference counts in one allocation. The vector holds the
    // only reference, so clear() destroys the objects.
    for (int i = 0; i < perPass; ++i) objects.push_back(std::make_shared<PlainInteger>(i));
    objects.clear();
  }
  state.SetItemsProcessed(state.iterations() * perPass);
}
BENCHMARK(objectsByMakeShared)->Arg(100)->Arg(1000);

// Counts the events it gets and, if answers is set, sends each one's value back to where it came
// from. Only one of the two partners may answer: if both did, each answer would cause another
// without end.
class Echo : public Class<Echo, Entity> {
 public:
  static constexpr ClassInfo kClass{typeCode("echo"), "Echo", "Echo"};
  void handleEvent(Event* event) override {
    auto* message = as<StandardMessage>(event);
    if (answers) {
      getDomain()->sendMessage(StandardMessage::newStandardMsg(mm(), 77, getEntityId(), message->getSourceEid(),
                                                               nullptr, message->getValue()));
    }
    ++count;
  }
  bool answers = false;
  int count = 0;
};

// Both domains on one thread: the cost of the work, without waiting.
void eventsThereAndBack(benchmark::State& state) {
  // Each domain has its own memory, and a message is made in the memory of the domain that sends
  // it.
  MemoryManager memoryA, memoryB;
  Domain a(memoryA, kEngineDomain), b(memoryB, kUiDomain);
  a.setLogLevel(kLogError);
  a.connectAsPrimaryToDomain(&b, true, false);
  const auto place = [](Domain& domain) {
    const DomainScope scope(domain);
    Echo* echo = Echo::make(domain.getCurrMemoryManager());
    echo->init(0, 2);
    // Finishing the pass here keeps the setup of the entity out of the first timed pass.
    domain.finishPass();
    return echo;  // the directory holds it
  };
  Echo *sender = place(a), *receiver = place(b);
  receiver->answers = true;
  const int perPass = int(state.range(0));
  for (auto _ : state) {
    {
      // One round has three steps: a sends and finishes its pass, b handles the events and
      // answers, then a handles the answers. Each domain works under its own scope, and the round
      // is complete within the iteration.
      const DomainScope scope(a);
      for (int i = 0; i < perPass; ++i) {
        a.sendMessage(StandardMessage::newStandardMsg(&memoryA, 77, sender->getEntityId(), receiver->getEntityId(),
                                                      nullptr, Integer::newInteger(&memoryA, i)));
      }
      a.finishPass();
    }
    {
      const DomainScope scope(b);
      b.handleAllEvents();
      b.finishPass();
    }
    const DomainScope scope(a);
    a.handleAllEvents();
    a.finishPass();
  }
  // The sender counts answers only, so this checks both directions: 10 iterations of 100 events
  // must give 1000.
  if (sender->count != state.iterations() * perPass) state.SkipWithError("events were lost");
  state.SetItemsProcessed(state.iterations() * perPass);
  // Locals are destroyed in reverse order, b before a, so the link is undone while both still
  // exist.
  a.disconnectAsPrimaryFromDomain(&b);
}
BENCHMARK(eventsThereAndBack)->Arg(1)->Arg(100);

// 100,000 objects: lists of numbers and texts.
class Graph {
 public:
  // Each list counts as 1 object and its items as 99, which makes 1000 * 100, and the outer list
  // comes on top.
  static constexpr int kLists = 1000, kItems = 99;
  Graph() {
    quarlo_model::registerClasses();
    domain.setLogLevel(kLogError);
    ArrayList* all = ArrayList::newArray(&memory, kLists);
    for (int i = 0; i < kLists; ++i) {
      ArrayList* list = ArrayList::newArray(&memory, kItems);
      for (int k = 0; k < kItems; ++k) {
        // Even places get a text and odd ones a number, 50 and 49 in each list; item 5 of list 3
        // is the number 15. The cast gives both branches a common type.
        list->add(k % 2 ? static_cast<Object*>(Integer::newInteger(&memory, i * k))
                        : String::newFromCString(&memory, "Lead"));
      }
      all->add(list);
    }
    // The reference must be taken before the pass is finished, or nothing would hold the graph
    // when the pool lets go.
    root = all;
    domain.finishPass();
  }
  // The order of these members matters: the scope must be open before the constructor's body makes
  // objects, and root is released while the scope, domain and memory still exist.
  MemoryManager memory;
  Domain domain{memory, kUiDomain};
  DomainScope scope{domain};
  Ref<Object> root;
  const std::string path = std::filesystem::temp_directory_path() / "runtime_bench.txt";
};

void binaryWrite(benchmark::State& state) {
  Graph graph;
  for (auto _ : state) {
    // A new stream for each iteration, so the growth of its buffer is part of the time.
    BinaryObjectOutputStream out;
    benchmark::DoNotOptimize(out.writeObject(graph.root));
  }
}
BENCHMARK(binaryWrite)->Unit(benchmark::kMillisecond);

void binaryRead(benchmark::State& state) {
  Graph graph;
  BinaryObjectOutputStream out;
  out.writeObject(graph.root);
  for (auto _ : state) {
    {
      BinaryObjectInputStream in(&graph.memory, out.bytes());
      // Reads until null comes back, so finding the end of the stream is timed as well. The stream
      // is gone before the pass is finished below.
      while (in.readObject()) {
      }
    }
    graph.domain.finishPass();
  }
}
BENCHMARK(binaryRead)->Unit(benchmark::kMillisecond);

void textWrite(benchmark::State& state) {  // with the disk: the file is whole when it is closed
  Graph graph;
  for (auto _ : state) {
    TextFileObjectOutputStream out(graph.path);
    out.writeObject(graph.root);
    // Closing belongs to the time measured, and a result other than 0 marks the run as failed.
    if (out.close() != 0) state.SkipWithError("not written");
  }
  std::filesystem::remove(graph.path);
}
BENCHMARK(textWrite)->Unit(benchmark::kMillisecond);

void textRead(benchmark::State& state) {
  Graph graph;
  {
    // Written once, ahead of the timing; the block ends the stream's life before the first read.
    TextFileObjectOutputStream out(graph.path);
    out.writeObject(graph.root);
    out.close();
  }
  for (auto _ : state) {
    {
      TextFileObjectInputStream in(&graph.memory, graph.path);
      while (in.readObject()) {
      }
    }
    graph.domain.finishPass();
  }
  std::filesystem::remove(graph.path);
}
BENCHMARK(textRead)->Unit(benchmark::kMillisecond);

}  // namespace

/*
 * Runs one plug-in for its host: an engine that renders, a domain for the windows and the bytes of
 * the last known stack. Blocks enter through process, which renders under the engine's mutex or
 * gives silence if it can't have it. Saving, loading and reopening the editor go through messages
 * instead, and runEngineUntil waits for their effect, running the engine itself where no block
 * would. Work on the dispatcher's objects goes through onDispatcher. Loads and closings are
 * numbered, so that a waiting thread can tell the latest from an earlier one.
 */
#include "plugins/core/plugin_instance.h"

#include <bit>
#include <cerrno>

#include "model/dispatcher/entity_handover.h"
#include "model/media/files/kalei_file_utils.h"
#include "platform/audio_cycle.h"
#include "plugins/core/au_engine.h"

namespace quarlo_plugin {

using namespace quarlo_model;
using namespace quarlo_event;
using quarlo_base::DomainScope;

PluginLog::PluginLog() : LogFile(KaleiFileUtils::getAULogfileBaseDir()) {}

// Life ----------------------------------------------------------------------------------------------------------------

std::shared_ptr<PluginInstance> PluginInstance::create(const PluginBuild& build, AudioFormat format) {
  // The instance opens a log of its own among its members; this one covers the lines printed
  // before that, and the failure below.
  const PluginLog log;
  const quarlo_base::HeapScope noDomain;
  if (!format.isPossible()) return nullptr;
  auto hub = Hub::get(build.kind == PluginBuild::kVst ? kVstProduct : kAudioUnitProduct, [] {
    return Surroundings{{}, platform::MidiSystem::open("QuarloPluginEngine"), {}};  // the sound cards are the host's
  });
  const std::optional<Hub::DomainIds> ids = hub->reserveDomainIds();
  if (!ids) {
    quarlo_base::print("PANIC : can't get next engine ID!!\n");
    return nullptr;
  }
  // Not make_shared, which can't reach the private constructor.
  return std::shared_ptr<PluginInstance>(new PluginInstance(build, format, std::move(hub), *ids));
}

PluginInstance::PluginInstance(const PluginBuild& build, AudioFormat format, std::shared_ptr<Hub> hub,
                               Hub::DomainIds ids)
    : build_(build),
      hub_(std::move(hub)),
      ids_(ids),
      settings_(hub_->getDispatcher().getSettings()),
      engineMemory_(std::make_unique<MemoryManager>(2 << 20)),
      uiMemory_(std::make_unique<MemoryManager>(1 << 20)),
      ui_(std::make_unique<KaleiDomain>(*uiMemory_, ids.ui)),
      format_(format) {
  const std::string_view host = program_invocation_short_name;
  quarlo_base::print("%s %s, HostAppName %s, sample rate: %f max frames: %u\n", build.name, kPluginVersion, host.data(),
                     format.sampleRate, format.maxFrames);
  {
    const DomainScope scope(*ui_);
    UserPrefs* prefs = UserPrefs::newPrefs(ui_->mm());
    prefs->readPrefs(settings_);
    ui_->setUserPrefs(prefs);
    ui_->finishPass();
  }
  // The outputs must exist before the engine, which is given a reference to them; the destructor
  // therefore takes the engine down first.
  onDispatcher([this](Dispatcher& dispatcher) {
    midiOutputs_ =
        std::make_unique<PluginMidiOutputs>(dispatcher.getMidi(), dispatcher.mm(), build_.makesDefaultVirtualOutput);
  });

  engine_ = std::make_unique<AuEngine>(*engineMemory_, ids.engine, ui_->getEntityId(), build, settings_, *midiOutputs_);
  // choose only marks a device, and it is opened here. The lock is tried, not waited for: if an
  // editor is just opening or closing, the events are left to that thread or to a later service.
  engine_->onService = [this] {
    midiOutputs_->openChosen();
    if (const std::unique_lock lock(uiMutex_, std::try_to_lock); lock && !editorIsOpen_) dropUiEvents();
  };
  // Copies the bytes, as a span owns nothing, and replaces a state that nobody has fetched.
  // getState takes it from another thread, hence the mutex.
  engine_->onStateWritten = [this](std::span<const uint8_t> bytes) {
    const std::lock_guard lock(writtenMutex_);
    written_.emplace(bytes.begin(), bytes.end());
  };
  const bool onlyWhileRendering = host == "MainStage" && build.kind != PluginBuild::kVst;
  if (onlyWhileRendering) quarlo_base::print("IZ MAINSTAGE\n");
  engine_->setRunsWhenIdle(!onlyWhileRendering);
  engine_->setupForRendering(format);
  hub_->connect(*engine_, *ui_);
}

// The order matters. The engine goes before the outputs that it refers to, both domains go before
// their ids are released for another instance, and the memory managers are retired last, when
// nothing that was built on them is left.
PluginInstance::~PluginInstance() {
  {
    const std::lock_guard lock(engine_->getMutex());
    engine_->shutdown();
  }
  onDispatcher([](Dispatcher&) {});  // the pass after this one has heard the engine's last words
  hub_->disconnect(*engine_);
  engine_ = nullptr;
  onDispatcher([this](Dispatcher& dispatcher) {
    dispatcher.removeNotificationsForEntity(ui_->getEntityId());
    midiOutputs_ = nullptr;
  });
  ui_ = nullptr;
  hub_->releaseDomainIds(ids_);
  hub_ = nullptr;
  MemoryManager::retire(std::move(engineMemory_));
  MemoryManager::retire(std::move(uiMemory_));
  MemoryManager::serviceRetired();
}

// Callers count on the work having ended when this returns: setState reads wasRead right after it,
// and the lambdas refer to locals. Empty work is of use too, as a wait for the dispatcher to reach
// the gap between two passes.
void PluginInstance::onDispatcher(const std::function<void(Dispatcher&)>& work) {
  Dispatcher& dispatcher = hub_->getDispatcher();
  dispatcher.callBetweenPasses([&] { work(dispatcher); });
}

StackMirror& PluginInstance::getStack() const { return engine_->getMirror(); }
const std::string* PluginInstance::getOwnMidiSourceName() const { return midiOutputs_->getOwnSourceName(); }

// Answers with addresses or with the bits of an entity's id. The other numbers of PluginProperty,
// such as kPluginFlags, give nothing here.
std::optional<uint64_t> PluginInstance::getPluginProperty(unsigned id) {
  switch (id) {
    case kPluginUiDomain:
      return reinterpret_cast<uintptr_t>(ui_.get());
    case kPluginEngine:
      return reinterpret_cast<uintptr_t>(engine_.get());
    case kPluginGroupEid:
      return std::bit_cast<uint64_t>(getStackIds().group);
    case kPluginGroupInEid:
      return std::bit_cast<uint64_t>(getStackIds().groupIn);
    case kPluginGroupOutEid:
      return std::bit_cast<uint64_t>(getStackIds().groupOut);
    default:
      return {};
  }
}

// Playing -------------------------------------------------------------------------------------------------------------

void PluginInstance::queueMidi(const HostMidi& message) { engine_->getHostMidi().add(message); }

// While the host stands, other threads run the engine for moments. The first block after that waits for such a moment
// to end, or a bounce would now and then lack its first notes. No other block waits.
std::unique_lock<std::mutex> PluginInstance::lockForBlock() {
  // 500 sleeps of at least 100 microseconds make 50 ms or somewhat more. The loop ends sooner if
  // the host no longer counts as standing, and the caller must test whether it got the lock.
  constexpr int kTries = 500;
  std::unique_lock lock(engine_->getMutex(), std::try_to_lock);
  for (int tries = 0; !lock && tries < kTries && engine_->hostStands(); ++tries) {
    std::this_thread::sleep_for(std::chrono::microseconds(100));
    (void)lock.try_lock();
  }
  return lock;
}

void PluginInstance::process(const HostBlock& block, HostMidiOutput& midiOut) {
  if (!block.frames) return;
  // Stored before the lock is tried, so that runEngineUntil can recognize a call from this very
  // thread, for which no block would come while it waits.
  renderThread_.store(std::this_thread::get_id(), std::memory_order_relaxed);
  if (const std::unique_lock lock = lockForBlock()) {
    const platform::FlushDenormals flush;
    return engine_->renderForPlugin(block, midiOut);
  }
  // The MIDI of this block stays in the ring and is marked as late: a note meant for frame 700
  // sounds at frame 0 of the next block that is rendered.
  engine_->getHostMidi().skipBlock();
  for (float* channel : block.out)
    if (channel) std::fill_n(channel, block.frames, 0.f);
}

bool PluginInstance::setFormat(AudioFormat format) {
  if (!format.isPossible()) return false;
  // The same format again costs no lock, so it can't make a block fall silent. A change of
  // maxFrames alone counts as a new format.
  if (std::exchange(format_, format) == format) return true;
  const std::lock_guard lock(engine_->getMutex());
  engine_->setFormat(format);
  return true;
}

void PluginInstance::suspend() {
  const std::lock_guard lock(engine_->getMutex());
  engine_->suspend();
}

// Both steps share one lock: no block can start another note between the suspension and the
// handing over of the ends.
void PluginInstance::close(HostMidiOutput& midiOut) {
  const std::lock_guard lock(engine_->getMutex());
  engine_->suspend();
  engine_->endHostNotes(midiOut);
}

// A host that plays keeps the engine: were its mutex taken, a block would drop. One that doesn't, or whose blocks come
// from this very thread, can't be waited for. False: it took too long.
bool PluginInstance::runEngineUntil(const std::function<bool()>& isDone) {
  using namespace std::chrono;
  const auto end = steady_clock::now() + seconds(10);
  while (!isDone()) {
    if (steady_clock::now() > end) return false;
    // The lock ends with this statement, before the sleep, so a block can have the engine between
    // two turns.
    if (engine_->hostStands() || renderThread_.load(std::memory_order_relaxed) == std::this_thread::get_id())
      if (const std::unique_lock lock(engine_->getMutex(), std::try_to_lock); lock) engine_->runEvents();
    std::this_thread::sleep_for(microseconds(500));
  }
  return true;
}

// State ---------------------------------------------------------------------------------------------------------------

std::vector<uint8_t> PluginInstance::getState(size_t padding) {
  // Until the engine has the stack of the last load, state_ still holds the bytes of that load and
  // is the better answer.
  const std::lock_guard oneAtATime(stateMutex_);
  if (!engine_->hasExpectedState() || !getStack().hasStack()) return state_;
  std::optional<std::vector<uint8_t>> fresh;
  const auto takeWritten = [&] {
    const std::lock_guard lock(writtenMutex_);
    // An empty vector counts as an arrival too, so a failed writing ends the wait instead of using
    // up the ten seconds. Each call overwrites fresh, which also forgets the stale state taken
    // below.
    return (fresh = std::exchange(written_, {})).has_value();
  };
  takeWritten();  // what came too late for an earlier call
  engine_->requestState();
  if (!runEngineUntil(takeWritten)) {
    onDispatcher([](Dispatcher&) {});  // it may be writing long recordings: an older state would lose them
    if (!runEngineUntil(takeWritten))
      onDispatcher([](Dispatcher& dispatcher) {
        dispatcher.userError("Kaleidorum could not give its stack to the host in time. Please save again.\n");
      });
  }
  // After an error or a timeout state_ stays as it was. The padding becomes part of it: 1000 bytes
  // with a padding of 8 are kept as 1008, the last eight zero.
  if (fresh && !fresh->empty()) {
    state_ = std::move(*fresh);
    state_.resize(state_.size() + padding);
  }
  return state_;
}

// It plays when this returns: a host that renders to a file doesn't wait for it.
bool PluginInstance::setState(std::span<const uint8_t> bytes, std::optional<std::string_view> name) {
  if (bytes.empty()) return false;
  const std::lock_guard oneAtATime(stateMutex_);
  bool wasRead = false;
  onDispatcher([&](Dispatcher& dispatcher) {
    MemoryManager* mm = dispatcher.mm();
    // The command carries the next number, but numLoads_ moves only if the bytes were read. After
    // two loads, a failed third leaves it at 2, and the next attempt carries 3 again.
    auto* command = ModelEditCommand::newEditCmd(mm, kLoadKalStackFromByteArray, ui_->getEntityId(),
                                                 dispatcher.getEntityId(), numLoads_ + 1);
    command->setParentEid(getEngineEid());
    command->setArg(String::newFromCString(mm, {reinterpret_cast<const char*>(bytes.data()), bytes.size()}));
    if (name) command->setItemName(String::newFromCString(mm, *name));
    dispatcher.handleEvent(command);
    wasRead = command->getFlags() & kMecStackWasRead;
    if (wasRead) engine_->expectState(++numLoads_);
  });
  if (wasRead) flags_ |= kPluginHasModel;
  // Bytes that we can't read may be a later version's: with nothing of our own to lose, the host gets them back.
  if (wasRead || (!numLoads_ && !getStack().hasStack())) state_.assign(bytes.begin(), bytes.end());
  // The result is not looked at: true means that the bytes were read, even if the engine took too
  // long to play them.
  if (wasRead) runEngineUntil([this] { return engine_->playsExpectedState(); });
  return wasRead;
}

// The windows' domain -------------------------------------------------------------------------------------------------

std::vector<UserMessage> PluginInstance::editorWillOpen() {
  // Once the engine has seen the last closing, what it sent to the earlier windows can be dropped
  // below instead of reaching the new ones. The wait comes before the lock, since it may take
  // seconds.
  runEngineUntil([this] { return engine_->getLastUiClosing() == numClosings_; });
  const std::lock_guard lock(uiMutex_);
  dropUiEvents();
  editorIsOpen_ = true;
  return std::exchange(untold_, {});
}

void PluginInstance::editorDidClose() {
  const std::lock_guard lock(uiMutex_);
  const DomainScope scope(*ui_);
  Message* message = StandardMessage::newStandardMsg(ui_->mm(), kUiClosed, ui_->getEntityId(), getEngineEid());
  // editorWillOpen compares this number with the last closing that the engine has seen.
  message->setRefNum(++numClosings_);
  ui_->sendMessage(message);
  ui_->finishPass();
  editorIsOpen_ = false;
}

// The caller holds uiMutex_, which keeps two threads out of the windows' domain. Log lines are
// saved for the next editor, the first 16 of them; everything else is discarded.
void PluginInstance::dropUiEvents() {
  constexpr size_t kMostUntold = 16;
  const DomainScope scope(*ui_);
  for (const unsigned sender : {unsigned(quarlo_base::kDispatcherDomain), ids_.engine}) {
    quarlo_base::DomainConnection* connection = ui_->getConnection(sender);
    while (Event* event = connection ? connection->input().remove(ui_.get()) : nullptr) {
      // Unsigned on purpose: a type below kLogLine wraps to a huge level, so the one comparison
      // below rejects types on both sides of the log's range.
      const unsigned level = event->getEventType() - kLogLine;
      const auto* message = level <= quarlo_base::kLogPanic ? StandardMessage::cast(event) : nullptr;
      const auto* text = message ? dynamic_cast<String*>(message->getValue()) : nullptr;
      if (text && untold_.size() < kMostUntold) untold_.push_back({level, text->str()});
    }
  }
  ui_->finishPass();
}

}  // namespace quarlo_plugin

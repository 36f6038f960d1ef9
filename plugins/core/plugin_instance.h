#pragma once
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "model/dispatcher/plugin_dispatcher.h"
#include "platform/log_file.h"
#include "plugins/core/host_block.h"
#include "plugins/core/host_midi_input.h"
#include "plugins/core/plugin_build.h"
#include "plugins/core/stack_mirror.h"

namespace quarlo_model {
class AuEngine;
}

namespace quarlo_plugin {

class PluginMidiOutputs;

// For the musician's eyes; the level is that of the log.
struct UserMessage {
  unsigned level;
  std::string text;
};

// Keeps the plug-ins' log open: without one, our lines would go to the host's standard output.
struct PluginLog : platform::LogFile {
  PluginLog();
};

// One plug-in in a host, whatever the host's interface: an engine, a domain for its windows, and its stack's state.
// An editor that is in the middle of a dialog may keep it a little longer than the host does.
class PluginInstance : public std::enable_shared_from_this<PluginInstance> {
 public:
  // Null: the process has 40 instances, or the format can't be.
  static std::shared_ptr<PluginInstance> create(const PluginBuild&, AudioFormat);
  ~PluginInstance();

  // Any thread.
  const PluginBuild& getBuild() const { return build_; }
  const platform::Settings& getSettings() const { return settings_; }
  quarlo_model::AuEngine& getEngine() { return *engine_; }  // its objects are the render thread's
  entityId getEngineEid() const { return quarlo_primitive::domainEntity(ids_.engine); }
  StackMirror& getStack() const;
  StackIds getStackIds() const { return getStack().getIds(); }
  unsigned getFlags() const { return flags_; }  // PluginFlag
  void setFlags(unsigned flags) { flags_ = flags; }
  const std::string* getOwnMidiSourceName() const;  // null: it has none
  // The 8 bytes of a PluginProperty that only the instance knows: a domain's address, or an entity's id.
  std::optional<uint64_t> getPluginProperty(unsigned id);

  // The thread that renders: no lock is waited for, nothing is allocated. The outputs are always written.
  void queueMidi(const HostMidi&);
  void process(const HostBlock&, HostMidiOutput&);

  // Other threads of the host. These may wait some milliseconds.
  bool setFormat(AudioFormat);  // false: it can't be, and the old one stays
  void suspend();
  void close(HostMidiOutput&);  // suspends, and hands over the ends of notes that no block will bring

  // The stack, followed by so many zeros; nothing before there is one. Never a damaged or an older one than was given.
  std::vector<uint8_t> getState(size_t padding);
  // False: unreadable; the stack stays and the musician is told. Without a name it keeps the one that it was saved
  // with.
  bool setState(std::span<const uint8_t>, std::optional<std::string_view> name = {});

  // The windows' domain is the editor's between these two calls; at other times the instance drops what arrives there.
  // The first answers what the musician was to be told meanwhile.
  quarlo_model::KaleiDomain& getUiDomain() { return *ui_; }  // it has its preferences
  std::vector<UserMessage> editorWillOpen();
  void editorDidClose();

 private:
  using Hub = quarlo_model::PluginDispatcher;
  PluginInstance(const PluginBuild&, AudioFormat, std::shared_ptr<Hub>, Hub::DomainIds);
  void onDispatcher(const std::function<void(quarlo_model::Dispatcher&)>&);
  bool runEngineUntil(const std::function<bool()>& isDone);
  std::unique_lock<std::mutex> lockForBlock();  // not locked: the engine is busy
  void dropUiEvents();

  PluginLog log_;
  const PluginBuild& build_;
  std::shared_ptr<Hub> hub_;
  const Hub::DomainIds ids_;
  const platform::Settings settings_;
  std::unique_ptr<quarlo_base::MemoryManager> engineMemory_, uiMemory_;
  std::unique_ptr<PluginMidiOutputs> midiOutputs_;
  std::unique_ptr<quarlo_model::AuEngine> engine_;
  std::unique_ptr<quarlo_model::KaleiDomain> ui_;
  AudioFormat format_;
  std::atomic<unsigned> flags_{0};
  std::atomic<std::thread::id> renderThread_;

  std::mutex stateMutex_;       // one save or load at a time
  std::vector<uint8_t> state_;  // the last that was given or written
  int64_t numLoads_ = 0;
  std::mutex writtenMutex_;
  std::optional<std::vector<uint8_t>> written_;  // by the dispatcher; empty after an error

  std::mutex uiMutex_;
  bool editorIsOpen_ = false;
  std::atomic<int64_t> numClosings_{0};
  std::vector<UserMessage> untold_;
};

}  // namespace quarlo_plugin

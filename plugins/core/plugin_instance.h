#pragma once
#include <memory>
#include <string>
#include <vector>

#include "model/dispatcher/plugin_dispatcher.h"
#include "plugins/core/plugin_build.h"

namespace quarlo_model {
class AuEngine;
}

namespace quarlo_plugin {

using quarlo_primitive::entityId;

struct AudioFormat {
  double sampleRate = 44100;
  unsigned maxFrames = 1024;  // of a block, as the host has announced it
};

struct StackIds {
  entityId group, groupIn, groupOut;  // all 0 without a stack
};

// For the musician's eyes; the level is that of the log.
struct UserMessage {
  unsigned level;
  std::string text;
};

// One plug-in in a host, whatever the host's interface: an engine, a domain for its windows, and its stack's state.
class PluginInstance {
 public:
  // Null: the process has 40 instances, or the format can't be.
  static std::unique_ptr<PluginInstance> create(const PluginBuild&, AudioFormat);
  ~PluginInstance();

  // Any thread.
  const PluginBuild& getBuild() const;
  const platform::Settings& getSettings() const;
  quarlo_model::AuEngine& getEngine();  // its objects are the render thread's
  entityId getEngineEid() const;
  StackIds getStackIds() const;
  unsigned getFlags() const;  // PluginFlag
  void setFlags(unsigned);

  // The windows' domain is the editor's between these two calls; at other times the instance drops what arrives there.
  // The first answers what the musician was to be told meanwhile. Before the second, finish the domain's pass.
  quarlo_model::KaleiDomain& getUiDomain();  // it has its preferences
  std::vector<UserMessage> editorWillOpen();
  void editorDidClose();
};

}  // namespace quarlo_plugin

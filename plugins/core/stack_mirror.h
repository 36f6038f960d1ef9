#pragma once
#include <array>
#include <atomic>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "model/runtime/base/entity.h"

namespace quarlo_model {
class Group;
}

namespace quarlo_plugin {

using quarlo_primitive::entityId;

struct StackIds {
  entityId group, groupIn, groupOut;  // all 0 without a stack
};

// What a host may know of the stack and change in it, from any of its threads: it reads copies and leaves wishes. The
// engine looks in once a pass, and never waits.
class StackMirror {
 public:
  static constexpr unsigned kMaxParams = 1024;
  explicit StackMirror(bool withParams) : params_(withParams ? kMaxParams : 0) {}

  StackIds getIds() const { return {group_, groupIn_, groupOut_}; }
  bool hasStack() const { return group_.load() != entityId(); }
  std::optional<std::string> getName() const;  // none: there is no stack
  void rename(std::string_view);
  void markEdited() { edited_ = true; }                  // by the musician, not by the host
  bool takeEdited() { return edited_.exchange(false); }  // since the last call

  // They are numbered from 1. Values may be read and set on the thread that renders, too.
  struct ParamInfo {
    std::array<char, 128> name;
    float min, max, initial;
  };
  unsigned getNumParams() const { return numParams_; }
  std::optional<ParamInfo> getParamInfo(unsigned id) const;
  std::optional<float> getParam(unsigned id) const;
  bool setParam(unsigned id, float value);

  // The engine's thread.
  void stackWasReplaced();
  bool grantWishes(quarlo_model::Group&);  // while nobody else reads the stack. False: try again
  void reflect(const quarlo_model::Group*);
  void reflectParamValues(const quarlo_model::Group&);

 private:
  using Name = std::array<char, 256>;
  struct Param {
    ParamInfo info;
    std::atomic<float> shown, wanted;
    std::atomic<bool> isWanted;
  };
  bool has(unsigned id) const { return id >= 1 && id <= numParams_; }
  void listParams(const quarlo_model::Group&);

  std::atomic<entityId> group_, groupIn_, groupOut_;
  std::vector<Param> params_;
  std::atomic<unsigned> numParams_{0};
  std::atomic<bool> anyParamWanted_{false}, nameWanted_{false}, edited_{false};
  bool listed_ = false;

  mutable std::mutex mutex_;  // of the name and the parameters' infos
  Name name_{};
};

}  // namespace quarlo_plugin

/*
 * Carries names, ids and parameter values between the host's threads and the engine. The host
 * leaves wishes, marked by flags; grantWishes() applies them to the group, and reflect() and
 * reflectParamValues() publish what the group then holds. A mutex guards the name and the
 * parameters' infos, and the engine only tries it, putting the work off when the host has it.
 * Values are atomics, read and set without the lock.
 */
#include "plugins/core/stack_mirror.h"

#include <cmath>

#include "model/rack/document/group.h"
#include "model/rack/module/au_param_meta.h"
#include "model/rack/stack_io/group_in.h"
#include "model/rack/stack_io/group_out.h"
#include "plugins/core/c_text.h"

namespace quarlo_plugin {

using namespace quarlo_model;

// The host's side -----------------------------------------------------------------------------------------------------

std::optional<std::string> StackMirror::getName() const {
  const std::lock_guard lock(mutex_);
  return hasStack() ? std::optional<std::string>(name_.data()) : std::nullopt;
}

void StackMirror::rename(std::string_view name) {
  const std::lock_guard lock(mutex_);
  copyText(name, name_);
  nameWanted_ = true;
}

std::optional<StackMirror::ParamInfo> StackMirror::getParamInfo(unsigned id) const {
  const std::lock_guard lock(mutex_);
  return has(id) ? std::optional(params_[id - 1].info) : std::nullopt;
}

std::optional<float> StackMirror::getParam(unsigned id) const {
  // While a wish is pending the host reads its own value back, not the engine's older one.
  if (!has(id)) return {};
  const Param& param = params_[id - 1];
  return param.isWanted ? param.wanted.load() : param.shown.load();
}

bool StackMirror::setParam(unsigned id, float value) {
  if (!has(id)) return false;
  // The clamp in grantWishes() would let a NaN through, so it is dropped here, though the id is
  // valid.
  if (std::isnan(value)) return true;
  Param& param = params_[id - 1];
  param.shown = param.wanted = value;
  // The parameter's own flag is set before the common one, so whoever sees the common flag finds
  // the wish.
  anyParamWanted_ = param.isWanted = true;
  return true;
}

// The engine's side ---------------------------------------------------------------------------------------------------

void StackMirror::stackWasReplaced() {
  // With the count at 0, has() refuses every id until listParams() has described the new stack.
  const unsigned before = numParams_.exchange(0);
  for (unsigned i = 0; i < before; ++i) params_[i].isWanted = false;
  listed_ = false;
}

bool StackMirror::grantWishes(Group& group) {
  // The common flag is cleared before the scan: a wish that arrives during it raises the flag
  // again for the next pass.
  if (anyParamWanted_ && anyParamWanted_.exchange(false)) {
    for (unsigned id = 1; id <= numParams_; ++id)
      if (Param& param = params_[id - 1]; param.isWanted.exchange(false))
        group.setAuParamValue(id, std::min(std::max(param.wanted.load(), param.info.min), param.info.max));
  }
  if (!nameWanted_) return true;
  const std::unique_lock lock(mutex_, std::try_to_lock);
  // Only the name is put off; the parameters are already granted.
  if (!lock) return false;
  group.setProperty(quarlo_event::kPropName, 0, String::newFromCString(group.mm(), name_.data()), nullptr);
  nameWanted_ = false;
  return true;
}

void StackMirror::reflect(const Group* group) {
  if (const std::unique_lock lock(mutex_, std::try_to_lock); lock && group) {
    // A name still wished for must not be overwritten by the group's old one.
    if (!nameWanted_) copyText(group->nameText(), name_);
    // Without the lock listed_ stays false, so a later pass lists them.
    if (!std::exchange(listed_, true)) listParams(*group);
  }
  const auto show = [](std::atomic<entityId>& shown, const Entity* entity) {
    shown.store(entity ? entity->getEntityId() : entityId(), std::memory_order_release);
  };
  show(groupIn_, group ? group->getGroupInModule() : nullptr);
  show(groupOut_, group ? group->getGroupOutModule() : nullptr);
  // Stored last, as hasStack() goes by it: the modules' ids are there first.
  show(group_, group);
}

void StackMirror::listParams(const Group& group) {
  // Without parameters the array is empty and the count 0; a group with 1500 is cut to 1024.
  const auto count = unsigned(std::min<size_t>(group.getNumAuParams(), params_.size()));
  for (unsigned id = 1; id <= count; ++id) {
    Param& param = params_[id - 1];
    param.info = {};
    param.shown = group.getAuParamValue(id);
    const ParamMeta* meta = group.getAuParamMeta(id)->getKaleidorumParamMeta();
    if (!meta) continue;
    param.info = {{}, meta->getMinValueAsFloat(), meta->getMaxValueAsFloat(), meta->getDefaultValueAsFloat()};
    if (meta->displayName) copyText(meta->displayName->view(), param.info.name);
  }
  // Raised last, since getParam() and setParam() check it without the lock.
  numParams_ = count;
}

void StackMirror::reflectParamValues(const Group& group) {
  for (unsigned id = 1; id <= numParams_; ++id)
    params_[id - 1].shown.store(group.getAuParamValue(id), std::memory_order_relaxed);
}

}  // namespace quarlo_plugin

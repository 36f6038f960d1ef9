/*
 * Lets a module start, stop or query the clock that leads its group. Starting and stopping go as
 * commands through the module's domain, addressed by entity ids, while the running state is read
 * directly from the clock or, failing that, from the host's transport.
 */
#include "model/rack/document/master_clock.h"

#include "model/rack/module/module_stack.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/events/clock_message.h"

namespace quarlo_model {

namespace {
// Null for a module that is in no group, as well as for a group without a clock.
StandardModule* clockOf(const StandardModule& module) {
  return module.getGroup() ? module.getGroup()->getMasterClock() : nullptr;
}
void ask(const StandardModule& module, unsigned eventType) {
  Domain* domain = module.getDomain();
  const StandardModule* clock = clockOf(module);
  if (!clock || !domain) return;
  domain->sendCommand(Command::newCmd(module.mm(), module.getEntityId(), clock->getEntityId(), eventType, 0));
}
}  // namespace

void startMasterClock(const StandardModule& asking) { ask(asking, quarlo_event::kClockStart); }
void stopMasterClock(const StandardModule& asking) { ask(asking, quarlo_event::kClockStopAtPass); }
bool isClockRunning(const StandardModule& asking) {
  // The cast takes null and then gives null, so a missing clock also leads on to the host's
  // transport below.
  const auto* clock = dynamic_cast<const MasterClock*>(clockOf(asking));
  if (clock) return clock->isRunning();
  const auto* context = dynamic_cast<const RenderContext*>(asking.getEngineContext());
  return context && context->pluginMidi && context->transportRunning;  // the host is the clock
}

}  // namespace quarlo_model

// What modules with samples ask for.
#include "model/dispatcher/dispatcher.h"
#include "model/engine/app_engine.h"
#include "platform/files.h"
#include "platform/folders.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {

enum : unsigned { kModuleSampleRam = 1747, kModuleSampleRamGone = 1749, kDeleteTmpFiles = 1750 };

void updateSampleRamReport(Dispatcher& dispatcher) {
  MemoryManager* mm = dispatcher.mm();
  const float available = dispatcher.getSampleMemory().getAvailableSampleMemMB();
  dispatcher.sendMessageToAllEngines(StandardMessage::newStandardMsg(
      mm, kAvailableSampleRam, dispatcher.getEntityId(), {}, nullptr, quarlo_base::Float::newFloat(mm, available)));
}

void updateSampleRamReportForModule(Dispatcher& dispatcher, StandardMessage* message) {
  const auto* megabytes = dynamic_cast<quarlo_base::Float*>(message->getValue());
  if (!megabytes) return;
  dispatcher.getSampleMemory().set(message->getSourceEid(), megabytes->getFloatValue());
  updateSampleRamReport(dispatcher);
}

void removeModuleFromSampleRamReport(Dispatcher& dispatcher, Message* message) {
  dispatcher.getSampleMemory().remove(message->getSourceEid());
  updateSampleRamReport(dispatcher);
}

void deleteTmpFiles(Dispatcher& dispatcher, StandardMessage* message) {
  const auto* paths = dynamic_cast<ArrayList*>(message->getValue());
  for (size_t i = 0; paths && i < paths->size(); ++i) {
    const auto* path = paths->get<String>(i);
    if (!path) continue;
    if (!platform::isTemporary(path->str())) {
      dispatcher.error("Dispatcher.deleteTmpFiles, non-tmp file: %s\n", path->getCString());
    } else if (const std::error_code failure = platform::removeFile(path->str())) {
      dispatcher.error("Dispatcher.deleteTmpFiles, err deleting file: %s err: %d\n", path->getCString(),
                       failure.value());
    }
  }
}

}  // namespace

std::span<const Route> sampleRoutes() {
  static constexpr Route kRoutes[] = {
      route<StandardMessage, updateSampleRamReportForModule>(kModuleSampleRam),
      route<Message, removeModuleFromSampleRamReport>(kModuleSampleRamGone),
      route<StandardMessage, deleteTmpFiles>(kDeleteTmpFiles),
  };
  return kRoutes;
}

}  // namespace quarlo_model

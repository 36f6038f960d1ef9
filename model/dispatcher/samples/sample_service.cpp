/*
 * Runs the sample requests in a domain of its own, apart from the engines and the user interface.
 * Each pass takes the waiting events, and handleEvent notes the sender as requester_ before it
 * looks up the function for the event. Answers, sample rate, user messages and ownership of
 * temporary files all go by requester_, so it holds only for the event in hand. At the end,
 * lastPass handles what is left and removes the remaining temporary files.
 */
#include "model/dispatcher/samples/sample_service.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <exception>

#include "model/dispatcher/instance_domains.h"
#include "model/media/engine_context.h"
#include "model/media/recordings/sample_events.h"
#include "model/media/sample_pages.h"
#include "model/runtime/events/engine_ids.h"
#include "platform/files.h"

namespace quarlo_model {

namespace {
entityId dispatcherEntity() { return domainEntity(kDispatcherDomain); }
}  // namespace

SampleService::SampleService(MemoryManager& memory, const UserPrefs& prefs, const platform::Settings& settings)
    : KaleiDomain(memory, kSampleServiceDomain), settings_(settings) {
  const DomainScope scope(*this);
  // The service works on its own copy until kPrefsUpdated brings another.
  setUserPrefs(cloneOf(&prefs));
  setForceAllEventsToDispatcher(true);
}

void SampleService::pass() {
  const DomainScope scope(*this);
  handleAllEvents();
  finishPass();
  getCurrMemoryManager()->service();
  SamplePages::freeUnused();
}

void SampleService::lastPass() {
  // Set before the pass, so that handleEvent serves only saving and deleting from here on.
  ending_ = true;
  pass();
  for (const auto& [path, module] : std::exchange(temporaryFiles_, {})) platform::removeFile(path);
}

// Lending a path again hands it to the latest requester.
void SampleService::lendTemporaryFile(const std::string& path) { temporaryFiles_[path] = requester_; }

// Also those whose answer is still on its way to it.
void SampleService::removeTemporaryFilesOfRequester() {
  // The test also deletes the file, so disk and map are cleared in one go.
  std::erase_if(temporaryFiles_, [this](const auto& file) {
    if (file.second == requester_) platform::removeFile(file.first);
    return file.second == requester_;
  });
}

void SampleService::handleEvent(Event* event) {
  auto* message = dynamic_cast<StandardMessage*>(event);
  if (!message) return KaleiDomain::handleEvent(event);
  const unsigned type = message->getEventType();
  requester_ = message->getSourceEid();
  if (auto* prefs = dynamic_cast<UserPrefs*>(message->getValue()); prefs && type == kPrefsUpdated)
    return setUserPrefs(prefs);
  if (auto* context = dynamic_cast<EngineContext*>(message->getValue()); context && type == kEngineContextChanged) {
    // Kept by domain, as engines may run at different rates.
    sampleRates_[requester_.domain] = context->sampleRate;
    return;
  }
  const auto service = std::ranges::find(services(), type, &Service::eventType);
  if (service == services().end()) return KaleiDomain::handleEvent(event);
  // Recordings must still reach the disk at the end; buffers and waveforms would find no use.
  if (ending_ && type != kAutoSaveRecordingToFile && type != kDeleteTmpFiles) return;
  try {
    service->serve(*this, message);
  } catch (const std::exception& failure) {  // a file larger than the memory, say: everything else goes on
    error("Dispatcher, event %u: %s\n", type, failure.what());
  }
}

double SampleService::getSampleRate() const {
  const auto found = sampleRates_.find(engineDomainOf(requester_.domain));
  // Until an engine has reported its rate, the one from the preferences stands in.
  return found == sampleRates_.end() ? double(getUserPrefs()->audioSampleRate) : found->second;
}

void SampleService::reply(StandardMessage* message, unsigned eventType) {
  // Overwriting the source below does no harm, as requester_ was taken from it earlier.
  message->setEventType(eventType);
  message->setTargetEid(requester_);
  message->setSourceEid(dispatcherEntity());
  sendMessage(message);
}

void SampleService::tellRequester(unsigned eventType, Object* arg, Object* value) {
  sendMessage(StandardMessage::newStandardMsg(mm(), eventType, dispatcherEntity(), requester_, arg, value));
}

void SampleService::tellUser(const char* format, ...) {
  // Longer texts are cut to 4095 characters and a closing zero.
  char text[4096];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  // The finished text may contain percent signs from a file name, so it is not used as a format.
  error("%s", text);
  sendMessage(StandardMessage::newStandardMsg(mm(), kUserError, dispatcherEntity(),
                                              domainEntity(uiDomainOf(requester_.domain)), nullptr,
                                              String::newFromCString(mm(), text)));
}

}  // namespace quarlo_model

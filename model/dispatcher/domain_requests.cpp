// What the other domains tell of themselves.
#include "model/dispatcher/dispatcher.h"
#include "model/engine/app_engine.h"
#include "model/media/files/file_header.h"

namespace quarlo_model {

using namespace quarlo_event;

namespace {

// The windows of another build would misread what they are told.
void compareVersions(Dispatcher& dispatcher, StandardMessage* message) {
  // A mismatch is only logged. The answer goes out in every case and carries this build's number,
  // so the other side can compare too.
  constexpr int kOwn = FileHeader::kProductVersion;
  const auto* theirs = dynamic_cast<Integer*>(message->getValue());
  if (!theirs) {
    dispatcher.error("Dispatch, NULL version num!\n");
  } else if (theirs->getIntValue() != kOwn) {
    dispatcher.error("Dispatch, invalid version num from MainCtlr: %d vs: %d\n", theirs->getIntValue(), kOwn);
  }
  // The request itself becomes the reply: their number has to be read before this build's takes
  // its place.
  message->setArg(nullptr);
  message->setValue(Integer::newInteger(dispatcher.mm(), kOwn));
  dispatcher.reply(message, kProductVersion);
}

// The file writers get the message whatever its value is; the dispatcher's own preferences change
// only if it holds a UserPrefs.
void updateForChangedPrefs(Dispatcher& dispatcher, StandardMessage* message) {
  dispatcher.info("Dispatcher, prefs updated\n");
  dispatcher.tellFileWriters(message);
  if (auto* prefs = dynamic_cast<UserPrefs*>(message->getValue())) dispatcher.setUserPrefs(prefs);
}

// From threads that must not touch files.
void storeSetting(Dispatcher& dispatcher, StandardMessage* message) {
  // The name comes in arg and the number in value. If either is absent or of another type, nothing
  // is stored and nobody is told.
  const auto* name = dynamic_cast<String*>(message->getArg());
  const auto* value = dynamic_cast<Integer*>(message->getValue());
  if (name && value) dispatcher.getSettings().set(name->view(), value->getIntValue());
}

// Kept under the domain of the sender, so that the contexts of several engines do not replace each
// other.
void updateEngineContext(Dispatcher& dispatcher, StandardMessage* message) {
  if (auto* context = dynamic_cast<EngineContext*>(message->getValue()))
    dispatcher.setEngineContext(context, message->getSourceEid().domain);
}

// The engine has closed all projects: the program may end.
void engineWasShutDown(Dispatcher& dispatcher, Event*) {
  dispatcher.sendCommand(Command::newCmd(dispatcher.mm(), dispatcher.getEntityId(),
                                         domainEntity(quarlo_base::kUiDomain), kShutdownDone, 0));
}

}  // namespace

std::span<const Route> domainRoutes() {
  // Static, because the returned span only points to the table and must stay valid after the call.
  static constexpr Route kRoutes[] = {
      route<StandardMessage, compareVersions>(kProductVersion),
      route<StandardMessage, updateForChangedPrefs>(kPrefsUpdated),
      route<StandardMessage, storeSetting>(kStoreSetting),
      route<StandardMessage, updateEngineContext>(kEngineContextChanged),
      route<Event, engineWasShutDown>(kShutdown),
  };
  return kRoutes;
}

}  // namespace quarlo_model

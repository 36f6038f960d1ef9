// Apart from the rest of the program, since the plug-ins' windows know this too, and bring no sound card into their
// host.
#include <future>

#include "model/dispatcher/application.h"

namespace quarlo_model {

std::optional<bool> Application::keepWork(std::chrono::milliseconds patience) {
  using std::chrono::steady_clock;
  AppEngine& engine = getEngine();
  engine.keepWork();
  for (const auto end = steady_clock::now() + patience; steady_clock::now() < end;) {
    if (engine.hasKeptWork()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  const auto kept = std::make_shared<std::promise<bool>>();
  std::future<bool> answer = kept->get_future();
  getDispatcher().postCall([this, kept] {
    getDispatcher().keepWorkOf(getEngine(), getEngine().getSession(0), [kept](bool done) { kept->set_value(done); });
  });
  constexpr std::chrono::seconds kLongestSave(5);
  if (answer.wait_for(kLongestSave) != std::future_status::ready) return std::nullopt;
  if (answer.get()) return true;
  if (engine.secondsOfSilence() < Engine::kStandstillSeconds) return std::nullopt;  // it came to life meanwhile
  return false;
}

}  // namespace quarlo_model

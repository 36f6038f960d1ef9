#pragma once
#include <map>
#include <span>

#include "model/dispatcher/samples/sample_files.h"
#include "model/dispatcher/samples/sample_memory.h"
#include "model/runtime/events/standard.h"
#include "model/runtime/kalei_domain.h"

namespace quarlo_model {

// Reads, writes, copies and analyses samples for the modules that have some. A long file takes a good part of a second,
// and the dispatcher has controllers to serve meanwhile: so this is a domain of its own, behind the dispatcher.
//
// Nobody else knows of it. The dispatcher passes it the requests, and its answers go back the same way, in the
// dispatcher's name and in the order of the requests.
class SampleService final : public KaleiDomain {
 public:
  static constexpr ClassInfo kClass{typeCode("smps"), "SampleService", "SampleService"};
  const ClassInfo& classInfo() const override { return kClass; }
  SampleService(MemoryManager&, const UserPrefs&, const platform::Settings&);

  struct Service {
    unsigned eventType;
    void (*serve)(SampleService&, StandardMessage*);
  };
  static std::span<const Service> services();

  void pass();
  void lastPass();  // recordings that wait are still written; nobody waits for the rest
  void handleEvent(Event*) override;

  const platform::Settings& getSettings() const override { return settings_; }
  SampleMemory& getSampleMemory() { return memory_; }
  SampleFiles& getSampleFiles() { return files_; }

  // Of the request that is being served.
  double getSampleRate() const;
  void lendTemporaryFile(const std::string& path);  // it goes with the requester at the latest, or with the program
  void forgetTemporaryFile(const std::string& path) { temporaryFiles_.erase(path); }  // the name may be used again
  void removeTemporaryFilesOfRequester();
  void reply(StandardMessage*, unsigned eventType);
  void tellRequester(unsigned eventType, Object* arg, Object* value);
  [[gnu::format(printf, 2, 3)]] void tellUser(const char* format, ...);  // an error, in the windows that it is about

 private:
  const platform::Settings settings_;
  SampleMemory memory_;
  SampleFiles files_{*this};
  std::map<unsigned, double> sampleRates_;  // by the engine's domain
  std::map<std::string, entityId> temporaryFiles_;
  entityId requester_;
  bool ending_ = false;
};

}  // namespace quarlo_model

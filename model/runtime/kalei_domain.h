#pragma once
#include "model/runtime/base/domain.h"
#include "model/runtime/base/hash_map.h"
#include "model/runtime/user_prefs.h"

namespace platform {
class MixedDevice;
}

namespace quarlo_model {

class EngineContext;
using quarlo_base::Domain;
using quarlo_base::HashMap;

enum KaleiLibKey : int { kGeneratorLibrary = 1 };

// What the product's domains share: the dispatcher, the engines and the MIDI scheduler.
class KaleiDomain : public Domain {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("kdom"), "KaleiDomain", "KaleiDomain"};
  const quarlo_base::ClassInfo& classInfo() const override { return kClass; }
  using Domain::Domain;
  ~KaleiDomain() override;

  static constexpr uint32_t getMagicCodeText() { return quarlo_base::kMagicCodeText; }
  static constexpr uint32_t getMagicCodeBinary() { return quarlo_base::kMagicCodeBinary; }
  static constexpr uint32_t getMagicCodeBinary2() { return quarlo_base::kMagicCodeBinary2; }
  static constexpr uint32_t getMagicCodeBinary4() { return quarlo_base::kMagicCodeBinary4; }

  UserPrefs* getUserPrefs() const { return userPrefs_; }  // this domain's own copy
  void setUserPrefs(UserPrefs*);                          // and logs as much as they say
  virtual const platform::Settings& getSettings() const;  // where single settings are; the user's common file

  void setLibraryByKey(KaleiLibKey key, Object* library);
  Object* getLibraryByKey(KaleiLibKey key) const;  // null: not here yet

  // The dispatcher's OSC servers, one a UDP port, run while they have clients. False: it doesn't run.
  virtual bool setupOscServer(unsigned port, Entity* client) { return false; }
  virtual void shutdownOscServer(unsigned port, Entity* client) {}

  // The dispatcher's: another program, ready to play in an engine of these sizes. Null: it isn't here.
  virtual platform::MixedDevice* openMixedDevice(std::string_view name, const EngineContext&) { return nullptr; }

 private:
  Ref<UserPrefs> userPrefs_;
  Ref<HashMap> libraries_;
};

}  // namespace quarlo_model

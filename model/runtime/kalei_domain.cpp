/*
 * Keeps a domain's preferences and its libraries by key, and sets the log level from the
 * preferences.
 */
#include "model/runtime/kalei_domain.h"

#include "model/runtime/base/usual_log_level.h"
#include "model/runtime/base/values.h"

namespace quarlo_model {

KaleiDomain::~KaleiDomain() {
  // Both are released while the scope lasts; the members' own destructors run only after it has
  // ended.
  const quarlo_base::DomainScope scope(*this);
  userPrefs_ = nullptr;
  libraries_ = nullptr;
}

void KaleiDomain::setUserPrefs(UserPrefs* prefs) {
  userPrefs_ = prefs;
  // Any level other than 0 and 1, even a negative one, gives kLogDebug.
  setLogLevel(prefs->logLevel == 0   ? quarlo_base::kLogPanic
              : prefs->logLevel == 1 ? quarlo_base::usualLogLevel.load()
                                     : quarlo_base::kLogDebug);
}

const platform::Settings& KaleiDomain::getSettings() const {
  static const platform::Settings common;
  return common;
}

void KaleiDomain::setLibraryByKey(KaleiLibKey key, Object* library) {
  if (!libraries_) libraries_ = HashMap::newHashMap(mm());
  libraries_->put(quarlo_base::Integer::newInteger(mm(), key), library);
}

Object* KaleiDomain::getLibraryByKey(KaleiLibKey key) const {
  return libraries_ ? libraries_->get<Object>(key) : nullptr;
}

}  // namespace quarlo_model

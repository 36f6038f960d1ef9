/*
 * Exports the MIDI effect's two entry points as thin forwarders: each call looks up the function
 * of the same name through front::entry and hands its arguments on. Where the lookup gives none,
 * the host gets kFileNotFound or a null unit.
 */
#include "plugins/au/abi.h"
#include "plugins/front.h"

extern "C" [[gnu::visibility("default")]] au::Status KaleidorumAUMXEntry(const au::EntryCall* call,
                                                                         au::Interface* unit) {
  const auto entry = front::entry<au::Status(const au::EntryCall*, au::Interface*)>("KaleidorumAUMXEntry");
  return entry ? entry(call, unit) : au::Status(au::kFileNotFound);
}

extern "C" [[gnu::visibility("default")]] au::Interface* KaleidorumAUMXFactory(const au::Description* unit) {
  const auto factory = front::entry<au::Interface*(const au::Description*)>("KaleidorumAUMXFactory");
  return factory ? factory(unit) : nullptr;
}

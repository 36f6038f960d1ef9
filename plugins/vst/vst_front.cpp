/*
 * Forwards the host's call to the VSTPluginMain that front::entry finds, or returns null.
 */
#include "plugins/front.h"
#include "plugins/vst/abi.h"

extern "C" [[gnu::visibility("default")]] vst::Plug* VSTPluginMain(vst::Call host) {
  const auto entry = front::entry<vst::Plug*(vst::Call)>("VSTPluginMain");
  return entry ? entry(host) : nullptr;
}

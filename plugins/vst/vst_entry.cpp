/*
 * Exports the entry point that VST hosts call; a host that reports version zero gets null.
 */
#include "plugins/vst/quarlo_vst.h"

extern "C" [[gnu::visibility("default")]] vst::Plug* VSTPluginMain(vst::Call host) {
  if (!host || !host(nullptr, vst::kHostVersion, 0, 0, nullptr, 0)) return nullptr;
  try {
    return quarlo_plugin::QuarloVST::createEffectInstance(host);
  } catch (const std::exception&) {
    return nullptr;
  }
}

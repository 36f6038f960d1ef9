// Read by the address sanitizer, unused in other builds. Descriptions of modules are made once and live as long as the
// process; a type that changes a text of another's description leaves the old one behind. The sound server's client
// library keeps a database open. FluidSynth loses the names of a DLS file's instruments, LV2's example
// metronome its wave, and fontconfig, which the windows draw with, a pattern.
extern "C" [[gnu::visibility("default")]] const char* __lsan_default_suppressions() {
  return "leak:declareModule\nleak:quarlo_model::ModuleMeta::clone\nleak:libdb\nleak:libglib-2.0\nleak:metro.so\n"
         "leak:libfontconfig\n";
}

// The same for the thread sanitizer, which does not see the lock of the library loader.
extern "C" [[gnu::visibility("default")]] const char* __tsan_default_suppressions() {
  return "race:platform::runsInsideHost\nrace:front::openEngine\n";
}

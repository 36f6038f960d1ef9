// Descriptions of modules are made once and live as long as the process; a type that changes a text of its base's
// description leaves the old one behind. Read by the address sanitizer, unused in other builds.
extern "C" [[gnu::visibility("default")]] const char* __lsan_default_suppressions() { return "leak:declareModule\n"; }

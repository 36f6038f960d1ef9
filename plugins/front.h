#pragma once
#include <dlfcn.h>

#include <climits>
#include <cstdlib>
#include <cstring>
#include <initializer_list>

// What hosts load is only a front: NAME.so opens NAME.engine beside it, the library proper, and passes its entry points
// on. The loader binds a library to the host's symbols first, and a host with another Qt exports some that ours would
// take for its own. There the library proper, and what it brings, is opened so that it looks among its own first.
// Nowhere else: a host's own allocator must serve both sides.
namespace front {

inline bool hostHasOtherQt() {
  for (const char* name : {"qVersion", "_ZN6QTimer13setSingleShotEb"}) {
    const void* found = dlsym(RTLD_DEFAULT, name);
    Dl_info origin{};
    if (found && dladdr(found, &origin) && !std::strstr(origin.dli_fname, "libQt6Core")) return true;
  }
  return false;
}

inline void* openEngine() {
  Dl_info self{};
  char path[PATH_MAX + sizeof ".engine"];
  if (!dladdr(reinterpret_cast<const void*>(&openEngine), &self) || !realpath(self.dli_fname, path)) return nullptr;
  char* suffix = std::strrchr(path, '.');
  if (!suffix) return nullptr;
  std::strcpy(suffix, ".engine");
  const bool apart = hostHasOtherQt();
  const int mode = RTLD_NOW | RTLD_LOCAL | (apart ? RTLD_DEEPBIND : 0);
  void* engine = dlopen(path, mode);
  if (engine && apart) dlopen("libQt6XcbQpa.so.6", mode);  // Qt would open it later, in the usual way
  return engine;
}

template <class Function>
Function* entry(const char* name) {  // null: the library proper is missing
  void* engine = openEngine();
  return engine ? reinterpret_cast<Function*>(dlsym(engine, name)) : nullptr;
}

}  // namespace front

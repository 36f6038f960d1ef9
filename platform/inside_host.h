#pragma once
#include <dlfcn.h>
#include <link.h>

namespace platform {

// This code is in a library that another program has loaded: what a process has only once is that program's.
inline bool runsInsideHost() {
  Dl_info info;
  link_map* object = nullptr;
  dladdr1(reinterpret_cast<void*>(&runsInsideHost), &info, reinterpret_cast<void**>(&object), RTLD_DL_LINKMAP);
  return object && object->l_name[0] != 0;  // a program has no name there
}

}  // namespace platform

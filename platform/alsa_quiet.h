#pragma once
#include <alsa/asoundlib.h>

namespace platform {

// Without a card the library prints a page of complaints; here that is a normal case.
inline void quietAlsa() {
  struct Ignore {
    static void error(const char*, int, const char*, int, const char*, ...) {}
  };
  snd_lib_error_set_handler(Ignore::error);
}

}  // namespace platform

#pragma once
#include <alsa/asoundlib.h>

#include "platform/inside_host.h"

namespace platform {

// Without a card the library prints a page of complaints; here that is a normal case.
inline void quietAlsa() {
  struct Ignore {
    static void error(const char*, int, const char*, int, const char*, ...) {}
  };
  if (!runsInsideHost()) snd_lib_error_set_handler(Ignore::error);
}

// Answers the one before. The library's header declares it as a function of C++, which it is not.
snd_local_error_handler_t setAlsaHandlerOfThread(snd_local_error_handler_t) asm("snd_lib_error_set_local");

}  // namespace platform

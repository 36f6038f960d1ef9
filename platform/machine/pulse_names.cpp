/*
 * Asks the PulseAudio server for its sinks and sources and notes whether one lacks a description.
 * The connection lives for one call, and its main loop runs on the calling thread, so the
 * callbacks need no lock. Without a server the answer is false; if the connection breaks midway,
 * what was found until then counts.
 */
#include "platform/machine/pulse_names.h"

// Not all of the library: its error.h has the same guard as that of Avahi.
#include <pulse/context.h>
#include <pulse/introspect.h>
#include <pulse/mainloop.h>

#include <memory>

namespace platform {
namespace {

struct NameSearch {
  int openLists = 2;  // sinks and sources
  bool found = false;

  // `ended` is tested first: at the end of a list, or on an error, there is no `info` to read.
  template <class Info>
  static void look(pa_context*, const Info* info, int ended, void* user) {
    auto& search = *static_cast<NameSearch*>(user);
    if (ended)
      --search.openLists;
    else if (!pa_proplist_gets(info->proplist, PA_PROP_DEVICE_DESCRIPTION))
      search.found = true;
  }
};

}  // namespace

bool pulseHasNamelessDevice() {
  const std::unique_ptr<pa_mainloop, void (*)(pa_mainloop*)> loop(pa_mainloop_new(), pa_mainloop_free);
  if (!loop) return false;
  const std::unique_ptr<pa_context, void (*)(pa_context*)> context(
      pa_context_new(pa_mainloop_get_api(loop.get()), "Kaleidorum"), pa_context_unref);
  if (!context || pa_context_connect(context.get(), nullptr, PA_CONTEXT_NOFLAGS, nullptr) < 0) return false;
  const auto runUntil = [&](auto done) {
    while (!done())
      if (!PA_CONTEXT_IS_GOOD(pa_context_get_state(context.get())) || pa_mainloop_iterate(loop.get(), 1, nullptr) < 0)
        return false;
    return true;
  };
  NameSearch search;
  if (runUntil([&] { return pa_context_get_state(context.get()) == PA_CONTEXT_READY; })) {
    // A list that could not be asked for never calls back, so it is counted off here, or the wait
    // below would not end.
    for (pa_operation* list : {pa_context_get_sink_info_list(context.get(), NameSearch::look, &search),
                               pa_context_get_source_info_list(context.get(), NameSearch::look, &search)})
      list ? pa_operation_unref(list) : void(--search.openLists);
    runUntil([&] { return search.openLists == 0; });
  }
  pa_context_disconnect(context.get());
  return search.found;
}

}  // namespace platform

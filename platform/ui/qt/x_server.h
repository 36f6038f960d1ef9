#pragma once
#include <xcb/xcb.h>

#include <QGuiApplication>
#include <cstdlib>
#include <memory>

namespace ui {

inline xcb_connection_t* xServer() {  // null: another kind of display
  const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  return x11 ? x11->connection() : nullptr;
}

// Null: the window is gone, which is no error of ours.
template <class Reply, class Cookie>
std::shared_ptr<Reply> answerOf(Reply* (*reply)(xcb_connection_t*, Cookie, xcb_generic_error_t**), Cookie question) {
  xcb_generic_error_t* failure = nullptr;
  Reply* answer = reply(xServer(), question, &failure);
  std::free(failure);
  return {answer, std::free};
}

}  // namespace ui

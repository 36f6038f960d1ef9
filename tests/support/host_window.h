/*
 * Opens its own connection to the X server and nests one window in another: the inner one is for
 * the editor to embed itself in, the outer one listens for keys and carries the mark for drops.
 * Creation, resizing and hiding end with a round trip to the server, so that other clients find
 * them done. Mouse and keys come from a separate xdotool process, in screen coordinates that are
 * reckoned from the position given at construction.
 */
#pragma once
#include <xcb/xcb.h>

#include <cstdlib>
#include <string>

// The window that a host without any toolkit gives to an editor. Like most, its frame takes drops of its own.
class HostWindow {
 public:
  HostWindow(int width, int height, int x = 0, int y = 0) : x_(x), y_(y) {
    const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(server_)).data;
    const auto create = [&](xcb_window_t id, xcb_window_t parent, int left, int top, uint32_t events) {
      xcb_create_window(server_, XCB_COPY_FROM_PARENT, id, parent, int16_t(left), int16_t(top), uint16_t(width),
                        uint16_t(height), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, screen.root_visual, XCB_CW_EVENT_MASK,
                        &events);
      xcb_map_window(server_, id);
    };
    // X passes a key press up to the parent if the child does not select it. So the frame gets the
    // presses that the inner windows leave alone, and takeKeyPresses() counts those.
    create(frame_, screen.root, x, y, XCB_EVENT_MASK_KEY_PRESS);
    create(inner_, frame_, 0, 0, 0);
    constexpr std::string_view kTakesDrops = "XdndAware";
    constexpr uint32_t kVersion = 5;
    // The `false` has the server create the atom if no client has used the name yet. The reply is
    // allocated by xcb and must be freed.
    auto* name = xcb_intern_atom_reply(server_, xcb_intern_atom(server_, false, kTakesDrops.size(), kTakesDrops.data()),
                                       nullptr);
    xcb_change_property(server_, XCB_PROP_MODE_REPLACE, frame_, name->atom, XCB_ATOM_ATOM, 32, 1, &kVersion);
    std::free(name);
    sync();
  }
  ~HostWindow() { xcb_disconnect(server_); }
  HostWindow(const HostWindow&) = delete;

  uintptr_t id() const { return inner_; }
  void resize(int width, int height) {
    const uint32_t size[] = {uint32_t(width), uint32_t(height)};
    // Both windows change together, so the inner one goes on covering the whole frame.
    for (const xcb_window_t window : {frame_, inner_})
      xcb_configure_window(server_, window, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, size);
    sync();
  }
  void hide() {
    xcb_unmap_window(server_, frame_);
    sync();
  }
  int takeKeyPresses() {  // since the last call
    // The round trip brings in the events that the server has already sent. The loop then empties
    // the queue and frees every event, counted or not; the mask 0x7F strips the bit that marks
    // events sent by another client.
    sync();
    int presses = 0;
    for (xcb_generic_event_t* event; (event = xcb_poll_for_event(server_)); std::free(event))
      presses += (event->response_type & 0x7F) == XCB_KEY_PRESS;
    return presses;
  }

  // Works mouse and keys from outside, beginning at a point counted from the window's top left corner.
  bool hand(int x, int y, const std::string& actions) const {
    const std::string command =
        "xdotool mousemove " + std::to_string(x_ + x) + " " + std::to_string(y_ + y) + " " + actions + " sleep 0.2";
    // True only if xdotool ran and ended with 0. The closing sleep gives the windows time to
    // react.
    return std::system(command.c_str()) == 0;
  }
  bool drag(int x, int y, int toX, int toY) const {
    constexpr int kSteps = 10;
    std::string actions = "mousedown 1";
    // Multiplying before dividing makes the last step land on the target: from 20 to 45 the first
    // step is at 22 and the tenth at 45.
    for (int i = 1; i <= kSteps; ++i)
      actions += " mousemove " + std::to_string(x_ + x + (toX - x) * i / kSteps) + " " +
                 std::to_string(y_ + y + (toY - y) * i / kSteps) + " sleep 0.05";
    return hand(x, y, actions + " mouseup 1");
  }

 private:
  // The server answers requests in order, so this reply means that all earlier ones are done. Its
  // content does not matter.
  void sync() { std::free(xcb_get_input_focus_reply(server_, xcb_get_input_focus(server_), nullptr)); }

  xcb_connection_t* const server_ = xcb_connect(nullptr, nullptr);
  const xcb_window_t frame_ = xcb_generate_id(server_), inner_ = xcb_generate_id(server_);
  const int x_, y_;
};

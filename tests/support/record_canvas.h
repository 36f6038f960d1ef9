/*
 * Records drawing calls as data, so that a test can compare them with short lines of text instead
 * of pixels. Drawing a view through of() sends its calls to the overrides, which pass through
 * add() into one list in drawing order. save(), translate() and restore() keep a running shift
 * that is added to what is recorded, so nested views end up in one coordinate system. Tests then
 * read the list whole, by kind or as text.
 */
#pragma once
#include <cmath>
#include <cstdio>
#include <ostream>
#include <string>
#include <vector>

#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/view.h"

namespace ui {

// Notes what is drawn, in the coordinates of the first view. Clipping is noted, not done.
class RecordCanvas : public Canvas {
 public:
  struct Call {
    std::string what;  // fill, frame, gradient, fillPath, stroke, text, image, clip, clipPath
    Rect rect;         // of a path: its bounds; of a text: its lower left corner
    Color color, color2;
    std::string text;
    FontAttrs font;
    Path path;
    double width = 0, opacity = 1;  // of a stroke, of an image
    // Points to the caller's image and is good only as long as that lives.
    const Image* image = nullptr;
    Rect from;

    // "fill 0 0 10 10 #ff0000", "text 58 3 \"Level\"": short enough for a list of expectations.
    std::string line() const {
      // Stroke width, font, path points and the source part of an image are left out; a test that
      // cares about them reads the call itself.
      std::string s = what + " " + number(rect.x) + " " + number(rect.y);
      if (what == "text") return s + " \"" + text + "\"";
      s += " " + number(rect.w) + " " + number(rect.h);
      // Opacity is added only if it is not 1, as in "image 0 0 10 10 0.5".
      if (what == "image") return opacity == 1 ? s : s + " " + number(opacity);
      if (what == "clip" || what == "clipPath") return s;
      return s + " " + hex(color) + (what == "gradient" ? " " + hex(color2) : "");
    }
    friend void PrintTo(const Call& call, std::ostream* out) { *out << call.line(); }
  };

  std::vector<Call> calls;

  // All that `view` and the views inside it draw.
  static RecordCanvas of(View& view) {
    RecordCanvas canvas;
    view.draw(canvas, view.bounds());
    return canvas;
  }
  std::vector<Call> all(const std::string& what) const {
    std::vector<Call> found;
    for (const Call& call : calls)
      if (call.what == what) found.push_back(call);
    return found;
  }
  std::vector<std::string> lines(const std::string& what = {}) const {  // without clips unless asked for
    std::vector<std::string> found;
    for (const Call& call : calls)
      if (what.empty() ? !call.what.starts_with("clip") : call.what == what) found.push_back(call.line());
    return found;
  }
  std::vector<std::string> texts() const {
    std::vector<std::string> found;
    for (const Call& call : all("text")) found.push_back(call.text);
    return found;
  }

  static std::string number(double value) {
    char text[32];
    // Six significant digits hide rounding noise: 0.1 + 0.2 gives "0.3". Tiny values become plain
    // 0, which also avoids "-0".
    std::snprintf(text, sizeof text, "%.6g", std::abs(value) < 1e-9 ? 0.0 : value);
    return text;
  }
  static std::string hex(Color c) {
    auto byte = [](float part) { return unsigned(std::lround(part * 255)); };
    char text[12];
    // Alpha is written only if it is not 1: red 1, green 0.5, blue 0 gives "#ff8000", and with
    // alpha 0.5 "#ff800080". The short format leaves the last argument unused, which printf
    // allows.
    std::snprintf(text, sizeof text, c.a == 1 ? "#%02x%02x%02x" : "#%02x%02x%02x%02x", byte(c.r), byte(c.g), byte(c.b),
                  byte(c.a));
    return text;
  }

  using Canvas::image;
  void save() override { shifts_.push_back(shift_); }
  void restore() override {
    // Needs a save() before it, as back() on an empty list is undefined. Only the shift is
    // restored.
    shift_ = shifts_.back();
    shifts_.pop_back();
  }
  void translate(Point by) override { shift_ = shift_ + by; }
  void clip(Rect r) override { add("clip", r); }
  void clip(const Path& path) override { add("clipPath", path.bounds()).path = path.moved(shift_); }
  void fill(Rect r, Color color) override { add("fill", r, color); }
  // add() shifts the bounds but knows nothing of the path, so the path is moved here by the same
  // amount.
  void fill(const Path& path, Color color) override { add("fillPath", path.bounds(), color).path = path.moved(shift_); }
  void gradient(Rect r, Color below, Color above) override { add("gradient", r, below).color2 = above; }
  void frame(Rect r, Color color) override { add("frame", r, color); }
  void stroke(const Path& path, Color color, double width, bool) override {
    Call& call = add("stroke", path.bounds(), color);
    call.path = path.moved(shift_);
    call.width = width;
  }
  void text(std::string_view text, Point at, const FontAttrs& font) override {
    // A text is recorded without a size, and its color is taken from the font.
    Call& call = add("text", {at.x, at.y, 0, 0}, font.color);
    call.text = text;
    call.font = font;
  }
  void image(const Image& image, Rect to, Rect from, double opacity) override {
    Call& call = add("image", to);
    call.image = &image;
    call.from = from;
    call.opacity = opacity;
  }

 private:
  // The reference is for filling in further fields at once; the next add() may move the list and
  // leave it dangling.
  Call& add(const char* what, Rect r, Color color = {}) {
    calls.push_back({});
    calls.back().what = what;
    // After translate by 10, 5 a rectangle at 2, 3 is recorded at 12, 8.
    calls.back().rect = r.moved(shift_);
    calls.back().color = color;
    return calls.back();
  }
  Point shift_;
  std::vector<Point> shifts_;
};

}  // namespace ui

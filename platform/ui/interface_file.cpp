/*
 * Reads the indented text of an interface file into a tree of lines and builds views from it.
 * readLines nests the parsed lines and puts included parts in, measure sizes them from the
 * innermost outwards, and build makes the views. The order matters: build needs finished places,
 * and flatten shifts those in place, so it may run just once for a line. Mistakes are collected in
 * the InterfaceFile while reading goes on.
 */
#include "platform/ui/interface_file.h"

#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>
#include <utility>

#include "platform/ui/file_value.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/tab_view.h"
#include "platform/ui/view_classes.h"
#include "platform/ui/widget.h"

namespace ui {
namespace {

// `at` and `size` are what the file says, `place` is what measure makes of it: at first in the
// enclosing line, after flatten in the enclosing view.
struct Line {
  int number = 0, indent = 0;
  std::string kind, outlet = "-";
  std::optional<Point> at;  // y down, as the file counts
  std::optional<Size> size;
  std::vector<std::pair<std::string, std::string>> values;
  std::vector<Line> inside;
  Rect place;  // in the enclosing view, y down

  bool isGroup() const { return linesUp() || kind == "include"; }
  bool linesUp() const { return kind == "row" || kind == "column"; }
  std::string value(std::string_view key) const {
    for (const auto& [name, value] : values)
      if (name == key) return value;
    return {};
  }
};

// Splits at blanks outside quotes and drops the quotes: title="Two words" is the single word
// title=Two words. A # begins a comment at the start of a word, but inside one, as in knob#, it is
// kept. `any` tells an empty quoted word from no word.
std::vector<std::string> words(std::string_view text) {
  std::vector<std::string> found;
  std::string word;
  bool quoted = false, any = false;
  for (const char c : text) {
    if (c == '"')
      quoted = !quoted, any = true;
    else if (quoted || (c != ' ' && c != '#'))
      word += c, any = true;
    else if (c == '#' && !any)
      break;
    else if (c == '#')
      word += c;
    else if (std::exchange(any, false))
      found.push_back(std::exchange(word, {}));
  }
  if (any) found.push_back(word);
  return found;
}

// "8,6" or "760x96"
std::optional<Point> pairOf(const std::string& word, char between) {
  double x = 0, y = 0;
  char mark = 0, more = 0;
  // The fourth field catches leftovers: "8,6" fills three, while "8,6,2" fills four and is no
  // pair.
  if (std::sscanf(word.c_str(), "%lf%c%lf%c", &x, &mark, &y, &more) != 3 || mark != between) return {};
  return Point{x, y};
}

// Fills in one # of a name, so nested includes take one each, the inner first: key## becomes key2#
// in the second inner copy and key23 in the third outer one.
void numberOutlets(Line& line, int number) {
  if (const size_t place = line.outlet.find('#'); place != std::string::npos)
    line.outlet.replace(place, 1, std::to_string(number));
  for (Line& child : line.inside) numberOutlets(child, number);
}

// What isn't fixed gives way: "lt" frees the right and lower distances, "lr" stretches the width.
// No letter of "none" is an edge, so it frees all four distances.
unsigned resizeMask(std::string_view fixed) {
  auto has = [&](char edge) { return fixed.find(edge) != std::string_view::npos; };
  unsigned mask = 0;
  if (has('l') && has('r'))
    mask |= FlexWidth;
  else
    mask |= (has('l') ? 0u : unsigned(FlexLeft)) | (has('r') ? 0u : unsigned(FlexRight));
  if (has('t') && has('b'))
    mask |= FlexHeight;
  else
    mask |= (has('t') ? 0u : unsigned(FlexTop)) | (has('b') ? 0u : unsigned(FlexBottom));
  return mask;
}

}  // namespace

class InterfaceReader {
 public:
  InterfaceReader(InterfaceFile& file, std::string images, std::string parts = {})
      : file_(file), images_(std::move(images)), parts_(std::move(parts)) {}

  void read(std::string_view text) {
    Line root = readLines(text, 0);
    for (Line& top : root.inside) {
      if (top.isGroup()) {
        mistake(top, "a " + top.kind + " lies in no view");
        continue;
      }
      measure(top);
      if (const auto view = build(top, top.place.h, "lt", false)) file_.views_.push_back(view);
    }
  }

 private:
  Line readLines(std::string_view text, int depth) {
    Line root;
    root.indent = -1;
    // The chain of lines that enclose the next one; the root's indent of -1 keeps it from being
    // popped. The pointers stay good because a line's earlier siblings are popped before the
    // vector that holds them grows.
    std::vector<Line*> open{&root};
    int number = 0;
    while (!text.empty()) {
      const size_t end = std::min(text.find('\n'), text.size());
      std::string_view one = text.substr(0, end);
      text.remove_prefix(std::min(end + 1, text.size()));
      if (one.ends_with('\r')) one.remove_suffix(1);
      ++number;
      Line line = parse(one, number);
      if (line.kind.empty()) continue;
      if (line.kind == "include") include(line, depth);
      while (open.back()->indent >= line.indent) open.pop_back();
      open.back()->inside.push_back(std::move(line));
      open.push_back(&open.back()->inside.back());
    }
    return root;
  }

  // The part is read once and then copied: with times=3 step=0,62 first=5 the third copy lies at
  // 0,124 and numbers its outlets 7. atoi makes 0 of a missing number, which max lifts to 1.
  void include(Line& line, int depth) {
    constexpr int kDeepest = 8;  // a part that includes itself
    std::ifstream in(parts_ + line.value("part") + ".view", std::ios::binary);
    if (!in || depth == kDeepest) return mistake(line, "can't include '" + line.value("part") + "'");
    Line copy = readLines(std::string{std::istreambuf_iterator<char>(in), {}}, depth + 1);
    // As an include the copy is a group, so flatten dissolves it and hands the `fix` of the outer
    // line down to the lines of the part.
    copy.kind = line.kind;
    const Point step = pairOf(line.value("step"), ',').value_or(Point{});
    const int first = std::max(std::atoi(line.value("first").c_str()), 1);
    for (int i = 0; i < std::max(std::atoi(line.value("times").c_str()), 1); ++i) {
      copy.at = Point{step.x * i, step.y * i};
      line.inside.push_back(copy);
      numberOutlets(line.inside.back(), first + i);
    }
  }

  void mistake(const Line& line, const std::string& what) {
    file_.mistakes_.push_back(file_.name_ + ":" + std::to_string(line.number) + ": " + what);
  }

  // `read` answers whether it knows the key.
  void take(const Line& line, const std::string& key, const std::string& value, const std::function<bool()>& read) {
    try {
      if (!read()) mistake(line, line.kind + " has no '" + key + "'");
    } catch (const BadFileValue& bad) {
      mistake(line, "'" + key + "=" + value + "' is not " + bad.wanted);
    }
  }

  // The keys that lay views out. Rows and columns have no others.
  static bool checkLayoutValue(const Line& line, std::string_view key, std::string_view value) {
    // `fix` and `over` are checked for views and groups alike. A view's other keys pass here and
    // are judged when build hands them to setFileValue.
    if (key == "fix")
      edgesIn(value);
    else if (key == "over")
      flagIn(value);
    else if (!line.isGroup())
      return true;
    else if (line.kind == "include")
      return key == "part" || key == "times" || key == "step" || key == "first";
    else if (key == "gap")
      numberIn(value);
    else if (key == "align" && line.kind == "column")
      choiceIn(value, {"left", "centre"});
    else
      return false;
    return true;
  }

  Line parse(std::string_view text, int number) {
    Line line;
    line.number = number;
    line.indent = int(std::min(text.find_first_not_of(' '), text.size()));
    if (text.find('\t') != std::string_view::npos) mistake(line, "a tab; indent with blanks");
    const std::vector<std::string> found = words(text);
    for (size_t i = 0; i < found.size(); ++i) {
      const std::string& word = found[i];
      // The order of the tests decides: a pair is taken as place or size before the second word
      // can become the outlet, so "Knob 8,6" has a place and keeps the outlet "-".
      const size_t equals = word.find('=');
      if (i == 0)
        line.kind = word;
      else if (equals != std::string::npos)
        line.values.emplace_back(word.substr(0, equals), word.substr(equals + 1));
      else if (const auto at = pairOf(word, ','))
        line.at = *at;
      else if (const auto size = pairOf(word, 'x'))
        line.size = Size{size->x, size->y};
      else if (i == 1 && !line.isGroup())
        line.outlet = word;
      else
        mistake(line, "can't read '" + word + "'");
    }
    for (const auto& [key, value] : line.values)
      take(line, key, value, [&] { return checkLayoutValue(line, key, value); });
    return line;
  }

  // Sizes and places of all that is inside, from the innermost outwards.
  void measure(Line& line) {
    for (Line& child : line.inside) measure(child);
    double right = 0, low = 0;
    // In a row with gap 4, controls of 40x40 and 60x20 get x 0 and 44, and the second moves down
    // to y 10. `right` is then 104, as the gap after the last one isn't counted.
    if (line.linesUp()) {
      const std::string given = line.value("gap");
      const double gap = given.empty() ? 4 : std::atof(given.c_str());
      const bool row = line.kind == "row";
      double along = 0;
      for (Line& child : line.inside) {
        if (child.at) mistake(child, "a place inside a " + line.kind);
        (row ? child.place.x : child.place.y) = along;
        along += (row ? child.place.w : child.place.h) + gap;
        right = std::max(right, child.place.maxX());
        low = std::max(low, child.place.maxY());
      }
      for (Line& child : line.inside)  // controls stand on one middle line, groups at the top
        if (row && !child.isGroup()) child.place.y = std::floor((low - child.place.h) / 2);
      if (!row && line.value("align") == "centre")
        for (Line& child : line.inside) child.place.x = std::floor((right - child.place.w) / 2);
    } else {
      for (const Line& child : line.inside) {
        right = std::max(right, child.place.maxX());
        low = std::max(low, child.place.maxY());
      }
    }
    const ViewClass* made = line.isGroup() ? nullptr : viewClass(line.kind);
    // The size comes from the line, else from the class. A side that is still 0 is taken from what
    // is inside, so 200x0 is 200 wide and as high as its contents.
    Size size = line.size.value_or(made ? made->size : Size{});
    if (size.w <= 0) size.w = right;
    if (size.h <= 0) size.h = low;
    const Point at = line.at.value_or(Point{});
    line.place = {at.x, at.y, size.w, size.h};
  }

  // The views inside `line`, rows and columns dissolved.
  static void flatten(Line& line, Point shift, const std::string& fixed,
                      std::vector<std::pair<Line*, std::string>>& views) {
    // A row at 10,20 that holds a knob at 44,0 gives a knob at 54,20 of the view. A line without
    // `fix` takes that of the nearest group around it that has one.
    for (Line& child : line.inside) {
      child.place = child.place.moved(shift);
      const std::string own = child.value("fix"), fix = own.empty() ? fixed : own;
      if (child.isGroup())
        flatten(child, child.place.origin(), fix, views);
      else
        views.emplace_back(&child, fix);
    }
  }

  // An unknown class is reported and answered with null, and what lies inside it is left out; the
  // callers skip the null and go on with the next view.
  Ref<View> build(Line& line, double parentHeight, const std::string& fixed, bool isPage) {
    const ViewClass* kind = viewClass(line.kind);
    if (!kind) {
      mistake(line, "unknown class '" + line.kind + "'");
      return nullptr;
    }
    const Rect r = line.place;
    // Turns y over: 10 down and 20 high in a parent of height 100 becomes 70 from below.
    const Ref<View> view = kind->make({r.x, parentHeight - r.maxY(), r.w, r.h});
    view->setResizeMask(resizeMask(fixed));
    // emplace keeps the first view of a name; the second is still built, but `find` doesn't answer
    // it.
    if (line.outlet != "-" && !file_.outlets_.emplace(line.outlet, view).second)
      mistake(line, "a second '" + line.outlet + "'");

    std::vector<std::pair<Line*, std::string>> inside;
    flatten(line, {}, "lt", inside);
    auto* scroll = dynamic_cast<ScrollView*>(view.get());
    auto* tabs = dynamic_cast<TabView*>(view.get());
    // A document may be larger than what shows it, and pages share one area, so neither is checked
    // for room or overlap.
    if (!scroll && !tabs) check(line, inside);
    for (auto& [child, fix] : inside) {
      const Ref<View> made = build(*child, r.h, fix, tabs);
      if (!made) continue;
      if (scroll)
        scroll->setDocumentView(made);
      else if (tabs)
        tabs->addPage(child->value("title"), made);
      else
        view->addSubview(made);
    }
    // The values come last, when the views inside are in place. `fix` and `over` have had their
    // effect by now, and a page's title went to addPage.
    for (const auto& [key, value] : line.values) {
      if (key == "fix" || key == "over" || (key == "title" && isPage)) continue;
      const std::string given = key == "image" && !images_.empty() ? images_ + value + ".png" : value;
      take(line, key, value, [&] { return view->setFileValue(key, given); });
    }
    return view;
  }

  // A pair is compared once and reported at the later line. Edges that touch are no overlap, and
  // `over` or `hidden` on one of the two is enough to allow it.
  void check(const Line& parent, const std::vector<std::pair<Line*, std::string>>& views) {
    const Rect area{0, 0, parent.place.w, parent.place.h};
    for (size_t i = 0; i < views.size(); ++i) {
      const Line& view = *views[i].first;
      if (!area.contains(view.place)) mistake(view, named(view) + " leaves " + named(parent));
      for (size_t k = 0; k < i; ++k) {
        const Line& other = *views[k].first;
        const bool allowed = view.value("over") == "yes" || other.value("over") == "yes" ||
                             view.value("hidden") == "yes" || other.value("hidden") == "yes";
        if (!allowed && view.place.intersects(other.place)) mistake(view, named(view) + " lies over " + named(other));
      }
    }
  }

  static std::string named(const Line& line) { return line.outlet == "-" ? line.kind : line.outlet; }

  InterfaceFile& file_;
  std::string images_, parts_;
};

// For ui/views/Lfo.view, pictures come from ui/images/ and parts from ui/views/parts/. The empty
// last component adds the separator that the reader needs when it joins names by plain
// concatenation. An unreadable file gives one mistake and no views.
InterfaceFile InterfaceFile::load(const std::string& path) {
  std::ifstream in(path, std::ios::binary);
  const std::filesystem::path place(path);
  InterfaceFile file;
  file.name_ = place.filename().string();
  if (!in) file.mistakes_.push_back(file.name_ + ": can't be read");
  const std::string text{std::istreambuf_iterator<char>(in), {}};
  InterfaceReader(file, (place.parent_path().parent_path() / "images" / "").string(),
                  (place.parent_path() / "parts" / "").string())
      .read(text);
  return file;
}

InterfaceFile InterfaceFile::parse(std::string_view text, std::string name) {
  InterfaceFile file;
  file.name_ = std::move(name);
  InterfaceReader(file, {}).read(text);
  return file;
}

Ref<View> InterfaceFile::find(const std::string& outlet) const {
  const auto found = outlets_.find(outlet);
  return found == outlets_.end() ? nullptr : found->second;
}

void InterfaceFile::missing(const std::string& outlet, Ref<View> instead) {
  std::fprintf(stderr, "%s: no outlet %s of the wanted class\n", name_.c_str(), outlet.c_str());
  stand_ins_[outlet] = std::move(instead);
}

// Walks the trees as they are at the call: views added later aren't connected, and an action that
// a matching widget already had is replaced.
void InterfaceFile::onAction(const std::string& name, std::function<void()> call) {
  auto connect = [&](auto& self, View& view) -> void {
    if (auto* widget = dynamic_cast<Widget*>(&view); widget && widget->actionName() == name) widget->action = call;
    for (const auto& inside : view.subviews()) self(self, *inside);
  };
  for (const auto& view : views_) connect(connect, *view);
}

}  // namespace ui

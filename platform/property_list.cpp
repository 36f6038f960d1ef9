/*
 * Turns property lists into XML text and back. Writer visits the values recursively and appends an
 * element for each. Reader lets expat call begin() and end(), gathers text in between, keeps the
 * unfinished containers on a stack and hands each finished value to add(), which puts it into the
 * innermost container or makes it the root. Text for a file passes through both: it is written,
 * then parsed as a trial, and given out only if that succeeds.
 */
#include "platform/property_list.h"

#include <expat.h>

#include <charconv>
#include <memory>
#include <string_view>

#include "platform/files.h"

namespace platform {
namespace {

// 67,108,864 bytes, which also keeps the length within the int that XML_Parse takes.
constexpr uint64_t kMaxFileSize = 64 << 20;
constexpr size_t kMaxDepth = 64;
constexpr std::string_view kBase64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// Three bytes make four characters. A single byte 77 gives the indices 19 and 16, then two
// fillers: "TQ==".
std::string encode(const PropertyData& data) {
  std::string text;
  for (size_t i = 0; i < data.size(); i += 3) {
    const size_t rest = data.size() - i;
    const unsigned bits = data[i] << 16 | (rest > 1 ? data[i + 1] << 8 : 0) | (rest > 2 ? data[i + 2] : 0);
    text += kBase64[bits >> 18];
    text += kBase64[bits >> 12 & 63];
    text += rest > 1 ? kBase64[bits >> 6 & 63] : '=';
    text += rest > 2 ? kBase64[bits & 63] : '=';
  }
  return text;
}

// Collects six bits per character and gives out a byte once eight are there. "TQ==" gives 19, then
// 19 * 64 + 16 = 1232 with 12 bits; shifted right by 4 that is 77. The 4 bits left over are
// dropped, and older bits simply run out at the top of the number.
PropertyData decode(std::string_view text) {
  PropertyData data;
  unsigned bits = 0, count = 0;
  for (const char c : text) {
    const size_t value = kBase64.find(c);
    if (value == std::string_view::npos) continue;  // line ends and padding
    bits = bits << 6 | unsigned(value);
    if ((count += 6) >= 8) data.push_back(uint8_t(bits >> (count -= 8)));
  }
  return data;
}

void appendEscaped(std::string& out, const std::string& text) {
  for (const char c : text) switch (c) {
      case '&':
        out += "&amp;";
        break;
      case '<':
        out += "&lt;";
        break;
      // Must be escaped at least after "]]", which XML forbids in plain text.
      case '>':
        out += "&gt;";
        break;
      case '\r':
        out += "&#13;";
        break;  // a plain one would be read as a line end
      default:
        out += c;
    }
}

// The constructor does the whole work, so text() is complete at once. The overloads are the
// visitor's cases, one for each kind of value.
class Writer {
 public:
  explicit Writer(const PropertyList& list) {
    out_ = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<plist version=\"1.0\">\n";
    (*this)(list);
    out_ += "</plist>\n";
  }
  const std::string& text() const { return out_; }

  void operator()(const std::string& text) { element("string", text); }
  void operator()(int64_t number) { element("integer", std::to_string(number)); }
  // to_chars picks the shortest digits that read back as the same number, whatever the locale. 1.0
  // becomes "1", and the element's name keeps it a real.
  void operator()(double number) {
    char text[32];
    element("real", std::string(text, std::to_chars(text, text + sizeof text, number).ptr));
  }
  void operator()(bool flag) { line(flag ? "<true/>" : "<false/>"); }
  void operator()(const PropertyData& data) { element("data", encode(data)); }
  void operator()(const PropertyArray& items) {
    line("<array>");
    for (const Property& item : items) write(item);
    line("</array>");
  }
  void operator()(const PropertyList& list) {
    line("<dict>");
    for (const auto& [key, value] : list) {
      element("key", key);
      write(value);
    }
    line("</dict>");
  }

 private:
  // Closes the recursion: an array or dictionary comes back here for each value it holds.
  void write(const Property& value) { std::visit(*this, static_cast<const Property::variant&>(value)); }
  void line(const char* text) { (out_ += text) += '\n'; }
  void element(const std::string& name, const std::string& text) {
    out_ += "<" + name + ">";
    appendEscaped(out_, text);
    out_ += "</" + name + ">\n";
  }

  std::string out_;
};

// Good for one text, since the root and the stack are not reset.
class Reader {
 public:
  std::optional<PropertyList> read(std::string_view xml) {
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(XML_ParserCreate(nullptr),
                                                                              XML_ParserFree);
    parser_ = parser.get();
    XML_SetUserData(parser_, this);
    XML_SetElementHandler(
        parser_, [](void* self, const char* name, const char**) { static_cast<Reader*>(self)->begin(name); },
        [](void* self, const char* name) { static_cast<Reader*>(self)->end(name); });
    XML_SetCharacterDataHandler(parser_, [](void* self, const char* text, int length) {
      static_cast<Reader*>(self)->text_.append(text, size_t(length));
    });
    // Refusing declared entities keeps a short text from expanding into a huge one. &amp; and its
    // like are built in and need no declaration.
    XML_SetEntityDeclHandler(parser_, [](void* self, const char*, int, const char*, int, const char*, const char*,
                                         const char*, const char*) { static_cast<Reader*>(self)->refuse(); });
    // The root must also be a dictionary: a lone array or string parses but gives nothing.
    if (XML_Parse(parser_, xml.data(), int(xml.size()), 1) != XML_STATUS_OK || !root_) return std::nullopt;
    PropertyList* list = std::get_if<PropertyList>(&*root_);
    return list ? std::optional(std::move(*list)) : std::nullopt;
  }

 private:
  struct Container {
    Property value;
    std::optional<std::string> key;  // of the value that comes next
  };

  // Makes XML_Parse return an error, so read() gives nothing, whatever has been gathered.
  void refuse() { XML_StopParser(parser_, XML_FALSE); }

  void begin(std::string_view name) {
    // Drops the white space between elements, and whatever state a moved text was left in.
    text_.clear();
    if (name == "dict") open_.push_back({PropertyList(), {}});
    if (name == "array") open_.push_back({PropertyArray(), {}});
    // Checked after the push: expat may still report the end of an empty element once stopped, and
    // end() then needs its container on the stack.
    if (open_.size() > kMaxDepth) refuse();
  }

  // Expat reports only matching tags, so the end of a dictionary or array finds its own container
  // on top. Unknown names are refused here, not in begin().
  void end(std::string_view name) {
    if (name == "plist") return;
    if (name == "key") {
      if (open_.empty()) return refuse();
      open_.back().key = std::move(text_);
    } else if (name == "dict" || name == "array") {
      Property whole = std::move(open_.back().value);
      // Popped before add(), so that the value lands in the parent, or becomes the root if there
      // is none.
      open_.pop_back();
      add(std::move(whole));
    } else if (name == "string" || name == "date") {
      // A date is kept as plain text, so it would be written again as a string.
      add(std::move(text_));
    } else if (name == "integer") {
      addNumber<int64_t>();
    } else if (name == "real") {
      addNumber<double>();
    } else if (name == "true" || name == "false") {
      add(name == "true");
    } else if (name == "data") {
      add(decode(text_));
    } else {
      refuse();
    }
  }

  template <class Number>
  void addNumber() {
    std::string_view text(text_);
    // from_chars accepts neither leading white space nor a plus: "\n +42" is cut to "42". If
    // nothing remains, it fails and the text is refused, as is a number out of range.
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n+"), text.size()));
    Number number{};
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc()) return refuse();
    add(number);
  }

  // Refuses a second root, and a value in a dictionary without a key before it.
  void add(Property value) {
    if (open_.empty()) {
      if (root_) return refuse();
      root_ = std::move(value);
      return;
    }
    auto& [container, key] = open_.back();
    if (auto* items = std::get_if<PropertyArray>(&container)) return items->push_back(std::move(value));
    if (!key) return refuse();
    // If a key occurs twice, the later value wins.
    std::get<PropertyList>(container).insert_or_assign(std::move(*key), std::move(value));
    // A moved optional still counts as filled. Without the reset, a next value that lacks a key
    // would be accepted.
    key.reset();
  }

  XML_Parser parser_ = nullptr;
  std::string text_;
  std::vector<Container> open_;
  std::optional<Property> root_;
};

// A missing key and a value of another type give the same empty result. Nothing is converted: a
// real is not found as an integer.
template <class Value>
std::optional<Value> valueOf(const PropertyList& list, const std::string& key) {
  const auto found = list.find(key);
  const Value* value = found == list.end() ? nullptr : std::get_if<Value>(&found->second);
  return value ? std::optional(*value) : std::nullopt;
}

}  // namespace

std::optional<int64_t> integerOf(const PropertyList& list, const std::string& key) {
  return valueOf<int64_t>(list, key);
}
std::optional<std::string> textOf(const PropertyList& list, const std::string& key) {
  return valueOf<std::string>(list, key);
}

std::optional<PropertyList> parsePropertyList(std::string_view xml) {
  return xml.size() <= kMaxFileSize ? Reader().read(xml) : std::nullopt;
}

// The trial parse also turns away lists nested deeper than kMaxDepth, the outermost counted, and
// texts above kMaxFileSize.
std::optional<std::string> propertyListText(const PropertyList& list) {
  const Writer writer(list);
  // Texts that are no UTF-8 or hold control characters have no form in XML: better no file than one that can't be read.
  if (!parsePropertyList(writer.text())) return {};
  return writer.text();
}

std::optional<PropertyList> readPropertyList(const std::string& path) {
  const std::optional<std::string> xml = readFile(path, kMaxFileSize);
  return xml ? parsePropertyList(*xml) : std::nullopt;
}

// The text is made first, so a list without a valid form never gets as far as the file.
std::error_code writePropertyList(const std::string& path, const PropertyList& list) {
  const std::optional<std::string> xml = propertyListText(list);
  return xml ? writeFile(path, *xml) : std::make_error_code(std::errc::illegal_byte_sequence);
}

}  // namespace platform

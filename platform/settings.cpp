/*
 * Keeps settings as lines of text and reads the file again for each question, so no value is
 * cached between calls. A read finds the key's line, parses the value and insists that nothing
 * follows it. A write goes through change(): take the lock, read the file, edit the lines in
 * memory and hand the result to writeFile. append() and parse() mirror each other and have to
 * change together. Readers take no lock; they rely on writers replacing the file as a whole.
 */
#include "platform/settings.h"

#include <errno.h>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <charconv>
#include <cmath>
#include <filesystem>

#include "platform/files.h"
#include "platform/folders.h"

// The file holds a line for each key, in the order in which they came:
//   AudioBufferSize = 512
//   AudioInputDevice = "Line In"
//   MainWindowRect = [0, 0, 1200, 800]
// Lines that are no setting (comments, a later version's own) stay as they are.
namespace platform {
namespace {

constexpr uint64_t kLargestSettingsFile = 16 << 20;

// Writes the shortest text that reads back as the same double, whatever the locale: 512 gives
// "512" and 0.1 gives "0.1". Such a text has at most 24 characters, so 32 are enough.
void append(std::string& out, double number) {
  char text[32];
  out.append(text, std::to_chars(text, text + sizeof text, number).ptr);
}

// A line break inside the text becomes a backslash and an n, because find() splits the file at
// line breaks.
void append(std::string& out, const std::string& text) {
  out += '"';
  for (const char c : text) {
    if (c == '\n')
      out += "\\n";
    else if (c == '"' || c == '\\')
      (out += '\\') += c;
    else
      out += c;
  }
  out += '"';
}

template <class Item>
void append(std::string& out, const std::vector<Item>& items) {
  out += '[';
  for (const Item& item : items) {
    if (&item != &items.front()) out += ", ";
    append(out, item);
  }
  out += ']';
}

void skipSpace(std::string_view& in) { in.remove_prefix(std::min(in.find_first_not_of(" \t"), in.size())); }

// Takes the number off the front of `in` and leaves the rest there. from_chars also accepts "inf"
// and "nan"; these are refused.
bool parse(std::string_view& in, double& number) {
  const auto [end, error] = std::from_chars(in.data(), in.data() + in.size(), number);
  if (error != std::errc()) return false;
  in.remove_prefix(size_t(end - in.data()));
  return std::isfinite(number);
}

bool parse(std::string_view& in, std::string& text) {
  if (!in.starts_with('"')) return false;
  for (size_t i = 1; i < in.size(); ++i) {
    if (in[i] == '"') {
      in.remove_prefix(i + 1);
      return true;
    }
    if (in[i] != '\\')
      text += in[i];
    else if (++i < in.size())
      text += in[i] == 'n' ? '\n' : in[i];
  }
  return false;
}

// From the second item on a comma has to come first, so "[1 2]" and "[1, ]" are refused, while
// "[]" is an empty list.
template <class Item>
bool parse(std::string_view& in, std::vector<Item>& items) {
  if (!in.starts_with('[')) return false;
  in.remove_prefix(1);
  for (skipSpace(in); !in.starts_with(']'); skipSpace(in)) {
    if (!items.empty()) {
      if (!in.starts_with(',')) return false;
      in.remove_prefix(1);
      skipSpace(in);
    }
    if (!parse(in, items.emplace_back())) return false;
  }
  in.remove_prefix(1);
  return true;
}

// The separator is part of what is searched, so "Audio" doesn't find "AudioBufferSize = 512". A
// line with other spacing isn't found either.
std::string prefixOf(std::string_view key) { return std::string(key) + " = "; }

// The line of the key, without its end; npos when there is none.
struct Line {
  size_t begin = std::string::npos, end = 0;
};
// Matches only at the start of a line. The first match wins, for reading and for changing alike.
Line find(const std::string& content, const std::string& prefix) {
  for (size_t begin = 0; begin < content.size();) {
    const size_t end = std::min(content.find('\n', begin), content.size());
    if (content.compare(begin, prefix.size(), prefix) == 0) return {begin, end};
    begin = end + 1;
  }
  return {};
}

template <class Value>
std::optional<Value> read(const std::string& path, std::string_view key) {
  const std::string content = readFile(path, kLargestSettingsFile).value_or(""), prefix = prefixOf(key);
  const auto [begin, end] = find(content, prefix);
  if (begin == std::string::npos) return std::nullopt;
  std::string_view text = std::string_view(content).substr(begin + prefix.size(), end - begin - prefix.size());
  Value value{};
  if (!parse(text, value)) return std::nullopt;
  skipSpace(text);
  // Anything left behind the value makes it count as missing: "512 x" is not read as 512.
  return text.empty() ? std::optional(std::move(value)) : std::nullopt;
}

// Holds every other writer off, in this process and in others. The settings file itself can't carry the lock: each
// write puts a new file in its place.
class Lock {
 public:
  explicit Lock(const std::string& path) : file_(open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
    if (file_ < 0) error_ = {errno, std::generic_category()};
    // The lock belongs to this opening of the file and not to the process, so two Locks in one
    // process exclude each other too. A signal can interrupt the wait, which then starts again.
    while (file_ >= 0 && flock(file_, LOCK_EX) != 0)
      if (errno != EINTR) {
        error_ = {errno, std::generic_category()};
        break;
      }
  }
  ~Lock() {
    if (file_ >= 0) close(file_);
  }
  Lock(const Lock&) = delete;
  Lock& operator=(const Lock&) = delete;
  std::error_code error() const { return error_; }

 private:
  int file_;
  std::error_code error_;
};

// Changes the lines of these keys; none as value takes a key out.
std::error_code change(const std::string& path, const std::map<std::string, const SettingValue*>& values) {
  makeFolders(std::filesystem::path(path).parent_path().string());
  const Lock lock(path + ".lock");
  if (lock.error()) return lock.error();
  std::optional<std::string> content = readFile(path, kLargestSettingsFile);
  if (!content && factsOf(path).exists) return std::make_error_code(std::errc::io_error);  // never start over
  std::string changed = content.value_or("");
  if (!changed.empty() && !changed.ends_with('\n')) changed += '\n';
  for (const auto& [key, value] : values) {
    // An "=" or a line break would blur where the key ends. One bad key returns before the write,
    // so the other keys stay unchanged too.
    if (key.empty() || key.find_first_of("=\n#") != std::string::npos)
      return std::make_error_code(std::errc::invalid_argument);
    std::string line;
    if (value) {
      line = prefixOf(key);
      std::visit([&](const auto& held) { append(line, held); }, static_cast<const SettingValue::variant&>(*value));
      line += '\n';
    }
    // `end` is the place of the line break, which exists because one was added above if it was
    // missing; end + 1 takes it along. In "A = 1\nB = 2\n" the line of B has begin 6 and end 11,
    // so 6 characters are replaced, by nothing when B is taken out.
    const auto [begin, end] = find(changed, prefixOf(key));
    if (begin == std::string::npos)
      changed += line;
    else
      changed.replace(begin, end + 1 - begin, line);
  }
  return content == changed ? std::error_code() : writeFile(path, changed);
}

}  // namespace

Settings::Settings() : path_(settingsFolder() + "/Kaleidorum.conf") {}

std::optional<std::string> Settings::text(std::string_view key) const { return read<std::string>(path_, key); }
std::optional<double> Settings::number(std::string_view key) const { return read<double>(path_, key); }
std::optional<bool> Settings::flag(std::string_view key) const {
  const std::optional<std::string> value = text(key);
  return value ? std::optional(*value == "YES") : std::nullopt;
}
std::vector<std::string> Settings::texts(std::string_view key) const {
  return read<std::vector<std::string>>(path_, key).value_or(std::vector<std::string>());
}
std::vector<double> Settings::numbers(std::string_view key) const {
  return read<std::vector<double>>(path_, key).value_or(std::vector<double>());
}

std::error_code Settings::set(std::string_view key, SettingValue value) const {
  return change(path_, {{std::string(key), &value}});
}

std::error_code Settings::set(const std::map<std::string, SettingValue>& values) const {
  std::map<std::string, const SettingValue*> changes;
  // These point into the caller's map, which outlives the call to change().
  for (const auto& [key, value] : values) changes[key] = &value;
  return change(path_, changes);
}

std::error_code Settings::remove(std::string_view key) const { return change(path_, {{std::string(key), nullptr}}); }

}  // namespace platform

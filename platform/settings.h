#pragma once
#include <concepts>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <utility>
#include <variant>
#include <vector>

namespace platform {

// A text, a number, a list of texts or a list of numbers. A bool is the text "YES" or "NO".
struct SettingValue : std::variant<std::string, double, std::vector<std::string>, std::vector<double>> {
  SettingValue() = default;
  SettingValue(const char* text) : variant(std::string(text)) {}
  SettingValue(std::string_view text) : variant(std::string(text)) {}
  SettingValue(std::string text) : variant(std::move(text)) {}
  SettingValue(bool flag) : variant(std::string(flag ? "YES" : "NO")) {}
  SettingValue(std::integral auto number) : variant(double(number)) {}
  SettingValue(std::floating_point auto number) : variant(double(number)) {}
  SettingValue(std::vector<std::string> texts) : variant(std::move(texts)) {}
  SettingValue(std::vector<double> numbers) : variant(std::move(numbers)) {}
};

// The user's settings: one file for the application, the plug-ins and the device, which run in different processes.
// Every read sees what any process wrote last; every write changes its own keys and no others.
// Any thread but the render thread. A value of another kind than asked for counts as missing.
class Settings {
 public:
  Settings();  // the common file, settingsFolder() + "/Kaleidorum.conf"
  explicit Settings(std::string path) : path_(std::move(path)) {}

  std::optional<std::string> text(std::string_view key) const;
  std::optional<double> number(std::string_view key) const;
  std::optional<bool> flag(std::string_view key) const;        // "YES" is true, any other text false
  std::vector<std::string> texts(std::string_view key) const;  // empty when missing
  std::vector<double> numbers(std::string_view key) const;

  std::error_code set(std::string_view key, SettingValue value) const;
  std::error_code set(const std::map<std::string, SettingValue>& values) const;  // many keys in one write
  std::error_code remove(std::string_view key) const;

 private:
  std::string path_;
};

}  // namespace platform

#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <variant>
#include <vector>

// Dictionaries in the XML form that audio units keep their presets in.
namespace platform {

struct Property;
using PropertyList = std::map<std::string, Property>;
using PropertyData = std::vector<uint8_t>;
using PropertyArray = std::vector<Property>;

struct Property : std::variant<std::string, int64_t, double, bool, PropertyData, PropertyArray, PropertyList> {
  using variant::variant;
};

// The values that callers ask for most; none when the key is missing or holds another kind.
std::optional<int64_t> integerOf(const PropertyList&, const std::string& key);
std::optional<std::string> textOf(const PropertyList&, const std::string& key);

// Files may come from anywhere: entities, deep nesting and files above 64 MB are refused, like all that is no list.
std::optional<PropertyList> readPropertyList(const std::string& path);
std::error_code writePropertyList(const std::string& path, const PropertyList&);  // whole or not at all
// The same for what such a file holds. No text: something in the list has no form in XML.
std::optional<PropertyList> parsePropertyList(std::string_view xml);
std::optional<std::string> propertyListText(const PropertyList&);

}  // namespace platform

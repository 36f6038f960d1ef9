#pragma once
#include <initializer_list>
#include <string>
#include <string_view>

// What the values of an interface file stand for, for the views' setFileValue. A value that names nothing is thrown as
// a BadFileValue; the file's reader reports it with its line.
namespace ui {

struct BadFileValue {
  std::string wanted;  // "a whole number"
};

int wholeIn(std::string_view value);
int wholeIn(std::string_view value, int least, int most);
double numberIn(std::string_view value);
bool flagIn(std::string_view value);                                                    // yes or no
int choiceIn(std::string_view value, std::initializer_list<std::string_view> choices);  // its place among them
std::string_view edgesIn(std::string_view value);  // some of l, r, t and b, or none

}  // namespace ui

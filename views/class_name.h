#pragma once
#include <string>
#include <typeinfo>

std::string className(const std::type_info&);  // as the source has it

#pragma once
#include <string>
#include <vector>

#include "platform/ui/ref.h"

namespace ui {

class View;

// All are modal. A cancelled panel answers an empty list or text.

// Opens in the folder where such files are kept; after a choice from elsewhere, there.
std::vector<std::string> openFiles(std::string title, std::vector<std::string> extensions, std::string folder,
                                   bool several = false);
std::string saveFile(std::string title, std::string name, std::string extension, std::string folder,
                     Ref<View> accessory = nullptr);

// Index of the pressed button; the first is the default, the last is what Escape and closing mean.
int showAlert(std::string title, std::string text, std::vector<std::string> buttons);

}  // namespace ui

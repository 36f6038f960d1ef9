// Draws every widget in its states, a picture for each family: gallery FOLDER. QT_SCALE_FACTOR=2 draws it twice as
// large.
#include <cstdio>

#include "gallery/sheet.h"
#include "platform/ui/app.h"

int main(int count, char** arguments) {
  ui::App::start(count, arguments);
  if (count != 2) {
    std::fputs("usage: gallery FOLDER\n", stderr);
    return 2;
  }
  for (const Sheet& sheet : {buttonSheet(), valueSheet(), textSheet(), skinSheet(), rowSheet(), thumbRowSheet(),
                             rowBackgroundSheet(), displaySheet(), listSheet()})
    if (!sheet.save(arguments[1])) return 1;
}

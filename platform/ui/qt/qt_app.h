#pragma once

namespace ui {

void makeApplication(int& argc, char** argv);  // in our own look; it lives as long as the process
void joinApplication();                        // whoever made it: on its thread, before the first window

}  // namespace ui

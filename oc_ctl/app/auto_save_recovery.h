#pragma once
#include <string>

// What the program kept of a project when it could not end as it should. The path "" stands for projects that were
// never saved.
struct AutoSave {
  std::string archive;  // "": none is newer than the project
  std::string time;     // of its writing, for the user
};
AutoSave findAutoSave(const std::string& projectPath);
void dismissAutoSaves(const std::string& projectPath);  // never offered again; nothing is deleted
// The project inside, unpacked where only this user can read it; "" when the archive is damaged.
std::string unpackAutoSave(const AutoSave&);

#pragma once
#include <string>

// What a program kept of a project when it could not end as it should. The path "" stands for projects that were never
// saved. Programs go by their platform::processMark(): what belongs to another one that still runs is left alone.
struct AutoSave {
  std::string project, archive;  // no archive: there is nothing that the project's file lacks
  std::string time;              // of its writing, for the user
};
AutoSave findAutoSave(const std::string& projectPath, const std::string& program);
// The project inside, unpacked where only this user can read it, and that program's from now on; "" when the archive is
// damaged.
std::string recoverAutoSave(const AutoSave&, const std::string& program);
void refuseAutoSave(const AutoSave&);  // never offered again; nothing is deleted

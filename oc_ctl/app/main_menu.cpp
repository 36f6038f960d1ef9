/*
 * Builds the menu bar of the program and the one menu of the plug-in as plain lists of entries.
 * Titles, keys and the conditions under which an entry is enabled stand in mainMenu alone;
 * pluginMenu calls it and picks its commands out by tag, so the two can't drift apart. Nothing is
 * remembered between calls, so a change of state shows only in menus that are built anew.
 */
#include "oc_ctl/app/main_menu.h"

#include <algorithm>
#include <filesystem>

#include "platform/utf8.h"

namespace {

// Tag 0 stands for what is no command: the lines, titled "--", and the menus that hold other
// entries.
ui::MenuEntry item(std::string title, int tag, std::string keys = {}, bool enabled = true) {
  ui::MenuEntry entry;
  entry.title = std::move(title);
  entry.tag = tag;
  entry.keys = std::move(keys);
  entry.enabled = enabled;
  return entry;
}

ui::MenuEntry menuOf(std::string title, std::vector<ui::MenuEntry> items) {
  ui::MenuEntry entry = item(std::move(title), 0);
  // Read before the items are moved away. A menu without items is disabled, as Open Recent is when
  // the list is empty.
  entry.enabled = !items.empty();
  entry.sub = std::move(items);
  return entry;
}

std::string titled(const char* verb, const std::string& what) {
  // Counted in bytes, not in characters.
  constexpr size_t kLongest = 60;  // the end of it names what was changed
  // Of 70 bytes the first 10 are dropped and the last 60 stay, after " …". If byte 10 lies inside
  // a character, the loop moves on to the next one, so a little less than 60 may be left. With 60
  // or fewer nothing is cut, and an empty text gives the verb alone.
  size_t from = what.size() > kLongest ? what.size() - kLongest : 0;
  while (from && from < what.size() && platform::continuesCharacter(what[from])) ++from;  // never inside a character
  return verb + std::string(what.empty() ? "" : from ? " …" : " ") + what.substr(from);
}

}  // namespace

std::vector<ui::MenuEntry> mainMenu(const MenuState& state) {
  const bool project = state.hasProject;
  std::vector<ui::MenuEntry> recent;
  // The tag carries the position in recentProjects: the third path gets 1002. Whoever handles the
  // choice must look it up in a list of the same order.
  for (const std::string& path : state.recentProjects)
    recent.push_back(item(std::filesystem::path(path).stem(), kFirstRecentProject + int(recent.size())));
  // What needs an open project is enabled by hasProject, while Undo and Redo go by their titles.
  std::vector<ui::MenuEntry> menus{
      menuOf("Project",
             {item("New", kNewProject, "Ctrl+N"), item("Open...", kOpenProject, "Ctrl+O"),
              menuOf("Open Recent", recent), item("--", 0), item("Save", kSaveProject, "Ctrl+S", project),
              item("Save As...", kSaveProjectAs, "Ctrl+Shift+S", project),
              item("Close", kCloseProject, "Ctrl+W", project), item("--", 0), item("Quit", kQuit, "Ctrl+Q")}),
      menuOf("Edit", {item(titled("Undo", state.undoTitle), kUndo, "Ctrl+Z", !state.undoTitle.empty()),
                      item(titled("Redo", state.redoTitle), kRedo, "Ctrl+Shift+Z", !state.redoTitle.empty()),
                      item("Undo History...", kUndoHistory, "", project), item("--", 0),
                      item("Patchbay Setup...", kPatchbaySetup), item("Controller Setup...", kControllerSetup),
                      item("Preferences...", kPreferences, "Ctrl+,")}),
      menuOf("Stack",
             {item("New Stack...", kNewStack, "Ctrl+T", project), item("New Aux Stack...", kNewAuxStack, "", project),
              item("Edit Stack...", kEditStack, "Ctrl+E", project),
              item("Duplicate Stack", kDuplicateStack, "", project), item("Delete Stack...", kDeleteStack, "", project),
              item("--", 0), item("Import Stack From Library...", kImportLibraryStack, "", project),
              item("Import Stacks From Project...", kImportProjectStacks, "", project),
              item("Export Stack To Library...", kExportStackFile, "", project), item("--", 0),
              item("Import Module...", kImportModuleFile, "", project),
              item("Add Modulation ...", kAddModulation, "Ctrl+M", project), item("--", 0),
              item("Modules / Routing", kSwitchStackTab, "Ctrl+R", project),
              item("Scroll To Top", kScrollStackToTop, "Ctrl+Home", project)}),
      menuOf("Preset", {item("Next Preset", kNextPreset, "Ctrl+PgDown", project),
                        item("Previous Preset", kPrevPreset, "Ctrl+PgUp", project),
                        item("Edit Preset...", kEditPreset, "Ctrl+Shift+E", project)}),
      menuOf("Transport",
             {item("Start / Stop", kStartStop, "", project), item("Reset", kResetTransport, "", project),
              item("Locate...", kLocate, "Ctrl+L", project), item("Panic", kPanic, "", project), item("--", 0),
              item("Enable All Tracks", kEnableAllTracks, "", project),
              item("Disable All Tracks", kDisableAllTracks, "", project), item("--", 0),
              item("Sync Setup...", kSyncSetup, "", project), item("Automation...", kAutomation, "", project)}),
  };
  // The menu is found by its title and used without a check, so "Edit" has to be the same here and
  // above.
  if (state.offersControllerDisplay)
    std::ranges::find(menus, "Edit", &ui::MenuEntry::title)
        ->sub.push_back(item("Controller Display", kControllerDisplay));
  return menus;
}

// The keys are the host's.
std::vector<ui::MenuEntry> pluginMenu(const MenuState& state) {
  constexpr int kLine = 0;
  std::vector<ui::MenuEntry> all, menu;
  // Only one level is unfolded: the paths in Open Recent stay inside their entry and can't be
  // picked below.
  for (const ui::MenuEntry& ofProgram : mainMenu(state))
    all.insert(all.end(), ofProgram.sub.begin(), ofProgram.sub.end());
  // This list sets the order of the menu. A command that mainMenu left out is skipped, as
  // Controller Display is when it isn't offered. Lines are made anew and not copied from what was
  // found, because the first entry with tag 0 is Open Recent. The keys are left empty.
  for (const int command :
       std::initializer_list<int>{kUndo, kRedo, kUndoHistory, kLine, kEditStack, kImportLibraryStack, kExportStackFile,
                                  kLine, kImportModuleFile, kAddModulation, kLine, kEditPreset, kAutomation, kLine,
                                  kControllerSetup, kControllerDisplay})
    if (const auto found = std::ranges::find(all, command, &ui::MenuEntry::tag); found != all.end())
      menu.push_back(command == kLine ? item("--", kLine) : item(found->title, command, "", found->enabled));
  return menu;
}

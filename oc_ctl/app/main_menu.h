/*
 * Names the commands and the state from which the menus are built. A caller fills in a MenuState,
 * calls one of the two functions and gets entries whose tags are these commands.
 */
#pragma once
#include <string>
#include <vector>

#include "platform/ui/menus.h"

enum MenuCommand : int {
  // Starts at 1, since 0 is the tag of lines and submenus.
  kNewProject = 1,
  kOpenProject,
  kSaveProject,
  kSaveProjectAs,
  kCloseProject,
  kQuit,
  kUndo,
  kRedo,
  kUndoHistory,
  kPreferences,
  kControllerSetup,
  kControllerDisplay,
  kNewStack,
  kNewAuxStack,
  kEditStack,
  kDuplicateStack,
  kDeleteStack,
  kExportStackFile,
  kImportLibraryStack,
  kImportProjectStacks,
  kImportModuleFile,
  kAddModulation,
  kSwitchStackTab,
  kScrollStackToTop,
  kNextPreset,
  kPrevPreset,
  kEditPreset,
  kEnableAllTracks,
  kDisableAllTracks,
  kPatchbaySetup,
  kStartStop,
  kResetTransport,
  kLocate,
  kPanic,
  kSyncSetup,
  kAutomation,
  // The first of an open range, one tag for each path; other commands must stay below it.
  kFirstRecentProject = 1000,
};

struct MenuState {
  std::vector<std::string> recentProjects;  // paths, the newest first
  std::string undoTitle, redoTitle;         // empty: nothing to undo
  bool hasProject = false;
  bool offersControllerDisplay = false;
};
std::vector<ui::MenuEntry> mainMenu(const MenuState&);
std::vector<ui::MenuEntry> pluginMenu(const MenuState&);  // the one menu of a plug-in: its part of the above

#pragma once
#include <cstdint>
#include <functional>
#include <memory>

// All that an entry point knows of the windows.
namespace quarlo_plugin {

class PluginInstance;

struct EditorSize {
  int width = 989, height = 655;
  bool operator==(const EditorSize&) const = default;
};

// The host's side of an editor.
struct EditorSite {
  uintptr_t parentWindow = 0;  // of the X server
  EditorSize size;             // to begin with
  // The editor wants another size, on the windows' thread. False: the host has refused.
  std::function<bool(EditorSize)> resize = [](EditorSize) { return true; };
};

// The windows of one instance, from opening to closing. Called on a thread of the host, never the one that renders.
class PluginEditor {
 public:
  virtual ~PluginEditor() = default;  // closes it; its dialogs and menus have ended when this returns
  virtual EditorSize size() const = 0;
  virtual void idle() {}           // the host's main thread has time
  virtual void* controller() = 0;  // for hosts that ask for it; only the windows know what it is
};

// Null: there is no display, or the library was built without windows. The instance outlives its editor.
std::unique_ptr<PluginEditor> openEditor(PluginInstance&, EditorSite);

}  // namespace quarlo_plugin

/*
 * Supplies an openEditor() that opens no window and returns null.
 */
#include "plugins/core/plugin_editor.h"

namespace quarlo_plugin {

std::unique_ptr<PluginEditor> openEditor(PluginInstance&, EditorSite) { return nullptr; }

}  // namespace quarlo_plugin

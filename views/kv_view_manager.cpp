/*
 * Holds what all views share: menus by key, pictures by index and port icons by type. Menus are
 * filled in by the constructor, pictures are read when first asked for, and icons exist only after
 * makePortIcons.
 */
#include "views/kv_view_manager.h"

#include <cstdio>

#include "model/runtime/primitive/port_ref.h"
#include "views/resources.h"
#include "views/standard_menus.h"

using ui::Image;
using ui::Ref;

KVViewManager& KVViewManager::instance() {
  static KVViewManager manager;
  return manager;
}

KVViewManager::KVViewManager() {
  for (const auto& menu : createStandardMenuModels()) addMenu(menu, menu->menuKey());
}

Ref<KVMenu> KVViewManager::getMenu(std::string_view key) const {
  const auto found = _menusByKey.find(key);
  return found == _menusByKey.end() ? nullptr : found->second;
}

void KVViewManager::addMenu(Ref<KVMenu> menu, const std::string& key) {
  menu->setMenuKey(key);
  // A second menu with the same key replaces the first.
  _menusByKey[key] = std::move(menu);
}

Ref<Image> KVViewManager::getImage(int index) {
  if (index < 0 || index >= kNumViewImages) {
    std::printf("KVViewMgr, Err, no image for id: %d, self: %p\n", index, static_cast<void*>(this));
    return nullptr;
  }
  Slot& slot = _images[index];
  if (!slot.loaded) {
    const std::string name(kViewImages[index]);
    // The slot counts as loaded even if reading failed, so a missing file is tried and reported
    // only once.
    slot = {Image::load(resourcePath("images/" + name + ".png")), true};
    if (!slot.image) std::printf("ERR, could not find image: %s\n", name.c_str());
  }
  return slot.image;
}

void KVViewManager::makePortIcons() {
  using namespace quarlo_primitive;
  for (int type : {kCvPort, kMidiPort, kAudioPort, kClockPort}) _portIcons[type] = makePortIcon(type);
}

Ref<Image> KVViewManager::iconForCableType(int portType) const {
  // Gives null for an unknown type, and for every type until makePortIcons has run.
  const auto found = _portIcons.find(portType);
  return found == _portIcons.end() ? nullptr : found->second;
}

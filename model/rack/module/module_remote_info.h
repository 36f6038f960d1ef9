#pragma once
#include <array>

#include "model/music/grid_pads.h"
#include "model/rack/module/page_remote.h"
#include "model/runtime/base/array_list.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

class RemoteSurface;

// Where a controller is in a module. The module's type gives most of the numbers their meaning.
class ModuleRemoteInfo : public Class<ModuleRemoteInfo, Object> {
 public:
  static constexpr ClassInfo kClass{typeCode("mrin"), "ModuleRemoteInfo", "ModuleRemoteInfo"};
  void fields(Fields& f) override {
    f.own(knobPages);
    f.own(buttonPages);
  }

  RemoteSurface* manager = nullptr;  // while it has the module in focus; then active is set too
  bool active = false;
  entityId remoteManagerEid;
  unsigned pageSize = 0;  // knobs of the controller
  unsigned pageType = 0, knobMode = 0;
  unsigned currPage = 0, currSection = 0, altSection = 0, currPart = 0, altPart = 0;
  int prevStep = 0;               // of a sequence, as last shown
  int prevNonThrottledStep = -1;  // that still has its light, while a slow device is spared; -1: none

  // Pads count row by row.
  std::optional<unsigned> heldMarker;                              // the first pad of a gesture of two
  std::array<std::optional<uint8_t>, music::kGridPads> heldNotes;  // the key or the preset may change before they end
  uint64_t litPads = 0;                                            // by the step that plays

  static constexpr unsigned kMaxTracks = 8;
  unsigned getTrackEraser(unsigned track = 0) const { return track < kMaxTracks ? trackErasers_[track] : 0; }
  void setTrackEraser(unsigned track, unsigned erases) {
    if (track < kMaxTracks) trackErasers_[track] = erases;
  }
  void resetTrackErasers() { trackErasers_ = {}; }

  unsigned getPageButtonState(unsigned button) const { return isPageButton(button) ? pageButtonStates_[button] : 0; }
  void setPageButtonState(unsigned button, unsigned state) {
    if (isPageButton(button)) pageButtonStates_[button] = state;
  }

  unsigned getNumPageRemotes() const { return unsigned(std::max(sizeOf(knobPages), sizeOf(buttonPages))); }
  // Past the end: the last one. Null without pages.
  PageRemote* getKnobPageRemote(unsigned page) const { return pageOf(knobPages, page); }
  PageRemote* getButtonPageRemote(unsigned page) const { return pageOf(buttonPages, page); }

  Ref<quarlo_base::ArrayList> knobPages, buttonPages;  // of PageRemote

 private:
  bool isPageButton(unsigned button) const {
    if (button < pageButtonStates_.size()) return true;
    error("ModuleRemoteInfo.getPageButtonState invalid index: %u\n", button);
    return false;
  }
  static size_t sizeOf(const quarlo_base::ArrayList* pages) { return pages ? pages->size() : 0; }
  static PageRemote* pageOf(const quarlo_base::ArrayList* pages, size_t page) {
    return sizeOf(pages) ? pages->get<PageRemote>(std::min(page, pages->size() - 1)) : nullptr;
  }

  std::array<unsigned, kMaxTracks> trackErasers_{};
  std::array<unsigned, 9> pageButtonStates_{};
};

}  // namespace quarlo_model

/*
 * Shows a plug-in's own X11 editor and carries values between it and the unit. openLv2View() finds
 * the editor's code and makes an Lv2View, whose instantiate() starts it inside the given window.
 * From then on idle() must be called again and again: it sends changed controls and the plug-in's
 * messages to the editor and lets it do its own work. In the other direction the editor calls
 * takeFromEditor(), which edits a parameter or passes a message on.
 */
#include "platform/units/lv2/lv2_view.h"

#include <dlfcn.h>
#include <lv2/data-access/data-access.h>
#include <lv2/instance-access/instance-access.h>
#include <lv2/options/options.h>
#include <lv2/patch/patch.h>
#include <lv2/ui/ui.h>

#include <array>
#include <cmath>
#include <cstring>
#include <utility>

namespace platform {

namespace {

// Asks the library for its descriptors by number until it gives null, and takes the one with the
// editor's URI. Null if the library, its function or the editor is missing.
const LV2UI_Descriptor* codeOfEditor(const Lv2Editor& editor) {
  void* library = dlopen(editor.binary.c_str(), RTLD_NOW | RTLD_LOCAL);  // for good: few toolkits bear being unloaded
  const auto listed = library ? LV2UI_DescriptorFunction(dlsym(library, "lv2ui_descriptor")) : nullptr;
  for (uint32_t i = 0; listed && listed(i); ++i)
    if (editor.uri == listed(i)->URI) return listed(i);
  return nullptr;
}

class Lv2View final : public UnitView {
 public:
  // NAN equals nothing, so the first showControls() sends every control.
  Lv2View(const LV2UI_Descriptor& code, const Lv2Viewed& viewed, Place place)
      : code_(code), viewed_(viewed), place_(std::move(place)), shown_(viewed.ports.size(), NAN) {}
  ~Lv2View() override {
    // Also ends the watching when instantiate() failed and there is no handle to clean up.
    viewed_.events.setWatched(false);
    if (handle_) code_.cleanup(handle_);
  }
  bool instantiate(const std::string& bundle);
  bool idle() override;

 private:
  static constexpr uint32_t kPlainFloat = 0;  // the protocol of control ports

  void showControls();
  void takeFromEditor(uint32_t index, uint32_t size, uint32_t protocol, const void* data);
  bool setsAProperty(const LV2_Atom&);

  // Lies in the library, which is never closed, so the reference holds.
  const LV2UI_Descriptor& code_;
  const Lv2Viewed viewed_;
  const Place place_;
  std::vector<float> shown_;  // by port
  // viewed_ must be declared above this and the features, as their initializers read it.
  const LV2_URID eventTransfer_ = viewed_.urids(LV2_ATOM__eventTransfer);

  // Lets the editor ask the plug-in's own code for extensions, beside the instance itself that it
  // gets below.
  LV2_Extension_Data_Feature dataAccess_{lilv_instance_get_descriptor(viewed_.instance)->extension_data};
  LV2UI_Resize resize_{this, [](void* self, int width, int height) {
                         static_cast<Lv2View*>(self)->place_.resize(width, height);
                         return 0;
                       }};
  // Translates a port's symbol into its index, so that an editor needn't have the indices built
  // in.
  LV2UI_Port_Map portMap_{this, [](void* self, const char* symbol) {
                            const auto ports = static_cast<Lv2View*>(self)->viewed_.ports;
                            const auto port = std::ranges::find(ports, symbol, &Lv2Port::symbol);
                            return port == ports.end() ? LV2UI_INVALID_PORT_INDEX : port->index;
                          }};
  // These point into this object, so a view mustn't be moved once its editor has started.
  const std::array<LV2_Feature, 9> features_{{{LV2_URID__map, &viewed_.urids.map},
                                              {LV2_URID__unmap, &viewed_.urids.unmap},
                                              {LV2_OPTIONS__options, const_cast<void*>(viewed_.options)},
                                              {LV2_INSTANCE_ACCESS_URI, lilv_instance_get_handle(viewed_.instance)},
                                              {LV2_DATA_ACCESS_URI, &dataAccess_},
                                              {LV2_UI__parent, reinterpret_cast<void*>(place_.window)},
                                              {LV2_UI__resize, &resize_},
                                              {LV2_UI__portMap, &portMap_},
                                              {LV2_UI__idleInterface, nullptr}}};
  // The tenth entry stays null and ends the list.
  std::array<const LV2_Feature*, 10> featureList_{};

  LV2UI_Handle handle_ = nullptr;
  const LV2UI_Idle_Interface* idler_ = nullptr;
};

bool Lv2View::instantiate(const std::string& bundle) {
  const auto write = [](void* self, uint32_t index, uint32_t size, uint32_t protocol, const void* data) {
    static_cast<Lv2View*>(self)->takeFromEditor(index, size, protocol, data);
  };
  for (size_t i = 0; i < features_.size(); ++i) featureList_[i] = &features_[i];
  // Before the editor starts, so that run() fills the meters from its next block on.
  viewed_.events.setWatched(true);
  LV2UI_Widget widget = nullptr;
  // The editor may already write from inside this call, while handle_ is still null;
  // takeFromEditor() doesn't use it.
  handle_ = code_.instantiate(&code_, viewed_.uri.c_str(), bundle.c_str(), write, this, &widget, featureList_.data());
  if (!handle_) return false;
  if (code_.extension_data)
    idler_ = static_cast<const LV2UI_Idle_Interface*>(code_.extension_data(LV2_UI__idleInterface));
  // Gives the editor all current values at once, without waiting for the first idle().
  showControls();
  return true;
}

bool Lv2View::idle() {
  showControls();
  viewed_.events.readForEditor([this](uint32_t index, uint32_t size, const void* atom) {
    if (code_.port_event) code_.port_event(handle_, index, size, eventTransfer_, atom);
  });
  // False once the editor says by a nonzero result that it has been closed. One without an idle
  // interface never says so.
  return !idler_ || idler_->idle(handle_) == 0;
}

void Lv2View::showControls() {
  for (const Lv2Port& port : viewed_.ports) {
    if (port.type != Lv2Port::kControl || !code_.port_event) continue;
    // An input shows what the unit holds, which may be newer than the last run; an output shows
    // what run() last stored.
    const float value = port.isInput ? viewed_.unit.param(port.index) : viewed_.meters[port.index].load();
    if (value != std::exchange(shown_[port.index], value))
      code_.port_event(handle_, port.index, sizeof value, kPlainFloat, &value);
  }
}

void Lv2View::takeFromEditor(uint32_t index, uint32_t size, uint32_t protocol, const void* data) {
  // Indices come from the editor's code, and only inputs may be set.
  if (index >= viewed_.ports.size() || !viewed_.ports[index].isInput) return;
  if (protocol == kPlainFloat && size == sizeof(float)) {
    // Noted as shown first, so that showControls() doesn't send the editor its own value back. If
    // the unit ends up with another value, that one is sent.
    std::memcpy(&shown_[index], data, size);
    viewed_.unit.editParam(index, shown_[index]);
  } else if (protocol == eventTransfer_ && size >= sizeof(LV2_Atom)) {
    const auto& atom = *static_cast<const LV2_Atom*>(data);
    // atom.size counts only what follows the header of 8 bytes: of 24 bytes written, it may claim
    // 16 at most.
    if (atom.size > size - sizeof atom) return;
    // Only a message that could be sent counts as an edit.
    if (viewed_.events.sendFromEditor(index, atom) && setsAProperty(atom)) viewed_.unit.countEdit();
  }
}

// Such as the file of a sample. Other messages only ask, or say that the editor is there.
bool Lv2View::setsAProperty(const LV2_Atom& atom) {
  // The size is checked before otype is read, which lies in the body.
  if (atom.type != viewed_.urids(LV2_ATOM__Object) || atom.size < sizeof(LV2_Atom_Object_Body)) return false;
  const LV2_URID kind = reinterpret_cast<const LV2_Atom_Object&>(atom).body.otype;
  return kind == viewed_.urids(LV2_PATCH__Set) || kind == viewed_.urids(LV2_PATCH__Put);
}

}  // namespace

std::unique_ptr<UnitView> openLv2View(const Lv2Editor& editor, const Lv2Viewed& viewed, UnitView::Place place) {
  const LV2UI_Descriptor* code = codeOfEditor(editor);
  if (!code) return nullptr;
  auto view = std::make_unique<Lv2View>(*code, viewed, std::move(place));
  // The view is destroyed on this way out, which ends the watching again.
  if (!view->instantiate(editor.bundle)) return nullptr;
  return view;
}

}  // namespace platform

#pragma once
#include <functional>
#include <string>

#include "platform/ui/view.h"

namespace ui {

struct ViewClass {
  std::function<Ref<View>(Rect frame)> make;
  Size size;  // when the interface file gives none
};

// The classes that interface files may name. The plain controls are there from the start.
void addViewClass(const std::string& name, ViewClass);
const ViewClass* viewClass(const std::string& name);  // null when unknown

template <class T>
void addViewClass(const std::string& name, Size size) {
  addViewClass(name, {[](Rect frame) -> Ref<View> {
                        auto view = ui::make<T>(frame);  // some look at their shape once
                        view->setFrame(frame);
                        return view;
                      },
                      size});
}

}  // namespace ui

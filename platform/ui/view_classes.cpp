/*
 * Maps class names to a maker and a default size, so that views can be created from text. The
 * plain controls fill the table on its first use, and later registrations join or replace them.
 */
#include "platform/ui/view_classes.h"

#include <map>

#include "platform/ui/box.h"
#include "platform/ui/buttons.h"
#include "platform/ui/color_well.h"
#include "platform/ui/indicators.h"
#include "platform/ui/outline_view.h"
#include "platform/ui/panel.h"
#include "platform/ui/pop_up_button.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/tab_view.h"
#include "platform/ui/text_field.h"

namespace ui {
namespace {

template <class T>
ViewClass of(Size size) {
  // The frame goes through the virtual setFrame on the finished object, so a class that overrides
  // it sees its first shape too.
  return {[](Rect frame) -> Ref<View> {
            auto view = make<T>();
            view->setFrame(frame);
            return view;
          },
          size};
}

std::map<std::string, ViewClass>& classes() {
  // Built on the first call, so a registration from another static initialiser finds it ready.
  static std::map<std::string, ViewClass> all{
      {"View", of<View>({})},
      {"Box", of<Box>({})},
      {"Panel", of<Panel>({})},
      {"ScrollView", of<ScrollView>({200, 200})},
      {"OutlineView", of<OutlineView>({200, 200})},
      {"TabView", of<TabView>({300, 200})},
      {"PushButton", of<PushButton>({90, 24})},
      {"CheckBox", of<CheckBox>({160, 20})},
      {"PopUpButton", of<PopUpButton>({150, 24})},
      {"ColorWell", of<ColorWell>({52, 24})},
      {"TextField", of<TextField>({150, 22})},
      {"TextView", of<TextView>({200, 80})},
      {"ProgressBar", of<ProgressBar>({200, 12})},
      {"ImageView", of<ImageView>({64, 64})},
  };
  return all;
}

}  // namespace

void addViewClass(const std::string& name, ViewClass made) { classes()[name] = std::move(made); }

const ViewClass* viewClass(const std::string& name) {
  // The pointer stays good while classes are added, as map nodes don't move; registering the same
  // name again changes what it points at.
  const auto found = classes().find(name);
  return found == classes().end() ? nullptr : &found->second;
}

}  // namespace ui

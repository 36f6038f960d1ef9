#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/ui/geometry.h"
#include "platform/ui/menus.h"
#include "platform/ui/view.h"

namespace ui {

class TextControl;

// The platform side of one window. Qt has one; tests have one that notes what it was asked.
class Surface {
 public:
  virtual ~Surface() = default;
  virtual void show() = 0;
  virtual void hide() = 0;
  virtual bool visible() const = 0;
  virtual void setTitle(const std::string&) = 0;
  virtual void setSize(Size) = 0;
  virtual void setMinSize(Size) = 0;
  virtual void setResizable(bool) = 0;
  virtual Point position() const = 0;
  virtual void setPosition(Point) = 0;
  virtual void setMenuBar(std::vector<MenuEntry>, std::function<void(int tag)> chosen) = 0;
  virtual void setEdited(bool) = 0;
  virtual void needsDisplay() = 0;  // call Window::drawDirty soon
  virtual void popUpMenu(std::vector<MenuEntry>, Point inWindow, std::function<void(std::vector<int>)> chosen) = 0;
  virtual DragOp drag(View& source, Pasteboard, Ref<Image>, Point imageInWindow, DragOp inside, DragOp outside) = 0;
  virtual void edit(TextControl*, const Point* click) = 0;  // without a click all is selected; none: the editor goes
  virtual void textReplaced(TextControl&) = 0;              // from outside the editor
  virtual void runModal() = 0;                              // until endModal
  virtual void endModal() = 0;
  virtual Ref<Image> picture() = 0;

  // Of a window inside one of another program
  virtual std::optional<Size> hostSize() const { return {}; }  // none: that window can't be seen
  virtual void passKeyToHost() {}                              // the one that is being handled
  virtual void leaveHost() {}                                  // which may destroy its own then
};

}  // namespace ui

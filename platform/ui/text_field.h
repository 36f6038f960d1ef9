#pragma once
#include <functional>
#include <string>
#include <vector>

#include "platform/ui/widget.h"

namespace ui {

// Text that the user may edit. While it is edited an editor of the platform lies over it.
class TextControl : public Widget {
 public:
  explicit TextControl(Rect frame = {});

  std::string text() const { return text_; }  // what is typed so far, while it is edited
  void setText(std::string);
  std::function<void()> textChanged;  // at each change by the user; `action` comes at Return or when the field is left
  void setEditable(bool);
  bool editable() const { return editable_; }
  bool isEditing() const { return editing_; }
  void setFont(FontAttrs);
  const FontAttrs& font() const { return font_; }
  void setDrawsBackground(bool);
  void setBackgroundColor(Color);
  Color backgroundColor() const { return color_; }
  void selectAll();  // begins editing with all text selected
  virtual bool multiLine() const { return false; }
  Rect textRect() const;  // where the editor lies

  bool acceptsFirstResponder() const override { return editable_ && enabled(); }
  bool becomeFirstResponder() override;
  bool resignFirstResponder() override;
  bool holdsTyping() const override { return editing_; }
  void setEnabled(bool) override;
  void mouseDown(const Event&) override;
  bool setFileValue(std::string_view key, std::string_view value) override;  // text, size, align, editable, plain

  // From the editor
  void typed(std::string text);
  void finished(char32_t key, bool backwards = false);  // Return, Tab, Escape (puts the old text back) or 0

 protected:
  void giveUpKeyboard();
  std::string text_, before_;
  FontAttrs font_;
  Color color_;
  bool editable_ = true, editing_ = false, background_ = true;
};

class TextField : public TextControl {
 public:
  enum class Align { Left, Centre, Right };
  using TextControl::TextControl;

  void setAlign(Align);
  Align align() const { return align_; }
  void setPlaceholder(std::string);
  void drawRect(Canvas&, Rect) override;
  bool setFileValue(std::string_view key, std::string_view value) override;

 private:
  Align align_ = Align::Left;
  std::string placeholder_;
};

// At most `width` wide, broken at blanks and line ends.
std::vector<std::string> brokenLines(std::string_view text, double width, const FontAttrs&);

// Several lines, broken at words.
class TextView : public TextControl {
 public:
  using TextControl::TextControl;
  bool multiLine() const override { return true; }
  void fitHeight();  // to all of the text; for one inside a scroll view
  void drawRect(Canvas&, Rect) override;
};

}  // namespace ui

#pragma once
#include <QWidget>

#include "platform/ui/tenant.h"
#include "platform/ui/text_field.h"

class QLineEdit;
class QPlainTextEdit;

namespace ui {

// Lies over the text control that is being edited, and looks like it.
class FieldEditor : public QWidget {
 public:
  FieldEditor(const Ref<TextControl>&, QWidget* parent);

  Ref<TextControl> control() const { return control_.lock(); }
  void place(QRect);  // hides itself while the control is scrolled out of sight
  void begin(const QPoint* click);
  void replaceText();

 protected:
  bool eventFilter(QObject*, QEvent*) override;
  void resizeEvent(QResizeEvent*) override;

 private:
  QWidget* input() const;
  void showColors(const TextControl&);
  const std::shared_ptr<Tenant> tenant_ = Tenant::current();
  std::weak_ptr<TextControl> control_;
  QLineEdit* line_ = nullptr;
  QPlainTextEdit* lines_ = nullptr;
  bool replacing_ = false;
};

}  // namespace ui

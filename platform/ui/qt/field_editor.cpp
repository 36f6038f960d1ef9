/*
 * Puts a Qt input over a text control and passes typing and closing keys on to it. Exactly one of
 * line_ and lines_ is set, by whether the control has many lines, and input() gives whichever it
 * is. The control is held weakly, so callbacks ask for it anew and do nothing once it is gone.
 * They also enter the tenant that was current when the editor was made, since Qt calls them from
 * its own event loop.
 */
#include "platform/ui/qt/field_editor.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTextDocument>

#include "platform/ui/qt/qt_canvas.h"
#include "platform/ui/qt/qt_text.h"
#include "platform/ui/theme.h"

namespace ui {

FieldEditor::FieldEditor(const Ref<TextControl>& control, QWidget* parent) : QWidget(parent), control_(control) {
  if (control->multiLine()) {
    lines_ = new QPlainTextEdit(this);
    lines_->setFrameStyle(0);
    lines_->document()->setDocumentMargin(0);
    lines_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(lines_, &QPlainTextEdit::textChanged, this, [this] {
      const TenantScope scope(tenant_);
      // textChanged also fires when the program sets the text. Without replacing_ the control
      // would get its own text back as if typed.
      if (const auto field = this->control(); field && !replacing_) field->typed(lines_->toPlainText().toStdString());
    });
  } else {
    line_ = new QLineEdit(this);
    line_->setFrame(false);
    line_->setTextMargins(-2, 0, -2, 0);  // Qt's own margin, so that the text doesn't jump
    const auto align = as<TextField>(*control).align();
    line_->setAlignment(align == TextField::Align::Left     ? Qt::AlignLeft
                        : align == TextField::Align::Centre ? Qt::AlignHCenter
                                                            : Qt::AlignRight);
    // textEdited fires for the user's edits only, so replacing_ isn't needed here.
    connect(line_, &QLineEdit::textEdited, this, [this](const QString& text) {
      const TenantScope scope(tenant_);
      const auto field = this->control();
      if (!field) return;
      field->typed(text.toStdString());
      showColors(*field);  // it may show a mistake
    });
  }
  showColors(*control);
  input()->setFont(qtFont(control->font()).font);
  // The inner widget has the focus and gets the keys, so they must be caught there, before it
  // handles them.
  input()->installEventFilter(this);
  setFocusProxy(input());
  replaceText();
}

QWidget* FieldEditor::input() const { return line_ ? static_cast<QWidget*>(line_) : lines_; }

void FieldEditor::showColors(const TextControl& control) {
  QPalette colors;
  colors.setColor(QPalette::Text, toQt(control.font().color));
  colors.setColor(QPalette::Base, toQt(control.backgroundColor()));
  colors.setColor(QPalette::Highlight, toQt(theme::kSelection));
  colors.setColor(QPalette::HighlightedText, toQt(theme::kText));
  input()->setPalette(colors);
}

void FieldEditor::resizeEvent(QResizeEvent*) { input()->setGeometry(rect()); }

void FieldEditor::place(QRect area) {
  if (area != geometry()) setGeometry(area);
  // The two are equal just when something must change: an empty area but visible, or a real area
  // but hidden.
  if (area.isEmpty() == isVisible()) setVisible(!area.isEmpty());
}

void FieldEditor::replaceText() {
  const auto field = control();
  if (!field) return;
  replacing_ = true;
  if (line_)
    line_->setText(toQt(field->text()));
  else
    lines_->setPlainText(toQt(field->text()));
  replacing_ = false;
}

void FieldEditor::begin(const QPoint* click) {
  input()->setFocus(Qt::OtherFocusReason);
  if (line_) {
    // click is in the parent's coordinates, so it is mapped twice: into this widget, then into the
    // input. Without a click everything is selected, and typing replaces it.
    if (click)
      line_->setCursorPosition(line_->cursorPositionAt(line_->mapFromParent(mapFromParent(*click))));
    else
      line_->selectAll();
  } else if (click) {
    lines_->setTextCursor(lines_->cursorForPosition(lines_->mapFromParent(mapFromParent(*click))));
  } else {
    lines_->selectAll();
  }
}

bool FieldEditor::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() != QEvent::KeyPress) return QWidget::eventFilter(watched, event);
  const TenantScope scope(tenant_);
  const auto field = control();
  if (!field) return QWidget::eventFilter(watched, event);
  const auto& key = *static_cast<QKeyEvent*>(event);
  switch (key.key()) {
    case Qt::Key_Escape:
      // Returning true keeps the key from Qt, which would otherwise move the focus on Tab by
      // itself. field is a strong reference, so the control outlives the call even if finishing
      // drops it elsewhere.
      field->finished(Escape);
      return true;
    case Qt::Key_Tab:
      field->finished(Tab);
      return true;
    case Qt::Key_Backtab:
      field->finished(Tab, true);
      return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
      if (!line_) break;  // a new line
      field->finished(Return);
      return true;
  }
  return QWidget::eventFilter(watched, event);
}

}  // namespace ui

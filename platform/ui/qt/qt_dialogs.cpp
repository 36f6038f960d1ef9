/*
 * Shows Qt's modal dialogs for opening, saving and alerts, and one colour panel that stays open
 * beside the work. A modal call builds its dialog on the stack, picks an owner or puts the dialog
 * in front of a host's frame, and blocks until the user is done; the answer is plain paths or the
 * index of a button. The colour panel outlives the call that opens it and answers through a
 * callback.
 */
#include <QApplication>
#include <QColorDialog>
#include <QFileDialog>
#include <QFileInfo>
#include <QGridLayout>
#include <QLineEdit>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QValidator>
#include <map>

#include "platform/ui/app.h"
#include "platform/ui/color_well.h"
#include "platform/ui/file_dialogs.h"
#include "platform/ui/qt/qt_canvas.h"
#include "platform/ui/qt/qt_surface.h"
#include "platform/ui/qt/qt_text.h"

namespace ui {
namespace {

// Makes a name filter in Qt's form: "wav" and "aif" become "(*.wav *.aif)". Without extensions the
// filter is empty, not a pair of brackets.
QString filterFor(const std::vector<std::string>& extensions) {
  QStringList patterns;
  for (const std::string& extension : extensions) patterns << "*." + toQt(extension);
  return patterns.isEmpty() ? QString() : "(" + patterns.join(' ') + ")";
}

// A window inside a host's can own no dialog: there it is kept in front of the host's frame.
QWidget* dialogOwner() {
  QWidget* active = QApplication::activeWindow();
  return active && isInsideHost(*active) ? nullptr : active;
}

void stayInFrontOfHost(QWidget& dialog) {
  const QWidget* active = QApplication::activeWindow();
  if (!active || !isInsideHost(*active)) return;
  // Makes the native window now. Before that windowHandle() is null and could take no transient
  // parent.
  dialog.winId();
  dialog.windowHandle()->setTransientParent(frameAround(*active));
}

// Qt's own dialog, not the desktop's: it looks the same everywhere and takes an accessory view.
std::vector<std::string> run(QFileDialog& dialog) {
  const ModalScope scope;
  dialog.setOption(QFileDialog::DontUseNativeDialog);
  stayInFrontOfHost(dialog);
  std::vector<std::string> chosen;
  // Cancel leaves the list empty, and the callers read that as no choice.
  if (dialog.exec() == QDialog::Accepted)
    for (const QString& path : dialog.selectedFiles()) chosen.push_back(path.toStdString());
  return chosen;
}

// Qt takes any point in a name for the beginning of its extension. It asks about the file that will be written.
class SaveDialog final : public QFileDialog {
 public:
  SaveDialog(const QString& title, const QString& folder, const QString& extension)
      : QFileDialog(dialogOwner(), title, folder, "(*" + extension + ")"), extension_(extension) {}

 private:
  // Completes the name before the base class checks it, so that its question about overwriting
  // concerns the final file. With ".wav", "take.1" becomes "take.1.wav", while "TAKE.WAV" stays as
  // it is. A folder is left alone, so that accepting it can still lead into it.
  void accept() override {
    auto* field = findChild<QLineEdit*>("fileNameEdit");
    // Without the field the name is empty, and the condition below fails before the field is used.
    const QString name = field ? field->text() : "";
    const QStringList typed = selectedFiles();
    if (!name.isEmpty() && !name.endsWith(extension_, Qt::CaseInsensitive) && !typed.isEmpty() &&
        !QFileInfo(typed.first()).isDir())
      field->setText(name + extension_);
    QFileDialog::accept();
  }
  const QString extension_;
};

// Qt takes a text with quotes for a list of names.
class NoQuotes final : public QValidator {
 public:
  using QValidator::QValidator;
  // Drops the quotes instead of refusing the text. The cursor moves first, as the count needs the
  // old text: at 4 in a"b"c it has two quotes before it and goes to 2, still in front of the c.
  State validate(QString& name, int& cursor) const override {
    cursor -= int(name.left(cursor).count('"'));
    name.remove('"');
    return Acceptable;
  }
};

// Turns null by itself when the panel is deleted, on closing or together with its owner.
QPointer<QColorDialog> colorPanel;

}  // namespace

std::vector<std::string> openFiles(std::string title, std::vector<std::string> extensions, std::string folder,
                                   bool several) {
  // Remembers, until the process ends, where files were last chosen for each pair of title and
  // starting folder. If that folder is gone, the caller's is used; a cancelled dialog changes
  // nothing.
  static std::map<std::pair<std::string, std::string>, QDir> chosenFrom;
  const auto last = chosenFrom.find({title, folder});
  QFileDialog dialog(dialogOwner(), toQt(title),
                     last != chosenFrom.end() && last->second.exists() ? last->second.path() : toQt(folder),
                     filterFor(extensions));
  dialog.setFileMode(several ? QFileDialog::ExistingFiles : QFileDialog::ExistingFile);
  const auto chosen = run(dialog);
  if (!chosen.empty()) chosenFrom.insert_or_assign({title, folder}, QFileInfo(toQt(chosen.front())).dir());
  return chosen;
}

std::string saveFile(std::string title, std::string name, std::string extension, std::string folder,
                     Ref<View> accessory) {
  SaveDialog dialog(toQt(title), toQt(folder), "." + toQt(extension));
  dialog.setOption(QFileDialog::DontUseNativeDialog);  // before the layout is touched
  dialog.setAcceptMode(QFileDialog::AcceptSave);
  if (auto* field = dialog.findChild<QLineEdit*>("fileNameEdit")) field->setValidator(new NoQuotes(field));
  dialog.selectFile(toQt(name));
  // Declared after the dialog, so this reference is let go before the dialog is destroyed.
  Ref<Window> inside;
  if (auto* grid = qobject_cast<QGridLayout*>(dialog.layout()); grid && accessory) {
    const Size size = accessory->frame().size();
    inside = make<Window>(size);
    auto surface = std::make_unique<QtSurface>(*inside, QtSurface::Kind::Child, size);
    surface->widget().setFixedSize(int(size.w), int(size.h));
    // A new row below the dialog's own, across all columns. The widget has to be added before the
    // surface is moved into the window.
    grid->addWidget(&surface->widget(), grid->rowCount(), 0, 1, -1, Qt::AlignHCenter);
    inside->setSurface(std::move(surface));
    inside->setContentView(accessory);
  }
  const auto chosen = run(dialog);
  // Takes the caller's view out again before the window that held it goes.
  if (inside) inside->setContentView(nullptr);
  return chosen.empty() ? "" : chosen[0];
}

// Returns the index of the pressed button. The first one answers to Return and the last to Escape:
// with Save, Discard and Cancel these give 0 and 2. If no button matches, the last one counts.
int showAlert(std::string title, std::string text, std::vector<std::string> buttons) {
  const ModalScope scope;
  QMessageBox box(dialogOwner());
  box.setWindowTitle(toQt(title));
  box.setText(toQt(title));
  box.setInformativeText(toQt(text));
  box.setTextFormat(Qt::PlainText);  // names of files are no markup
  // front() and back() below need at least one button.
  if (buttons.empty()) buttons = {"OK"};
  std::vector<QPushButton*> made;
  for (const std::string& button : buttons) made.push_back(box.addButton(toQt(button), QMessageBox::AcceptRole));
  box.setDefaultButton(made.front());
  box.setEscapeButton(made.back());
  stayInFrontOfHost(box);
  box.exec();
  for (size_t i = 0; i < made.size(); ++i)
    if (box.clickedButton() == made[i]) return int(i);
  return int(made.size()) - 1;
}

// The colour is told while it is chosen; Cancel tells the one from before.
void openColorPanel(Color color, std::function<void(Color)> changed) {
  QWidget* owner = dialogOwner();  // behind a modal one it could be neither seen nor used
  // A panel with another owner is made anew, unless the panel itself is the active window; then it
  // is used again. Deleting it clears the pointer, which leads into the next branch.
  if (colorPanel && colorPanel != owner && colorPanel->parentWidget() != owner) delete colorPanel;
  if (!colorPanel) {
    colorPanel = new QColorDialog(owner);
    colorPanel->setOptions(QColorDialog::DontUseNativeDialog);
    colorPanel->setAttribute(Qt::WA_DeleteOnClose);
  }
  // The former listeners go before the colour is set, so they don't hear of the new caller's
  // colour. The new ones are connected after it, so they aren't told what they have just passed
  // in.
  for (const char* told : {SIGNAL(currentColorChanged(QColor)), SIGNAL(rejected())}) colorPanel->disconnect(told);
  colorPanel->setCurrentColor(toQt(color));
  const auto tell = Tenant::bind(std::move(changed));
  QObject::connect(colorPanel, &QColorDialog::currentColorChanged, colorPanel, [tell](const QColor& c) {
    tell(Color{float(c.redF()), float(c.greenF()), float(c.blueF()), float(c.alphaF())});
  });
  QObject::connect(colorPanel, &QDialog::rejected, colorPanel, [tell, color] { tell(color); });
  stayInFrontOfHost(*colorPanel);
  colorPanel->show();
  colorPanel->raise();
}

void closeColorPanel() {
  // Accepting sends no rejected(), so the chosen colour stays. It also deletes the panel, because
  // of WA_DeleteOnClose.
  if (colorPanel) colorPanel->accept();
}

}  // namespace ui

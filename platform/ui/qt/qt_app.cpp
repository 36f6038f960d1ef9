#include <QApplication>
#include <QDesktopServices>
#include <QPalette>
#include <QStyleFactory>
#include <QTimer>
#include <QUrl>
#include <clocale>

#include "platform/ui/app.h"
#include "platform/ui/qt/qt_canvas.h"
#include "platform/ui/qt/qt_text.h"
#include "platform/ui/theme.h"
#include "platform/ui/timer_queue.h"

namespace ui {
namespace {

QTimer* alarm = nullptr;

void rearm() {
  const std::optional<double> wait = TimerQueue::wait();
  if (wait)
    alarm->start(int(*wait * 1000 + 0.999));
  else
    alarm->stop();
}

QPalette palette() {
  const QColor panel = toQt(theme::kPanel), field = toQt(theme::kField), face = toQt(theme::kFace);
  const QColor text = toQt(theme::kText), faint = toQt(theme::kFaint), on = toQt(theme::kSelection);
  QPalette colors(text, face, face.lighter(130), toQt(theme::kEdge), face.darker(130), text, text, field, panel);
  colors.setColor(QPalette::Highlight, on);
  colors.setColor(QPalette::HighlightedText, text);
  colors.setColor(QPalette::PlaceholderText, faint);
  colors.setColor(QPalette::ToolTipBase, toQt(theme::kEdge));
  colors.setColor(QPalette::ToolTipText, text);
  for (const auto role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText})
    colors.setColor(QPalette::Disabled, role, faint);
  return colors;
}

// Once a process, whoever made the application object.
void setUp() {
  std::setlocale(LC_NUMERIC, "C");  // Qt switched it to the user's: "0,50" in texts and files
  setTextMeasure(qtTextSize);
  alarm = new QTimer(qApp);
  alarm->setSingleShot(true);
  alarm->setTimerType(Qt::PreciseTimer);
  QObject::connect(alarm, &QTimer::timeout, [] { TimerQueue::fireDue(); });
  TimerQueue::changed = rearm;
  rearm();
}

}  // namespace

void App::start(int& argc, char** argv) {
  if (alarm) return;
  QApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
  new QApplication(argc, argv);  // lives as long as the process
  QApplication::setStyle(QStyleFactory::create("Fusion"));
  QApplication::setPalette(palette());
  QApplication::setFont(qtFont(theme::font()).font);
  QApplication::setQuitOnLastWindowClosed(false);
  setUp();
}

// The host's own application object, if it has one, keeps its style.
void App::startInHost() {
  if (alarm) return;
  if (QCoreApplication::instance()) return setUp();
  static char name[] = "plugin", platform[] = "-platform", xcb[] = "xcb";
  static char* argv[] = {name, platform, xcb, nullptr};
  static int argc = 3;
  start(argc, argv);
}

bool App::running() { return alarm; }
int App::run() { return QApplication::exec(); }
void App::quit(int code) { QApplication::exit(code); }
void App::pump() { QApplication::processEvents(); }
void App::later(std::function<void()> call) { QTimer::singleShot(0, qApp, std::move(call)); }
void App::openUrl(const std::string& url) { QDesktopServices::openUrl(QUrl::fromUserInput(toQt(url))); }
void App::beep() { QApplication::beep(); }

}  // namespace ui

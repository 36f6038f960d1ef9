/*
 * Ties the toolkit to Qt's application and event loop. A single one-shot timer, alarm, serves the
 * whole TimerQueue: a change in the queue rearms it for the next wait, and its timeout fires what
 * is due. App::start makes the application and then joins it, while a host with an application of
 * its own needs joinApplication alone. That alarm exists is also what App::running reports.
 */
#include "platform/ui/qt/qt_app.h"

#include <QApplication>
#include <QDesktopServices>
#include <QPalette>
#include <QScreen>
#include <QStyleFactory>
#include <QTimer>
#include <QUrl>
#include <clocale>
#include <mutex>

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
  // Qt takes these in the order window text, button, light, dark, mid, text, bright text, base,
  // window.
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

}  // namespace

void joinApplication() {
  // A second call would make a second timer, so it does nothing.
  if (alarm) return;
  setTextMeasure(qtTextSize);
  alarm = new QTimer(qApp);
  alarm->setSingleShot(true);
  alarm->setTimerType(Qt::PreciseTimer);
  QObject::connect(alarm, &QTimer::timeout, [] { TimerQueue::fireDue(); });
  TimerQueue::changed = rearm;
  // Timers may have been queued before there was an alarm.
  rearm();
}

void makeApplication(int& argc, char** argv) {
  // Qt heeds this only before the application object exists. PassThrough keeps scales such as 1.5
  // as they are.
  QApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
  // Qt keeps references to argc and argv, so both must live as long as the application.
  new QApplication(argc, argv);
  QApplication::setStyle(QStyleFactory::create("Fusion"));
  QApplication::setPalette(palette());
  QApplication::setFont(qtFont(theme::font()).font);
  QApplication::setQuitOnLastWindowClosed(false);
}

void App::start(int& argc, char** argv) {
  if (running()) return;
  makeApplication(argc, argv);
  std::setlocale(LC_NUMERIC, "C");  // Qt switched it to the user's: "0,50" in texts and files
  joinApplication();
}

bool App::running() { return alarm; }
int App::run() { return QApplication::exec(); }
void App::quit(int code) { QApplication::exit(code); }
void App::pump() { QApplication::processEvents(); }
void App::onMainThread(std::function<void()> call) {
  // Queued even when called on the main thread: the call runs later from the event loop, never
  // inside the caller.
  QMetaObject::invokeMethod(qApp, std::move(call), Qt::QueuedConnection);
}

// Qt tells nobody but the reader of its warnings.
void App::beforeDisplayLoss(std::function<void()> last) {
  static std::function<void()> call;
  static std::once_flag called;
  static QtMessageHandler print;
  // A message handler is a plain function that can't capture, so what it needs is static. The once
  // flag is there because the loss may be reported by more than one message.
  call = std::move(last);
  print = qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& text) {
    print(type, context, text);
    if (text.contains("connection broke") || text.contains("connection experienced a fatal error"))
      std::call_once(called, call);
  });
}

void App::openUrl(const std::string& url) { QDesktopServices::openUrl(QUrl::fromUserInput(toQt(url))); }

Size App::screenSize() {
  const QSize size = QGuiApplication::primaryScreen()->size();
  return {double(size.width()), double(size.height())};
}

double App::screenScale() { return QGuiApplication::primaryScreen()->devicePixelRatio(); }

}  // namespace ui

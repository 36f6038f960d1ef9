#include <pthread.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include <QApplication>
#include <QDrag>
#include <QThread>
#include <QTimer>
#include <QWidget>
#include <clocale>
#include <future>

#include "platform/ui/guest.h"
#include "platform/ui/qt/inner_drag.h"
#include "platform/ui/qt/qt_app.h"

namespace ui {
namespace {

// Qt would end the process where it finds none.
bool hasDisplay() {
  xcb_connection_t* connection = xcb_connect(nullptr, nullptr);
  const bool connected = !xcb_connection_has_error(connection);
  xcb_disconnect(connection);
  return connected;
}

void makeApplicationBesideHost() {
  static char name[] = "plugin", platform[] = "-platform", xcb[] = "xcb", theme[] = "-platformtheme", no[] = "generic";
  static char* argv[] = {name, platform, xcb, theme, no, nullptr};
  static int argc = int(std::size(argv)) - 1;
  QApplication::setDesktopSettingsAware(false);  // a desktop's theme brings a toolkit, maybe another than the host's
  QApplication::setAttribute(Qt::AA_PluginApplication);
  QApplication::setAttribute(Qt::AA_DisableSessionManager);

  // Else Qt takes over GLib's main loop, which is the host's. There is no other way to say so.
  constexpr const char* kNoGlib = "QT_NO_GLIB";
  const bool wasSaid = std::getenv(kNoGlib);
  if (!wasSaid) setenv(kNoGlib, "1", false);
  const std::string hostLocale = std::setlocale(LC_ALL, nullptr);
  makeApplication(argc, argv);
  std::setlocale(LC_ALL, hostLocale.c_str());
  if (!wasSaid) unsetenv(kNoGlib);
}

// What the thread works with is about to be destroyed by the one that ends the process.
void haltWindowsThread() {
  if (Guest::onWindowsThread()) return;
  const auto halted = std::make_shared<std::promise<void>>();
  const std::future<void> done = halted->get_future();
  Guest::post([halted] {
    halted->set_value();
    for (;;) pause();
  });
  done.wait_for(std::chrono::seconds(1));
}

void startWindowsThread() {
  std::promise<void> made;
  const std::future<void> done = made.get_future();
  std::thread([made = std::move(made)]() mutable {
    pthread_setname_np(pthread_self(), "windows");
    makeApplicationBesideHost();
    made.set_value();
    for (;;) QApplication::exec();
  }).detach();
  done.wait();
  std::atexit(haltWindowsThread);
}

// Whosever it is: the loops lie inside each other, and the outer ones can't end before it.
void endInnermostLoop() {
  QDrag::cancel();
  InnerDrag::cancel();
  if (QWidget* menu = QApplication::activePopupWidget())
    menu->close();
  else if (QWidget* dialog = QApplication::activeModalWidget())
    dialog->close();
}

void endWhenLeft(const std::shared_ptr<Tenant>& tenant, const std::function<void()>& end) {
  constexpr int kAgainAfterMs = 2;
  if (!tenant->busy()) return end();
  endInnermostLoop();
  QTimer::singleShot(kAgainAfterMs, qApp, [tenant, end] { endWhenLeft(tenant, end); });
}

}  // namespace

bool Guest::start() {
  static std::mutex mutex;
  if (const std::lock_guard lock(mutex); !QCoreApplication::instance()) {
    if (!hasDisplay()) return false;
    startWindowsThread();
  }
  // A host may have Qt without widgets, or show its own on a desktop where no window goes into another.
  if (!qobject_cast<QApplication*>(QCoreApplication::instance())) return false;
  if (QGuiApplication::platformName().startsWith("wayland")) return false;
  call(joinApplication);
  return true;
}

bool Guest::onWindowsThread() { return QThread::currentThread() == qApp->thread(); }

void Guest::call(const std::function<void()>& work) {
  if (onWindowsThread()) return work();
  const auto ran = std::make_shared<std::promise<void>>();
  const std::future<void> done = ran->get_future();
  post([&work, ran] {
    work();
    ran->set_value();
  });
  done.wait();
}

void Guest::post(std::function<void()> work) { QMetaObject::invokeMethod(qApp, std::move(work), Qt::QueuedConnection); }

void Guest::evict(std::shared_ptr<Tenant> tenant, std::function<void()> end) {
  if (onWindowsThread()) return endWhenLeft(tenant, end);
  const auto ended = std::make_shared<std::promise<void>>();
  const std::future<void> done = ended->get_future();
  post([=] {
    endWhenLeft(tenant, [end, ended] {
      end();
      ended->set_value();
    });
  });
  done.wait();
}

}  // namespace ui

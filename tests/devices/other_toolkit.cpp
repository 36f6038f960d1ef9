// Functions that another version of Qt defines in its headers: programs made with it export them, without a version.
#include <cstdio>
#include <cstdlib>
#include <string>

namespace {
[[noreturn]] void fail(const char* name) {
  std::fprintf(stderr, "%s of the host's toolkit was called\n", name);
  std::abort();
}
}  // namespace

struct [[gnu::visibility("default")]] QTimer {
  void setSingleShot(bool);
  bool isActive() const;
};
void QTimer::setSingleShot(bool) { fail("QTimer::setSingleShot"); }
bool QTimer::isActive() const { fail("QTimer::isActive"); }

struct [[gnu::visibility("default")]] QByteArray {
  std::string toStdString() const;
};
std::string QByteArray::toStdString() const { fail("QByteArray::toStdString"); }

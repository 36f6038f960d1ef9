/*
 * Describes a file in three texts: its kind, when it was made and when it was last changed.
 */
#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QLocale>
#include <QMimeDatabase>

#include "platform/ui/file_descriptions.h"

namespace ui {

FileDescription describeFile(const std::string& path) {
  const QFileInfo file(QFile::decodeName(path.c_str()));
  const auto inWords = [](const QDateTime& time) {
    const QLocale locale;
    if (!time.isValid()) return std::string();
    return (locale.toString(time.date(), "d MMM yyyy") + ", " + locale.toString(time.time(), QLocale::ShortFormat))
        .toStdString();
  };
  const QMimeType type = QMimeDatabase().mimeTypeForFile(file);
  // Where no time of birth is known, the last change stands in for it.
  const QDateTime born = file.birthTime();
  return {type.isDefault() ? "" : type.comment().toStdString(), inWords(born.isValid() ? born : file.lastModified()),
          inWords(file.lastModified())};
}

}  // namespace ui

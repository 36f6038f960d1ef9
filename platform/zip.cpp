/*
 * Packs files into an archive and unpacks one through minizip, turning every failure into an error
 * code. zipFile() writes one entry after the other to the path of a FileReplacement and commits
 * only after the archive has closed without error. unzip() creates the folder, then hands each
 * entry to extractEntry(), which checks the name and kind before it touches the disk. Its limit is
 * passed along by reference as a budget that shrinks from entry to entry, and the first error ends
 * the unpacking and removes the folder.
 */
#include "platform/zip.h"

#include <minizip/unzip.h>
#include <minizip/zip.h>
#include <sys/stat.h>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <memory>
#include <vector>

#include "platform/files.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

constexpr size_t kBlockSize = 256 * 1024;
// Bit 11 of an entry's flags says that its name is UTF-8. The 3 in the high byte of "made by"
// stands for Unix, so that readers take the upper half of the external attributes as a file mode.
constexpr unsigned long kUtf8Names = 1 << 11, kMadeOnUnix = 3 << 8;

struct CloseFile {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, CloseFile>;

std::error_code errorOf(std::errc kind) { return std::make_error_code(kind); }
// Call it right after the failure, since a later library call may change errno.
std::error_code lastError() { return {errno, std::generic_category()}; }

zip_fileinfo infoOf(const std::string& path) {
  const std::time_t modified = factsOf(path).modified;
  std::tm local{};
  localtime_r(&modified, &local);
  zip_fileinfo info{};
  // minizip counts months from 0 as tm does, but wants the full year: a tm_year of 124 becomes
  // 2024.
  info.tmz_date = {unsigned(local.tm_sec),  unsigned(local.tm_min), unsigned(local.tm_hour),
                   unsigned(local.tm_mday), unsigned(local.tm_mon), unsigned(local.tm_year + 1900)};
  // The mode goes into the upper 16 bits, where extractEntry() looks for it. Each file gets 0644,
  // whatever its own permissions are.
  info.external_fa = (S_IFREG | 0644ul) << 16;
  return info;
}

// The "::" picks minizip's handle type, which the function platform::zipFile would otherwise hide.
std::error_code addFile(::zipFile archive, const std::string& path, const std::string& name) {
  const File file(std::fopen(path.c_str(), "rb"));
  if (!file) return lastError();
  const zip_fileinfo info = infoOf(path);
  // The negative window size asks for raw deflate without a zlib header, as zip entries need it.
  // The last 1 turns on zip64, for files of 4 GiB and more.
  if (zipOpenNewFileInZip4_64(archive, name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
                              Z_DEFAULT_COMPRESSION, 0, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY, nullptr, 0,
                              kMadeOnUnix, kUtf8Names, 1) != ZIP_OK)
    return errorOf(std::errc::io_error);
  std::vector<char> block(kBlockSize);
  bool written = true;
  while (size_t bytes = written ? std::fread(block.data(), 1, block.size(), file.get()) : 0)
    written = zipWriteInFileInZip(archive, block.data(), unsigned(bytes)) == ZIP_OK;
  // fread() gives 0 at the end and on an error alike; only ferror() tells them apart.
  const bool read = !std::ferror(file.get());
  const bool closed = zipCloseFileInZip(archive) == ZIP_OK;
  return read && written && closed ? std::error_code() : errorOf(std::errc::io_error);
}

// Goes by whole parts of the path: "a..b" passes, while "a/../b" is refused although it would end
// up inside.
bool staysInside(const fs::path& name) {
  return !name.empty() && name.is_relative() &&
         std::ranges::none_of(name, [](const fs::path& part) { return part == ".."; });
}

// One entry into the folder; room is what the archive may still fill.
std::error_code extractEntry(unzFile archive, const fs::path& folder, uint64_t& room) {
  unz_file_info64 info{};
  char name[4096];
  if (unzGetCurrentFileInfo64(archive, &info, name, sizeof name - 1, nullptr, 0, nullptr, 0) != UNZ_OK)
    return errorOf(std::errc::bad_message);
  // minizip ends the name with a 0 only if there is room, so a longer one is cut and ended here.
  name[std::min<size_t>(info.size_filename, sizeof name - 1)] = 0;
  const fs::path relative(name), path = folder / relative;
  // 0 is let through because archives made on other systems carry no Unix mode. Links and devices
  // have a kind of their own and are refused.
  const unsigned long kind = info.external_fa >> 16 & S_IFMT;
  if (!staysInside(relative) || (kind != 0 && kind != S_IFREG && kind != S_IFDIR))
    return errorOf(std::errc::operation_not_permitted);

  constexpr uint64_t kCostOfAnEntry = 4096;  // empty files fill a disk as well
  if (room < kCostOfAnEntry) return errorOf(std::errc::file_too_large);
  // With a limit of 10000, a file of 3000 bytes leaves 10000 - 4096 - 3000 = 2904, too little for
  // any further entry.
  room -= kCostOfAnEntry;
  // A name that ends in "/" is a folder.
  if (!relative.has_filename()) return makeFolders(path.string()) ? std::error_code() : errorOf(std::errc::io_error);

  makeFolders(path.parent_path().string());
  // "x" fails if the file exists, so a second entry of the same name is an error and overwrites
  // nothing.
  File file(std::fopen(path.c_str(), "wbx"));
  if (!file) return lastError();
  if (unzOpenCurrentFile(archive) != UNZ_OK) return errorOf(std::errc::bad_message);
  std::vector<char> block(kBlockSize);
  std::error_code error;
  int bytes = 0;
  while (!error && (bytes = unzReadCurrentFile(archive, block.data(), unsigned(block.size()))) > 0) {
    // Counts the bytes that really come out, not the size that the archive claims, and does so
    // before they are written.
    if (uint64_t(bytes) > room)
      error = errorOf(std::errc::file_too_large);
    else if (std::fwrite(block.data(), 1, size_t(bytes), file.get()) != size_t(bytes))
      error = lastError();
    room -= std::min(room, uint64_t(bytes));
  }
  const bool intact = unzCloseCurrentFile(archive) == UNZ_OK && bytes == 0;  // closing compares the checksum
  // Closing writes what is still buffered, so a full disk may show only here. release() keeps File
  // from closing it twice.
  if (std::fclose(file.release()) != 0 && !error) error = lastError();
  if (!error && !intact) error = errorOf(std::errc::bad_message);
  return error;
}

}  // namespace

std::error_code zipFile(const std::string& archive, const std::string& file, const std::string& folder) {
  FileReplacement replacement(archive);
  const ::zipFile zip = zipOpen64(replacement.path().c_str(), APPEND_STATUS_CREATE);
  if (!zip) return lastError();
  std::error_code error = addFile(zip, file, fs::path(file).filename().string());
  const fs::path root(folder);
  if (!folder.empty())
    for (const std::string& path : filesBelow(folder)) {
      if (error) break;
      // For the folder "/a/Songs", the file "/a/Songs/x/1.wav" is named "Songs/x/1.wav".
      error = addFile(zip, path, (root.filename() / fs::path(path).lexically_relative(root)).string());
    }
  // Needed after an error too, as it frees the handle. It also writes the archive's directory, so
  // it must come before the commit.
  if (zipClose(zip, nullptr) != ZIP_OK && !error) error = errorOf(std::errc::io_error);
  return error ? error : replacement.commit();
}

std::error_code unzip(const std::string& archive, const std::string& newFolder, uint64_t limit) {
  const unzFile zip = unzOpen64(archive.c_str());
  if (!zip)
    return factsOf(archive).exists ? errorOf(std::errc::bad_message) : errorOf(std::errc::no_such_file_or_directory);
  std::error_code error;
  // False without an error means that the folder was there before. It is then left alone, because
  // the removal below is reached only for a folder made here.
  if (!fs::create_directories(newFolder, error) && !error) error = errorOf(std::errc::file_exists);
  if (!error) {
    int step = unzGoToFirstFile(zip);
    for (; step == UNZ_OK && !error; step = unzGoToNextFile(zip)) error = extractEntry(zip, newFolder, limit);
    if (!error && step != UNZ_END_OF_LIST_OF_FILE) error = errorOf(std::errc::bad_message);
    if (error) removeFile(newFolder);
  }
  unzClose(zip);
  return error;
}

}  // namespace platform

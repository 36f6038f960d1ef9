/*
 * Creates a uniquely named directory under the system's temporary one and deletes it with its
 * contents on destruction; operator/ just builds a path inside it and creates nothing.
 */
#pragma once
#include <stdlib.h>

#include <filesystem>
#include <string>

// An empty folder for a test, gone with it.
class ScratchFolder {
 public:
  ScratchFolder() : path_(std::filesystem::temp_directory_path() / "kaleidorum-scratch-XXXXXX") {
    // mkdtemp replaces the X's in place, so path_ holds the real name from here on.
    if (!mkdtemp(path_.data())) abort();
  }
  ~ScratchFolder() {
    std::error_code ignored;
    // The overload with an error code keeps a failed removal from throwing out of the destructor.
    std::filesystem::remove_all(path_, ignored);
  }
  ScratchFolder(const ScratchFolder&) = delete;
  ScratchFolder& operator=(const ScratchFolder&) = delete;
  std::string operator/(const std::string& name) const { return path_ + "/" + name; }
  const std::string& path() const { return path_; }

 private:
  std::string path_;
};

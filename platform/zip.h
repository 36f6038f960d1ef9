#pragma once
#include <cstdint>
#include <string>
#include <system_error>

// Any thread but the render thread: both take as long as the files are large.
namespace platform {

// An archive of a file and, unless it is "" or missing, of a folder; both lie at the archive's top under their own
// names. The archive replaces an older one only when it is complete.
std::error_code zipFile(const std::string& archive, const std::string& file, const std::string& folder = {});

// Unpacks into a folder that does not exist yet; after an error it does not exist either. Archives may come from
// anywhere: absolute names, "..", links and more than `limit` bytes of content are refused.
std::error_code unzip(const std::string& archive, const std::string& newFolder, uint64_t limit = uint64_t(8) << 30);

}  // namespace platform

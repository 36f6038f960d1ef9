#pragma once
#include "model/runtime/base/object_stream.h"

namespace quarlo_model {

// What comes first in every file: who wrote it, and in which format. Reading it tells the stream the build number, by
// which older layouts are told apart.
class FileHeader : public quarlo_base::Class<FileHeader, quarlo_base::Object> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("film"), "FileHeader", "FileHdr"};
  static constexpr unsigned kProjectVersion = 300;      // projects and plug-in state
  static constexpr unsigned kPartVersion = 200;         // stacks, modules, presets, and the product's own lists
  static constexpr unsigned kNewestReadable = 399;      // a project above it comes from a later product
  static constexpr unsigned kProductVersion = 40000;
  static constexpr unsigned kSupportFileVersion = 2000;  // in place of the product's, in its own lists
  static constexpr float kBuildVersion = 207;

  static FileHeader* newFileHeader(quarlo_base::MemoryManager* mm, unsigned fileVersion,
                                   unsigned kaleiVersion = kProductVersion, unsigned reserved = 0,
                                   float buildVersion = kBuildVersion) {
    FileHeader* header = make(mm);
    header->fileVersion_ = fileVersion;
    header->kaleiVersion_ = kaleiVersion;
    header->reserved_ = reserved;
    header->buildVersion_ = buildVersion;
    return header;
  }
  void fields(quarlo_base::Fields& f) override {
    f.segment();
    f.u32(fileVersion_);
    f.u32(kaleiVersion_);
    f.u32(reserved_);
    f.requiredSoFar();
    f.f32(buildVersion_);
    if (f.reading()) f.input()->setBuildNumber(buildVersion_);
  }

  unsigned getFileVersion() const { return fileVersion_; }
  unsigned getKaleiVersion() const { return kaleiVersion_; }
  float getBuildVersion() const { return buildVersion_; }
  void setFileVersion(unsigned version) { fileVersion_ = version; }
  void setKaleiVersion(unsigned version) { kaleiVersion_ = version; }
  void setBuildVersion(float version) { buildVersion_ = version; }

 private:
  uint32_t fileVersion_ = 0, kaleiVersion_ = 0, reserved_ = 0;
  float buildVersion_ = 0;
};

}  // namespace quarlo_model

/*
 * Writes a document as text through one output stream and words the message about samples that
 * were not copied.
 */
#include "model/rack/document/project_file.h"

#include "model/media/files/file_header.h"
#include "model/runtime/base/domain.h"
#include "model/runtime/base/text_stream.h"
#include "model/runtime/events/file_message.h"

namespace quarlo_model {

int writeDocument(MemoryManager* mm, const std::string& path, unsigned fileVersion,
                  std::initializer_list<Object*> objects) {
  quarlo_base::TextFileObjectOutputStream out(path);
  // A stream that reports an error from the start ends the work here, before anything is written.
  if (out.getErrno()) return out.getErrno();
  out.writeMagicNumber(quarlo_base::kMagicCodeText);
  out.writeObject(FileHeader::newFileHeader(mm, fileVersion));
  for (Object* object : objects) out.writeObject(object);
  // The writes above are not checked one by one; the caller learns of their outcome from close().
  return out.close();
}

void tellWhatStayedBehind(Domain& domain, const quarlo_event::FileMessage& message) {
  if (const std::string samples = message.getMissing(); !samples.empty())
    domain.userError("Kaleidorum could not copy the audio file: %s. The project uses it where it is.\n",
                     samples.c_str());
}

}  // namespace quarlo_model

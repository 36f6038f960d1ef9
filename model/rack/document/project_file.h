#pragma once
#include <initializer_list>
#include <string>

#include "model/runtime/base/class.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_event {
class FileMessage;
}

namespace quarlo_model {

// Writes a document: the magic line, a header, then each object with all that it refers to. The file appears at the
// path, or takes the place of the old one, only when it is whole and on the disk. Answers errno; 0: done.
int writeDocument(MemoryManager*, const std::string& path, unsigned fileVersion, std::initializer_list<Object*>);

// Tells the user which samples could not be copied beside a document that was written.
void tellWhatStayedBehind(Domain&, const quarlo_event::FileMessage&);

}  // namespace quarlo_model

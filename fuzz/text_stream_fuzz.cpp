/*
 * Reads the input as a text object stream held in memory, once per call, with one ObjectInput
 * serving all calls.
 */
#include "model/runtime/base/text_stream.h"
#include "object_input.h"
#include "text_damage.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static ObjectInput input;
  input.run([&](quarlo_base::MemoryManager* mm) {
    readAllFrom(*quarlo_base::TextFileObjectInputStream::newStreamWithBuffer(
        mm, std::string(reinterpret_cast<const char*>(data), size)));
  });
  return 0;
}

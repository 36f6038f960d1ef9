/*
 * Reads objects from the input as a binary stream until none comes, inside ObjectInput's check for
 * leaks.
 */
#include "binary_damage.h"
#include "model/runtime/base/binary_stream.h"
#include "object_input.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static ObjectInput input;
  input.run([&](quarlo_base::MemoryManager* mm) {
    quarlo_base::BinaryObjectInputStream stream(mm, {data, size});
    readAllFrom(stream);
  });
  return 0;
}

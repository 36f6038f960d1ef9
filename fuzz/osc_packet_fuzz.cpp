// One datagram from the network. The events of it are sent again, as answers are.
#include <cstdlib>

#include "model/media/osc/osc_event_reader.h"
#include "model/media/osc/osc_event_writer.h"
#include "object_input.h"

using namespace quarlo_event;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static ObjectInput input;
  input.run([&](MemoryManager* mm) {
    OscEventReader reader;
    OscEventWriter writer;
    reader.setBuffer({data, size});
    size_t events = 0;
    do {
      int error = 0;
      const OscEvent* event = reader.parseStream(mm, error);
      if (!event) break;
      if (++events > size / 8) std::abort();  // none is shorter
      writer.writeEvent(*event);
    } while (reader.moveToNextBundleElement());
  });
  return 0;
}

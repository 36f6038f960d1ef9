/*
 * Follows an atom from a plugin's output port to the editor. A fake descriptor catches the buffer
 * that Lv2Events connects, the test forges a sequence with one object into it, and endRun and
 * readForEditor then show what was noticed.
 */
#include "platform/units/lv2/lv2_events.h"

#include <gtest/gtest.h>
#include <lv2/state/state.h>

namespace platform {
namespace {

TEST(Lv2Editors, HearWhatThePluginSaysAndAChangedStateIsAnEdit) {
  Lv2Urids urids;
  const Lv2Port output{.index = 3, .type = Lv2Port::kAtom};
  Lv2Events events(urids, {&output, 1}, 48000);
  void* buffer = nullptr;
  // The instance's handle is the address of buffer, so connecting the port stores its data pointer
  // there, and the test can write where a plugin would.
  const LV2_Descriptor code{.connect_port = [](void* to, uint32_t, void* data) { *static_cast<void**>(to) = data; }};
  LilvInstance instance{&code, &buffer};
  events.connect(&instance);

  const auto runSaying = [&](const char* kind) {
    events.prepare({}, {}, 64);
    LV2_Atom_Forge forge;
    LV2_Atom_Forge_Frame sequence, object;
    lv2_atom_forge_init(&forge, &urids.map);
    lv2_atom_forge_set_buffer(&forge, static_cast<uint8_t*>(buffer), Lv2Events::kSequenceBytes);
    lv2_atom_forge_sequence_head(&forge, &sequence, 0);
    lv2_atom_forge_frame_time(&forge, 0);
    lv2_atom_forge_object(&forge, &object, 0, urids(kind));
    return events.endRun();
  };
  EXPECT_FALSE(runSaying(LV2_STATE__StateChanged)) << "as after a project has opened";
  events.setWatched(true);
  EXPECT_FALSE(runSaying("urn:tests:level"));
  EXPECT_TRUE(runSaying(LV2_STATE__StateChanged));

  // The object of the first run is missing here, as it was said before setWatched(true).
  std::vector<LV2_URID> heard;
  events.readForEditor([&](uint32_t port, uint32_t, const void* atom) {
    EXPECT_EQ(port, output.index);
    heard.push_back(static_cast<const LV2_Atom_Object*>(atom)->body.otype);
  });
  EXPECT_EQ(heard, (std::vector{urids("urn:tests:level"), urids(LV2_STATE__StateChanged)}));
}

}  // namespace
}  // namespace platform

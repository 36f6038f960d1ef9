#pragma once
#include "model/media/media_buffer.h"
#include "model/rack/device/midi_endpoint.h"

namespace quarlo_event {

using quarlo_model::MediaBuffer;
using quarlo_model::MidiOutputEndpoint;

constexpr unsigned kScheduleMidi = 4012;

// The MIDI of one pass of an engine, on its way to the scheduler, which sends it when it is due and returns it.
class MidiScheduleCommand : public Class<MidiScheduleCommand, Command> {
 public:
  static constexpr ClassInfo kClass{typeCode("mscm"), "MidiScheduleCommand", "MidiScheduleCmd"};
  static MidiScheduleCommand* newMidiScheduleCommand(MemoryManager* mm, entityId source, entityId target,
                                                     MediaBuffer* buffer) {
    MidiScheduleCommand* command = make(mm);
    command->address(source, target, kScheduleMidi);
    command->buffer = buffer;
    return command;
  }
  void fields(Fields& f) override {
    Command::fields(f);
    f.segment();
    f.ref(buffer);
    f.own(endpoint1);
    f.own(endpoint2);
    f.own(otherPort);
  }

  Ref<MediaBuffer> buffer;
  Ref<MidiOutputEndpoint> endpoint1, endpoint2;  // the second may be missing
  Ref<MidiScheduleCommand> otherPort;            // what another port played in the same pass
};

}  // namespace quarlo_event

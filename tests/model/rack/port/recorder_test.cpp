/*
 * Records from an engine port and checks what arrives in a second domain, the dispatcher. A test
 * fills the port's buffer in beforeStack, the port's recorder sends the filled media buffers off
 * in RecordCommands, and the dispatcher's handler copies their contents and returns them for
 * reuse. play() gives the two domains their turns one after the other, so the exchange is
 * repeatable. addPort() has to come first, because it sets the port that the handlers and tests
 * use.
 */
#include <numeric>

#include "model/rack/port/patchbay.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/events/record_command.h"
#include "support/stack_fixture.h"

namespace quarlo_model {
namespace {

// The engine's side is the fixture's; the dispatcher keeps what it hears in the recordings.
class RecorderTest : public StackFixture {
 protected:
  RecorderTest() {
    domain->connectAsPrimaryToDomain(&dispatcher, true, true);
    dispatcher.registerEventHandlerProc([this](Event* event) {
      auto* command = dynamic_cast<RecordCommand*>(event);
      if (!command) return;
      types.push_back(command->getEventType());
      lastBeat = command->getBeatTime();
      auto* buffer = dynamic_cast<MediaBuffer*>(command->getMediaBuffer());
      // A command may come without a buffer, and then only its type and beat are kept. The write
      // index bounds the part that was filled.
      for (unsigned i = 0; buffer && i < buffer->getWriteIndex(); ++i) {
        if (buffer->getType() == kAudioPort) {
          samples.push_back(as<MediaBufferAudio>(buffer)->channel(1)[i]);
        } else {
          for (const MidiEvent* e = buffer->midi()[i]; e; e = e->getNextEvent()) samples.push_back(e->getNoteNum());
        }
      }
      if (!sendBack || !buffer) return;
      // The same command object carries the buffer home under a new type. With sendBack off, the
      // recorder gets no buffer back.
      command->address(command->getTargetEid(), domainEntity(kEngineDomain), kAudioRecordBufferBack);
      dispatcher.sendCommand(command);
    });
    domain->registerEventHandlerProc([this](Event* event) {
      if (auto* command = dynamic_cast<RecordCommand*>(event))
        port->getRecorder()->recycleBuffer(as<MediaBuffer>(command->getMediaBuffer()));
    });
  }
  // Both sides handle what is still under way before the link is cut, while the members their
  // handlers use still exist.
  ~RecorderTest() override {
    pass();
    otherSide();
    domain->disconnectAsPrimaryFromDomain(&dispatcher);
  }
  Port* addPort(PortType type) {
    PortMeta* meta = PortMeta::newPortMeta(mm());
    meta->portType = type;
    meta->portMode = kOutputPort;
    meta->numChannels = 2;
    engine->addPort(port = Port::newPort(mm(), meta, kEnginePatchbay, engine, context));
    port->enableRecording(String::newFromCString(mm(), "Bass"), {});
    return port;
  }
  void otherSide() {
    const DomainScope other(dispatcher);
    dispatcher.handleAllEvents();
    dispatcher.finishPass();
  }
  // Buffers returned in one round are recycled at the start of the next. The changing argument
  // moves the split through the pass, so the recorder also meets partial ones.
  void play(int passes) {
    for (int i = 0; i < passes; ++i) {
      domain->handleAllEvents();
      render(unsigned(i % 8));
      domain->finishPass();
      otherSide();
    }
  }

  // Must stay ahead of dispatcher, which is built with it and has to be destroyed before it.
  MemoryManager dispatcherMemory;
  Domain dispatcher{dispatcherMemory, quarlo_base::kTakeRecorderDomain};
  Port* port = nullptr;
  std::vector<unsigned> types;
  std::vector<float> samples;
  double lastBeat = 0;
  bool sendBack = true;
};

TEST_F(RecorderTest, AudioArrivesWholeWhileBuffersComeBack) {
  addPort(kAudioPort);
  float next = 0;
  beforeStack = [&] {
    const std::span<float> frames = as<MediaBufferAudio>(port->getMediaBuffer(context))->frames(1);
    std::iota(frames.begin(), frames.end(), next);
    next += float(frames.size());
  };
  play(2);
  // The two passes before the start must not be in the take, so the ramp begins again at 0 and
  // sample i has to be i.
  next = 0;
  port->getRecorder()->startRecording(String::newFromCString(mm(), "/song"), 3, 16);
  play(2000);  // more than all buffers hold
  port->getRecorder()->stopRecording(32);
  // One more round delivers the stop. Its 64 frames must not be recorded.
  play(1);
  EXPECT_EQ(types.front(), kAudioRecordStart);
  EXPECT_EQ(types.back(), kAudioRecordStop);
  EXPECT_EQ(lastBeat, 32);
  ASSERT_EQ(samples.size(), 2000u * 64);
  for (size_t i = 0; i < samples.size(); ++i) ASSERT_EQ(samples[i], float(i));
}

TEST_F(RecorderTest, MidiArrivesAndAStuckDispatcherCostsOnlyTheTake) {
  domain->setLogLevel(kLogPanic);
  addPort(kMidiPort);
  sendBack = false;
  float note = 0;
  beforeStack = [&] {
    addMidiEvent(port->getMediaBuffer(context)->midi()[3], MidiEvent::newNoteOnEvent(mm(), 0, note, 1));
    note = note < 127 ? note + 1 : 0;
  };
  port->getRecorder()->startRecording(nullptr, 0, 0);
  EXPECT_FALSE(port->getRecorder()->isRecording());
  port->getRecorder()->startRecording(String::newFromCString(mm(), "/song"), 1, 0);
  play(11000);
  // A pass has eight slots and one note, so 4096 slots hold 512 notes and 20 buffers 10240. The
  // remaining 760 of the 11000 passes find no buffer and are lost.
  EXPECT_EQ(samples.size(), 20u * 4096 / 8);
  EXPECT_EQ(samples[300], float(300 % 128));
}

}  // namespace
}  // namespace quarlo_model

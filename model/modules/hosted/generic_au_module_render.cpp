// A pass: MIDI and the inputs go to the unit, its buses come back to the ports.
#include <algorithm>

#include "model/modules/hosted/generic_au_module.h"
#include "model/rack/module/module_stack.h"

namespace quarlo_module {

namespace {
// Which of a port's channels a channel of the unit's bus hears; none: silence.
std::optional<unsigned> channelHeardBy(unsigned unitChannel, unsigned portChannels, int mode) {
  // The second channel can only be chosen if the port has one. On a mono port this mode acts as if
  // no channel had been picked.
  const bool second = mode == GenericAuModule::kOnlySecondChannel && portChannels > 1;
  // Without a pick, channels go one to one, and a unit channel beyond the port's hears channel 0:
  // both sides of a stereo unit hear a mono port.
  if (mode != GenericAuModule::kOnlyFirstChannel && !second) return unitChannel < portChannels ? unitChannel : 0;
  // A picked channel goes to the unit's channel 0 alone, as port channel 1 if second is true, else
  // 0. The unit's other channels get silence.
  return unitChannel == 0 ? std::optional<unsigned>(second) : std::nullopt;
}
}  // namespace

void GenericAuModule::render(RenderContext* context) {
  // Comes before the test below, because it may send a request that makes this pass a silent one.
  if (unit_) attendToUnit(*context);
  // A unit opened for another sample rate is not run until it has been reopened at the right one.
  if (!unit_ || bypassed() || answersAwaited_ || unit_->facts().terms.rate != context->sampleRate) {
    allNotesOff();  // it won't hear their note-offs
    // What the unit doesn't hear is noted in midi_, whose catchUp runs before the next delivery.
    for (const MidiEvent* event : std::span(midiOf(context, kMidiIn), context->controlFrames))
      for (; event; event = event->getNextEvent()) midi_.miss(*event);
    return bypassed() ? renderBypassed(context) : zeroOutputs(context);
  }
  // handleFileMessage reads this flag to leave a unit alone during its pass, so it has to span
  // both the MIDI and the audio.
  isInUnit_ = true;
  deliverMidi(context);
  renderUnit(context);
  isInUnit_ = false;
  setLatency(unit_->latency());
}

void GenericAuModule::allNotesOff() {
  if (unit_) midi_.endNotes(*unit_);
}

void GenericAuModule::attendToUnit(const RenderContext& context) {
  // The new count is stored at once, so several edits between two passes make one notification.
  if (const uint32_t edits = unit_->edits(); edits != std::exchange(editsReported_, edits)) {
    setSessionChanged();
    notifyProperty(kPropUnitParamsChanged, Integer::newInteger(mm(), 1));
  }
  followPresetTag();
  const platform::UnitTerms terms = termsFor(context);
  if (answersAwaited_ || terms == wantedTerms_) return;
  // Stored before the request, so that the next passes find equal terms and don't ask again.
  wantedTerms_ = terms;
  reopenUnit(nullptr);
}

// The engine's length is the most that may come, and a server or host may give less at any time. A unit that counts on
// the number gets the one that comes steadily; any other takes what comes, and keeps its notes.
platform::UnitTerms GenericAuModule::termsFor(const RenderContext& context) {
  constexpr unsigned kSteadyBlocks = 200;
  // The first block of a new length sets the count to 0, so the 201st equal block in a row is the
  // first to reach 200. One block of another length starts the count anew, but the terms then stay
  // as last wanted, which avoids a reopening.
  equalBlocks_ = std::exchange(blockFrames_, context.audioFrames) == context.audioFrames ? equalBlocks_ + 1 : 0;
  const bool follows = unit_->facts().countsOnLongestBlock && blockFrames_ && equalBlocks_ >= kSteadyBlocks;
  return {context.sampleRate, follows ? blockFrames_ : wantedTerms_.longestBlock};
}

void GenericAuModule::setLatency(double seconds) {
  // The group's delays are worked out again only when the latency really changes.
  if (seconds == std::exchange(latency_, seconds)) return;
  if (getGroup()) getGroup()->updateAllTrackDelays();
}

void GenericAuModule::sendMidiEventToAu(const MidiEvent& event, unsigned frame) {
  if (unit_) midi_.send(*unit_, event, frame);
}

void GenericAuModule::deliverMidi(RenderContext* context) {
  // Missed events have to reach the unit before the new ones.
  midi_.catchUp(*unit_);
  MidiEvent* const* slots = midiOf(context, kMidiIn);
  // Events come by control slot, and the unit wants audio frames: slot 3 at a control rate of 64
  // is frame 192.
  for (unsigned slot = 0; slot < context->controlFrames; ++slot)
    for (const MidiEvent* event = slots[slot]; event; event = event->getNextEvent())
      sendMidiEventToAu(*event, slot * context->controlRate);
}

MediaBufferAudio* GenericAuModule::busBuffer(RenderContext* context, PortMode mode, unsigned bus) const {
  // Null for a bus that has no port; the callers then pass silence in or drop what comes out.
  const bool hasPort = bus < getNumPorts(kAudioPort, mode) && getPort(kAudioPort, mode, bus);
  return hasPort ? getAudioBuffer(context, mode, bus) : nullptr;
}

void GenericAuModule::renderUnit(RenderContext* context) {
  constexpr size_t kMostChannels = 2 * kMostBuses;
  const platform::UnitFacts& facts = unit_->facts();
  const unsigned frames = context->audioFrames;

  std::array<float*, kMostChannels> outputs;
  size_t numOutputs = 0;
  // The buses are laid end to end in one list: with two stereo buses, the second starts at index
  // 2. A null keeps the place of a channel that the port lacks, so later channels don't shift. The
  // list is built before the inputs, which are compared with it.
  for (unsigned bus = 0; bus < facts.outputs.size(); ++bus) {
    const MediaBufferAudio* port = busBuffer(context, kOutputPort, bus);
    for (unsigned c = 0; c < facts.outputs[bus] && numOutputs < kMostChannels; ++c)
      outputs[numOutputs++] = port && c < port->getNumChannels() ? port->channel(c) : nullptr;
  }

  std::array<const float*, kMostChannels> inputs;
  size_t numInputs = 0;
  for (unsigned bus = 0; bus < facts.inputs.size(); ++bus) {
    const MediaBufferAudio* port = busBuffer(context, kInputPort, bus);
    for (unsigned c = 0; c < facts.inputs[bus] && numInputs < kMostChannels; ++c) {
      const auto heard = port ? channelHeardBy(c, port->getNumChannels(), inputChannelMode_) : std::nullopt;
      const float* samples = heard ? port->channel(*heard) : nullptr;
      // A port may hand the same buffer to input and output. The unit could then overwrite samples
      // it has yet to read, so such an input is copied first.
      if (samples && std::count(outputs.begin(), outputs.begin() + numOutputs, samples)) {
        // The size stays the same throughout a pass, so a further resize doesn't move the copies
        // that inputs already points to.
        feedback_.resize(size_t(unit_->numInputChannels()) * frames);
        // copy_n returns the end of the copy, and taking off frames gives its start: input 1 at
        // 128 frames lies at 128 to 255.
        samples = std::copy_n(samples, frames, feedback_.data() + numInputs * frames) - frames;
      }
      inputs[numInputs++] = samples;
    }
  }

  const BeatAndTempo now = KEGetBeatAndTempo(*context);
  unit_->process({inputs.data(), numInputs}, {outputs.data(), numOutputs}, frames,
                 {context->transportRunning, now.tempo, now.beat, context->beatsPerBar});

  for (unsigned bus = 0; bus < getNumPorts(kAudioPort, kOutputPort); ++bus) {
    MediaBufferAudio* port = busBuffer(context, kOutputPort, bus);
    if (!port) continue;
    // A port beyond the unit's buses counts as 0 channels written and is silenced, since its
    // buffer would otherwise keep old samples.
    const unsigned written = bus < facts.outputs.size() ? facts.outputs[bus] : 0;
    if (!written) port->zeroBufferData();
    for (unsigned c = written; written && c < port->getNumChannels(); ++c)  // a mono bus sounds on both sides
      std::copy_n(port->channel(0), frames, port->channel(c));
  }
}

void GenericAuModule::zeroOutputs(RenderContext* context) {
  for (unsigned bus = 0; bus < getNumPorts(kAudioPort, kOutputPort); ++bus)
    if (MediaBufferAudio* port = busBuffer(context, kOutputPort, bus)) port->zeroBufferData();
}

void GenericAuModule::renderBypassed(RenderContext* context) {
  zeroOutputs(context);
  const MediaBufferAudio *in = busBuffer(context, kInputPort, 0), *out = busBuffer(context, kOutputPort, 0);
  if (!auMeta_->isEffect() || !in || !out) return;
  for (unsigned c = 0; c < std::min(in->getNumChannels(), out->getNumChannels()); ++c)
    if (in != out) std::copy_n(in->channel(c), context->audioFrames, out->channel(c));
}

}  // namespace quarlo_module

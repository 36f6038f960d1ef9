/*
 * Builds the description of a switch for a given size and works out, for each control frame, which
 * port is chosen. The size lives in the description alone, as the highest Switch Value. A render
 * makes one Choices per block, which starts from the Switch Value, steps the clock and selector
 * that the module keeps between blocks, and writes the last choice back.
 */
#include "model/modules/audio/switches/switch_module.h"

#include "model/modules/sequencers/param_ids.h"
#include "model/runtime/base/values.h"
#include "model/runtime/events/transport_ids.h"

namespace quarlo_module {

ModuleMeta* SwitchModule::describe(ModuleDecl decl, std::span<const ParamDecl> params,
                                   std::initializer_list<Ports> groups, unsigned size) {
  const HeapScope heap;
  const std::string refString = decl.refString + std::to_string(size);
  decl.refString = refString.c_str();
  ModuleMeta* meta = declareModule(decl, params, kPorts);
  // size() reads this back: a switch of 4 has the choices 0 to 3.
  meta->getParamMetaForParamId(kSwitchValue)->maxValue = int(size - 1);
  for (const ParamDecl& connections : {portParam(kClockIn, "Clock In Port", 0), portParam(kTrigIn, "Trig In", 0),
                                       portParam(kProgramIn, "CV Prog In", 1)})
    declareParam(meta, connections);
  for (const Ports& ports : groups) {
    // A group with a paramName is a single port. Otherwise size 4 with first parameter 1000 gives
    // the parameters 1000 to 1003, and names that end in 1 to 4.
    for (unsigned i = 0; i < (ports.paramName ? 1 : size); ++i) {
      const std::string numbered = ports.first.name + (" " + std::to_string(i + 1));
      PortDecl port = ports.first;
      if (!ports.paramName) port.name = numbered.c_str();
      port.portId += i;
      port.paramId += i;
      declarePort(meta, port);
      declareParam(meta, portParam(port.paramId, ports.paramName ? ports.paramName : port.name, port.portId));
    }
  }
  meta->setupParamMetaMap();
  registerModuleMeta(meta);
  return meta;
}

unsigned SwitchModule::size() const {
  const ParamMeta* choice = getModuleMeta() ? getModuleMeta()->getParamMetaForParamId(kSwitchValue) : nullptr;
  // Held to 1 to kMostPorts, because the renders fill arrays of that length; without a description
  // it is 1.
  return choice ? unsigned(music::limitIntValue(choice->maxValue.asInt(), 0, kMostPorts - 1)) + 1 : 1;
}

// Files have a place for the size, but it is the description that the ports were made from.
void SwitchModule::sizeField(Fields& f) {
  f.segment();
  // When reading, the number is still taken in, to keep the place in the file, and then dropped.
  uint32_t written = f.output() ? size() : 0;
  f.u32(written);
}

Object* SwitchModule::getProperty(unsigned id, int index, Object* arg) {
  if (id == kPropSwitchSize) return quarlo_base::Integer::newInteger(mm(), int(size()));
  return StandardModule::getProperty(id, index, arg);
}

void SwitchModule::handleEvent(Event* event) {
  StandardModule::handleEvent(event);
  const unsigned type = event->getEventType();
  if (type == quarlo_event::kClockReset || type == kSeqReset) reset();
}

void SwitchModule::autoConnect() {
  autoConnectPort(kClockIn, kClockPort, kPlainSignal, kOutputPort);
  StandardModule::autoConnect();
}

void SwitchModule::reset() {
  StandardModule::reset();
  clock_.resetTimer(true);
  selector_.restartBeats();
  // Only in clock mode does a reset go back to the first port; in the other modes the choice
  // stands.
  if (intValue(kSwitchMode) == music::SwitchSelector::kClock) setIntParamById(kSwitchValue, 0);
}

// The settings are read once, so they hold for the whole block. settings_ must stay declared
// before choice_, whose limit uses its size.
SwitchModule::Choices::Choices(SwitchModule& module, RenderContext* context)
    : module_(module),
      settings_{int(module.size()), module.intValue(kSwitchMode), module.intValue(kBeatLength),
                module.intValue(kProgRange)},
      beats_(module.beatsOf(context, kClockIn)),
      triggers_(module.cvOf(context, kTrigIn)),
      programs_(module.cvOf(context, kProgramIn)),
      frames_(context->controlFrames),
      choice_(music::limitIntValue(module.intValue(kSwitchValue), 0, settings_.size - 1)) {}

// Writing here sets the parameter at most once per block, and not at all if next() was never
// called.
SwitchModule::Choices::~Choices() {
  if (frame_ && choice_ != module_.intValue(kSwitchValue)) module_.setIntParamById(kSwitchValue, choice_);
}

unsigned SwitchModule::Choices::next() {
  if (frame_ < frames_) {
    ClockWatcher& clock = module_.clock_;
    clock.readClock(beats_[frame_]);
    // The clock has to be read for this frame before it is asked for a new beat; beats in the
    // preroll do not count.
    const bool newBeat = !clock.isInPreroll() && clock.isNewBeat();
    choice_ = module_.selector_.next(settings_, choice_, newBeat, triggers_[frame_], programs_[frame_]);
    ++frame_;
  }
  return unsigned(choice_);
}

}  // namespace quarlo_module

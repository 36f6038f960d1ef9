/*
 * Turns the messages of one OSC address into eight held control values and a queue of MIDI events.
 * handleEvent filters by address and hands over to take, which only stores; render later writes
 * the stored values to the outputs and empties the queue. The subscription follows address_: it is
 * made when production data is set up, moved when the address property changes and dropped at the
 * end. address_ must therefore hold a string before any of these run, which initSelf and wasRead
 * see to.
 */
#include "model/modules/io/osc_in.h"

#include <algorithm>
#include <cmath>

#include "model/runtime/base/notifications.h"
#include "model/runtime/events/midi_event.h"
#include "model/runtime/primitive/param_value_array.h"

namespace quarlo_module {

using namespace quarlo_event;

static constexpr std::string_view kNoAddress = "/Double/Click/To/Edit";  // what its panel shows at first

void OscIn::initSelf() {
  ModuleType::initSelf();
  address_ = String::newFromCString(mm(), kNoAddress);
  midi_ = ArrayList::newArray(mm(), 8);
}

void OscIn::fields(Fields& f) {
  ModuleType::fields(f);
  f.segment();
  f.ref(address_);
  f.own(midi_);
}

void OscIn::wasRead() {
  ModuleType::wasRead();
  // What was read may hold no address, and the subscription, the comparison in handleEvent and the
  // property getter all use it without a test.
  if (!address_) address_ = String::newFromCString(mm(), kNoAddress);
}

void OscIn::copyFrom(Object* source) {
  ModuleType::copyFrom(source);
  // A string of its own, so that the two modules do not share one.
  address_ = cloneOf(as<OscIn>(source)->address_);
}

// The address ---------------------------------------------------------------------------------------------------------

void OscIn::initProductionData() {
  // Events may only reach handleEvent once this is done; deInitProductionData gives up the same
  // address again.
  subscribeToOscEvent(address_);
  ModuleType::initProductionData();
}

void OscIn::deInitProductionData() {
  unSubscribeFromOscEvent(address_);
  ModuleType::deInitProductionData();
}

// Only a String under the address id is handled here; the same id with null or another type goes
// to the base class and leaves the subscription as it is.
void OscIn::setProperty(unsigned id, int index, Object* value, Object* arg) {
  auto* address = id == kPropOscAddress ? dynamic_cast<String*>(value) : nullptr;
  if (!address) return ModuleType::setProperty(id, index, value, arg);
  // This must come before the assignment, while address_ still names the subscription to be
  // dropped.
  unSubscribeFromOscEvent(address_);
  address_ = address;
  subscribeToOscEvent(address_);
  // Values of the old address do not linger: all eight go to 0, and only the first output stays
  // active until the new address sends more.
  std::ranges::fill(values_, 0.f);
  activeValues_ = 1;
  valuesChanged_ = true;
}

Object* OscIn::getProperty(unsigned id, int index, Object* arg) {
  if (id == kPropOscAddress) return address_->clone();
  if (id != kPropOscValue) return ModuleType::getProperty(id, index, arg);
  const int n = integerOr(arg, 0);
  return n >= 1 && n < int(kOutputs) ? Float::newFloat(mm(), values_[n]) : nullptr;
}

void OscIn::olh_addAllPropertiesForUi(Domain* domain, entityId ui, ArrayList* messages) {
  ModuleType::olh_addAllPropertiesForUi(domain, ui, messages);
  messages->add(olh_makePropertyChangedMsg(domain, ui, kPropOscAddress, nullptr, address_->clone()));
}

// Events --------------------------------------------------------------------------------------------------------------

void OscIn::handleEvent(Event* event) {
  const auto* osc = dynamic_cast<const OscEvent*>(event);
  // Other addresses may have the same hash.
  if (osc && osc->getAddress() && osc->getAddress()->equals(address_)) take(*osc);
  ModuleType::handleEvent(event);
}

// Whatever a host on the network sends: no filter behind this recovers from what is not a number.
void OscIn::takeNumber(unsigned output, float value) {
  if (std::isfinite(value)) values_[output] = value;
}

void OscIn::take(const OscEvent& event) {
  unsigned count = 0;
  switch (event.getArgFormat()) {
    case OscEvent::kOneNumber:
    case OscEvent::kTwoNumbers:
      // A single number also puts 0 in the second value. If an earlier message carried two,
      // activeValues_ is already 2 and the second output falls to 0; otherwise count stays 1 and
      // that output is not written.
      count = event.getArgFormat() == OscEvent::kOneNumber ? 1 : 2;
      takeNumber(0, event.getNumericArgument1());
      takeNumber(1, count == 2 ? event.getNumericArgument2() : 0);
      break;
    case OscEvent::kNumbers:
      if (const auto* list = dynamic_cast<ParamValueArray*>(event.getArgument(0))) {
        // Numbers past the eighth are dropped. A list shorter than the one before leaves the later
        // outputs at their old values: 5 numbers and then 3 keep the fourth and fifth.
        count = unsigned(std::min<size_t>(list->size(), kOutputs));
        for (unsigned i = 0; i < count; ++i) takeNumber(i, list->get(i).asFloat());
      }
      break;
    case OscEvent::kMidi:
      // The queue needs its own copy, as it is read in a later pass. MIDI does not touch the
      // values, hence the return.
      if (auto* midi = dynamic_cast<MidiEvent*>(event.getArgument(0))) midi_->add(midi->clone());
      return;
    default:
      return;
  }
  // The count only grows here: 2 active outputs and a message of 5 make 5, and a following message
  // of 1 still leaves 5.
  activeValues_ = std::max(activeValues_, count);
  valuesChanged_ = true;
}

void OscIn::render(RenderContext* context) {
  const bool bypass = bypassed();
  // Each value is held over the whole pass. Bypass writes 0 but keeps values_, so the outputs come
  // back at the last values received.
  for (unsigned i = 0; i < activeValues_; ++i)
    std::fill_n(getMediaBuffer(context, kCvPort, kOutputPort, i)->cv(), context->controlFrames,
                bypass ? 0 : values_[i]);
  // The parameter list is told once for each change, and with all eight values, including those of
  // outputs not yet active.
  if (std::exchange(valuesChanged_, false))
    for (unsigned i = 0; i < kOutputs; ++i) setParamById(kInputValue, i, values_[i]);
  // A pass without frames has no place for an event, so the queue waits for the next one that has.
  if (midi_->isEmpty() || !context->controlFrames) return;
  for (const Ref<Object>& event : *midi_) portOf(kMidiOut)->receive(as<MidiEvent>(event.get()), 0);
  midi_->clear();
}

}  // namespace quarlo_module

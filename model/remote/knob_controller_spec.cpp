/*
 * Turns what the knob device sends into messages for the managers of plug-ins. By MIDI only the
 * stack selector is handled here; by OSC the navigation buttons and the eight knobs and buttons of
 * the page are too. Moves between stacks change the focus in the dispatch itself, all else goes to
 * the manager in focus. The first OSC sender of each kind is kept and announced to all managers.
 */
#include "model/remote/knob_controller_spec.h"

#include <algorithm>
#include <cmath>

#include "model/remote/remote_dispatch.h"
#include "model/runtime/events/osc_event.h"

namespace quarlo_model {

using namespace quarlo_event;
using quarlo_primitive::clampToInt;
using KnobKey = KnobControllerSpec::Key;

String* KnobControllerSpec::descriptionForKey(int key) const {
  const ControlRow* row = rowFor(kControls, key);
  if (!row) return String::newFromCString(mm(), key < kParamKnob ? "???" : "????");
  std::string label = row->labelFor(key);
  if (const size_t place = label.find('@'); place != label.npos) label.replace(place, 1, knobs_ ? "Knob" : "Fader");
  return String::newFromCString(mm(), label);
}

// The managers are those of plug-ins, a stack each: the stack buttons choose one.
class KnobRemoteDispatch final : public Class<KnobRemoteDispatch, RemoteDispatch> {
 public:
  static constexpr ClassInfo kClass{typeCode("knrd"), "KnobRemoteDispatch", "KnobRemoteDispatch"};
  void fields(Fields& f) override {
    RemoteDispatch::fields(f);
    f.own(navAddress_);
    f.own(editAddress_);
  }

  void handleMidiEvent(const MidiEndpoint*, MidiEvent* event) override {
    if (event->getEventType() != kControlChange || !getControllerSpec()->metaMatch(KnobKey::kSelectStack, *event))
      return;
    bool autoScale = true;
    const float value = getControllerSpec()->valueForEvent(*event, KnobKey::kSelectStack, autoScale);
    selectGroup(value, autoScale);
  }

  void handleOscEvent(const IpPortAddr* sender, OscEvent* event) override {
    if (!cameHere(*event)) return;
    ControllerSpec& spec = *getControllerSpec();
    const int place = keyOf(*event, KnobKey::kPrevStack, KnobKey::kNextSection);
    // Only a value of exactly 1 is a press, so the 0 of a button let go does not step again.
    if (place && spec.valueForEvent(*event, place) == 1) {
      go(place);
      return remember(navAddress_, sender, kRmNavAddress);
    }
    // The search covers kPage keys, 30 to 37 for the knobs, and the manager gets the place from 0:
    // key 33 is sent as 3.
    const int knob = keyOf(*event, KnobKey::kParamKnob, KnobKey::kParamKnob + KnobControllerSpec::kPage - 1);
    const int button = keyOf(*event, KnobKey::kParamButton, KnobKey::kParamButton + KnobControllerSpec::kPage - 1);
    if (knob) {
      bool autoScale = true;
      const float value = spec.valueForEvent(*event, knob, autoScale);
      send(kRmKnob, {knob - KnobKey::kParamKnob, value, int(autoScale)});
    } else if (button) {
      send(kRmButton, {button - KnobKey::kParamButton, clampToInt(spec.valueForEvent(*event, button))});
    }
    if (knob || button) remember(editAddress_, sender, kRmEditAddress);
  }

 private:
  int lastManager() const { return int(getNumRemoteManagers()) - 1; }
  // 0 can mean none because the keys begin at 1. If several keys match the event, the lowest wins.
  int keyOf(const Event& event, int first, int last) const {  // 0: none of them sends this
    for (int key = first; key <= last; ++key)
      if (getControllerSpec()->metaMatch(key, event)) return key;
    return 0;
  }

  void selectGroup(float value, bool autoScale) {
    // A value that is not scaled is an index itself and must not pass the last manager. A scaled
    // one is spread over them all: with four managers 0.5 gives 1.5, rounded to 2.
    if (!autoScale && value > float(lastManager()))
      return error("KnobRemoteDispatch.selectGroupByValue, illegal index: %f\n", value);
    moveFocusTo(int(autoScale ? std::round(value * float(lastManager())) : value));
  }

  void go(int key) {
    if (key == KnobKey::kPrevStack) return moveFocusTo(int(getCurrManagerIndex()) - 1);
    if (key == KnobKey::kNextStack) return moveFocusTo(int(getCurrManagerIndex()) + 1);
    // The event types from kRmPrevModule on must keep the order of the keys from kPrevModule to
    // kNextSection: kNextPage is three keys further, so it sends kRmPrevModule + 3.
    sendMessageToRemoteManager(
        getCurrManagerIndex(),
        StandardMessage::newStandardMsg(mm(), unsigned(kRmPrevModule + key - KnobKey::kPrevModule), {}, {}));
  }
  void send(unsigned eventType, std::initializer_list<ParamValue> values) {
    ParamValueArray* list = ParamValueArray::newArray(mm(), values.size());
    for (const ParamValue& value : values) list->add(value);
    sendMessageToRemoteManager(getCurrManagerIndex(),
                               StandardMessage::newStandardMsg(mm(), eventType, {}, {}, nullptr, list));
  }

  // The first who plays is the one that is answered.
  void remember(Ref<IpPortAddr>& address, const IpPortAddr* sender, unsigned eventType) {
    // An event without a sender does not use up the place, a later one can still fill it.
    if (address || !sender) return;
    address = cloneOf(sender);
    // The message gets a clone of its own, as address_ fields here keep theirs for as long as the
    // dispatch lives.
    sendMessageToAllRemoteManagers(StandardMessage::newStandardMsg(mm(), eventType, {}, {}, nullptr, address->clone()));
  }

  Ref<IpPortAddr> navAddress_, editAddress_;
};

RemoteDispatch* KnobControllerSpec::createRemoteDispatch(bool multipleManagers, const HashMap* inputs,
                                                         const HashMap* outputs) {
  return initialised(KnobRemoteDispatch::make(mm()), this, multipleManagers, inputs, outputs);
}

}  // namespace quarlo_model

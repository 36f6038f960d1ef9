#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <utility>

#include "model/runtime/primitive/port_ref.h"
#include "views/vector_icons.h"

class KVView;
namespace quarlo_base {
class MemoryManager;
}
namespace quarlo_model {
class ViewSpec;
}

inline constexpr int kEveryIndex = -1;  // the control names the element itself, as a row of steps does

// What a control shows and sets: a parameter or property of the module, or an event that it sends when pressed.
struct Target {
  enum Kind : uint8_t { None, Param, Property, Event, EventWithArg };
  Kind kind = None;
  unsigned id = 0;
  int index = 0;  // the element; of an event, its argument

  constexpr Target() = default;
  constexpr Target(Kind kind, unsigned id, int index) : kind(kind), id(id), index(index) {}
  constexpr Target(unsigned paramId) : Target(Param, paramId, 0) {}
};
constexpr Target param(unsigned id, int index = 0) { return {Target::Param, id, index}; }
constexpr Target property(unsigned id, int index = 0) { return {Target::Property, id, index}; }
constexpr Target event(unsigned type) { return {Target::Event, type, 0}; }
constexpr Target event(unsigned type, int arg) { return {Target::EventWithArg, type, arg}; }

// One more parameter that a view shows, under a tag of its own. See facets.h.
struct Facet {
  static constexpr int kIndexOfControl = -2;
  void (*setTag)(KVView&, int tag);
  unsigned paramId;
  int index;
};

enum class Just : uint8_t { Left, Centre, Right };
enum class Tint : uint8_t { None, Accent, Body };  // the background: the editor's accent colour, or that of its panel

// A row of an editor's table: one control of its interface file, by its outlet. Made by the functions below, and by
// those of facets.h for the views that show several parameters.
struct Control {
  enum Kind : uint8_t { Label, Block, Button, MultiButton, Knob, Slider, NumberBox, Menu, PortMenu, Meter, Led, Other };
  enum Mode : uint8_t { Toggle = 0, Momentary = 1, Whole = 1, Decimal = 2 };  // of buttons, and of numbers
  enum Option : uint16_t {
    NoBorder = 1 << 0,
    ReadOnly = 1 << 1,
    Editable = 1 << 2,
    NoteNames = 1 << 3,
    NoteNamesAllowed = 1 << 4,
    SendsFloats = 1 << 5,
    Centred = 1 << 6,
    NoUndo = 1 << 7,
  };

  Kind kind;
  const char* outlet;
  Target target;
  const char* text = "";   // the caption; of segments "A|B"; the key of a menu, null when the editor brings its own
  float min = 0, max = 1;  // the wrong way round: as the module declares its parameter
  int mode = Toggle;
  Just justification = Just::Right;
  Tint tint = Tint::None;
  uint16_t options = 0;
  const char* box = nullptr;  // a number box that shows the same value
  int decimals = 2, numChannels = 1;
  int count = 1, firstNumber = 1;
  Icon icon[2] = {};    // on and off, or one a segment
  int picture[2] = {};  // on and off
  const char* toolTip = nullptr;
  const char* stepName = nullptr;  // of a button that gives an order
  struct {
    quarlo_primitive::PortType type = quarlo_primitive::kCvPort;
    quarlo_primitive::PortMode mode = quarlo_primitive::kInputPort;
    bool withBuses = true;
  } ports = {};
  quarlo_model::ViewSpec* (*newSpec)(quarlo_base::MemoryManager*) = nullptr;  // of kind Other
  std::span<const Facet> facets = {};

  constexpr bool has(Option option) const { return options & option; }

 private:
  template <class T>
  constexpr Control with(T Control::*member, T value) const {
    Control changed = *this;
    changed.*member = value;
    return changed;
  }
  constexpr Control with(Option option) const { return with(&Control::options, uint16_t(options | option)); }

 public:
  // Any control
  constexpr Control accent() const { return with(&Control::tint, Tint::Accent); }
  constexpr Control body() const { return with(&Control::tint, Tint::Body); }
  constexpr Control noBorder() const { return with(NoBorder); }
  constexpr Control noUndo() const { return with(NoUndo); }
  // A push button that changes many values at once: undo takes back its order, by this name or its caption.
  constexpr Control step(const char* name = nullptr) const { return with(&Control::stepName, name ? name : text); }
  constexpr Control tip(const char* text) const { return with(&Control::toolTip, text); }
  // So many alike, on one element after the other. A '#' in outlets and caption is their number: "_aux#Knob".
  constexpr Control times(int count, int firstNumber = 1) const {
    return with(&Control::count, count).with(&Control::firstNumber, firstNumber);
  }

  // A label that a double-click renames. One that shows a property sets it; else the editor hears labelHasNewName.
  constexpr Control editable() const { return with(Editable); }

  // Buttons. Pictures go by imageNamed().
  constexpr Control icons(Icon first, Icon second) const {
    Control changed = *this;
    changed.icon[0] = first;
    changed.icon[1] = second;
    return changed;
  }
  constexpr Control pictures(int on, int off) const {
    Control changed = *this;
    changed.picture[0] = on;
    changed.picture[1] = off;
    return changed;
  }

  // Numbers
  constexpr Control withBox(const char* outlet, int decimals) const {
    return with(&Control::box, outlet).with(&Control::decimals, decimals);
  }
  constexpr Control precision(int decimals) const { return with(&Control::decimals, decimals); }
  constexpr Control readOnly() const { return with(ReadOnly); }
  constexpr Control noteNames() const { return with(NoteNames); }
  constexpr Control allowNoteNames() const { return with(NoteNamesAllowed); }  // a double-click switches
  constexpr Control sendsFloats() const { return with(SendsFloats); }          // though it shows whole numbers
  constexpr Control centred() const { return with(Centred); }                  // a knob's arc begins at the top

  // An audio meter for so many elements, from that of its target on
  constexpr Control channels(int count) const { return with(&Control::numChannels, count); }
};

constexpr Control label(const char* outlet, const char* text, Just just = Just::Right) {
  Control made{Control::Label, outlet, {}, text};
  made.justification = just;
  return made;
}
// A label that shows what the module reports: a number, or the text of a property.
constexpr Control value(const char* outlet, Target target, const char* text = "", Just just = Just::Centre) {
  Control made{Control::Label, outlet, target, text};
  made.justification = just;
  return made;
}
// A meter for audio in decibels, a control voltage, or MIDI. With kEveryIndex: a channel for each element.
constexpr Control meter(const char* outlet, Target target, float min = -1, float max = 1) {
  return {Control::Meter, outlet, target, "", min, max};
}
constexpr Control led(const char* outlet, Target target) { return {Control::Led, outlet, target}; }
constexpr Control block(const char* outlet) { return {Control::Block, outlet, {}}; }
constexpr Control toggle(const char* outlet, Target target, const char* text = "") {
  return {Control::Button, outlet, target, text, 0, 1, Control::Toggle};
}
constexpr Control push(const char* outlet, Target target, const char* text = "") {
  return {Control::Button, outlet, target, text, 0, 1, Control::Momentary};
}
constexpr Control multi(const char* outlet, Target target, const char* segments) {
  return {Control::MultiButton, outlet, target, segments};
}
// Numbers have the range that the module declares for the parameter, unless the row names a narrower one.
constexpr Control knob(const char* outlet, Target target, float min, float max, int mode = Control::Decimal) {
  return {Control::Knob, outlet, target, "", min, max, mode};
}
constexpr Control knob(const char* outlet, Target target, int mode = Control::Decimal) {
  return knob(outlet, target, 1, 0, mode);
}
constexpr Control slider(const char* outlet, Target target, float min, float max, int mode = Control::Decimal) {
  return {Control::Slider, outlet, target, "", min, max, mode};
}
constexpr Control slider(const char* outlet, Target target, int mode = Control::Decimal) {
  return slider(outlet, target, 1, 0, mode);
}
constexpr Control real(const char* outlet, Target target, float min = 1, float max = 0) {
  return {Control::NumberBox, outlet, target, "", min, max, Control::Decimal};
}
constexpr Control whole(const char* outlet, Target target, float min = 1, float max = 0) {
  return {Control::NumberBox, outlet, target, "", min, max, Control::Whole};
}
constexpr Control menu(const char* outlet, Target target, const char* menuKey) {
  return {Control::Menu, outlet, target, menuKey};
}
// What a port of the module is connected to outside its stack. Mode kOutputPort: what it hears, kInputPort: what it
// plays to. The target is the parameter with the port's connections, or a property that holds one port.
constexpr Control portMenu(const char* outlet, Target target, quarlo_primitive::PortType type,
                           quarlo_primitive::PortMode mode, bool withBuses = true) {
  Control made{Control::PortMenu, outlet, target};
  made.ports = {type, mode, withBuses};
  return made;
}

// A table with more rows.
template <size_t N, size_t M>
constexpr std::array<Control, N + M> withControls(const Control (&rows)[N], const Control (&more)[M]) {
  return [&]<size_t... I>(std::index_sequence<I...>) {
    return std::array{(I < N ? rows[I % N] : more[(I - N) % M])...};
  }
  (std::make_index_sequence<N + M>());
}

#pragma once
#include <cstdint>

#include "model/runtime/primitive/port_ref.h"
#include "views/vector_icons.h"

// What a control shows and sets: a parameter or property of the module, or an event that it sends when pressed.
struct Target {
  enum Kind : uint8_t { None, Param, Property, Event };
  Kind kind = None;
  unsigned id = 0;
  int index = 0;  // -1: the element that the control names

  constexpr Target() = default;
  constexpr Target(Kind kind, unsigned id, int index) : kind(kind), id(id), index(index) {}
  constexpr Target(unsigned paramId) : Target(Param, paramId, 0) {}
};
constexpr Target param(unsigned id, int index = 0) { return {Target::Param, id, index}; }
constexpr Target property(unsigned id, int index = 0) { return {Target::Property, id, index}; }
constexpr Target event(unsigned type) { return {Target::Event, type, 0}; }

enum class Just : uint8_t { Left, Centre, Right };
enum class Tint : uint8_t { None, Accent, Body };  // the background: the editor's accent colour, or that of its panel

// A row of an editor's table: one control of its interface file, by its outlet. Made by the functions below.
struct Control {
  enum Kind : uint8_t { Label, Block, Button, MultiButton, Knob, Slider, NumberBox, Menu, PortMenu, Meter };
  Kind kind;
  const char* outlet;
  Target target;
  const char* text = "";  // the caption; of segments "A|B"; the key of a menu, null when the editor brings its own
  float min = 0, max = 1;
  int mode = 0;  // a button: 1 on only while pressed; numbers: 1 whole, 2 fractions
  Just justification = Just::Right;
  Tint tint = Tint::None;
  const char* box = nullptr;  // a number box that shows the same value
  int decimals = 2;
  Icon icon[2] = {};  // on and off, or one a segment
  bool border = true, readonly = false;
  const char* toolTip = nullptr;
  struct {
    quarlo_primitive::PortType type = quarlo_primitive::kCvPort;
    quarlo_primitive::PortMode mode = quarlo_primitive::kInputPort;
    bool withBuses = true;
  } ports = {};

  constexpr Control accent() const { return with(&Control::tint, Tint::Accent); }
  constexpr Control body() const { return with(&Control::tint, Tint::Body); }
  constexpr Control noBorder() const { return with(&Control::border, false); }
  constexpr Control readOnly() const { return with(&Control::readonly, true); }
  constexpr Control tip(const char* text) const { return with(&Control::toolTip, text); }
  constexpr Control icons(Icon first, Icon second) const {
    Control changed = *this;
    changed.icon[0] = first;
    changed.icon[1] = second;
    return changed;
  }
  constexpr Control withBox(const char* outlet, int decimals) const {
    return with(&Control::box, outlet).with(&Control::decimals, decimals);
  }
  constexpr Control precision(int decimals) const { return with(&Control::decimals, decimals); }

 private:
  template <class T>
  constexpr Control with(T Control::*member, T value) const {
    Control changed = *this;
    changed.*member = value;
    return changed;
  }
};

constexpr Control label(const char* outlet, const char* text, Just just = Just::Right) {
  Control made{Control::Label, outlet, {}, text};
  made.justification = just;
  return made;
}
// A label that shows what the module reports.
constexpr Control value(const char* outlet, Target target, const char* text = "", Just just = Just::Centre) {
  Control made{Control::Label, outlet, target, text};
  made.justification = just;
  return made;
}
// A meter for audio in decibels, a control voltage, or MIDI. Index -1: a channel for each element.
constexpr Control meter(const char* outlet, Target target, float min = -1, float max = 1) {
  return {Control::Meter, outlet, target, "", min, max};
}
constexpr Control block(const char* outlet) { return {Control::Block, outlet, {}}; }
constexpr Control toggle(const char* outlet, Target target, const char* text = "") {
  return {Control::Button, outlet, target, text, 0, 1, 0};
}
constexpr Control push(const char* outlet, Target target, const char* text = "") {
  return {Control::Button, outlet, target, text, 0, 1, 1};
}
constexpr Control multi(const char* outlet, Target target, const char* segments) {
  return {Control::MultiButton, outlet, target, segments};
}
constexpr Control knob(const char* outlet, Target target, float min, float max, int mode = 2) {
  return {Control::Knob, outlet, target, "", min, max, mode};
}
constexpr Control slider(const char* outlet, Target target, float min, float max, int mode = 2) {
  return {Control::Slider, outlet, target, "", min, max, mode};
}
constexpr Control real(const char* outlet, Target target, float min, float max) {
  return {Control::NumberBox, outlet, target, "", min, max, 2};
}
constexpr Control whole(const char* outlet, Target target, float min, float max) {
  return {Control::NumberBox, outlet, target, "", min, max, 1};
}
constexpr Control menu(const char* outlet, Target target, const char* menuKey) {
  return {Control::Menu, outlet, target, menuKey};
}
// What a port of the module is connected to outside its stack. Mode kOutputPort: what it hears, kInputPort: what it
// plays to. The parameter is the port's list of connections.
constexpr Control portMenu(const char* outlet, unsigned paramId, quarlo_primitive::PortType type,
                           quarlo_primitive::PortMode mode, bool withBuses = true) {
  Control made{Control::PortMenu, outlet, paramId};
  made.ports = {type, mode, withBuses};
  return made;
}

#pragma once
#include <bit>

#include "model/music/units.h"
#include "model/rack/module/declare.h"
#include "model/rack/module/standard_module.h"

namespace quarlo_model {

// How a type's logic reaches what its tables declare: by name, found at compile time, so that rendering searches for
// nothing. A port goes by the parameter that holds its connections. A name that the tables lack does not compile, nor
// does a port of another kind than the one asked for.
//
// ModuleType brings this along; a family's base that has tables but is no type derives from it directly.
template <class Self, class Base>
class Declared : public Base {
  struct NamedParam {
    consteval NamedParam(unsigned id) : id(id), offset(offsetOf(Self::kParams, id)) {
      for (const ParamDecl& param : Self::kParams)
        if (param.id == id) min = param.minValue, max = param.maxValue;
    }
    unsigned id, offset;
    float min = 0, max = 0;
  };
  struct NamedPort {
    consteval NamedPort(unsigned paramId) {
      for (const PortDecl& port : Self::kPorts) {
        if (port.paramId != paramId) continue;
        type = port.type, mode = port.mode, id = port.portId;
        return;
      }
      throw "no such port";
    }
    PortType type{};
    PortMode mode{};
    unsigned id = 0;
  };
  template <PortType kType>
  struct PortOfType : NamedPort {
    consteval PortOfType(unsigned paramId) : NamedPort(paramId) {
      if (this->type != kType) throw "a port of another kind";
    }
  };
  static bool sameBits(float a, float b) {
    return std::bit_cast<uint32_t>(a) == std::bit_cast<uint32_t>(b);
  }  // NaN too

 public:
  // Of the current preset.
  float floatValue(NamedParam p) const { return this->getFloatParamByOffset(p.offset); }
  int intValue(NamedParam p) const { return this->getIntParamByOffset(p.offset); }
  float floatValue(NamedParam p, unsigned index) const { return this->getIndexedFloatParamByOffset(p.offset, index); }
  int intValue(NamedParam p, unsigned index) const { return this->getIndexedIntParamByOffset(p.offset, index); }
  // Within the declared range, whatever a file or a modulator has stored; what is no number becomes the minimum.
  float limitedValue(NamedParam p) const { return music::limitValue(floatValue(p), p.min, p.max); }
  float limitedValue(NamedParam p, unsigned index) const {
    return music::limitValue(floatValue(p, index), p.min, p.max);
  }
  bool bypassed() const { return intValue(StandardModule::kBypass); }

  // What the module has made of a value itself: stored and told if it is new, without the module's own hooks.
  void show(NamedParam p, int value) {
    if (intValue(p) == value) return;
    this->rawSetIntParamByOffset(p.offset, value);
    this->setParamChanged(p.id, 0, value, 0);
  }
  void show(NamedParam p, float value) {
    if (sameBits(floatValue(p), value)) return;
    this->rawSetFloatParamByOffset(p.offset, value);
    this->setParamChanged(p.id, 0, value, 0);
  }
  void show(NamedParam p, unsigned index, float value) {
    if (sameBits(floatValue(p, index), value)) return;
    this->rawSetIndexedFloatParamByOffset(p.offset, index, value);
    this->setParamChanged(p.id, int(index), value, 0);
  }

  Port* portOf(NamedPort p) const { return this->getPort(p.type, p.mode, p.id); }
  bool isConnected(NamedPort p) const { return this->isPortConnected(p.type, p.mode, p.id); }

  // Of the part of the pass that renders.
  MediaBuffer* bufferOf(RenderContext* c, NamedPort p) const { return this->getMediaBuffer(c, p.type, p.mode, p.id); }
  float* cvOf(RenderContext* c, PortOfType<kCvPort> p) const { return bufferOf(c, p)->cv(); }
  MidiEvent** midiOf(RenderContext* c, PortOfType<kMidiPort> p) const { return bufferOf(c, p)->midi(); }
  double* beatsOf(RenderContext* c, PortOfType<kClockPort> p) const { return bufferOf(c, p)->beats(); }
  MediaBufferAudio* audioOf(RenderContext* c, PortOfType<kAudioPort> p) const {
    return this->getAudioBuffer(c, p.mode, p.id);
  }
};

}  // namespace quarlo_model

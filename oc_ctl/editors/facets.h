#pragma once
#include <array>

#include "model/rack/binding/view_spec.h"
#include "oc_ctl/editors/control.h"
#include "views/kv_audio_waveform.h"
#include "views/kv_envelope.h"
#include "views/kv_fader_pad.h"
#include "views/kv_keyboard.h"
#include "views/kv_xy_pad.h"

// Rows for views that show several parameters, each under a tag of its own. A further kind of view needs no more than
// a list of its facets, which the binding controller takes as it comes:
//
//   static constexpr Facet kBounds[] = {facet<&KVKeymap::setTagFor, KVKeymap::MinVel>(kMinVelocity), ...};
//   shows<KeymapViewSpec>("keymap", kBounds, kEveryIndex)

namespace facet_detail {
template <class View, class... Args>
View* classOf(void (View::*)(Args...));
}

// The view's setter of a tag, with what it takes before the tag, and the parameter that goes under that tag.
template <auto kSetTag, auto... kArgs>
constexpr Facet facet(unsigned paramId, int index = Facet::kIndexOfControl) {
  return {[](KVView& view, int tag) {
            if (auto* own = dynamic_cast<decltype(facet_detail::classOf(kSetTag))>(&view))
              (own->*kSetTag)(kArgs..., tag);
          },
          paramId, index};
}

// A view whose own tag shows `target`. Facets with the parameter 0 are left out.
template <class Spec>
constexpr Control shows(const char* outlet, Target target, std::span<const Facet> facets = {}) {
  Control made{Control::Other, outlet, target};
  made.newSpec = [](quarlo_base::MemoryManager* mm) -> quarlo_model::ViewSpec* { return Spec::newSpec(mm); };
  made.facets = facets;
  return made;
}
// One whose own tag is bound to nothing.
template <class Spec>
constexpr Control shows(const char* outlet, std::span<const Facet> facets, int index = 0) {
  return shows<Spec>(outlet, Target(Target::None, 0, index), facets);
}

template <unsigned kCurrY, unsigned kTargX, unsigned kTargY>
inline constexpr std::array kXyPadFacets{facet<&KVXyPad::setCurrYTag>(kCurrY), facet<&KVXyPad::setTargXTag>(kTargX),
                                         facet<&KVXyPad::setTargYTag>(kTargY)};
template <unsigned kCurrX, unsigned kCurrY, unsigned kTargX, unsigned kTargY>
constexpr Control xyPad(const char* outlet, int index = 0) {
  return shows<quarlo_model::XyPadSpec>(outlet, param(kCurrX, index), kXyPadFacets<kCurrY, kTargX, kTargY>);
}

template <unsigned kTarg, unsigned kQuantize>
inline constexpr std::array kFaderPadFacets{facet<&KVFaderPad::setTargValueTag>(kTarg),
                                            facet<&KVFaderPad::setQuantizeTag>(kQuantize)};
template <unsigned kCurr, unsigned kTarg, unsigned kQuantize>
constexpr Control faderPad(const char* outlet, int index = 0) {
  return shows<quarlo_model::FaderPadSpec>(outlet, param(kCurr, index), kFaderPadFacets<kTarg, kQuantize>);
}

template <unsigned kMode, unsigned kHold, unsigned kOctave>
inline constexpr std::array kKeyboardFacets{facet<&KVKeyboard::setModeTag>(kMode),
                                            facet<&KVKeyboard::setHoldTag>(kHold),
                                            facet<&KVKeyboard::setOctaveTag>(kOctave)};
template <unsigned kNoteOffset, unsigned kMode = 0, unsigned kHold = 0, unsigned kOctave = 0>
constexpr Control keyboard(const char* outlet, int index = kEveryIndex) {
  return shows<quarlo_model::KeyboardSpec>(outlet, param(kNoteOffset, index), kKeyboardFacets<kMode, kHold, kOctave>)
      .noUndo();
}

// The parameters in the order of KVEnvelope::Value.
template <unsigned... kIds>
inline constexpr auto kEnvelopeFacets = []<size_t... kPlaces>(std::index_sequence<kPlaces...>) {
  return std::array{facet<&KVEnvelope::setTagForValue, KVEnvelope::Value(kPlaces + 1)>(kIds)...};
}
(std::make_index_sequence<sizeof...(kIds)>());
template <unsigned kAttack, unsigned... kOthers>
constexpr Control envelope(const char* outlet, int index = 0) {
  static_assert(1 + sizeof...(kOthers) == KVEnvelope::NumValues);
  return shows<quarlo_model::EnvelopeSpec>(outlet, param(kAttack, index), kEnvelopeFacets<kOthers...>);
}

// Files that are dropped on it come under its own tag.
template <unsigned kSampleStart, unsigned kLoopStart, unsigned kLoopEnd>
inline constexpr std::array kWaveformFacets{facet<&KVAudioWaveform::setSampleStartTag>(kSampleStart),
                                            facet<&KVAudioWaveform::setLoopStartTag>(kLoopStart),
                                            facet<&KVAudioWaveform::setLoopEndTag>(kLoopEnd)};
template <unsigned kSampleStart, unsigned kLoopStart, unsigned kLoopEnd>
constexpr Control waveform(const char* outlet, int index = 0) {
  return shows<quarlo_model::AudioWaveformSpec>(outlet, kWaveformFacets<kSampleStart, kLoopStart, kLoopEnd>, index);
}

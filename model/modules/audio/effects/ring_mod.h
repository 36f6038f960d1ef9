/*
 * Multiplies the sound by a sine that is tuned either in hertz or by note number. paramWasSet and
 * presetWasSet only remember which of the two counts, in tunedByNote_; updateNode turns that
 * choice into a frequency and hands it to the node with the other settings.
 */
#pragma once
#include "model/modules/audio/effects/audio_effect.h"
#include "model/nodes/ring_mod_node.h"

namespace quarlo_module {

using RingModEffect = PerChannelEffect<quarlo_node::RingModNode, &quarlo_node::RingModNode::newRingModNode>;

// The sound times a sine. Of frequency and note number the one that was set last tunes it; a preset goes by the note.
class RingMod final : public ModuleType<RingMod, RingModEffect> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("rmod"), "RingMod", "RingMod"}, "RingMod", "Qz05_RingMod"};
  enum Param : unsigned { kAmount = 420, kFrequency = 127, kNoteNumber = 504, kWetDryMix = 419 };
  static constexpr auto kParams =
      extend(StandardModule::kParams, {floatParam(kAmount, "Amount", kPfControl, 0, 4, 1),
                                       floatParam(kFrequency, "Frequency", kPfControl, 1, 1000, 220),
                                       floatParam(kNoteNumber, "Note Number", kPfControl, -12, 96, 30),
                                       floatParam(kWetDryMix, "WetDryMix", kPfControl, 0, 100, 50),
                                       portParam(kAudioIn, "Audio In", 0), portParam(kAudioOut, "Audio Out", 0)});

  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override {
    ModuleType::paramWasSet(id, index, oldValue, newValue);
    // Any other parameter leaves the choice as it was. Neither value is rewritten to match the
    // other, so the unused one may disagree with what sounds.
    if (id == kFrequency || id == kNoteNumber) tunedByNote_ = id == kNoteNumber;
  }
  void presetWasSet(unsigned preset) override {
    ModuleType::presetWasSet(preset);
    // Comes after the base class's part, so that it wins over any choice made there.
    tunedByNote_ = true;
  }

 protected:
  void updateNode(quarlo_node::RingModNode& node) override {
    const float hertz = tunedByNote_ ? music::noteNumToFreq(limitedValue(kNoteNumber)) : limitedValue(kFrequency);
    // The node is retuned only when the frequency has really changed; the other settings are
    // passed on each time.
    if (hertz != node.getFrequency()) node.setFrequency(hertz);
    node.setAmount(limitedValue(kAmount));
    node.setWetDryMix(ratioOfPercent(limitedValue(kWetDryMix)));
  }

 private:
  bool tunedByNote_ = true;
};

}  // namespace quarlo_module

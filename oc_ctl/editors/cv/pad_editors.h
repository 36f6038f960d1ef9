/*
 * Lays out two panels as constexpr tables whose rows tie a named outlet to a parameter of the
 * module class M. A # in an outlet name stands for a number counted from 1, and times() says how
 * many there are. The XY panel is its table alone. The fader panel also keeps the range of its
 * pads in step with the minimum and maximum parameters, and answers questions about the range of a
 * position from the pad itself.
 */
#pragma once
#include "model/modules/cv/sources/fader_box.h"
#include "model/modules/cv/sources/triple_xy.h"
#include "oc_ctl/editors/facets.h"
#include "oc_ctl/editors/kc_module_ctlr.h"
#include "views/kv_button.h"

// The panels of the modules that the hand moves. A double-click on a pad's or fader's title renames it.

class KCTripleXYCtlr final : public ModuleEditor<KCTripleXYCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::TripleXY;
  static constexpr EditorDecl kDecl{"KCTripleXYCtlr", "TripleXYDetail", "TripleXY", {1 / 9.f, 0.4f, 0.6f}};
  // The pad shows four parameters: the current X goes under its own tag and the other three under
  // facet tags. Both targets are also bound to number boxes, so a target has two controls.
  static constexpr Control kControls[] = {
      value("_voice#Label", property(quarlo_event::kPropItemName), "X - Y #").editable().times(M::kPads),
      label("_voice#CurrLabel", "Curr", Just::Centre).times(M::kPads),
      label("_voice#CurrXLabel", "X:").times(M::kPads),
      label("_voice#CurrYLabel", "Y:").times(M::kPads),
      label("_voice#TargLabel", "Targ", Just::Centre).times(M::kPads),
      label("_voice#TargXLabel", "X:").times(M::kPads),
      label("_voice#TargYLabel", "Y:").times(M::kPads),
      label("_voice#GlideLabel", "Glide", Just::Centre).times(M::kPads),
      value("_currX#Label", M::kCurrX, "", Just::Right).times(M::kPads),
      value("_currY#Label", M::kCurrY, "", Just::Right).times(M::kPads),
      real("_targX#NumBox", M::kTargX).accent().times(M::kPads),
      real("_targY#NumBox", M::kTargY).accent().times(M::kPads),
      real("_glide#NumBox", M::kGlideBeats).accent().times(M::kPads),
      xyPad<M::kCurrX, M::kCurrY, M::kTargX, M::kTargY>("_xy#Pad").times(M::kPads),
  };
  static constexpr Frame kFrames[] = {{"_aBlock", BothEnds}, {"_bBlock", BothEnds}, {"_cBlock", BothEnds}};
};

class KCFaderBoxCtlr final : public ModuleEditor<KCFaderBoxCtlr> {
 public:
  using ModuleEditor::ModuleEditor;
  using M = quarlo_module::FaderBox;
  static constexpr EditorDecl kDecl{"KCFaderBoxCtlr", "FaderBoxDetail", "FaderBox", {67 / 72.f, 0.1f, 0.4f}};
  // Glide has two boxes for all the faders, one per group of four as the labels say, so its index
  // is a group and not a fader.
  static constexpr Control kControls[] = {
      label("_currValueLabel", "Curr:", Just::Centre),
      label("_targValueLabel", "Targ:", Just::Centre),
      label("_ccNumLabel", "CC Num", Just::Centre),
      label("_ccMinLabel", "Min Val", Just::Centre),
      label("_ccMaxLabel", "Max Val", Just::Centre),
      label("_midiChLabel", "MIDI Ch", Just::Centre),
      value("_fader#Label", property(quarlo_event::kPropItemName), "F#").editable().times(M::kFaders),
      label("_glide1Label", "Glide 1-4", Just::Centre),
      label("_glide2Label", "Glide 5-8", Just::Centre),
      real("_glide#NumBox", M::kGlideBeats).body().times(2),
      faderPad<M::kCurr, M::kTarg, M::kQuantize>("_cc#FaderPad").times(M::kFaders),
      whole("_cc#NumBox", M::kController).body().times(M::kFaders),
      value("_curr#Label", M::kCurr, "", Just::Right).times(M::kFaders),
      real("_targ#NumBox", M::kTarg, -1000, 1000).accent().times(M::kFaders),
      real("_min#NumBox", M::kMin).body().times(M::kFaders),
      real("_max#NumBox", M::kMax).body().times(M::kFaders),
      label("_quantLabel", "Quantize", Just::Centre),
      toggle("_quant#Button", M::kQuantize, "ON").body().times(M::kFaders),
      menu("_midiChMenu", M::kChannel, "1to16").body(),
  };
  static constexpr Frame kFrames[] = {{"_lhsBlock", BothEnds}, {"_rhsBlock", BothEnds}};

  void createBindings() override {
    ModuleEditor::createBindings();
    // Counts from 1 to match the outlet names, _quant1Button onwards. The table row gives only the
    // text ON.
    for (unsigned n = 1; n <= M::kFaders; ++n)
      out<KVButton>("_quant" + std::to_string(n) + "Button").setOffLabel("Off");
  }
  void updateParamId(int id, int index, ParamValue value, int ignoreTag) override {
    ModuleEditor::updateParamId(id, index, value, ignoreTag);
    // The cast turns a negative index into a huge number, so one comparison rejects both -1 and
    // kFaders.
    if ((id != M::kMin && id != M::kMax) || unsigned(index) >= M::kFaders) return;
    // The range must change before the positions are sent again. If a pad that ended at 1 was
    // given 64 and its maximum now becomes 127, the loop below hands it 64 once more.
    id == M::kMin ? pad(index).setMinValue(value.asFloat()) : pad(index).setMaxValue(value.asFloat());
    // A position that came before its range was held to the old one.
    for (const int position : {M::kCurr, M::kTarg})
      ModuleEditor::updateParamId(position, index, knownValue(position, index), 0);
  }
  void getMinMaxValuesForParamId(int id, int index, float& min, float& max) override {
    if ((id != M::kCurr && id != M::kTarg) || unsigned(index) >= M::kFaders)
      return ModuleEditor::getMinMaxValuesForParamId(id, index, min, max);
    min = pad(index).minValue();
    max = pad(index).maxValue();
  }

 private:
  // Index 0 is _cc1FaderPad. The index is not checked here, so callers test it against kFaders
  // first.
  KVFaderPad& pad(int index) { return out<KVFaderPad>("_cc" + std::to_string(index + 1) + "FaderPad"); }
};

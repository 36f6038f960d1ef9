#pragma once
#include <array>

#include "views/kv_gridded_view.h"

// An envelope's shape with a dot where it is now. Corners are dragged for times and sustain, the dots between them for
// the curves.
class KVEnvelope : public KVGriddedView {
 public:
  enum Value {
    Attack,  // seconds, as all times
    AttackCurve,
    Hold,
    Decay,
    DecayCurve,
    Sustain,
    Release,
    ReleaseCurve,
    Mode,  // 0 with sustain and release, 1 without
    CurrTime,
    CurrValue,
    CurrStage,
    NumValues
  };

  explicit KVEnvelope(ui::Rect frame = {});

  void setTagForValue(Value value, int tag);
  int getNumTags() const override { return NumValues; }
  int getTagAtIndex(int index) const override { return index >= 0 && index < NumValues ? _tags[index] : 0; }
  void setTag(int tag) override;  // that of the attack
  void setFloatValueForTag(float value, int tag) override;
  void setIntValueForTag(int value, int tag) override { setFloatValueForTag(float(value), tag); }
  float value(Value which) const { return _values[which]; }
  void setMaxTime(float seconds);  // of one stage

  int styleScope() const override { return style::EnvelopeScope; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override;

 private:
  struct Handle {
    Value time, level;  // NumValues: doesn't move that way
    ui::Point at;
    double from;  // where its stage begins
  };
  struct Corners4 {
    double attack, hold, decay, sustain, release;  // x where each stage ends
  };
  bool sustains() const { return _values[Mode] == 0; }
  double stageWidth() const;
  double widthOfTime(float seconds) const;
  float timeOfWidth(double width) const;
  Corners4 ends() const;
  void fitWidth();
  double levelAt(int stage, double progress) const;
  std::vector<Handle> handles() const;
  void report(Value which, float value);

  std::array<int, NumValues> _tags{};
  std::array<float, NumValues> _values{0.5f, 0.4f, 0.5f, 0.5f, 0.4f, 0.5f, 0.5f, 0.4f, 0, 0, 0, 0};
  float _maxTime = 60;
  double _zoom = 1;  // fills the view; stays as it is during a drag
  int _dragged = -1;
};

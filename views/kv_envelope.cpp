#include "views/kv_envelope.h"

#include <algorithm>
#include <cmath>

#include "views/palette.h"

using ui::Path;
using ui::Point;
using ui::Rect;

namespace {
enum Stage { Idle, InAttack, InHold, InDecay, InSustain, InRelease };
}

KVEnvelope::KVEnvelope(Rect frame) : KVGriddedView(frame) {
  _bgColor = paletteColor("k4NavBg");
  setMargin(6);
}

// Values

void KVEnvelope::setTagForValue(Value value, int tag) {
  _tags[value] = tag;
  if (value == Attack) _tag = tag;
}

void KVEnvelope::setTag(int tag) { setTagForValue(Attack, tag); }

void KVEnvelope::setFloatValueForTag(float value, int tag) {
  const auto found = std::ranges::find(_tags, tag);
  if (tag == 0 || found == _tags.end() || std::isnan(value)) return;
  float& mine = _values[found - _tags.begin()];
  if (mine == value) return;
  mine = value;
  setNeedsDisplay();
}

void KVEnvelope::setMaxTime(float seconds) {
  _maxTime = std::max(seconds, 0.001f);
  setNeedsDisplay();
}

// Shape. Short times get more room than their share, so that they can be set.

double KVEnvelope::stageWidth() const { return graphRect().w / 4.5 * _zoom; }

void KVEnvelope::fitWidth() {
  _zoom = 1;
  const double used = ends().release - graphRect().x;
  if (used > 0) _zoom = std::clamp(0.92 * graphRect().w / used, 1.0, 6.0);
}

double KVEnvelope::widthOfTime(float seconds) const {
  return stageWidth() * std::cbrt(std::clamp(seconds / _maxTime, 0.0f, 1.0f));
}

float KVEnvelope::timeOfWidth(double width) const {
  const double share = std::clamp(width / stageWidth(), 0.0, 1.0);
  return float(_maxTime * share * share * share);
}

KVEnvelope::Corners4 KVEnvelope::ends() const {
  Corners4 ends{};
  ends.attack = graphRect().x + widthOfTime(_values[Attack]);
  ends.hold = ends.attack + widthOfTime(_values[Hold]);
  ends.decay = ends.hold + widthOfTime(_values[Decay]);
  ends.sustain = ends.decay + (sustains() ? stageWidth() / 2 : 0);
  ends.release = ends.sustain + (sustains() ? widthOfTime(_values[Release]) : 0);
  return ends;
}

double KVEnvelope::levelAt(int stage, double progress) const {
  const double sustain = sustains() ? std::clamp(_values[Sustain], 0.0f, 1.0f) : 0;
  const auto power = [](double base, float curve) { return std::pow(base, calcCurveExponent(curve)); };
  switch (stage) {
    case InAttack:
      return power(progress, _values[AttackCurve]);
    case InHold:
      return 1;
    case InDecay:
      return power(1 - progress, _values[DecayCurve]) * (1 - sustain) + sustain;
    case InSustain:
      return sustain;
    case InRelease:
      return power(1 - progress, _values[ReleaseCurve]) * sustain;
    default:
      return 0;
  }
}

std::vector<KVEnvelope::Handle> KVEnvelope::handles() const {
  const Corners4 end = ends();
  const double start = graphRect().x;
  const auto at = [&](double from, double to, int stage, double progress) {
    return Point{from + (to - from) * progress, yOfShare(levelAt(stage, progress))};
  };
  std::vector<Handle> all{{Attack, NumValues, at(start, end.attack, InAttack, 1), start},
                          {Hold, NumValues, at(end.attack, end.hold, InHold, 1), end.attack},
                          {Decay, sustains() ? Sustain : NumValues, at(end.hold, end.decay, InDecay, 1), end.hold},
                          {NumValues, AttackCurve, at(start, end.attack, InAttack, 0.5), 0},
                          {NumValues, DecayCurve, at(end.hold, end.decay, InDecay, 0.5), 0}};
  if (sustains()) {
    all.push_back({Release, NumValues, at(end.sustain, end.release, InRelease, 1), end.sustain});
    all.push_back({NumValues, ReleaseCurve, at(end.sustain, end.release, InRelease, 0.5), 0});
  }
  return all;
}

void KVEnvelope::drawRect(ui::Canvas& canvas, Rect) {
  drawGround(canvas);
  if (_dragged < 0) fitWidth();
  if (!_mainColor) return;
  const Corners4 end = ends();
  const std::array<std::pair<double, double>, 5> stages{{{graphRect().x, end.attack},
                                                         {end.attack, end.hold},
                                                         {end.hold, end.decay},
                                                         {end.decay, end.sustain},
                                                         {end.sustain, end.release}}};
  Path line;
  line.moveTo({graphRect().x, yOfShare(0)});
  for (int stage = InAttack; stage <= (sustains() ? InRelease : InDecay); ++stage) {
    const auto [from, to] = stages[stage - 1];
    const int steps = stage == InHold || stage == InSustain ? 1 : std::max(1, int((to - from) / 2));
    for (int step = 0; step <= steps; ++step) {
      const double progress = double(step) / steps;
      line.lineTo({from + (to - from) * progress, yOfShare(levelAt(stage, progress))});
    }
  }
  Path area = line;
  area.lineTo({line.current().x, yOfShare(0)});
  area.close();
  canvas.fill(area, _mainColor->withAlpha(0.18));
  canvas.stroke(line, *_mainColor, 1.5);
  for (const Handle& handle : handles()) {
    const double radius = handle.time == NumValues ? 2 : 3;
    canvas.fill(Path::oval({handle.at.x - radius, handle.at.y - radius, 2 * radius, 2 * radius}),
                handle.time == NumValues ? ui::Color::white(1, 0.6) : *_mainColor);
  }
  const int stage = int(_values[CurrStage]);
  if (stage < InAttack || stage > InRelease) return;
  const auto [from, to] = stages[stage - 1];
  const double x = from + (to - from) * std::clamp(_values[CurrTime], 0.0f, 1.0f);
  canvas.fill(Rect{std::floor(x), graphRect().y, 1, graphRect().h}, ui::Color::white(1, 0.35));
  canvas.fill(Path::oval({x - 3, yOfShare(std::clamp(_values[CurrValue], 0.0f, 1.0f)) - 3, 6, 6}), ui::Color::white(1));
}

// Mouse

void KVEnvelope::report(Value which, float value) {
  _values[which] = value;
  setNeedsDisplay();
  _delegate->viewChangedFloatValue(_tags[which], value);
}

void KVEnvelope::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  if (needsLayout()) recalcLayout();
  fitWidth();
  const Point at = convert(event);
  const auto all = handles();
  double nearest = 9;  // pixels
  _dragged = -1;
  for (int i = 0; i < int(all.size()); ++i) {
    const double away = std::hypot(at.x - all[i].at.x, at.y - all[i].at.y);
    if (away >= nearest) continue;
    nearest = away;
    _dragged = i;
  }
  if (_dragged < 0 || !event.has(ui::Option)) return;
  for (const Value value : {all[_dragged].time, all[_dragged].level})
    if (value != NumValues) _delegate->setDefaultValueForView(_tags[value]);
  _dragged = -1;
}

void KVEnvelope::mouseDragged(const ui::Event& event) {
  if (_dragged < 0 || !_enabled) return;
  const Handle handle = handles()[_dragged];
  const Point at = convert(event);
  if (handle.time != NumValues) report(handle.time, timeOfWidth(at.x - handle.from));
  if (handle.level == Sustain) report(Sustain, float(shareOfY(at.y)));
  if (handle.level != NumValues && handle.level != Sustain)  // the rising line bends the other way
    report(handle.level, limitFloatValue(float(1 - 2 * shareOfY(at.y)), -1, 1));
}

void KVEnvelope::mouseUp(const ui::Event& event) {
  _dragged = -1;
  KVView::mouseUp(event);
}

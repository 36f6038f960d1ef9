/*
 * Shows the zones of a sampler on a grid of notes and velocities and lets the mouse change the
 * current one. The bounds are kept in _ranges: setters write them by tag and zone, and a drag
 * writes them too and reports each changed bound under the same tag. Which zones exist, and their
 * names and colours, is asked of the delegate each time. A press settles the zone, the grip and a
 * copy of the range, from which mouseDragged() works until the release drops the grip.
 */
#include "views/sampler/kv_keymap.h"

#include "platform/midi_bytes.h"
#include "views/fonts.h"
#include "views/palette.h"

using ui::Rect;

KVKeymap::KVKeymap(Rect frame) : KVView(frame) {
  _viewStyle = Flat;
  _borderStyle = style::NoBorder;
  _bgColor = paletteColor("Gray3Clr");
  _detail1Color = paletteColor("Gray7Clr");
  _textColor = paletteColor("Gray9Clr");
  _fontAttrs = namedFont("KVMedFont");
}

// Values --------------------------------------------------------------------------------------------------------------

void KVKeymap::setIntValueIndexForTag(int value, int zone, int tag) {
  if (zone < 0 || zone >= kMaxZones) return;
  if (tag == _tags[MinNoteNum]) _ranges[size_t(zone)].minNoteNum = std::clamp(value, 0, KeyRange::kHighestNote);
  if (tag == _tags[MaxNoteNum]) _ranges[size_t(zone)].maxNoteNum = std::clamp(value, 0, KeyRange::kHighestNote);
  setNeedsDisplay();
}

void KVKeymap::setFloatValueIndexForTag(float value, int zone, int tag) {
  // A NaN would spoil the zone's rectangle, and as it differs even from itself, a drag could
  // report a bound that had not moved.
  if (zone < 0 || zone >= kMaxZones || std::isnan(value)) return;
  if (tag == _tags[MinVel]) _ranges[size_t(zone)].minVel = limitFloatValue(value, 0, 1);
  if (tag == _tags[MaxVel]) _ranges[size_t(zone)].maxVel = limitFloatValue(value, 0, 1);
  setNeedsDisplay();
}

Rect KVKeymap::rectForZone(int zone) const {
  const KeyRange range = rangeForZone(zone);
  const double height = yGridWidth() * KeyRange::kVelocitySteps;
  // The highest note belongs to the zone, hence the + 1: a zone of note 60 alone, at 8 pixels a
  // note, starts at 480 and is 8 wide.
  return {range.minNoteNum * xGridWidth(), range.minVel * height + kBottomMargin,
          (range.maxNoteNum + 1 - range.minNoteNum) * xGridWidth(), (range.maxVel - range.minVel) * height};
}

void KVKeymap::setCurrZone(int zone, bool notify) {
  if (std::exchange(_currZone, zone) != zone) _grip = KeyRange::NoGrip;  // a pedal must not hand the drag another
  if (notify && zones()) zones()->newCurrentZone(zone);
  setNeedsDisplay();
}

// Tries each zone once at most, going round from the current one, and changes nothing if none is
// active. A firstStep of 0 tries the current zone first, so an active one stays. The second
// remainder brings negative numbers back into range: from zone 0 of 4, a step of -1 gives -1, then
// 3. Without zones the loop does not run, so nothing is divided by 0.
void KVKeymap::goToActiveZone(int firstStep, int step) {
  const int count = numZones();
  for (int tried = 0; tried < count; ++tried) {
    const int zone = ((_currZone + firstStep + tried * step) % count + count) % count;
    if (!isActive(zone)) continue;
    if (zone != _currZone) setCurrZone(zone, true);
    return;
  }
}

// Drawing -------------------------------------------------------------------------------------------------------------

void KVKeymap::drawKeys(ui::Canvas& canvas) {
  constexpr int kNumVelSubdivs = 8;
  constexpr std::string_view kOctave = "|b b |b b b ";  // a black key, or a line between two white ones
  const Rect map{0, kBottomMargin, bounds().w, bounds().h - kBottomMargin};
  const ui::Color black = paletteColor("Gray2Clr");
  for (int note = 0; note < kNumNotes; ++note) {
    const double x = note * xGridWidth();
    // Note 61 gives index 1, a black key filled over its whole width. Note 65 gives index 5, a
    // line one pixel wide at the left of F, as no black key parts it from E.
    const char key = kOctave[size_t(note % 12)];
    if (key != ' ')
      canvas.fill(Rect{x, map.y, key == 'b' ? xGridWidth() : 1, map.h},
                  note == midi::kMiddleC ? ui::Color{1, 0, 0} : black);
    // Note 0 is C-2, so note 60 is labelled C3.
    if (note % 12 == 0) drawString(canvas, "C" + std::to_string(note / 12 - 2), {x, 2});
  }
  if (!_detail1Color) return;
  canvas.frame(map, *_detail1Color);
  for (int line = 1; line < kNumVelSubdivs; ++line)
    canvas.fill(Rect{0, map.y + line * std::trunc(map.h / kNumVelSubdivs), map.w, 1}, _detail1Color->withAlpha(0.4));
}

// Needs an active zone, as zones() is used without a test; drawRect() sees to that.
void KVKeymap::drawZone(ui::Canvas& canvas, int zone) {
  const Rect area = rectForZone(zone);
  const ui::Color color = zones()->colorForZone(zone), white = ui::Color::white(1);
  const bool current = zone == _currZone;
  canvas.frame(area, current ? white : color);
  if (current) canvas.frame(area.inset(1), white);
  canvas.fill(area, color.withAlpha(0.25));
  ui::FontAttrs font = _fontAttrs;
  font.color = current ? white : _textColor.value_or(white);
  canvas.text(zones()->nameForZone(zone), {area.x + 4, area.y + 2}, font);
}

void KVKeymap::drawRect(ui::Canvas& canvas, Rect dirty) {
  drawBackground(canvas, dirty);
  drawKeys(canvas);
  for (int zone = 0; zone < numZones(); ++zone)
    if (zone != _currZone && isActive(zone)) drawZone(canvas, zone);
  // The current zone comes last, so that it lies over those it overlaps. mouseDown() prefers it in
  // the same way.
  if (isActive(_currZone)) drawZone(canvas, _currZone);
}

// Mouse ---------------------------------------------------------------------------------------------------------------

KeyRange::Grip KVKeymap::gripAt(ui::Point at) const {
  constexpr double kEdge = 10, kLeastWithEdges = 25;
  const Rect area = rectForZone(_currZone);
  if (area.w > kLeastWithEdges && at.x < area.x + kEdge) return KeyRange::LeftEdge;
  if (area.w > kLeastWithEdges && at.x > area.maxX() - kEdge) return KeyRange::RightEdge;
  if (area.h > kLeastWithEdges && at.y < area.y + kEdge) return KeyRange::BottomEdge;
  if (area.h > kLeastWithEdges && at.y > area.maxY() - kEdge) return KeyRange::TopEdge;
  return KeyRange::Move;
}

void KVKeymap::mouseDown(const ui::Event& event) {
  if (isContextualMenuEvent(event)) return KVView::mouseDown(event);
  // Cleared before the search, so that a press beside all zones leaves nothing to drag.
  _grip = KeyRange::NoGrip;
  _dragStart = convert(event);
  const auto isHit = [&](int zone) { return isActive(zone) && rectForZone(zone).contains(_dragStart); };
  if (!isHit(_currZone)) {
    int zone = 0;
    while (zone < numZones() && !isHit(zone)) ++zone;
    if (zone == numZones()) return;
    setCurrZone(zone, true);
  }
  // Only now, since setCurrZone() drops the grip when the zone changes. The range is also read
  // after the delegate has heard of the new zone.
  _grip = gripAt(_dragStart);
  _taken = rangeForZone(_currZone);
}

void KVKeymap::mouseDragged(const ui::Event& event) {
  if (isContextualMenuEvent(event) || _grip == KeyRange::NoGrip || !isActive(_currZone)) return;
  const ui::Point at = convert(event), by = at - _dragStart;
  scrollToVisible({at.x, at.y, 1, 1});
  // Worked out from the range at the press and the whole way since then, so that rounding does not
  // add up from event to event. At 8 pixels a note, 12 pixels are 1.5 notes and round to 2.
  const KeyRange now =
      _taken.dragged(_grip, int(std::lround(by.x / xGridWidth())), int(std::lround(by.y / yGridWidth())));
  const int zone = _currZone;
  // The whole new range is stored before the first report, so a delegate that reads it back finds
  // all four bounds up to date. The zone's number is held in a local because a delegate may change
  // the current zone meanwhile.
  const KeyRange was = std::exchange(_ranges[size_t(zone)], now);
  if (now.minVel != was.minVel) _delegate->viewChangedIndexFloatValueModFlags(_tags[MinVel], zone, now.minVel, 0);
  if (now.maxVel != was.maxVel) _delegate->viewChangedIndexFloatValueModFlags(_tags[MaxVel], zone, now.maxVel, 0);
  if (now.minNoteNum != was.minNoteNum)
    _delegate->viewChangedIndexIntValueModFlags(_tags[MinNoteNum], zone, now.minNoteNum, 0);
  if (now.maxNoteNum != was.maxNoteNum)
    _delegate->viewChangedIndexIntValueModFlags(_tags[MaxNoteNum], zone, now.maxNoteNum, 0);
  setNeedsDisplay();
}

#pragma once
#include <array>
#include <cmath>

#include "platform/midi_bytes.h"
#include "views/kv_view.h"
#include "views/sampler/keymap_drag.h"

// What a key map asks of its delegate, besides being a ViewDelegate.
class KeymapDelegate {
 public:
  virtual int numZonesForKeymap() const = 0;
  virtual bool keymapIsActiveForZone(int zone) const = 0;
  virtual std::string nameForZone(int zone) const = 0;
  virtual ui::Color colorForZone(int zone) const = 0;
  virtual void newCurrentZone(int zone) = 0;

 protected:
  ~KeymapDelegate() = default;
};

// A sampler's zones as rectangles, notes across and velocities upwards. A zone and its edges can be dragged. The four
// bounds come and go under a tag each, with the zone as their index.
class KVKeymap : public KVView {
 public:
  static constexpr int kMaxZones = 128;
  enum Bound { MinVel, MaxVel, MinNoteNum, MaxNoteNum, NumBounds };

  explicit KVKeymap(ui::Rect frame = {});

  void setTagFor(Bound bound, int tag) { _tags[bound] = tag; }
  int getNumTags() const override { return NumBounds; }
  int getTagAtIndex(int index) const override { return index >= 0 && index < NumBounds ? _tags[size_t(index)] : 0; }
  void setIntValueIndexForTag(int value, int zone, int tag) override;
  void setFloatValueIndexForTag(float value, int zone, int tag) override;
  KeyRange rangeForZone(int zone) const { return zone >= 0 && zone < kMaxZones ? _ranges[size_t(zone)] : KeyRange{}; }
  ui::Rect rectForZone(int zone) const;

  int currZone() const { return _currZone; }
  void setCurrZone(int zone, bool notify);
  // These three pass over zones that are not in the map.
  void nextKeymapZone() { goToActiveZone(1, 1); }
  void prevKeymapZone() { goToActiveZone(-1, -1); }
  void leaveInactiveZone() { goToActiveZone(0, 1); }

  void drawRect(ui::Canvas&, ui::Rect dirty) override;
  void mouseDown(const ui::Event&) override;
  void mouseDragged(const ui::Event&) override;
  void mouseUp(const ui::Event&) override { _grip = KeyRange::NoGrip; }

 private:
  static constexpr int kNumNotes = midi::kNotes;
  static constexpr double kBottomMargin = 15;

  KeymapDelegate* zones() const { return dynamic_cast<KeymapDelegate*>(delegate()); }
  int numZones() const { return zones() ? std::min(zones()->numZonesForKeymap(), kMaxZones) : 0; }
  bool isActive(int zone) const { return zone >= 0 && zone < numZones() && zones()->keymapIsActiveForZone(zone); }
  void goToActiveZone(int firstStep, int step);
  double xGridWidth() const { return std::max(std::trunc(bounds().w / kNumNotes), 1.0); }
  double yGridWidth() const { return std::max(std::trunc((bounds().h - kBottomMargin) / 128), 1.0); }
  KeyRange::Grip gripAt(ui::Point) const;
  void drawKeys(ui::Canvas&);
  void drawZone(ui::Canvas&, int zone);

  std::array<int, NumBounds> _tags{};
  std::array<KeyRange, kMaxZones> _ranges{};
  int _currZone = 0;
  KeyRange::Grip _grip = KeyRange::NoGrip;
  KeyRange _taken;  // as it was at the press
  ui::Point _dragStart;
};

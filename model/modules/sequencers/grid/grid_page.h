#pragma once
#include <algorithm>

#include "model/modules/sequencers/sequencer.h"
#include "model/rack/module/grid_surface.h"
#include "model/rack/module/module_remote_info.h"

// A sequencer on a controller's pads. A page holds nothing: it paints what the module has, and edits the module. What a
// press has changed is found by painting before and after, so the pads can't show anything else.
namespace quarlo_module {

using music::GridColors;
using music::GridColumn;
using music::GridPad;

enum GridPageNum : unsigned {
  kEditPage,
  kPlayPage,
  kStartEndPage,
  kSeqCtlPage,
  kGatePage,
  kVelocityPage,
  kDividePage,
  kRandomJumpPage,
  kStepLenPage,
  kGroovePage,
  kStepRepeatPage,
  kPitchGlidePage,
  kAltEditPage,
  kMenuPage = GridHooks::kEditMenuPage,
  kProbabilityPage = 15,
  kSemitonePage,
};

// One controller on one sequencer, for the time of a call.
struct Pads {
  Sequencer& seq;
  GridSurface& grid;
  ModuleRemoteInfo& place;
  unsigned section;  // the eight steps that columns stand for

  int stepAt(unsigned column) const { return int(section * music::kGridSize + column); }
  unsigned columnOf(int step) const { return unsigned(step - stepAt(0)); }  // 8 or more: not in view

  int whole(unsigned id, int index = 0) const { return seq.getIntParamById(id, unsigned(index)); }
  float real(unsigned id, int index = 0) const { return seq.getFloatParamById(id, unsigned(index)); }
  void set(unsigned id, int index, ParamValue value, Origin origin = Origin::kHand) const {
    seq.setParamById(id, unsigned(index), value, {.origin = origin});
  }
  void setIfOther(unsigned id, int value) const {
    if (whole(id) != value) set(id, 0, value);
  }
  template <class Type>
  Type& as() const {
    return ::as<Type>(seq);
  }
};

// As it is, a dark page.
class GridPage {
 public:
  // Also on the dispatcher's thread: it only reads.
  virtual GridColors paint(const Pads&) const { return music::filledWith<GridColors>(music::kPadOff); }
  virtual bool shows(unsigned paramId) const { return false; }

  virtual void press(const Pads&, GridPad) const {}
  virtual void release(const Pads&, GridPad) const {}
  virtual void turn(const Pads&, unsigned knob, unsigned value, bool relative) const {}

  virtual void stepBegins(const Pads&, int step) const {}              // each step
  virtual void showStep(const Pads&, int previous, int step) const {}  // as often as the device can take it

 protected:
  static bool isOneOf(unsigned id, std::initializer_list<unsigned> ids) { return std::ranges::count(ids, id) > 0; }
};

// A column for each of eight steps; that of the step that plays stands out.
class ColumnPage : public GridPage {
 public:
  GridColors paint(const Pads&) const override;
  void press(const Pads&, GridPad) const override;
  void showStep(const Pads&, int previous, int step) const override;

 protected:
  virtual GridColumn column(const Pads&, int step, bool playing) const = 0;
  virtual bool choose(const Pads&, GridPad) const { return false; }  // true: the pad is no step's, and that's all
  virtual void edit(const Pads&, int step, GridPad) const = 0;       // the sequence is long enough by now

  static unsigned background(bool playing) { return playing ? music::kYellowFull : music::kPadOff; }
};

// A lane of numbers: a pad or a knob sets the step's.
class LanePage final : public ColumnPage {
 public:
  using Painter = GridColumn (*)(const Pads&, float value, bool playing);
  using ValueForRow = float (*)(const Pads&, unsigned row, float now);
  struct Knob {
    unsigned lane;
    float min, max;
  };
  constexpr LanePage(unsigned lane, Painter painter, ValueForRow valueForRow, Knob knob)
      : lane_(lane), painter_(painter), valueForRow_(valueForRow), knob_(knob) {}
  constexpr LanePage(unsigned lane, Painter painter, ValueForRow valueForRow, float min, float max)
      : LanePage(lane, painter, valueForRow, {lane, min, max}) {}

  bool shows(unsigned paramId) const override { return paramId == lane_ || paramId == kNsStepLengthModeID; }
  void turn(const Pads&, unsigned knob, unsigned value, bool relative) const override;

  // For values from 0 to 1. The lowest pad takes the lowest bar away.
  template <unsigned kColor>
  static GridColumn bar(const Pads&, float value, bool playing) {
    return barOf(value, kColor, playing);
  }
  static float barValue(const Pads&, unsigned row, float now);
  static float gateValue(const Pads&, unsigned row, float now);

 private:
  GridColumn column(const Pads& pads, int step, bool playing) const override {
    return painter_(pads, pads.real(lane_, step), playing);
  }
  void edit(const Pads& pads, int step, GridPad pad) const override {
    pads.set(lane_, step, valueForRow_(pads, pad.row, pads.real(lane_, step)));
  }
  static GridColumn barOf(float value, unsigned color, bool playing);

  unsigned lane_;
  Painter painter_;
  ValueForRow valueForRow_;
  Knob knob_;
};

// The top row chooses one of eight octaves, the others are the degrees of a scale in it, the first at the bottom.
class DegreePage : public ColumnPage {
 public:
  static constexpr unsigned kMiddlePart = 5, kLastPart = 8;  // parts count from 1; the middle one has the unison

 protected:
  bool choose(const Pads&, GridPad) const override;
  static GridColumn emptyColumn(const Pads&, int step, bool playing);
  static int degreeAt(unsigned row) { return int(music::kGridSize - row); }
  static int octaveOf(const Pads& pads) { return int(pads.place.currPart) - int(kMiddlePart); }
  struct OctaveAndSemitone {
    int octave, semitone;
  };
  static OctaveAndSemitone octaveAndSemitone(float interval);
  static void widenRangeFor(const Pads&, int interval);  // only the narrowest range does
  // An interval, on its degree whatever its octave: the colour says whether that is the one in view.
  static void markInterval(GridColumn&, const Pads&, int octave, int degree, bool offScale);

  // With a degree held, the pad above it sharpens it and the pad below flattens it.
  struct Degree {
    unsigned row;
    int shift;
  };
  static Degree degreeMeant(const Pads&, GridPad);
};

// Pads that are played, and recorded like a keyboard. Those of the step that plays light up.
class PlayedPage : public GridPage {
 public:
  using PadSet = uint64_t;  // a bit for each, row by row

 protected:
  static PadSet only(GridPad pad) { return PadSet(1) << pad.index(); }
  void lightOnly(const Pads&, PadSet, unsigned color) const;  // those lit before get their own colour back
  void restore(const Pads&, GridPad) const;
  static void startNote(const Pads&, GridPad, int note, float velocity);
  static void endNote(const Pads&, GridPad, float velocity);  // the one that the pad started, if any
};

}  // namespace quarlo_module

// The sampler on a controller's pads. As with the sequencers, a page holds nothing: it paints what the module has, and
// edits the module. What a pad has changed is found by painting before and after.
#include <cmath>

#include "model/modules/samplers/live/multi_sampler.h"
#include "model/music/grid_keyboard.h"
#include "model/rack/module/grid_surface.h"
#include "model/rack/module/module_remote_info.h"
#include "model/rack/module/remote_surface.h"

namespace quarlo_module {

using music::GridColors;
using music::GridPad;

namespace sampler_pads {
namespace {

using namespace music;

// One controller on one sampler, for the time of a call.
struct Pads {
  // Both are references and nothing is kept here, so an object of this type must not outlive the
  // call.
  MultiSampler& sampler;
  ModuleRemoteInfo& place;

  unsigned zone() const { return unsigned(sampler.currentZone()); }
  ParamValue valueOf(unsigned id, unsigned zone) const {  // 0 without such a zone
    const ZoneInfo* record = sampler.getZoneInfo(zone);
    return record ? record->currentValueOf(id) : ParamValue(0);
  }
  // The origin tells that the change came from the controller and not from elsewhere.
  void setOf(unsigned id, unsigned zone, ParamValue value) const {
    sampler.setParamById(id, zone, value, {.origin = Origin::kController});
  }

  // Of the current zone.
  int whole(unsigned id) const { return valueOf(id, zone()).asInt(); }
  float real(unsigned id) const { return valueOf(id, zone()).asFloat(); }
  void set(unsigned id, ParamValue value) const { setOf(id, zone(), value); }
};

// Whole rows that are read like lines of text.
struct Rows {
  unsigned first, count;

  constexpr unsigned size() const { return count * kGridSize; }
  bool contain(GridPad pad) const { return pad.row >= first && pad.row < first + count; }
  // Only for a pad that the rows contain, as the subtraction is unsigned. In rows from 4 on, the
  // pad in row 5 and column 3 has index 43 and place 43 - 32 = 11.
  unsigned placeOf(GridPad pad) const { return pad.index() - first * kGridSize; }
  std::span<unsigned> of(GridColors& colors) const { return std::span(colors).subspan(first * kGridSize, size()); }
};

// The first `count` pads stand for as many things, of which one may be chosen.
void paintChoice(std::span<unsigned> cells, size_t count, size_t chosen, unsigned lit, unsigned dim) {
  // A count beyond the cells is cut off. A chosen value at or past the count lights none, which
  // callers use for a choice that is out of view.
  for (size_t i = 0; i < std::min(count, cells.size()); ++i) cells[i] = i == chosen ? lit : dim;
}

// As it is, a dark page.
class Page : protected SamplerIds {
 public:
  virtual void paint(const Pads&, GridColors&) const {}  // on dark pads; also on the dispatcher's thread
  // Asked when a parameter changes, to find out whether the page must be painted again. A page
  // that shows a parameter but doesn't name it here would go stale.
  virtual bool shows(unsigned paramId, bool ofCurrentZone) const { return false; }
  virtual void press(const Pads&, GridPad) const {}
  virtual void release(const Pads&, GridPad) const {}

  // Starts from dark pads, so paint only sets what is lit and nothing remains from an earlier
  // picture.
  GridColors picture(const Pads& pads) const {
    auto colors = filledWith<GridColors>(kPadOff);
    paint(pads, colors);
    return colors;
  }

 protected:
  static bool isOneOf(unsigned id, std::initializer_list<unsigned> ids) { return std::ranges::count(ids, id) > 0; }
};

// Places in the buffer ------------------------------------------------------------------------------------------------

// Only a free zone chooses its own stretch. A loop shows an L instead, a slice an S.
class StretchPage : public Page {
 public:
  // Final, so that the pages below only supply the stretch itself and can't forget the two kinds
  // of zone that have no stretch to edit.
  void paint(const Pads& pads, GridColors& colors) const final {
    // Pairs of row and column, with row 0 at the top.
    constexpr GridPad kL[] = {{2, 3}, {3, 3}, {4, 3}, {5, 3}, {5, 4}, {5, 5}};
    constexpr GridPad kS[] = {{1, 3}, {1, 4}, {1, 5}, {2, 3}, {3, 3}, {3, 4}, {3, 5}, {4, 5}, {5, 3}, {5, 4}, {5, 5}};
    if (pads.whole(kZoneType) == kLoopZone) {
      for (GridPad pad : kL) colors[pad.index()] = kAmberLow;
    } else if (pads.whole(kZoneType) == kSliceZone) {
      for (GridPad pad : kS) colors[pad.index()] = kGreenLow;
    } else {
      paintStretch(pads, colors);
    }
  }
  // For loops and slices the pads do nothing, in line with the letter that is shown.
  void press(const Pads& pads, GridPad pad) const final {
    if (const int type = pads.whole(kZoneType); type != kLoopZone && type != kSliceZone) editStretch(pads, pad);
  }
  bool shows(unsigned id, bool ofCurrentZone) const override {
    return ofCurrentZone && isOneOf(id, {kZoneType, kZoneZoomStart, kZoneZoomEnd});
  }

 protected:
  virtual void paintStretch(const Pads&, GridColors&) const = 0;
  virtual void editStretch(const Pads&, GridPad) const = 0;

  struct Zoom {  // in percent of the buffer
    float start, end;
    float width() const { return end - start; }
  };
  // The result is wider than 0 in either case, which matters as the pages divide by the width. A
  // start of 40 with an end of 40 gives 0 to 100.
  static Zoom zoomOf(const Pads& pads) {  // the whole buffer, where none is set
    const float start = pads.real(kZoneZoomStart), end = std::min(pads.real(kZoneZoomEnd), 100.f);
    return start >= 0 && end > start ? Zoom{start, end} : Zoom{0, 100};
  }
  static bool goesByLength(const Pads& pads) { return pads.whole(kBoundsMode) != kFreeBounds; }
};

// The first 32 pads are for the start and the next 24 for the length. The bottom row belongs to
// neither and stays dark.
constexpr Rows kStarts{0, 4}, kLengths{4, 3};

// Above, where in the zoom the zone starts. Below, the length of its loop as the period of a note.
class BoundsPage final : public StretchPage {
  // Each pad is six semitones below the one before: pad 0 is note 72, pad 12 is note 0 and pad 23
  // is note -66.
  static constexpr float kFirstNote = 72, kSemitonesPerPad = 6;  // downwards, and on below note 0

  bool shows(unsigned id, bool ofCurrentZone) const override {
    return StretchPage::shows(id, ofCurrentZone) ||
           (ofCurrentZone && isOneOf(id, {kSampleStart, kBoundsMode, kLoopLengthNote}));
  }
  void paintStretch(const Pads& pads, GridColors& colors) const override {
    const Zoom zoom = zoomOf(pads);
    // The inverse of editStretch. In a zoom from 0 to 100, a start of 25 percent gives 25 * 32 /
    // 100 = 8, the first pad of the second row.
    const float start = std::round((pads.real(kSampleStart) - zoom.start) * kStarts.size() / zoom.width());
    const bool inView = start >= 0 && start < kStarts.size();
    // A start outside the zoom lights no pad, while the row of dim ones stays.
    paintChoice(kStarts.of(colors), kStarts.size(), inView ? size_t(start) : kStarts.size(), kAmberFull, kGreenLow);
    if (!goesByLength(pads)) return;
    // Note 60 gives (72 - 60) / 6 = 2, the third pad. Notes between two pads fall to the lower
    // number: 61 gives 1.83 and so pad 1.
    const float length = (kFirstNote - std::trunc(pads.real(kLoopLengthNote))) / kSemitonesPerPad;
    // Notes past either end show on the first or last pad, so a length is lit here whatever its
    // value.
    paintChoice(kLengths.of(colors), kLengths.size(), size_t(limitValue(length, 0, kLengths.size() - 1)), kAmberFull,
                kRedLow);
  }
  void editStretch(const Pads& pads, GridPad pad) const override {
    if (kStarts.contain(pad)) {
      const Zoom zoom = zoomOf(pads);
      // Pad 8 in a zoom from 50 to 100 gives 8 * 50 / 32 + 50 = 62.5 percent.
      const float start = float(kStarts.placeOf(pad)) * zoom.width() / kStarts.size() + zoom.start;
      // A start that is already there isn't set again.
      if (start != pads.real(kSampleStart)) pads.set(kSampleStart, start);
    } else if (kLengths.contain(pad) && goesByLength(pads)) {
      // Lengths only answer while the bounds go by length. With free bounds these rows are dark as
      // well.
      pads.set(kLoopLengthNote, kFirstNote - kSemitonesPerPad * float(kLengths.placeOf(pad)));
    }
  }
};

// The loop's length in equal parts of the zoom, or of its half or quarter. Those past the buffer's end are dark.
class SubdividedLengths final : public StretchPage {
  static float percentPerPad(const Pads& pads) {
    enum { kQuarterOfZoom = 5, kHalfOfZoom = 6 };
    const int mode = pads.whole(kGridLengthMode);
    const float share = mode == kQuarterOfZoom ? 0.25f : mode == kHalfOfZoom ? 0.5f : 1;
    // With the whole buffer in the zoom, one of the 24 pads is about 4.17 percent; for half of the
    // zoom it is about 2.08. Other modes than the two above take the whole zoom.
    return zoomOf(pads).width() * share / kLengths.size();
  }
  // What is left of the buffer after the start of the zone, in percent. No loop can be longer.
  static float room(const Pads& pads) { return 100 - pads.real(kSampleStart); }
  static size_t gr_GetCoordForZoneLength(const Pads& pads) {
    // Pad 0 stands for one part, not for none, hence the 1 that is taken off. A length of 25
    // percent at 4.17 per pad is 6 parts, pad 5.
    return size_t(limitValue(std::round(pads.real(kLoopLength) / percentPerPad(pads)) - 1, 0, kLengths.size() - 1));
  }

  void paintStretch(const Pads& pads, GridColors& colors) const override {
    const std::span<unsigned> cells = kLengths.of(colors);
    // A pad is lit if its part begins before the end of the buffer. With a start at 90 percent,
    // pads 0 to 2 are lit, as 8.33 is below the 10 that are left.
    for (size_t i = 0; i < cells.size(); ++i)
      cells[i] = float(i) * percentPerPad(pads) < room(pads) ? kRedLow : kPadOff;
    // After the loop, which would paint over it otherwise.
    cells[gr_GetCoordForZoneLength(pads)] = kAmberFull;
  }
  void editStretch(const Pads& pads, GridPad pad) const override {
    // The last lit pad may stand for more than is left and is then cut: with 10 percent left, pad
    // 2 gives 10 and not 12.5.
    if (kLengths.contain(pad))
      pads.set(kLoopLength, std::min(float(kLengths.placeOf(pad) + 1) * percentPerPad(pads), room(pads)));
  }
};

// The pads are the whole buffer. One moves the zoom there; a second, while the first is held, is its other end.
class FocusPage final : public StretchPage {
  static constexpr float kPercentPerPad = 100.f / kGridPads;

  void paintStretch(const Pads& pads, GridColors& colors) const override {
    const Zoom zoom = zoomOf(pads);
    // An end of 100 percent would fall just past the last pad, hence the limit.
    const unsigned last = std::min(unsigned(zoom.end / kPercentPerPad), kGridPads - 1);
    for (auto i = unsigned(zoom.start / kPercentPerPad); i <= last; ++i) colors[i] = kAmberLow;
  }
  // A pad stands for the place where its part begins. The held pad is kept in the place of the
  // controller, as the page itself holds nothing between calls.
  void editStretch(const Pads& pads, GridPad pad) const override {
    const float here = float(pad.index()) * kPercentPerPad;
    if (pads.place.heldMarker) {
      const float held = float(*pads.place.heldMarker) * kPercentPerPad;
      // The two pads may come in either order. The marker stays, so while the first is held,
      // further pads move the other end again.
      return setZoom(pads, {std::min(held, here), std::max(held, here)});
    }
    pads.place.heldMarker = pad.index();
    // The zoom moves with its width and is cut at the end of the buffer: with 64 pads, pad 48 is
    // 75 percent, so a width of 50 gives 75 to 100.
    const Zoom zoom{here, std::min(here + zoomOf(pads).width(), 100.f)};
    setZoom(pads, zoom);
    const float start = pads.real(kSampleStart);
    // A zone that already lies within the new zoom stays where it is, and so does one with free
    // bounds. Otherwise it is moved to fill the zoom.
    if (!goesByLength(pads) || (start >= zoom.start && start + pads.real(kLoopLength) <= zoom.end)) return;
    pads.set(kSampleStart, zoom.start);
    pads.set(kLoopLength, zoom.width());
  }
  // Whichever pad is let go ends the gesture, and the next press moves the zoom again.
  void release(const Pads& pads, GridPad) const override { pads.place.heldMarker.reset(); }

  static void setZoom(const Pads& pads, Zoom zoom) {
    pads.set(kZoneZoomStart, zoom.start);
    pads.set(kZoneZoomEnd, zoom.end);
  }
};

// A pad for each zone -------------------------------------------------------------------------------------------------

void makeCurrent(const Pads& pads, unsigned zone) {
  // Pads past the last zone are ignored, and the current zone isn't chosen a second time.
  if (zone < pads.sampler.numZones() && zone != pads.zone()) pads.sampler.setCurrentZone(int(zone));
}

// A zone that is played becomes the current one; the first only when it is latched.
class PlayPage final : public Page {
  // Without regard to the current zone, since all pads show the state of their own.
  bool shows(unsigned id, bool) const override { return id == kPlay; }
  void paint(const Pads& pads, GridColors& colors) const override {
    for (unsigned zone = 0; zone < std::min(pads.sampler.numZones(), kGridPads); ++zone)
      colors[zone] = plays(pads, zone) ? kGreenFull : kGreenLow;
  }
  void press(const Pads& pads, GridPad pad) const override {
    const unsigned zone = pad.index();
    // An unlatched zone starts with each press. A latched one changes over: it stops if it plays
    // and starts if not.
    play(pads, zone, !isLatched(pads, zone) || !plays(pads, zone));
  }
  void release(const Pads& pads, GridPad pad) const override {
    const unsigned zone = pad.index();
    // A latched zone plays on when the pad is let go and only becomes the current one. Others stop
    // here.
    isLatched(pads, zone) ? makeCurrent(pads, zone) : play(pads, zone, false);
  }

  static bool plays(const Pads& pads, unsigned zone) { return pads.valueOf(kPlay, zone).asInt() > 0; }
  static bool isLatched(const Pads& pads, unsigned zone) { return pads.valueOf(kLatch, zone).asInt(); }
  static void play(const Pads& pads, unsigned zone, bool on) {
    // Pads without a zone end here, before a parameter is set.
    if (zone >= pads.sampler.numZones()) return;
    pads.setOf(kPlay, zone, int(on));
    if (zone != 0) makeCurrent(pads, zone);
  }
};

class SelectPage final : public Page {
  bool shows(unsigned id, bool) const override { return id == kZoneType; }  // a new zone tells its type
  void paint(const Pads& pads, GridColors& colors) const override {
    paintChoice(colors, pads.sampler.numZones(), pads.zone(), kRedFull, kAmberLow);
  }
  // The pad number is checked against the number of zones in makeCurrent.
  void press(const Pads& pads, GridPad pad) const override { makeCurrent(pads, pad.index()); }
};

// The sound of the current zone ---------------------------------------------------------------------------------------

// The filter's mode in the top row, then sliders.
class FilterPage final : public Page {
  struct Slider {
    Rows rows;
    Param param;
    float min, max;
    PadColor lit, dim;
    // One less than the pads, so that the first pad is the minimum and the last the maximum. Two
    // rows have 15 steps, which for the cutoff are 117 / 15 = 7.8 each.
    float steps() const { return float(rows.size() - 1); }
  };
  // The rows must not overlap, nor reach into row 0, where the modes are. Otherwise one press
  // would set two parameters.
  static constexpr Slider kSliders[] = {{{1, 2}, kFilterCutoff, 10, 127, kRedFull, kAmberLow},
                                        {{3, 1}, kFilterResonance, 0, 1, kYellowFull, kRedLow},
                                        {{6, 2}, kCrossFade, 0, 1, kYellowFull, kGreenLow}};
  static constexpr PadColor kModes[] = {kGreenFull, kRedFull, kYellowFull, kAmberFull};

  bool shows(unsigned id, bool ofCurrentZone) const override {
    return ofCurrentZone && (id == kFilterMode || std::ranges::count(kSliders, id, &Slider::param));
  }
  void paint(const Pads& pads, GridColors& colors) const override {
    for (unsigned mode = 0; mode < std::size(kModes); ++mode)
      colors[mode] = int(mode) == pads.whole(kFilterMode) ? kModes[mode] : kGreenLow;
    for (const Slider& slider : kSliders) {
      // The limit keeps values outside the slider's range on its end pads. A cutoff of 68.5 is a
      // share of 0.5, and 0.5 * 15 rounds to pad 8.
      const float share = limitValue((pads.real(slider.param) - slider.min) / (slider.max - slider.min), 0, 1);
      paintChoice(slider.rows.of(colors), slider.rows.size(), size_t(std::round(share * slider.steps())), slider.lit,
                  slider.dim);
    }
  }
  void press(const Pads& pads, GridPad pad) const override {
    if (pad.index() < std::size(kModes)) pads.set(kFilterMode, int(pad.index()));
    // The inverse of the painting: place 8 of the cutoff gives 8 * 117 / 15 + 10 = 72.4.
    for (const Slider& slider : kSliders)
      if (slider.rows.contain(pad))
        pads.set(slider.param,
                 float(slider.rows.placeOf(pad)) * (slider.max - slider.min) / slider.steps() + slider.min);
  }
};

// Its buffer, four switches, the octave, and two octaves of keys for the interval.
class PlaybackPage final : public Page {
  static constexpr Rows kBuffers{0, 2}, kSwitchRow{2, 1}, kOctaves{3, 1}, kKeysUp{4, 2}, kKeysDown{6, 2};
  // The eight pads of the row run from octave -4 to 3.
  static constexpr int kLowestOctave = -4, kOctave = 12;
  struct Switch {
    Param param;
    PadColor on, off;
  };
  static constexpr Switch kSwitches[] = {{kPlay, kGreenFull, kGreenLow},
                                         {kDirection, kAmberLow, kAmberFull},
                                         {kLoopMode, kRedFull, kRedLow},
                                         {kPalindrome, kRedFull, kRedLow}};

  bool shows(unsigned id, bool ofCurrentZone) const override {
    if (id == kRecEnable) return true;  // all buffers tell it when one has come or gone
    return ofCurrentZone && (isOneOf(id, {kZoneBuffer, kOctaveOffset, kIntervalOffset}) ||
                             std::ranges::count(kSwitches, id, &Switch::param));
  }
  void paint(const Pads& pads, GridColors& colors) const override {
    // Only the buffers that exist are lit, at most the 16 that fit in two rows.
    paintChoice(kBuffers.of(colors), pads.sampler.numBuffers(), size_t(pads.whole(kZoneBuffer)), kRedFull, kRedLow);
    for (size_t i = 0; i < std::size(kSwitches); ++i)
      kSwitchRow.of(colors)[i] = pads.whole(kSwitches[i].param) ? kSwitches[i].on : kSwitches[i].off;
    // Offsets beyond the row show on its first or last pad.
    kOctaves.of(colors)[size_t(limitValue(pads.real(kOctaveOffset) - kLowestOctave, 0, kGridSize - 1))] = kRedFull;

    const int chosen = pads.whole(kIntervalOffset);
    for (unsigned i = 0; i < kGridPads; ++i) {
      const GridPad pad = GridPad::at(i);
      const std::optional<int> interval = intervalAt(pad);
      if (!interval) continue;
      // Upper keys are lit for intervals from 0 up, lower ones for those below. For 0 only the
      // upper of its two keys is lit.
      const bool lit = *interval == chosen && kKeysUp.contain(pad) == (chosen >= 0);  // the unison has two keys
      colors[i] = lit ? kRedFull : pad.row % 2 ? kAmberLow : kGreenLow;
    }
  }
  void press(const Pads& pads, GridPad pad) const override {
    if (kBuffers.contain(pad)) {
      const unsigned buffer = kBuffers.placeOf(pad);
      // The same buffer isn't set again, as that would be a change without effect.
      if (buffer < pads.sampler.numBuffers() && int(buffer) != pads.whole(kZoneBuffer))
        pads.set(kZoneBuffer, int(buffer));
    } else if (kSwitchRow.contain(pad) && pad.column < std::size(kSwitches)) {
      const Param param = kSwitches[pad.column].param;
      // A parameter with any value other than 0 counts as on and goes to 0.
      pads.set(param, int(!pads.whole(param)));
    } else if (kOctaves.contain(pad)) {
      pads.set(kOctaveOffset, int(pad.column) + kLowestOctave);
    } else if (const std::optional<int> interval = intervalAt(pad)) {
      pads.set(kIntervalOffset, *interval);
    }
  }

  // A pad has no interval if the keyboard gives it a negative key or if it lies above the keys.
  static std::optional<int> intervalAt(GridPad pad) {
    const int key = keyForRowAndCol(pad.row, pad.column);
    if (key < 0 || pad.row < kKeysUp.first) return {};
    // The lower keys are the same ones an octave down: key 5 stands for -7.
    return kKeysDown.contain(pad) ? key - kOctave : key;
  }
};

// The pages -----------------------------------------------------------------------------------------------------------

// A page has the number of its scene button. The first two buttons have a second page each, eight further on.
enum PageNum : unsigned { kBounds, kPlaying, kFilter, kPlayback, kFocus = kGridSize, kSelect };

// The pages have no state, so one constant object of each serves all controllers and samplers.
const Page& pageAt(const ModuleRemoteInfo& place) {
  static constexpr Page kDark;
  static constexpr BoundsPage kBoundsPage;
  static constexpr PlayPage kPlayPage;
  static constexpr FilterPage kFilterPage;
  static constexpr PlaybackPage kPlaybackPage;
  static constexpr FocusPage kFocusPage;
  static constexpr SelectPage kSelectPage;
  static constexpr std::pair<PageNum, const Page*> kPages[] = {{kBounds, &kBoundsPage}, {kPlaying, &kPlayPage},
                                                               {kFilter, &kFilterPage}, {kPlayback, &kPlaybackPage},
                                                               {kFocus, &kFocusPage},   {kSelect, &kSelectPage}};
  // A number that isn't in the table, such as that of a scene button without a page, gets the dark
  // page.
  for (const auto& [number, page] : kPages)
    if (number == place.currPage) return *page;
  return kDark;
}

void handlePad(const Page& page, const Pads& pads, GridSurface& grid, GridPad pad, bool pressed) {
  // Both pictures are whole pages, so pads that change as a side effect are found too, as when a
  // new choice dims the old one. The first must be painted before the module is changed.
  const GridColors before = page.picture(pads);
  pressed ? page.press(pads, pad) : page.release(pads, pad);
  grid.updateChangedPads(before, page.picture(pads));
}

}  // namespace
}  // namespace sampler_pads

void MultiSampler::gr_UpdateFullGrid(GridSurface* grid, GridColors& colors) {
  // Replaces all the colours, whatever the caller had in them.
  colors = sampler_pads::pageAt(grid->place()).picture({*this, grid->place()});
}

void MultiSampler::gr_GetSceneColors(GridSurface* grid, music::GridColumn& colors) {
  const unsigned page = grid->place().currPage;
  // Page and button share the remainder: page 8 belongs to button 0. Green is the first page of a
  // button and red its second.
  colors[page % music::kGridSize] = page < music::kGridSize ? music::kGreenFull : music::kRedFull;
}

void MultiSampler::gr_HandleGridButton(GridSurface* grid, GridPad pad, bool pressed, float) {
  sampler_pads::handlePad(sampler_pads::pageAt(grid->place()), {*this, grid->place()}, *grid, pad, pressed);
}

void MultiSampler::gr_UpdateFullGrid_LenModeSubDiv(GridSurface* grid, GridColors& colors) {
  // Paints onto the colours as they come, without darkening them first, so the rows outside the
  // lengths keep what the caller put there.
  sampler_pads::SubdividedLengths().paint({*this, grid->place()}, colors);
}

void MultiSampler::gr_HandleGridButton_LenModeSubDiv1(GridSurface* grid, GridPad pad) {
  // Only presses come this way. The changes are found on dark pads, so rows that this page doesn't
  // paint never count as changed.
  sampler_pads::handlePad(sampler_pads::SubdividedLengths(), {*this, grid->place()}, *grid, pad, true);
}

// Pressed again, a button with two pages goes to its other one. From elsewhere it goes to the one that it showed last.
bool MultiSampler::gr_HandleSceneButton(GridSurface* grid, unsigned row, bool pressed) {
  // Letting the button go changes nothing and is reported as not handled.
  if (!pressed) return false;
  ModuleRemoteInfo& place = grid->place();
  const unsigned secondPage = row + music::kGridSize;
  // Only rows 0 and 1 pass the first test, as 8 and 9 are the last pages. From page 0, button 0
  // leads to 8, and from 8 back to 0. From page 3 the stored state of the button decides.
  const bool second = secondPage <= sampler_pads::kSelect &&
                      (place.currPage == row || (place.currPage != secondPage && place.getPageButtonState(row)));
  // Remembered for the next time that the button is pressed from another page.
  place.setPageButtonState(row, second);
  place.currPage = second ? secondPage : row;
  return true;
}

void MultiSampler::gr_UpdateRemoteForParamChange(RemoteSurface* manager, const ParamChange& change) {
  GridSurface* grid = manager->asGrid();
  // Outside this mode the grid shows something else. Within it, the page is only painted again for
  // what it shows, and the index tells whether the change concerns the current zone.
  if (grid->getMode() == GridMode::kRackEdit &&
      sampler_pads::pageAt(*getModuleRemoteInfo(manager)).shows(change.paramId, change.index == currZone_))
    grid->setNeedFullRackEditModeUpdate();
}

void MultiSampler::gr_UpdateRemoteForPropertyChange(RemoteSurface* manager, unsigned propertyId, Object*) {
  GridSurface* grid = manager->asGrid();
  // A new current zone changes what the pages show without a change of any parameter, so it needs
  // a full update of its own.
  if (grid->getMode() == GridMode::kRackEdit && propertyId == kPropCurrZoneChanged)
    grid->setNeedFullRackEditModeUpdate();
}

}  // namespace quarlo_module

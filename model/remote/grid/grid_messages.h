#pragma once
#include "model/rack/module/grid_surface.h"
#include "model/runtime/base/event.h"
#include "model/runtime/base/namespaces.h"

namespace quarlo_model {

// What the two halves of a grid controller tell each other: LaunchpadMessages, unless said otherwise.
enum GridEvent : unsigned {
  // To a manager: draw.
  kLpadUpdateFullGridForPresetMode = 7503,   // the row: the part; the flag: the section
  kLpadUpdateFullGridForRackNavMode = 7504,  // the column: a plug-in's block, or kWholeGrid; from a plug-in: ask us all
  kLpadUpdateFullGridForRackEditMode = 7505,
  kLpadUpdateFullGridForMixerMode = 7506,  // the row: a MixerSubMode; the flag: the section

  // To a manager: what the user does. The flag: pressed.
  kLpadPresetPad = 7507,
  kLpadRackNavPad = 7508,
  kLpadRackEditPad = 7509,  // with its velocity
  kLpadMixerPad = 7510,
  kLpadRackEditScene = 7516,
  kLpadIncrementPart = 7519,
  kLpadDecrementPart = 7520,
  kLpadIncrementSection = 7521,
  kLpadDecrementSection = 7522,
  kLpadRackNavAway = 7524,  // a module of another plug-in was chosen
  kLpadSnapshot = 7542,
  kLpadTopButton = 7543,  // the column: which
  kLpadShowEditMenu = 7587,
  kLpadRackEditKnob = 7594,  // as the next two: the row is the knob, the column its value; the flag: it has no ends
  kLpadMixerKnob = 7595,
  kLpadMasterVolumeKnob = 7596,
  kRmPlaylistExitLoop = 7600,

  kLpadSetMode = 7518,        // either way; the row: a GridMode
  kLpadSetActive = 7575,      // the column: the grid is ours
  kLpadAddLinkage = 7557,     // a StandardMessage: the names of this controller and of one that goes along with it
  kLpadOfflineRedraw = 7555,  // a manager's OfflineCommand

  // To the dispatch.
  kLpadGridColors = 7571,       // a GridColorsMessage
  kLpadRackEditDisplay = 7583,  // a StandardMessage, as the next two: a list of stack, module, section, perhaps page
  kLpadRackNavDisplay = 7584,   // a list of eight stacks' names
  kLpadStacksDisplay = 7585,    // a list of eight pairs: a stack's name and its value in the mixer
};

enum class MixerSubMode : unsigned { kVolume, kPan, kAux };

// Pads and buttons that are to show something new.
struct GridPicture {
  static constexpr uint64_t kAllPads = ~uint64_t(0);

  void set(music::GridPad pad, unsigned color) {
    if (!pad.exists()) return;
    pads[pad.index()] = color;
    changed |= uint64_t(1) << pad.index();
  }
  bool has(unsigned index) const { return changed >> index & 1; }
  static GridPicture blank() { return {.changed = kAllPads, .isWhole = true}; }

  music::GridColors pads = music::filledWith<music::GridColors>(music::kPadOff);
  uint64_t changed = 0;
  bool isWhole = false;  // then the buttons count too
  music::GridColumn scenes = music::filledWith<music::GridColumn>(music::kPadOff);
  std::array<unsigned, 4> partsAndSections = music::filledWith<std::array<unsigned, 4>>(music::kPadOff);
};

}  // namespace quarlo_model

namespace quarlo_event {

class LaunchpadMessage : public quarlo_base::Class<LaunchpadMessage, quarlo_base::Message> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("lpdm"), "LaunchpadMessage", "LaunchpadMessage"};
  static constexpr unsigned kWholeGrid = 99;
  static constexpr float kNoVelocity = -1;  // of pads that can't tell

  static LaunchpadMessage* newMessage(quarlo_base::MemoryManager* mm, unsigned eventType, unsigned row = 0,
                                      unsigned column = 0, unsigned flag = 0) {
    LaunchpadMessage* message = make(mm);
    message->address({}, {}, eventType);
    message->rowNum = row;
    message->colNum = column;
    message->isNoteOn = flag;
    return message;
  }
  Object* clone() override { return copy(); }

  unsigned rowNum = 0, colNum = 0, isNoteOn = 0;
  float velocity = 0;
};

// All that a manager has drawn in one pass.
class GridColorsMessage : public quarlo_base::Class<GridColorsMessage, quarlo_base::Message> {
 public:
  static constexpr quarlo_base::ClassInfo kClass{quarlo_base::typeCode("grcm"), "GridColorsMessage", "GridColors"};
  static GridColorsMessage* newMessage(quarlo_base::MemoryManager* mm, quarlo_model::GridMode mode,
                                       const quarlo_model::GridPicture& picture) {
    GridColorsMessage* message = make(mm);
    message->address({}, {}, quarlo_model::kLpadGridColors);
    message->mode = mode;
    message->picture = picture;
    return message;
  }
  Object* clone() override { return copy(); }

  quarlo_model::GridMode mode{};  // in another one by now, the dispatch drops it
  quarlo_model::GridPicture picture;
};

}  // namespace quarlo_event

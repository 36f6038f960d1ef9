#pragma once
#include <bitset>

#include "model/remote/grid/grid_controller_spec.h"
#include "model/remote/grid/grid_messages.h"
#include "model/remote/remote_dispatch.h"
#include "platform/host_time.h"

namespace quarlo_model {

// The device's half of a grid controller. It keeps the mode, and which stacks and presets are shown; it hands each
// press to the manager that owns the pad, and turns what the managers draw into the device's bytes. Plug-ins share one:
// each has a column, and half a column for its modules.
class GridRemoteDispatch : public Class<GridRemoteDispatch, RemoteDispatch> {
 public:
  static constexpr ClassInfo kClass{typeCode("grdp"), "GridRemoteDispatch", "GridRemoteDispatch"};

  void shutdown() override;
  void setControllerSpec(ControllerSpec*) override;
  void bound() override;
  void refreshController() override;
  void resetController() override;
  void newRemoteManagerRegistered(size_t index) override;
  void remoteManagerUnRegistered() override;

  void handleMidiEvent(const MidiEndpoint*, MidiEvent*) override;
  void handleEvent(Event*) override;
  void queueMidiEvent(const MidiEvent*) override;

  GridMode getMajorMode() const { return majorMode_; }
  virtual void setMajorMode(GridMode, bool force);
  void addSlaveLinkage(const RemoteDispatch& other);  // the module in focus remembers that it goes along

  uint64_t (*clock)() = platform::hostTime;  // nanoseconds

 protected:
  const GridModel& model() const { return as<const GridControllerSpec>(getControllerSpec())->model(); }
  void idle() override;

  // Input
  virtual void handleController(unsigned number, unsigned value, MidiEvent*);
  virtual void handleOtherNote(unsigned note) {}  // pressed, and no pad
  void handleSceneBtn(unsigned row, bool pressed);
  void handleGridKnob(unsigned knob, unsigned value, bool relative);
  void incrementPart() { movePart(1); }
  void decrementPart() { movePart(-1); }
  void incrementSection() { moveSection(1); }
  void decrementSection() { moveSection(-1); }
  void snapshotCurrGroup() { sendMessageToGridManager(kLpadSnapshot, getCurrManagerIndex()); }
  void sendMessageToGridManager(unsigned type, size_t index, unsigned row = 0, unsigned column = 0, unsigned flag = 0,
                                float velocity = 0);
  void tellWhetherActive(size_t index);

  // Output
  void send(std::span<const uint8_t> message);  // all of it goes here: a grid that is given back gets nothing
  void sendNote(unsigned note, unsigned velocity);
  void sendController(unsigned number, unsigned value);
  virtual void updateGridBtn(unsigned row, unsigned column, unsigned color);
  virtual void updateGridColors(const GridPicture&);
  void updateFullGrid();

  MixerSubMode mixerSubMode_ = MixerSubMode::kVolume;

 private:
  enum TopButton : unsigned { kPartBack, kPartOn, kSectionBack, kSectionOn, kPresetsBtn, kNavBtn, kEditBtn, kMixerBtn };
  enum class Sharing { kGivenBack, kTakingOver, kTakenOver };
  bool ownsGrid() const { return !abletonCompatMode_ || sharing_ != Sharing::kGivenBack; }

  void handleNote(unsigned note, bool pressed, float velocity);
  void handlePad(music::GridPad, bool pressed, float velocity);
  void handleRackNavGridBtn(music::GridPad);
  bool handleActionScene(unsigned row);
  void handleTopBtn(unsigned button, bool pressed);
  void pressTopBtn(unsigned button);
  void editBtnWasUsed();
  void completeTakeOver();
  void giveGridBack();
  void movePart(int by);
  void moveSection(int by);
  size_t managerForColumn(unsigned column) const;
  size_t managerForPad(music::GridPad) const;  // in this mode; there may be none with that index
  void takeColors(const quarlo_event::GridColorsMessage&);

  void updateTopBtn(unsigned button, unsigned color);
  void updateModeBtns();
  void updateFullGridForStacks();
  void updateFullGridForRackNavMode();
  void sendInPairs(std::span<const unsigned> colors);

  GridMode majorMode_ = GridMode::kRackNav;
  unsigned section_ = 0, presetPart_ = 0;  // of eight stacks, and of eight presets
  std::bitset<GridModel::kNumTopButtons> topButtonStates_;
  bool forwardsPitchWheel_ = false, forwardsAftertouch_ = false;

  bool abletonCompatMode_ = false;
  Sharing sharing_ = Sharing::kGivenBack;
  std::optional<uint64_t> btn6Time_;  // while the edit button was the last input, a moment ago
};

}  // namespace quarlo_model

#pragma once
#include <array>

#include "views/kv_view.h"

// MIDI as it passes: a light for each channel, and the last event in words where there is room.
// Channels count from 0, velocities and values go to 1.
class KVMidiMeter : public KVView {
 public:
  explicit KVMidiMeter(ui::Rect frame = {});

  void setNoteNumVelocityChannel(int noteNum, float velocity, int channel);
  void setNoteModifierValueChannel(int modifier, float value, int channel);
  void setProgEventChannel(int program, int channel);
  void setCtlTypeNumberValueChannel(int type, int number, float value, int channel);
  // Of all channels together, as a MidiTracker packs it
  void setIntValue(int activity) override;
  void animate();  // 30 times a second: the lights fade

  bool isOpaque() const override { return false; }
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;

 private:
  struct Light {
    ui::Color color;
    float level = 0;
  };
  void show(int channel, ui::Color color, float level, std::string text);  // kAllChannels: the lights of all

  std::array<Light, 16> _lights;
  std::string _lastEvent;
  int _idleTicks = 0;
};

#pragma once
#include <array>

#include "views/kv_view.h"

// Levels in decibels as rows of lights, a row a channel: green, yellow from -6 dB on, the last one red.
// A channel's value comes with the index tagIndex + channel.
class KVAudioMeter : public KVView {
 public:
  static constexpr int kMaxChannels = 5;

  explicit KVAudioMeter(ui::Rect frame = {});

  void setNumChannels(int count);
  int numChannels() const { return _numChannels; }
  void setMargin(float margin);
  void setMinValue(float min);
  void setMaxValue(float max);
  void setFloatValue(float value) override { setFloatValueIndexForTag(value, _tagIndex, _tag); }
  void setFloatValueIndexForTag(float value, int index, int tag) override;
  ui::Rect meterRectForChannel(int channel) const;
  static float calcIntensityForChLevel(float level, float min, float max);

  void setFrame(ui::Rect) override;
  void recalcLayout() override;  // all channels fall to the lowest value
  bool isOpaque() const override { return false; }
  bool acceptsFirstResponder() const override { return false; }
  void drawRect(ui::Canvas&, ui::Rect dirty) override;

 protected:
  float _minValue = 0, _maxValue = 1;

 private:
  void layoutChanged();

  std::array<float, kMaxChannels> _currValues;
  int _numChannels = 2, _numLights = 0, _yellowLightIndex = 0;
  float _margin = 2, _channelWidth = 0, _scaleFactor = 0;
};

// The same on the usual scale, without a frame.
class KVMeter : public KVAudioMeter {
 public:
  explicit KVMeter(ui::Rect frame = {});
};

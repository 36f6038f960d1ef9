#pragma once
#include "model/music/smoothed_gain.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// Where audio enters or leaves a stack beside its input and output, with a fader.
class AudioEndpointModule : public Class<AudioEndpointModule, StandardModule> {
 public:
  static constexpr ClassInfo kClass{typeCode("adep"), "AudioEndpointModule", "AudioEndpointModule"};
  void fields(Fields&) override;
  void preProdSetup(EngineContext*) override;
  void initProductionData() override;
  void autoConnect() override { autoConnectPort(192, kAudioPort, 0, kOutputPort); }
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void render(RenderContext*) override;

 protected:
  static constexpr unsigned kOutside = kPfAllPresets | kPfSingleConnection;  // the port that faces the devices
  static constexpr unsigned kMix = kPfAllPresets | kPfAssignable | kPfNotify;
  static constexpr ParamDecl kMute = intParam(58, "Mute", kMix, 0, 1, 0);
  static constexpr ParamDecl kVolume = floatParam(437, "Audio Out Volume", kMix, 0, 110, 100);
  static constexpr ParamDecl kLevels = floatParam(333, "Audio Levels", kPfList | kPfStatus, 0, 2, -90, 2);

  virtual float faderPosition() const { return getFloatParamById(437); }

 private:
  void recalcVolume();

  float targetGain_ = 0, currGain_ = 0;
};

class AudioIn final : public ModuleType<AudioIn, AudioEndpointModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("adin"), "AudioIn", "AudioIn"}, "Audio Input", "Qz05_AudioIn"};
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {portParam(192, "Audio Src Port", 0, kOutside), portParam(193, "Audio Dest Port", 0), kMute, kVolume, kLevels});
  static constexpr PortDecl kPorts[] = {{"Audio In", kAudioPort, kInputPort, 0, 192, 2, 0, kPortHidden},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, 193, 2}};
};

class AudioOut final : public ModuleType<AudioOut, AudioEndpointModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("aout"), "AudioOut", "AudioOut"}, "Audio Output", "Qz05_AudioOut"};
  static constexpr auto kParams = extend(
      StandardModule::kParams,
      {portParam(192, "Audio Src Port", 0), portParam(193, "Audio Dest Port", 0, kOutside), kMute, kVolume, kLevels});
  static constexpr PortDecl kPorts[] = {{"Audio In", kAudioPort, kInputPort, 0, 192, 2},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, 193, 2, 0, kPortHidden}};

 protected:
  float faderPosition() const override { return std::trunc(getFloatParamById(437)); }  // whole millimetres, always
};

}  // namespace quarlo_module

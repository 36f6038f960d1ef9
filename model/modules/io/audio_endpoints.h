/*
 * The two endpoints of a stack, an input and an output, share one base class with the ports, the
 * fader and the metering. Each subclass builds its own parameter table from the shared rows and
 * hides the port that faces the devices. The gain is worked out by the base class from
 * faderPosition(), which a subclass may change, and both render through the base class.
 */
#pragma once
#include "model/music/smoothed_gain.h"
#include "model/rack/module/module_type.h"

namespace quarlo_module {

using namespace quarlo_model;

// Where audio enters or leaves a stack beside its input and output, with a fader.
class AudioEndpointModule : public Declared<AudioEndpointModule, Class<AudioEndpointModule, StandardModule>> {
 public:
  static constexpr ClassInfo kClass{typeCode("adep"), "AudioEndpointModule", "AudioEndpointModule"};
  enum Param : unsigned {
    kAudioIn = 192,
    kAudioOut = 193,
    kMute = 58,
    kVolume = 437,
    kLevels = 333,
  };
  void preProdSetup(EngineContext*) override;
  void initProductionData() override;
  // Only the input is connected from here, to an audio output that carries a plain signal.
  void autoConnect() override { autoConnectPort(kAudioIn, kAudioPort, kPlainSignal, kOutputPort); }
  void paramWasSet(unsigned id, int index, ParamValue oldValue, ParamValue newValue) override;
  void presetWasSet(unsigned n) override;
  void render(RenderContext*) override;

  // What both kinds have; each hides the one that faces the devices.
  static constexpr PortDecl kIn{"Audio In", kAudioPort, kInputPort, 0, kAudioIn, 2};
  static constexpr PortDecl kOut{"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2};
  static constexpr PortDecl kPorts[] = {kIn, kOut};

 protected:
  // Takes the place of the default flags for one port in each subclass: the input of AudioIn and
  // the output of AudioOut.
  static constexpr unsigned kOutside = kPfAllPresets | kPfSingleConnection;  // the port that faces the devices
  static constexpr unsigned kMix = kPfAllPresets | kPfAssignable | kPfNotify;
  static constexpr ParamDecl kMuteRow = intParam(kMute, "Mute", kMix, 0, 1, 0);
  // The position on the fader, 0 to 110 with 100 as default, and not a gain; recalcVolume()
  // converts it.
  static constexpr ParamDecl kVolumeRow = floatParam(kVolume, "Audio Out Volume", kMix, 0, 110, 100);
  static constexpr ParamDecl kLevelsRow = floatParam(kLevels, "Audio Levels", kPfList | kPfStatus, 0, 2, -90, 2);

  // Read by recalcVolume() only when the module is not muted.
  virtual float faderPosition() const { return getFloatParamById(kVolume); }

 private:
  void recalcVolume();

  // Both start at 0, so a new module fades in from silence on its first connected passes.
  float targetGain_ = 0, currGain_ = 0;
};

class AudioIn final : public ModuleType<AudioIn, AudioEndpointModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("adin"), "AudioIn", "AudioIn"}, "Audio Input", "Qz05_AudioIn"};
  static constexpr auto kParams =
      extend(StandardModule::kParams, {portParam(kAudioIn, "Audio Src Port", 0, kOutside),
                                       portParam(kAudioOut, "Audio Dest Port", 0), kMuteRow, kVolumeRow, kLevelsRow});
  static constexpr PortDecl kPorts[] = {kIn.hidden(), kOut};
  // With nothing connected behind it, the gain stage is left out. The buffer is still cleared and
  // metered, so that the levels show silence and not the last sound.
  void render(RenderContext* context) override {
    if (isConnected(kAudioOut)) return AudioEndpointModule::render(context);
    audioOf(context, kAudioOut)->zeroBufferData();
    portOf(kAudioOut)->checkMeterValues(this, kLevels);
  }
};

class AudioOut final : public ModuleType<AudioOut, AudioEndpointModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("aout"), "AudioOut", "AudioOut"}, "Audio Output", "Qz05_AudioOut"};
  static constexpr auto kParams = extend(StandardModule::kParams, {portParam(kAudioIn, "Audio Src Port", 0),
                                                                   portParam(kAudioOut, "Audio Dest Port", 0, kOutside),
                                                                   kMuteRow, kVolumeRow, kLevelsRow});
  static constexpr PortDecl kPorts[] = {kIn, kOut.hidden()};

 protected:
  // The cut comes before the conversion to a gain, so 99.7 sounds like 99. AudioIn uses the exact
  // position.
  float faderPosition() const override { return std::trunc(getFloatParamById(kVolume)); }  // whole millimetres, always
};

}  // namespace quarlo_module

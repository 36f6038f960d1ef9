/*
 * Declares a mixer whose channels are all alike: channel i has value i of each level parameter,
 * input port i, and entry i of the names and of both node arrays. The names are the only state
 * here that goes into a document beside the parameters, which is why the life and property methods
 * are overridden. The nodes are made in addNodes() and used in render().
 */
#pragma once
#include "model/modules/audio/node_module.h"
#include "model/nodes/pan_vol_node.h"

namespace quarlo_module {

// Four stereo inputs, each with volume, pan, mute and a name, on one output. Bypass silences it.
class AudioMixer final : public ModuleType<AudioMixer, NodeModule> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("amix"), "AudioMixer", "AudioMixer"}, "AudioMixer", "Qz05_AudioMixer"};
  // Sizes the value lists, the names and the node arrays. The inputs in kParams and kPorts are
  // written out one by one, so another number needs entries there too.
  static constexpr unsigned kChannels = 4;
  // The inputs take the ids from kFirstInput on, here 1000 to 1003; no other parameter may use one
  // of these.
  enum Param : unsigned { kVolume = 437, kPan = 209, kMute = 381, kFirstInput = 1000, kAudioOut = 193 };
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {floatParam(kVolume, "Volume", kPfControl, 0, 110, 100, kChannels),
              floatParam(kPan, "Pan", kPfControl, -1, 1, 0, kChannels),
              intParam(kMute, "Mute", kPfControl, 0, 1, 0, kChannels), portParam(kFirstInput, "Audio In 1", 0),
              portParam(kFirstInput + 1, "Audio In 2", 1), portParam(kFirstInput + 2, "Audio In 3", 2),
              portParam(kFirstInput + 3, "Audio In 4", 3), portParam(kAudioOut, "Audio Out", 0)});
  // The fourth field counts the ports of one direction from 0. render() asks for input i by it, so
  // it has to agree with the index of the channel's volume, pan and mute.
  static constexpr PortDecl kPorts[] = {{"Audio In 1", kAudioPort, kInputPort, 0, kFirstInput, 2},
                                        {"Audio In 2", kAudioPort, kInputPort, 1, kFirstInput + 1, 2},
                                        {"Audio In 3", kAudioPort, kInputPort, 2, kFirstInput + 2, 2},
                                        {"Audio In 4", kAudioPort, kInputPort, 3, kFirstInput + 3, 2},
                                        {"Audio Out", kAudioPort, kOutputPort, 0, kAudioOut, 2}};

  void fields(Fields&) override;
  void subObjects(Fields&) override;
  void wasRead() override;
  void copyFrom(Object*) override;
  Object* getProperty(unsigned id, int index, Object* arg) override;
  void setProperty(unsigned id, int index, Object* value, Object* arg) override;
  void render(RenderContext*) override;

 protected:
  void initSelf() override;
  void addNodes(EngineContext*) override;

 private:
  void clearNames();

  // One String or null for each channel; the list itself is made by initSelf(), or by wasRead() if
  // reading left none.
  Ref<ArrayList> names_;
  quarlo_node::InputNode* inputs_[kChannels] = {};
  quarlo_node::PanVolNode* strips_[kChannels] = {};
};

}  // namespace quarlo_module

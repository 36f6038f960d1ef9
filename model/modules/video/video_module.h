#pragma once
#include "model/media/media_buffer_video.h"
#include "model/rack/module/standard_module.h"
#include "platform/image_filters.h"

namespace quarlo_model {

// A module with video ports. Pictures are no part of a pass: whoever shows one pulls it through the chain, on the
// engine's thread. The library offers no such module, and nothing shows pictures.
class VideoModule : public Class<VideoModule, StandardModule> {
 public:
  static constexpr ClassInfo kClass{typeCode("vmod"), "VideoModule", "VidMod"};
  enum Property : unsigned { kPropVideoModule = 1005 };  // a PointerWrapper of the module

  void fields(Fields& f) override {
    StandardModule::fields(f);
    f.segment();
  }
  void initProductionData() override;
  void reinitializeBuffers(EngineContext*) override;
  Object* getProperty(unsigned propertyId, int index, Object* arg) override;

  virtual platform::Picture renderImage(unsigned portId) { return nullptr; }  // of a video output
  unsigned getConnectedPortId(PortType, PortMode, unsigned portId) const;     // of the first at the other end, or 0

 protected:
  platform::Picture pictureAtInput(unsigned portId);  // null: nothing is connected

 private:
  void setBufferSources();

  bool pulling_ = false;
};

}  // namespace quarlo_model

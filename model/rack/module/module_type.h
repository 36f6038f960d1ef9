#pragma once
#include "model/rack/module/declared.h"
#include "model/runtime/base/domain.h"

namespace quarlo_model {

// What each module type gets from its tables. A whole type:
//
//   class PitchBender final : public ModuleType<PitchBender> {
//    public:
//     static constexpr ModuleDecl kClass{typeCode("bend"), "PitchBender", "PitchBender", "Pitch Bender", "Qz05_Bend"};
//     enum Param : unsigned { kChannel = 35, kCvIn = 83, kMidiOut = 188 };  // the numbers stand here, and nowhere else
//     static constexpr auto kParams = extend(StandardModule::kParams, {
//         intParam(kChannel, "MIDI Channel", 0, 1, 16, 1),
//         portParam(kCvIn, "Ctl In 1", 0),
//         portParam(kMidiOut, "MIDI Dest Port", 0)});
//     static constexpr PortDecl kPorts[] = {{"CV In", kCvPort, kInputPort, 0, kCvIn},
//                                           {"MIDI Out", kMidiPort, kOutputPort, 0, kMidiOut}};
//     void render(RenderContext*) override;  // reads intValue(kChannel), cvOf(context, kCvIn): see Declared
//   };
//
// Fields of its own that belong into files go into fields(), after those of the base. A type whose state must follow a
// copy overrides copyFrom().
template <class Self, class Base = StandardModule>
class ModuleType : public Declared<Self, Class<Self, Base>> {
 public:
  // The type's description, made once for the process and registered under its reference string.
  static ModuleMeta* createModuleMeta() {
    const HeapScope heap;
    ModuleMeta* meta = declareModule(Self::kClass, Self::kParams, Self::kPorts);
    registerModuleMeta(meta);
    return meta;
  }

  // A module with its initial values, as the library holds it. createModuleMeta() came first.
  static Self* newModule(MemoryManager* mm) {
    Self* module = Class<Self, Base>::make(mm);
    module->init();
    module->initWithMeta(lookupModuleMetaByRef(Self::kClass.refString));
    return module;
  }

  void fields(Fields& f) override {
    Base::fields(f);
    constexpr bool kHasNone = std::is_same_v<decltype(&Self::fields), void (ModuleType::*)(Fields&)>;
    if constexpr (kHasNone) f.segment();  // files have a part for each type, even without data
  }
  Object* clone() override {
    Self* clone = Class<Self, Base>::make(this->mm());
    clone->init();
    clone->copyFrom(this);
    return clone;
  }
};

}  // namespace quarlo_model

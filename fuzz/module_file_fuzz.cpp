#include "model/rack/module/module_type.h"
#include "model/rack/module/module_wrapper.h"
#include "model/runtime/base/text_stream.h"
#include "object_input.h"

namespace quarlo_model {

// Every kind of parameter and port that files hold.
class FuzzModule final : public ModuleType<FuzzModule> {
 public:
  static constexpr ModuleDecl kClass{typeCode("fuzz"), "Fuzz", "Fuzz", "Fuzz", "Fuzz_Module"};
  static constexpr auto kParams =
      extend(StandardModule::kParams, {floatParam(437, "Volume", kPfAssignable | kPfNotify, 0, 2, 1),
                                       intParam(21, "Steps", kPfList | kPfRandomize, 0, 10, 5, 4)});
  static constexpr PortDecl kPorts[] = {{"CV In", kCvPort, kInputPort, 0, 83}};
};

}  // namespace quarlo_model

using namespace quarlo_model;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static ObjectInput input;
  static const bool registered = [] {
    static const quarlo_base::ObjectMeta metas[] = {FuzzModule::newMeta(), Preset::newMeta(), ModuleWrapper::newMeta()};
    quarlo_base::addObjectMetas(metas);
    FuzzModule::createModuleMeta();
    return true;
  }();
  (void)registered;
  input.run([&](quarlo_base::MemoryManager* mm) {
    auto stream = quarlo_base::TextFileObjectInputStream::newStreamWithBuffer(
        mm, std::string(reinterpret_cast<const char*>(data), size));
    stream->readMagicNumber();
    std::vector<quarlo_base::Ref<StandardModule>> modules;
    while (quarlo_base::Object* object = stream->readObject()) {
      if (auto* module = dynamic_cast<StandardModule*>(object)) {
        modules.push_back(module);
      } else if (auto* entity = dynamic_cast<quarlo_base::Entity*>(object)) {
        entity->removeFromDomain();
        entitiesWereRead = true;
      }
    }
    noteEnd(*stream);
    for (StandardModule* module : modules) {
      module->fileWasLoaded();
      module->setIntParamById(21, 3, 7);
      module->setCurrPreset(1);
      module->removeFromDomain();
      entitiesWereRead = true;
    }
  });
  return 0;
}

/*
 * Renders a hosted-unit module whose unit does not exist and checks both the reported error and
 * the sound. A table pairs unit type and bypass with the expected sample value: only a bypassed
 * effect passes its input of 0.5, the other cases give 0. Each case puts a new module into the
 * stack, renders once and removes it again.
 */
#include "model/modules/hosted/generic_au_module.h"

#include "support/stack_fixture.h"

namespace quarlo_module {
namespace {

class HostedUnitModule : public StackFixture {
 protected:
  GenericAuModule* hosted(const char (&type)[5]) {
    domain->setLogLevel(quarlo_base::kLogPanic);
    AudioUnitMeta* unit = AudioUnitMeta::newAuMeta(mm());
    unit->component = {typeCode(type), typeCode("echo"), typeCode("Able")};
    GenericAuModule* module = GenericAuModule::newModule(mm(), unit);
    put(module);
    return module;
  }
};

// Silence, unless it is an effect that lets its input through. The unit can be on the next machine: the module says so.
TEST_F(HostedUnitModule, IsSilentWithoutItsUnit) {
  const struct {
    const char (&type)[5];
    int bypass;
    float expected;
  } kCases[] = {{"aufx", 0, 0}, {"aufx", 1, 0.5f}, {"aumu", 1, 0}, {"aumu", 0, 0}};
  for (const auto& c : kCases) {
    GenericAuModule* module = hosted(c.type);
    module->setIntParamById(GenericAuModule::kBypass, c.bypass);
    EXPECT_EQ(as<Integer>(module->getProperty(kPropModuleError, -1, nullptr))->getIntValue(),
              int(GenericAuModule::kUnitIsMissing));
    Port* in = module->getPort(kAudioPort, kInputPort, 0);
    in->setIsInputEndpoint(true);
    // The output buffer is filled with 0.5 as well, so silence passes only if the module really
    // clears it, not because the buffer was empty.
    beforeStack = [&] {
      for (MediaBuffer* buffer : {in->getOwnBuffer(), module->getPort(kAudioPort, kOutputPort, 0)->getOwnBuffer()})
        for (unsigned k = 0; k < 2; ++k) std::fill_n(as<MediaBufferAudio>(buffer)->channel(k), 64, 0.5f);
    };
    render();
    const auto* out = as<MediaBufferAudio>(module->getPort(kAudioPort, kOutputPort, 0)->getOwnBuffer());
    for (unsigned i = 0; i < context->audioFrames; ++i)
      EXPECT_EQ(out->channel(1)[i], c.expected) << c.type << " " << c.bypass << " " << i;
    remove(0);
  }
}

}  // namespace
}  // namespace quarlo_module

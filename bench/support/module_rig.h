/*
 * Renders modules directly, one block at a time, with just a memory, a domain, a render context
 * and a patchbay around them. A benchmark makes a module with newModule(), hands it to add() for
 * its setup, and then calls pass() once in each iteration. The modules share one context, whose
 * rate and block size come from the constructor and whose sample time pass() moves on.
 */
#pragma once
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "model/rack/module/module_type.h"
#include "model/rack/port/patchbay.h"
#include "support/quiet_log.h"

namespace quarlo_model {

// Modules by themselves, without engine or stack, on this thread.
class ModuleRig {
 public:
  ModuleRig(double rate, unsigned frames) {
    // Must come first: the buffer lengths copied below are set by it.
    context->setRates(rate, 8, frames);
    context->controlFrames = context->controlBufferLength;
    context->audioFrames = context->audioBufferLength;
    patchbay_ = Patchbay::newPatchbay(mm(), context, nullptr, kPluginPatchbay);
  }
  ~ModuleRig() {
    // Modules leave the domain first, then the references go, and the last finishPass() runs while
    // the domain is still there.
    for (StandardModule* module : modules) module->removeFromDomain();
    modules.clear();
    patchbay_ = nullptr, context = nullptr;
    domain_.finishPass();
  }

  MemoryManager* mm() { return &memory_; }
  template <class Type>
  Type* newModule() {
    // The description of a type is created only if the lookup finds none, so a rig can hold
    // several modules of one type.
    if (!lookupModuleMetaByRef(Type::kClass.refString)) Type::createModuleMeta();
    return Type::newModule(mm());
  }
  template <class Type>
  Type* add(Type* module) {
    modules.push_back(module);
    module->setPatchbay(patchbay_);
    module->preProdSetup(context);
    patchbay_->addModule(module);
    module->initProductionData();
    return module;
  }
  static MediaBufferAudio* withNoise(MediaBufferAudio* stereo) {
    // The generator starts from its fixed default seed, so each call writes the same noise, though
    // left and right differ.
    std::minstd_rand chance;
    for (unsigned c = 0; c < 2; ++c)
      for (float& sample : stereo->frames(c)) sample = std::uniform_real_distribution(-0.1f, 0.1f)(chance);
    return stereo;
  }

  void pass() {
    // Modules render in the order they were added, and postRender waits until the last one has
    // rendered.
    for (StandardModule* module : modules) {
      module->preRender(context);
      module->render(context);
    }
    for (StandardModule* module : modules) module->postRender(context);
    context->sampleTime += context->audioFrames;
    domain_.finishPass();
  }
  // How much of each block's time has passed while it was made, with one pass in each iteration.
  void reportShareOfTime(benchmark::State& state) const {
    using benchmark::Counter;
    // A block of 256 frames at 48 kHz lasts 5.33 ms; if an iteration takes 0.0533 ms, the counter
    // shows 0.01.
    state.counters["share of the time"] =
        Counter(context->audioFrames / context->sampleRate, Counter::kIsIterationInvariantRate | Counter::kInvert);
  }

 private:
  MemoryManager memory_;
  quarlo_base::Domain domain_{memory_, quarlo_base::kEngineDomain};
  // Open as long as the rig lives, so its users need no scope of their own.
  const quarlo_base::DomainScope scope_{domain_};
  Ref<Patchbay> patchbay_;

 public:
  Ref<RenderContext> context = RenderContext::newRenderContext(&memory_, nullptr);
  std::vector<Ref<StandardModule>> modules;
};

}  // namespace quarlo_model

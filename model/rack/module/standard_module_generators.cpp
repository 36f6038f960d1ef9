// Whole patterns at the press of a button, by the algorithms of the engine's library.
#include "model/rack/libraries/generator_library.h"
#include "model/rack/module/standard_module.h"
#include "model/runtime/kalei_domain.h"

namespace quarlo_model {

// Null if the module names no generator, is not in a KaleiDomain, or the library is not found
// there. Callers take null to mean that there is nothing to generate.
const ArrayList* StandardModule::generatorAlgs() const {
  const auto* domain = generatorModuleName() ? dynamic_cast<const KaleiDomain*>(getDomain()) : nullptr;
  const auto* library = domain ? dynamic_cast<GeneratorLib*>(domain->getLibraryByKey(kGeneratorLibrary)) : nullptr;
  return library ? library->getGeneratorAlgsForModule(generatorModuleName()) : nullptr;
}

// The one with the name that the file or the editor gave, else the first; -1: none.
int StandardModule::generatorAlgIndex() const {
  const ArrayList* algorithms = generatorAlgs();
  if (!algorithms || algorithms->isEmpty()) return -1;
  // Without a name the loop does not run. A name that is no longer in the library also ends at 0,
  // and of equal names the last one wins.
  for (size_t i = algorithms->size(); generatorAlgName_ && i-- > 0;)
    if (algorithms->get<GeneratorAlg>(i)->name->equals(generatorAlgName_)) return int(i);
  return 0;
}

// Stores a clone of the name rather than the index, so the choice survives a change of order in
// the library. A negative index changes nothing.
void StandardModule::selectGeneratorAlg(int index) {
  const ArrayList* algorithms = generatorAlgs();
  const auto* algorithm = algorithms && index >= 0 ? algorithms->get<GeneratorAlg>(size_t(index)) : nullptr;
  if (algorithm) generatorAlgName_ = cloneOf(algorithm->name);
}

ArrayList* StandardModule::supportedGeneratorAlgs() const {
  const ArrayList* algorithms = generatorAlgs();
  if (!algorithms) return nullptr;
  ArrayList* names = ArrayList::newArray(mm(), algorithms->size());
  for (size_t i = 0; i < algorithms->size(); ++i) names->add(algorithms->get<GeneratorAlg>(i)->name->clone());
  return names;
}

// Runs the steps of the algorithm in order, since later ones may overwrite what earlier ones set.
// Each repeat has its own draw, unlike evolve(), and the probability is a fraction, not a
// percentage: 8 repeats at 0.5 give about 4 transformations.
void StandardModule::generateNow() {
  const int index = generatorAlgIndex();
  if (index < 0 || !randomNumberGenerator_) return;
  const Ref<GeneratorAlg> algorithm = generatorAlgs()->get<GeneratorAlg>(size_t(index));
  debug("StdMod.generateNow, alg: %p\n", static_cast<void*>(algorithm.get()));
  for (size_t i = 0; i < algorithm->getNumEvoTrans(); ++i) {
    const EvoTrans& step = *algorithm->getEvoTrans(i);
    for (unsigned n = 0; n < step.numRepeats; ++n)
      if (randomNumberGenerator_->getRandomValue() <= step.probability)
        performTransformation(int(step.transType), step.args);
  }
}

void StandardModule::setGenCellLength(int length) {
  debug("StdMod.setGenCellLength: %d\n", length);
  genCellLength_ = length;
}

}  // namespace quarlo_model
